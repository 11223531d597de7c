/*
 * Shows the portal to a signed-in user and builds a new window whenever the user or the rights
 * change. A PortalWindow makes its cards and panels once, and side_ decides which of them show.
 * Fields and lists work directly on its members, so the handlers find there what was typed or
 * selected. Before a program or the user list opens, the user's record is read again into the
 * shared Portal. Main_Velmondo() repeats the window for as long as run() or a fresh sign-in says
 * so.
 */
#include <memory>

#include "data/company/company.h"
#include "data/company/processing_date.h"
#include "data/company/texts.h"
#include "data/company/version.h"
#include "data/notify/messages.h"
#include "data/programs/start.h"
#include "data/users/portal_sign_in.h"
#include "data/users/users.h"
#include "portal/agenda.h"
#include "portal/launch.h"
#include "portal/modules.h"
#include "portal/portal.h"
#include "runtime/error.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/home.h"
#include "runtime/windows/screen_size.h"
#include "runtime/windows/user_change.h"

using namespace ui;

namespace shop::portal {

namespace {

enum class Side { cards, agenda, contacts, message };  // what stands beside the main program's card

constexpr int cardsWidth = 400, panelWidth = 660;

/** The window for one signed-in user. */
class PortalWindow {
  public:
    PortalWindow(Portal& portal, bool first);
    /** Runs the portal's window. True: it is to be shown anew, for another user or other rights. */
    bool run() {
        w_.run();
        return again_;
    }

  private:
    void addMainProgram();
    void addCards();
    void addAgenda();
    void addContacts();
    void addTextMessage();

    // The condition is kept with the control and reads side_ each time it is asked, so changing a
    // panel means changing side_ and refreshing. It holds a pointer to this window, which
    // therefore must not be copied or moved.
    Control& shownOn(Side side, Control& control) {
        return control.showIf([this, side] { return side_ == side; });
    }
    void open(Side side, Control& first) {
        // Set before the refresh, because the conditions given in shownOn() read it there.
        side_ = side;
        w_.side(side == Side::cards ? cardsWidth : panelWidth);
        w_.refresh();  // only what shows takes the focus
        w_.focus(first);
    }
    void addListButtons(Side side, List& list, qv::Record& row, Hook<bool(Request)> form);
    void addBackButton(Side side);
    void refresh();
    void rereadCompany();
    bool rereadUser();
    void start(Program program);
    void maintainUsers();
    void changeUser();
    void askToExit();
    void sendTextMessage();

    // Has to stay ahead of account_ and accountPassword_: members are initialised in the order
    // they are declared, and those two read the user's record through it.
    Portal& portal_;
    ParameML par_ = company();
    Home w_{"Quorvis", "Main_Velmondo"};
    Side side_ = Side::cards;
    // What run() returns. It stays false when the user simply leaves, and is set before close()
    // when another window is to follow.
    bool again_ = false;
    // The window was given this string once; refresh() rewrites it in place, and so the status
    // line changes.
    std::string status_;
    // Filled in while the panels are built. The two fields of the message panel stay null when
    // messages cannot be sent.
    Control *program_ = nullptr, *calendar_ = nullptr, *contacts_ = nullptr, *prefixField_ = nullptr,
            *textField_ = nullptr;

