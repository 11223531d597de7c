/*
 * Lists the movements of one register between two dates and edits them in a form. MaintenanceUse
 * sets the two windows apart: whether the register is fixed to the signed-in user, and which
 * function stands between the list and the form. That function decides if a request is allowed, or
 * reduces it to viewing, before movementForm() runs. The form works on the list's own record and
 * leaves the storing to the movement rules, with the amount shown without the sign of a
 * withdrawal.
 */
#include "cash/windows/movement_maintenance.h"

#include <algorithm>

#include "cash/rules/movements.h"
#include "data/banks/banks.h"
#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/bancos.h"
#include "data/tables/tipostar.h"
#include "reports/reports.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::cash {

namespace {

/** The document kinds on offer. One that another window wrote, such as "CxC", is added so that it is kept. */
std::vector<Choice> documentKinds(const CajaM& cam) {
    std::vector<Choice> choices;
    for (const char* kind : {"INI", "MOV+", "MOV-", "FAC", "N/C", "PAG x FAC", "PAG x N/C", "N/D x N/C", "N/D x FAC",
                             "DEV x COM", "DEV x FAC", "FAC x ESP"})
        choices.push_back({kind, kind});
    // The kind must be set before this runs. movementForm() gives a new movement "INI" first, so
    // no blank choice is added for it.
    if (std::ranges::none_of(choices, [&](const Choice& choice) { return cam.tiptran == choice.value.text; }))
        choices.push_back({cam.tiptran, cam.tiptran});
    return choices;
}

/** The kinds of payment on offer. The movement's own kind keeps its stored code, so a coupon under "Otros" stays one. */
std::vector<Choice> paymentKinds(const CajaM& cam) {
    using enum PaymentKind;
    std::vector<Choice> choices;
    // Suppose a movement is stored with code 7 and counts as "other": that choice then carries 7
    // and not the plain code of the kind, so saving the form unchanged leaves 7 in place.
    for (const PaymentKind kind : {PaymentKind::cash, cheque, card, deposit, other})
        choices.push_back({nameOf(kind), kind == paymentKindOf(cam) ? cam.tipocobro : static_cast<int>(kind)});
    return choices;
}

bool movementForm(Request request, CajaM& cam, const char* windowName) {
    const bool adding = request == Request::Insert;
    if (adding) {
        cam.control = GETNUMCONTROL();
        cam.tiptran = "INI";
        cam.fecemis = qv::Date::today();
    }
    // The sign is settled once, before the form opens. A withdrawal stored as -50 appears as 50,
    // and typing 60 writes -60. A new movement always has 1 here, so addMovement() gets the amount
    // as typed, whatever kind is picked.
    const int sign = !adding && cam.tiptran == withdrawal ? -1 : 1;  // a stored withdrawal is shown positive
    // Kept beside the editable amount to tell later whether the user changed it.
    const qv::Number shown = qv::Number(cam.montocobrado) * sign;
    Money amount = shown;
    Bancos ban;
    TiposTar tar;

    Form w("Movimiento caja", request, cam, windowName);
    w.tab("&1) Datos del movimiento");
    w.entry("Fecha:", cam.fecemis, "d06b").required();
    w.entry("Monto:", amount, "n-18.2");
    w.entry("Descripción:", cam.descrip1, "s60");
    // The kind of a stored movement is closed, as the sign above was derived from it.
    w.drop("Tipo de movimiento", cam.tiptran, documentKinds(cam)).enable(adding);
    w.option("Tipo de instrumento", cam.tipocobro, paymentKinds(cam));
    w.entry("Nro. Cheque/Tarjeta:", cam.numchetar);
    w.entry("Cód. banco:", cam.codbanco).lookup(ban, SeleccBanco);
    w.entry("Tipo Tarjeta:", cam.codtar).lookup(tar, SeleccTarjeta);
    w.tab("");
    bool amountTyped = false;  // an amount that was left alone must not overwrite what another station stored meanwhile
    w.save("&Aceptar", [&] {
        // Once true it stays true. If 50 is changed to 60 and saving fails, the record already
        // holds 60; when the user goes back to 50, the amount equals the one first shown but must
        // still be written.
        amountTyped = amountTyped || shown != amount;
        if (amountTyped) cam.montocobrado = qv::Number(amount) * sign;
        if (adding)
            addMovement(cam);
        else
            changeMovement(cam);
    });
    w.leaves("&Salir").deletes([&] { deleteMovement(cam); });
    // The question shows the record's own amount, so a withdrawal appears with its minus.
    w.asks("¿Desea borrar el movimiento " + cam.tiptran + " de " +
           qv::Picture("n-18.2").show(qv::Number(cam.montocobrado)) + "?");
    return w.run();
}

bool Update_movimientoCaja(Request request, CajaM& cam) {
    if (request == Request::Delete && !passes(checkMayDeleteMovements())) return false;
    if (!passes(checkPending(cam))) {
        if (request == Request::Delete) return false;
        // A movement that is no longer pending can still be looked at, so a change turns into a
        // view, whereas a deletion ends above.
        request = Request::View;
    }
    return movementForm(request, cam, "Update_movimientoCaja");
}

// Refuses everything but adding, before any form is opened.
bool Update_movimientoCajaFactura(Request request, CajaM& cam) {
    if (request == Request::Insert) return movementForm(request, cam, "Update_movimientoCajaFactura");
    message(std::string("Desde esta ventana no se puede ") + (request == Request::Delete ? "borrar" : "modificar") +
            " un movimiento.|Use «Mantenimiento movimiento caja».");
    return false;
}

void printMovements(qv::Date from, qv::Date to) {
    if (!ask("Desea imprimir el reporte de movimiento de caja de hoy ?", true)) return;
    reports::PrintRequest request;
    request.file = reports::formatFile({}, "CierreCaja");
    request.values = {{"FechaDesde", from}, {"FechaHasta", to}};
    // Only an empty report gets a message here; other outcomes pass in silence.
    if (reports::runReport("Caja", std::move(request)) == print::Outcome::empty)
        reports::tellEmpty("Movimiento de caja");
}

/** The differences between the owner's window and the cashier's. */
struct MaintenanceUse {
    const char* windowName;
    bool ownRegister;  // the register is the signed-in user's, who can print it
    bool (*form)(Request, CajaM&);
};

class MaintenanceWindow {
  public:
    explicit MaintenanceWindow(const MaintenanceUse& use);
    void run() { w_.run(); }

