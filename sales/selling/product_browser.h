#pragma once

namespace shop::sales {

/** All products and services with their prices and stock, to look something up while selling. */
void Inventario_Fac_Brw();

}  // namespace shop::sales
