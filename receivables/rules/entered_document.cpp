/*
 * Turns an invoice or debit note typed by hand into rows of the customer's account. A form starts
 * with begin(), after which each typed entry corrects the fields that hang on it. The bases lead
 * to the taxes, and the VAT to what is withheld, with taxed_ remembering the base for which the
 * taxes were last worked out. saveEntered() checks everything again and hands save() the change of
 * the account with a callback that writes the rows. VAT withheld at entry gets a second row, which
 * settles that part at once.
 */
#include "receivables/rules/entered_document.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "sales/core/line.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::receivables {

namespace {

constexpr auto withheldAboveVat = "Retención no puede ser mayor a los impuestos.";
constexpr auto withheldAboveHundred = "% Retención no  puede ser mayor al 100 %.";
constexpr auto basesTooHigh = "La base imponible no puede ser mayor al monto del documento.";

/** What differs between the two kinds. */
constexpr struct KindWords {
    const char *tiptran, *noDescription, *failure;
    sales::TaxWords withheld;
} kinds[] = {
    {docKind::invoice,
     "No ha indicado la descripción del documento.",
     "Error: agregando factura. Error ",
     {withheldAboveVat, withheldAboveHundred}},
    {docKind::debitNote,
     "Indique la descripción del documento.",
     "Agregando Nota de Débito. Error ",
     {withheldAboveVat, withheldAboveHundred, "Retención no puede ser mayor al 100 %."}},
};  // by EnteredDocument::Kind

// What the three bases leave of the amount is stored as exempt: an amount of 100 with bases 60, 30
// and 0 gives 10. The open balance is already net of the withheld VAT, since the withholding note
// settles that part.
void fillAmounts(CpdocuML& cpd, const EnteredDocument& document) {
    cpd.montobru = cpd.montosub = document.amount;
    cpd.baseimponibleiva = document.base[0];
    cpd.montoimp = document.vat.amount;
    cpd.porimp = document.vat.rate;
    cpd.montoimp2 = document.tax2.amount;
    cpd.porimp2 = document.tax2.rate;
    cpd.montoimp3 = document.tax3.amount;
    cpd.porimp3 = document.tax3.rate;
    cpd.montoretimp = document.withheld.amount;
    cpd.porretimp = Number(document.withheld.rate);
    cpd.montotot = document.total();
    cpd.montosal = document.balance();
    cpd.totalexentas = document.amount - document.base[0] - document.base[1] - document.base[2];
}

void fillInvoice(CpdocuML& cpd, const EnteredDocument& document, const ProCliML& customer) {
    cpd.baseimponible = document.base[0];
    cpd.porimp = document.rates[0];
    cpd.baseimponibler = document.base[1];
    cpd.montoimpr = document.vatB;
    cpd.porimpr = document.rates[1];
    cpd.baseimponiblel = document.base[2];
    cpd.montoimpl = document.vatC;
    cpd.porimpl = document.rates[2];
    cpd.codven = document.seller;
    cpd.tipocli = customer.tipocli;
    cpd.tipopro = customer.tipopro;
}

CpdocuML headerOf(const EnteredDocument& document, const ProCliML& customer, const std::string& number) {
    CpdocuML cpd = sales::newHeader(customer, sales::WrittenBy::now(document.issued));
    cpd.tiptran = kinds[document.kind].tiptran;
    cpd.numref = number;
    cpd.nrocomret = number;
    cpd.contador = cpd.totcontador = 1;
    cpd.tipodoc = 1;
    cpd.descrip1 = document.description;
    cpd.descrip2 = document.description2;
    cpd.diasven = document.days;
    setDueDate(cpd, document.due);
    cpd.rif = customer.rif;
    cpd.nit = customer.nit;
    cpd.direccion = customer.direcc1 + customer.direcc2;
    cpd.afectalibro = !document.inBook;  // the flag keeps a document out of the tax book
    cpd.operaciones = document.classifier;
    fillAmounts(cpd, document);
    if (document.kind == EnteredDocument::invoice) fillInvoice(cpd, document, customer);
    return cpd;
}

/** It repeats its document, and settles what the customer withholds of it. */
CpdocuML withholdingNoteOf(const CpdocuML& document, const ProCliML& customer) {
    // Starts from a full copy, so whatever is not replaced below, such as the customer and the
    // taxes, is the document's. A field added to headerOf() therefore reaches this note too.
    CpdocuML note = document;
    // The copy brings the document's control along. It moves to controldoc, which ties the note to
    // the document.
    note.control.clear();
    note.controldoc = document.control;
    note.tiptran = sales::settlingKind(document, sales::SettledBy::vatAtEntry);
    note.numdoc = document.numref + "R.IMP";
    note.contador = 2;
    note.descrip1 = "Retención sobre " + glo->idimpuesto + " " + document.numref.str();
    note.descrip2 = "Por " + Number(document.montoretimp).plain();
    setDueDate(note, document.fecemis);
    // The gross fields repeat the total of the document, while montotot holds just the withheld
    // VAT. With a balance of 0 the note leaves nothing open itself.
    note.montobru = note.montosub = document.montotot;
    note.montotot = document.montoretimp;
    note.montosal = 0;
    note.tipocli = customer.tipocli;
    note.tipopro = customer.tipopro;
    // The note of an invoice stays out of the tax book whatever the invoice does. That of a debit
    // note keeps the flag it was copied with.
    if (document.tiptran == docKind::invoice) note.afectalibro = true;
    return note;
}

// The number is settled while the rows are being written: a debit note draws it from its counter,
// an invoice keeps the typed one and is refused if the customer has it already.
void writeRows(const EnteredDocument& document, RowWriter& writer) {
    std::string number = document.number.str();
    if (document.kind == EnteredDocument::debitNote)
        number = writer.drawNumber(document.counter());
    else if (const qv::Verdict verdict = checkInvoiceNumber(writer.customer.codigo.str(), number); verdict.refused())
        throw qv::DbError(qv::Fail::refused, verdict.why());
    CpdocuML header = headerOf(document, writer.customer, number);
    // The control must be in the header before the withholding note is made from it, or the note
    // would point to no document.
    header.control = writer.add(header, kinds[document.kind].failure);
    if (header.montoretimp)
        writer.add(withholdingNoteOf(header, writer.customer), "Creando la retención sobre impuesto del pago. Error: ");
}

}  // namespace

