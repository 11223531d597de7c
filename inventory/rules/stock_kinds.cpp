/*
 * Defines the three kinds of stock document as constant tables, which StockDocument consults
 * instead of telling the kinds apart itself. Each is built at its first call and lives until the
 * program ends, so a pointer to it stays valid. Flags that a kind does not name are false.
 */
#include "inventory/rules/stock_kinds.h"

#include "data/company/session.h"
#include "data/documents/kinds.h"

namespace shop::inventory::stockKind {

// Goods only enter, so no stock is tested.
const StockKind& charge() {
    static const StockKind kind{.tiptran = docKind::charge,
                                .caption = "Cargo",
                                .word = "cargo",
                                .counter = &ParameML::nroinicar,
                                .allowed = []() -> bool { return dct->traninvcar; },
                                .receives = true,
                                .valued = true};
    return kind;
}

// The only kind that can be taxed.
const StockKind& discharge() {
    static const StockKind kind{.tiptran = docKind::discharge,
                                .caption = "Descargo",
                                .word = "descargo",
                                .counter = &ParameML::nroinides,
                                .allowed = []() -> bool { return dct->traninvdes; },
                                .delivers = true,
                                .valued = true,
                                .taxable = true};
    return kind;
}

// Having both directions set is what makes transfers() true. It is not valued, so takeProduct
// gives its lines no cost. The right to either charges or discharges is enough.
const StockKind& transfer() {
    static const StockKind kind{.tiptran = docKind::transfer,
                                .caption = "Traslado",
                                .word = "traslado",
                                .counter = &ParameML::nroinitras,
                                .allowed = []() -> bool { return dct->traninvcar || dct->traninvdes; },
                                .delivers = true,
                                .receives = true};
    return kind;
}

}  // namespace shop::inventory::stockKind
