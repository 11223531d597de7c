#include "inventory/windows/price_row.h"

#include "data/company/session.h"
#include "data/products/fields.h"

using namespace ui;

namespace shop::inventory {

std::array<Control*, 3> priceRow(Window& w, InventML& inv, Prices& prices, int scale, Label priceCaption,
                                 Label marginCaption) {
    const int i = scale - 1;
    const std::string number = std::to_string(scale);
    auto& price = w.entry(priceCaption, inv.*priceFields[i], "n-15.2").size(amountWidth).touched();
    auto& margin = w.entry(marginCaption, inv.*marginFields[i], "n-8.2").beside().size(72);
    auto& withTax = w.entry("Con " + glo->idimpuesto + ":", prices.withTax[i], "n-15.2").size(amountWidth).beside();
    price.tip("Indique el Precio " + number + " del producto");
    margin.tip("Porcentaje de Utilidad Precio " + number);
    withTax.tip("Precio con impuesto incluido");
    acceptAmount(w, price, whenTyped(w, [&prices, scale] { prices.priceTyped(scale); }));
    margin.accepted(whenTyped(w, [&, scale] {
        if (!prices.marginTyped(scale)) w.focus(margin);
    }));
    acceptAmount(w, withTax, whenTyped(w, [&, scale] {
                     const qv::Verdict verdict = prices.withTaxTyped(scale);
                     if (verdict.ok()) return;
                     message(verdict.why());
                     w.focus(withTax);
                 }));
    return {&price, &margin, &withTax};
}

}  // namespace shop::inventory
