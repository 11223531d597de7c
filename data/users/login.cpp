#include "data/users/login.h"

#include <optional>

#include "data/company/company.h"
#include "data/company/countries.h"
#include "data/company/station.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "runtime/windows/extras.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace {

constexpr int mostAttempts = 5;
constexpr const char* unknownUser = " Ud. no está registrado como usuario";

/** What the two programs call the same things. */
struct Wording {
    const char *user, *password, *accept, *change, *forgotten;
};
constexpr Wording ofPortal{"Usuario", "Clave", "Iniciar sesión", "Ca&mbiar clave", "&Olvidé la clave"};
constexpr Wording ofMainProgram{"Usuario:", "Clave:", "&Aceptar", "Ca&mbiar", "¿ &Olvidó su clave ?"};

/** Fills what an old company record lacks, and writes nothing else of it. */
void complete(ParameML& par) {
    if (par.maskdeccant.empty()) par.maskdeccant = "@n-12.2";
    if (par.rutalogoempre.empty())
        par.rutalogoempre =
            host::Ini(host::programFolder() / "Quorvis.ini").get("Sistemas", "Reportes") + "\\LogoEmpre.gif";
    if (!par.precioventad) par.precioventad = 3;
    try {
        qv::update(par);
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::changed) throw;  // else another station has just done it
    }
}

/** The company whose users sign in. None: what hinders it was told. */
std::optional<ParameML> companyFor(const SignIn& how) {
    const char* step = "Error: leyendo archivo de Empresa 01. Error : ";
    try {
        ParameML par = company();
        step = "Error: Actualizando Empresa 1. Error: ";
        if (how.portal) complete(par);
        return par;
    } catch (const qv::DbError& error) {
        message(step + std::string(error.what()));
        return std::nullopt;
    }
}

/** The question that a user once chose, for a forgotten password. Counts wrong answers in `attempts`. */
bool Pregunta_win(const SecUsuML& sec, int& attempts) {
    qv::Text<60> answer;
    std::string name = sec.descrip, question = sec.accpre;
    Window w("Recordatorio clave de acceso");
    w.text("&Usuario:", name);
    w.text("Pregunta:", question);
    auto& field = w.entry("Respuesta:", answer);
    w.save("Aceptar", [&] {
        if (answerIs(sec, answer.str())) return true;
        message("Su respuesta no es correcta.");
        answer.clear();
        if (++attempts >= mostAttempts) w.close();
        w.focus(field);
        return false;
    });
    w.cancel("Cancelar");
    return w.run();
}

/** From the first letter of the user's code until he is in. */
class Entrance {
  public:
    Entrance(SecUsuML& sec, const SignIn& how, const ParameML& par);
    enum Result { givenUp, signedIn, otherData };
    Result run() {
        w_.run();
        showKeyboard(false);
        return result_;
    }

  private:
    void fields();
    void foot(const ParameML& par);
    void refuse(Control& field, const std::string& text);
    void secretSelected();
    void verify();
    void press();
    void enter();
    void change();
    void forgotten();
    void countFailure();
    void renewFirstPassword();

    SecUsuML& sec_;
    const SignIn& how_;
    const Wording& words_ = how_.portal ? ofPortal : ofMainProgram;
    Result result_ = givenUp;
    qv::Text<10> user_, password_;
    std::string right_;  // user and password just found right: not worked out twice
    int attempts_ = 0;
    bool mayAsk_ = false, mayChange_ = false;
    Window w_;
    Control &code_, &secret_, &accept_;
    Control* field_;  // into which the keyboard on the screen types
};

Entrance::Entrance(SecUsuML& sec, const SignIn& how, const ParameML& par)
    : sec_(sec),
      how_(how),
      w_(par.nombre, "Login"),
      code_(w_.entry(words_.user, user_)),
      secret_(w_.entry(words_.password, password_)),
      accept_(w_.button(words_.accept, [this] { press(); })),
      field_(&code_) {
    w_.alone();
    fields();
    foot(par);
    if (how.database)
        w_.on(key::Ctrl + 'M', [this] {
            if (how_.database()) result_ = otherData, w_.close();
        });
}

