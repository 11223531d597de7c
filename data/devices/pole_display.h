#pragma once
#include <string>
#include <string_view>

#include "runtime/values/decimal.h"

namespace shop {

/** A display and the program that drives it. Nobody waits for that program, and nobody is told when it does not start. */
struct PoleDisplay {
    std::string program, port;
    int decimalMark = 0;  // 0 point, 1 comma; with any other value no amount is shown

    void show(const qv::Number& amount, std::string_view text) const;
    void showIdle(std::string_view line1, std::string_view line2) const;
};

/**
 * Shows an amount and a text of up to 40 characters on the customer's pole display, through the program that drives it.
 * Nothing happens at a station without display, and nobody waits for it.
 */
void showCustomer(const qv::Number& amount, std::string_view text);
/** Shows the pole display's message for a till that is not selling. */
void showTillClosed();

}  // namespace shop
