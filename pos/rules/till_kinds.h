#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "runtime/verdict.h"
#include "sales/core/customer.h"
#include "sales/core/sale_kinds.h"
#include "sales/core/sale_variants.h"

namespace shop::pos {

/** `usual` is the short window for a user with DCT:ACC_TOTALCORTO_FAC, and the full one for all others. */
enum class TotalsWindow : std::uint8_t { shortOne, full, usual };

/** Which totals window each key or button opens for an invoice. Other kinds of document always open the full one. */
struct TotalsKeys {
    TotalsWindow escape, shiftEscape, totalButton, creditButton;
    TotalsWindow editorEscape, editorShiftEscape, editorCash, editorCredit;
};

bool isShort(TotalsWindow window);
/** The key or button that opens the full window, as a message names it; empty when none does. */
std::string wayToFullTotals(const TotalsKeys& keys);

/**
 * One of the tills. There is one window for all of them, which reads these values and never asks which till it is. What
 * the core needs to know stands in the SaleSwitches of its variant. till_kinds.cpp holds the table.
 */
struct TillKind {
    /** `main`: total, then discount and price. `list`: price before the discount. `net`: price after it. */
    enum class Columns : std::uint8_t { main, list, net };

    const char* name;  // of its procedure
    sales::SaleVariant variant;
    const char* title;  // before the kind of document; may be empty
    Columns columns;
    TotalsKeys totals;

    int buttons;            // on each of the two pages
    bool buttonTexts;       // they show caption and price beside the picture
    bool altKeys;           // Alt+F3 to Alt+F12 press the programmed keys
    bool quickEntry;        // the box for codes, for users with SEC:CANAUTOMAT
    bool changes;           // "Cambio cliente", "Cambio cantidad" and "Total crédito"
    bool notesAndProducts;  // "Nota entrega" and "Inventario"
    bool shortCaptions;

    bool showsCustomer;  // with the regime and the number of lines
    bool showsFiscalNumber;
    bool showsCounts;       // the taxable base, and the lines from notes, without price and without serials
    bool showsDescription;  // of the highlighted line, under the list

    bool keepsTaxId;  // of a fixed "?" customer
    bool asksBeforeRemoving;
    bool reprintsAtFiscalStation;
    bool refocuses;  // after a change of page the focus goes back to the box or the list
};

std::span<const TillKind> tillKinds();
const TillKind& tillOf(sales::SaleVariant variant);

/** Refuses the held invoice, which is what sales::kindOf returns for numbers that name no kind. */
qv::Verdict checkKind(sales::SaleKind kind);

/** A till has no fields for customer, seller and warehouse, so it refuses a user who would have to choose them. */
qv::Verdict checkFixedValues(const sales::UserChoices& user);

}  // namespace shop::pos
