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
constexpr bool yes = true, no = false;

// clang-format off
constexpr SaleKindTraits kinds[] = {
//   kind                  side      type                     menu  counter                 stock      paid     account figures complete worth 0 last description                   failure
    {invoice,              customer, docKind::invoice,        1, 0, &P::nroinifac,          less,      net,     yes,    yes,    yes,     no,     1,   "Factura ",                   "Creando factura"},
    {deliveryNote,         customer, docKind::deliveryNote,   1, 1, &P::nroinitra,          less,      nothing, no,     no,     yes,     yes,    2,   "N/E o remisión ",            "Creando Nota de Entrega o remisión"},
    {quote,                customer, docKind::quote,          2, 0, &P::nroinipre,          untouched, typed,   no,     no,     no,      no,     3,   "Cotizaciones ",              "Creando cotizaciones"},
    {order,                customer, docKind::customerOrder,  4, 0, &P::nropedcli,          reserved,  typed,   no,     no,     no,      yes,    0,   "Pedido cliente ",            "Creando cotización"},
    {returned,             customer, docKind::invoiceReturn,  3, 0, &P::nro_nc_dev_ventas,  more,      net,     no,     yes,    no,      no,     4,   "Devolución Factura ",        "Creando devolución factura"},
    {held,                 customer, docKind::heldInvoice,    1, 0, &P::nrofacesp,          untouched, nothing, no,     no,     yes,     no,     0,   "Factura sin Reserva ",       "Creando factura"},
    {noteReturned,         customer, docKind::deliveryReturn, 3, 0, &P::nroinidev,          more,      nothing, no,     no,     no,      yes,    21,  "Devolución N/E ",            "Creando devolución de N/E"},
    {purchaseReturned,     supplier, docKind::invoiceReturn,  3, 0, &P::nroinidev,          less,      nothing, no,     yes,    no,      yes,    22,  "Devolución Compra ",         "Creando devolución de compra"},
    {supplierNoteReturned, supplier, docKind::deliveryReturn, 3, 0, &P::nroinidev,          less,      nothing, no,     no,     no,      yes,    23,  "Devolución N/E proveedor ",  "Creando devolución de N/E"},
};
// clang-format on

}  // namespace

const SaleKindTraits& kindOf(SaleKind kind) { return kinds[static_cast<std::size_t>(kind)]; }

const SaleKindTraits& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida) {
    return *std::ranges::find_if(kinds, [&](const SaleKindTraits& k) {
        return (k.movimiento == movimiento && k.tipsalida == (tipsalida ? 1 : 0)) || k.kind == held;
    });
}

}  // namespace shop::sales
