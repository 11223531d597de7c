/*
 * Shows a customer's movements with their totals, and lets the clerk change a description, move a
 * due date by the date of delivery, and print. The list reads the records of the customer code in
 * `listed_`, and for each record the debit, credit and balance are worked out into a second buffer
 * that the columns show. Commands read the highlighted document again before they act on it.
 * Moving a due date takes several steps, and the key kept in the meantime also decides whether the
 * date field is visible.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/views.h"
#include "receivables/windows/account_window.h"
#include "receivables/windows/procedures.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/touch.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** Whether this row can be printed. A receipt that an advance has paid in full is printed from the row of that advance. */
bool hasPaper(const CpdocuML& cpd) {
    const std::string& kind = cpd.tiptran.str();
    if (kind.starts_with("PAGx")) return true;
    // These rows count only if they were made in the CxC module.
    if (kind.starts_with("P/Ax")) return cpd.desdemodulo == "CxC";
    // The unary plus makes each constant a plain pointer, so that `auto` finds one element type
    // for the whole list.
    const auto printed = {+docKind::bill,
                          +docKind::debitNote,
                          +docKind::customerAdvance,
                          +docKind::creditOnInvoice,
                          +docKind::creditOnDebitNote,
                          +docKind::creditOnBill};
    return std::ranges::any_of(printed, [&](const char* each) { return cpd.tiptran == each; });
}

/** Every document of the customer with its debit or credit, and the balances that they add up to. */
class MovementsPage : public AccountPage {
  public:
    explicit MovementsPage(AccountWindow& account);
    void enter() override;
    void clear() override;

  private:
    void addList();
    void addBalances();
    void addDeliveryDate();
    void addCommands();

    std::optional<CpdocuML> highlighted();
    void changeDescription();
    void askDeliveryDate();
    void deliveryDateTyped();
    void leaveDeliveryDate();
    void printStatement();
    void reprint();

    AccountWindow& window_;
    Window& w_;
    qv::Text<25> listed_;  // the code of the customer whose rows are shown
    // The record buffer of the list. It changes with the row being read, so actions use a copy
    // from highlighted() where they need the full document.
    CpdocuML cpd_;
    Movement row_;  // what the columns show of the row that is being read
    AccountTotals totals_;
    qv::Date delivered_;
    std::string invoiceToMove_;  // its key, while its delivery date is being typed
    List* rows_ = nullptr;
    Control* deliveredField_ = nullptr;
};

MovementsPage::MovementsPage(AccountWindow& account) : window_(account), w_(account.w) {
    addList();
    addBalances();
    addCommands();
}

void MovementsPage::addList() {
    rows_ = &w_.list(cpd_, CpdocuML::keycpd02);
    // The selection is tied to listed_ itself: setting another code and reloading is enough to
    // show another customer.
    selectMovements(rows_->view(), cpd_, listed_);
    rows_->column("", {});
    keepWidth(rows_->column("Documento", row_.kind).width(11).orderBy("+CPD:TIPTRAN"), 11);
    // Sorted by the stored CPD fields, because row_ is worked out only while a row is being read.
    keepWidth(rows_->column("Número", row_.number).width(11).orderBy("+CPD:NUMREF,+CPD:NUMDOC"), 11);
    rows_->column("Com.Fiscal", cpd_.com_fiscal, "n08b");
    rows_->column("Emis", cpd_.fecemis, "d05");
    rows_->column("Vencimiento", cpd_.fecvenc, "d05");
    rows_->column("Descripción", cpd_.descrip1).width(30);
    rows_->column("Débito", row_.debit, "n17.2b").width(10).orderBy("+CPD:MONTOTOT");
    // Debit and credit sort by the same field, MONTOTOT, as the split into two columns exists only
    // in row_.
    rows_->column("Crédito", row_.credit, "n(19.2)b").width(10).orderBy("+CPD:MONTOTOT");
    beyondEdge(rows_->column("ODC", cpd_.odc).width(3));  // amounts of millions need its room on a small screen
    rows_->rows(6).empty("Sin movimientos").row([this](Style& style) {
        // Has to come first: the computed columns and the tests below use row_, which otherwise
        // would still hold the previous row. A row with a balance gets a clock while something is
        // owed and a check once it is zero; a row without one is muted and has no icon.
        row_ = movementOf(cpd_);
        if (row_.hasBalance()) style.icon = row_.montosal ? "clock" : "check";
        if (!row_.hasBalance()) style.colour = Tone::muted;
    });
    // Moving to another row gives up a date that is being typed, so it cannot end up on an invoice
    // other than the highlighted one.
    rows_->selected([this] { invoiceToMove_.clear(); }).accepted([] {});
    rows_->on(key::Esc, [this] { window_.askCustomer(); }).menu("", [this](int) {
        if (rows_->any() && cpd_.tiptran == docKind::invoice && menu("Ver Detalle Factura"))
            VerdetalleFac(cpd_.control.str());
    });
}

void MovementsPage::addBalances() {
    AccountTotals& totals = totals_;
    w_.band();
    w_.column(3);
    w_.group();
    w_.text("Débitos:", totals.debits, balancePicture).size(amountWidth);
    w_.text("Créditos:", totals.credits, balancePicture).size(amountWidth);
    w_.column(3);
    w_.group();
    w_.text("Saldo movimiento:", totals.movements, balancePicture).size(amountWidth);
    w_.text("Anticipos:", totals.advances, balancePicture).size(amountWidth);
    w_.column(4);
    w_.group();
    addDeliveryDate();
    w_.total("Saldo cliente:", totals.customer, balancePicture).size(220);
}

