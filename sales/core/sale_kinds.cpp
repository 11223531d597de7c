/*
 * Describes each kind of document that a sale window writes as one row of a constant table.
 * kindOf() returns a reference to a row, found by enumerator or by the pair of numbers that menus
 * use. The rows live as long as the program, so a caller may keep the reference, as ReturnEffects
 * does.
 */
#include "sales/core/sale_kinds.h"

#include <algorithm>

#include "data/documents/kinds.h"

namespace shop::sales {

namespace {

using enum SaleKind;
using enum SaleKindTraits::Stock;
using enum SaleKindTraits::Paid;
using P = ParameML;
using docSide::customer, docSide::supplier;
// Short names for the table's bool columns. TIPTRAN alone does not name a kind there: a customer's
// and a supplier's invoice return share one, and `side` tells them apart.
constexpr bool yes = true, no = false;

// clang-format off
constexpr SaleKindTraits kinds[] = {
//   kind                  side      type                     menu          counter                 stock      paid     account figures complete worth 0 last                    description                   failure
    {invoice,              customer, docKind::invoice,        sells,     0, &P::nroinifac,          less,      net,     yes,    yes,    yes,     no,     lastInvoice,            "Factura ",                   "Creando factura"},
    {deliveryNote,         customer, docKind::deliveryNote,   sells,     1, &P::nroinitra,          less,      nothing, no,     no,     yes,     yes,    lastDeliveryNote,       "N/E o remisión ",            "Creando Nota de Entrega o remisión"},
    {quote,                customer, docKind::quote,          quotes,    0, &P::nroinipre,          untouched, typed,   no,     no,     no,      no,     lastQuote,              "Cotizaciones ",              "Creando cotizaciones"},
    {order,                customer, docKind::customerOrder,  orders,    0, &P::nropedcli,          reserved,  typed,   no,     no,     no,      yes,    noLastDocument,         "Pedido cliente ",            "Creando cotización"},
    {returned,             customer, docKind::invoiceReturn,  takesBack, 0, &P::nro_nc_dev_ventas,  more,      net,     no,     yes,    no,      no,     lastReturn,             "Devolución Factura ",        "Creando devolución factura"},
    {held,                 customer, docKind::heldInvoice,    sells,     0, &P::nrofacesp,          untouched, nothing, no,     no,     yes,     no,     noLastDocument,         "Factura sin Reserva ",       "Creando factura"},
    {noteReturned,         customer, docKind::deliveryReturn, takesBack, 0, &P::nroinidev,          more,      nothing, no,     no,     no,      yes,    lastNoteReturn,         "Devolución N/E ",            "Creando devolución de N/E"},
    {purchaseReturned,     supplier, docKind::invoiceReturn,  takesBack, 0, &P::nroinidev,          less,      nothing, no,     yes,    no,      yes,    lastPurchaseReturn,     "Devolución Compra ",         "Creando devolución de compra"},
    {supplierNoteReturned, supplier, docKind::deliveryReturn, takesBack, 0, &P::nroinidev,          less,      nothing, no,     no,     no,      yes,    lastSupplierNoteReturn, "Devolución N/E proveedor ",  "Creando devolución de N/E"},
};
// clang-format on

}  // namespace

// The enumerator's value is the index and is not checked, so a new kind needs its row at the same
// place in the table as in SaleKind.
const SaleKindTraits& kindOf(SaleKind kind) { return kinds[static_cast<std::size_t>(kind)]; }

const SaleKindTraits& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida) {
    // The held row matches whatever reaches it, so there is always a result, and the three rows
    // after it are found by enumerator only. `takesBack` with 0 gives the customer's invoice
    // return; with 1, or with 5, which counts as 1, it gives held. The invoice stands before held
    // and so wins for `sells` with 0.
    return *std::ranges::find_if(kinds, [&](const SaleKindTraits& k) {
        return (k.movimiento == movimiento && k.tipsalida == (tipsalida ? 1 : 0)) || k.kind == held;
    });
}

}  // namespace shop::sales
