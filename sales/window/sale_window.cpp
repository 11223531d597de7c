#include "sales/window/sale_window.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/period.h"
#include "data/company/session.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/devices/pole_display.h"
#include "data/documents/kinds.h"
#include "data/documents/leaving.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::sales::window {

namespace {

bool readCustomer(ProCliML& pro, std::string_view code) {
    pro.tipreg = docSide::customer;
    pro.codigo = code;
    return qv::get(pro);
}

}  // namespace

// One document after the other

void SaleWindow::opened() {
    if (!sale_.after.opened()) return closeUnasked();
    if (!sale_.followDay()) warnIfOutsidePeriod();
    bool resumed = false;
    try {
        resumed = sale_.resumeUnfinished();
    } catch (const qv::DbError& error) {  // it is offered again when the window opens
        showError(error);
        return closeUnasked();
    }
    if (!resumed) return startNextSale();
    taken_ = cpd_.codigo;
    claimTaken_ = cpd_.nrosiniestro;
    stage_ = Stage::lines;
    w_.title(title());
    number_ = numberToCome(draft_);
    goTo(lines);
}

/**
 * Begins a new document, or none by halves: while the database is away, the user may try again. False: he gave up, or counters
 * or his fixed values do not allow one, and the window closes.
 */
bool SaleWindow::begin(const std::string& stored) {
    stage_ = Stage::header;
    asksData_ = info_ = false;
    taken_ = overdueTold_ = claimTaken_ = sellerRead_ = warehouseRead_ = "";
    try {
        const SaleController::Beginning begun = sale_.begin(kind_.variant, user_);
        number_ = begun.number;
        w_.title(title());
        if (user_.customer)
            proposeCustomer(begun.proposed);
        else
            greet(begun.greeting);
        return true;
    } catch (const qv::DbError& error) {
        if (stored.empty())
            showError(error, "", Icon::warning);
        else
            tellStored(stored, error);
        const bool refused = error.kind == qv::Fail::gone || error.kind == qv::Fail::refused;
        if (!refused && ask("¿Desea comenzar un documento nuevo?", true)) return begin(stored);
    }
    closeUnasked();
    return false;
}

/** The next document waits at the first field that is open; where all are fixed, at its first line. */
void SaleWindow::startNextSale(const std::string& stored) {
    sale_.habits.scans.clear();
    if (begin(stored)) {
        if (user_.customer)
            goTo(customer);
        else
            goOn(customer);
    }
}

/** Gives up the lines that there are, if the user agrees. */
void SaleWindow::startAgain() {
    if (sale_.confirmDiscard())
        startNextSale();
    else
        w_.focus(*list_);
}

bool SaleWindow::mayLeave() {
    const bool byKey = at_ == customer && (w_.key() == key::Esc || w_.key() == key::Up);
    if (std::exchange(unasked_, false) || sale_.confirmLeave(byKey)) return discardOnLeaving(draft_);
    if (byKey) cpd_.codigo = taken_;  // Esc gives up a code that was typed and not entered
    backToWork();
    return false;
}

void SaleWindow::closeUnasked() {
    unasked_ = true;
    w_.close();
}

// The customer

void SaleWindow::proposeCustomer(const ProCliML& proposed) {
    if (user_.valcliente.empty()) return;
    draft_.pro = proposed;
    if (proposed.rid) return take(CustomerSource::proposed);
    message("Error al leer el cliente preasignado. Error :No existe el cliente " + user_.valcliente.str());
}

/** An unknown code is a new customer, for those who may add one; "*" opens the list. */
bool SaleWindow::pickCustomer() {
    std::string code(qv::clip(draft_.pro.codigo.str()));
    code.erase(0, code.find_first_not_of(' '));
    if (leadsOn(w_) && code == reservedCustomer) return false;
    if (leadsOn(w_) && readCustomer(draft_.pro, code)) return true;
    const bool adds = leadsOn(w_) && dct->creacliente && code != "*";
    picked_ = adds ? kind_.addsCustomer(draft_.pro, code) : SelecClientes(Request::Select, draft_.pro);
    return picked_;
}

void SaleWindow::dropCustomer() {
    cpd_.codigo.clear();
    cpd_.nombre.clear();
    taken_.clear();
}

void SaleWindow::customerTyped() {
    if (cpd_.codigo.empty()) return dropCustomer();
    if (!picked_ && cpd_.codigo == taken_) return;
    take(picked_ && !leadsOn(w_) ? CustomerSource::search : CustomerSource::code);
}

/** Adds a customer. `whole` opens the complete form, whichever one the user usually gets. */
void SaleWindow::addCustomer(CustomerSource source, bool whole) {
    if (!dct->creacliente) return;
    ProCliML pro;
    if (!(whole ? Clientes_Frm(Request::Insert, pro) : kind_.addsCustomer(pro, {}))) return backToWork();
    draft_.pro = pro;
    take(source);
    if (asksData_ || source == CustomerSource::add) goOn(customer);
}

