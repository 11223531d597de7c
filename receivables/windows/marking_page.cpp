/*
 * Lets a clerk mark amounts on a customer's open documents and settle them by payment, credit
 * note, advance or bills of exchange. One page class serves both the payment page and the
 * credit-note page, and a constant table supplies their differences. An amount other than zero in
 * montopag is the mark; the total, the number shown and the list handed to the settling windows
 * are derived from it. After each settling window the page reads the customer and the documents
 * again, because the balances may have changed.
 */
#include <algorithm>
#include <iterator>

#include "data/documents/leaving.h"
#include "receivables/rules/bills.h"
#include "receivables/windows/account_window.h"
#include "receivables/windows/procedures.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** What differs between the page of payments and that of credit notes. */
struct MarkingUse {
    bool creditNotes;
    std::int32_t ParameML::* counter;         // numbers what settles the marked documents
    std::int32_t ParameML::* counterOffBook;  // the same where none is in the tax book; an advance too
    const char *amountHeading, *totalCaption, *markCaption;
    LastDocument last;
    const char* reprintQuestion;
};
constexpr MarkingUse payments{.creditNotes = false,
                              .counter = &ParameML::nroinirec,
                              .counterOffBook = &ParameML::nroinirec,
                              .amountHeading = "Monto Pago",
                              .totalCaption = "Total pago/abono:",
                              .markCaption = "&Pag-Abon",
                              .last = lastReceipt,
                              .reprintQuestion = "¿ Desea Ud. Imprimir el último Recibo de Caja emitido ?"};
constexpr MarkingUse creditNotes{.creditNotes = true,
                                 .counter = &ParameML::nro_nc_dev_ventas,
                                 .counterOffBook = &ParameML::nroininc,
                                 .amountHeading = "Monto N/C",
                                 .totalCaption = "Monto N/C:",
                                 .markCaption = "&N/C",
                                 .last = lastCreditNote,
                                 .reprintQuestion = "¿ Desea Ud. Imprimir la última Nota de Crédito emitida ?"};

/** The customer's open documents, on which the clerk marks what is settled now. The marks live only here. */
class MarkingPage : public AccountPage {
  public:
    MarkingPage(AccountWindow& account, const MarkingUse& use);
    void enter() override;
    void clear() override;

  private:
    void addList();
    void addCommands();

    std::vector<OpenItem> marked() const;
    bool showNumber();
    void mark();
    void escape();
    void settle();
    void takeAdvance();
    void finance();
    void reloadAfterSettling(bool saved);

    AccountWindow& window_;
    Window& w_;
    // Refers to one of the two constants above, which outlive every page; a temporary MarkingUse
    // here would dangle.
    const MarkingUse& use_;
    std::vector<OpenItem> items_;
    // The row buffer that the list columns are bound to; the amounts that count are those in
    // items_.
    OpenItem item_;
    qv::Text<39> wanted_;
    std::int32_t number_ = 0;
    Money total_, advances_;
    List* rows_ = nullptr;
};

MarkingPage::MarkingPage(AccountWindow& account, const MarkingUse& use) : window_(account), w_(account.w), use_(use) {
    addList();
    w_.band();
    w_.column(3);
    w_.group();
    Control& locator = w_.entry("&Buscar:", wanted_).size(170);
    for (const int on : {key::Enter, key::Down, key::Esc}) locator.on(on, [this] { w_.focus(*rows_); });
    w_.column(3);
    w_.group();
    w_.text("Número documento:", number_, "n06").size(amountWidth);
    if (!use.creditNotes) w_.text("Anticipos:", advances_, balancePicture).size(amountWidth);
    w_.column(4);
    w_.group();
    w_.total(use.totalCaption, total_, money).size(220);
    addCommands();
}

void MarkingPage::addList() {
    rows_ = &w_.list(item_, items_);
    rows_->view().sort({{item_.tiptran}});
    rows_->column("Dcmto.", item_.tiptran).width(6);
    rows_->column("Número", item_.numref).width(11);
    rows_->column("Com. Fiscal", item_.com_fiscal, "n08b");
    rows_->column("Emis", item_.fecemis, "d05");
    rows_->column("Vencimiento", item_.fecvenc, "d05");
    rows_->column("Descripción", item_.descrip1).width(30);
    rows_->column("Saldo", item_.montosal, "n17.2").width(12);
    rows_->column(use_.amountHeading, item_.montopag, "n17.2b").width(12);
    rows_->rows(6).locate(wanted_).empty("Sin documentos pendientes").row([this](Style& style) {
        style.bold = item_.montopag != 0;
        if (style.bold) style.colour = Tone::accent;
    });
    rows_->accepted([this] { mark(); }).menu("&Modificar", [this](int) { mark(); });
    rows_->on(key::Esc, [this] { escape(); });
}

void MarkingPage::addCommands() {
    window_.command(use_.markCaption, [this] { mark(); }).icon("pencil");
    // On the payment page this condition always holds, so settle() itself has to tell the clerk
    // when nothing is marked. On the credit-note page it needs a total.
    window_.asMain(window_.command(
                              "&Totalizar", [this] { settle(); }, [this] { return !use_.creditNotes || total_; })
                       .icon("receipt-text"));
    if (use_.creditNotes) {
        // An advance settles no document, so it is offered only while nothing is marked;
        // takeAdvance() tests the same again because escape() reaches it too.
        window_.command("N/C A&nticipos", [this] { takeAdvance(); }, [this] { return !total_; }).icon("banknote");
        window_.command("N/C G&iros", [this] { finance(); }).icon("list-ordered");
    }
    const auto reprint = [this] {
        w_.focus(*rows_);
        reprintLast(use_.last, use_.reprintQuestion);
    };
    window_.command("&Reimprimir", reprint).icon("printer");
    window_.command("&Cancelar", [this] { window_.askCustomer(); }).icon("x");
}

