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

/** The message for a user who tries to change or delete a service in the list of products. */
std::string notForServices(const std::string& done);

/** Asks for the code of a new product. Returns an unused code, or an empty one. */
std::string Pideproducto();
std::string PidenuevoPro(const std::string& from);

// In these lists the user types a number for each product: how many labels to print, and how many pieces were counted.
void InventarioEtiquetas_Brw();
void InventarioConteo1_Brw();
/** The list in which the user changes the prices of one product after the other. */
void Precios_Brw();

}  // namespace shop::inventory
