/*
 * Builds the two forms that maintain users: the full one with rights, and the short one of the
 * entry portal, which also inserts and deletes. The pages of rights are generated from
 * rightsPages(), and RightsRules decides which controls show. Header holds what both forms ask and
 * check alike. A typed password stays out of the record until store() writes a copy and takes it
 * over on success.
 */
#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/menu/registry.h"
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
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

/** The rows behind the code fields, whose names stand beside them. */
struct Defaults {
    ProCliML cliente;
    // Seller and collector use the same picker but need a row each, or one lookup would overwrite
    // the other's; the same goes for the two warehouses.
    Vendedores vendedor, cobrador;
    Almacen deposito, depositocom;
    DepartML nivel1;
    Grupos nivel2;
    Lineas nivel3;
    Zonas zona;

    static Control& checked(Control& field, const std::string& what) {
        constexpr int notFound = 35;
        return refuseUnknown(field, "Leyendo " + what + " . Error :" + texts::error(notFound));
    }
    /** A user who may not choose customer, seller or warehouse needs his own. */
    void attach(Control& field, const std::string& picker) {
        if (picker == "cliente")
            checked(field, "cliente")
                .required()
                .lookup(cliente, SelecClientes)
                .within(cliente.tipreg, docSide::customer);
        if (picker == "vendedor") checked(field, "vendedor").required().lookup(vendedor, SelectVendedor);
        // Checked when filled in, but unlike the seller it may stay empty.
        if (picker == "cobrador") checked(field, "cobrador").lookup(cobrador, SelectVendedor);
        if (picker == "deposito") checked(field, "deposito").required().lookup(deposito, SelectDepostio);
        if (picker == "depositocom") checked(field, "deposito").required().lookup(depositocom, SelectDepostio);
        // These levels and the zone are neither required nor checked here.
        if (picker == "nivel1") field.lookup(nivel1, SelecDepartamentos);
        if (picker == "nivel2") field.lookup(nivel2, SelecGrupos);
        if (picker == "nivel3") field.lookup(nivel3, SelecLineas);
        if (picker == "zona") field.lookup(zona, Zonas_Brw);
    }
};

/** Adds a choice of values: side by side when they are few and short, otherwise as a drop list. */
Control& addChoices(Form& w, const qv::Variable& field, const Right& right) {
    // Counts the bytes of all texts together, so accented letters count double. Three texts of 15
    // make 45 and give a drop list; exactly 40 still stand side by side.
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
    // Choices come first, so a flag that has them is shown as choices and not as a box.
    if (!right.choices.empty()) return addChoices(w, field, right);
    if (field.kind == qv::Kind::flag) return w.check(right.caption, field);
    Control& entry = w.entry(right.caption, field, right.picture);
    // The column is recognised by the address of its data in `sec`, so `field` must come from this
    // same record.
    if (field.data == &sec.clave_sms) entry.password();
    if (!right.picker.empty()) defaults.attach(entry, right.picker);
    return entry;
}

/** Updates the rights that depend on this one when it changes, also when Ctrl+H puts the stored value back. */
void followRules(Control& control, int column, RightsRules& rules) {
    control.accepted([&rules, column] { rules.settle(column); });
    // The stored value is copied while the form is built, before the user can change it. Writing
    // it back is a change as well, so the rules are settled again.
    control.on(key::Ctrl + 'H', [&rules, &control, column, stored = control.variable().read()] {
        control.variable().write(stored);  // this user's own, not that of the one saved last
        rules.settle(column);
    });
}

/** A right to open what this program does not have would only make its owner believe that it forbids something. */
bool hasPurpose(const std::string& opens) { return opens.empty() || procedureExists(opens); }

void addPages(Form& w, SecUsuML& sec, RightsRules& rules, Defaults& defaults) {
    for (const RightsPage& page : rightsPages()) {
        // Skips the page with all its cards, even if single rights on it would have a purpose.
        if (!hasPurpose(page.opens)) continue;
        w.tab(page.tab);
        const auto pageShows = rules.when(page.when);
        for (const RightsCard& card : page.cards) {
            if (card.beside) w.column();
            w.group(card.title);
            for (const Right& right : card.rights) {
                if (!hasPurpose(right.opens)) continue;
                Control& control = addRight(w, sec, right, defaults).tip(right.tip);
                // A right shows while both its page's condition and its own hold. Both are
                // captured by value because they outlive this loop.
                control.showIf(
                    [pageShows, rightShows = rules.when(right.when)] { return pageShows() && rightShows(); });
                followRules(control, right.column, rules);
            }
        }
    }
    w.tabsLeft();
    w.tab("");
}

/** Code, name and password, which both forms begin with and check alike. */
class Header {
  public:
    Header(Window& w, Request request, SecUsuML& sec) : w_(w), request_(request), sec_(sec) {}

    Control& addCode() {
        return w_.entry("&Usuario:", sec_.coduser).tip("Indique el usuario.").accepted([this] { codeIsGood(); });
    }
    Control& addName() {
        return w_.entry("&Nombre:", sec_.descrip).tip("Nombre del usuario.").selected([this] { codeIsGood(); });
    }
    /** Adds the password field. When it is left empty, the stored password stays. */
    Control& addPassword() {
        Control& field = w_.entry("C&lave:", password_).password().selected([this] { nameIsGood(); });
        return field.tip("Indique la clave de usuario.").accepted([this] {
            // An empty field is accepted just for a user who already has a password; otherwise the
            // empty text goes through checkNewPassword like any other.
            const bool keepsStored = password_.empty() && hasPassword(sec_);
            if (nameIsGood() && !keepsStored) w_.passes({checkNewPassword(password_.str()), password_});
        });
    }
    const qv::TextField& typed() const { return password_; }