void EnteredDocument::begin(const ProCliML& pro) {
    // Read before the assignment below sets every field back to its default. A debit note starts
    // in the book each time.
    const bool keptInBook = kind == debitNote || inBook;
    *this = EnteredDocument(kind);
    inBook = keptInBook;
    customer = pro;
    issued = dct->fechaproceso;
    days = pro.diascre;
    due = issued + days;
    if (kind == invoice) {
        seller = pro.codven;
        std::ranges::copy(vatRates(), std::begin(rates));
    } else {
        rates[0] = usualVatRate();
    }
    // Comes after customer and rates are filled, since the proposed rates are taken from both.
    proposeRates();
}

// A customer without conespecial withholds nothing. Otherwise the customer's own rate wins, and
// the company's stands in when that is zero: 0 with a company rate of 75 gives 75.
Number EnteredDocument::usualWithheldRate() const {
    if (!customer.conespecial) return {};
    return customer.porretimp ? Number(customer.porretimp) : Number(dct->porretimpcli);
}

void EnteredDocument::proposeRates() {
    vat.rate = rates[0];
    tax2.rate = dct->actimp2 ? Number(dct->imppor2) : Number();
    tax3.rate = dct->actimp3 ? Number(dct->imppor3) : Number();
    withheld.rate = usualWithheldRate();
}

/** Taxes that were typed stay while their base does. */
void EnteredDocument::followBases() {
    // Compared before taxed_ is updated, so a second call with the same base leaves the typed
    // taxes alone. The VAT of rates B and C is worked out anew each time: a base of 200 at 8 %
    // gives 16. What is withheld comes last because it rests on the sum of all three.
    if (base[0] != taxed_)
        for (TaxEntry* tax : {&vat, &tax2, &tax3}) tax->follow(base[0]);
    taxed_ = base[0];
    vatB = base[1] * rates[1] / 100;
    vatC = base[2] * rates[2] / 100;
    withheld.follow(vatSum());
}

/** Another base has the usual rates. A rate never parts from its amount, so both stay while the base does. */
void EnteredDocument::taxBases() {
    // Must be asked before followBases(), which makes taxed_ equal to the base.
    if (base[0] != taxed_) proposeRates();
    followBases();
}

Money EnteredDocument::usualBase() const {
    const bool taxed = !dct->contriformal && !sales::paysNoTax(customer.tipocli.str()) && (kind == invoice || inBook);
    return taxed ? amount : Money();
}

void EnteredDocument::proposeBase() {
    // Goes straight to followBases(), so the rates stay as they are even when the base changes.
    // amountTyped() proposes them anew in that case.
    base[0] = usualBase();
    followBases();
}

qv::Verdict EnteredDocument::amountTyped() {
    const bool negative = amount < 0;
    if (negative) amount = 0;
    // Bases B and C are not touched here. check() compares the sum of all three with the amount.
    base[0] = usualBase();
    taxBases();
    return negative ? negativeAmount : "";
}

