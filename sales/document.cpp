#include "sales/document.h"

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "data/visor/visor.h"
#include "runtime/host/log.h"
#include "runtime/store/records.h"

using namespace ui;

namespace {

std::string moduleOf(SaleKind kind) {
    switch (kind) {
        case SaleKind::quote:
            return "cotizaciones";
        case SaleKind::returned:
            return "devolución de facturas";
        case SaleKind::order:
            return "recepción de pedidos";
        default:
            return "facturación";
    }
}

bool readCustomer(ProCliML& pro, std::string_view code) {
    pro.tipreg = 1;
    pro.codigo = code;
    return qv::get(pro);
}

}  // namespace

// One document after the other

void SaleWindow::opened() {
    if (!after_.opened()) return closeUnasked();
    resumed() ? goTo(lines) : startAgain();
}

/** What the station was writing when its program died. One at a time: the others wait for the next opening. */
bool SaleWindow::resumed() {
    for (const Draft::Left& left : draft_.left()) {
        const std::string count = left.lines == 1 ? "un renglón" : std::to_string(left.lines) + " renglones";
        const int answer = choose(
            "Quedó sin terminar un documento de " + left.customer + ", con " + count + ".|¿Desea continuar con él?",
            "&Continuar|&Descartar|&Más tarde");
        if (answer == 2) Draft::forget(left.control);
        if (answer != 1) continue;
        draft_.resume(left.control);
        taken_ = cpd_.codigo;
        claimTaken_ = cpd_.nrosiniestro;
        started_ = true;
        linesChanged(-1);
        w_.title(title());
        number_ = numberToCome(draft_);
        return true;
    }
    return false;
}

/** False: there can be no such document as counters and user are set, and the window closes. */
bool SaleWindow::begin() {
    fresh_ = asksData_ = inLines_ = started_ = info_ = false;
    taken_ = overdueTold_ = claimTaken_ = "";
    habits_.scans.clear();
    Greeting greeting;
    try {
        draft_.begin();  // first: whatever fails next, nothing of the last document is left
        linesChanged(-1);
        draft_.rules = SaleRules::now(counter_);
        dct->pvpmenor = company().pvpmenor;
        greeting = newDocument(draft_, user_);
        if (kindOf(draft_.kind).movimiento == 1 && dct->facxregimen) cpd_.tiporegimen = Pide_Regimen_Win();
        number_ = numberToCome(draft_);
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::gone && error.kind != qv::Fail::refused) throw;
        message(error.what());
        closeUnasked();
        return false;
    }
    w_.title(title());
    showCustomer(0, " * BIENVENIDO * CAJA DISPONIBLE *");
    user_.customer ? proposeCustomer() : greet(greeting);
    fresh_ = true;
    return true;
}

/** The next document waits at the first field that is open; where all are fixed, at its first line. */
void SaleWindow::startAgain() {
    if (begin()) user_.customer ? goTo(customer) : goOn(customer);
}

bool SaleWindow::mayDiscard() {
    draft_.expectUnsaved();
    return rows_.empty() || ask("¿Desea anular la carga de esta transacción?");
}

bool SaleWindow::mayLeave() {
    const bool byKey = at_ == customer && (w_.key() == key::Esc || w_.key() == key::Up);
    const std::string whole = byKey ? "totalmente " : "";
    if (!unasked_ && !ask("¿Desea salir " + whole + "del módulo de " + moduleOf(draft_.kind) + "?")) {
        byKey && !cpd_.codigo.empty() ? startAgain() : backToWork();
        return false;
    }
    try {
        draft_.discard();
    } catch (const qv::DbError& error) {
        if (error.kind == qv::Fail::refused) {  // it was saved after all, and must be finished
            message(error.what());
            unasked_ = false;
            return false;
        }
        host::log("Documento sin descartar: " + error.detail);  // it is offered after the next start
    }
    return true;
}

void SaleWindow::closeUnasked() {
    unasked_ = true;
    w_.close();
}

// The customer

