#pragma once
#include "runtime/windows/window.h"

struct InventML;

namespace shop::inventory {

/** The lists in which products and services are kept. */
void Inventario_Brw(ui::Request request = ui::Request::Change);  // View: nothing is added, changed or deleted
bool Servicios_Brw(ui::Request request, InventML& inv);          // Select: the chosen service is in the record
void Inventario_Medico_Brw(ui::Request request = ui::Request::Change);
void Inventario_GYM_Brw(ui::Request request = ui::Request::Change);
bool Servicios_GYM_Brw(ui::Request request, InventML& inv);

/** Said to who wants a service "modificado" or "eliminado" in a list of products. */
std::string notForServices(const std::string& done);

/** The code of a new product: one that nothing has yet, or empty. */
std::string Pideproducto();
std::string PidenuevoPro(const std::string& from);

/** Figures typed down a list: labels to print, and a physical count. */
void InventarioEtiquetas_Brw();
void InventarioConteo1_Brw();
/** Prices of one product after the other. */
void Precios_Brw();

}  // namespace shop::inventory
