/*
 * Signs users in and asks for passwords wherever a program needs one. Login reads the company and
 * runs an Entrance, which goes from code to password to proven and, through letIn, loads the
 * rights and closes as signed in. If the database is exchanged meanwhile, Login starts again with
 * the new company. The other windows confirm the present user, change a password, or obtain one
 * action's consent from somebody else. Each of them looks the user up again before it judges a
 * password, and limits the wrong ones.
 */
#include "data/users/login.h"

#include <optional>

#include "data/company/company_editing.h"
#include "data/company/countries.h"
#include "data/company/processing_date.h"
#include "data/company/station.h"
#include "data/company/station_file.h"
#include "data/company/version.h"
#include "data/users/passwords.h"
#include "data/users/postponement.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "data/users/user_presence.h"
#include "runtime/store/records.h"
#include "runtime/windows/home.h"
#include "runtime/windows/user_change.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

// Holds for the sign-in, where wrong passwords and wrong answers count together, and for
// UserGivesWay. Autorizacion has its own limit of three.
constexpr int mostAttempts = 5;
constexpr const char* unknownUser = " Ud. no está registrado como usuario";

/** The captions of the sign-in, which differ between the two programs. */
struct Wording {
    const char *user, *password, *accept, *change, *forgotten;
};
constexpr Wording ofPortal{"Usuario", "Clave", "Iniciar sesión", "Ca&mbiar clave", "&Olvidé la clave"};
constexpr Wording ofMainProgram{"Usuario:", "Clave:", "&Aceptar", "Ca&mbiar", "¿ &Olvidó su clave ?"};

/** Fills what an old company record lacks, and writes nothing else of it. */
void fillEmptyFields(ParameML& par) {
    if (par.maskdeccant.empty()) par.maskdeccant = "@n-12.2";
    proposeLogo(par);
    if (!par.precioventad) par.precioventad = 3;
    try {
        qv::update(par);
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::changed) throw;  // else another station has just done it
    }
}

/** Reads the company whose users sign in. When that fails, the user is told and nothing is answered. */
std::optional<ParameML> companyFor(const SignIn& how) {
    // Names the operation under way, so that the one handler below can say whether reading or
    // updating failed. It must be changed before the update begins.
    const char* step = "Error: leyendo archivo de Empresa 01. Error : ";
    try {
        ParameML par = company();
        step = "Error: Actualizando Empresa 1. Error: ";
        if (how.portal) fillEmptyFields(par);
        return par;
    } catch (const qv::DbError& error) {
        showError(error, step + std::string(error.what()), Icon::warning);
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
    auto& field = w.entry("Respuesta:", answer).password();
    w.save("Aceptar", [&] {
        if (answerIs(sec, answer.str())) return true;
        message("Su respuesta no es correcta.");
        answer.clear();
        // Only this window is closed here. The counter belongs to the caller, and askQuestion
        // looks at it afterwards to end the sign-in too. Three wrong passwords and two wrong
        // answers make five.
        if (++attempts >= mostAttempts) w.close();
        w.focus(field);
        return false;
    });
    w.cancel("Cancelar");
    return w.run();
}

/** The sign-in window, from the first letter of the user's code until he is in. */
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
    /** How far the user has come, which says what the second button offers. */
    enum class Stage { code, password, proven };

    void addFields();
    void addSecondButton();
    void addFoot(const ParameML& par);
    void refuseUnknownUser(const char* ending = "");
    void passwordSelected();
    void verify();
    void accept();
    void postponeChange();
    void changePassword();
    void askQuestion();
    void endAfterTooManyAttempts();
    void letIn();
    void renewFirstPassword();

    SecUsuML& sec_;
    // Only referred to, not copied: the SignIn must outlive the Entrance, as it does inside Login.
    const SignIn& how_;
    const Wording& words_ = how_.portal ? ofPortal : ofMainProgram;
    // Stays givenUp unless letIn or Ctrl+M sets it, so any other way of closing the window counts
    // as giving up.
    Result result_ = givenUp;
    // Members are initialised in the order of declaration. These two, the wording and w_ must stay
    // above the controls, whose creation uses them.
    qv::Text<10> user_, password_;
    std::string proven_;  // user and password just found right: not worked out twice
    int attempts_ = 0;
    Stage stage_ = Stage::code;
    Window w_;
    Control &codeField_, &passwordField_, &acceptButton_;
    Control* typedInto_;  // by the keyboard on the screen
};