// Clears first, so that showNumber() chooses its counter without old marks. If no number can be
// had, it returns before any document is loaded. The sign of anticipos is turned for display: -500
// shows as 500, and mark() turns it back to -500 for PagarDetalle_Frm.
void MarkingPage::enter() {
    clear();
    w_.focus(*rows_);
    if (!showNumber()) return;
    advances_ = -window_.customer.anticipos;
    items_ = openItemsOf(window_.customer.codigo.str());
    rows_->reload();
    rows_->go(0);
}

/** Shows the number that "Totalizar" would use now. False: the counter is full, and the window closes. */
bool MarkingPage::showNumber() {
    // The counter depends on the marks: one marked document in the tax book is enough to choose
    // `counter`. For payments both members point to nroinirec, so there the choice makes no
    // difference.
    const std::optional<int> number =
        window_.comingNumberOrClose(anyInBook(marked()) ? use_.counter : use_.counterOffBook);
    number_ = number.value_or(0);
    return number.has_value();
}

// Empties the marks with the documents, since they are kept nowhere else. The number and the
// advances stay as they are until enter() sets them.
void MarkingPage::clear() {
    items_.clear();
    wanted_.clear();
    total_ = 0;
    rows_->reload();
}

std::vector<OpenItem> MarkingPage::marked() const {
    std::vector<OpenItem> marked;
    std::ranges::copy_if(items_, std::back_inserter(marked), [](const OpenItem& item) { return item.montopag != 0; });
    return marked;
}

void MarkingPage::mark() {
    w_.focus(*rows_);
    if (!rows_->any()) return;
    // The document is passed by reference, so the window writes montopag straight into items_. Its
    // result can be ignored because the total is added up anew either way. The any() test above
    // keeps the index valid when the list is empty.
    PagarDetalle_Frm(items_[static_cast<std::size_t>(rows_->row())], -advances_);
    total_ = markedTotal(items_);
    rows_->reload();
    // A new mark can bring in the first document of the tax book, or remove the last one, and so
    // change the counter. On the payment page both counters are the same.
    if (use_.creditNotes) showNumber();
}

// With something marked, Esc goes on to settle instead of dropping the marks. Without marks the
// credit-note page first offers an advance; if that is declined, and on the payment page at once,
// the movements are shown.
void MarkingPage::escape() {
    if (total_) return settle();
    if (use_.creditNotes && ask("Desea Ud. crear una Nota de Crédito especial (pago anticipado)."))
        return takeAdvance();
    window_.showMovements();
}

void MarkingPage::settle() {
    w_.focus(*rows_);
    if (!total_) return message("Pulse Enter sobre el documento que se paga, e indique el monto.");
    // The customer is read again just before settling, so that the next window does not work with
    // a record loaded when the page was entered. On failure the marks are left untouched.
    if (!window_.rereadCustomer()) return;
    const ProCliML& customer = window_.customer;
    reloadAfterSettling(use_.creditNotes ? totalpagoconNotaCredito(customer, marked())
                                         : totalpago(customer, marked(), Receipt::payment));
}

void MarkingPage::takeAdvance() {
    w_.focus(*rows_);
    // An empty document list with Receipt::advance takes money that is tied to no document.
    if (!total_) reloadAfterSettling(totalpago(window_.customer, {}, Receipt::advance));
}

void MarkingPage::finance() {
    w_.focus(*rows_);
    // The documents must pass checkFinanceable as a group before the window for the bills opens.
    if (!total_ || !passes(checkFinanceable(marked()))) return;
    const bool saved = Pagocongiros_Win(window_.customer, marked());
    if (!saved) message("No se crearon los giros o letras de cambio.");
    reloadAfterSettling(saved);
}

/** Shows the present balances. If nothing was saved, the marks stay on documents that still owe as much. */
void MarkingPage::reloadAfterSettling(bool saved) {
    if (saved) {
        // The marks go at once, so settled amounts cannot be settled a second time; the page is
        // filled again only in the callback, once the customer has been read.
        clear();
        return afterSaving("", [this] {
            if (window_.rereadCustomer()) enter();
        });
    }
    // Copied before enter(), which empties items_ and the marks with it.
    const std::vector<OpenItem> before = marked();
    if (!window_.rereadCustomer()) return;
    enter();
    for (const OpenItem& old : before) {
        // Documents are matched by control, as their positions may have changed. A mark of 300
        // returns if the balance is now 300 or more; with 250 left, or with the document gone from
        // the list, it is dropped.
        const auto now = std::ranges::find(items_, old.control, &OpenItem::control);
        if (now != items_.end() && now->montosal >= old.montopag) now->montopag = old.montopag;
    }
    total_ = markedTotal(items_);
    rows_->reload();
    // enter() chose the number while nothing was marked, so it is chosen again for the restored
    // marks.
    if (total_ && use_.creditNotes) showNumber();
}

}  // namespace

std::unique_ptr<AccountPage> paymentPage(AccountWindow& account) {
    return std::make_unique<MarkingPage>(account, payments);
}
std::unique_ptr<AccountPage> creditNotePage(AccountWindow& account) {
    return std::make_unique<MarkingPage>(account, creditNotes);
}

}  // namespace shop::receivables
