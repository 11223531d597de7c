#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "data/money.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/view.h"
#include "runtime/verdict.h"

namespace shop {
class RemainingAmounts;
}

/** A customer's account as it is read. Looking at it writes nothing. */
namespace shop::receivables {

using Rate = qv::Decimal<2, 7>;

/** The kinds of document that a customer owes: invoices, debit notes and bills. */
std::span<const std::string> owedKinds();

/** One row of the account. */
struct Movement {
    qv::Text<19> control, controldoc;
    qv::Text<10> tiptran;
    qv::Text<12> kind;  // as it is shown: rows that settle another one are indented
    qv::Text<30> number;
    std::int32_t com_fiscal = 0;
    qv::Date fecemis, fecvenc;
    qv::Text<60> descrip1;
    qv::Text<20> odc;
    Money debit, credit;  // a credit is negative
    Money montosal;

    /** Whether it is a document with a balance of its own, rather than a row that settles one. */
    bool hasBalance() const;
};

struct AccountTotals {
    Money debits, credits, movements;  // the last is their sum
    Money advances, customer;          // advances are negative; the customer's balance includes them
};

/** The database adds them up, so that a customer's rows need not be read. */
AccountTotals totalsOf(const std::string& customer);

/**
 * Limits a view of `cpd`, in the order of CpdocuML::keycpd02, to one customer's account. Each document is followed by the
 * rows that settle it. The view reads `customer` whenever it is opened, so the variable has to live as long as the view.
 */
void selectMovements(qv::View& view, CpdocuML& cpd, qv::Text<25>& customer);
Movement movementOf(const CpdocuML& cpd);

struct Account {
    std::vector<Movement> movements;
    AccountTotals totals;
};
/** All of it at once. A window reads only the rows that it shows. */
Account accountOf(const std::string& customer);

/** An invoice, debit note or bill with a balance. */
struct OpenItem {
    qv::Text<19> control;
    qv::Text<10> tiptran;
    qv::Text<30> numref;
    std::int32_t com_fiscal = 0;
    qv::Date fecemis, fecvenc;
    qv::Text<60> descrip1;
    Money montosal;
    bool afectalibro = false;  // it stays out of the sales tax book
    Money montopag;            // what is to be settled now. It marks the document, and is never stored in its row
};
/** The customer's documents with a balance, sorted by kind and number. Nothing is marked on them yet. */
std::vector<OpenItem> openItemsOf(const std::string& customer);
/** One document as an open item, on which `amount` is marked. */
OpenItem openItem(const CpdocuML& document, const qv::Number& amount);
Money markedTotal(std::span<const OpenItem> items);
/** Whether one of them is in the sales tax book, and a credit note on them too. */
bool anyInBook(std::span<const OpenItem> items);
/** The headers of the documents as they are stored now. */
std::vector<CpdocuML> headersOf(std::span<const OpenItem> items);

/** Whether this much can be marked on a document with that balance. */
qv::Verdict checkMarkedAmount(const qv::Number& amount, const qv::Number& balance);
/** Refuses a date before the issue date of one of the documents. */
qv::Verdict checkSettlingDate(std::span<const OpenItem> items, qv::Date date);

/**
 * Refuses credit notes on bills whose goods have come back, as far as the return has left the customer an advance for
 * them. `left` has given the amounts of these notes, which add up to `credited`.
 */
qv::Verdict checkStillSold(const RemainingAmounts& left, const qv::Number& credited);

/** Whether this user may set the due date of this invoice by the day on which the goods were delivered. */
qv::Verdict checkDueDateChange(const CpdocuML& invoice);
/** Moves the due date: the days of credit now count from the delivery. Notifies the subscribers. Throws qv::DbError. */
qv::Verdict changeDueDate(const std::string& control, qv::Date delivered);

/** What users are told when they reach an action without its right. */
inline constexpr auto notAuthorised = "Ud. no tiene autorización para realizar esta operación.";
inline constexpr auto noCredit = "No hay autorización para otorgar crédito al cliente.";
inline constexpr auto negativeAmount = "El monto no puede ser negativo.";

}  // namespace shop::receivables