Entrance::Entrance(SecUsuML& sec, const SignIn& how, const ParameML& par)
    : sec_(sec),
      how_(how),
      w_(par.nombre, "Login"),
      codeField_(w_.entry(words_.user, user_)),
      passwordField_(w_.entry(words_.password, password_)),
      acceptButton_(w_.button(words_.accept, [this] { accept(); })),
      typedInto_(&codeField_) {
    w_.alone();
    addFields();
    addSecondButton();
    addFoot(par);
    // The key exists only if the caller gave a function for it. When that answers true, the window
    // closes with otherData and Login builds a new one; otherwise the sign-in goes on as it was.
    if (how.database)
        w_.on(key::Ctrl + 'M', [this] {
            if (!how_.database()) return;
            result_ = otherData;
            w_.close();
        });
}

void Entrance::addFields() {
    codeField_.wide().size(280).tip("Indique el código o nombre de usuario asignado.");
    // Coming back to the code takes back what was proven, because another user may now be typed.
    codeField_.selected([this] {
        typedInto_ = &codeField_;
        stage_ = Stage::code;
    });
    codeField_.accepted([this] {
        // An empty code may be left without a complaint here; passwordSelected and verify deal
        // with it.
        if (!user_.empty() && !findUser(user_.str(), sec_)) refuseUnknownUser(".");
    });
    passwordField_.wide().password().tip("Indique la clave secreta asignada.");
    passwordField_.selected([this] { passwordSelected(); });
    for (const int back : {key::Up, key::Esc}) passwordField_.on(back, [this] { w_.focus(codeField_); });
    // Two events work together: the focus coming to this button runs verify, and pressing it runs
    // accept, which does nothing unless verify has set the stage to proven.
    acceptButton_.main().wide().selected([this] { verify(); });
}

/** Adds the button that replaces a forgotten password before it is typed, and changes it afterwards. */
void Entrance::addSecondButton() {
    // One button does two things, and the stage decides which when it is pressed. Caption, tip and
    // enabling below follow the same stage and must be kept in step with it.
    Control& button = w_.button("", [this] {
        if (stage_ == Stage::password)
            askQuestion();
        else if (stage_ == Stage::proven)
            changePassword();
    });
    button.tone(Tone::muted).wide().enableIf([this] { return stage_ != Stage::code; });
    button.captionFrom([this, &button]() -> std::string {
        button.tip(stage_ == Stage::proven ? "Cambiar la clave de acceso al sistema" : "");
        if (stage_ == Stage::code) return "";
        return stage_ == Stage::password ? words_.forgotten : words_.change;
    });
}

void Entrance::addFoot(const ParameML& par) {
    if (!how_.hint.empty()) w_.text(how_.hint).tone(Tone::accent);
    if (how_.portal) {
        w_.text("versión " + programVersion()).tone(Tone::muted);
        return;
    }
    const Country& country = countryOf(qv::clip(dct->paislicencia.str()));
    // The country's name stands in only if the fiscal number is empty and the country has a flag.
    // With neither number nor flag the text is empty.
    w_.text(par.numfiscal.empty() && *country.flag ? country.name : par.numfiscal.str())
        .icon(country.flag)
        .showIf([] { return !keyboardShown(); })  // which needs the room
        .tone(Tone::muted);
    const auto toggleKeyboard = [this] {
        showKeyboard(!keyboardShown());
        // Gives the focus back to the field last typed into, so that the keys on the screen go on
        // writing there.
        w_.focus(*typedInto_);
    };
    w_.command("Teclado", toggleKeyboard).tone(Tone::muted).icon("keyboard");
    w_.cancel("&Cancelar").tone(Tone::muted).selected([this] {
        // Moving on to this button withdraws the proof. On the way back to the accept button
        // verify runs again, which is quick while `proven_` still matches.
        if (stage_ == Stage::proven) stage_ = Stage::code;
    });
}

