// The main window for several users, with every procedure that the menu names.
#include <gtest/gtest.h>

#include <filesystem>
#include <utility>

#include "data/company/company.h"
#include "data/company/station.h"
#include "data/database/open.h"
#include "data/menu/text.h"
#include "data/tables/qfmenrpt.h"
#include "data/users/rights.h"
#include "data/users/tests/shop.h"
#include "data/users/user_presence.h"
#include "mainprog/frame.h"
#include "mainprog/opening.h"
#include "mainprog/utilities/utilities.h"
#include "reports/library.h"
#include "reports/reports.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/sale_settings.h"

using namespace ui;

namespace shop::mainprog {

namespace {

std::string ran;

void registerAll(const std::vector<MenuRow>& rows) {
    for (const MenuRow& row : rows) {
        registerAll(row.rows);
        const std::string name = row.procedure;
        if (!name.empty() && !procedureExists(name)) registerProcedure(name, [name] { ran = name; });
    }
}

struct Frame : testing::Test {
    // Runs once for all tests here, which therefore share one database and one registry; what a
    // test changes there, later ones see. The station file is saved before loadStation() reads it,
    // and the data folder is removed before openShop(), so the shop starts empty.
    static void SetUpTestSuite() {
        host::Ini station(host::programFolder() / "Quorvis.ini");
        station.set("Sistemas", "pais", "507");
        station.set("Sistemas", "Estacion", "01");
        ASSERT_TRUE(station.save());
        std::filesystem::remove_all(host::programFolder() / "Datos");
        loadStation();
        ASSERT_TRUE(openShop(qv::Session::current()));
        registerFrame();
        removeProcedure("CambioFecha");  // its stand-in opens no window
        // Has to follow registerFrame() and the removal above: procedures that are registered by
        // now are skipped.
        registerAll(menuText().root.rows);
        prepareWork();
        ParameML par = company();
        par.nombre = "Comercial Andina, S.A.";
        par.numfiscal = "155-702-1189 DV 44";
        qv::update(par);
    }
    // The first user in key order, who serves as the administrator.
    static SecUsuML boss() {
        SecUsuML sec;
        qv::first(sec, SecUsuML::keysec01);
        return sec;
    }
    /** A user with only these rights. */
    static void only(const char* code, std::initializer_list<bool SecUsuML::*> rights) {
        SecUsuML sec;
        sec.coduser = code;
        // The rights count only the first time a code is used. A user who exists already is loaded
        // with the rights he has, whatever the list says.
        if (!qv::get(sec)) {
            sec.prime();
            for (const auto right : rights) sec.*right = true;
            // Set again after prime(), so that the code holds whatever prime() puts into the
            // record.
            sec.coduser = code;
            // The tests type this password in small letters.
            sec.clave = "CLAVE";
            sec.zommrptdefault = 75;
            sec.descrip = std::string("Usuario ") + code;
            qv::insert(sec);
        }
        CargarPermisosUsuario(sec);
    }
    static void changeUsersBackAndForth();
};

}  // namespace

TEST_F(Frame, EverythingForAnAdministrator) {
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        u.shot("frame-administrator.png");
        EXPECT_EQ(u.focus(), "Facturación");
        u.press(key::Enter);
        EXPECT_EQ(std::exchange(ran, ""), "FACTURACIONCONINFO_EIP");
        u.press(key::F2);
        EXPECT_EQ(std::exchange(ran, ""), "CLIENTES_BRW");
        u.click("Datos generales");
        u.shot("frame-menu.png");
        u.click("Configuración");
        u.click("Parámetros generales");
        EXPECT_EQ(u.title(), "Parámetros Generales");
        u.click("Aceptar");
        // Accepting the parameters makes the frame open again, which puts the focus back on its
        // first tile.
        EXPECT_EQ(u.focus(), "Facturación") << "it opened anew";
        u.screen(1024, 768);
        u.shot("frame-1024.png");
        u.screen(1366, 768);
        u.press(key::Esc);  // does not end the program
        u.press(key::F10);
    });
}

TEST_F(Frame, OnlyWhatSellingNeedsForACashier) {
    only("LUCIA", {&SecUsuML::accvlmulk, &SecUsuML::accclientes, &SecUsuML::accfac, &SecUsuML::facfacturacion,
                   &SecUsuML::facpresupuesto, &SecUsuML::accproductos, &SecUsuML::accarc, &SecUsuML::acccxc});
    play(Main_Velmondo, [](User& u) {
        u.shot("frame-cashier.png");
        EXPECT_EQ(u.focus(), "Facturación");
        EXPECT_TRUE(u.shows("Cotizaciones"));
        EXPECT_FALSE(u.shows("Compras"));
        u.press(key::F7);
        // Holds only because the tests before leave ran empty.
        EXPECT_EQ(ran, "");
        u.press(key::F10);
    });
}

