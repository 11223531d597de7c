/*
 * Shows the totals of a sale converted to the second currency, using copies in a local table so
 * that the caller's figures stay unchanged.
 */
#include "data/company/session.h"
#include "data/products/prices.h"
#include "pos/windows/windows.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop::pos {

void Muestra_Factura_BC_POS(const sales::Totals& totals) {
    constexpr auto picture = "n(16.2)";
    struct Amount {
        std::string caption;
        Money value;
    } amounts[] = {{"Productos", totals.goods},
                   {"Servicios", totals.services},
                   {glo->idimpuesto.str(), totals.vatSum()},
                   {dct->idimpuesto2.str(), totals.tax2},
                   {dct->idimpuesto3.str(), totals.tax3},
                   {"Descuentos", totals.discounts}};
    // Converted in one step and not added up from the rows, so their rounding does not pile up in
    // it.
    Money total = inSecondCurrency(totals.total());

    Window w("Consulta montos facturas otra moneda");
    w.group("Saldos en " + dct->nombremoneda.str());
    // By reference, because the converted value must land in the table, which outlives w.
    for (Amount& amount : amounts) {
        amount.value = inSecondCurrency(amount.value);
        if (!amount.caption.empty()) w.text(withoutMnemonic(amount.caption) + ":", amount.value, picture).wide();
    }
    w.total("Total:", total, picture);
    w.cancel("&Salir").main();
    w.run();
}

}  // namespace shop::pos