void SaleWindow::take(CustomerSource source) {
    if (rows_.empty()) sale_.followDay();
    stage_ = std::min(stage_, Stage::headerComplete);
    greet(takeCustomer(draft_, source, user_));
}

void SaleWindow::greet(const Greeting& greeting) {
    taken_ = cpd_.codigo;
    asksData_ = greeting.askData;
    for (const std::string& text : greeting.birthdays) message(text, Icon::info, "Felicitaciones");
    if (!greeting.lostTerms.empty()) message(greeting.lostTerms);
    if (!asksData_ && !greeting.alert.empty()) message("Alerta: " + greeting.alert, Icon::warning, "Mensaje de Alerta");
}

/** Makes sure that name, tax id and address of a "?" customer were typed. */
bool SaleWindow::ensureCustomerNamed() {
    const struct {
        Stop stop;
        const char* missing;
    } needed[] = {{name, "No se ha indicado el nombre del cliente."},
                  {taxId, "No se ha indicado el identificador fiscal."},
                  {address, "No se ha indicado la dirección fiscal."}};
    asksData_ = isOccasional(draft_.pro);
    for (const auto& need : needed) {
        if (!isOpen(need.stop) || !isBlank(need.stop)) continue;
        message(need.missing);
        return sendTo(need.stop);
    }
    asksData_ = false;
    return true;
}

/** Warns of the customer's overdue invoices. One approval holds for this document and customer. */
bool SaleWindow::ensureOverdueAccepted() {
    if (!kindOf(draft_.kind).isSale() || !glo->advertirventafacvencidas) return true;
    if (overdueTold_ == cpd_.codigo.str() || isOccasional(draft_.pro) || !hasOverdue(draft_.pro)) return true;
    const std::string owes = "El cliente seleccionado posee facturas vencidas,|No ";
    const std::string question = "|¿Desea facturarle al cliente y omitir ésta advertencia?. ";
    if (glo->permitefacconvencidas)
        message(owes + "debería vender hasta tanto el cliente salde su deuda pendiente.");
    else if (!ask(owes + "puede comprar hasta tanto salde su deuda pendiente." + question, true) || !ClaveFac())
        return false;
    overdueTold_ = cpd_.codigo.str();
    return true;
}

/**
 * Validates the customer, and sends the focus to what is missing. Once there are lines, overdue invoices stop only the
 * totals.
 */
bool SaleWindow::ensureCustomer() {
    if (cpd_.codigo.empty()) {
        if (user_.customer)
            goTo(customer);
        else
            startNextSale();
        return false;
    }
    if (cpd_.codigo != taken_ && rows_.empty()) return sendTo(customer);  // typed, but not entered
    if (!ensureCustomerNamed()) return false;
    if (!rows_.empty() || ensureOverdueAccepted()) return true;
    refuseCustomer();
    return false;
}

/** Starts again and asks for another customer. Closes the window if the user is tied to one customer. */
void SaleWindow::refuseCustomer() {
    if (!user_.customer) return closeUnasked();
    if (!begin()) return;
    dropCustomer();  // the proposed one may be the same
    goTo(customer);
}

// Seller and warehouse: what is missing is asked for in its list

bool SaleWindow::ensureSeller() {
    if (!cpd_.codven.empty() && cpd_.codven == sellerRead_) return true;
    ven_.codven = cpd_.codven;
    const UnknownCode noneTyped;
    const bool chosen = (!cpd_.codven.empty() && qv::get(ven_)) || SelectVendedor(Request::Select, ven_);
    cpd_.codven = sellerRead_ = chosen ? ven_.codven.str() : "";
    return chosen;
}

bool SaleWindow::ensureWarehouse() {
    alm_.codigo = cpd_.codalent;
    const UnknownCode noneTyped;
    const bool exists = !cpd_.codalent.empty() && (cpd_.codalent == warehouseRead_ || qv::get(alm_));
    const bool known = exists || SelectDepostio(Request::Select, alm_);
    const qv::Verdict verdict = known ? checkWarehouse(alm_.codigo.str()) : qv::Verdict();
    if (verdict.refused()) message(verdict.why());
    cpd_.codalent = warehouseRead_ = known && verdict.ok() ? alm_.codigo.str() : "";
    return !cpd_.codalent.empty();
}

bool SaleWindow::ensureHeader() {
    if (rows_.empty()) sale_.followDay();
    if (!ensureCustomer()) return false;
    if (!ensureSeller()) return sendTo(seller);
    if (!ensureWarehouse()) return sendTo(warehouse);
    stage_ = std::max(stage_, Stage::headerComplete);
    return true;
}

}  // namespace shop::sales::window
