#pragma once
#include <string>
#include <vector>

#include "sales/core/goods_return.h"
#include "sales/selling/after_sale.h"

namespace shop::sales::window {

/** Lets the cashier scan, type or mark the serials that come back, and returns them however he leaves the window. */
std::vector<std::string> chooseReturnedSerials(const ReturnLine& line);

/** Shows where the money of a return goes, and saves it. False: nothing was saved. */
SaleEnd totalReturn(Draft& draft, GoodsReturn& back, AfterSale& after);

}  // namespace shop::sales::window
