/*
 * Builds the entries for one price level and ties price, margin and price with tax together. A
 * typed value is noted in `typed` with the work that follows from it, and `prices` then brings the
 * related values into line. Both amounts go through acceptAmount, so a negative one is refused
 * first, and none of the callbacks recalculates while OK accepts the entries again.
 */
#include "inventory/windows/price_row.h"

#include "data/company/session.h"
#include "data/products/fields.h"
#include "data/users/permissions.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::inventory {

Control& priceEntry(Window& w, InventML& inv, Prices& prices, TypedValues& typed, int scale, Label caption) {
    auto& price = w.entry(caption, inv.*priceFields[scale - 1], "n-15.2").size(amountWidth).touched();
    price.tip("Indique el Precio " + std::to_string(scale) + " del producto");
    // The callback outlives this call and keeps references to `prices`, `typed` and the control,
    // so these must live as long as the window. `scale` counts from 1.
    return acceptAmount(w, price, whenTyped(w, [&, follow = [&prices, scale] { prices.priceTyped(scale); }] {
                            if (wasTyped(price)) typed.note(price.variable(), follow);
                            follow();
                        }));
}

Control& priceWithTaxEntry(Window& w, Prices& prices, TypedValues& typed, int scale, Label caption) {
    auto& withTax = w.entry(caption, prices.withTax[scale - 1], "n-15.2").size(amountWidth).touched();
    withTax.tip("Precio con impuesto incluido");
    return acceptAmount(w, withTax, whenTyped(w, [&, follow = [&prices, scale] { return prices.withTaxTyped(scale); }] {
                            if (wasTyped(withTax)) typed.note(withTax.variable(), follow);
                            // A price with tax that was merely passed by is not worked back into
                            // the price, which could shift it by rounding.
                            if (hasChanged(withTax)) w.passes({follow(), withTax.variable()});
                        }));
}

std::array<Control*, 3> priceRow(Window& w, InventML& inv, Prices& prices, TypedValues& typed, int scale,
                                 Label priceCaption, Label marginCaption) {
    auto& price = priceEntry(w, inv, prices, typed, scale, priceCaption);
    auto& margin = w.entry(marginCaption, inv.*marginFields[scale - 1], "n-8.2").beside().size(72).touched();
    margin.tip("Porcentaje de Utilidad Precio " + std::to_string(scale)).hidden(!may::seeCosts());
    margin.accepted(whenTyped(w, [&, follow = [&prices, scale] { return prices.marginTyped(scale); }] {
        if (wasTyped(margin)) typed.note(margin.variable(), follow);
        // A margin that marginTyped turns down keeps the focus.
        if (hasChanged(margin) && !follow()) w.focus(margin);
    }));
    auto& withTax = priceWithTaxEntry(w, prices, typed, scale, "Con " + glo->idimpuesto + ":").beside();
    return {&price, &margin, &withTax};
}

}  // namespace shop::inventory
