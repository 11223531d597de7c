#include <deque>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/almacen.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "data/users/users.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace {

/** The rows behind the code fields, whose names stand beside them. */
struct Defaults {
    ProCliML cliente;
    Vendedores vendedor, cobrador;
    Almacen deposito, depositocom;
    DepartML nivel1;
    Grupos nivel2;
    Lineas nivel3;
    Zonas zona;

    void attach(Control& field, const std::string& picker) {
        if (picker == "cliente") field.lookup(cliente, SelecClientes).within(cliente.tipreg, 1);
        if (picker == "vendedor") field.lookup(vendedor, SelectVendedor);
        if (picker == "cobrador") field.lookup(cobrador, SelectVendedor);
        if (picker == "deposito") field.lookup(deposito, SelectDepostio);
        if (picker == "depositocom") field.lookup(depositocom, SelectDepostio);
        if (picker == "nivel1") field.lookup(nivel1, SelecDepartamentos);
        if (picker == "nivel2") field.lookup(nivel2, SelecGrupos);
        if (picker == "nivel3") field.lookup(nivel3, SelecLineas);
        if (picker == "zona") field.lookup(zona, Zonas_Brw);
    }
};

/** A few short values stand beside each other, others in a list that opens. */
Control& addChoices(Form& w, const qv::Variable& field, const Right& right) {
    constexpr std::size_t mostLetters = 40;
    std::vector<Choice> choices;
    std::size_t letters = 0;
    for (const auto& [value, text] : right.choices) {
        choices.push_back({text, value});
        letters += text.size();
    }
    return letters > mostLetters ? w.drop(right.caption, field, std::move(choices))
                                 : w.option(right.caption, field, std::move(choices));
}

/** The control that suits a right: a box, an entry or one of several values. */
Control& addRight(Form& w, SecUsuML& sec, const Right& right, Defaults& defaults) {
    const qv::Variable field = sec.field(right.column);
    if (!right.choices.empty()) return addChoices(w, field, right);
    if (field.kind == qv::Kind::flag) return w.check(right.caption, field);
    Control& entry = w.entry(right.caption, field, right.picture);
    if (field.data == &sec.clave_sms) entry.password();
    if (!right.picker.empty()) defaults.attach(entry, right.picker);
    return entry;
}

void addPages(Form& w, SecUsuML& sec, RightsRules& rules, Defaults& defaults) {
    for (const RightsPage& page : rightsPages()) {
        w.tab(page.tab);
        const auto open = rules.when(page.when);
        for (const RightsCard& card : page.cards) {
            if (card.beside) w.column();
            w.group(card.title);
            for (const Right& right : card.rights) {
                Control& control = addRight(w, sec, right, defaults).tip(right.tip);
                control.showIf([open, here = rules.when(right.when)] { return open() && here(); });
                control.accepted([&w, &sec, &rules, &control, column = right.column] {
                    int failed = -1;
                    const std::string problem = qv::failedCheck(sec, failed);
                    if (failed == column) return message(problem), w.focus(control);
                    rules.settle(column);
                });
            }
        }
    }
    w.tabsLeft();
    w.tab("");
}

/** A new user needs a code, and everybody a name, before the focus goes on to the next field. */
void checkHeader(Window& w, Request request, SecUsuML& sec, Control& code, Control& name, Control& password) {
    const auto codeIsGood = [&w, request, &sec, &code] {
        const std::string problem = request == Request::Insert ? codeProblem(sec.coduser.str()) : "";
        if (!problem.empty()) message(problem), w.focus(code);
        return problem.empty();
    };
    code.accepted([codeIsGood] { codeIsGood(); });
    name.selected([codeIsGood] { codeIsGood(); });
    password.selected([codeIsGood, &w, &sec, &name] {
        if (!codeIsGood() || !sec.descrip.empty()) return;
        message("No ha indicado el nombre del usuario.");
        w.focus(name);
    });
}

/** A password that was typed is long enough; one must be typed where none is stored. */
void checkPassword(Window& w, const SecUsuML& sec, const qv::TextField& typed, Control& password) {
    password.accepted([&w, &sec, &typed, &password] {
        if (typed.empty() && hasPassword(sec)) return;
        const std::string problem = passwordProblem(typed.str());
        if (!problem.empty()) message(problem), w.focus(password);
    });
}