/** A base may take what those before it leave of the amount. */
qv::Verdict EnteredDocument::baseTyped(int rate) {
    // With an amount of 100 and a base A of 60, base B may take 40. If 50 or -5 is typed, it is
    // refused and 40 is put in its place. Bases after this one are not counted here.
    Number left = amount;
    for (int before = 0; before < rate; ++before) left = left - base[before];
    qv::Verdict verdict;
    if (base[rate] < 0) verdict = negativeAmount;
    if (base[rate] > left) verdict = basesTooHigh;
    if (verdict.refused()) base[rate] = left;
    taxBases();
    return verdict;
}

/** What the customer usually withholds follows another VAT. */
qv::Verdict EnteredDocument::vatTyped() {
    const Money before = vat.amount;
    qv::Verdict verdict = vat.typed(base[0], kind == invoice ? base[0] : amount);
    // A refused VAT leaves nothing withheld. An unchanged one keeps what was typed as withheld,
    // and any other replaces it with the customer's usual share.
    if (verdict.refused())
        withheld.clear();
    else if (vat.amount != before)
        withheld.propose(vatSum(), usualWithheldRate());
    return verdict;
}

qv::Verdict EnteredDocument::withheldTyped() { return withheld.typed(vatSum(), vatSum(), kinds[kind].withheld); }

qv::Complaint EnteredDocument::check(Need last, Need first) {
    // Both ends count: check(needsDate, needsDescription) looks at the description and the date,
    // while check(needsSeller) looks at the number and the seller.
    const auto asked = [=](Need need) { return need >= first && need <= last; };
    // A rate of zero passes, as it stands for an invoice without VAT.
    const bool unknownRate =
        kind == invoice && vat.rate && std::ranges::find(rates, vat.rate.units, &Rate::units) == std::end(rates);
    return qv::firstFailed({
        {asked(needsNumber) && kind == invoice && number.empty(), "No ha indicado el Número del documento.", number},
        {asked(needsSeller) && kind == invoice && seller.empty(), "Vendedor no puede dejarse en blanco", seller},
        {asked(needsDescription) && description.empty(), kinds[kind].noDescription, description},
        {asked(needsDate) && issued.empty(), "No ha indicado la fecha del documento.", issued},
        {asked(needsDueDate) && due < issued,
         "La fecha de Vencimiento no puede ser menor a la fecha de emisión o expedición.", due},
        {asked(needsDueDate) && (days < 0 || days > 999), "Los días de crédito deben estar entre 0 y 999.", days},
        {asked(needsDueDate) && dct->operacobliga && classifier.empty(),
         "No ha indicado el clasificador del documento.", classifier},
        {asked(needsAmount) && !amount, "No se aceptan montos en cero.", amount},
        {asked(needsAll) && amount < 0, negativeAmount, amount},
        {asked(needsAll) && unknownRate, "% de " + glo->idimpuesto + " no puede ser diferente a los configurados",
         vat.text},
        {asked(needsAll) && base[0] + base[1] + base[2] > amount, basesTooHigh, base[0]},
        {asked(needsAll) && withheld.amount > vatSum(), kinds[kind].withheld.aboveLimit, withheld.text},
    });
}

// The same number may exist for another customer or another kind of document, because all four
// fields set here must match.
qv::Verdict checkInvoiceNumber(const std::string& customer, const std::string& number) {
    CpdocuML other;
    other.tipreg = docSide::customer;
    other.codigo = customer;
    other.tiptran = docKind::invoice;
    other.numref = number;
    return qv::first(other, CpdocuML::keycpd03, 4) ? "Nro. de documento ya existe para este cliente." : "";
}

Saved saveEntered(EnteredDocument document, SaveAttempt& attempt) {
    if (const qv::Verdict verdict = document.check(); verdict.refused()) return Saved::refusal(verdict.why());
    const bool invoice = document.kind == EnteredDocument::invoice;
    // These documents set the customer's two dates the other way round than a sale does.
    const sales::AccountChange change{.debits = document.total(),
                                      .credits = document.withheld.amount,
                                      .lastCredit = document.issued,
                                      .lastDebit = document.withheld.amount ? document.issued : qv::Date()};
    // A total of 116 with 12 withheld debits 116 and credits 12, which leaves the balance of 104
    // that the header stores. Two keys are enough for the document and its withholding note.
    return save({.customer = document.customer.codigo.str(),
                 .allowed = invoice ? dct->actfaccxc : dct->actndcxc,
                 .needsCredit = true,
                 .change = change,
                 .keys = 2,
                 .last = invoice ? noLastDocument : lastDebitNote,
                 .failure = kinds[document.kind].failure,
                 .write = [&](RowWriter& writer) { writeRows(document, writer); }},
                attempt);
}

}  // namespace shop::receivables
