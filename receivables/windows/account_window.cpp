/*
 * Runs the accounts window: a customer header on top and one tab page for each operation the user
 * may perform. A typed, picked or newly added customer ends in load(), which stores the row and
 * opens the movements page; the pages then work on that shared customer. open() is the single way
 * into a page: it rereads the customer, checks credit and then lets the page start afresh. open_
 * counts pages from zero, while the tab control counts from one.
 */
#include "receivables/windows/account_window.h"

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/customers/uses.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "receivables/windows/procedures.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/pages.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::receivables {

AccountWindow::AccountWindow(Request request) : viewOnly(request == Request::View) {
    w.full();
    w.arrowsMove();
    addHeader();
    w.band();
    addPages();
    w.cancel("&Salir").icon("log-out");
    // Only the open page is computed. Indexing is valid because the movements page is added under
    // all rights, so pages_ is not empty once the window runs.
    w.computed([this] { pages_[open_].content->compute(); });
}

void AccountWindow::addHeader() {
    const auto onMovements = [this] { return open_ == 0; };
    w.column(2);
    w.group();
    // The code can be edited only from the movements page, so the customer cannot be swapped under
    // a half-entered document.
    codeField_ = &w.entry("&Cliente:", code_).size(170).required().enableIf(onMovements);
    codeField_->tip("Indique el código del cliente.\n[F2] para mostrar clientes disponibles.");
    // Taking the focus already empties the window, so an old customer's data does not stay beside
    // a code that is being typed.
    codeField_->selected([this] { forgetCustomer(); }).pick([this] {
        pickCustomer();
        return false;
    });
    for (const int on : {key::Enter, key::Tab}) codeField_->on(on, [this] { codeTyped(); });
    for (const int on : {key::Esc, key::Up}) codeField_->on(on, [this] { w.close(); });
    Control& add = w.button("Incluir", [this] { addCustomer(); }).beside().icon("user-plus");
    add.tip("Permite incluir un cliente").enableIf(onMovements).hidden(viewOnly);
    w.text("Nombre:", customer.nombre).size(200).wide();
    w.column(2);
    w.group();
    w.text("Representante:", customer.represen).size(200).wide();
    w.text("Dirección:", customer.direcc1).size(200).wide();
    w.text(" ", customer.direcc2).size(200).wide().showIf([this] { return !customer.direcc2.empty(); });
}

void AccountWindow::addPages() {
    const struct {
        const char* caption;
        bool allowed, needsCredit;
        std::unique_ptr<AccountPage> (*make)(AccountWindow&);
    } all[] = {
        {"&Movimiento", true, false, movementsPage},
        {"&Factura", dct->actfaccxc, true, invoicePage},
        {"Nota de &Débito", dct->actndcxc, true, debitNotePage},
        {"&Pago o Abono", dct->actpagcxc, false, paymentPage},
        {"&Nota de Crédito", dct->actnccxc, false, creditNotePage},
        {"Emisión &Giros o letras de cambio", dct->actgircxc, true, billsPage},
    };
    for (const auto& page : all) {
        // A view-only window keeps just the movements page. That page is first in the table and
        // has no condition, so index 0 means movements throughout this class.
        if (!page.allowed || (viewOnly && page.make != movementsPage)) continue;
        w.tab(page.caption);
        // The entry goes in before the page is made, because the page's constructor calls
        // command() and asMain(), which refer to the last element of pages_. Added afterwards, the
        // commands would belong to the previous page.
        pages_.push_back({nullptr, page.needsCredit});
        pages_.back().content = page.make(*this);
    }
    // Tab 1 is index 0, so a click on the second tab calls open(1).
    tabs_ = &separatePages(w, [this] { open(static_cast<std::size_t>(pageOf(w) - 1)); });
    tabs_->enableIf([this] { return hasCustomer(); });
    w.tab("");
}

