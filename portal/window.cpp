#include <memory>

#include "data/company/company.h"
#include "data/company/texts.h"
#include "data/notify/messages.h"
#include "data/programs/start.h"
#include "data/users/users.h"
#include "portal/agenda.h"
#include "portal/launch.h"
#include "portal/modules.h"
#include "portal/portal.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace {

enum class Side { cards, agenda, contacts, message };  // what stands beside the main program's card

constexpr int cardsWidth = 400, panelWidth = 660;

/** The window for one signed-in user. */
class PortalWindow {
  public:
    PortalWindow(Portal& portal, bool first);
    bool run() { return w_.run(), again_; }  // true: to be shown anew, for another user or other rights

  private:
    void programs();
    void cards();
    void agenda();
    void contacts();
    void message();

    Control& on(Side side, Control& control) {
        return control.showIf([this, side] { return side_ == side; });
    }
    void open(Side side, Control& first) {
        side_ = side;
        w_.side(side == Side::cards ? cardsWidth : panelWidth);
        w_.refresh();  // only what shows takes the focus
        w_.focus(first);
    }
    void buttons(Side side, List& list, qv::Record& row, Hook<bool(Request)> form);
    void back(Side side);
    void refresh();
    bool present();
    void start(Program program);
    void users();
    void changeUser();
    void exit();
    void send();

    Portal& portal_;
    const ParameML par_ = company();
    Home w_{"Quorvis", "Main_Velmondo"};
    Side side_ = Side::cards;
    bool again_ = false;
    std::string status_;
    Control *program_ = nullptr, *calendar_ = nullptr, *contacts_ = nullptr, *prefixField_ = nullptr,
            *textField_ = nullptr;

    qv::Date day_ = qv::Date::today();
    std::int32_t month_ = day_.month(), year_ = day_.year();
    VarAgenda varag_;
    VarDirectorio vardi_;
    std::string name_;
    std::string account_ = portal_.sec.usuario_sms, accountPassword_ = portal_.sec.clave_sms;
    qv::Text<5> prefix_ = "414";
    qv::Text<20> number_;
    qv::Text<100> text_;
};

PortalWindow::PortalWindow(Portal& portal, bool first) : portal_(portal) {
    programs();
    w_.side(cardsWidth);
    cards();
    agenda();
    contacts();
    if (canSendMessages()) message();
    w_.status(status_);
    w_.on(key::Alt + 'U', [this] { changeUser(); });
    w_.on(key::Esc, [this] { open(Side::cards, *program_); });
    w_.timer(1000, [this] { refresh(); });
    if (first) w_.opened([] { RecordatoriosAgenda(); });
    refresh();
}

void PortalWindow::refresh() {
    dct->fechaproceso = qv::Date::today();
    status_ = "Cliente: " + par_.nombre + "     Versión: " + dct->version + dct->versionbeta + '\t' + statusClock();
    showTopBar(par_.nombre.str());
}

/** Reads the user's rights as they are now. False: he was deleted meanwhile, and another one is asked for. */
bool PortalWindow::present() {
    if (qv::reread(portal_.sec)) return true;
    ui::message(" Ud. no está registrado como usuario.");
    changeUser();
    return false;
}

void PortalWindow::start(Program program) {
    if (present()) launch(program, portal_);
}

void PortalWindow::users() {
    if (!present()) return;
    if (!portal_.sec.acceusu)
        return ui::message("Ud. no tiene acceso al mantenimiento de usuarios.", Icon::warning, "Mensaje al Usuario");
    UsuariosPortal(outsideProgramHere() ? &portal_.password : nullptr);
    if (!present()) return;
    again_ = true;
    w_.close();
}

void PortalWindow::programs() {
    std::vector<Choice> parts;
    for (const Module& module : modules())
        if (module.here() && portal_.sec.*module.right) parts.push_back({module.text, module.icon});
    program_ = &w_.program("Velmondo\tEnter", "Sistema administrativo", parts, [this] { start(Program::main); });
    program_->icon("store");
    if (!portal_.sec.accvlmulk) program_->tone(Tone::muted);
}

void PortalWindow::cards() {
    const auto card = [this](const char* caption, const std::string& line, const char* icon, Hook<void()> pressed) {
        on(Side::cards, w_.card(caption, line, std::move(pressed))).icon(icon).wide();
    };
    if (portal_.sec.acccontab && programHere(Program::accounting))
        card("Contabilidad", "cuentas, comprobantes, informes financieros", "book-open",
             [this] { start(Program::accounting); });
    if (portal_.sec.accnomulk && programHere(Program::payroll))
        card("Planilla / Nómina", "colaboradores, conceptos, pagos", "wallet", [this] { start(Program::payroll); });
    card("Usuarios", "accesos a los sistemas", "users", [this] { users(); });
    card("Agenda", "fecha: " + texts::day(day_) + "   hora: " + qv::show(qv::Time::now(), "t03"), "calendar",
         [this] { open(Side::agenda, *calendar_); });
    card("Contactos", "usuario: " + portal_.sec.coduser, "book-user", [this] { open(Side::contacts, *contacts_); });
    if (canSendMessages())
        card("SMS", "mensajes de texto", "message-square", [this] {
            prefix_ = "414";
            open(Side::message, *prefixField_);
        });
    card("Salir", "cerrar el programa", "log-out", [this] { exit(); });
}