void Entrance::refuseUnknownUser(const char* ending) {
    beep();
    w_.passes({unknownUser + std::string(ending), user_});
}

void Entrance::passwordSelected() {
    typedInto_ = &passwordField_;
    // Set back before the search, so that a refusal leaves the second button disabled. Stage
    // password promises that `sec_` holds the user, on whom askQuestion relies.
    stage_ = Stage::code;
    if (!findUser(user_.str(), sec_)) return refuseUnknownUser();
    stage_ = Stage::password;
}

void Entrance::endAfterTooManyAttempts() {
    // Leaves `result_` at givenUp, so that Login answers false.
    message(" Número de intentos excedido. Cancelando programa....");
    w_.close();
}

/** Verifies user and password. It runs when the focus comes to the button, and again when that is pressed later. */
void Entrance::verify() {
    // Nothing counts as proven until the end: each early return below leaves accept without
    // effect.
    stage_ = Stage::code;
    const qv::Complaint missing = qv::firstFailed({
        {user_.empty(), "No ha indicado el usuario.", user_},
        {password_.empty(), "No ha indicado la clave.", password_},
    });
    if (!w_.passes(missing)) return;
    // Reads the user anew, so that a password changed meanwhile at another station is noticed
    // through its hash.
    if (!findUser(user_.str(), sec_)) return refuseUnknownUser();
    // Checking a hash is slow on purpose, and this function runs at each focus. If user, typed
    // password and stored hash are all the same as last time, the check is skipped. The line
    // breaks keep "AB" with "C" apart from "A" with "BC".
    const std::string typed = sec_.coduser.str() + '\n' + password_.str() + '\n' + sec_.clavehash.str();
    if (typed == proven_ || passwordIs(sec_, password_.str())) {
        proven_ = typed;
        stage_ = Stage::proven;
        return;
    }
    beep();
    w_.passes({"Clave desconocida", password_});
    if (++attempts_ >= mostAttempts) endAfterTooManyAttempts();
}

// A valid password leads straight in. An expired one may be changed or postponed. When it must be
// changed, declining only returns the focus to the button, and the user stays outside.
void Entrance::accept() {
    if (stage_ != Stage::proven) return;
    const Expiry expiry = expiryOf(sec_);
    if (expiry == Expiry::valid) return letIn();
    const bool mayPostpone = expiry == Expiry::expired;
    const std::string question = std::string("Su clave de acceso al sistema ha expirado.|") +
                                 (mayPostpone ? "" : "No se permitirá el acceso al sistema.|") +
                                 "Desea Ud. cambiarla ahora.";
    if (ask(question, true, "Mensaje de Confirmación"))
        changePassword();
    else if (mayPostpone)
        postponeChange();
    else
        w_.focus(acceptButton_);
}

void Entrance::postponeChange() {
    countPostponement(sec_);
    letIn();
}

// Does not ask for the old password. It may be called only after the right password or the right
// secret answer, as its callers do.
void Entrance::changePassword() {
    std::string typed;
    if (!CambiaClave(sec_, &typed)) return w_.focus(acceptButton_);
    // letIn passes `password_` on, so it must be the new one by then.
    password_ = typed;
    letIn();
}

// Without a question, or after a wrong or cancelled answer, the user returns to an empty password
// field. The right answer leads to a new password and from there into the program.
void Entrance::askQuestion() {
    if (!hasQuestion(sec_))
        message("El usuario indicado no posee pregunta secreta.");
    else if (Pregunta_win(sec_, attempts_))
        return changePassword();
    if (attempts_ >= mostAttempts) return endAfterTooManyAttempts();
    password_.clear();
    w_.focus(passwordField_);
}

