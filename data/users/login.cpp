#include "data/users/login.h"

#include "data/company/company.h"
#include "data/company/countries.h"
#include "data/company/station.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace {

constexpr int mostAttempts = 5;
constexpr const char* unknownUser = " Ud. no está registrado como usuario";

/** Fills what an old company record lacks, and writes nothing else of it. */
void complete(ParameML& par) {
    if (par.maskdeccant.empty()) par.maskdeccant = "@n-12.2";
    if (par.rutalogoempre.empty())
        par.rutalogoempre =
            host::Ini(host::programFolder() / "Quorvis.ini").get("Sistemas", "Reportes") + "\\LogoEmpre.gif";
    if (!par.precioventad) par.precioventad = 3;
    qv::update(par);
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
    bool run() {
        const bool in = w_.run();
        showKeyboard(false);
        return in;
    }

  private:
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
      code_(w_.entry("Usuario", user_)),
      secret_(w_.entry("Clave", password_)),
      accept_(w_.button(how.portal ? "Iniciar sesión" : "&Aceptar", [this] { press(); })),
      field_(&code_) {
    w_.alone();
    code_.wide().size(280).tip("Indique el código o nombre de usuario asignado.");
    code_.selected([this] {
        field_ = &code_;
        mayAsk_ = mayChange_ = false;
    });
    code_.accepted([this] {
        if (findUser(user_.str(), sec_)) return;
        message(unknownUser + std::string("."));
        w_.focus(code_);
    });
    secret_.wide().password().tip("Indique la clave secreta asignada.");
    secret_.selected([this] { secretSelected(); });
    for (const int back : {key::Up, key::Esc}) secret_.on(back, [this] { w_.focus(code_); });
    accept_.main().wide().selected([this] { verify(); });

    // Before the password a forgotten one can be replaced, after it changed: both in one place, so that nothing moves.
    w_.button("", [this] { mayAsk_ ? forgotten() : change(); })
        .tone(Tone::muted)
        .size(150)
        .captionFrom([this]() -> std::string {
            if (mayAsk_) return how_.portal ? "&Olvidé la clave" : "¿ &Olvidó su clave ?";
            return !mayChange_ ? "" : how_.portal ? "Ca&mbiar clave" : "Ca&mbiar";
        })
        .enableIf([this] { return mayAsk_ || mayChange_; });
    if (how.portal) {
        if (how.database) w_.on(key::Ctrl + 'M', how.database);
        w_.text("versión " + dct->version + dct->versionbeta).tone(Tone::muted);
        return;
    }
    w_.button("Teclado",
              [this] {
                  showKeyboard(!keyboardShown());
                  w_.focus(*field_);
              })
        .tone(Tone::muted)
        .icon("keyboard");
    w_.button("&Cancelar", [this] { w_.close(); }).tone(Tone::muted).beside();
    w_.text(par.numfiscal).icon(countryOf(qv::clip(dct->paislicencia.str())).flag).tone(Tone::muted);
}

void Entrance::secretSelected() {
    field_ = &secret_;
    mayChange_ = false;
    mayAsk_ = findUser(user_.str(), sec_);
    if (mayAsk_) return;
    message(unknownUser);
    w_.focus(code_);
}

void Entrance::countFailure() {
    if (++attempts_ < mostAttempts) return;
    message(" Número de intentos excedido. Cancelando programa....");
    w_.close();
}

/** Runs when the focus comes to the button, and again when it is pressed later. */
void Entrance::verify() {
    const auto refuse = [this](Control& field, const char* text) {
        message(text);
        w_.focus(field);
    };
    mayAsk_ = mayChange_ = false;
    if (user_.empty()) return refuse(code_, "No ha indicado el usuario.");
    if (password_.empty()) return refuse(secret_, "No ha indicado la clave.");
    if (!findUser(user_.str(), sec_)) return refuse(code_, unknownUser);
    const std::string typed = sec_.coduser.str() + '\n' + password_.str() + '\n' + sec_.clavehash.str();
    if (typed != right_ && !passwordIs(sec_, password_.str())) {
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
    qv::update(sec_);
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
    try {
        if (hidePlainTexts(sec_)) qv::update(sec_);
        refreshOutsideRows(sec_, password_.str());
    } catch (const qv::DbError& error) {
        if (error.kind == qv::Fail::lost) throw;  // anything else can wait for the next sign-in
    }
    renewFirstPassword();
    CargarPermisosUsuario(sec_);
    if (how_.password) *how_.password = password_.str();
    w_.close(true);
}

}  // namespace

bool Login(SecUsuML& sec, const SignIn& how) {
    try {
        ParameML par = company();
        if (how.portal) {
            complete(par);
        } else {
            dct->fechaproceso = qv::Date::today();
            loadStation();
        }
        return Entrance(sec, how, par).run();
    } catch (const qv::DbError& error) {
        message("Error: leyendo archivo de Empresa 01. Error : " + std::string(error.what()));
        return false;
    }
}

bool CambiaClave(SecUsuML& sec, std::string* password) {
    qv::Text<8> first, second;
    std::string code = sec.coduser, name = sec.descrip;
    Window w("Cambio de Clave de Acceso");
    w.arrowsMove();
    w.text("&Usuario:", code);
    w.text("&Nombre:", name);
    auto& field = w.entry("Nueva Clave:", first).password().tip("Indique la nueva clave, de ocho (8) caracteres.");
    auto& again = w.entry("Confirmación Clave:", second)
                      .password()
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
