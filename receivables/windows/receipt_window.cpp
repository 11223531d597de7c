/*
 * Lets the user make up one receipt or advance (deductions, means of payment, terms), then saves
 * and prints it. totalpago() fills a Receipt and hands it to ReceiptWindow, whose fields write
 * straight into that receipt. Handlers judge what was entered and derive the amounts that depend
 * on it, while followNet() carries the resulting net into the payment split. save() calls
 * followNet() once more, has the whole receipt checked and stores it; run() prints after the
 * window has closed. Deduction fields exist only for a receipt that takes deductions, the field
 * for a new advance only in advance mode.
 */
#include <algorithm>
#include <optional>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/observations.h"
#include "data/lookups/lookups.h"
#include "data/tables/conceptosret.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "runtime/values/picture.h"
#include "sales/totals/split_fields.h"

using namespace ui;
using qv::Number;
using shop::sales::PaymentSplit;

namespace shop::receivables {

namespace {

constexpr sales::SplitFields::Use splitWords{.cashTooMuch = "Monto en efectivo no puede ser mayor que el monto neto.",
                                             .chequeTooMuch = "Monto en cheque no puede ser mayor que el monto neto.",
                                             .cardTooMuch = "Monto en tarjeta no puede ser mayor que el monto neto.",
                                             .otherTown = "¿De otra plaza?",
                                             .oneRow = true};
constexpr sales::AdvanceWords advanceWords{.aboveTotal = "Monto excede del total de lo pagado."};
constexpr int deductionWidth = 120, totalWidth = 160;

/** How a receipt or an advance is paid. A receipt for a single document also takes an advance and withholdings. */
class ReceiptWindow {
  public:
    ReceiptWindow(const ProCliML& customer, Receipt receipt, const Withholdable& withholdable);
    bool run();

  private:
    void addAdvanceTaken();
    void addAdvanceApplied();
    void addIncomeTax();
    Control& addNote(const std::string& caption, WithheldNote& note, sales::TaxEntry& entry, const Money& whole);
    void addNotes();
    void addTotals();
    void addMoney();
    void addTerms();

    void opened();
    void followNet();
    void proposeAdvance();
    void advanceTyped();
    void baseTyped();
    void proposeIncomeTax();
    void withholdIncomeTax();
    void incomeTaxTyped();
    qv::Verdict noteTyped(WithheldNote& note, sales::TaxEntry& entry, const Money& whole);
    bool ensureConcept();
    void cashEntered();
    void leaveCashBackwards();
    void collectorEntered();
    void save();

    // This includes takesDeductions(), so when it is true addIncomeTax() has run and concept_ is
    // not null.
    bool withholds() const { return receipt_.takesDeductions() && customer_.calcimpuesto; }
    bool lacksConcept() const { return less_.incomeTax && less_.incomeTaxConcept.empty(); }

    const ProCliML customer_;
    const Withholdable withholdable_;
    Receipt receipt_;
    // A reference into receipt_, so receipt_ has to be declared before it; likewise w_ stands
    // before money_ and terms_, which are built on it. The handlers keep `this`, so a built window
    // must not be copied or moved.
    Deductions& less_ = receipt_.deductions;
    PaymentSplit split_{receipt_.split, customer_};
    Money total_;
    sales::TaxEntry incomeTax_, vat_, further_[3];
    bool baseTyped_ = false;                // then an income tax that is typed does not change it
    std::optional<qv::Text<50>> typedTax_;  // the income tax as it was typed, be it empty; another base leaves it so
    bool applied_ = false;                  // the customer's advances are being used
    ConceptosRet ret_;
    // Belongs to the window and not to one call of save(): pressing Aceptar again after a failed
    // save hands saveReceipt() the same attempt.
    SaveAttempt attempt_;
    Saved saved_;

