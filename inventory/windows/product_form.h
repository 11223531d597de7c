#pragma once
#include "runtime/windows/window.h"

struct InventML;

namespace shop::inventory {

/** The form that adds, changes or shows one product or service. True: it was stored, and the record holds the row. */
bool Updateproductos(ui::Request request, InventML& inv);
bool UpdateServicios(ui::Request request, InventML& inv);  // also deletes

/** The same in a clinic, with the dosage, and in a gym, with one price and no categories. */
bool Updateproductos_Medico(ui::Request request, InventML& inv);
bool Updateproductos_GYM(ui::Request request, InventML& inv);
bool UpdateServicios_GYM(ui::Request request, InventML& inv);

}  // namespace shop::inventory
