#pragma once
#include <array>

#include "runtime/values/decimal.h"

namespace shop {

/**
 * The station's rates A, B and C of the main tax, from its settings file. A new file gets the company's rate: without it
 * nothing sold would be taxed.
 */
std::array<qv::Number, 3> vatRates();

}  // namespace shop
