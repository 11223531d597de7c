/*
 * Sorts the pending movements of a register into a deposit and has the bank's form turn that
 * deposit into a bank movement. Each row of kindTabs yields a tab with its list and buttons, and
 * their handlers keep a reference to that row. A handler has the movement rules change the stored
 * marks, then calls reload(), which adds up the totals again and rereads the lists concerned. The
 * lists select on those stored marks, so nothing is passed from one list to another in memory. The
 * register must be chosen before the pending lists have rows.
 */
#include "cash/windows/deposit_window.h"

#include <algorithm>
#include <array>

#include "cash/rules/movements.h"
#include "data/banks/banks.h"
#include "data/banks/movements.h"
#include "data/company/session.h"
#include "data/tables/bancos.h"
#include "data/tables/secusuml.h"
#include "data/tables/tipostar.h"
#include "data/users/permissions.h"
#include "runtime/store/connection.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::cash {

namespace {

/** The differences between the tabs. There is one tab for each kind of payment. */
struct KindTab {
    // Its value is also the index into pending_, so the values must run from zero without gaps and
    // stay below the number of tabs.
    PaymentKind kind;
    // The drag tag differs from tab to tab, which is how the deposit list knows where a dropped
    // row comes from.
    const char *caption, *total, *dragTag;
    const char* number = nullptr;  // the heading of the instrument's number; cash has none
    // The foreignRow text answers an attempt to take back a row of another kind while this tab is
    // the open one.
    const char *foreignRow, *progress;
    const char *tipOneAside, *tipAllAside, *tipOneBack, *tipAllBack;
};

constexpr const char* depositDragTag = "Pase3";
// The order here is the order of the tabs, on which openTab() relies. Handlers hold references to
// these rows and reload() compares their addresses, so a copy of a row will not do in their place.
constexpr KindTab kindTabs[] = {
    {.kind = PaymentKind::cash,
     .caption = "&Efectivo",
     .total = "Total Efectivo:",
     .dragTag = "Pase0",
     .foreignRow = "El movimiento no pertenece a efectivo.",
     .progress = "Procesando efectivo",
     .tipOneAside = "Pasa al depósito el efectivo seleccionado.",
     .tipAllAside = "Pasa al depósito todo el efectivo.",
     .tipOneBack = "Devuelve del depósito el efectivo seleccionado.",
     .tipAllBack = "Devuelve del depósito todo el efectivo."},
    {.kind = PaymentKind::cheque,
     .caption = "&Cheques",
     .total = "Total Cheques:",
     .dragTag = "Pase1",
     .number = " Nro. Cheque",
     .foreignRow = "El movimiento no pertenece a cheques.",
     .progress = "Procesando cheque",
     .tipOneAside = "Pasa al depósito el cheque seleccionado.",
     .tipAllAside = "Pasa al depósito todos los cheques.",
     .tipOneBack = "Devuelve del depósito el cheque seleccionado.",
     .tipAllBack = "Devuelve del depósito todos los cheques."},
    {.kind = PaymentKind::card,
     .caption = "&Tarjetas",
     .total = "Total Tarjetas:",
     .dragTag = "Pase2",
     .number = "Nro. Tarjeta",
     .foreignRow = "El movimiento no pertenece a tarjetas.",
     .progress = "Procesando tarjeta",
     .tipOneAside = "Pasa al depósito la tarjeta seleccionada.",
     .tipAllAside = "Pasa al depósito todas las tarjetas.",
     .tipOneBack = "Devuelve del depósito la tarjeta seleccionada.",
     .tipAllBack = "Devuelve del depósito todas las tarjetas."},
    {.kind = PaymentKind::deposit,
     .caption = "&Depósitos",
     .total = "Total Depósitos:",
     .dragTag = "Pase4",
     .number = " Nro. Depósito",
     .foreignRow = "El movimiento no pertenece a depósitos.",
     .progress = "Procesando depósito",
     .tipOneAside = "Pasa al depósito el seleccionado.",
     .tipAllAside = "Pasa al depósito todos los movimientos.",
     .tipOneBack = "Devuelve del depósito el seleccionado.",
     .tipAllBack = "Devuelve del depósito todos los movimientos."},
    {.kind = PaymentKind::other,
     .caption = "&Otros",
     .total = "Total Otros:",
     .dragTag = "Pase5",
     .number = " Nro. Depósito",
     .foreignRow = "El movimiento no pertenece a otros.",
     .progress = "Procesando depósito",
     .tipOneAside = "Pasa al depósito el registro seleccionado.",
     .tipAllAside = "Pasa al depósito todos los registros de otros.",
     .tipOneBack = "Devuelve del depósito el registro seleccionado.",
     .tipAllBack = "Devuelve del depósito todos los registros."},
};

/** One of the six lists of movements, with the records that hold its highlighted row. */
struct MovementList {
    void addSharedColumns();
    void addInstrumentColumns(const KindTab& tab);

