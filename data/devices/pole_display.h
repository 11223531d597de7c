#pragma once
#include <string_view>

#include "runtime/values/decimal.h"

namespace shop {

/**
 * Shows an amount and a text of up to 40 characters on the customer's pole display, through the program that drives it.
 * Nothing happens at a station without display, and nobody waits for it.
 */
void showCustomer(const qv::Number& amount, std::string_view text);
/** What the display says while nothing is being sold. */
void showTillClosed();

}  // namespace shop
