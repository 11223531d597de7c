#pragma once
#include "data/tables/inventml.h"
#include "runtime/windows/window.h"

namespace shop {

/** Chooses the product of a till's button or key among all, only services or only goods. True: it is in `inv`. */
bool SeleccInventario_POS(ui::Request request, InventML& inv);

}  // namespace shop