  private:
    void addChoice();
    void addList();
    void addCommands();
    void editMovement(Request request);
    void showRows();

    // A copy, so the handlers do not depend on how long the constructor's argument lives.
    const MaintenanceUse use_;
    CajaM cam_;
    qv::Text<15> register_;
    qv::Text<44> cashier_;
    qv::Text<9> kind_;
    // The end date is copied from the start date, which must therefore be declared first. Both are
    // the same day even if midnight passes in between.
    qv::Date from_ = qv::Date::today(), to_ = from_;
    Window w_;
    Control* registerField_ = nullptr;
    List* rows_ = nullptr;
};

MaintenanceWindow::MaintenanceWindow(const MaintenanceUse& use)
    : use_(use), w_("Movimiento de caja - cajero", use.windowName) {
    // The register is filled in before the list is built on it. Its field will be locked, so the
    // focus starts on the rows.
    if (use.ownRegister) {
        register_ = glo->coduser;
        cashier_ = cashierName(register_.str());
        w_.opened([this] { w_.focus(*rows_); });
    }
    w_.tab("&1) Movimientos");
    addChoice();
    addList();
    w_.tab("");
    addCommands();
}

/** The list follows the register and the dates by itself, as soon as one of them is accepted. */
void MaintenanceWindow::addChoice() {
    registerField_ = &w_.entry("Cajero:", register_).locked(use_.ownRegister);
    registerField_->accepted([this] { cashier_ = cashierName(register_.str()); });
    if (!use_.ownRegister) {
        auto& look = w_.button("&Cajero", [this] { showRows(); }).icon("user").tip("[F2]").beside();
        w_.on(key::F2, [this, &look] { w_.post(look); });
    }
    w_.text("").tone(Tone::accent).wide().beside().captionFrom([this] { return withoutMnemonic(cashier_.str()); });
    w_.entry("Fecha &desde:", from_, "d06b");
    w_.entry("Fecha &hasta:", to_, "d06b").beside().accepted([this] {
        if (!to_) to_ = qv::Date::today();  // without it the list would show nothing, and the report everything
    });
    w_.button("Aplicar &fechas", [this] { showRows(); }).icon("refresh-cw").beside();
}

void MaintenanceWindow::addList() {
    rows_ = &w_.list(cam_, CajaM::keycajm03).only(cam_.codcaja, register_);
    // The names make the two date variables usable inside the filter text, which reads their
    // current values. Both ends are included: the same date twice shows that one day.
    rows_->view().name("DESDE", from_).name("HASTA", to_);
    rows_->where("fechas", "CAM:FECEMIS>=DESDE AND CAM:FECEMIS<=HASTA");
    rows_->column("Tipo", cam_.tiptran).width(9);
    rows_->column("Número", cam_.numref).width(10);
    rows_->column("Fecha", cam_.fecemis, "d06");
    rows_->column("Descripción", cam_.descrip1).width(34);
    rows_->column("Monto", cam_.montocobrado, "n(18.2)").width(14);
    // The second column with this heading tells the kind of payment, the first the kind of
    // document. Its text is computed for each row, so it sorts by the stored code.
    rows_->column("Tipo", kind_).width(8).orderBy("+CAM:TIPOCOBRO");
    rows_->row([this](Style&) { kind_ = nameOf(paymentKindOf(cam_)); });
    rows_->rows(11).empty("No hay movimientos en estas fechas");
}

void MaintenanceWindow::addCommands() {
    auto& add = w_.command("&Agregar", [this] { editMovement(Request::Insert); }).icon("plus");
    auto& change = w_.command("&Modificar", [this] { editMovement(Request::Change); }).icon("pencil");
    auto& remove = w_.command("&Borrar", [this] { editMovement(Request::Delete); }).icon("trash-2");
    maintain(*rows_, add, change, remove);
    // Only the window bound to the signed-in user's register offers the report.
    if (use_.ownRegister)
        w_.command("&Imprimir",
                   [this] {
                       w_.focus(*rows_);
                       printMovements(from_, to_);
                   })
            .icon("printer")
            .tip("Imprimir movimiento de caja");
    w_.cancel("&Salir");
}

void MaintenanceWindow::editMovement(Request request) {
    // A new movement needs a register to belong to. Changing and deleting start from a listed row,
    // which already has one.
    if (request == Request::Insert && !passes(checkRegisterChosen(register_.str()))) return w_.focus(*registerField_);
    // The form chosen by use_ works on cam_, the record that the list fills with its current row.
    edit(*rows_, cam_, request, [this](Request wanted) { return use_.form(wanted, cam_); });
}

// The name is fetched again too, so that it fits the rows even when the button or F2 is used right
// after typing a code.
void MaintenanceWindow::showRows() {
    cashier_ = cashierName(register_.str());
    rows_->reload();
    w_.focus(*rows_);
}

}  // namespace

void MantenimientoCaja_Brw() {
    MaintenanceWindow({.windowName = "MantenimientoCaja_Brw", .ownRegister = false, .form = Update_movimientoCaja})
        .run();
}

void MantenimientoCajaFactura_Brw() {
    MaintenanceWindow(
        {.windowName = "MantenimientoCajaFactura_Brw", .ownRegister = true, .form = Update_movimientoCajaFactura})
        .run();
}

}  // namespace shop::cash
