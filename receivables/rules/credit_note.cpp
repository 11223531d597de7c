#include "receivables/rules/credit_note.h"

#include <algorithm>

#include "data/company/session.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

constexpr auto noteFailed = "Error agregando nota de crédito ";

void addVat(CpdocuML& row, const CreditNote& note, const CpdocuML& document, const ProCliML& customer) {
    row.montoimp = note.vat.amount;
    row.baseimponibleiva = note.base;
    row.comoretimp = note.asWithholding;
    if (note.asWithholding) {
        row.porimp = document.porimp;
        row.porretimp = customer.porretimp;
        row.montoretimp = row.montosub;
        row.totalexentas = 0;
        return;
    }
    row.porimp = note.vat.rate;
    row.porretimp = Number(note.withheldRate);
    row.montoretimp = note.withheld();
    row.totalexentas = std::max<Number>(row.montosub - row.montoimp + row.montoretimp - row.baseimponibleiva, 0);
}

void writeRows(const CreditNote& note, RowWriter& writer) {
    const auto ofNotes = note.inBook ? &ParameML::nro_nc_dev_ventas : &ParameML::nroininc;
    const std::string number = writer.drawNumber(note.asReceipt ? &ParameML::nroinirec : ofNotes);
    sales::WrittenBy writtenBy = sales::WrittenBy::now(note.terms.date);
    writtenBy.classifier = note.terms.classifier;
    for (const CpdocuML& document : writer.documents) {
        const Money amount = std::ranges::find(note.documents, document.control, &OpenItem::control)->montopag;
        CpdocuML row = sales::creditNoteRow(document, writer.customer, amount, number, writtenBy);
        if (note.asReceipt) {
            const CpdocuML payment = sales::settlingRow(document, sales::SettledBy::payment, amount, writtenBy);
            row.tiptran = payment.tiptran;
            row.descrip2 = payment.descrip2;
        }
        row.descrip1 = note.terms.description;
        row.codven = note.terms.collector;
        row.afectalibro = !note.inBook;  // the flag keeps a document out of the tax book
        addVat(row, note, document, writer.customer);
        writer.add(row, noteFailed);
    }
}

}  // namespace

void CreditNote::proposeVat() {
    base = 0;
    vat.clear();
    withheldRate = 0;
    if (!hasVat()) return;
    const OpenItem& item = documents.front();
    base = markedBase(item);
    vat.rate = item.porimp;
    vat.follow(base);
    if (customer.conespecial) withheldRate = item.porretimp;
}

qv::Verdict CreditNote::baseTyped() {
    if (base < 0) {
        proposeVat();
        return negativeAmount;
    }
    vat.follow(base);
    if (base) return {};
    vat.clear();
    withheldRate = 0;
    return {};
}

qv::Verdict CreditNote::vatTyped() {
    if (qv::Verdict verdict = vat.typed(base, base); verdict.refused()) return verdict;
    if (vat.amount <= markedTotal(documents)) return {};
    vat.clear();
    return TaxWords().aboveLimit;
}

std::optional<Complaint> checkCreditNote(CreditNote& note) {
    if (note.documents.empty()) return Complaint{"No ha indicado los documentos a cancelar.", note.inBook};
    if (note.base < 0) return Complaint{negativeAmount, note.base};
    if (note.vat.amount > markedTotal(note.documents)) return Complaint{TaxWords().aboveLimit, note.vat.text};
    return checkTerms(note.terms, note.documents);
}

Saved saveCreditNote(CreditNote note, SaveAttempt& attempt) {
    if (!note.hasVat()) note.proposeVat();
    if (const std::optional<Complaint> complaint = checkCreditNote(note)) return Saved::refusal(complaint->text);
    const Number total = markedTotal(note.documents);
    return save({.customer = note.customer.codigo.str(),
                 .allowed = note.asReceipt ? dct->actpagcxc : dct->actnccxc,
                 .change = {.credits = total, .lastCredit = note.terms.date},
                 .settled = note.documents,
                 .paid = total,
                 .date = note.terms.date,
                 .keys = static_cast<int>(note.documents.size()),
                 .last = note.asReceipt ? lastReceipt : lastCreditNote,
                 .failure = noteFailed,
                 .write = [&](RowWriter& writer) { writeRows(note, writer); }},
                attempt);
}

}  // namespace shop::receivables
