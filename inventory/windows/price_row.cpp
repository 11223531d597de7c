#include "inventory/windows/price_row.h"

#include "data/company/session.h"
#include "data/products/fields.h"
#include "data/users/permissions.h"

using namespace ui;

namespace shop::inventory {

Control& priceEntry(Window& w, InventML& inv, Prices& prices, int scale, Label caption) {
    auto& price = w.entry(caption, inv.*priceFields[scale - 1], "n-15.2").size(amountWidth).touched();
    price.tip("Indique el Precio " + std::to_string(scale) + " del producto");
    return acceptAmount(w, price, whenTyped(w, [&prices, scale] { prices.priceTyped(scale); }));
}

Control& priceWithTaxEntry(Window& w, Prices& prices, int scale, Label caption) {
    auto& withTax = w.entry(caption, prices.withTax[scale - 1], "n-15.2").size(amountWidth);
    withTax.tip("Precio con impuesto incluido");
    return acceptAmount(
        w, withTax, whenTyped(w, [&, scale] { w.passes({prices.withTaxTyped(scale), prices.withTax[scale - 1]}); }));
}

std::array<Control*, 3> priceRow(Window& w, InventML& inv, Prices& prices, int scale, Label priceCaption,
                                 Label marginCaption) {
    auto& price = priceEntry(w, inv, prices, scale, priceCaption);
    auto& margin =
        w.entry(marginCaption, inv.*marginFields[scale - 1], "n-8.2").beside().size(72).hidden(!may::seeCosts());
    margin.tip("Porcentaje de Utilidad Precio " + std::to_string(scale));
    margin.accepted(whenTyped(w, [&, scale] {
        if (!prices.marginTyped(scale)) w.focus(margin);
    }));
    auto& withTax = priceWithTaxEntry(w, prices, scale, "Con " + glo->idimpuesto + ":").beside();
    return {&price, &margin, &withTax};
}

}  // namespace shop::inventory