    // The selected day rules the agenda: the calendar, the list's filter and the date of a new
    // note use it. month_ and year_ are only its parts for the two entry fields, and must be
    // declared after it because they start from it.
    qv::Date day_ = qv::Date::today();
    std::int32_t month_ = day_.month(), year_ = day_.year();
    VarAgenda varag_;
    VarDirectorio vardi_;
    std::string soughtName_;
    std::string account_ = portal_.sec.usuario_sms, accountPassword_ = portal_.sec.clave_sms;
    qv::Text<5> prefix_ = "414";
    qv::Text<20> number_;
    qv::Text<100> text_;
};

// The cards are made before the panels, while calendar_ and contacts_ are still null; their
// handlers read these only when pressed. canSendMessages() is asked here and again in addCards(),
// and the answers must agree, or the SMS card would open a panel whose prefixField_ is null.
PortalWindow::PortalWindow(Portal& portal, bool first) : portal_(portal) {
    addMainProgram();
    w_.side(cardsWidth);
    addCards();
    addAgenda();
    addContacts();
    if (canSendMessages()) addTextMessage();
    w_.status(status_);
    w_.on(key::Alt + 'U', [this] { changeUser(); });
    // Closes the panel and not the window: from anywhere the user gets back to the cards, with the
    // focus on the main program.
    w_.on(key::Esc, [this] { open(Side::cards, *program_); });
    // Each tick renews the clock and the date, but the company is read from the database only
    // after the user has come back to this window.
    w_.timer(1000, [this] {
        if (w_.cameBack()) rereadCompany();
        refresh();
    });
    if (first) w_.opened([] { RecordatoriosAgenda(); });
    // Fills the status line and the top bar at once, as the first tick comes only later.
    refresh();
}

void PortalWindow::refresh() {
    takeTodaysDate();
    status_ = "Cliente: " + par_.nombre + "     Versión: " + programVersion() + '\t' + statusClock();
    showTopBar(par_.nombre.str());
}

/** The main program may have given the company another name. Without the database the one that shows will do. */
void PortalWindow::rereadCompany() {
    try {
        // If company() throws, the assignment does not take place and par_ keeps its former
        // contents whole.
        par_ = company();
    } catch (const qv::DbError& error) { qv::logError("Portal", error); }
}

/** Reads the user's rights as they are now. False: he was deleted meanwhile, and another one is asked for. */
bool PortalWindow::rereadUser() {
    if (qv::reread(portal_.sec)) return true;
    message(" Ud. no está registrado como usuario.");
    // This closes the window as well, so whoever gets false from here has to return without doing
    // more.
    changeUser();
    return false;
}

// The sign-in is checked first and the rights are read after it, so launch() decides by the record
// as it stands now. If the sign-in has ended nothing is started; the watch in Main_Velmondo()
// takes care of the window.
void PortalWindow::start(Program program) {
    if (portalSignInHolds(portal_.mark) && rereadUser()) launch(program, portal_);
}

// Rights are read before the list opens, to refuse by their present state, and again after it
// closes, since the user may have changed or deleted his own record there. The window is then
// built anew because its cards were chosen by the old rights.
void PortalWindow::maintainUsers() {
    if (!rereadUser()) return;
    if (!portal_.sec.acceusu)
        return message("Ud. no tiene acceso al mantenimiento de usuarios.", Icon::warning, "Mensaje al Usuario");
    UsuariosPortal(outsideProgramHere() ? &portal_.password : nullptr);
    // When the user was deleted, changeUser() has already set again_ by the new sign-in. Going on
    // would overwrite a false with true and bring the portal back with nobody signed in.
    if (!rereadUser()) return;
    again_ = true;
    w_.close();
}

void PortalWindow::addMainProgram() {
    std::vector<Choice> parts;
    for (const Module& module : modules())
        if (module.here() && portal_.sec.*module.right) parts.push_back({module.text, module.icon});
    program_ = &w_.program("Velmondo\tEnter", "Sistema administrativo", parts, [this] { start(Program::main); });
    // On a small screen an open panel takes the main program's place; on a larger one both stand
    // side by side.
    program_->icon("store").showIf([this] { return side_ == Side::cards || !isScreenSmall(); });
    if (!portal_.sec.accvlmulk) program_->tone(Tone::muted);
}

// Accounting and payroll get no card at all without the right or the program, while Usuarios is
// there for everybody and refuses when pressed.
void PortalWindow::addCards() {
    const auto card = [this](const char* caption, const std::string& line, const char* icon, Hook<void()> pressed) {
        shownOn(Side::cards, w_.card(caption, line, std::move(pressed))).icon(icon).wide();
    };
    if (portal_.sec.acccontab && programHere(Program::accounting))
        card("Contabilidad", "cuentas, comprobantes, informes financieros", "book-open",
             [this] { start(Program::accounting); });
    if (portal_.sec.accnomulk && programHere(Program::payroll))
        card("Planilla / Nómina", "colaboradores, conceptos, pagos", "wallet", [this] { start(Program::payroll); });
    card("Usuarios", "accesos a los sistemas", "users", [this] { maintainUsers(); });
    // Handed over as a function, where the other cards take a finished text: a string made here
    // would keep showing the hour at which the window was built.
    const auto moment = [] {
        return "fecha: " + texts::day(qv::Date::today()) + "   hora: " + qv::show(qv::Time::now(), "t03");
    };
    shownOn(Side::cards, w_.cardTelling("Agenda", moment, [this] { open(Side::agenda, *calendar_); }))
        .icon("calendar")
        .wide();
    card("Contactos", "usuario: " + portal_.sec.coduser, "book-user", [this] { open(Side::contacts, *contacts_); });
    if (canSendMessages())
        card("SMS", "mensajes de texto", "message-square", [this] {
            // The prefix goes back to 414 at each opening, while a number or text typed earlier
            // stays.
            prefix_ = "414";
            open(Side::message, *prefixField_);
        });
    card("Salir", "cerrar el programa", "log-out", [this] { askToExit(); });
}

/** Adds the buttons that maintain a panel's list, and the one that leads back. */
void PortalWindow::addListButtons(Side side, List& list, qv::Record& row, Hook<bool(Request)> form) {
    // Three buttons use the one form and outlive this call, so they share its ownership. The list
    // and the row are held by reference and must live as long as the window.
    const auto shared = std::make_shared<Hook<bool(Request)>>(std::move(form));
    const auto button = [&](const char* caption, const char* icon, Request request) -> Control& {
        return shownOn(side, w_.button(caption, [&list, &row, request, shared] { edit(list, row, request, *shared); }))
            .icon(icon);
    };
    Control& add = button("&Agregar", "plus", Request::Insert);
    Control& change = button("&Modificar", "pencil", Request::Change).beside();
    maintain(list, add, change, button("&Eliminar", "trash-2", Request::Delete).beside());
    addBackButton(side);
}

void PortalWindow::addBackButton(Side side) {
    shownOn(side, w_.button("&Volver", [this] { open(Side::cards, *program_); })).icon("arrow-left").beside();
}

// Every control here changes day_, or changes month_ or year_ and then day_ from them. From 31
// January the right arrow asks for month 2 and gives 28 February; from December it asks for 13 and
// gives January of the same year.
void PortalWindow::addAgenda() {
    const auto part = [this](Control& control) -> Control& { return shownOn(Side::agenda, control); };
    const auto step = [&](const char* icon, const char* tip, Hook<void()> pressed) -> Control& {
        return part(w_.button("", std::move(pressed))).icon(icon).tip(tip);
    };
    w_.group("Agenda");
    step("chevron-left", "Mes anterior", [this] { day_ = inMonth(day_, month_ - 1); });
    part(w_.entry("Mes", month_, "n2")).beside().accepted([this] { day_ = inMonth(day_, month_); });
    step("chevron-right", "Mes siguiente", [this] { day_ = inMonth(day_, month_ + 1); }).beside();
    step("chevron-left", "Año anterior", [this] { day_ = inYear(day_, year_ - 1); }).beside();
    part(w_.entry("Año", year_, "n_4")).beside().accepted([this] { day_ = inYear(day_, year_); });
    step("chevron-right", "Año siguiente", [this] { day_ = inYear(day_, year_ + 1); }).beside();
    calendar_ = &part(w_.calendar(day_));
    // Brings both fields into line after any change of the day. Without it a click in the calendar
    // would leave the old month showing, and the next arrow would count from that.
    w_.computed([this] {
        month_ = day_.month();
        year_ = day_.year();
    });

    List& list = w_.list(varag_, VarAgenda::keyvarag01);
    list.column("Fecha", varag_.fechaagenda, "d06b");
    list.column("Mensaje", varag_.textoagenda, "s60");
    // Two filters hold together: the signed-in user's notes, and of these the ones of the selected
    // day.
    part(list.only(varag_.coduser, portal_.sec.coduser).only(varag_.fechaagenda, day_));
    list.rows(4).empty("Sin notas en este día");
    addListButtons(Side::agenda, list, varag_, [this](Request request) {
        if (request == Request::Insert) varag_.fechaagenda = day_;
        // A completed entry can still give false: with the 5th selected and the note dated the
        // 6th, done is true but the dates differ.
        const bool done = Update_VarAgenda(request, varag_);
        return done && varag_.fechaagenda == day_;  // else the note is not among those shown
    });
}

void PortalWindow::addContacts() {
    w_.group("Contactos");
    Control& sought = shownOn(Side::contacts, w_.entry("&Buscar:", soughtName_, "s40")).tip("Indique el Nombre").wide();
    List& list = w_.list(vardi_, VarDirectorio::keyvardi01);
    list.column("Nombre", vardi_.nombredir, "s60").width(24);
    list.column("Empresa", vardi_.empresadir, "s60").width(18);
    list.column("Telf 1", vardi_.telf_dir1, "s60").width(14);
    list.column("Telf 2", vardi_.telf_dir2, "s60").width(14);
    list.column("Correo", vardi_.correo_dir, "s60").width(24);
    // Only the user's own contacts are listed, and what is typed in the search field moves the
    // list to the name.
    list.only(vardi_.coduser, portal_.sec.coduser).locate(soughtName_).empty("Todavía no tiene contactos");
    contacts_ = &shownOn(Side::contacts, list);
    // From the search field both keys lead into the list, where the row found can be changed or
    // deleted at once.
    for (const int down : {key::Enter, key::Down}) sought.on(down, [this] { w_.focus(*contacts_); });
    addListButtons(Side::contacts, list, vardi_,
                   [this](Request request) { return Update_DirectorioTLF(request, vardi_); });
}

void PortalWindow::addTextMessage() {
    static constexpr int prefixes[] = {414, 424, 212, 234, 235, 237, 238, 239, 240, 241, 242, 243, 244, 245, 246,
                                       247, 248, 249, 251, 252, 253, 255, 256, 257, 258, 259, 261, 262, 263, 264,
                                       265, 266, 267, 268, 269, 271, 272, 273, 274, 275, 276, 277, 278, 279, 281,
                                       282, 283, 284, 285, 286, 287, 288, 289, 291, 292, 293, 294};
    const auto part = [this](Control& control) -> Control& { return shownOn(Side::message, control); };
    std::vector<Choice> choices;
    for (const int prefix : prefixes) choices.push_back({std::to_string(prefix), std::to_string(prefix)});
    w_.group("SMS");
    part(w_.entry("Usuario SMS:", account_, "s20"));
    part(w_.entry("Clave SMS:", accountPassword_, "s20")).password();
    w_.group("Enviar a...");
    prefixField_ = &part(w_.drop("Prefijo movil:", prefix_, choices));
    part(w_.entry("Número móvil:", number_));
    textField_ = &part(w_.entry("Texto SMS:", text_));
    // Clears the text alone; account, prefix and number stay for the next message.
    part(w_.button("Limpiar", [this] {
        text_.clear();
        w_.focus(*textField_);
    }));
    part(w_.button("Enviar", [this] { sendTextMessage(); })).icon("send").beside();
    addBackButton(Side::message);
}

void PortalWindow::sendTextMessage() {
    // Done before the checks, so the user is back at the text whichever way this ends.
    w_.focus(*textField_);
    if (text_.empty()) return message("No indicó ningún mensaje para enviar..", Icon::warning, "Mensaje al usuario");
    if (!ask("Está seguro de enviar mensaje de texto al número indicado ?", false, "Mensaje de confirmación")) return;
    const std::string payload = smsPayload({account_, accountPassword_}, text_.str(), prefix_.str(), number_.str());
    // The verdict decides between the two messages below, so a failed sending is told with its
    // reason and never as sent.
    const qv::Verdict verdict = sendSMSTxt(payload, "Enviando a : " + prefix_ + "-" + number_.str());
    const std::string to = prefix_ + " " + number_.str();
    if (verdict.ok())
        message("Mensaje enviado al " + to, Icon::done, "Mensaje al usuario");
    else
        message("El mensaje al " + to + " no se envió:|" + verdict.why() + ".", Icon::warning, "Mensaje al usuario");
}

// The window closes whether or not somebody signs in, since it was built for the former user. With
// a new user again_ is true and Main_Velmondo() builds the next window; otherwise the portal ends
// after the message.
void PortalWindow::changeUser() {
    portal_.mark.clear();
    again_ = signIn(portal_);
    if (!again_) message("No seleccionó un nuevo usuario, el programa finalizará.");
    w_.close();
}

void PortalWindow::askToExit() {
    // again_ is still false here, so closing also ends the loop in Main_Velmondo().
    if (ask("¿Seguro desea salir de la aplicación?", false, "Pregunta")) w_.close();
}

}  // namespace

void Main_Velmondo(Portal& portal) {
    for (bool first = true, again = true; again; first = false) {
        bool locked = false;
        {
            // While the window runs, this watches whether the sign-in still holds and notes in
            // locked that it was the cause of the closing. The block ends the watch before
            // signIn() below, which must not be closed by it.
            const CloseWindowsWhen userChanged([&] { return locked = !portalSignInHolds(portal.mark); });
            again = PortalWindow(portal, first).run();
        }
        // After a lock the result of run() does not count: the window was closed from outside, and
        // only a new sign-in decides whether another one follows.
        if (locked) again = signIn(portal);
    }
}

}  // namespace shop::portal
