#pragma once
#include <cstdint>

#include "data/documents/last_document.h"
#include "data/tables/parameml.h"

namespace shop::sales {

/** What a sale window writes. An invoice that is put aside becomes a held one. */
enum class SaleKind : std::uint8_t {
    invoice,
    deliveryNote,
    quote,
    order,
    returned,  // by a customer, with his invoice or without
    held,
    noteReturned,      // by a customer, on a delivery note
    purchaseReturned,  // to a supplier, on his invoice
    supplierNoteReturned,
};
inline constexpr int saleKinds = 9;

/** How menus and print formats name what a sale window writes (GLO:MOVIMIENTO). Held invoices are sales too. */
enum Movement : std::uint8_t { sells = 1, quotes = 2, takesBack = 3, orders = 4 };

/** The differences between the kinds of sale. Their table is in sale_kinds.cpp, and their formats are in reports/. */
struct SaleKindTraits {
    enum Stock : std::uint8_t { untouched, less, reserved, more };
    enum Paid : std::uint8_t { net, nothing, typed };  // CPD:MONTOPAGF: paid less change, 0, as typed
    SaleKind kind;
    std::uint8_t side;                 // CPD:TIPREG
    const char* tiptran;               // CPD:TIPTRAN
    Movement movimiento;               // GLO:MOVIMIENTO
    std::uint8_t tipsalida;            // GLO:TIPSALIDA, 1 for a delivery note
    std::int32_t ParameML::* counter;  // an invoice under regime 2 has its own
    Stock stock;
    Paid paid;
    bool account;         // payment documents, the customer's account
    bool figures;         // statistics, cash register, commissions
    bool complete;        // serials and prices must be there before the totals
    bool worthNothing;    // a total of 0 is saved without a question
    LastDocument last;    // what the station remembers it as
    const char* title;    // "Factura": description and messages
    const char* failure;  // "Creando factura"

    bool isSale() const { return movimiento == sells; }  // or a delivery note
    bool isReturn() const { return movimiento == takesBack; }
    /** Goods that leave or come back have their serials before the totals. */
    bool needsSerials() const { return complete || isReturn(); }
};
const SaleKindTraits& kindOf(SaleKind kind);
const SaleKindTraits& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida);  // as menus name it

}  // namespace shop::sales