void MovementsPage::addDeliveryDate() {
    deliveredField_ =
        &w_.entry("Fecha entrega:", delivered_, "d06b").showIf([this] { return !invoiceToMove_.empty(); });
    for (const int on : {key::Enter, key::Tab}) deliveredField_->on(on, [this] { deliveryDateTyped(); });
    onBack(*deliveredField_, [this] { leaveDeliveryDate(); });
}

void MovementsPage::addCommands() {
    const auto any = [this] { return rows_->any(); };
    // Decides on both print commands. The two methods test actimpcxc again when they run.
    const auto mayPrint = [this] { return dct->actimpcxc && window_.hasCustomer(); };
    window_
        .command(
            "&Modificar", [this] { changeDescription(); }, [this] { return dct->modifdescxc && !window_.viewOnly; })
        .icon("pencil")
        .enableIf(any)
        .tip("Permite modificar la descripción del \ndocumento seleccionado.");
    window_
        .command(
            "Cambiar Vcto.", [this] { askDeliveryDate(); },
            [this] { return dct->modificavctocxc && !window_.viewOnly; })
        .icon("clock")
        .enableIf(any)
        .tip(
            "Permite Cambiar el vencimiento de la factura\nseleccionada en base a la fecha efectiva de entrega\nde la "
            "misma");
    window_.command(
               "&Imp.Edo.Cta.", [this] { printStatement(); }, mayPrint)
        .icon("printer")
        .tip("Imprimir el Estado de Cuenta del Cliente.");
    window_.command(
               "&Reimpresión", [this] { reprint(); }, mayPrint)
        .icon("receipt-text")
        .tip("Reimpresión de Documentos");
    const auto showSecondCurrency = [this] {
        Saldos_CXC_BC(totals_);
        w_.focus(*rows_);
    };
    window_
        .command(withoutMnemonic(qv::clip(dct->nombremoneda.str())), showSecondCurrency,
                 [] { return dct->reconversion != 0; })
        .icon("banknote");
}

// The code is copied to listed_ before the totals and the reload, since both depend on it. This is
// also how the page refreshes after a change.
void MovementsPage::enter() {
    w_.focus(*rows_);
    invoiceToMove_.clear();
    listed_ = window_.customer.codigo;
    totals_ = totalsOf(listed_.str());
    rows_->reload();
}

// An empty listed_ leaves the list without a customer, and the totals return to their initial
// values.
void MovementsPage::clear() {
    invoiceToMove_.clear();
    totals_ = {};
    listed_.clear();
    rows_->reload();
}

/** Reads the highlighted document again, and gives the focus back to the list. */
std::optional<CpdocuML> MovementsPage::highlighted() {
    w_.focus(*rows_);
    CpdocuML cpd;
    // Only the key is taken from the list buffer; qv::get then fills a separate record, so an edit
    // does not alter what the list is reading. An empty list or a failed read gives nothing.
    cpd.control = cpd_.control;
    if (!rows_->any() || !qv::get(cpd)) return std::nullopt;
    return cpd;
}

void MovementsPage::changeDescription() {
    if (std::optional<CpdocuML> document = highlighted()) CambiaDescripcionCxC_FRM(Request::Change, *document);
    // Runs even if nothing was changed or the document could not be read, so the list shows the
    // present state in each case.
    enter();
}

void MovementsPage::askDeliveryDate() {
    const std::optional<CpdocuML> invoice = highlighted();
    // Only an invoice that also passes checkDueDateChange gets the date field; other kinds end
    // here without a message.
    if (!invoice || invoice->tiptran != docKind::invoice || !passes(checkDueDateChange(*invoice))) return;
    // Set before the focus moves, because the field is shown only while this key is present. It is
    // copied as a string and so does not depend on the list buffer.
    invoiceToMove_ = invoice->control.str();
    delivered_ = {};
    w_.focus(*deliveredField_);
    w_.refresh();
}

/** After "No" the field waits for another date. Without a date it is left. */
void MovementsPage::deliveryDateTyped() {
    if (!delivered_) return leaveDeliveryDate();
    if (!ask("¿Está Ud. seguro de cambiar la fecha de vencimiento, en base a la fecha de entrega " +
             qv::show(delivered_, "d06") + "?"))
        return w_.focus(*deliveredField_);
    // A successful change reloads the rows and totals. The field is left in either case, so after
    // a refusal the clerk has to start the command again.
    if (passes(changeDueDate(invoiceToMove_, delivered_))) enter();
    leaveDeliveryDate();
}

void MovementsPage::leaveDeliveryDate() {
    invoiceToMove_.clear();
    w_.focus(*rows_);
}

void MovementsPage::printStatement() {
    w_.focus(*rows_);
    if (!dct->actimpcxc) return message(notAuthorised);
    // An empty statement is reported to the clerk; other outcomes get no message here.
    if (reports::printStatement(docSide::customer, window_.customer.codigo.str()) == print::Outcome::empty)
        reports::tellEmpty("Estado de cuenta");
}

void MovementsPage::reprint() {
    // Read before the permission is tested, so the focus is back on the list even when the message
    // follows.
    const std::optional<CpdocuML> document = highlighted();
    if (!dct->actimpcxc) return message(notAuthorised);
    // A document that hasPaper() rejects is passed over without a message.
    if (document && hasPaper(*document)) reports::printDocument(document->control.str());
}

}  // namespace

std::unique_ptr<AccountPage> movementsPage(AccountWindow& account) { return std::make_unique<MovementsPage>(account); }

}  // namespace shop::receivables