TEST_F(Frame, SaysWhoCanGiveModules) {
    only("NUEVO", {&SecUsuML::accvlmulk});
    play(Main_Velmondo, [](User& u) {
        u.shot("frame-empty.png");
        EXPECT_TRUE(u.shows("Todavía no tiene módulos asignados. Los puede activar: Usuario Demostracion."));
        u.press(key::F5);
        EXPECT_EQ(ran, "");
        u.click("Salir");
    });
    // The second half takes the right to maintain users from the administrator, so there is no
    // name left to show and the general wording appears.
    SecUsuML keeper = boss();
    keeper.acceusu = false;
    qv::update(keeper);
    play(Main_Velmondo, [](User& u) {
        EXPECT_TRUE(u.shows("Todavía no tiene módulos asignados. Los puede activar: quien mantenga los usuarios."));
        u.click("Salir");
    });
    // The database is shared, so the right is given back for the tests that follow.
    keeper.acceusu = true;
    qv::update(keeper);
}

// Run against two kinds of database. Pedro is loaded last, so the first change to Marta is a real
// one.
void Frame::changeUsersBackAndForth() {
    only("MARTA", {&SecUsuML::accvlmulk, &SecUsuML::acccxc});
    only("PEDRO", {&SecUsuML::accvlmulk, &SecUsuML::solofac});
    play(Main_Velmondo, [](User& u) {
        // Changes to the user, then compares tiles and keys with his rights. An empty name means
        // that the tile is hidden and the key starts nothing: Marta has "" for F5 and
        // CUENTASPORCOBRAR for F6.
        const auto takesOver = [&](const std::string& user, const char* byF5, const char* byF6) {
            u.press(key::Alt + 'U');
            // The code is typed in small letters, yet the status bar must show it in capitals.
            u.type(qv::lower(user) + "\nclave\n\n");
            EXPECT_NE(u.value("Estado").find(" Factor: 1 Usuario: " + user + " Ver: "), std::string::npos)
                << u.value("Estado");
            EXPECT_EQ(u.shows("Facturación"), *byF5 != 0);
            EXPECT_EQ(u.shows("Cuentas por cobrar"), *byF6 != 0);
            u.press(key::F5);
            EXPECT_EQ(std::exchange(ran, ""), byF5);
            u.press(key::F6);
            EXPECT_EQ(std::exchange(ran, ""), byF6);
        };
        takesOver("MARTA", "", "CUENTASPORCOBRAR");
        takesOver("PEDRO", "FACTURACIONCONINFO_EIP", "");
        // Marta comes a second time to show that nothing of Pedro's rights stays behind.
        takesOver("MARTA", "", "CUENTASPORCOBRAR");
        // Cancelling the change ends the program after the message, so no F10 is needed here.
        u.press(key::Alt + 'U');
        u.click("Cancelar");
        EXPECT_EQ(u.message(), "No seleccionó un nuevo usuario, el programa finalizará.");
        u.answer("Aceptar");
    });
}

TEST_F(Frame, EachUserGetsHisOwnAfterAChange) { changeUsersBackAndForth(); }

TEST_F(Frame, EachUserGetsHisOwnOnAServerToo) {
    const tests::Database server(qv::Dialect::mariadb);
    const auto connection = server.open();
    // The session works on the server from here on. It holds a plain pointer, so connection has to
    // live until the shop's own one is put back.
    qv::Connection* const own = std::exchange(qv::Session::current().stores.business, connection.get());
    openShopOn(*connection, {&QfMenRpt::description()});
    changeUsersBackAndForth();
    // Must come before the end of the test, when the server connection is destroyed.
    qv::Session::current().stores.business = own;
}

