/*
 * Books a document's money on the stored totals of a customer or supplier and on the advance notes
 * that pay for it. settleAccount derives the change from an invoice, hands it to moveAccount and
 * then, if advances were used, calls useAdvanceNotes. With that order, a refusal for lack of
 * advances comes before any note is touched.
 */
#include "sales/core/account.h"

#include <algorithm>

#include "data/documents/header.h"
#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "runtime/store/unread_writes.h"
#include "sales/core/settlements.h"

using qv::Number;

namespace shop::sales {

void moveAccount(ProCliML pro, const AccountChange& change) {
    qv::Adjustment totals{
        &pro, {{pro.montodeb, change.debits}, {pro.montocre, change.credits}, {pro.anticipos, change.advances}}};
    if (change.lastCredit) {
        pro.fecha1 = change.lastCredit;
        pro.fecha1s = yyyymmdd(change.lastCredit);
        totals.set.insert(totals.set.end(), {pro.fecha1, pro.fecha1s});
    }
    if (change.lastDebit) {
        pro.fecha2 = change.lastDebit;
        pro.fecha2s = yyyymmdd(change.lastDebit);
        totals.set.insert(totals.set.end(), {pro.fecha2, pro.fecha2s});
    }
    // Only a falling advance total needs its new value checked: a stored 100 with a change of -120
    // leaves -20 in pro.anticipos and is refused.
    if (change.advances >= 0) return qv::adjustUnread({std::move(totals)});
    qv::adjust({std::move(totals)});
    if (pro.anticipos < 0)
        throw qv::DbError(qv::Fail::refused,
                          "Otra estación utilizó los anticipos del cliente. Distribuya el pago de nuevo.");
}

std::vector<CpdocuML> lockDocuments(std::span<const std::string> controls) {
    constexpr std::size_t atOnce = 250;
    std::vector<std::string> keys(controls.begin(), controls.end());
    // Sorting makes callers lock shared documents in the same sequence, so the result does not
    // follow the order of `controls`. 600 keys are read as 250, 250 and 100.
    std::ranges::sort(keys);
    std::vector<CpdocuML> documents;
    for (std::size_t from = 0; from < keys.size(); from += atOnce) {
        HeaderQuery some("KEYCPD01");
        some.among("CONTROL", std::span(keys).subspan(from, std::min(atOnce, keys.size() - from)));
        for (const CpdocuML& document : some.lock()) documents.push_back(document);
    }
    return documents;
}

void useAdvanceNotes(const ProCliML& customer, Number amount, const char* module) {
    HeaderQuery open("KEYCPD03");
    open.where("\"TIPREG\"=1 AND \"MONTOSAL\">0");
    open.equal("CODIGO", customer.codigo.str());
    open.equal("TIPTRAN", docKind::customerAdvance);
    std::vector<CpdocuML> notes = open.lock();
    std::ranges::sort(notes, {}, [](const CpdocuML& note) { return std::pair(note.numref.str(), note.control.str()); });
    std::vector<qv::Adjustment> changes;
    for (CpdocuML& note : notes) {
        if (!amount) break;
        // Notes of 30 and 50 with an amount of 60 give 30 each, which leaves balances of 0 and 20.
        const Number used = std::min<Number>(note.montosal, amount);
        amount = amount - used;
        note.montotot = note.montosal - used;
        if (module) note.desdemodulo = module;
        // The change points into `notes`, so that vector must stay alive and keep its size until
        // adjustUnread has run.
        changes.push_back({&note, {{note.montosal, -used}}, {note.montotot, note.desdemodulo}});
    }
    qv::adjustUnread(std::move(changes));
}

void settleAccount(const ProCliML& customer, const CpdocuML& invoice, const Financing& financing) {
    AccountChange change{.debits = invoice.montotot,
                         .credits = invoice.montopagf + invoice.montoretimp,
                         .advances = -invoice.montopa,
                         .lastDebit = invoice.fecemis};
    if (invoice.montogiros)
        for (const TEMPGIROS& bill : financing.bills) change.debits = change.debits + bill.montobru;
    // Without a credit the date stays empty, and moveAccount leaves the stored one alone.
    if (change.credits) change.lastCredit = invoice.fecemis;
    moveAccount(customer, change);
    if (invoice.montopa) useAdvanceNotes(customer, invoice.montopa);
}

}  // namespace shop::sales