/** Asks the first user, and whoever maintains users, to replace the well-known starting password. */
void Entrance::renewFirstPassword() {
    SecUsuML sec;
    // Goes on only if the first user exists, still has the starting password, and is the one
    // signing in or the one signing in may maintain users.
    if (!findUser(firstUser().code, sec) || !hasFirstPassword(sec) || (sec.rid != sec_.rid && !sec_.acceusu)) return;
    message(
        "La clave del usuario " + sec.coduser.str() + " es todavía la inicial, que todos conocen.|Indique una nueva.",
        Icon::info);
    std::string typed;
    // Declining does not stop the sign-in. The new row and password are taken over only if the
    // first user himself is signing in; otherwise `sec_` and `password_` belong to somebody else
    // and must stay.
    if (!CambiaClave(sec, &typed) || sec.rid != sec_.rid) return;
    sec_ = sec;
    password_ = typed;
}

// The order matters. The right to the main program is tested before any rights are loaded.
// renewFirstPassword may replace `sec_` and `password_`, so it comes before the rights are loaded
// and the password is handed to the caller.
void Entrance::letIn() {
    notePassword(sec_, password_.str());
    if (!how_.portal && !sec_.accvlmulk) {
        message("Ud. no tiene acceso al sistema velmondo.", Icon::warning, "Mensaje al usuario");
        password_.clear();
        return w_.focus(codeField_);
    }
    renewFirstPassword();
    CargarPermisosUsuario(sec_);
    notePresence();
    if (how_.password) *how_.password = password_.str();
    beep();
    result_ = signedIn;
    w_.close(true);
}

}  // namespace

bool Login(SecUsuML& sec, const SignIn& how) {
    forgetUser();
    forgetFieldHistory();
    topBar("Quorvis", {});
    if (!how.portal) {
        takeTodaysDate();
        loadStation();
    }
    // Starts as otherData so that the loop runs at least once. Each round reads the company again,
    // because after a change of database its record, and the name in the window, may differ. A
    // company that cannot be read ends the loop as givenUp.
    Entrance::Result result = Entrance::otherData;
    while (result == Entrance::otherData) {
        const std::optional<ParameML> par = companyFor(how);
        result = par ? Entrance(sec, how, *par).run() : Entrance::givenUp;
    }
    return result == Entrance::signedIn;
}

bool UserGivesWay() {
    int attemptsLeft = mostAttempts;
    bool proven = false, givesWay = false;
    qv::Text<10> password;
    SecUsuML sec;
    std::string name = glo->coduser.str();
    // Shows the user's name, or his code if he is not found or has no name.
    if (findUser(name, sec) && !sec.descrip.empty()) name = sec.descrip.str();
    Window w("Confirme su clave", "UserGivesWay");
    w.alone();
    w.text("Ud. dejó otra ventana del sistema a otro usuario.");
    w.text("Lo que tenía escrito en ésta sigue como estaba.").tone(Tone::muted);
    w.text("Usuario:", name);
    Control& field = w.entry("Clave:", password).wide().password().touched();
    // Sets its flags before it closes the window, because the closing handler below reads them.
    const auto verify = [&] {
        proven = findUser(glo->coduser.str(), sec) && passwordIs(sec, password.str());
        if (proven) {
            notePresence();
            return w.close(true);
        }
        beep();
        message("Clave desconocida");
        password.clear();
        // The fifth wrong password counts as giving way, and the closing handler then does not
        // ask.
        givesWay = --attemptsLeft == 0;
        if (givesWay) return w.close();
        w.focus(field);
    };
    w.button("&Continuar", verify).main().wide();
    field.on(key::Enter, verify);
    w.cancel("Entrar con &otro usuario").tone(Tone::muted);
    // Decides whether the window may go. After the right password or too many wrong ones it closes
    // without a question; otherwise the user must confirm that unsaved work is lost, and a no
    // keeps the window open.
    w.closing([&] {
        givesWay = givesWay || (!proven && ask("Lo que no se ha guardado en esta ventana se perderá.|¿Desea entrar con "
                                               "otro usuario?"));
        return proven || givesWay;
    });
    w.run();
    return givesWay;
}