    CajaM cam;
    Bancos ban;
    TiposTar tar;
    qv::Text<40> name;  // of the bank, the card or the kind of payment
    Money total;
    // Null until the window has made the list; the column methods below need it set.
    List* rows = nullptr;
};

void MovementList::addSharedColumns() {
    rows->column("Caja", cam.codcaja).width(10);
    rows->column("Documento", cam.numref).width(8);
    rows->column("Fecha", cam.fecemis, "d06");
    rows->column("Monto", cam.montocobrado, "n-18.2").width(13);
}

// The name is not a field of the movement: it comes from a joined table, by code, and is worked
// out as each row is shown. Sorting therefore names the joined field instead of the column's own
// variable. A code without a match leaves the joined key empty, and the row says so.
void MovementList::addInstrumentColumns(const KindTab& tab) {
    rows->column(tab.number, cam.numchetar).width(20);
    if (tab.kind == PaymentKind::card) {
        rows->view().join(tar, {{tar.codtar, cam.codtar}});
        rows->column("Tipo tarjeta", name).width(17).orderBy("+TAR:NOMBRE");
        rows->row([this](Style&) { name = tar.codtar.empty() ? "No existe tipo tarjeta" : tar.nombre.str(); });
    } else {
        rows->view().join(ban, {{ban.codigo, cam.codbanco}});
        rows->column("Banco", name).width(17).orderBy("+BAN:NOMBRE");
        rows->row([this](Style&) { name = ban.codigo.empty() ? "No existe el banco" : ban.nombre.str(); });
    }
}

// The window is the last member, so it is destroyed first, while the records and totals that its
// controls are bound to still exist.
class DepositWindow {
  public:
    DepositWindow();
    void run() { w_.run(); }

  private:
    void addPendingList(const KindTab& tab);
    void addButtons(const KindTab& tab);
    void addDepositList();
    void addCommands();

    void chooseRegister();
    void setOneAside(const KindTab& tab);
    void takeOneBack(const KindTab& tab);
    void moveAll(const KindTab& tab, void (*move)(std::string_view, PaymentKind));
    void remove(const KindTab& tab);
    void deposit();
    void reload(const KindTab& tab);
    void addUp();

    MovementList& pending(const KindTab& tab) { return pending_[static_cast<std::size_t>(tab.kind)]; }
    const KindTab& openTab() const;

