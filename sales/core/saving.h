#pragma once
#include <string>
#include <vector>

#include "data/money.h"
#include "runtime/verdict.h"
#include "sales/core/draft.h"
#include "sales/core/register_entries.h"

namespace shop::sales {

/** What the cashier decided when a save asked for it. */
struct SaleAnswers {
    enum class Consume : std::uint8_t { ask, keep, consume };
    Consume orders = Consume::ask, quotes = Consume::ask;
    bool usedUp = false;  // go on although another till has sold the source or a serial meanwhile, or taken it back
};

struct [[nodiscard]] SavedSale {
    std::string control;  // empty: not saved
    std::string number;   // "000123"
    bool held = false;    // put aside, to be taken up again: nothing is printed or issued
    qv::Text<25> customer;
    Money total;  // less the VAT withheld; of a return all that the goods are worth
    Money paid, change;
    Money patientShare;              // where a payer is invoiced: what is left to invoice to the patient
    std::vector<CashFlow> cashFlow;  // at stations that follow their cash
    bool opensDrawer = false;        // an invoice, or a return that pays out cash
    std::string refused;             // why not, in a sentence for the cashier
    bool unanswered = false;         // the connection broke: it may be saved all the same, which the next try tells
    bool outdated = false;           // another station has changed the source of a return: it has to be read again
    /** A question to ask first, with No as default. The caller notes the answer to `ask` and saves again. */
    std::string question;
    enum Ask : std::uint8_t { nothing, aboutOrders, aboutQuotes, aboutUsedUp } ask = nothing;
    std::vector<std::string> notes;  // to tell afterwards: serials that had left the stock already, or were there

    explicit operator bool() const { return !control.empty(); }
};

/**
 * Saves the document with everything it moves, in one transaction: number, header, payment documents, lines, stock,
 * serials, balances, statistics, register. Either all of it is stored, or nothing and the draft stays as it was. When the
 * connection breaks at the very end, the document is looked up by its key; saving twice gives the first one again.
 * Printing, drawer, receipt and display come after it, and are the window's.
 */
SavedSale saveSale(Draft& draft, const SaleAnswers& answers = {});
/** Puts an invoice aside: no stock, no account, a number of its own. */
SavedSale holdSale(Draft& draft, const SaleAnswers& answers = {});
/** Whether the invoice can be put aside as it is. */
qv::Verdict checkHolding(const Draft& draft);

/** The last document of a kind that this station saved; empty: none. */
std::string lastSaved(SaleKind kind);

}  // namespace shop::sales
