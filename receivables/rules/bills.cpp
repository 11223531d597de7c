/*
 * Stores bills of exchange, either as new debt or in place of documents that they settle. Both
 * ways check the plan, describe the work in an Operation and pass it to save() with a function
 * that writes the rows. writeBills serves both and returns the group key, which financeDocuments
 * also puts on its credit notes to tie them to the bills.
 */
#include "receivables/rules/bills.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "sales/core/settlement_rows.h"

namespace shop::receivables {

namespace {

constexpr auto billFailed = "Agregando Giro o letra de cambio. Error ";

qv::Verdict checkPlan(const sales::Financing& plan) {
    if (plan.bills.empty()) return "No se han indicado los giros o letras de cambio o los montos";
    const bool anyEmpty = std::ranges::any_of(plan.bills, [](const TEMPGIROS& bill) { return bill.montobru <= 0; });
    return anyEmpty ? "No se permite monto de giro o letra de cambio en cero (0)." : "";
}

Operation billsOperation(const std::string& customer, const sales::Financing& plan) {
    Operation operation;
    operation.customer = customer;
    for (const TEMPGIROS& bill : plan.bills) operation.change.debits = operation.change.debits + bill.montobru;
    // One key for each bill and one for the group: three bills need 4. Keep this in step with what
    // writeBills takes.
    operation.keys = static_cast<int>(plan.bills.size()) + 1;
    operation.failure = billFailed;
    return operation;
}

/** Returns the key that all these bills share. Bills of documents outside the tax book stay out of it, like them. */
std::string writeBills(const sales::Financing& plan, RowWriter& writer) {
    const std::string firstKey = writer.takeKey(), group = writer.takeKey();
    sales::WrittenBy writtenBy = sales::WrittenBy::now(plan.fecha);
    writtenBy.cashier.clear();
    // all_of is true for an empty list. Without the first test, bills that settle no document
    // would stay out of the tax book. One document in the book is enough to bring in all the
    // bills.
    const bool offBook = !writer.documents.empty() && std::ranges::all_of(writer.documents, &CpdocuML::afectalibro);
    for (const TEMPGIROS& bill : plan.bills) {
        CpdocuML row = sales::billRow(writer.customer, plan, bill, group, writtenBy);
        row.afectalibro = offBook;
        // Compares addresses, so the loop has to go by reference.
        if (&bill == &plan.bills.front()) row.control = firstKey;
        writer.add(row, billFailed);
    }
    return group;
}

}  // namespace

Saved issueBills(const std::string& customer, const sales::Financing& plan, SaveAttempt& attempt) {
    if (const qv::Verdict verdict = checkPlan(plan); verdict.refused()) return Saved::refusal(verdict.why());
    Operation operation = billsOperation(customer, plan);
    operation.allowed = dct->actgircxc;
    // These bills raise the debt by their full sum, with no credit against it.
    operation.needsCredit = true;
    // Captures by reference, so it must run before this function returns.
    operation.write = [&](RowWriter& writer) { writeBills(plan, writer); };
    return save(std::move(operation), attempt);
}

qv::Verdict checkFinanceable(std::span<const OpenItem> documents) {
    if (std::ranges::none_of(documents, [](const OpenItem& item) { return item.tiptran == docKind::bill; })) return {};
    return "Se seleccionaron giros o letras de cambio. El sistema no permite financiar giros o letras de cambio.";
}

Saved financeDocuments(const std::string& customer, const std::vector<OpenItem>& documents,
                       const sales::Financing& plan, SaveAttempt& attempt) {
    // All three checks run before the loop starts; the first refusal in this order is the one
    // reported.
    for (const qv::Verdict& verdict :
         {checkFinanceable(documents), checkPlan(plan), checkSettlingDate(documents, plan.fecha)})
        if (verdict.refused()) return Saved::refusal(verdict.why());
    Operation operation = billsOperation(customer, plan);
    operation.allowed = dct->actnccxc;
    operation.change.credits = markedTotal(documents);
    operation.change.lastCredit = plan.fecha;
    operation.settled = documents;
    // One more key for each credit note: three bills for two documents need 6.
    operation.keys += static_cast<int>(documents.size());
    operation.write = [&](RowWriter& writer) {
        const std::string number = writer.drawNumber(&ParameML::nroininc);
        // The bills go first because the notes need their group key.
        const std::string group = writeBills(plan, writer);
        // Made anew, as writeBills clears the cashier in its own; the notes keep theirs.
        const sales::WrittenBy writtenBy = sales::WrittenBy::now(plan.fecha);
        for (const CpdocuML& document : writer.documents) {
            // There is no test for a missing entry: each header in writer.documents has to come
            // from `documents`.
            const Money amount = std::ranges::find(documents, document.control, &OpenItem::control)->montopag;
            CpdocuML note = sales::creditNoteRow(document, writer.customer, amount, number, writtenBy);
            note.descrip1 = plan.descripgir;
            note.codven = plan.vendedor;
            note.afectalibro = true;  // it is no credit note of the tax book
            note.controlgir = group;
            writer.add(note, "Error agregando nota de crédito ");
        }
    };
    return save(std::move(operation), attempt);
}

}  // namespace shop::receivables