    Window w_{"Totalizar", "totalpago"};
    sales::SplitFields money_{w_, split_, splitWords};
    TermsFields terms_{w_, receipt_.terms};
    // Null until the field is added. taken_ stays null outside advance mode, and the handlers use
    // that to tell which kind of receipt they deal with.
    Control *taken_ = nullptr, *advance_ = nullptr, *base_ = nullptr, *incomeTaxField_ = nullptr, *concept_ = nullptr;
};

ReceiptWindow::ReceiptWindow(const ProCliML& customer, Receipt receipt, const Withholdable& withholdable)
    : customer_(customer), withholdable_(withholdable), receipt_(std::move(receipt)) {
    w_.arrowsMove();
    addTotals();
    w_.band();
    if (receipt_.mode == Receipt::advance) addAdvanceTaken();
    if (receipt_.takesDeductions()) {
        w_.group();
        addIncomeTax();
        addNotes();
    }
    addMoney();
    addTerms();
    w_.command("&Aceptar", [this] { save(); }).icon("check").main();
    w_.cancel("&Salir");
    w_.opened([this] { opened(); });
    w_.computed([this] { followNet(); });
}

bool ReceiptWindow::run() {
    w_.run();
    printSaved(saved_, terms_.copies);
    return static_cast<bool>(saved_);
}

// What is shown

void ReceiptWindow::addTotals() {
    w_.column(1);
    w_.group();
    w_.total("Total:", total_, money).size(totalWidth);
    if (!receipt_.takesDeductions()) return;
    w_.column();
    w_.group();
    addAdvanceApplied();
    w_.column(1);
    w_.group();
    w_.total("Neto a cobrar:", receipt_.split.montopag, money).size(totalWidth);
}

void ReceiptWindow::addAdvanceTaken() {
    w_.group();
    taken_ = &w_.entry("Monto del anticipo:", receipt_.advanceTaken, money).size(amountWidth).required();
    taken_->accepted([this] {
        if (receipt_.advanceTaken < 0) w_.refuse(*taken_, negativeAmount);
    });
    onBack(*taken_, [this] { w_.close(); });
}

void ReceiptWindow::addAdvanceApplied() {
    advance_ = &w_.entry("Monto Anticipo:", less_.advance, money).size(deductionWidth).touched();
    advance_->showIf([this] { return applied_; }).accepted([this] { advanceTyped(); }).selected([this] {
        // Proposes only while the amount is zero, so returning to the field keeps an advance that
        // was typed.
        if (!less_.advance) proposeAdvance();
    });
    onBack(*advance_, [this] { w_.close(); });
}

void ReceiptWindow::addIncomeTax() {
    base_ = &w_.entry("Base imponible:", less_.incomeTaxBase, money).size(amountWidth);
    base_->accepted([this] { baseTyped(); });
    incomeTaxField_ = &w_.entry("Retención ISLR:", incomeTax_.text, "s20").size(deductionWidth).beside();
    incomeTaxField_->enable(withholds()).accepted([this] { incomeTaxTyped(); });
    onBack(*incomeTaxField_, [this] {
        incomeTax_.takeBack();
        w_.focus(*base_);
    });
    percentBeside(w_, less_.incomeTaxRate);
    concept_ = &w_.entry("Tipo:", less_.incomeTaxConcept).size(64).beside().lookup(ret_, SeleccConceptosRet);
    concept_->enable(withholds());
}

/** Adds the entry of an amount or a percentage of `whole`, with its rate beside it. */
Control& ReceiptWindow::addNote(const std::string& caption, WithheldNote& note, sales::TaxEntry& entry,
                                const Money& whole) {
    // The handler keeps references to note, entry and whole, so callers must pass members of the
    // window. For the further notes `whole` is total_, and a percentage is therefore taken of its
    // value at the time of typing.
    Control& field = taxEntry(w_, caption, entry, [&, this] { return noteTyped(note, entry, whole); });
    percentBeside(w_, note.rate);
    return field;
}

void ReceiptWindow::addNotes() {
    addNote(glo->idimpuesto + " retención:", less_.vat, vat_, withholdable_.vat);
    int number = 0;
    for (WithheldNote& note : less_.further) {
        // Notes and entries are paired by position, so further_ needs at least as many elements as
        // less_.further. The caption counts from one: further_[0] is shown as "Otra N/C 1:".
        sales::TaxEntry& entry = further_[number];
        addNote("Otra N/C " + std::to_string(++number) + ":", note, entry, total_).enable(dct->actnccxc);
        w_.check("¿Afecta libro?", note.inBook).beside().enable(dct->actnccxc);
        w_.entry("Motivo:", note.reason).size(200).beside().wide().enable(dct->actnccxc);
    }
}

void ReceiptWindow::addMoney() {
    if (!receipt_.takesDeductions()) w_.group();  // one card for both, or the window is too high for a small screen
    money_.offered = [this](PaymentSplit::Part part) {
        // A receipt without money is settled through the first instrument alone; cash, cheque and
        // card are then not offered.
        return !receipt_.withoutMoney || part == PaymentSplit::instrument1;
    };
    money_.cashEntered = [this] { cashEntered(); };
    onBack(money_.addCash().caption("En &Efectivo:"), [this] { leaveCashBackwards(); });
    money_.addCheque();
    money_.addCard();
    money_.addInstrument(PaymentSplit::instrument1);
}

void ReceiptWindow::addTerms() {
    w_.group();
    Control& collector = terms_.addCollector().caption("&Cobrador:").selected([this] { collectorEntered(); });
    collector.backTo(money_.amountField(PaymentSplit::instrument1));
    terms_.addDescription().beside().selected([this] {
        if (ensureConcept()) terms_.ensureCollector();
    });
    terms_.addDate(receipt_.documents);
    terms_.addClassifier("Clasificador de documento:").beside();
}

// How it behaves

void ReceiptWindow::opened() {
    terms_.propose();
    if (!receipt_.takesDeductions()) return;
    less_.incomeTaxBase = withholdable_.incomeTaxBase;
    proposeIncomeTax();
    applied_ = customer_.anticipos > 0 && sales::askToApplyAdvances(customer_.anticipos, advanceWords);
    if (!applied_) onBack(*base_, [this] { w_.close(); });  // it is the first field
    w_.refresh();
}

/** Cash follows the net amount. What was said otherwise stays, and has to be corrected if it does not fit any more. */
void ReceiptWindow::followNet() {
    total_ = receipt_.total();
    // While the net is unchanged the split is left alone. Without this return, the cash would be
    // worked out anew on each call and overwrite what the user had divided among the means of
    // payment.
    if (receipt_.split.montopag == receipt_.net()) return;
    receipt_.split.montopag = receipt_.net();
    split_.followInCash();
}

// The smaller of the two figures: with advances of 300 and a total of 1000 it proposes 300, with
// advances of 1500 it proposes 1000.
void ReceiptWindow::proposeAdvance() { less_.advance = std::min<Number>(customer_.anticipos, receipt_.total()); }

void ReceiptWindow::advanceTyped() {
    const qv::Verdict verdict =
        sales::checkAppliedAdvance(less_.advance, customer_.anticipos, receipt_.total(), advanceWords);
    if (!w_.passes({verdict, less_.advance})) return proposeAdvance();
    // An advance that covers the whole total leaves no room for the income tax, so it is lowered
    // by that tax. With a total of 1000, a tax of 30 and 1000 typed, the advance becomes 970, and
    // 970 + 30 is again the total.
    if (less_.advance == receipt_.total() && less_.incomeTax < less_.advance) less_.advance -= less_.incomeTax;
}

/** The usual income tax follows the base. If an amount or a percentage was typed, that stays. */
void ReceiptWindow::baseTyped() {
    if (less_.incomeTaxBase < 0) w_.refuse(*base_, negativeAmount);
    if (less_.incomeTaxBase > withholdable_.highestBase)
        w_.refuse(*base_,
                  "El monto base no puede ser mayor a " + qv::show(Number(withholdable_.highestBase), "n-23.2") + ".");
    // A base of zero counts as not typed, so an amount of tax typed later may determine the base
    // again.
    baseTyped_ = less_.incomeTaxBase != 0;
    proposeIncomeTax();
    if (!baseTyped_ || !typedTax_) return;
    // proposeIncomeTax() has just replaced the text with the usual tax. The remembered text is put
    // back and judged afresh, so a typed "5%" is applied to the new base.
    incomeTax_.text = *typedTax_;
    incomeTaxTyped();
}

void ReceiptWindow::proposeIncomeTax() {
    // Where nothing may be withheld the rate is zero, and the same path is used with no tax to
    // propose.
    incomeTax_.propose(less_.incomeTaxBase, withholds() ? Number(customer_.porret) : Number());
    withholdIncomeTax();
}

void ReceiptWindow::withholdIncomeTax() {
    less_.incomeTax = incomeTax_.amount;
    // Only the rate is capped at 100; the amount is taken over as it is.
    less_.incomeTaxRate = std::min<Number>(incomeTax_.rate, 100);
}

/** After a refusal the customer's usual withholding is shown, and what is shown counts. */
void ReceiptWindow::incomeTaxTyped() {
    constexpr sales::TaxWords words{.aboveLimit = "Monto retención no puede ser mayor al monto de la transacción.",
                                    .aboveHundred = "% Retención no puede ser mayor al 100 %.",
                                    .negative = negativeAmount};
    const Number total = receipt_.total();
    if (!baseTyped_ && less_.incomeTaxBase)
        less_.incomeTaxBase = withholdable_.incomeTaxBase;  // an amount typed before may have told another one
    // A plain amount such as "30" determines the base as long as the user typed none; "3%" does
    // not, since a percentage needs a base to work on.
    const bool tellsBase = !baseTyped_ && !sales::AmountOrPercent::of(incomeTax_.text.str()).percent;
    // Text that determines the base is not remembered: baseTyped() would otherwise replay it
    // against a base typed afterwards. The text is copied before typed() works on the entry.
    typedTax_ = tellsBase ? std::nullopt : std::optional(incomeTax_.text);
    qv::Verdict verdict = incomeTax_.typed(less_.incomeTaxBase, total, words);
    // The advance and the tax together may not exceed the total: with a total of 1000 and an
    // advance of 800, a tax of 250 is refused and 200 passes.
    if (verdict.ok() && incomeTax_.amount > total - less_.advance)
        verdict = "Monto retención no puede ser mayor que el monto del pago menos el anticipo.";
    if (verdict.ok() && !dct->actnccxc)
        verdict = sales::checkOnlyIncomeTax(incomeTax_.amount,
                                            tellsBase ? withholdable_.highestBase : less_.incomeTaxBase, customer_);
    if (!w_.passes({verdict, incomeTax_.text})) {
        // The refused text must be forgotten, or the next change of the base would bring it back.
        typedTax_.reset();
        return proposeIncomeTax();
    }
    if (tellsBase) {
        // Works backwards from the amount and the customer's usual rate to a base, then has the
        // rate found again for that base, so that base, rate and amount are stored as one set by
        // withholdIncomeTax().
        less_.incomeTaxBase = baseOfIncomeTax(incomeTax_.amount, Number(customer_.porret), withholdable_);
        incomeTax_.rate = Number(customer_.porret);
        incomeTax_.findRate(less_.incomeTaxBase);
    }
    withholdIncomeTax();
}

/** After a refusal the note is empty. */
qv::Verdict ReceiptWindow::noteTyped(WithheldNote& note, sales::TaxEntry& entry, const Money& whole) {
    constexpr sales::TaxWords words{.aboveLimit = withheldTooMuch,
                                    .aboveHundred = "% Retención no puede ser mayor al 100 %."};
    const bool isVat = &note == &less_.vat;
    // The customer's usual rate serves as the default for the VAT note only, and only while the
    // entry has no rate of its own.
    if (isVat && !entry.rate) entry.rate = Number(customer_.porretimp);  // an amount that it gives keeps it
    // Cleared before net() is asked for, so that the earlier amount of this same note does not
    // narrow its own limit when it is typed again. A negative net gives a limit of zero.
    note.amount = 0;
    const Number most = std::max<Number>(receipt_.net(), 0);
    qv::Verdict verdict = entry.typed(whole, most, words);
    if (verdict.ok() && isVat) verdict = checkVatWithheld(entry.amount, withholdable_);
    if (verdict.ok() && entry.amount > most) verdict = withheldTooMuch;
    // Runs before the entry is copied into the note, so a refused or empty entry leaves nothing
    // behind in the receipt.
    if (verdict.refused() || !entry.amount) entry.clear();
    note.amount = entry.amount;
    note.rate = Number(entry.rate);
    return verdict;
}

bool ReceiptWindow::ensureConcept() { return !lacksConcept() || w_.passes({noConcept, less_.incomeTaxConcept}); }

void ReceiptWindow::cashEntered() {
    w_.passes(qv::firstFailed({
        {taken_ && !receipt_.advanceTaken, "No ha indicado el monto de la nota.", receipt_.advanceTaken},
        {lacksConcept(), noConcept, less_.incomeTaxConcept},
        {receipt_.net() < 0, withheldTooMuch, less_.incomeTaxBase},
    }));
}

// Goes to the field that precedes the cash: the new advance, or the concept if it is enabled. With
// neither, cash is treated as the start and the window closes.
void ReceiptWindow::leaveCashBackwards() {
    if (taken_) return w_.focus(*taken_);
    if (withholds()) return w_.focus(*concept_);
    w_.close();
}

void ReceiptWindow::collectorEntered() {
    // Brings the split up to date first, since the comparison below needs the current net. With a
    // net of 900, means of payment worth 880 stop the user here; a receipt without money skips
    // that comparison.
    followNet();
    CpdocuML& split = receipt_.split;
    money_.passes(qv::firstFailed({
        {!receipt_.withoutMoney && receipt_.money() != receipt_.net(), splitDiffers, split.montoefe},
        {lacksConcept(), noConcept, less_.incomeTaxConcept},
        {split.montoinstru1 && split.codtarinstru1.empty(), noInstrumentKind, split.codtarinstru1},
    }));
}

void ReceiptWindow::save() {
    followNet();
    // The notes have no field for a base of their own. They take the income tax base here, at the
    // last moment, so later changes of it are included.
    less_.vat.base = less_.incomeTaxBase;
    for (WithheldNote& note : less_.further) note.base = less_.incomeTaxBase;
    if (!money_.passes(checkReceipt(receipt_)) || !terms_.confirmDate()) return;
    // Observations are asked for only with a new advance and only if the station is set to do so;
    // giving up that question cancels the save but leaves the window open.
    if (taken_ && glo->observacion && !askObservations(receipt_.observations)) return;
    saved_ = saveAndTell([this] { return saveReceipt(receipt_, attempt_); });
    // An outdated result closes the window too, although run() then returns false. After other
    // failures it stays open with everything that was typed.
    if (saved_ || saved_.outdated) w_.close();
}

}  // namespace

bool totalpago(const ProCliML& customer, std::vector<OpenItem> documents, Receipt::Mode mode, bool withoutMoney) {
    Receipt receipt;
    receipt.mode = mode;
    receipt.customer = customer.codigo.str();
    receipt.documents = std::move(documents);
    receipt.withoutMoney = withoutMoney;
    Withholdable withholdable;
    // Mode, customer and documents have to be in the receipt by now, because takesDeductions() and
    // total() are asked here. Without deductions the withholdable amounts keep their defaults.
    if (receipt.takesDeductions())
        for (const CpdocuML& document : headersOf(receipt.documents))
            withholdable = withholdableOf(document, receipt.total());
    return ReceiptWindow(customer, std::move(receipt), withholdable).run();
}

}  // namespace shop::receivables
