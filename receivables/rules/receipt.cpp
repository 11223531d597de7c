/*
 * Stores what settles a customer's documents, or an advance, as one set of rows with its movements
 * of the register. saveReceipt() checks the input, operationOf() derives the rights needed and the
 * change of the account, and a callback does the writing. That callback holds withholdings and
 * discounts against what is left of the document before ReceiptRows adds anything. ReceiptRows
 * draws the receipt's number first, since its rows share it, and books the money last. The
 * deductions all go to the first document, which is why checkAmounts() refuses them where the
 * receipt does not take them.
 */
#include "receivables/rules/receipt.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/observations.h"
#include "runtime/store/connection.h"
#include "runtime/values/picture.h"
#include "sales/core/payment_split.h"
#include "sales/core/settlement_rows.h"
#include "sales/core/tax_entry.h"

using qv::Number;
using shop::sales::SettledBy;

namespace shop::receivables {

namespace {

// The deductions are the advance, the income tax, the VAT and three further notes, and the
// movements match the five sums in Receipt::money(). operationOf() reserves keys by these, so a
// new kind of row must raise them.
constexpr int mostDeductions = 6, mostRegisterMovements = 5;
constexpr auto paymentFailed = "Creando el pago . Error: ";
constexpr auto advanceFailed = "Error: agregando nota de crédito. Error ";

// Takes pointers, so that the complaint can name the very field that is below zero.
qv::Complaint checkNotNegative(std::initializer_list<Money*> amounts) {
    for (Money* amount : amounts)
        if (*amount < 0) return {negativeAmount, *amount};
    return {};
}

qv::Complaint checkAmounts(Receipt& receipt) {
    Deductions& less = receipt.deductions;
    CpdocuML& split = receipt.split;
    qv::Complaint complaint =
        checkNotNegative({&receipt.advanceTaken, &less.advance, &less.incomeTaxBase, &less.incomeTax, &less.vat.amount,
                          &less.further[0].amount, &less.further[1].amount, &less.further[2].amount});
    // This comes before the money, since the cash that a window proposes is then below zero too.
    if (complaint.ok() && receipt.net() < 0) complaint = {withheldTooMuch, less.incomeTaxBase};
    if (complaint.ok())
        complaint = checkNotNegative(
            {&split.montoefe, &split.montoche, &split.montotar, &split.montoinstru1, &split.montoinstru2});
    if (complaint.refused()) return complaint;
    // These rules compare sums, and are reached once no single amount is negative. Otherwise a
    // negative amount could make up for one that is too high.
    return qv::firstFailed({
        {receipt.mode == Receipt::advance && !receipt.advanceTaken,
         "No ha indicado el monto de la nota de crédito por pago anticipado.", receipt.advanceTaken},
        {!receipt.total(), "No ha indicado los documentos a cancelar.", split.montoefe},
        {less.sum() && !receipt.takesDeductions(), "Anticipos y retenciones se aplican a un solo documento.",
         split.montoefe},
        {!receipt.withoutMoney && receipt.money() != receipt.net(), splitDiffers, split.montoefe},
    });
}

/**
 * Nobody settles a debt with more VAT than its document holds. Who may only collect is held to the customer's income tax
 * too, since anything above that is a gift, which takes the right to credit notes.
 */
void ensureOnlyTaxIsWithheld(const Receipt& receipt, const RowWriter& writer) {
    const Deductions& less = receipt.deductions;
    const bool incomeTaxIsLimited = less.incomeTax && !dct->actnccxc;
    // Leaves before anything is read when there is nothing to hold to a limit.
    if (!less.vat.amount && !incomeTaxIsLimited) return;
    const Withholdable most = withholdableOf(writer.documents.front(), receipt.total(), RemainingAmounts::locked);
    qv::Verdict tax = checkVatWithheld(less.vat.amount, most);
    // The limit on income tax is asked once the VAT has passed, so a refusal names the VAT first.
    if (tax.ok() && incomeTaxIsLimited)
        tax = sales::checkOnlyIncomeTax(less.incomeTax, most.highestBase, writer.customer);
    if (tax.refused()) throw qv::DbError(qv::Fail::refused, tax.why());
}

/** "Otra N/C" is a discount, and takes its share of the goods that the customer still has, but no more than those. */
void takeDiscounts(Receipt& receipt, const RowWriter& writer) {
    Money discounts;
    for (const WithheldNote& note : receipt.deductions.further) discounts += note.amount;
    // Without a discount the remaining amounts need not be read.
    if (!discounts) return;
    RemainingAmounts left(writer.documents, RemainingAmounts::locked);
    // All notes draw on the same `left`, so a second discount finds what the first has taken
    // already gone. The share is kept in the note for writeDeductions().
    for (WithheldNote& note : receipt.deductions.further)
        if (note.amount) note.share = left.takeDiscount(writer.documents.front(), note.amount);
    if (const qv::Verdict verdict = checkStillSold(left, discounts); verdict.refused())
        throw qv::DbError(qv::Fail::refused, verdict.why());
}

/** What the collector earns by settling this part of an invoice. One that was entered by hand pays no commission. */
Number commissionOn(const CpdocuML& document, const Number& settled) {
    if (document.tiptran != docKind::invoice || document.tipodoc) return 0;
    // The rate applies to the part of the debt that is settled, measured against the total less
    // the VAT withheld at entry. With a total of 116, 16 withheld and a comiscob of 10, settling
    // 50 earns 50 * 10 / 100 = 5.
    return settled * document.comiscob / (document.montotot - document.montoretimp);
}

/** The rows of one receipt, and its movements of the register. */
class ReceiptRows {
  public:
    ReceiptRows(const Receipt& receipt, RowWriter& writer)
        : receipt_(receipt), less_(receipt.deductions), writer_(writer) {
        issuing_.classifier = receipt.terms.classifier;
    }

