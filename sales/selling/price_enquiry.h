#pragma once
#include "data/products/product_finder.h"

namespace shop::sales {

/**
 * Shows prices and stock of one product after the other, while a customer asks. `returns`: the document is a return.
 */
void ConsultaPRECIOS_Frm(EntryHabits& habits, bool returns = false);

}  // namespace shop::sales
