#include "data/company/company.h"
#include "data/company/texts.h"
#include "data/notify/messages.h"
#include "data/users/users.h"
#include "portal/agenda.h"
#include "portal/launch.h"
#include "portal/modules.h"
#include "portal/portal.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace {

enum class Side { cards, agenda, contacts, message };  // what stands beside the main program's card

constexpr int cardsWidth = 400, panelWidth = 620;

/** The window for one signed-in user. */
class PortalWindow {
  public:
    explicit PortalWindow(Portal& portal);
    bool run() { return w_.run(), again_; }  // true: another user signed in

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
        w_.focus(first);
    }
    void refresh();
    void goToDay(qv::Date day);
    void changeUser();
    void exit();
    void send();

    Portal& portal_;
    const ParameML par_ = company();
    Home w_{"Quorvis", "Main_Velmondo"};
    Side side_ = Side::cards;
    bool again_ = false;
    std::string status_;
    Control *program_ = nullptr, *notes_ = nullptr, *sought_ = nullptr, *prefixField_ = nullptr, *textField_ = nullptr;

    qv::Date day_ = qv::Date::today();
    std::int32_t month_ = day_.month(), year_ = day_.year();
    VarAgenda varag_;
    VarDirectorio vardi_;
    std::string name_;
    qv::Text<5> prefix_ = "414";
    qv::Text<20> number_;
    qv::Text<100> text_;
};

PortalWindow::PortalWindow(Portal& portal) : portal_(portal) {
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
    w_.opened([] { RecordatoriosAgenda(); });
    refresh();
    std::vector<Fact> facts;
    if (!dct->estacion.empty()) facts.push_back("Estación " + dct->estacion);
    facts.push_back("Usuario " + portal_.sec.coduser);
    facts.push_back(qv::show(qv::Date::today(), "d06"));
    topBar(par_.nombre, std::move(facts));
}

void PortalWindow::refresh() {
    status_ = "Cliente: " + par_.nombre + "     Versión: " + dct->version + dct->versionbeta + "     " +
              texts::weekday(qv::Date::today().weekday()) + ", " + texts::day(qv::Date::today()) + "     " +
              qv::show(qv::Time::now(), "t03");
}

void PortalWindow::programs() {
    std::vector<Choice> parts;
    for (const Module& module : modules())
        if (module.here() && portal_.sec.*module.right) parts.push_back({module.text, module.icon});
    program_ =
        &w_.program("Velmondo\tEnter", "Sistema administrativo", parts, [this] { launch(Program::main, portal_); });
    program_->icon("store");
    if (!portal_.sec.accvlmulk) program_->tone(Tone::muted);
}

void PortalWindow::cards() {
    const auto card = [this](const char* caption, const std::string& line, const char* icon, Hook<void()> pressed) {
        on(Side::cards, w_.card(caption, line, std::move(pressed))).icon(icon).wide();
    };
    if (portal_.sec.acccontab && programHere(Program::accounting))
        card("Contabilidad", "cuentas, comprobantes, informes financieros", "book-open",
             [this] { launch(Program::accounting, portal_); });
    if (portal_.sec.accnomulk && programHere(Program::payroll))
        card("Planilla / Nómina", "colaboradores, conceptos, pagos", "wallet",
             [this] { launch(Program::payroll, portal_); });
    card("Usuarios", "accesos a los sistemas", "users", [this] {
        if (!portal_.sec.acceusu)
            return ui::message("Ud. no tiene acceso al mantenimiento de usuarios.", Icon::warning,
                               "Mensaje al Usuario");
        UsuariosPortal(outsideProgramHere() ? &portal_.password : nullptr);
        qv::reread(portal_.sec);
        again_ = true;
        w_.close();
    });
    card("Agenda", texts::day(qv::Date::today()) + "  " + qv::show(qv::Time::now(), "t03"), "calendar",
         [this] { open(Side::agenda, *notes_); });
    card("Contactos", "usuario: " + portal_.sec.coduser.str(), "book-user", [this] { open(Side::contacts, *sought_); });
    if (canSendMessages())
        card("SMS", "mensajes de texto", "message-square", [this] {
            prefix_ = "414";
            open(Side::message, *prefixField_);
        });
    card("Salir", "cerrar el programa", "log-out", [this] { exit(); });
}

void PortalWindow::goToDay(qv::Date day) {
    day_ = day;
    month_ = day.month();
    year_ = day.year();
}

