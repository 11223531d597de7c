#pragma once
#include "runtime/windows/window.h"

struct InventML;

namespace shop::inventory {

/** One product or service: adds, changes or shows it. True: stored, and the record holds the row. */
bool Updateproductos(ui::Request request, InventML& inv);
bool UpdateServicios(ui::Request request, InventML& inv);  // also deletes

}  // namespace shop::inventory