void Entrance::fields() {
    code_.wide().size(280).tip("Indique el código o nombre de usuario asignado.");
    code_.selected([this] {
        field_ = &code_;
        mayAsk_ = mayChange_ = false;
    });
    code_.accepted([this] {
        if (!user_.empty() && !findUser(user_.str(), sec_)) beep(), refuse(code_, unknownUser + std::string("."));
    });
    secret_.wide().password().tip("Indique la clave secreta asignada.");
    secret_.selected([this] { secretSelected(); });
    for (const int back : {key::Up, key::Esc}) secret_.on(back, [this] { w_.focus(code_); });
    accept_.main().wide().selected([this] { verify(); });

    // Before the password a forgotten one can be replaced, after it changed: both in one place, so that nothing moves.
    Control& other = w_.button("", [this] { mayAsk_ ? forgotten() : change(); }).tone(Tone::muted).wide();
    other.enableIf([this] { return mayAsk_ || mayChange_; }).captionFrom([this, &other]() -> std::string {
        other.tip(mayChange_ ? "Cambiar la clave de acceso al sistema" : "");
        return mayAsk_ ? words_.forgotten : mayChange_ ? words_.change : "";
    });
}

void Entrance::foot(const ParameML& par) {
    if (!how_.hint.empty()) w_.text(how_.hint).tone(Tone::accent);
    if (how_.portal) return void(w_.text("versión " + dct->version + dct->versionbeta).tone(Tone::muted));
    const Country& country = countryOf(qv::clip(dct->paislicencia.str()));
    w_.text(par.numfiscal.empty() && *country.flag ? country.name : par.numfiscal.str())
        .icon(country.flag)
        .showIf([] { return !keyboardShown(); })  // which needs the room
        .tone(Tone::muted);
    const auto fold = [this] {
        showKeyboard(!keyboardShown());
        w_.focus(*field_);
    };
    w_.command("Teclado", fold).tone(Tone::muted).icon("keyboard");
    w_.cancel("&Cancelar").tone(Tone::muted).selected([this] { mayChange_ = false; });
}

void Entrance::refuse(Control& field, const std::string& text) {
    message(text);
    w_.focus(field);
}

void Entrance::secretSelected() {
    field_ = &secret_;
    mayChange_ = false;
    mayAsk_ = findUser(user_.str(), sec_);
    if (!mayAsk_) beep(), refuse(code_, unknownUser);
}

void Entrance::countFailure() {
    if (++attempts_ < mostAttempts) return;
    message(" Número de intentos excedido. Cancelando programa....");
    w_.close();
}

/** Runs when the focus comes to the button, and again when it is pressed later. */
void Entrance::verify() {
    mayAsk_ = mayChange_ = false;
    if (user_.empty()) return refuse(code_, "No ha indicado el usuario.");
    if (password_.empty()) return refuse(secret_, "No ha indicado la clave.");
    if (!findUser(user_.str(), sec_)) return beep(), refuse(code_, unknownUser);
    const std::string typed = sec_.coduser.str() + '\n' + password_.str() + '\n' + sec_.clavehash.str();
    if (typed != right_ && !passwordIs(sec_, password_.str())) {
        beep();
        refuse(secret_, "Clave desconocida");
        return countFailure();
    }
    right_ = typed;
    mayChange_ = true;
}

void Entrance::press() {
    const Expiry expiry = expiryOf(sec_);
    if (expiry == Expiry::valid) return enter();
    const bool postpones = expiry == Expiry::expired;
    const std::string question = std::string("Su clave de acceso al sistema ha expirado.|") +
                                 (postpones ? "" : "No se permitirá el acceso al sistema.|") +
                                 "Desea Ud. cambiarla ahora.";
    if (ask(question, true, "Mensaje de Confirmación")) return change();
    if (!postpones) return w_.focus(accept_);
    ++sec_.contadorvence;
    try {
        qv::update(sec_);
    } catch (const qv::DbError&) { qv::reread(sec_); }  // he gets in all the same, while the database is there
    enter();
}

void Entrance::change() {
    std::string typed;
    if (!CambiaClave(sec_, &typed)) return w_.focus(accept_);
    password_ = typed;
    enter();
}

void Entrance::forgotten() {
    if (!hasQuestion(sec_)) {
        message("El usuario indicado no posee pregunta secreta.");
    } else if (Pregunta_win(sec_, attempts_)) {
        return change();
    } else if (attempts_ >= mostAttempts) {
        --attempts_;
        return countFailure();
    }
    password_.clear();
    w_.focus(secret_);
}

