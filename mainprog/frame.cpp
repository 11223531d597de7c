#include "mainprog/frame.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/countries.h"
#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/company/version.h"
#include "data/devices/pole_display.h"
#include "data/menu/menu.h"
#include "data/notify/notify.h"
#include "data/programs/programs.h"
#include "data/programs/start.h"
#include "data/users/login.h"
#include "data/users/passwords.h"
#include "data/users/portal_sign_in.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "data/users/user_presence.h"
#include "mainprog/about.h"
#include "mainprog/configuration/configuration.h"
#include "mainprog/utilities/utilities.h"
#include "reports/administrator.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/home.h"
#include "runtime/windows/user_change.h"

using namespace ui;

namespace shop::mainprog {

namespace {

/** The state of the main window while it is open. */
struct Running {
    Home* window = nullptr;
    bool again = false;  // it opens anew, for another user or with another menu
};
Running& running() {
    static Running frame;
    return frame;
}

void showAgain() {
    running().again = true;
    running().window->close();
}

/** Rereads the signed-in user, and loads his rights as they are now. */
SecUsuML signedIn() {
    SecUsuML sec;
    if (findUser(glo->coduser.str(), sec)) CargarPermisosUsuario(sec);
    return sec;
}

/** Only a program with the library of reports has a menu for them. */
std::vector<QfMenRpt> reportMenu() {
    return procedureExists("PROCESOS") ? reports::completedReportMenu() : std::vector<QfMenRpt>();
}

/** Asks who takes over, while no window is open. False: nobody, so the program ends. */
bool signInAnother() {
    endPortalSignIn();
    SecUsuML sec;
    if (Login(sec)) return true;
    message("No seleccionó un nuevo usuario, el programa finalizará.");
    return false;
}

void CambioUsuario() {
    noteAbsence();
    closeAllWindows();
    if (signInAnother()) return showAgain();
    running().window->close();
}

/** Asks for the user's password once he has handed over another program. True: somebody else takes over this one. */
class Absence {
  public:
    bool endsWork() {
        if (asking_ || !hasLeft()) return false;
        asking_ = true;
        interrupt([this] { left_ = UserGivesWay(); });
        asking_ = false;
        return left_;
    }
    bool left() const { return left_; }

  private:
    bool asking_ = false, left_ = false;
};

/** The one of these rows that runs the procedure; null: none does. */
const MenuRow* rowOf(const std::vector<MenuRow>& rows, std::string_view procedure) {
    const auto found = std::ranges::find(rows, procedure, &MenuRow::procedure);
    return found == rows.end() ? nullptr : &*found;
}

/** The main window's menu, converted for the window layer. */
class FrameMenu {
  public:
    explicit FrameMenu(const Menu& menu) : menu_(menu) { refresh(); }

    /** Rebuilds the menu. The menus for report windows are there only while such a window is open. */
    void refresh() {
        std::vector<MenuItem> items;
        rows_.clear();
        for (const MenuRow& row : menu_.bar)
            if (hasSomethingToActOn(row)) items.push_back(itemOf(row));
        if (items != items_) items_ = std::move(items);
    }
    const std::vector<MenuItem>& items() const { return items_; }
    const MenuRow& row(int number) const { return *rows_[static_cast<std::size_t>(number - 1)]; }

  private:
    static bool hasSomethingToActOn(const MenuRow& row) {
        if (rowOf(row.rows, "Copiar")) return editField();
        return !rowOf(row.rows, "VentanasCascada") || windowsBeside();
    }
    MenuItem itemOf(const MenuRow& row) {
        MenuItem item;
        item.text = row.shortcut.empty() ? row.text : row.text + '\t' + row.shortcut;
        if (row.rows.empty() && row.kind != MenuRow::separator) {
            rows_.push_back(&row);
            item.number = static_cast<int>(rows_.size());
        }
        for (const MenuRow& inner : row.rows) item.items.push_back(itemOf(inner));
        return item;
    }

    const Menu& menu_;
    std::vector<const MenuRow*> rows_;
    std::vector<MenuItem> items_;
};

/** Names the users who can give this one his rights. */
std::string administrators() {
    std::string names;
    SecUsuML sec;
    for (bool more = qv::first(sec, SecUsuML::keysec01); more; more = qv::next(sec, SecUsuML::keysec01))
        if (sec.acceusu && hasPassword(sec) && sec.coduser != glo->coduser)
            names += (names.empty() ? "" : ", ") + (sec.descrip.empty() ? sec.coduser.str() : sec.descrip.str());
    return names.empty() ? "quien mantenga los usuarios" : names;
}

std::string factor() { return qv::Number(dct->factorcambio).plain(); }

/** The text of the main window's status line. */
std::string statusText(bool closingMonth) {
    const Country& country = countryOf(dct->paislicencia.str());
    std::string text = dct->estacion.empty() ? "" : " Estación: " + dct->estacion;
    text += " Moneda: " + dct->signomoneda.str() + " Factor: " + factor();
    text += " Usuario: " + glo->coduser.str() + " Ver: " + programVersion();
    text += closingMonth ? " Pais: " : " País:";
    return country.code == std::string("*") ? text : text + country.name;
}

/** A card in the narrow side column, which shows a value and runs the procedure that changes it. */
struct SideCard {
    const char *procedure, *caption, *icon;
    std::string (*value)();
};
const SideCard sideCards[] = {
    {"CambioFecha", "Fecha", "calendar", [] { return qv::show(dct->fechaproceso, "d06"); }},
    {"CambioMoneda", "Moneda", "coins", [] { return dct->signomoneda + " · Factor " + factor(); }},
    {"CambioUsuario", "Usuario", "user", [] { return glo->coduser.str(); }},
    {"Calculadora", "Calculadora", "calculator", [] { return std::string(); }}};

/** The frame for one user and one state of company and rights. */
class Frame {
  public:
    Frame();
    /** Runs the main window. True: it is to be shown anew. */
    bool run() {
        w_.run();
        return running().again;
    }