Control& AccountWindow::command(const std::string& caption, const std::function<void()>& pressed,
                                const std::function<bool()>& also) {
    // The page index is captured by value while the page is being described; pages_ grows later,
    // so computing it when the condition runs would point to the last page.
    return w.command(caption, pressed).showIf([this, page = pages_.size() - 1, also] {
        return open_ == page && (!also || also());
    });
}

void AccountWindow::open(std::size_t page) {
    tabs_->variable().write(static_cast<int>(open_) + 1);  // the page before stays if the customer cannot be read
    if (page && !rereadCustomer()) return;
    // A customer without credit is sent to the movements page instead. Choosing index 1, the
    // invoice page when it exists, then ends with open_ at 0 and the tab at 1.
    if (pages_[page].needsCredit && !customer.percredito) {
        message(noCredit);
        page = 0;
    }
    open_ = page;
    tabs_->variable().write(static_cast<int>(page) + 1);
    if (pages_[page].main) pages_[page].main->main();
    pages_[page].content->enter();
    w.refresh();
}

void AccountWindow::askCustomer() {
    // The code field is enabled only while open_ is 0, so the page changes before the focus moves
    // there.
    open_ = 0;
    forgetCustomer();
    w.focus(*codeField_);
    w.refresh();
}

bool AccountWindow::rereadCustomer() {
    if (qv::reread(customer)) return true;
    // The message is built before askCustomer() blanks the customer, since it needs the code.
    // After a false result callers must stop, because the customer they worked on is empty.
    message("El cliente " + customer.codigo + " ya no existe.|Elija otro cliente.");
    askCustomer();
    return false;
}

std::optional<int> AccountWindow::comingNumberOrClose(std::int32_t ParameML::* counter) {
    try {
        return comingNumber(counter);
    } catch (const qv::DbError& error) {
        // Only a refused number is explained to the user and closes the window; other database
        // errors travel on to the caller.
        if (error.kind != qv::Fail::refused) throw;
        showError(error, error.what() + std::string("|Pida al administrador que ajuste el correlativo."),
                  Icon::warning);
        w.close();
        return std::nullopt;
    }
}

void AccountWindow::forgetCustomer() {
    code_.clear();
    // A fresh row has no rid, so hasCustomer() turns false and the tabs are disabled.
    customer = ProCliML();
    for (const Page& page : pages_) page.content->clear();
}

void AccountWindow::codeTyped() {
    // The reserved code is treated as if nothing had been typed.
    if (code_ == reservedCustomer) return code_.clear();
    ProCliML pro;
    pro.tipreg = docSide::customer;
    pro.codigo = code_;
    // An empty code skips the lookup and falls through to the list, as does a code that is not
    // found.
    if (!code_.empty() && qv::get(pro)) return load(pro);
    // A named local, so that it lives until the list below has been closed.
    const UnknownCode refusal(code_.str());
    pickCustomer();
}

void AccountWindow::pickCustomer() {
    ProCliML pro;
    pro.tipreg = docSide::customer;
    pro.codigo = code_;
    if (SelecClientes(Request::Select, pro)) load(pro);
}

void AccountWindow::addCustomer() {
    const CustomerUse& form = dct->cargaclirap ? customerUses::receivablesShort : customerUses::receivables;
    if (ProCliML pro; customerForm(Request::Insert, pro, form)) return load(pro);
    // When the form is cancelled, a customer that is still loaded gets the movements page again;
    // otherwise the user returns to the code.
    if (hasCustomer())
        showMovements();
    else
        w.focus(*codeField_);
}

void AccountWindow::load(const ProCliML& pro) {
    customer = pro;
    // The code may come from the list or the new customer form, so the entry is brought in line
    // with the row.
    code_ = pro.codigo;
    showMovements();
}

void CuentasPorCobrar() { AccountWindow(Request::Change).run(); }

void viewAccounts() { AccountWindow(Request::View).run(); }

}  // namespace shop::receivables
