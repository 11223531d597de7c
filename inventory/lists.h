#pragma once
#include "runtime/windows/window.h"

struct DepartML;
struct Grupos;
struct InventML;
struct Lineas;

/** The lists in which products and services are kept. */
void Inventario_Brw();
bool Servicios_Brw(ui::Request request, InventML& inv);  // Select: the chosen service is in the record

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

/** Categories on their three levels. */
bool Categoria1_Brw(ui::Request request, DepartML& dep);
bool ArbolCategorias_FRM1(ui::Request request, DepartML& dep);
bool Grupos_Brw(ui::Request request, Grupos& gru);
bool Grupos_FRM(ui::Request request, Grupos& gru);
bool Lineas_Brw(ui::Request request, Lineas& lin);
bool Lineas_FRM(ui::Request request, Lineas& lin);