bool CambiaClave(SecUsuML& sec, std::string* password) {
    qv::Text<10> typed, repeated;  // as at the sign-in: cut unseen to eight, a password would not work there
    std::string code = sec.coduser, name = sec.descrip;
    Window w("Cambio de Clave de Acceso");
    w.arrowsMove();
    w.text("&Usuario:", code);
    w.text("&Nombre:", name);
    w.entry("Nueva Clave:", typed)
        .password()
        .size(240)
        .tip("Indique la nueva clave, de ocho (8) caracteres.")
        .accepted([&] {
            const bool tooLong = qv::length(typed.str()) > 8;
            w.passes(
                {tooLong ? "La clave debe contener máximo (8) caracteres." : checkNewPassword(typed.str()), typed});
        });
    auto& again = w.entry("Confirmación Clave:", repeated)
                      .password()
                      .size(240)
                      .tip("Indique de nuevo la nueva clave, |de ocho (8) caracteres.");
    again.selected([&] {
        if (typed.empty()) w.passes({"No ha indicado la nueva clave.", typed});
    });
    again.accepted([&] {
        if (typed == repeated) return;
        // Both are emptied, since nobody can tell which of the two hidden entries was mistyped.
        typed.clear();
        repeated.clear();
        w.passes({"Diferencia entre las claves.|Intentelo de nuevo.", typed});
    });
    w.save("Aceptar", [&] {
        // Works on a copy, so that a refusal by storeUser leaves the caller's `sec` untouched and
        // the window open for another try.
        SecUsuML changed = sec;
        setPassword(changed, typed.str());
        if (const qv::Verdict verdict = storeUser(Request::Change, changed, typed.str()); verdict.refused()) {
            message(verdict.why());
            return false;
        }
        sec = changed;
        return true;
    });
    w.cancel("Cancelar");
    if (!w.run()) return false;
    if (password) *password = typed.str();
    return true;
}

bool Autorizacion(bool SecUsuML::* right, const std::string& refusal, std::string* by) {
    int attemptsLeft = 3;
    qv::Text<10> user, password;
    SecUsuML sec;
    Window w("Autorización");
    w.text("Escriba su nombre de usuario y luego su clave secreta.");
    auto& code = w.entry("&Usuario:", user).touched().tip("Usuario");
    auto& secret = w.entry("&Clave:", password).touched().password().tip("Clave Secreta del usuario");
    // Runs after the code and again after the password, so that `sec` and the right belong to the
    // code that stands in the field at the end.
    const auto entitled = [&] {
        if (w.back()) return false;
        const bool known = findUser(user.str(), sec);
        if (known && sec.*right) return true;
        return w.passes({known ? refusal : unknownUser, user}, known ? "Mensaje de Advertencia..." : "ADVERTENCIA...");
    };
    code.accepted([&] { entitled(); });
    secret.accepted([&] {
        if (password.empty() || !entitled()) return;
        if (passwordIs(sec, password.str())) {
            notePassword(sec, password.str());
            return w.close(true);
        }
        w.passes({" Clave errónea...", password}, "ADVERTENCIA...");
        // Only wrong passwords count: an unknown user or a missing right costs no attempt. The
        // third one closes the window.
        if (--attemptsLeft) return;
        message(" Número de intentos excedido. Cancelando programa....", Icon::warning, "ADVERTENCIA...");
        w.close();
    });
    if (!w.run()) return false;
    // Written only when consent was given; after a refusal the caller's string is unchanged.
    if (by) *by = sec.coduser;
    return true;
}

}  // namespace shop