void SaleWindow::proposeCustomer() {
    if (user_.valcliente.empty()) return;
    if (readCustomer(draft_.pro, user_.valcliente.str())) return take(Road::proposed);
    draft_.pro.clear();
    message("Error al leer el cliente preasignado. Error :No existe el cliente " + user_.valcliente.str());
}

/** An unknown code is a new customer, for those who may add one; "*" opens the list. */
bool SaleWindow::pickCustomer() {
    std::string code(qv::clip(draft_.pro.codigo.str()));
    code.erase(0, code.find_first_not_of(' '));
    if (forwards() && code == "..........") return false;
    if (forwards() && readCustomer(draft_.pro, code)) return true;
    const bool adds = forwards() && dct->creacliente && code != "*";
    picked_ = adds ? newCustomer(draft_.pro, code) : SelecClientes(Request::Select, draft_.pro);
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
    take(picked_ && !forwards() ? Road::search : Road::code);
}

/** `whole`: the form with everything, whatever the user usually adds customers with. */
void SaleWindow::addCustomer(Road road, bool whole) {
    if (!dct->creacliente) return;
    ProCliML pro;
    if (!(whole ? Clientes_Frm(Request::Insert, pro) : newCustomer(pro))) return backToWork();
    draft_.pro = pro;
    take(road);
    if (asksData_ || road == Road::add) goOn(customer);
}

void SaleWindow::take(Road road) {
    fresh_ = started_ = false;
    greet(takeCustomer(draft_, road, user_));
}

void SaleWindow::greet(const Greeting& greeting) {
    taken_ = cpd_.codigo;
    asksData_ = greeting.askData;
    for (const std::string& text : greeting.birthdays) message(text, Icon::info, "Felicitaciones");
    if (!asksData_ && !greeting.alert.empty()) message("Alerta: " + greeting.alert, Icon::warning, "Mensaje de Alerta");
}

/** A "?" customer is named on the document. */
bool SaleWindow::customerNamed() {
    const struct {
        Stop stop;
        const char* missing;
    } needed[] = {{name, "No se ha indicado el nombre del cliente."},
                  {taxId, "No se ha indicado el indentificador fiscal."},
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

/** One approval holds for this document and customer. */
bool SaleWindow::overdueAccepted() {
    if (kindOf(draft_.kind).movimiento != 1 || !glo->advertirventafacvencidas) return true;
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

/** False: the focus goes to what is missing. Once there are lines, overdue invoices stop only the totals. */
bool SaleWindow::customerStands() {
    if (cpd_.codigo.empty()) {
        user_.customer ? goTo(customer) : startAgain();
        return false;
    }
    if (cpd_.codigo != taken_ && rows_.empty()) return sendTo(customer);  // typed, but not entered
    if (!customerNamed()) return false;
    if (!rows_.empty() || overdueAccepted()) return true;
    refuseCustomer();
    return false;
}

/** Another one is asked for; a user who has no other cannot sell. */
void SaleWindow::refuseCustomer() {
    if (!user_.customer) return closeUnasked();
    if (!begin()) return;
    dropCustomer();  // the proposed one may be the same
    goTo(customer);
}

// Seller and warehouse: what is missing is asked for in its list

bool SaleWindow::sellerGiven() {
    ven_.codven = cpd_.codven;
    if (!cpd_.codven.empty() && qv::get(ven_)) return true;
    const bool chosen = SelectVendedor(Request::Select, ven_);
    cpd_.codven = chosen ? ven_.codven.str() : "";
    return chosen;
}

bool SaleWindow::warehouseGiven() {
    alm_.codigo = cpd_.codalent;
    const bool known = (!cpd_.codalent.empty() && qv::get(alm_)) || SelectDepostio(Request::Select, alm_);
    const std::string why = known ? warehouseRefused(alm_.codigo.str()) : "";
    if (!why.empty()) message(why);
    cpd_.codalent = known && why.empty() ? alm_.codigo.str() : "";
    return !cpd_.codalent.empty();
}

bool SaleWindow::headerComplete() {
    if (!customerStands()) return false;
    if (!sellerGiven()) return sendTo(seller);
    if (!warehouseGiven()) return sendTo(warehouse);
    fresh_ = false;
    inLines_ = true;
    return true;
}