  private:
    bool codeIsGood() {
        // The code is checked for new users alone; an existing one keeps the code it has.
        return request_ != Request::Insert || w_.passes({checkUserCode(sec_.coduser.str()), sec_.coduser});
    }
    bool nameIsGood() {
        if (!codeIsGood()) return false;
        return !sec_.descrip.empty() || w_.passes({"No ha indicado el nombre del usuario.", sec_.descrip});
    }

    Window& w_;
    const Request request_;
    SecUsuML& sec_;
    // Kept apart from `sec`, so an empty field can mean "unchanged".
    qv::Text<10> password_;
};

/** The answer is never shown; left empty, the stored one stays. */
void addQuestion(Window& w, SecUsuML& sec, qv::Text<60>& answer) {
    w.entry("Pregunta &secreta:", sec.accpre);
    auto& reply = w.entry("&Respuesta a la pregunta:", answer).password().touched();
    reply.selected([&w, &sec] {
        // The answer can't be typed before there is a question, but the user can still go back.
        if (sec.accpre.empty() && !w.back()) w.passes({"No ha indicado la pregunta secreta.", sec.accpre});
    });
    reply.accepted([&w, &sec, &answer] {
        // An empty answer passes when there is no question, when hasQuestion() confirms a stored
        // one, or on the way back.
        if (!answer.empty() || sec.accpre.empty() || hasQuestion(sec) || w.back()) return;
        w.passes({"No ha indicado la respuesta a la pregunta secreta.", answer});
    });
}

/** Stores a user with the newly typed password. False: it was refused, and the user was told. */
bool store(Request request, SecUsuML& sec, const qv::TextField& password) {
    // The work is done on a copy, so after a refusal `sec` is as it was and the form can be saved
    // again.
    SecUsuML changed = sec;
    if (!password.empty()) setPassword(changed, password.str());
    // A password that expires needs a date to count from; without one, the period begins today.
    if (changed.vence && !changed.fecclave) changed.fecclave = qv::Date::today();
    if (const qv::Verdict verdict = storeUser(request, changed, password.str()); verdict.refused()) {
        message(verdict.why());
        return false;
    }
    sec = changed;
    if (glo->coduser == sec.coduser) CargarPermisosUsuario(sec);  // one's own rights change at once
    return true;
}

}  // namespace

bool Usuarios_Frm(Request request, SecUsuML& sec) {
    if (request == Request::Insert || request == Request::Delete) return false;  // the entry portal does that
    // `answer` and `rules` are declared before the form because its handlers keep references to
    // them.
    qv::Text<60> answer;
    Defaults defaults;
    RightsRules rules(sec);
    Form w("Mantenimiento usuarios", request, sec);
    Header header(w, request, sec);
    if (!sec.zommrptdefault) sec.zommrptdefault = 75;
    forgetSharedQuestion(sec);
    // Settled for changes alone, so merely looking at a user leaves the values as stored.
    if (request == Request::Change) rules.settle();

    w.dense();
    w.column(2);
    w.group();
    header.addCode().size(104);
    header.addName().beside();
    header.addPassword().size(104);
    w.check("¿Caduca la Clave? :", sec.vence).beside();
    w.entry("Renovar cada :", sec.diasvence, "n2").size(40).beside().showIf([&] { return sec.vence; });
    w.text("Días").beside().showIf([&] { return sec.vence; });
    w.column(1);
    w.group();
    addQuestion(w, sec, answer);
    w.band();
    addPages(w, sec, rules, defaults);

    w.save("&Aceptar", [&] {
        // Has to come before store(), which copies `sec`; set later, the answer would not be
        // saved.
        if (!answer.empty()) setAnswer(sec, answer.str());
        return store(request, sec, header.typed());
    });
    return w.run();
}

bool UsuariosPortal_Frm(Request request, SecUsuML& sec, std::string* own) {
    Form w("Mantenimiento accesos", request, sec);
    w.titles("Agregando usuario", "Modificando usuario", "Borrando usuario");
    Header header(w, request, sec);
    if (request == Request::Insert) sec.zommrptdefault = 75;

    w.group();
    header.addCode();
    header.addName();
    header.addPassword();
    w.group("Datos del usuario");
    w.check("¿Acceso a sistema velmondo?", sec.accvlmulk);
    w.check("¿Acceso a sistema contabilidad?", sec.acccontab);
    w.check("¿Acceso a sistema nómina?", sec.accnomulk);
    w.check("¿Acceso a usuarios general? (esta ventana)", sec.acceusu);

    w.deletes([&] {
        // The reason for a refusal is shown here, and the form is told whether the user was
        // deleted.
        const qv::Verdict verdict = storeUser(Request::Delete, sec);
        if (verdict.refused()) message(verdict.why());
        return verdict.ok();
    });
    w.save("Aceptar", [&] {
        if (!store(request, sec, header.typed())) return false;
        // `own` may be null. It receives the new password when the users change their own, and
        // only after it has been stored.
        if (own && !header.typed().empty() && glo->coduser == sec.coduser) *own = header.typed().str();
        return true;
    });
    w.cancel("Cancelar");
    return w.run();
}

}  // namespace shop
