#pragma once
#include <cstdint>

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

/** The differences between the kinds of sale. Their table is in sale_kinds.cpp, and their formats are in reports/. */
struct SaleKindTraits {
    enum Stock : std::uint8_t { untouched, less, reserved, more };
    enum Paid : std::uint8_t { net, nothing, typed };  // CPD:MONTOPAGF: paid less change, 0, as typed
    SaleKind kind;
    std::uint8_t side;                   // CPD:TIPREG
    const char* tiptran;                 // CPD:TIPTRAN
    std::uint8_t movimiento, tipsalida;  // GLO:MOVIMIENTO and GLO:TIPSALIDA, for print formats
    std::int32_t ParameML::* counter;    // an invoice under regime 2 has its own
    Stock stock;
    Paid paid;
    bool account;         // payment documents, the customer's account
    bool figures;         // statistics, cash register, commissions
    bool complete;        // serials and prices must be there before the totals
    bool worthNothing;    // a total of 0 is saved without a question
    std::uint8_t last;    // row of the last documents, 0 = none
    const char* title;    // "Factura": description and messages
    const char* failure;  // "Creando factura"

    bool isReturn() const { return movimiento == 3; }
    /** Goods that leave or come back have their serials before the totals. */
    bool needsSerials() const { return complete || isReturn(); }
};
const SaleKindTraits& kindOf(SaleKind kind);
const SaleKindTraits& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida);  // as menus name it

}  // namespace shop::sales
