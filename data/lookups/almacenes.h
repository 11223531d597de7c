#pragma once
#include "data/lookups/lookups.h"

namespace shop {

/** The list of SelectDepostio as stock documents show it. */
bool SelectDepostio_CARDES(ui::Request request, Almacen& alm);

}  // namespace shop
