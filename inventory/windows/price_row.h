#pragma once
#include <array>

#include "data/products/prices.h"
#include "inventory/rules/typed_values.h"
#include "runtime/complaint.h"
#include "runtime/windows/window.h"

namespace shop::inventory {

/** The width in pixels of the fields for costs and prices. Millions fit, and descriptions get the rest. */
inline constexpr int amountWidth = 124;

/** Wraps a callback so that it runs when the user typed a value, but not when OK accepts every entry again. */
template <class Work>
auto whenTyped(ui::Window& w, Work work) {
    return [&w, work] {
        if (!w.accepting()) work();
    };
}

/**
 * Gives a price or a cost the handler of what is typed into it. A negative amount stays in the field and is refused, also
 * when the form is accepted: a 0 in its place would be stored unnoticed.
 */
template <class Work>
ui::Control& acceptAmount(ui::Window& w, ui::Control& field, Work work) {
    return field.accepted([&w, &field, work] {
        const bool negative = field.variable().read().asNumber() < 0;
        if (!negative || w.passes({"El monto no puede ser negativo.", field.variable()})) work();
    });
}

/** The entries of prices and margins. What is typed into them is noted in `typed`. */
ui::Control& priceEntry(ui::Window& w, InventML& inv, Prices& prices, TypedValues& typed, int scale, ui::Label caption);
ui::Control& priceWithTaxEntry(ui::Window& w, Prices& prices, TypedValues& typed, int scale, ui::Label caption);

/** One price in a row of a form, with its margin and its price with tax, which follow each other. */
std::array<ui::Control*, 3> priceRow(ui::Window& w, InventML& inv, Prices& prices, TypedValues& typed, int scale,
                                     ui::Label price, ui::Label margin);

}  // namespace shop::inventory