/** The password that everybody knows is asked to go, by its user and by those who keep the users. */
void Entrance::renewFirstPassword() {
    SecUsuML sec;
    if (!findUser(firstUser().code, sec) || !hasFirstPassword(sec) || (sec.rid != sec_.rid && !sec_.acceusu)) return;
    message(
        "La clave del usuario " + sec.coduser.str() + " es todavía la inicial, que todos conocen.|Indique una nueva.",
        Icon::info);
    std::string typed;
    if (!CambiaClave(sec, &typed) || sec.rid != sec_.rid) return;
    sec_ = sec;
    password_ = typed;
}

void Entrance::enter() {
    noteSignIn(sec_, password_.str());
    if (!how_.portal && !sec_.accvlmulk) {
        message("Ud. no tiene acceso al sistema velmondo.", Icon::warning, "Mensaje al usuario");
        password_.clear();
        return w_.focus(code_);
    }
    renewFirstPassword();
    CargarPermisosUsuario(sec_);
    if (how_.password) *how_.password = password_.str();
    beep();
    result_ = signedIn;
    w_.close(true);
}

}  // namespace

bool Login(SecUsuML& sec, const SignIn& how) {
    forgetUser();
    topBar("Quorvis", {});
    if (!how.portal) {
        dct->fechaproceso = qv::Date::today();
        loadStation();
    }
    Entrance::Result result = Entrance::otherData;
    while (result == Entrance::otherData) {
        const std::optional<ParameML> par = companyFor(how);
        result = par ? Entrance(sec, how, *par).run() : Entrance::givenUp;
    }
    return result == Entrance::signedIn;
}

bool CambiaClave(SecUsuML& sec, std::string* password) {
    qv::Text<8> first, second;
    std::string code = sec.coduser, name = sec.descrip;
    Window w("Cambio de Clave de Acceso");
    w.arrowsMove();
    w.text("&Usuario:", code);
    w.text("&Nombre:", name);
    auto& field =
        w.entry("Nueva Clave:", first).password().size(240).tip("Indique la nueva clave, de ocho (8) caracteres.");
    auto& again = w.entry("Confirmación Clave:", second)
                      .password()
                      .size(240)
                      .tip("Indique de nuevo la nueva clave, |de ocho (8) caracteres.");
    const auto refuse = [&](const std::string& text) {
        message(text);
        w.focus(field);
    };
    field.accepted([&] {
        if (const std::string problem = passwordProblem(first.str()); !problem.empty()) refuse(problem);
    });
    again.selected([&] {
        if (first.empty()) refuse("No ha indicado la nueva clave.");
    });
    again.accepted([&] {
        if (first == second) return;
        first.clear();
        second.clear();
        refuse("Diferencia entre las claves.|Intentelo de nuevo.");
    });
    w.save("Aceptar", [&] {
        SecUsuML changed = sec;
        setPassword(changed, first.str());
        if (const std::string reason = storeUser(Request::Change, changed, first.str()); !reason.empty())
            return message(reason), false;
        sec = changed;
        return true;
    });
    w.cancel("Cancelar");
    if (!w.run()) return false;
    if (password) *password = first.str();
    return true;
}

bool Autorizacion(bool SecUsuML::*right, const std::string& refusal, std::string* by) {
    int attempts = 3;
    qv::Text<10> user, password;
    SecUsuML sec;
    Window w("Autorización");
    w.text("Escriba su nombre de usuario y luego su clave secreta.");
    auto& code = w.entry("&Usuario:", user).touched().tip("Usuario");
    auto& secret = w.entry("&Clave:", password).touched().password().tip("Clave Secreta del usuario");
    const auto entitled = [&] {
        if (w.back()) return false;
        const bool known = findUser(user.str(), sec);
        if (known && sec.*right) return true;
        message(known ? refusal : unknownUser, Icon::warning, known ? "Mensaje de Advertencia..." : "ADVERTENCIA...");
        w.focus(code);
        return false;
    };
    code.accepted([&] { entitled(); });
    secret.accepted([&] {
        if (password.empty() || !entitled()) return;
        if (passwordIs(sec, password.str())) return w.close(true);
        message(" Clave errónea...", Icon::warning, "ADVERTENCIA...");
        w.focus(secret);
        if (--attempts) return;
        message(" Número de intentos excedido. Cancelando programa....", Icon::warning, "ADVERTENCIA...");
        w.close();
    });
    if (!w.run()) return false;
    if (by) *by = sec.coduser;
    return true;
}
