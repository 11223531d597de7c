#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"
#include "sales/window/sale_window.h"

using namespace ui;

namespace shop::sales::window {

/** Adds a field to the keyboard order, with its keys and checks. */
Control& SaleWindow::stop(Stop which, Control& field) {
    fields_[which] = &field;
    field.selected([this, which] { arrive(which); });
    if (which == lines) return field;
    for (const int key : {key::Up, key::Esc, key::BackTab}) field.on(key, [this, which] { goBack(which); });
    if (which >= name && which <= phones)
        field.showIf([this, which] { return isOpen(which); });
    else
        field.enableIf([this, which] { return isOpen(which); });
    if (which == price) {
        for (const int key : {key::Enter, key::Tab, key::Down}) field.on(key, [this] { goOn(price); });
        return field;
    }
    return field.touched().accepted([this, which] {
        if (which == customer) customerTyped();
        if (which == seller) sellerRead_ = cpd_.codven;  // the field's lookup has just found it
        if (which == warehouse) warehouseRead_ = cpd_.codalent;
        if (!leadsOn(w_) && !std::exchange(picked_, false)) return;
        if (mayPass(which))
            goOn(which);
        else
            w_.focus(*fields_[which]);
    });
}

bool SaleWindow::isOpen(Stop which) const {
    switch (which) {
        case customer:
            return user_.customer;
        case taxId:
            return asksData_ && !glo->idfiscal.empty();
        case seller:
            return user_.seller;
        case price:
            return user_.level && !draft_.pro.precio;
        case warehouse:
            return user_.warehouse && rows_.empty();
        case claim:
        case lines:
            return fields_[which] != nullptr;
        default:
            return asksData_;
    }
}

bool SaleWindow::isBlank(Stop which) const { return qv::clip(fields_[which]->variable().read().text).empty(); }

/**
 * Once there are lines, or some were copied, the first field that the user may change begins a new document. Before that it
 * keeps what was chosen. The later fields want a customer.
 */
void SaleWindow::arrive(Stop which) {
    at_ = which;
    picked_ = false;
    if (which > seller && cpd_.codigo.empty() && user_.customer) return requireCustomerFirst(which);
    if (which == lines) return enterList();
    const bool begun = !rows_.empty() || !draft_.nrosne.empty();
    if (begun && (which == customer || (which == seller && !user_.customer))) return startAgain();
    if (which == customer) backToCustomer();
    if (which < seller) return;
    stage_ = std::min(stage_, Stage::headerComplete);
    if (!ensureCustomer()) return;
    const bool sellerSkipped = which != seller && cpd_.codven.empty() && user_.seller;
    if (!sellerSkipped) return;
    if (which == warehouse) message("No ha indicado el código del vendedor.");
    goTo(seller);
}

/** The data that were typed for a "?" customer show again, so that they can be corrected. */
void SaleWindow::backToCustomer() {
    stage_ = std::min(stage_, Stage::header);
    asksData_ = !taken_.empty() && isOccasional(draft_.pro) && cpd_.nombre != draft_.pro.nombre;
}

/** Handles a click on a later field while the document has no customer yet. */
void SaleWindow::requireCustomerFirst(Stop which) {
    const UnknownCode noneTyped;
    if (which == warehouse || which == claim) {
        message("No ha indicado el código del cliente.");
    } else if (ProCliML pro; SelecClientes(Request::Select, pro)) {
        draft_.pro = pro;
        take(CustomerSource::search);
        return goOn(customer);
    }
    goTo(customer);
}

/** A customer's card can have the code of a product. */
bool SaleWindow::isProductsBarcode(const std::string& scan) const {
    if (!shop::isProductsBarcode(scan, (sellsTelephones() ? forms::telephone : forms::usual).search(), sale_.habits))
        return false;
    ProCliML holder;
    holder.tipreg = docSide::customer;
    holder.codigo = scan;
    return at_ != customer || !qv::get(holder);
}

/** A product that is scanned in the header is the first line, as soon as the header is complete. */
void SaleWindow::scannedEarly(const std::string& text) {
    if (taken_.empty()) return keepForLines(sale_.habits, text, "No ha indicado el código del cliente.");
    if (asksData_ || isTyping(w_)) return keepForLines(sale_.habits, text, "");
    if (!ensureHeader()) return keepForLines(sale_.habits, text, "Faltan datos de esta venta.");
    addScanned(sale_.habits, text, [this] { add(); });
}

bool SaleWindow::mayPass(Stop which) {
    const auto filled = [this, which](const char* complaint) {
        if (isBlank(which)) message(complaint);
        return !isBlank(which);
    };
    switch (which) {
        case customer:
            return !isBlank(customer);
        case name:
            return filled("No se permite el nombre del cliente en blanco.");
        case taxId:
            return filled("No se ha indicado el identificador fiscal.");
        case address:
            return filled("No se ha indicado la dirección fiscal.");
        case seller:
            return ensureSeller();
        case warehouse:
            return ensureWarehouse();
        default:
            return true;
    }
}

void SaleWindow::goTo(Stop which) {
    w_.focus(*fields_[which]);
    w_.refresh();  // it may have opened just now
    if (which == lines && at_ == lines) enterList();
}

/** Ends a failed check: it returns false, and sends the focus to what is missing if the user may change it. */
bool SaleWindow::sendTo(Stop which) {
    if (isOpen(which)) goTo(which);
    return false;
}

/** From the seller only Down leads to the price level, and only where goods are handed over. */
void SaleWindow::goOn(Stop from) {
    const bool skipsPrice = from == seller && (w_.key() != key::Down || !kindOf(draft_.kind).isSale());
    int next = from + 1;
    while (!isOpen(Stop(next)) || (next == price && skipsPrice)) ++next;
    goTo(Stop(next));
}

void SaleWindow::goBack(Stop from) {
    for (int before = from - 1; before >= customer; --before)
        if (isOpen(Stop(before))) return goTo(Stop(before));
    if (from == customer && w_.key() == key::BackTab) return;
    if (from == customer || !rows_.empty())
        w_.close();
    else
        closeUnasked();
}

/** After a command the keys work where they did before it. */
void SaleWindow::backToWork() {
    if (!rows_.empty()) {
        stage_ = std::max(stage_, Stage::lines);
        at_ = lines;
    }
    if (isOpen(at_))
        goTo(at_);
    else
        goOn(at_);
}

}  // namespace shop::sales::window