    // Empty until a register is chosen. The pending lists filter on this variable itself, so a new
    // value counts once they start again.
    qv::Text<15> register_;
    std::string cashier_;
    std::array<MovementList, std::size(kindTabs)> pending_;
    MovementList aside_;
    Window w_;
};

DepositWindow::DepositWindow() : w_("Movimiento caja", "MovimientoCaja_Brw") {
    w_.full();
    w_.text("").tone(Tone::accent).wide().captionFrom([this] {
        return register_.empty() ? "Seleccione una caja con F2"
                                 : withoutMnemonic("Caja " + register_ + ": " + cashier_);
    });
    for (const KindTab& tab : kindTabs) {
        w_.tab(tab.caption);
        addPendingList(tab);
        addButtons(tab);
    }
    w_.tab("");
    w_.band();
    addDepositList();
    addCommands();
    // The totals come from queries of their own, not from the rows of the lists, so they have to
    // be fetched once at the start.
    w_.opened([this] { addUp(); });
}

// Pages count from 1 and the table from 0: page 2 is kindTabs[1], the cheques.
const KindTab& DepositWindow::openTab() const { return kindTabs[pageOf(w_) - 1]; }

void DepositWindow::addPendingList(const KindTab& tab) {
    MovementList& list = pending(tab);
    CajaM& cam = list.cam;
    // Pending means neither deposited nor set aside, and belonging to the chosen register.
    list.rows =
        &w_.list(cam, CajaM::keycajm05).only(cam.depositado, 0).only(cam.marcadep, 0).only(cam.codcaja, register_);
    list.rows->where("caja", "CAM:CODCAJA<>''");
    // The last kind takes its own code and every higher one. If its code were 4, movements stored
    // with 4, 5 or 9 would all be listed here, while the other tabs match one code exactly.
    if (tab.kind == PaymentKind::other)
        list.rows->where("tipo", "CAM:TIPOCOBRO>=" + std::to_string(static_cast<int>(tab.kind)));
    else
        list.rows->only(cam.tipocobro, static_cast<int>(tab.kind));
    list.rows->column("Tipo", cam.tiptran).width(6);
    if (tab.kind == PaymentKind::cheque) list.rows->column("", cam.otraplaza).tick();
    list.addSharedColumns();
    if (tab.number) list.addInstrumentColumns(tab);
    // Cash has no columns for a number and a bank, so this one takes up some of the room: 20
    // instead of 10.
    list.rows->column("Afecta a", cam.numdoc).width(tab.number ? 10 : 20);
    list.rows->rows(4).empty("No hay movimientos pendientes");
    // Rows that come from the deposit list carry one tag whatever their kind, so takeOneBack() has
    // to check the kind itself.
    list.rows->drag(tab.dragTag).drop(depositDragTag, [this, &tab] { takeOneBack(tab); });
    list.rows->accepted([this, &tab] { setOneAside(tab); }).on(key::Delete, [this, &tab] { remove(tab); });
}

void DepositWindow::addButtons(const KindTab& tab) {
    w_.button("&Pasar", [this, &tab] { setOneAside(tab); }).icon("chevron-down").tip(tab.tipOneAside);
    w_.button("P&asar todos", [this, &tab] { moveAll(tab, setAllAside); })
        .icon("chevrons-down")
        .tip(tab.tipAllAside)
        .beside();
    w_.button("De&volver", [this, &tab] { takeOneBack(tab); }).icon("chevron-up").tip(tab.tipOneBack).beside();
    w_.button("Devo&lver todos", [this, &tab] { moveAll(tab, takeAllBack); })
        .icon("chevrons-up")
        .tip(tab.tipAllBack)
        .beside();
    // The button is only greyed out here; the Delete key reaches remove() without it, and remove()
    // checks the permission again.
    w_.button("&Borrar", [this, &tab] { remove(tab); }).icon("trash-2").enable(may::deleteRegisterMovements()).beside();
    w_.text("").wide().beside();
    w_.text(tab.total, pending(tab).total, "n-17.2").beside();
}

void DepositWindow::addDepositList() {
    CajaM& cam = aside_.cam;
    w_.text("Depósito").tone(Tone::accent);
    // There is no filter on register or kind: the list can hold rows of several registers, which
    // is why it shows the register's code as well.
    aside_.rows = &w_.list(cam, CajaM::keycajm06).only(cam.marcadep, 1).only(cam.depositado, 0);
    aside_.rows->column("", cam.otraplaza).tick();
    aside_.addSharedColumns();
    aside_.rows->column("Tipo", aside_.name).width(10).orderBy("+CAM:TIPOCOBRO");
    aside_.rows->column("Número", cam.numchetar).width(20);
    aside_.rows->row([this](Style&) { aside_.name = nameOf(paymentKindOf(aside_.cam)); });
    aside_.rows->rows(3).empty("Pase aquí los movimientos que va a depositar").drag(depositDragTag);
    // One drop handler for each tag, so that a dropped row is set aside from the list in which the
    // drag began and not from the tab that happens to be open.
    for (const KindTab& tab : kindTabs) aside_.rows->drop(tab.dragTag, [this, &tab] { setOneAside(tab); });
    w_.total("Total depósito:", aside_.total, "n-17.2");
}

void DepositWindow::addCommands() {
    w_.command("&Generar depósito", [this] { deposit(); }).icon("landmark").main().enable(may::makeDeposits());
    auto& choose = w_.command("&Seleccionar Caja", [this] { chooseRegister(); }).icon("search").tip("[F2]");
    w_.cancel("Ce&rrar");  // Alt+C opens the cheques
    // F2 goes through the button, so key and click take the same path.
    w_.on(key::F2, [this, &choose] { w_.post(choose); });
    // The open tab is looked up when the row is accepted, not when the window is built. A row of
    // another kind is refused until its own tab is open.
    aside_.rows->accepted([this] { takeOneBack(openTab()); });
}

/**
 * Shows the lists as they are stored now. A movement only passes between this tab and the deposit, so the list of another
 * tab is read again only if its total shows that another station has changed it.
 */
void DepositWindow::reload(const KindTab& tab) {
    std::array<Money, std::size(kindTabs)> before;
    // The old totals have to be copied before addUp() overwrites them. Say a cheque is set aside:
    // the cheques are reread in any case, but cash only if its total went, for instance, from 100
    // to 150.
    std::ranges::transform(pending_, before.begin(), &MovementList::total);
    addUp();
    for (const KindTab& each : kindTabs) {
        MovementList& list = pending(each);
        if (&each == &tab || list.total != before[static_cast<std::size_t>(each.kind)]) list.rows->reload();
    }
    aside_.rows->reload();
}

// pendingTotals() answers in the order of the kinds, the same index as pending_. The deposit's
// total is asked for without a register, to match its list.
void DepositWindow::addUp() {
    const KindTotals totals = pendingTotals(register_.str());
    for (std::size_t kind = 0; kind < totals.size(); ++kind) pending_[kind].total = totals[kind];
    aside_.total = depositTotal();
}

void DepositWindow::chooseRegister() {
    CajaH cah;
    cah.codcaja = register_;
    // Without a choice the register, the name and the lists stay as they are, and only the focus
    // returns to the open tab.
    if (SelectCajaH(Request::Select, cah)) {
        cashier_ = cashierName(cah.codcaja.str());
        // The register must be set before the lists restart, because they filter on it.
        register_ = cah.codcaja;
        for (MovementList& list : pending_) list.rows->restart();
        aside_.rows->reload();
        addUp();
    }
    w_.focus(*pending(openTab()).rows);
}

void DepositWindow::setOneAside(const KindTab& tab) {
    MovementList& list = pending(tab);
    w_.focus(*list.rows);
    // On an empty list the record holds no movement that could be set aside.
    if (!list.rows->any()) return;
    setAside(list.cam);
    reload(tab);
}

void DepositWindow::takeOneBack(const KindTab& tab) {
    w_.focus(*aside_.rows);
    if (!aside_.rows->any()) return;
    // The deposit list mixes the kinds, and reload() rereads just the pending list of the given
    // tab. Without this check the row would go back to a list that is not shown.
    if (paymentKindOf(aside_.cam) != tab.kind) return message(tab.foreignRow);
    takeBack(aside_.cam);
    reload(tab);
}

// Serves both directions: the caller passes the function that moves all rows of one kind for a
// register. The wait notice lasts until the method ends, so it covers the reload too.
void DepositWindow::moveAll(const KindTab& tab, void (*move)(std::string_view, PaymentKind)) {
    w_.focus(*pending(tab).rows);
    if (!passes(checkRegisterChosen(register_.str()))) return;
    const Wait wait("Un momento por favor", tab.progress);
    move(register_.str(), tab.kind);
    reload(tab);
}

void DepositWindow::remove(const KindTab& tab) {
    MovementList& list = pending(tab);
    w_.focus(*list.rows);
    if (!list.rows->any() || !passes(checkMayDeleteMovements())) return;
    // A copy, so that the movement named in the question and the one deleted are the same,
    // whatever happens to the list's record in between.
    CajaM cam = list.cam;
    if (!ask("¿Está Ud. seguro de borrar este movimiento de caja, generado por el documento " + cam.numref + "?", true))
        return;
    try {
        deleteMovement(cam);
    } catch (const qv::DbError& error) {
        showError(error);
        // A refusal goes on to the reload, so that the list shows what is stored now. After
        // another error the lists stay as they were.
        if (error.kind != qv::Fail::refused) return;
    }
    reload(tab);
}

/** The deposit takes the rows that are set aside at this moment. Those that come later wait for the next one. */
void DepositWindow::deposit() {
    const KindTab& tab = openTab();
    w_.focus(*pending(tab).rows);
    if (!passes(checkMayDeposit())) return;
    // Read once and used for the check, the proposed amount and the storing, so that the three
    // agree even if somebody sets more rows aside while the form is open.
    const DepositList list = readDepositList();
    reload(tab);
    // This must follow reload(), whose addUp() writes a freshly queried total here. The window
    // should show the sum of the rows that this deposit takes.
    aside_.total = list.total;
    if (!list.total) return message("No ha seleccionado movimientos de caja para depositar.");
    if (!ask("¿Está Ud. seguro de generar un depósito?", true)) return;
    // The form supplies the bank movement and its lines, and this adds the rows read above. It may
    // capture by reference because the form is finished before deposit() returns.
    const auto store = [&](Movbanco& mov, const std::vector<Conbanco>& lines) { storeDeposit(list, mov, lines); };
    if (!MovBancoDepositos(list.total, store))
        message("No indicó los datos del movimiento bancario.|Los mismos no serán actualizados.");
    // Needed after a cancelled form as well, since other stations may have moved rows while it was
    // open.
    reload(tab);
}

}  // namespace

void MovimientoCaja_Brw() { DepositWindow().run(); }

bool SelectCajaH(Request request, CajaH& cah) {
    SecUsuML sec;
    qv::Text<44> cashier;
    Browse w("Cajas", request, cah, CajaH::keycaj01);
    // A register's code is the code of its user, hence the join. The name column shows a computed
    // text, so the fields behind it have to be requested explicitly, sec.coduser among them to
    // tell whether a user was found.
    w.rows.view()
        .join(sec, {{sec.coduser, cah.codcaja}})
        .need({cah.codcaja, cah.fechacorte, cah.hora, sec.coduser, sec.descrip});
    w.rows.column("Caja", cah.codcaja);
    w.rows.column("Nombre cajero", cashier).width(32).orderBy("+SEC:DESCRIP");
    w.rows.column("Último corte", cah.fechacorte, "d06b");
    w.rows.column("Hora", cah.hora, "t03b");
    w.rows.row([&](Style&) { cashier = sec.coduser.empty() ? noSuchCashier : sec.descrip.str(); });
    w.locator("Seleccione cajero");
    return w.run();
}

}  // namespace shop::cash