    void writeAdvance();
    /** Returns a header to print the receipt from, if none of the stored rows carries the receipt's number. */
    std::optional<CpdocuML> writeSettlements(std::span<const OpenItem> items);

  private:
    CpdocuML row(const CpdocuML& document, SettledBy by, const Number& amount) const;
    CpdocuML payment(const CpdocuML& document, const Number& settled) const;
    void earnByTax(CpdocuML& tax, const CpdocuML& document) const;
    CpdocuML incomeTaxNote(const CpdocuML& document) const;
    CpdocuML withheldNote(const CpdocuML& document, const WithheldNote& withheld);
    void writeDeductions(const CpdocuML& document);
    void collect(const char* kind, const std::string& paidDocuments);

    const Receipt& receipt_;
    const Deductions& less_;
    RowWriter& writer_;
    // Its initializer reads receipt_, so it must stay declared after that member.
    sales::WrittenBy issuing_ = sales::WrittenBy::now(receipt_.terms.date, "CxC");
    // Empty until writeAdvance() or writeSettlements() draws it. row(), incomeTaxNote() and
    // collect() use it, so none of them may run earlier.
    std::string number_;
};

void ReceiptRows::writeAdvance() {
    number_ = writer_.drawNumber(&ParameML::nroininc);
    CpdocuML note = sales::advanceRow(writer_.customer, receipt_.advanceTaken, number_, issuing_);
    note.descrip1 = receipt_.terms.description;
    note.codven = receipt_.terms.collector;
    sales::copyMoney(receipt_.split, note);
    const std::string control = writer_.add(note, advanceFailed);
    // Written out first, so that the note is there when its observations are stored under its
    // control.
    writer_.flush();
    storeObservations(control, receipt_.observations);
    collect(docKind::customerAdvance, {});
}

std::optional<CpdocuML> ReceiptRows::writeSettlements(std::span<const OpenItem> items) {
    // A receipt in payment mode has its own counter. The others share the counter of advances and
    // of notes outside the tax book.
    number_ = writer_.drawNumber(receipt_.mode == Receipt::payment ? &ParameML::nroinirec : &ParameML::nroininc);
    // When the deductions cover the whole debt there are no payment rows and no movement of the
    // register, just the notes.
    const bool paysMoney = receipt_.net() > 0;
    std::string paidDocuments;
    for (const CpdocuML& document : writer_.documents) {
        if (!paysMoney) break;
        paidDocuments += " " + document.numref.str();
        // The amount comes from the item with the same control. Each document of the writer must
        // be among the items, since the item found is used at once.
        writer_.add(payment(document, std::ranges::find(items, document.control, &OpenItem::control)->montopag),
                    paymentFailed);
    }
    writeDeductions(writer_.documents.front());
    if (paysMoney) collect("CxC", paidDocuments);
    // Payments, the advance and the income tax note are numbered after the receipt. VAT and
    // further notes draw numbers of their own, so a receipt made of those alone needs a header
    // that is built here and not stored.
    if (paysMoney || less_.advance || less_.incomeTax) return std::nullopt;
    return payment(writer_.documents.front(), receipt_.total());
}

CpdocuML ReceiptRows::row(const CpdocuML& document, SettledBy by, const Number& amount) const {
    CpdocuML cpd = sales::settlingRow(document, by, amount, issuing_);
    cpd.tipodoc = 1;
    cpd.numdoc = number_;
    cpd.descrip1 = receipt_.terms.description;
    cpd.nombre = writer_.customer.nombre;
    cpd.codven = receipt_.terms.collector;
    return cpd;
}

/** Every payment row of a receipt carries its whole split, which must never be added up over rows. */
CpdocuML ReceiptRows::payment(const CpdocuML& document, const Number& settled) const {
    const SettledBy by = receipt_.mode == Receipt::payment ? SettledBy::payment : SettledBy::creditNote;
    // A debt of 116 with 14 in deductions gives a payment row of 102, and the 14 come in through
    // their own rows. The whole sum is taken off each payment, which is right because deductions
    // go with a single document.
    CpdocuML cpd = row(document, by, settled - less_.sum());
    sales::copyMoney(receipt_.split, cpd);
    // Set after the split is copied, so that the advance from the deductions stands.
    cpd.montopa = less_.advance;
    cpd.porret = less_.incomeTaxRate;
    cpd.codret = less_.incomeTaxConcept;
    if (less_.incomeTaxRate && less_.incomeTax) {
        cpd.baseimponible = less_.incomeTaxBase;
        cpd.montoret = less_.incomeTax;
    }
    cpd.fecdocorig = document.fecemis;
    cpd.fecvencdocorig = document.fecvenc;
    cpd.tipofactura = document.tipofactura;
    // Reckoned on all that is settled, deductions included, and not on the smaller amount of this
    // row. That is why earnByTax() adds nothing when there is a payment.
    if (cpd.tiptran == docKind::paymentOfInvoice) cpd.comiscob = commissionOn(document, settled);
    return cpd;
}

/** The commission on a payment counts the taxes that were withheld with it. Without money, they bring it themselves. */
void ReceiptRows::earnByTax(CpdocuML& tax, const CpdocuML& document) const {
    // Any money means a payment row, whose commission covers the taxes already. A commission here
    // as well would pay the collector twice.
    if (receipt_.net() > 0) return;
    tax.codven = receipt_.terms.collector;
    tax.comiscob = commissionOn(document, tax.montotot);
}

CpdocuML ReceiptRows::incomeTaxNote(const CpdocuML& document) const {
    CpdocuML cpd = row(document, SettledBy::incomeTax, less_.incomeTax);
    // Undoes part of what row() has set: this note has tipodoc 0, a number with a suffix that
    // tells it from the payment, and the name from the document.
    cpd.tipodoc = 0;
    cpd.numdoc = number_ + " IMP";
    cpd.descrip1 = "N/C por retención de impuesto ISLR, factura " + document.numref;
    cpd.nombre = document.nombre;
    cpd.tipocli = writer_.customer.tipocli;
    cpd.tipopro = writer_.customer.tipopro;
    cpd.baseimponible = less_.incomeTaxBase;
    cpd.montoret = less_.incomeTax;
    cpd.porret = less_.incomeTaxRate;
    cpd.codret = less_.incomeTaxConcept;
    earnByTax(cpd, document);
    return cpd;
}

CpdocuML ReceiptRows::withheldNote(const CpdocuML& document, const WithheldNote& withheld) {
    CpdocuML cpd = sales::settlingRow(document, SettledBy::withholdingNote, withheld.amount, issuing_);
    sales::takeParty(cpd, writer_.customer);
    // Notes for the tax book are numbered by a counter of their own. Each call uses up a number,
    // so it should be made just for a note that will be stored.
    cpd.numdoc = writer_.drawNumber(withheld.inBook ? &ParameML::nro_nc_dev_ventas : &ParameML::nroininc);
    // The way through an integer drops leading zeros: 00000045 becomes 45. The number drawn must
    // therefore start with digits.
    cpd.nrocomret = std::to_string(std::stoi(cpd.numdoc.str()));
    cpd.montoretimp = withheld.amount;
    cpd.porretimp = withheld.rate;
    cpd.porimp = document.porimp;
    cpd.baseimponibleiva = withheld.base;
    cpd.afectalibro = !withheld.inBook;  // the flag keeps a document out of the tax book
    cpd.comoretimp = true;
    cpd.codret = withheld.taxConcept;
    return cpd;
}

void ReceiptRows::writeDeductions(const CpdocuML& document) {
    const std::string noteFailed = "Error agregando nota de crédito retención sobre " + glo->idimpuesto + "|Error: ";
    if (less_.advance)
        writer_.add(row(document, SettledBy::advance, less_.advance), "Creando el pago por anticipo. Error: ");
    if (less_.incomeTax) writer_.add(incomeTaxNote(document), "Creando la retención del impuesto del pago. Error: ");
    if (less_.vat.amount) {
        CpdocuML note = withheldNote(document, less_.vat);
        note.tipodoc = 1;
        note.descrip1 = "N/C Retención sobre " + glo->idimpuesto + " " + note.numdoc.str();
        note.totalexentas = document.totalexentas;
        earnByTax(note, document);
        writer_.add(note, noteFailed);
    }
    for (const WithheldNote& withheld : less_.further) {
        if (!withheld.amount) continue;
        CpdocuML note = withheldNote(document, withheld);
        note.descrip1 = withheld.reason;
        note.descrip2 = "N/C a factura " + document.numref;
        // A discount in the tax book reduces goods and VAT, so it takes the split found by
        // takeDiscounts(). A note with a tax concept keeps the plain base it was given.
        if (withheld.inBook && withheld.taxConcept.empty()) withheld.share.into(note);
        writer_.add(note, noteFailed);
    }
}

void ReceiptRows::collect(const char* kind, const std::string& paidDocuments) {
    // Nothing is booked for a company without usacaja, nor for a receipt without money.
    if (!dct->usacaja || receipt_.withoutMoney) return;
    CpdocuML money = sales::newHeader(writer_.customer, issuing_);
    money.descrip1 = receipt_.terms.description;
    sales::copyMoney(receipt_.split, money);
    writer_.collect(money, number_, kind, paidDocuments);
}

Operation operationOf(const Receipt& receipt) {
    const bool payment = receipt.mode == Receipt::payment, advance = receipt.mode == Receipt::advance;
    Operation operation;
    operation.customer = receipt.customer;
    const auto& notes = receipt.deductions.further;
    // A payment takes the right to collect. A credit, an advance, a receipt without money or any
    // further note takes the right to credit notes, so a payment with a discount needs both.
    const bool credits =
        !payment || receipt.withoutMoney || std::ranges::any_of(notes, [](auto& note) { return note.amount != 0; });
    operation.allowed = (!payment || dct->actpagcxc) && (!credits || dct->actnccxc);
    if (advance) {
        // An advance adds to what the customer has in hand. A settlement credits the full total
        // and uses up the advance it takes: a total of 116 with an advance of 20 credits 116 and
        // lowers the advances by 20.
        operation.change.advances = receipt.total();
    } else {
        operation.change = {
            .credits = receipt.total(), .advances = -receipt.deductions.advance, .lastCredit = receipt.terms.date};
        operation.settled = receipt.documents;
    }
    operation.paidOn = operation.date = receipt.terms.date;
    operation.paid = receipt.total();
    // An upper limit, not the exact count: three documents give 3 + 6 + 5 = 14.
    operation.keys = static_cast<int>(receipt.documents.size()) + mostDeductions + mostRegisterMovements;
    operation.last = payment ? lastReceipt : lastCreditNote;
    operation.failure = advance ? advanceFailed : paymentFailed;
    return operation;
}

}  // namespace

qv::Verdict checkVatWithheld(const Money& withheld, const Withholdable& most) {
    // More than the VAT left passes just where the document does not tell its VAT and the user may
    // write credit notes. With 16 left on a document that tells it, 20 is refused for everyone.
    if (withheld <= most.vatLeft || (!most.tellsVat && dct->actnccxc)) return {};
    return "Puede registrar hasta " + qv::show(Number(most.vatLeft), "n-23.2") + " de retención de " + glo->idimpuesto +
           ", lo que queda del impuesto del documento.|El resto se cobra, o se rebaja con \"Otra N/C\".";
}

// Finds the base from which a withheld tax was probably reckoned. It tries the share of this
// payment and all that is open at the usual rate, and then looks for another base or another rate
// that explains the tax.
Money baseOfIncomeTax(const Money& tax, const Number& rate, const Withholdable& most) {
    const Money &share = most.incomeTaxBase, &open = most.baseLeft, &highest = most.highestBase;
    const auto distance = [&](const Money& base) { return abs(tax - Money(base * rate / 100)); };
    // On a tie the share of this payment wins.
    const Money& nearest = distance(share) <= distance(open) ? share : open;
    // A paper that adds up the taxes of its lines can differ by some hundredths.
    if (nearest && distance(nearest) <= std::min<Number>(tax, 1) * Number(5, 2)) return nearest;

    // The base that the tax would have at the usual rate: 22 at 2 % gives 1100.
    const Number atUsualRate = tax * 100 / rate;
    const bool higherRate = tax > Money(highest * rate / 100);
    // With 1000 open and a highest base of 1160, a tax of 22 points to 1100. That is above the
    // open base, yet 22 is within the 23.20 that the highest base allows, so 1100 is returned.
    if (atUsualRate > open && !higherRate) return std::min<Number>(atUsualRate, highest);  // also on goods without VAT
    // Rates are multiples of a quarter of a percent: what would be 2.32 % of the share is a tax on something else.
    const Number otherRate = (tax * 400 / share).rounded(0) / 4;
    const bool fitsShare = tax < share && (rate == 0 || tax == Money(share * otherRate / 100));
    // Accepting another rate takes the right to credit notes. Without it, a tax of 15 at a usual
    // rate of 2 % goes on to the last line, which gives a base of 750.
    if (fitsShare && dct->actnccxc) return share;
    // No base explains this tax at the usual rate. It gets the open base if it is below that, and
    // else the highest.
    if (higherRate) return tax < open ? open : highest;
    return std::max<Number>(atUsualRate, share);
}

/** A bill has no taxes of its own. Old debts that are entered by hand often come without the VAT inside them. */
Withholdable withholdableOf(const CpdocuML& document, const Number& paid, const RemainingAmounts& left) {
    if (document.tiptran == docKind::bill) return {.highestBase = paid, .tellsVat = false};
    constexpr int enteredByHand = 1;  // CPD:TIPODOC
    const AmountParts& parts = left.of(document);
    // A part payment takes its proportion of the base: with a base of 100, a total of 116 and 16
    // withheld, paying 50 gives 50 * 100 / 100 = 50.
    const Number share = parts.base() * paid / (parts.total() - parts.withheld);
    const Number open = left.baseToWithhold(document);
    // The share is cut to what is still open, since earlier notes may have used some of it. The
    // highest base is never below the open one. A document entered by hand without VAT is marked
    // as not telling it, which loosens checkVatWithheld().
    return {.incomeTaxBase = std::min(share, open),
            .baseLeft = open,
            .highestBase = std::max(open, std::min<Number>(paid, left.amountToWithhold(document))),
            .vat = parts.vat(),
            .vatLeft = left.vatToWithhold(document),
            .tellsVat = document.tipodoc != enteredByHand || AmountParts::of(document).vat() != 0};
}

Withholdable withholdableOf(const CpdocuML& document, const Number& paid, RemainingAmounts::Reading reading) {
    const std::size_t read = document.tiptran == docKind::bill ? 0 : 1;  // a bill tells nothing that is asked here
    return withholdableOf(document, paid, RemainingAmounts({&document, read}, reading));
}

Number Deductions::sum() const {
    return advance + incomeTax + vat.amount + further[0].amount + further[1].amount + further[2].amount;
}

Money Receipt::money() const {
    return split.montoefe + split.montoche + split.montotar + split.montoinstru1 + split.montoinstru2;
}

qv::Complaint checkTerms(Terms& terms, std::span<const OpenItem> settled) {
    // Asked even when the date is empty, but the complaint about the empty date comes earlier in
    // the list and wins.
    const qv::Verdict date = checkSettlingDate(settled, terms.date);
    return qv::firstFailed({
        {terms.collector.empty(), "No ha indicado el cobrador.", terms.collector},
        {terms.description.empty(), "No ha indicado la descripción.", terms.description},
        {terms.date.empty(), "No ha indicado la fecha.", terms.date},
        {date.refused(), date.why(), terms.date},
    });
}

qv::Complaint checkReceipt(Receipt& receipt) {
    Deductions& less = receipt.deductions;
    CpdocuML& split = receipt.split;
    qv::Complaint complaint = qv::firstFailed({
        {less.incomeTax && less.incomeTaxConcept.empty(), noConcept, less.incomeTaxConcept},
        {split.montoche && split.numche.empty(), "No ha indicado el número del cheque.", split.numche},
        {split.montotar && split.numtar.empty(), "No ha indicado el número de la tarjeta.", split.numtar},
        {split.montoche && split.codbanco.empty(), "No ha indicado el banco.", split.codbanco},
        {split.montoinstru1 && split.codtarinstru1.empty(), noInstrumentKind, split.codtarinstru1},
        {split.montoinstru2 && split.codtarinstru2.empty(), noInstrumentKind, split.codtarinstru2},
    });
    // Missing details are reported before the terms, and the amounts come last.
    if (complaint.ok()) complaint = checkTerms(receipt.terms, receipt.documents);
    return complaint.ok() ? checkAmounts(receipt) : complaint;
}

Saved saveReceipt(Receipt receipt, SaveAttempt& attempt) {
    if (const qv::Verdict verdict = checkReceipt(receipt); verdict.refused()) return Saved::refusal(verdict.why());
    if (receipt.withoutMoney) receipt.split.montoefe = receipt.split.montoche = receipt.split.montotar = 0;
    // Makes the VAT note draw its number from the counter of the tax book, whatever the caller has
    // set.
    receipt.deductions.vat.inBook = true;
    std::optional<CpdocuML> unstored;
    Operation operation = operationOf(receipt);
    // Works on the locals of this function by reference, so it must run before saveReceipt()
    // returns.
    operation.write = [&](RowWriter& writer) {
        // Both checks come before ReceiptRows draws a number or adds a row. takeDiscounts() also
        // fills the shares that the rows read.
        ensureOnlyTaxIsWithheld(receipt, writer);
        takeDiscounts(receipt, writer);
        // Must be set before the rows are written, since they copy the split.
        receipt.split.funcion1 = sales::functionOf(receipt.split.codtarinstru1);
        receipt.split.funcion2 = sales::functionOf(receipt.split.codtarinstru2);
        ReceiptRows rows(receipt, writer);
        if (receipt.mode == Receipt::advance) return rows.writeAdvance();
        unstored = rows.writeSettlements(receipt.documents);
    };
    Saved saved = save(std::move(operation), attempt);
    // Handed over just when saving has succeeded, so that no receipt is printed for rows that were
    // refused.
    if (saved) saved.unstored = unstored;
    return saved;
}

}  // namespace shop::receivables
