#pragma once

namespace shop::sales {

/** All products and services with their prices and stock, to look something up while selling. */
void Inventario_Fac_Brw();
void Inventario_Fac_Brw_POS();  // the same under the title that the tills give it

}  // namespace shop::sales