/** Stores a user with what was typed anew. False: refused, and told. */
bool store(Request request, SecUsuML& sec, const qv::TextField& password) {
    SecUsuML changed = sec;
    if (!password.empty()) setPassword(changed, password.str());
    if (changed.vence && !changed.fecclave) changed.fecclave = qv::Date::today();
    if (const std::string reason = storeUser(request, changed, password.str()); !reason.empty())
        return message(reason), false;
    sec = changed;
    if (glo->coduser == sec.coduser) CargarPermisosUsuario(sec);  // one's own rights change at once
    return true;
}

}  // namespace

bool Usuarios_Frm(Request request, SecUsuML& sec) {
    if (request == Request::Insert || request == Request::Delete) return false;  // the entry portal does that
    qv::Text<10> password;
    qv::Text<60> answer;
    Defaults defaults;
    RightsRules rules(sec);
    Form w("Mantenimiento usuarios", request, sec);
    if (!sec.zommrptdefault) sec.zommrptdefault = 75;
    if (request == Request::Change) rules.settle();

    w.dense();
    w.group();
    auto& code = w.entry("&Usuario:", sec.coduser);
    auto& name = w.entry("&Nombre:", sec.descrip);
    w.column();
    w.group();
    auto& secret = w.entry("&Clave:", password).password();
    w.check("¿Caduca la Clave? :", sec.vence);
    w.entry("Renovar cada :", sec.diasvence, "n2").beside().showIf([&] { return sec.vence; });
    w.text("Días").beside().showIf([&] { return sec.vence; });
    w.column();
    w.group();
    auto& question = w.entry("Pregunta &secreta:", sec.accpre);
    auto& reply = w.entry("Respuesta a la &pregunta:", answer).password();
    w.band();
    addPages(w, sec, rules, defaults);

    checkHeader(w, request, sec, code, name, secret);
    checkPassword(w, sec, password, secret);
    reply.selected([&] {
        if (!sec.accpre.empty()) return;
        message("No ha indicado la pregunta secreta.");
        w.focus(question);
    });
    reply.touched().accepted([&] {
        if (!answer.empty() || sec.accpre.empty() || hasQuestion(sec)) return;
        message("No ha indicado la respuesta a la pregunta secreta.");
        w.focus(reply);
    });
    w.save("&Aceptar", [&] {
        if (!answer.empty()) setAnswer(sec, answer.str());
        return store(request, sec, password);
    });
    return w.run();
}

bool UsuariosPortal_Frm(Request request, SecUsuML& sec, std::string* own) {
    static constexpr const char* titles[] = {"Agregando usuario", "Modificando usuario", "Borrando usuario"};
    qv::Text<10> password;
    Form w(request <= Request::Delete ? titles[static_cast<int>(request)] : "Mantenimiento accesos", request, sec);
    if (request == Request::Insert) sec.zommrptdefault = 75;

    w.group();
    auto& code = w.entry("&Usuario:", sec.coduser).tip("Indique el usuario.");
    auto& name = w.entry("&Nombre:", sec.descrip).tip("Nombre del usuario.");
    auto& secret = w.entry("&Clave:", password).password().tip("Indique la clave de  usuario.");
    w.group("Datos del usuario");
    w.check("¿Acceso a sistema velmondo?", sec.accvlmulk);
    w.check("¿Acceso a sistema contabilidad?", sec.acccontab);
    w.check("¿Acceso a sistema nómina?", sec.accnomulk);
    w.check("¿Acceso a usuarios general? (esta ventana)", sec.acceusu);

    checkHeader(w, request, sec, code, name, secret);
    checkPassword(w, sec, password, secret);
    w.deletes([&] {
        const std::string reason = storeUser(Request::Delete, sec);
        if (!reason.empty()) message(reason);
        return reason.empty();
    });
    w.save("Aceptar", [&] {
        if (!store(request, sec, password)) return false;
        if (own && !password.empty() && glo->coduser == sec.coduser) *own = password.str();
        return true;
    });
    w.cancel("Cancelar");
    return w.run();
}
