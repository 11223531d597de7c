/*
 * Drives the user windows with a scripted user and then checks what reached the database and the
 * session. The fixture signs in ANA, who has the rights and a password; most tests add LUIS, open
 * a form on his record, play clicks and keys, and read the row back. Other tests call storeUser
 * directly to check that somebody who can manage users remains, also when two stations write at
 * once, and that a failed write leaves nothing behind. The windows registered and the session's
 * glo and dct are shared state, so tests that change them must mind what they leave there.
 */
#include "data/users/users.h"

#include <atomic>
#include <set>
#include <thread>

#include "data/menu/registry.h"
#include "data/tables/almacen.h"
#include "data/tables/cajah.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "data/tables/procliml.h"
#include "data/tables/secusudnotify.h"
#include "data/tables/vendedores.h"
#include "data/tables/vwnomcse.h"
#include "data/tables/vwnomsec.h"
#include "data/tables/zonas.h"
#include "data/tables/zqconusu.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "data/users/tests/shop.h"
#include "runtime/store/table_hooks.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/text.h"

using namespace ui;

namespace shop {

namespace {

std::string plain(std::string text) {
    std::erase(text, '&');
    return text;
}

// Holds references, so the pages that rightsPages() hands out must outlive the list built from
// them.
struct PlacedRight {
    const RightsPage& page;
    const Right& right;
};
std::vector<PlacedRight> allRights() {
    std::vector<PlacedRight> all;
    for (const RightsPage& page : rightsPages())
        for (const RightsCard& card : page.cards)
            for (const Right& right : card.rights) all.push_back({page, right});
    return all;
}

/** Gives a right another value as a user would, and answers it. Every list of codes has a "7". */
qv::Value setByHand(User& u, const SecUsuML& sec, const Right& right) {
    const qv::Variable field = sec.field(right.column);
    if (field.kind == qv::Kind::flag && right.choices.empty()) {
        // A click turns the box over, so the value to expect is the opposite of the one stored
        // now.
        const bool ticks = field.empty();
        u.click(plain(right.caption));
        return ticks ? 1 : 0;
    }
    if (right.choices.empty()) {
        u.click(plain(right.caption));
        // Selects the old content so that the 7 replaces it; the tab then leaves the field, which
        // makes the form take the value.
        u.press(key::Ctrl + 'A');
        u.type("7\t");
        return "7";
    }
    // Tabs until the group of choices has the focus. The limit of 100 ends the loop when the right
    // cannot be reached, and the checks on the stored value then fail. The caller must have stored
    // the first choice, or one step to the right would not land on the second.
    for (int i = 0; i < 100 && u.focus() != plain(right.caption); ++i) u.press(key::Tab);
    u.press(key::Right);  // from the first choice
    return right.choices[1].first;
}

/** The session's copy of a user's field, under whatever name. */
qv::Variable copyInSession(int column) {
    const std::string from = std::string("SEC:") + SecUsuML::description().columns[column].name;
    // Looks through glo and then dct for a column whose from names the user's field, such as
    // "SEC:ACCEUSU". The index i keeps step with the columns. An empty variable means that the
    // session has no copy, which the caller must test before reading.
    for (const qv::Record* copies : std::initializer_list<const qv::Record*>{&*glo, &*dct})
        for (int i = 0; const qv::Column& copy : copies->table().columns) {
            if (copy.from && copy.from == from) return copies->field(i);
            ++i;
        }
    return {};
}

// Text is compared as text and other kinds as numbers, so a typed "7" equals a stored 7.
bool holds(const qv::Variable& field, const qv::Value& value) {
    return field.kind == qv::Kind::text ? field.read().asText() == value.asText()
                                        : field.read().asNumber() == value.asNumber();
}

class Users : public Shop {
  protected:
    Users()
        : Shop({&VwNomSec::description(), &VwNomCse::description(), &ZQCONUSU::description(),
                &SecUsuDNotify::description(), &CajaH::description(), &ProCliML::description(),
                &Vendedores::description(), &Almacen::description(), &DepartML::description(), &Grupos::description(),
                &Lineas::description(), &Zonas::description()}) {
        SecUsuML ana = administrator("ANA");
        // ANA needs a password to count as somebody who can manage the users, since a user who
        // cannot sign in is not counted.
        setPassword(ana, "SECRETA");
        qv::insert(ana);
        CargarPermisosUsuario(ana);
    }
    // A missing user marks the test as failed but does not stop it; the caller then goes on with a
    // blank record.
    static SecUsuML stored(const char* code) {
        SecUsuML sec;
        EXPECT_TRUE(findUser(code, sec)) << code;
        return sec;
    }
    static SecUsuML cashier() {
        SecUsuML luis = administrator("LUIS");
        // Without this right LUIS is no second keeper of the users, so ANA stays the last one.
        luis.acceusu = false;
        luis.clave = "LUIS";
        qv::insert(luis);
        return luis;
    }
    // Returns what the form answered. The form works on the caller's own record, so a script that
    // captures it can see changes before they are accepted.
    static bool change(SecUsuML& sec, Hook<void(User&)> script) {
        bool done = false;
        play([&] { done = Usuarios_Frm(Request::Change, sec); }, std::move(script));
        return done;
    }
    /** A row with this code in each table that a field of the form chooses from. */
    static void addCodes(const char* code) {
        const auto add = [code](qv::Record&& row, const char* field) {
            row.prime();
            row.field(field).write(code);
            // Not every table has these fields; column() gives a negative number for a name it
            // does not know, and the field is then left out.
            for (const auto& [other, value] : {std::pair("NOMBRE", "Siete"), {"TIPREG", "1"}})
                if (row.table().column(other) >= 0) row.field(other).write(value);
            qv::insert(row);
        };
        add(ProCliML(), "CODIGO");
        add(Vendedores(), "CODVEN");
        add(Almacen(), "CODIGO");
        add(DepartML(), "CODIGO");
        add(Grupos(), "GRUPOINV");
        add(Lineas(), "LINEAINV");
        add(Zonas(), "CODZON");
    }
    // The tests that look for a VwNomSec row call this first, as the path tells the program that
    // payroll is in use here.
    static void payrollHere() { glo->rutadatosnomina = "C:\\Nomina"; }
};

}  // namespace

ON_EACH_DATABASE(Users);

TEST_P(Users, EveryFieldOfTheFormIsStoredAndReachesTheSession) {
    // The form checks typed codes against their tables, so the "7" that setByHand types must exist
    // in them.
    addCodes("7");
    dct->act_msn = true;
    std::set<std::string> windows;
    for (const auto& [page, right] : allRights()) windows.insert({page.opens, right.opens});
    // A right tied to a window is shown only while that window is registered, so empty procedures
    // stand in for them.
    for (const std::string& window : windows) registerProcedure(window, [] {});
    SecUsuML luis = cashier();
    for (const char* field : {"VALCLIENTE", "VALVENDEDOR", "VALDEPOSITO", "VALDEPOSITOCOM"})
        luis.field(field).write("7");
    const SecUsuML all = luis;
    for (const auto& [page, right] : allRights()) {
        const char* const name = all.table().columns[right.column].name;
        SCOPED_TRACE(name);
        // Starts again from the full set of rights, so that what the form took away for one right
        // does not hide the next.
        qv::copyFields(all, luis);
        luis.factippos = right.when == "FACTIPPOS=1";
        luis.solofac = right.when == "SOLOFAC=1";
        // Cuts off the last two characters to get the field's name: "SOLOFAC=0" would clear
        // SOLOFAC.
        if (right.when.ends_with("=0")) luis.field(right.when.substr(0, right.when.size() - 2)).write(0);
        // A field with a picker starts empty, so that finding "7" afterwards proves it was typed.
        if (!right.picker.empty()) luis.field(right.column).write("");
        if (!right.choices.empty()) luis.field(right.column).write(right.choices[0].first);
        qv::update(luis);

        qv::Value wanted;
        ASSERT_TRUE(change(luis, [&](User& u) {
            u.click(plain(page.tab));
            wanted = setByHand(u, luis, right);
            u.click("Aceptar");
        }));
        EXPECT_TRUE(holds(stored("LUIS").field(right.column), wanted));
        CargarPermisosUsuario(stored("LUIS"));
        const qv::Variable copy = copyInSession(right.column);
        EXPECT_TRUE(copy && holds(copy, wanted));
        // Puts ANA's rights back, or the next form would open under those of LUIS, which differ
        // from round to round.
        CargarPermisosUsuario(stored("ANA"));
    }
    // Registrations would outlast this test, while another one expects its window to be missing at
    // first.
    for (const std::string& window : windows) removeProcedure(window);
}

TEST_P(Users, TheHeaderOfTheFormIsStored) {
    SecUsuML luis = cashier();
    EXPECT_TRUE(change(luis, [](User& u) {
        u.click("¿Caduca la Clave? :");
        u.click("Renovar cada :");
        u.type("45\t");
        u.click("Facturas");
        u.shot("usuario.png");
        // The window changes size halfway through, and the entries made before that must still be
        // stored.
        u.screen(1024, 768);
        u.shot("usuario-1024.png");
        u.screen(1366, 768);
        u.click("Aceptar");
    }));
    luis = stored("LUIS");
    EXPECT_TRUE(luis.vence);
    EXPECT_EQ(luis.diasvence, 45);
    // The days count from this date, so an old one could make the password expire as soon as the
    // rule is switched on.
    EXPECT_EQ(luis.fecclave, qv::Date::today());
}

TEST_P(Users, BoxesComeAndGoWithOthers) {
    SecUsuML luis = cashier();
    luis.actfaccxc = true;
    luis.valcobrador = "";
    EXPECT_TRUE(change(luis, [&](User& u) {
        u.click("CxC");
        u.click("Datos Generales");
        // This unticks the box, and the right that depends on it goes at once, before anything is
        // accepted.
        u.click("¿Acceso a Cuentas por cobrar?");
        EXPECT_FALSE(luis.actfaccxc) << "also when its page was never opened";
        u.click("Accesos");
        EXPECT_TRUE(u.shows("¿Acceso a usuarios?"));
        u.click("¿Acceso a configuración?");
        EXPECT_FALSE(u.shows("¿Acceso a usuarios?"));
        u.click("¿Facturar en punto de venta?");
        EXPECT_TRUE(u.shows("¿Punto de venta en pantalla 800 x 600?"));
        // Hides the box for common files and also clears its right. The next click brings the box
        // back, but unticked.
        u.click("¿Solo a Facturación?");
        EXPECT_FALSE(u.shows("¿Acceso a archivos comunes?"));
        u.click("¿Solo a Facturación?");
        EXPECT_TRUE(u.shows("¿Acceso a archivos comunes?"));
        EXPECT_FALSE(luis.accarc) << "what was taken does not come back";
        u.click("Aceptar");
    }));
    EXPECT_FALSE(stored("LUIS").accarc);
    EXPECT_FALSE(stored("LUIS").actfaccxc);
}

// The cashier's box has two places: on Accesos for a user who only invoices, and on Bancos - Caja
// otherwise. The right must survive the move between them in both directions, which is why the
// form is opened twice.
TEST_P(Users, WhoOnlyInvoicesCanActAsCashier) {
    SecUsuML luis = cashier();
    luis.actualizacaja = false;
    EXPECT_TRUE(change(luis, [&](User& u) {
        u.click("Accesos");
        EXPECT_FALSE(u.shows("¿Actúa como cajero?")) << "it stands with the registers";
        u.click("¿Solo a Facturación?");
        u.click("¿Actúa como cajero?");
        u.click("Aceptar");
    }));
    EXPECT_TRUE(stored("LUIS").actualizacaja);
    luis = stored("LUIS");
    EXPECT_TRUE(change(luis, [&](User& u) {
        u.click("Accesos");
        u.click("¿Solo a Facturación?");
        u.click("Bancos - Caja");
        EXPECT_TRUE(u.shows("¿Actúa como cajero?"));
        u.click("Aceptar");
    }));
    EXPECT_TRUE(stored("LUIS").actualizacaja);
}

TEST_P(Users, ABoxGoesWithTheOneAboveIt) {
    SecUsuML luis = cashier();
    luis.valprecio = 2, luis.actualizacaja = true;
    EXPECT_TRUE(change(luis, [&](User& u) {
        u.click("Facturas");
        // administrator() ticked these boxes, so this click and the one on the register untick
        // them, and the rights below must follow.
        u.click("¿Permite cambiar el tipo de precio?");
        u.click("Bancos - Caja");
        u.click("¿Acceso a caja?");
        u.click("Aceptar");
    }));
    luis = stored("LUIS");
    EXPECT_FALSE(luis.allpvp || luis.eliminacaja || luis.generadep || luis.actmovcaja || luis.actmovcajafac);
    EXPECT_TRUE(luis.valprecio == 2 && luis.actualizacaja) << "defaults and the cashier stay";
}

TEST_P(Users, ARightToAWindowThatIsNotThereIsNotShown) {
    SecUsuML luis = cashier();
    const auto shows = [&](bool payables) {
        // Leaves with Cancelar, so nothing is stored and both calls start from the same row. The
        // return value is not needed.
        change(luis, [&](User& u) {
            EXPECT_EQ(u.shows("¿Acceso a Cuentas por pagar?"), payables);
            if (payables) u.click("CxP");
            EXPECT_EQ(u.shows("¿Usa financiamiento?"), payables);
            u.click("Cancelar");
        });
    };
    shows(false);
    registerProcedure("CUENTASPORPAGAR", [] {});
    shows(true);
    removeProcedure("CUENTASPORPAGAR");
}

TEST_P(Users, AStoredRowThatBreaksTheRulesIsMended) {
    SecUsuML luis = cashier();
    // A user who only invoices may not have accban, and a zoom of 0 is replaced by 75. Opening and
    // accepting the form is enough to mend both.
    luis.solofac = true;
    luis.accban = true;
    luis.zommrptdefault = 0;
    EXPECT_TRUE(change(luis, [&](User& u) {
        u.click("Accesos");
        u.click("Aceptar");
    }));
    EXPECT_FALSE(stored("LUIS").accban);
    EXPECT_EQ(stored("LUIS").zommrptdefault, 75);
}

TEST_P(Users, PasswordAndQuestionStayWhileTheirFieldsAreEmpty) {
    SecUsuML ana = stored("ANA");
    // Kept to show at the end that none of the attempts below replaced the password.
    const std::string hash = ana.clavehash;
    EXPECT_TRUE(change(ana, [&](User& u) {
        EXPECT_EQ(u.value("Clave:"), "");
        u.click("Clave:");
        // Three characters are one too few, so leaving the field is refused with a message.
        u.type("abc\n");
        EXPECT_EQ(u.message(), "La clave debe contener mínimo (4) caracteres.");
        u.answer("Aceptar");
        // The field must be empty again before Aceptar, since an empty field means that the
        // password stays.
        u.press(key::Backspace);
        u.click("Respuesta a la pregunta:");
        EXPECT_EQ(u.message(), "No ha indicado la pregunta secreta.");
        u.answer("Aceptar");
        // The first Enter leaves the question and the second tries to leave the empty answer,
        // which brings the message.
        u.type("¿Perro?\n\n");
        EXPECT_EQ(u.message(), "No ha indicado la respuesta a la pregunta secreta.");
        u.answer("Aceptar");
        u.type("Fido");
        u.click("Accesos");
        u.click("¿Permite modificar costos?");
        u.click("Aceptar");
    }));
    ana = stored("ANA");
    EXPECT_EQ(ana.clavehash, hash);
    EXPECT_TRUE(answerIs(ana, "Fido"));
    EXPECT_FALSE(dct->modifcostos) << "one's own rights change at once";
}

// ANA is the one user with acceusu here, so neither the form nor a deletion may take her away. A
// second user lifts the refusal only once he has both the right and a password; a plain one in
// clave is enough.
TEST_P(Users, SomebodyAlwaysKeepsTheUsers) {
    SecUsuML ana = stored("ANA");
    EXPECT_FALSE(change(ana, [&](User& u) {
        u.click("Accesos");
        u.click("¿Acceso a usuarios?");
        u.click("Aceptar");
        EXPECT_NE(u.message().find("Nadie más"), std::string::npos);
        u.answer("Aceptar");
        u.press(key::Esc);
        // Esc may have closed the form already, so Cancelar is clicked only if a window is still
        // open.
        if (!u.title().empty()) u.click("Cancelar");
    }));
    EXPECT_TRUE(dct->modifcostos);
    EXPECT_NE(storeUser(Request::Delete, ana).why(), "");
    SecUsuML luis = administrator("LUIS");
    qv::insert(luis);
    EXPECT_NE(storeUser(Request::Delete, ana).why(), "") << "he cannot sign in";
    luis.clave = "LUIS";
    qv::update(luis);
    EXPECT_EQ(storeUser(Request::Delete, ana).why(), "");
}

TEST_P(Users, TwoStationsCannotRemoveTheLastTwoKeepersAtOnce) {
    std::atomic<int> writing = 0;
    qv::TableHook meeting(SecUsuML::description());  // each has checked before the other writes, if it can get so far
    meeting.before = [&](qv::Operation what, qv::Record&) {
        // Inserts pass at once, so storing the two keepers neither waits nor depends on a second
        // station.
        if (what != qv::Operation::update && what != qv::Operation::remove) return std::string();
        ++writing;
        // Waits up to 100 times 5 ms for the other station. If checking and writing were separate
        // steps, both would have passed the check by then and both would write. If the stations
        // take turns, the first goes on alone after half a second.
        for (int i = 0; i < 100 && writing < 2; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return std::string();
    };
    for (const auto& requests : {std::pair(Request::Delete, Request::Delete),
                                 {Request::Change, Request::Change},
                                 {Request::Delete, Request::Change}}) {
        connection->execute("DELETE FROM CFUSUARI");
        for (const char* code : {"ANA", "LUIS"}) {
            SecUsuML keeper = administrator(code);
            keeper.clave = "CLAVE";
            qv::insert(keeper);
        }
        std::atomic<int> refusals = 0;
        const auto station = [&](const char* code, Request request) {
            // Each thread has its own connection and stores, as a separate station would.
            const auto own = database.open();
            qv::Stores stores;
            stores.business = own.get();
            qv::useStores(&stores);
            SecUsuML sec = stored(code);
            // For a change this gives up the right to the users; for a deletion the whole row
            // goes.
            sec.acceusu = false;
            // An exception that left the thread's function would end the whole program, so it is
            // caught here and reported as a failure.
            EXPECT_NO_THROW(refusals += storeUser(request, sec).why().starts_with("Nadie más"));
        };
        // Must follow the inserts and come before the threads: a count left from the last round
        // would let the first writer pass without waiting.
        writing = 0;
        std::thread one(station, "ANA", requests.first), other(station, "LUIS", requests.second);
        one.join();
        other.join();
        SecUsuML ana, luis;
        EXPECT_EQ(refusals, 1);
        // Comparing two truth values for difference demands that exactly one of them still keeps
        // the users.
        EXPECT_NE(findUser("ANA", ana) && ana.acceusu, findUser("LUIS", luis) && luis.acceusu) << "one is left";
    }
}

TEST_P(Users, ACopyHasTheRightsButNotTheSecrets) {
    SecUsuML ana = stored("ANA");
    ana.descrip = std::string(60, 'x');
    ana.accpre = "¿Perro?";
    ana.usuario_sms = ana.clave_sms = "sms";
    setAnswer(ana, "Fido");
    qv::update(ana);
    play([] { Usuarios(); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Agregar") || u.shows("Borrar"));
             u.shot("usuarios.png");
             const auto copy = [&](const char* code, const char* answer) {
                 u.click("Copiar");
                 u.type(code);
                 u.click("Aceptar");
                 EXPECT_EQ(u.message(), answer);
                 u.answer("Aceptar");
             };
             copy("", "No se indicó el nuevo usuario.");
             copy("ROS", "El usuario debe contener mínimo (4) caracteres.");
             // The blank at the end does not count, which leaves three characters.
             copy("ana ", "El usuario debe contener mínimo (4) caracteres.");
             copy("ROSA", "El usuario ROSA podrá entrar cuando tenga una clave.");
             // Codes are compared without regard to letter case, so this is the user just made.
             copy("rosa", "El usuario ROSA ya existe.");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Esc);
         });
    const SecUsuML rosa = stored("ROSA");
    // "Copia de " takes 9 characters, so 51 of the 60 x's fit and the text keeps its length of 60.
    EXPECT_EQ(rosa.descrip, "Copia de " + std::string(51, 'x'));
    EXPECT_TRUE(rosa.modifprecios);
    EXPECT_FALSE(rosa.accnomulk);
    EXPECT_FALSE(hasPassword(rosa) || hasQuestion(rosa));
    EXPECT_TRUE(rosa.usuario_sms.empty() && rosa.clave_sms.empty());
    CajaH cah;
    cah.codcaja = "ROSA";
    EXPECT_TRUE(qv::get(cah)) << "a cashier has a register";
}

TEST_P(Users, ThePortalKeepsThemWithTheOutsidePrograms) {
    payrollHere();
    // Receives the new password when the signed-in user changes her own; here that is ANA.
    std::string own;
    play([&] { UsuariosPortal(&own); },
         [&](User& u) {
             EXPECT_TRUE(u.shows("Total: 1"));
             u.click("Agregar");
             EXPECT_EQ(u.title(), "Agregando usuario");
             u.shot("usuario-portal.png");
             u.type("ros\n");
             EXPECT_EQ(u.message(), "El usuario debe contener mínimo (4) caracteres.");
             u.answer("Aceptar");
             u.type("rosamaria");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No ha indicado el nombre del usuario.") << "also when its field is passed over";
             u.answer("Aceptar");
             u.type("Rosa María\nclave1\n");
             u.click("¿Acceso a sistema velmondo?");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             u.click("Agregar");
             // Shares its first eight letters, ROSAMARI, with the user just added. The payroll
             // login is kept under those eight, so the two would collide.
             u.type("ROSAMARISOL\nOtra\nclave2\n");
             u.click("Aceptar");
             EXPECT_NE(u.message().find("8 caracteres"), std::string::npos);
             u.answer("Aceptar");
             u.click("Cancelar");
             u.row("Nombre de ANA");
             u.click("Modificar");
             u.click("Clave:");
             u.type("nueva");
             u.click("Aceptar");
             u.press(key::Esc);
         });
    EXPECT_EQ(own, "nueva");
    SecUsuML rosa = stored("ROSAMARIA");
    EXPECT_EQ(rosa.coduser, "rosamaria") << "as it was typed";
    EXPECT_TRUE(rosa.accvlmulk && rosa.actcliente) << "with the defaults of the table";
    EXPECT_EQ(rosa.zommrptdefault, 75);
    EXPECT_TRUE(passwordIs(rosa, "CLAVE1"));
    VwNomSec sec1;
    // The first eight characters of rosamaria in capitals.
    sec1.coduser = "ROSAMARI";
    ASSERT_TRUE(qv::get(sec1));
    EXPECT_EQ(sec1.clave, "CLAVE1");
    ZQCONUSU pwd;
    pwd.codusu = "ROSAMARIA";
    EXPECT_FALSE(qv::get(pwd)) << "this station has no accounting program";

    EXPECT_EQ(storeUser(Request::Delete, rosa).why(), "");
    EXPECT_FALSE(qv::get(sec1)) << "nobody keeps the login of a user who is gone";
}

TEST_P(Users, WhoMayNotChooseHasACustomerOfHisOwn) {
    SecUsuML luis = cashier();
    EXPECT_TRUE(change(luis, [](User& u) {
        u.click("Facturas");
        u.click("¿Seleccionar cliente?");
        u.click("Aceptar");
        // The refused Aceptar leads to the field that is missing: without the right to choose a
        // customer, the user needs a default one.
        EXPECT_EQ(u.focus(), "Cliente por defecto:");
        u.type("NADIE\n");
        EXPECT_EQ(u.message(), "Leyendo cliente . Error :El registro no se encuentra");
        u.answer("Aceptar");
        EXPECT_EQ(u.value("Cliente por defecto:"), "NADIE");
        u.press(key::Ctrl + 'H');  // what is stored
        // With the right back, the default customer may be empty again and the form can be
        // accepted.
        u.click("¿Seleccionar cliente?");
        u.click("Aceptar");
    }));
    EXPECT_EQ(stored("LUIS").valcliente, "");
}

TEST_P(Users, TheAnswerThatEverybodyKnowsDoesNotOutliveItsQuestion) {
    SecUsuML luis = cashier();
    // This shared pair counts as no question at all. Once a real question is typed, the form must
    // ask for a new answer instead of keeping KOVA.
    luis.accpre = luis.accres = "KOVA";
    qv::update(luis);
    EXPECT_TRUE(change(luis, [](User& u) {
        u.click("Pregunta secreta:");
        u.type("¿Perro?");
        u.click("Aceptar");
        EXPECT_EQ(u.message(), "No ha indicado la respuesta a la pregunta secreta.");
        u.answer("Aceptar");
        u.type("Fido");
        u.click("Aceptar");
    }));
    EXPECT_FALSE(answerIs(stored("LUIS"), "KOVA"));
}

TEST_P(Users, NoneIsHalfWritten) {
    payrollHere();
    // With this path set, storing a user also writes to ZQCONUSU, whose table is dropped next to
    // make that write fail. The user and the payroll login must then both be missing, whichever
    // was written before.
    dct->rutadatoscontab = "C:\\Contab";
    connection->execute(std::string("DROP TABLE ") + ZQCONUSU::description().stored);
    SecUsuML rosa = administrator("ROSA");
    EXPECT_THROW(storeUser(Request::Insert, rosa, "CLAVE"), qv::DbError);
    dct->rutadatoscontab = "";
    VwNomSec sec1;
    sec1.coduser = "ROSA";
    EXPECT_FALSE(findUser("ROSA", rosa) || qv::get(sec1));
}

}  // namespace shop