/** What maintains the rows of a panel's list, and the way back. */
void PortalWindow::buttons(Side side, List& list, qv::Record& row, Hook<bool(Request)> form) {
    const auto shared = std::make_shared<Hook<bool(Request)>>(std::move(form));
    const auto button = [&](const char* caption, const char* icon, Request request) -> Control& {
        return on(side, w_.button(caption, [&list, &row, request, shared] { edit(list, row, request, *shared); }))
            .icon(icon);
    };
    Control& add = button("&Agregar", "plus", Request::Insert);
    Control& change = button("&Modificar", "pencil", Request::Change).beside();
    maintain(list, add, change, button("&Eliminar", "trash-2", Request::Delete).beside());
    back(side);
}

void PortalWindow::back(Side side) {
    on(side, w_.button("&Volver", [this] { open(Side::cards, *program_); })).icon("arrow-left").beside();
}

void PortalWindow::agenda() {
    const auto part = [this](Control& control) -> Control& { return on(Side::agenda, control); };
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
    w_.computed([this] { month_ = day_.month(), year_ = day_.year(); });

    List& list = w_.list(varag_, VarAgenda::keyvarag01);
    list.column("Fecha", varag_.fechaagenda, "d06b");
    list.column("Mensaje", varag_.textoagenda, "s60");
    part(list.only(varag_.coduser, portal_.sec.coduser).only(varag_.fechaagenda, day_));
    list.rows(4).empty("Sin notas en este día");
    buttons(Side::agenda, list, varag_, [this](Request request) {
        if (request == Request::Insert) varag_.fechaagenda = day_;
        const bool done = Update_VarAgenda(request, varag_);
        return done && varag_.fechaagenda == day_;  // else the note is not among those shown
    });
}

void PortalWindow::contacts() {
    w_.group("Contactos");
    Control& sought = on(Side::contacts, w_.entry("&Buscar:", name_, "s40")).tip("Indique el Nombre").wide();
    List& list = w_.list(vardi_, VarDirectorio::keyvardi01);
    list.column("Nombre", vardi_.nombredir, "s60").width(24);
    list.column("Empresa", vardi_.empresadir, "s60").width(18);
    list.column("Telf 1", vardi_.telf_dir1, "s60").width(14);
    list.column("Telf 2", vardi_.telf_dir2, "s60").width(14);
    list.column("Correo", vardi_.correo_dir, "s60").width(24);
    list.only(vardi_.coduser, portal_.sec.coduser).locate(name_).empty("Todavía no tiene contactos");
    contacts_ = &on(Side::contacts, list);
    for (const int down : {key::Enter, key::Down}) sought.on(down, [this] { w_.focus(*contacts_); });
    buttons(Side::contacts, list, vardi_, [this](Request request) { return Update_DirectorioTLF(request, vardi_); });
}

void PortalWindow::message() {
    static constexpr int prefixes[] = {414, 424, 212, 234, 235, 237, 238, 239, 240, 241, 242, 243, 244, 245, 246,
                                       247, 248, 249, 251, 252, 253, 255, 256, 257, 258, 259, 261, 262, 263, 264,
                                       265, 266, 267, 268, 269, 271, 272, 273, 274, 275, 276, 277, 278, 279, 281,
                                       282, 283, 284, 285, 286, 287, 288, 289, 291, 292, 293, 294};
    const auto part = [this](Control& control) -> Control& { return on(Side::message, control); };
    std::vector<Choice> choices;
    for (const int prefix : prefixes) choices.push_back({std::to_string(prefix), std::to_string(prefix)});
    w_.group("SMS");
    part(w_.entry("Usuario SMS:", account_, "s20"));
    part(w_.entry("Clave SMS:", accountPassword_, "s20")).password();
    w_.group("Enviar a...");
    prefixField_ = &part(w_.drop("Prefijo movil:", prefix_, choices));
    part(w_.entry("Numero movil:", number_));
    textField_ = &part(w_.entry("Texto SMS:", text_));
    part(w_.button("Limpiar", [this] { text_.clear(), w_.focus(*textField_); }));
    part(w_.button("Enviar", [this] { send(); })).icon("send").beside();
    back(Side::message);
}

void PortalWindow::send() {
    w_.focus(*textField_);
    if (text_.empty())
        return ui::message("No indicó ningún mensaje para enviar..", Icon::warning, "Mensaje al usuarios");
    if (!ask("Esta seguro de enviar mensaje de texto al numero indicado ?", false, "Mensaje de confirmación")) return;
    const std::string payload = smsPayload({account_, accountPassword_}, text_.str(), prefix_.str(), number_.str());
    const std::string problem = sendSMSTxt(payload, "Enviando a : " + prefix_ + "-" + number_.str());
    const std::string to = prefix_ + " " + number_.str();
    if (problem.empty())
        ui::message("Mensaje enviado al " + to, Icon::done, "Mensaje al usuario");
    else
        ui::message("El mensaje al " + to + " no se envió:|" + problem + ".", Icon::warning, "Mensaje al usuario");
}

void PortalWindow::changeUser() {
    again_ = signIn(portal_);
    if (!again_) ui::message("No seleccionó un nuevo usuario, el programa finalizará.");
    w_.close();
}

void PortalWindow::exit() {
    if (ask("¿Seguro desea salir de la aplicación?", false, "Pregunta")) w_.close();
}

}  // namespace

void Main_Velmondo(Portal& portal) {
    for (bool first = true; PortalWindow(portal, first).run();) first = false;
}