/** What is typed in one program stays there, but nobody goes on with it after its user has left another one. */
TEST_F(Frame, AsksForThePasswordOnceItsUserHasLeftAnotherProgram) {
    only("MARTA", {&SecUsuML::accvlmulk, &SecUsuML::acccxc});
    only("PEDRO", {&SecUsuML::accvlmulk, &SecUsuML::solofac});
    // Marta exists by now, so the empty list takes nothing from her; the call only makes her the
    // current user again.
    only("MARTA", {});
    notePresence();
    qv::Text<20> typed;
    // Stands in with a real window, to show that typed text survives the question. It refers to
    // the local variable typed, so it must be replaced before the test returns.
    registerProcedure("CUENTASPORCOBRAR", [&] {
        Window w("Cobros");
        w.entry("Monto:", typed);
        w.cancel("&Salir");
        w.run();
    });
    // Plays a second program by working in a copy of the session. Pedro's absence comes first and
    // must not matter to Marta's program; her own absence is what raises the question.
    const auto leaveTheOther = [] {
        qv::Session other(qv::Session::current());
        const qv::Session::Scope scope(other);
        glo->coduser = "PEDRO";
        noteAbsence();  // concerns only his own programs
        glo->coduser = "MARTA";
        noteAbsence();
    };
    // Waits in small steps, as the question comes by itself after a while. It gives up quietly
    // after 100 rounds, and the caller's next step then fails.
    const auto awaitQuestion = [](User& u) {
        for (int i = 0; i < 100 && u.title() != "Confirme su clave"; ++i) u.wait(100);
    };
    play(Main_Velmondo, [&](User& u) {
        u.press(key::F6);
        u.type("580");
        // Long enough for a question to appear if one came without an absence.
        u.wait(600);
        EXPECT_EQ(u.title(), "Cobros");
        leaveTheOther();
        awaitQuestion(u);
        EXPECT_EQ(u.title(), "Confirme su clave");
        u.shot("frame-absence.png");
        // A wrong password brings a message and leaves the question open.
        u.type("otra\n");
        EXPECT_EQ(u.message(), "Clave desconocida");
        u.answer("Aceptar");
        // Esc asks for confirmation, and No leads back to the question, so it cannot be dismissed
        // that way.
        u.press(key::Esc);
        u.answer("No");
        u.type("clave\n");
        EXPECT_EQ(u.title(), "Cobros");
        EXPECT_EQ(u.value("Monto:"), "580");
        u.wait(600);
        EXPECT_EQ(u.title(), "Cobros") << "once is enough";
        // A new absence asks again, even though the earlier one was answered.
        leaveTheOther();
        awaitQuestion(u);
        // Entering as another user gives up the open window: the frame returns with Pedro's tiles.
        u.click("Entrar con otro usuario");
        u.answer("Sí");
        u.wait(600);
        u.type("pedro\nclave\n\n");
        EXPECT_EQ(u.title(), "Menu Velmondo");
        EXPECT_TRUE(u.shows("Facturación"));
        u.press(key::F10);
    });
    // Puts a recorder back in place of the window that used the local text.
    registerProcedure("CUENTASPORCOBRAR", [] { ran = "CUENTASPORCOBRAR"; });
}

TEST_F(Frame, AboutGoesAtAnyClick) {
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        u.click("Ayuda"), u.click("Acerca de...");
        u.shot("about.png");
        u.type("x\n");
        // This is the company name that SetUpTestSuite() stored.
        u.click("Comercial Andina, S.A.");
        EXPECT_EQ(u.title(), "Menu Velmondo");
        u.press(key::F10);
    });
}

TEST_F(Frame, StaysOpenWhileTheDesignerIs) {
    VLMREPORTES_INIT();
    // F2 opens the report designer instead of the recorder.
    registerProcedure("CLIENTES_BRW", [] {
        reports::PrintRequest request;
        request.action = print::Request::design;
        request.file = reports::formatFile({}, "Factura");
        reports::runReport("", request);
    });
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        u.press(key::F2);
        // Read from the window, so the test does not depend on how the designer words its title.
        const std::string designer = u.title();
        EXPECT_NE(designer, "Menu Velmondo");
        // With the designer open, F10 must not end the frame.
        u.press(key::F10);
        EXPECT_EQ(u.title(), designer);
        u.press(key::Alt + key::F4);
        EXPECT_EQ(u.title(), "Menu Velmondo") << "the designer closes first";
        // The designer is closed by now, so the same keys end the frame.
        u.press(key::Alt + key::F4);
    });
    registerProcedure("CLIENTES_BRW", [] { ran = "CLIENTES_BRW"; });
    VLMREPORTES_KILL();
}