void PortalWindow::agenda() {
    const auto part = [this](Control& control) -> Control& { return on(Side::agenda, control); };
    const auto step = [&](const char* icon, const char* tip, Hook<void()> pressed) {
        part(w_.button("", std::move(pressed))).icon(icon).tip(tip).beside();
    };
    w_.group("Agenda");
    part(w_.entry("Mes", month_, "n2")).accepted([this] { goToDay(inMonth(day_, month_)); });
    step("chevron-left", "Mes anterior", [this] { goToDay(inMonth(day_, day_.month() - 1)); });
    step("chevron-right", "Mes siguiente", [this] { goToDay(inMonth(day_, day_.month() + 1)); });
    part(w_.entry("Año", year_, "n_4").beside()).accepted([this] { goToDay(inYear(day_, year_)); });
    step("chevron-left", "Año anterior", [this] { goToDay(inYear(day_, day_.year() - 1)); });
    step("chevron-right", "Año siguiente", [this] { goToDay(inYear(day_, day_.year() + 1)); });
    part(w_.calendar(day_)).accepted([this] { goToDay(day_); });

    List& list = w_.list(varag_, VarAgenda::keyvarag01);
    list.column("Fecha", varag_.fechaagenda, "d06b");
    list.column("Mensaje", varag_.textoagenda, "s60");
    list.only(varag_.coduser, portal_.sec.coduser)
        .only(varag_.fechaagenda, day_)
        .rows(4)
        .empty("Sin notas en este día");
    notes_ = &part(list);
    const auto edit = [this, &list](Request request) {
        if (request == Request::Insert) varag_.clear(), varag_.fechaagenda = day_;
        if (request != Request::Insert && !list.any()) return;
        if (Update_VarAgenda(request, varag_)) list.reload();
    };
    part(w_.button("&Agregar", [edit] { edit(Request::Insert); })).icon("plus");
    part(w_.button("&Modificar", [edit] { edit(Request::Change); })).icon("pencil").beside();
    part(w_.button("&Eliminar", [edit] { edit(Request::Delete); })).icon("trash-2").beside();
    part(w_.button("&Volver", [this] { open(Side::cards, *program_); })).icon("arrow-left").beside();
    list.accepted([edit] { edit(Request::Change); });
}

void PortalWindow::contacts() {
    const auto part = [this](Control& control) -> Control& { return on(Side::contacts, control); };
    w_.group("Contactos");
    sought_ = &part(w_.entry("&Buscar:", name_, "s40")).tip("Indique el Nombre").wide();
    List& list = w_.list(vardi_, VarDirectorio::keyvardi01);
    list.column("Nombre", vardi_.nombredir, "s60").width(24);
    list.column("Empresa", vardi_.empresadir, "s60").width(18);
    list.column("Telf 1", vardi_.telf_dir1, "s60").width(14);
    list.column("Telf 2", vardi_.telf_dir2, "s60").width(14);
    list.column("Correo", vardi_.correo_dir, "s60").width(24);
    list.only(vardi_.coduser, portal_.sec.coduser).locate(name_);
    part(list);
    const auto edit = [this, &list](Request request) {
        if (request == Request::Insert) vardi_.clear();
        if (request != Request::Insert && !list.any()) return;
        if (Update_DirectorioTLF(request, vardi_)) request == Request::Delete ? list.reload() : list.show();
    };
    part(w_.button("&Agregar", [edit] { edit(Request::Insert); })).icon("plus");
    part(w_.button("&Modificar", [edit] { edit(Request::Change); })).icon("pencil").beside();
    part(w_.button("&Eliminar", [edit] { edit(Request::Delete); })).icon("trash-2").beside();
    part(w_.button("&Volver", [this] { open(Side::cards, *program_); })).icon("arrow-left").beside();
    list.accepted([edit] { edit(Request::Change); });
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
    part(w_.entry("Usuario SMS:", portal_.sec.usuario_sms, "s20"));
    part(w_.entry("Clave SMS:", portal_.sec.clave_sms, "s20")).password();
    w_.group("Enviar a...");
    prefixField_ = &part(w_.drop("Prefijo movil:", prefix_, choices));
    part(w_.entry("Numero movil:", number_));
    textField_ = &part(w_.entry("Texto SMS:", text_));
    part(w_.button("Limpiar", [this] { text_.clear(), w_.focus(*textField_); }));
    part(w_.button("Enviar", [this] { send(); })).icon("send").beside();
    part(w_.button("&Volver", [this] { open(Side::cards, *program_); })).icon("arrow-left").beside();
}

void PortalWindow::send() {
    w_.focus(*textField_);
    if (text_.empty())
        return ui::message("No indicó ningún mensaje para enviar..", Icon::warning, "Mensaje al usuarios");
    if (!ask("Esta seguro de enviar mensaje de texto al numero indicado ?", false, "Mensaje de confirmación")) return;
    const SmsAccount account{portal_.sec.usuario_sms.str(), portal_.sec.clave_sms.str()};
    const std::string problem = sendSMSTxt(smsPayload(account, text_.str(), prefix_.str(), number_.str()));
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
    while (PortalWindow(portal).run()) {}
}
