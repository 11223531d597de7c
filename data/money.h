#pragma once
#include "runtime/values/decimal.h"

namespace shop {

/** An amount of money as the tables store it: exact, with two decimal places. */
using Money = qv::Decimal<2, 17>;

}  // namespace shop
