#include "receivables/rules/credit_note.h"

#include <algorithm>

#include "data/company/session.h"
#include "runtime/store/connection.h"
#include "sales/core/line.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

constexpr auto noteFailed = "Error agregando nota de crédito ";

Money markedOn(const CpdocuML& document, const std::vector<OpenItem>& items) {
    return std::ranges::find(items, document.control, &OpenItem::control)->montopag;
}

/** By how much the parts are more than a note of this amount and the withheld VAT that it gives back. */
Money excessOf(const AmountParts& parts, const Number& amount) {
    return parts.total() + parts.unbooked - parts.withheld - amount;
}

/** Of several documents, those that are not in the tax book stay outside. The box decides for a single one. */
bool entersBook(const CreditNote& note, const CpdocuML& document) {
    const bool asItsDocument = note.documents.size() > 1 && !note.asWithholding;
    return note.inBook && !(asItsDocument && document.afectalibro);
}

std::string partsTooHigh() {
    return "La base imponible y su " + glo->idimpuesto +
           " suman más que la nota de crédito.|Indique la base sin el impuesto.";
}

void addParts(CpdocuML& row, const CreditNote& note, const CpdocuML& document, const AmountParts& share) {
    row.comoretimp = note.asWithholding;
    if (note.asWithholding) {
        row.porimp = document.porimp;
        row.porretimp = note.customer.porretimp;
        row.montoretimp = row.montosub;
        row.totalexentas = 0;
        return;
    }
    const AmountParts parts = note.partsOf(share, row.montotot);
    if (excessOf(parts, row.montotot) > 0) throw qv::DbError(qv::Fail::refused, partsTooHigh());
    parts.into(row);
    if (parts.withheld) row.porretimp = document.porretimp;
}

void writeRows(const CreditNote& note, RowWriter& writer) {
    const auto ofNotes = note.inBook ? &ParameML::nro_nc_dev_ventas : &ParameML::nroininc;
    const std::string number = writer.drawNumber(note.asReceipt ? &ParameML::nroinirec : ofNotes);
    sales::WrittenBy writtenBy = sales::WrittenBy::now(note.terms.date);
    writtenBy.classifier = note.terms.classifier;
    RemainingAmounts left(writer.documents, RemainingAmounts::locked);
    for (const CpdocuML& document : writer.documents) {
        const Money amount = markedOn(document, note.documents);
        if (note.asWithholding)
            if (const qv::Verdict tax = checkVatWithheld(amount, withholdableOf(document, amount, left)); tax.refused())
                throw qv::DbError(qv::Fail::refused, tax.why());
        CpdocuML row = sales::creditNoteRow(document, writer.customer, amount, number, writtenBy);
        if (note.asReceipt) {
            const CpdocuML payment = sales::settlingRow(document, sales::SettledBy::payment, amount, writtenBy);
            row.tiptran = payment.tiptran;
            row.descrip2 = payment.descrip2;
        }
        row.descrip1 = note.terms.description;
        row.codven = note.terms.collector;
        row.afectalibro = !entersBook(note, document);  // the flag keeps a document out of the tax book
        addParts(row, note, document, note.asWithholding ? AmountParts() : left.takeNote(document, amount));
        writer.add(row, noteFailed);
    }
    if (note.asWithholding) return;  // the customer has paid it
    if (const qv::Verdict verdict = checkStillSold(left, markedTotal(note.documents)); verdict.refused())
        throw qv::DbError(qv::Fail::refused, verdict.why());
}

}  // namespace

void CreditNote::proposeVat() {
    share_ = {};
    stillSold_ = {};
    if (!asWithholding && !documents.empty()) {
        const std::vector<CpdocuML> headers = headersOf(documents);
        RemainingAmounts left(headers);
        for (const CpdocuML& document : headers) share_ += left.takeNote(document, markedOn(document, documents));
        stillSold_ = checkStillSold(left, markedTotal(documents));
    }
    showShare();
}

qv::Verdict CreditNote::checkWithheld() const {
    const std::vector<CpdocuML> headers = headersOf(documents);
    const RemainingAmounts left(headers);
    for (const CpdocuML& document : headers) {
        const Money amount = markedOn(document, documents);
        if (qv::Verdict tax = checkVatWithheld(amount, withholdableOf(document, amount, left)); tax.refused())
            return tax;
    }
    return {};
}