  private:
    void addTiles();
    void addSideColumn();
    void refresh();
    void tellOfNotifications();
    void choose(const MenuRow& row);

    const ParameML par_ = company();
    const Menu menu_ = menuOf(signedIn(), par_, reportMenu());
    FrameMenu bar_{menu_};
    std::string taxId_ = par_.idfiscal.empty() ? "Doc.Fiscal:" : par_.idfiscal + ":";
    std::string taxNumber_ = par_.numfiscal, time_, day_, status_;
    bool closingMonth_ = false;
    Home w_{"Menu Velmondo", "Main_Velmondo"};
    // A till can stay open past midnight, and its date is then no longer today's.
    const Repeated topBar_{1000, [this] { showTopBar(par_.nombre.str()); }};
};

Frame::Frame() {
    running() = {&w_};
    refresh();
    w_.menu(bar_.items(), [this](int number) { choose(bar_.row(number)); });
    addTiles();
    addSideColumn();
    w_.status(status_);
    for (const MenuRow& row : menu_.keys) w_.on(row.keys, [this, &row] { choose(row); });
    w_.timer(1000, [this] {
        refresh();
        if (w_.inUse()) tellOfNotifications();
    });
}

void Frame::refresh() {
    time_ = qv::show(qv::Time::now(), "t03");
    day_ = texts::day(qv::Date::today());
    status_ = statusText(closingMonth_) + '\t' + statusClock();
    bar_.refresh();
    showTopBar(par_.nombre.str());
}

void Frame::tellOfNotifications() {
    if (const std::string status = notificationTrouble(); !status.empty())
        message("Ocurrió un error al tratar de iniciar sesión del Velto vigral. Error: " + status, Icon::error,
                "Mensaje de error");
}

/** Runs a menu row. A refusal means that the rights have changed, so the menu is worked out again. */
void Frame::choose(const MenuRow& row) {
    closingMonth_ = row.procedure == "CIERRE_INVENTARIO";
    if (!runMenuRow(row) || row.anew) showAgain();
    refresh();
}

void Frame::addTiles() {
    if (!menu_.modules) {
        w_.group();
        w_.text("Todavía no tiene módulos asignados. Los puede activar: " + administrators() + ".").icon("info");
    }
    for (const MenuRow& row : menu_.tiles) {
        const std::string line = row.tip.substr(0, row.tip.find('|'));
        Control& card = w_.card(row.text + '\t' + row.shortcut, line, [this, &row] { choose(row); }).icon(row.icon);
        if (row.main) card.main();
    }
}

void Frame::addSideColumn() {
    w_.side();
    w_.group();
    w_.figure(time_, 34);
    w_.figure(day_, 20).tone(Tone::muted);
    w_.group();
    w_.text(taxId_).tone(Tone::muted).hidden(taxNumber_.empty());
    w_.text(taxNumber_).hidden(taxNumber_.empty());  // a long one goes on in the next line
    if (!rowOf(menu_.keys, "CambioMoneda")) {
        w_.text("Moneda:", dct->signomoneda);
        w_.text("Factor:", dct->factorcambio);
    }
    for (const SideCard& side : sideCards)
        if (const MenuRow* row = rowOf(menu_.keys, side.procedure))
            w_.card(side.caption + ('\t' + row->shortcut), side.value(), [this, row] { choose(*row); })
                .icon(side.icon)
                .wide();
}

}  // namespace

void Main_Velmondo() {
    showTillClosed();
    openNotifications(company());
    for (bool again = true; again;) {
        Absence absence;
        {
            const CloseWindowsWhen leaving([&] { return absence.endsWork(); });
            again = Frame().run();
        }
        if (absence.left()) again = signInAnother();
    }
    closeNotifications();
}

void registerFrame() {
    registerConfiguration();
    registerUtilities();
    registerProcedure("Salir", [] { running().window->close(); });
    registerProcedure("CambioUsuario", CambioUsuario);
    registerProcedure("Splashit", Splashit);
    registerProcedure("PaginaInfo", openHelp);
    if (hasProgram("Calc")) registerProcedure("Calculadora", [] { startProgram("Calc"); });
    registerProcedure("Cortar", [] { editField(Edit::cut); });
    registerProcedure("Copiar", [] { editField(Edit::copy); });
    registerProcedure("Pegar", [] { editField(Edit::paste); });
    registerProcedure("VentanasHorizontal", [] { arrangeWindows(Arrange::sideBySide); });
    registerProcedure("VentanasCascada", [] { arrangeWindows(Arrange::overlapping); });
    registerProcedure("VentanasOrdenar", [] { arrangeWindows(Arrange::back); });
}

}  // namespace shop::mainprog
