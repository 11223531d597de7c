/*
 * Enters invoices and debit notes by hand, one page class serving both kinds. The controls edit
 * document_ directly, and its rules propose and check the values; as the focus moves forward, each
 * entry asks for what must come before it. enter() begins an empty document, accepting the first
 * field brings its date up to the present day, and save() hands it over and begins the next one.
 * The kind is fixed at construction and decides which fields, checks and commands exist.
 */
#include <cstdlib>

#include "data/company/numbers.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/documents/leaving.h"
#include "data/lookups/lookups.h"
#include "receivables/rules/entered_document.h"
#include "receivables/windows/account_window.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

using namespace ui;

namespace shop::receivables {

namespace {

using enum EnteredDocument::Need;

/** An invoice or a debit note that is entered by hand. Each entry checks those before it when it takes the focus. */
class EnteredPage : public AccountPage {
  public:
    EnteredPage(AccountWindow& account, EnteredDocument::Kind kind);
    void enter() override;

  private:
    void addInvoiceHead();
    void addDebitNoteHead();
    void addDates();
    void addBookBox();
    void addAmount();
    void addVat();
    void addFurtherTaxes();
    void addCommands();
    Control& addBase(int rate);
    Control& after(EnteredDocument::Need need, Control& field);
    bool meets(EnteredDocument::Need need) { return w_.passes(document_.check(need)); }
    bool isInvoice() const { return document_.kind == EnteredDocument::invoice; }
    void followDay();
    void save();

    AccountWindow& window_;
    Window& w_;
    EnteredDocument document_;
    SaveAttempt attempt_;
    Vendedores ven_;
    Operaciones ope_;
    std::int32_t comingNumber_ = 0;
    std::uint8_t copies_ = 0;
    // A copy for the total line, renewed by compute() before the screen is refreshed.
    Money balance_;
    Control* first_ = nullptr;