/** Forgets what was typed. */
void CreditNote::showShare() {
    typed_ = false;
    typedVat_ = 0;
    base = share_.base();
    vat.rate = share_.rates[share_.firstRate()].percent;
    vat.set(share_.vat());
    accepted_ = {base, vat, typed_};
}

void CreditNote::takeBack() {
    base = accepted_.base;
    vat = accepted_.vat;
    typed_ = accepted_.typed;
}

/** Base and VAT are rounded apart, so that they can be a cent more than the note. Then the VAT gives way. */
qv::Verdict CreditNote::checkTyped() {
    const Money cent = Number(1, 2);
    const auto excess = [this] { return excessOf(partsOf(share_, markedTotal(documents)), markedTotal(documents)); };
    if (vat.amount && excess() == cent) vat.set(vat.amount - cent);
    if (excess() > 0) {
        takeBack();
        return partsTooHigh();
    }
    accepted_ = {base, vat, typed_};
    return {};
}

/** The VAT follows at its rate. If one was typed that belongs to this base, only the base before was wrong, and it stays. */
qv::Verdict CreditNote::baseTyped() {
    if (base < 0) {
        takeBack();
        return negativeAmount;
    }
    typed_ = true;
    const Number usualRate = share_.rates[share_.firstRate()].percent;
    if (typedVat_ && qv::abs(typedVat_ - base * usualRate / 100) <= Number(1, 2)) {
        vat.rate = usualRate;
        vat.set(typedVat_);
    } else {
        vat.follow(base);
    }
    return checkTyped();
}

/** A VAT that is refused leaves its rate to the next base. One that was typed as 0 has none. */
qv::Verdict CreditNote::vatTyped() {
    TaxEntry before = vat;
    before.takeBack();
    if (vat.text == before.text) return {};  // it was only passed, and the share of several rates is no single one
    const bool asAmount = !sales::AmountOrPercent::of(vat.text.str()).percent;
    const qv::Verdict verdict = vat.typed(base, base);
    const bool same = vat.amount && vat.amount == before.amount;
    if (verdict.refused() || same)
        vat.rate = before.rate;
    else if (!vat.amount && asAmount)
        vat.rate = 0;
    if (same) return {};
    typed_ = true;
    typedVat_ = 0;
    if (verdict.refused()) return verdict;
    const qv::Verdict checked = checkTyped();
    if (checked.ok() && asAmount) typedVat_ = vat.amount;
    return checked;
}

/** What was typed belongs to the document's first rate that has a base; the rest is exempt. */
AmountParts CreditNote::partsOf(const AmountParts& share, const Number& amount) const {
    if (!typed_ || !takesTyping()) return share;
    const std::size_t rate = share.firstRate();
    AmountParts parts = share;
    for (AmountParts::Rate& each : parts.rates) each.base = each.tax = 0;
    parts.rates[rate].base = base;
    parts.rates[rate].tax = vat.amount;
    if (!parts.rates[rate].percent && vat.amount) parts.rates[rate].percent = vat.rate;
    parts.withheld = std::min(parts.withheld, vat.amount);
    parts.exempt = 0;
    parts.exempt = std::max<Number>(amount + parts.withheld - parts.unbooked - parts.total(), 0);
    return parts;
}

qv::Complaint checkCreditNote(CreditNote& note) {
    const qv::Complaint complaint = qv::firstFailed({
        {note.documents.empty(), "No ha indicado los documentos a cancelar.", note.inBook},
        {note.base < 0, negativeAmount, note.base},
    });
    return complaint.ok() ? checkTerms(note.terms, note.documents) : complaint;
}

Saved saveCreditNote(CreditNote note, SaveAttempt& attempt) {
    if (const qv::Verdict verdict = checkCreditNote(note); verdict.refused()) return Saved::refusal(verdict.why());
    const Number total = markedTotal(note.documents);
    return save({.customer = note.customer.codigo.str(),
                 .allowed = dct->actnccxc && (!note.asReceipt || dct->actpagcxc),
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