TEST_F(Frame, KeepsTheWindowsOfReportsInReach) {
    registerProcedure("CUENTASPORPAGAR", [] {
        // The window runs in the background, so the frame stays usable beside it. Its text lives
        // inside the inner lambda, as long as the window does.
        qv::runInBackground([] {
            qv::Text<20> typed = "texto";
            Window w("Listado");
            w.full();
            w.entry("Desde:", typed);
            w.run();
        });
    });
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        // The menu opens in a window of its own, so the script has to switch to the frame and then
        // to the menu.
        const auto choose = [&](const char* menu, const char* item) {
            u.other("Menu Velmondo");
            u.click(menu);
            u.other("Menú");
            u.click(item);
        };
        u.press(key::F8);
        u.wait(1200);  // the bar follows with the clock
        choose("Editar", "Cortar");
        // Cutting from the frame's menu must reach the field of the other window: its text is
        // gone.
        EXPECT_EQ(u.value("Desde:"), "");
        choose("Ventanas", "Horizontal");
        choose("Ventanas", "Cascada");
        u.shot("frame-windows.png");
        choose("Ventanas", "Arreglas Iconos");
        u.other("Menu Velmondo");
        u.press(key::Alt + 'F');  // after which the frame opens anew
        // This click lies over the frame. ran must still hold the name left by Alt+F, or a tile
        // beneath would have been started.
        u.other("Listado");
        u.click("Desde:");
        EXPECT_EQ(ran, "CambioFecha") << "the click did not reach a tile";
        u.press(key::Esc);
        u.press(key::F10);
    });
    // This test leaves a name in ran, and others expect it empty.
    ran.clear();
}

TEST_F(Frame, TheProcessingDateChangesOnlyForAUserWithTheRight) {
    // Replaces the recorder for CambioFecha by the real procedure.
    registerUtilities();
    // Saved because the date is shared by all tests in the program.
    const qv::Date before = dct->fechaproceso;
    only("PABLO", {&SecUsuML::accvlmulk});
    play(Main_Velmondo, [](User& u) {
        u.press(key::Alt + 'F');
        // Without the right, the key opens no window.
        EXPECT_EQ(u.title(), "Menu Velmondo");
        u.press(key::F10);
    });
    only("ROSA", {&SecUsuML::accvlmulk, &SecUsuML::modiffec});
    play(Main_Velmondo, [](User& u) {
        u.press(key::Alt + 'F');
        // The first Enter leaves the date, the second accepts it.
        u.type("15/03/2026\n\n");
        u.press(key::F10);
    });
    // The new date must also reach the rules by which sales are made.
    EXPECT_EQ(sales::SaleRules::now().date, qv::Date(2026, 3, 15));
    dct->fechaproceso = before;
    CargarPermisosUsuario(boss());
    // The recorder returns, since other tests expect this name in ran.
    registerProcedure("CambioFecha", [] { ran = "CambioFecha"; });
}

TEST_F(Frame, TellsOfAReportWhoseFileIsGone) {
    VLMREPORTES_INIT();
    QfMenRpt rpt;
    // A menu entry for a report whose file does not exist; only choosing it brings the message.
    rpt.nivelmenurpt = 15, rpt.nivelprocedimientorpt = "9", rpt.menproc = "Perdido";
    rpt.nomrptcorto = "perdido.rpt", rpt.nomrptlargo = "perdido.rpt";
    qv::insert(rpt);
    prepareWork();  // a station that knew of no reports learns of them
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        u.click("Reportes"), u.click("Archivo de Clientes"), u.click("Perdido");
        EXPECT_NE(u.message().find("perdido.rpt"), std::string::npos) << u.message();
        u.answer("Aceptar");
        u.press(key::F10);
    });
    VLMREPORTES_KILL();
}

TEST_F(Frame, TellsOnceOfANotificationServiceThatIsAway) {
    // Changes the stored company, so the service must be switched off again at the end.
    const auto useService = [](bool yes) {
        ParameML par = company();
        par.activarveltovigral = yes;
        par.idveltovigral = 7, par.hostnotify = "http://127.0.0.1", par.puertonotify = 1;
        qv::update(par);
    };
    useService(true);
    CargarPermisosUsuario(boss());
    play(Main_Velmondo, [](User& u) {
        // The logon fails while the frame is already open, so the message is awaited in up to 100
        // short steps.
        for (int i = 0; i < 100 && u.message().empty(); ++i) u.wait(100);
        EXPECT_EQ(u.message(), "Ocurrió un error al tratar de iniciar sesión del Velto vigral. Error: -1");
        u.answer("Aceptar");
        // F10 must end the frame at once; a second message would stand in its way.
        u.press(key::F10);
    });
    useService(false);
}

}  // namespace shop::mainprog
