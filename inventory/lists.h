#pragma once
#include "runtime/windows/window.h"

struct InventML;

/** The lists in which products and services are kept. */
void Inventario_Brw();
bool Servicios_Brw(ui::Request request, InventML& inv);  // Select: the chosen service is in the record

/** The code of a new product: one that nothing has yet, or empty. */
std::string Pideproducto();
std::string PidenuevoPro(const std::string& from);