    void compute() override { balance_ = document_.balance(); }
};

EnteredPage::EnteredPage(AccountWindow& account, EnteredDocument::Kind kind)
    : window_(account), w_(account.w), document_(kind) {
    // Fields are added in the order in which they are filled in, which the checks on focus rely
    // on. The head comes first and sets first_, the field that enter() and save() focus.
    w_.column(1);
    w_.group();
    if (isInvoice())
        addInvoiceHead();
    else
        addDebitNoteHead();
    addDates();
    w_.entry("Clasificador documento:", document_.classifier)
        .size(170)
        .lookup(ope_, Tipos_Operaciones)
        .required(dct->operacobliga);
    addBookBox();
    w_.column(1);
    w_.group();
    addAmount();
    addVat();
    addFurtherTaxes();
    // Copies are asked for debit notes only, because save() prints no invoice.
    if (!isInvoice()) limitCopies(w_, w_.entry("Copias:", copies_, "n02"), copies_, dct->actimpcxc);
    w_.total(isInvoice() ? "Total factura:" : "Total:", balance_, money);
    addCommands();
}

Control& EnteredPage::after(EnteredDocument::Need need, Control& field) {
    // Hangs the check on the moment the field takes the focus and returns the same field, so
    // callers can go on chaining.
    return field.selected([this, need] { meets(need); });
}

void EnteredPage::addInvoiceHead() {
    first_ = &w_.entry("Nro. Factura:", document_.number).size(170).required();
    first_->accepted([this] {
        // The date is brought up to date first, then the number is checked together with the
        // customer's code. A refusal is shown at the number itself.
        followDay();
        const qv::Verdict verdict = checkInvoiceNumber(document_.customer.codigo.str(), document_.number.str());
        if (verdict.refused()) w_.refuse(*first_, verdict.why());
    });
    onBack(*first_, [this] { window_.showMovements(); });
    after(needsNumber, w_.entry("Vendedor:", document_.seller).size(90).required().lookup(ven_, SeleccVendedores));
    after(needsSeller, w_.entry("Detalle:", document_.description).size(200).wide().required());
}

void EnteredPage::addDebitNoteHead() {
    w_.text("Número N/D:", comingNumber_, "n06").size(60);
    first_ = &w_.entry("Detalle:", document_.description).size(200).wide().required();
    // Going back from the first field does nothing here, whereas on an invoice it returns to the
    // movements.
    onBack(first_->accepted([this] { followDay(); }), [] {});
    after(needsDescription, w_.entry(" ", document_.description2).size(200).wide());
}

void EnteredPage::addDates() {
    // Issue date and days determine the due date: 10 March and 30 days give 9 April.
    const auto countDays = [this] { document_.due = document_.issued + document_.days; };
    Control& issued = after(needsDescription, w_.entry("Fecha Emis/exped.:", document_.issued, "d06b").required());
    issued.accepted(countDays);
    if (!isInvoice()) onlyIfMayDate(issued);  // an invoice has the date of its paper
    after(needsDate, w_.entry("Días:", document_.days, "n3")).accepted(countDays);
    after(needsDate, w_.entry("F.Vencimiento:", document_.due, "d06b")).accepted([this] {
        // The opposite direction: a typed due date sets the days, so 15 March after an issue on 10
        // March gives 5. An empty due date gives 0.
        document_.days = document_.due ? std::abs(document_.due - document_.issued) : 0;
    });
}

/** A debit note's box chooses its series of numbers, and whether it is taxed. A series that is full cannot be chosen. */
void EnteredPage::addBookBox() {
    Control& box = w_.check(isInvoice() ? "¿ Afecta libro de ventas?" : "¿Afecta libro de ventas?", document_.inBook);
    // An invoice carries the number of its paper, so its box has no series to choose.
    if (isInvoice()) return;
    box.accepted([this] {
        try {
            // inBook already has its new value here, so counter() answers for the newly chosen
            // series.
            comingNumber_ = comingNumber(document_.counter());
            document_.proposeBase();
        } catch (const qv::DbError& error) {
            // Undoes the tick. comingNumber_ still shows the number of the former series, because
            // the exception came before the assignment.
            document_.inBook = !document_.inBook;
            showError(error, "", Icon::warning);
        }
    });
}

void EnteredPage::addAmount() {
    Control& amount = w_.entry("Monto:", document_.amount, money).size(amountWidth).required();
    // The amount needs a due date before it can be entered; once accepted, amountTyped() gives the
    // verdict that is shown at this field.
    amount.selected([this] { meets(needsDueDate); }).accepted([this] {
        w_.passes({document_.amountTyped(), document_.amount});
    });
}

Control& EnteredPage::addBase(int rate) {
    Control& base = w_.entry("Base imponible:", document_.base[rate], money).size(amountWidth);
    // The rate is an index into the document's bases: 0 belongs to the VAT that can be typed, 1
    // and 2 to the further rates of an invoice.
    return base.accepted([this, rate] { w_.passes({document_.baseTyped(rate), document_.base[rate]}); });
}

void EnteredPage::addVat() {
    addBase(0).selected([this] { w_.passes(document_.check(needsAmount, needsAmount)); });
    after(needsAmount, taxEntry(w_, glo->idimpuesto + ":", document_.vat, [this] { return document_.vatTyped(); }));
    percentBeside(w_, document_.vat.rate);
    // A debit note has a single base and VAT; only an invoice goes on to the two other rates.
    if (!isInvoice()) return;
    for (const auto& [rate, tax] : {std::pair(1, &document_.vatB), {2, &document_.vatC}}) {
        addBase(rate);
        // The VAT of these rates is displayed, not typed. Its caption is put together when needed,
        // from the rates the document then holds, so the index is captured by value to outlast the
        // loop.
        w_.text("", *tax, money).beside().size(90).captionFrom([this, which = rate] {
            return glo->idimpuesto + " " + qv::Number(document_.rates[which]).plain() + " %:";
        });
    }
}

void EnteredPage::addFurtherTaxes() {
    const auto add = [this](const qv::TextField& name, TaxEntry& tax) {
        // The handler keeps a reference to the tax inside document_, which lives as long as the
        // page, and not to a local of this function.
        after(needsAmount, taxEntry(w_, name + ":", tax, [this, &tax] { return document_.furtherTaxTyped(tax); }));
        percentBeside(w_, tax.rate);
    };
    // The company settings are read once, while the page is built, so a further tax that is
    // switched off has no entry at all.
    if (dct->actimp2) add(dct->idimpuesto2, document_.tax2);
    if (dct->actimp3) add(dct->idimpuesto3, document_.tax3);
    // Withholding depends on the customer, who can change while the window is open, so it is a
    // condition on visibility and not a choice made at construction.
    const auto withholds = [this] { return document_.customer.conespecial; };
    const std::string caption = "Retenido sobre " + glo->idimpuesto + ":";
    taxEntry(w_, caption, document_.withheld, [this] { return document_.withheldTyped(); }).showIf(withholds);
    percentBeside(w_, document_.withheld.rate).showIf(withholds);
}

void EnteredPage::addCommands() {
    // Everything is checked when the button takes the focus, before it can be pressed from the
    // keyboard.
    window_.asMain(window_.command("&Aceptar", [this] { save(); }).icon("check")).selected([this] { meets(needsAll); });
    const auto reprint = [this] {
        reprintLast(lastDebitNote, "¿ Desea Ud. Imprimir la última Nota de Débito emitida ?");
        // Entering again after a reprint discards what had been typed and asks for the coming
        // number anew.
        enter();
    };
    if (!isInvoice()) window_.command("&Reimprimir", reprint).icon("printer");
    window_.command("&Cancelar", [this] { window_.showMovements(); }).icon("x");
}

void EnteredPage::enter() {
    w_.focus(*first_);
    // A new day is offered before the document begins, so that the document starts with the
    // processing date already settled.
    offerNewDay();
    document_.begin(window_.customer);
    attempt_ = {};
    copies_ = glo->copias;
    ven_.codven = document_.seller;
    // A seller whose row cannot be read is cleared, and since the entry is required, the user has
    // to choose one.
    if (isInvoice() && !qv::get(ven_)) document_.seller.clear();
    // With a full counter the window is already closing, and the 0 merely fills the display.
    if (!isInvoice()) comingNumber_ = window_.comingNumberOrClose(document_.counter()).value_or(0);
}

/** The page can have stood open, and empty, since yesterday. */
void EnteredPage::followDay() {
    // The date is remembered before offerNewDay() can change it, because it tells a proposed issue
    // date from a typed one.
    const qv::Date proposed = dct->fechaproceso;
    // With 5 March proposed, 30 days and a new day of 6 March, the issue date becomes 6 March and
    // the due date 5 April. An issue date typed as 1 March stays.
    if (!offerNewDay() || document_.issued != proposed) return;
    document_.issued = dct->fechaproceso;
    document_.due = document_.issued + document_.days;
}

void EnteredPage::save() {
    if (!confirmDate(w_, document_.issued)) return;
    const Saved saved = saveAndTell([this] { return saveEntered(document_, attempt_); }, "Un momento por favor...");
    // After a failure the document and the attempt are kept, so the user can correct and accept
    // again.
    if (!saved) return w_.focus(*first_);
    document_.begin(window_.customer);  // whatever fails from here on, the same document is not saved twice
    // Uses the saved result and not document_, which is already a new, empty document by now.
    if (!isInvoice()) printSaved(saved, copies_);
    afterSaving("", [this] { enter(); });
}

}  // namespace

std::unique_ptr<AccountPage> invoicePage(AccountWindow& account) {
    return std::make_unique<EnteredPage>(account, EnteredDocument::invoice);
}
std::unique_ptr<AccountPage> debitNotePage(AccountWindow& account) {
    return std::make_unique<EnteredPage>(account, EnteredDocument::debitNote);
}

}  // namespace shop::receivables
