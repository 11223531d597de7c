#include "sales/document.h"

#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "data/visor/visor.h"
#include "runtime/store/records.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia", confirm = "Mensaje de Confirmación";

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

}  // namespace

/** What the station was writing when its program died is offered first. */
void SaleWindow::opened() {
    if (!after_.opened()) return w_.closing([] {}), w_.close();
    offerUnfinished();
    if (!rows_.empty()) return w_.focus(*list_);
    if (!user_.customer) nextDocument();
}

void SaleWindow::offerUnfinished() {
    for (const Draft::Left& left : draft_.left()) {
        if (!rows_.empty()) return;  // one at a time; the others wait
        if (!ask("Quedó sin terminar: " + left.text + ".|¿Desea continuar con este documento?", true, confirm)) {
            Draft::forget(left.control);
            continue;
        }
        draft_.resume(left.control);
        draft_.pro.tipreg = 1;
        draft_.pro.codigo = cpd_.codigo;
        qv::get(draft_.pro);
        number_ = numberToCome(draft_);
        started_ = true;
        linesChanged(-1);
    }
}

bool SaleWindow::mayDiscard() {
    return rows_.empty() || ask("¿Desea anular la carga de esta transacción?", false, confirm);
}

/** The way back to the customer starts a new document. */
void SaleWindow::nextDocument() {
    if (!mayDiscard()) return w_.focus(*list_);
    begin();
    if (user_.customer) return;
    w_.refresh();
    if (user_.seller || user_.warehouse) return w_.focus(user_.seller ? *seller_ : *warehouse_);
    started_ = true;
    w_.focus(*list_);
    w_.post(*add_);  // after this event, so that sales do not pile up inside each other
}

void SaleWindow::begin() {
    asksData_ = started_ = false;
    overdueTold_.clear();
    rows_.clear();
    list_->reload();
    const Greeting greeting = newDocument(draft_, user_);
    if (invoice() && dct->facxregimen) cpd_.tiporegimen = Pide_Regimen_Win();
    number_ = numberToCome(draft_);
    w_.title(title());
    showCustomer(0, " * BIENVENIDO * CAJA DISPONIBLE *");
    if (!user_.customer) return customerTaken(greeting);
    if (user_.valcliente.empty()) return;
    draft_.pro.tipreg = 1;
    draft_.pro.codigo = user_.valcliente;
    if (qv::get(draft_.pro)) customerTaken(takeCustomer(draft_, Road::proposed, user_));
}

bool SaleWindow::mayLeave() {
    const char* const whole = w_.key() == key::Esc || w_.key() == key::Up ? "totalmente " : "";
    if (!ask("¿Desea salir " + std::string(whole) + "del módulo de " + moduleOf(draft_.kind) + "?", false, confirm))
        return false;
    draft_.discard();
    return true;
}

// The customer

/** An unknown code is a new customer, for those who may add one; "*" opens the list. */
bool SaleWindow::pickCustomer() {
    const bool typed = w_.key() == key::Enter || w_.key() == key::Tab || w_.key() == key::Down;
    const std::string code = draft_.pro.codigo;
    if (typed && dct->creacliente && code != "*") return newCustomer(draft_.pro, code);
    return SelecClientes(Request::Select, draft_.pro);
}

/** `whole`: the form with everything, whatever the user usually adds customers with. */
void SaleWindow::addCustomer(bool whole) {
    if (!dct->creacliente) return;
    ProCliML pro;
    if (!(whole ? Clientes_Frm(Request::Insert, pro) : newCustomer(pro))) return w_.focus(*code_);
    draft_.pro = pro;
    w_.focus(*seller_);
    customerTaken(takeCustomer(draft_, Road::insert, user_));
}

void SaleWindow::customerTaken(const Greeting& greeting) {
    for (const std::string& text : greeting.birthdays) message(text, Icon::info, "Felicitaciones");
    started_ = false;
    asksData_ = greeting.askData;
    if (!asksData_) {
        if (!greeting.alert.empty()) message("Alerta: " + greeting.alert, Icon::warning, "Mensaje de Alerta");
        return;
    }
    w_.refresh();
    w_.focus(*name_);
}

/** A "?" customer is named on the document. */
bool SaleWindow::customerTyped() {
    if (!draft_.pro.nombre.str().starts_with('?')) return true;
    const struct {
        const qv::TextField& value;
        const char* missing;
        Control* field;
    } needed[] = {{cpd_.nombre, "No se ha indicado el nombre del cliente.", name_},
                  {cpd_.rif, "No se ha indicado el indentificador fiscal.", taxId_},
                  {cpd_.direccion, "No se ha indicado la dirección fiscal.", address_}};
    for (const auto& need : needed) {
        if (!qv::clip(need.value.str()).empty()) continue;
        message(need.missing, Icon::warning, warning);
        asksData_ = true;
        w_.refresh();
        w_.focus(*need.field);
        return false;
    }
    asksData_ = false;
    return true;
}

/** One approval holds for this document and customer. */
bool SaleWindow::overdueAccepted() {
    const bool sells = invoice() || draft_.kind == SaleKind::deliveryNote;
    if (!sells || !glo->advertirventafacvencidas || overdueTold_ == cpd_.codigo.str()) return true;
    if (draft_.pro.nombre.str().starts_with('?') || !hasOverdue(draft_.pro)) return true;
    const std::string owes = "El cliente seleccionado posee facturas vencidas,|No ";
    if (glo->permitefacconvencidas) {
        message(owes + "debería vender hasta tanto el cliente salde su deuda pendiente.", Icon::warning, warning);
    } else if (!ask(owes + "puede comprar hasta tanto salde su deuda pendiente.|¿Desea facturarle al cliente y omitir "
                           "ésta advertencia?. ",
                    true, confirm) ||
               !ClaveFac()) {
        return false;
    }
    overdueTold_ = cpd_.codigo.str();
    return true;
}

/** False: the focus goes to what is missing. */
bool SaleWindow::headerComplete() {
    if (cpd_.codigo.empty()) return w_.focus(*code_), false;
    if (!customerTyped()) return false;
    if (overdueAccepted()) return true;
    cpd_.codigo.clear();
    w_.focus(*code_);
    return false;
}
