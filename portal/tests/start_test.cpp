// The entry portal as its user meets it: first start, sign-in, programs, agenda, contacts.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "data/company/company.h"
#include "data/company/station.h"
#include "data/users/passwords.h"
#include "data/users/portal_sign_in.h"
#include "data/users/store.h"
#include "portal/agenda.h"
#include "portal/credentials.h"
#include "portal/portal.h"
#include "portal/tests/forget.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "tests/support/mariadb.h"

using namespace ui;

namespace shop::portal {

namespace {

class Start : public testing::TestWithParam<qv::Dialect> {
  protected:
    // The data and the station file are cleared before each test, so every one begins as a first
    // start. Under SQLite the set-up ends there; under MariaDB a database and an account that may
    // use it are made as well.
    void SetUp() override {
        forgetData();
        std::filesystem::remove_all(station);
        if (GetParam() != qv::Dialect::mariadb) return;
        database = std::make_unique<tests::Database>(GetParam());
        // Accounts belong to the server and not to a database, so one made by an earlier test may
        // still be there; without IF NOT EXISTS the next test would fail here.
        database->open()->execute("CREATE USER IF NOT EXISTS 'portal'@'%' IDENTIFIED BY 'secreto'");
        // MariaDB takes a name in double quotes as an identifier only under ANSI_QUOTES, so this
        // statement relies on a connection that has that mode on.
        database->open()->execute("GRANT ALL ON \"" + database->server().database + "\".* TO 'portal'@'%'");
    }
    // The stores are let go here, while the database still exists: gtest destroys the fixture, and
    // the database member with it, only after TearDown().
    void TearDown() override {
        forgetUser();
        qv::Session::current().stores = {};
        std::filesystem::remove_all(station);
    }

    // Runs prepareStation() as the program and the script as its user, and hands back what
    // prepareStation() returned. That is false when the user cancels, so tests assert true before
    // they go on to portal().
    static bool begin(Hook<void(User&)> script) {
        bool ready = false;
        qv::Session::current().stores = {};  // another start of the program
        play([&] { ready = prepareStation(); }, std::move(script));
        return ready;
    }
    /** Answers the first question for this kind of database. */
    void answer(User& u) {
        // This choice decides the country, and with it the tax name, currency and rate that
        // AsksOnceAndKnowsTheCountry checks. Both kinds of database need it.
        u.type("P");
        if (database) {
            const qv::Server& server = database->server();
            u.click("En un servidor");
            u.click("Server :");
            // Each tab moves on to the next field, so the order must follow the form: server,
            // database, user, password, driver, port. The user and password are those of the
            // account made in SetUp().
            u.type(server.server + "\t" + server.database + "\tportal\tsecreto\t" + server.driver + "\t" + server.port);
        }
        u.click("Aceptar");
    }
    /** Signs the first user in, who keeps his password. */
    static void enter(User& u) {
        const FirstUser first = firstUser();
        u.type(first.code + "\n" + first.password + "\n\n");
        u.answer("Aceptar");
        u.click("Cancelar");
    }
    // Opens the file anew at each call, so it sees what is on disk now. A missing key gives
    // "(none)", which lets a test tell that a key was not written, as with CanTMenu.
    static std::string setting(const char* key) { return host::Ini(station).get("Sistemas", key, "(none)"); }
    // One whole run of the program: the portal window opens only if the station is ready and
    // somebody signed in. The script therefore starts at the sign-in and has to leave the portal
    // itself, or play() would have a window still open.
    static void portal(Hook<void(User&)> script) {
        play(
            [] {
                Portal portal;
                if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
            },
            std::move(script));
    }

    // Null under SQLite; the tests use it as the switch between the two kinds of database.
    std::unique_ptr<tests::Database> database;
    inline static const std::filesystem::path station = host::programFolder() / "Quorvis.ini";
};

}  // namespace

// With the empty prefix the names come out as Start.TilesFollowTheUser/SQLite and the like, which
// is the form to use in a test filter.
INSTANTIATE_TEST_SUITE_P(, Start, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb),
                         [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; });

// Cancelling must leave no file behind, answering must fill in the settings of the country, and a
// start after that must neither ask nor change a byte of the file.
TEST_P(Start, AsksOnceAndKnowsTheCountry) {
    EXPECT_FALSE(begin([](User& u) { u.click("Cancelar"); }));
    EXPECT_FALSE(std::filesystem::exists(station)) << "nothing was written";
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    EXPECT_EQ(company().idimpuesto, "ITBMS");
    EXPECT_EQ(glo->moneda, "Balboa");
    EXPECT_EQ(setting("pais"), "507");
    EXPECT_EQ(setting("IVAA"), "7.00");
    EXPECT_EQ(setting("Copias"), "1");
    EXPECT_EQ(setting("CanTMenu"), "(none)");
    const auto written = host::readFile(station);
    ASSERT_TRUE(begin([](User&) {})) << "the next start asks nothing";
    EXPECT_EQ(host::readFile(station), written);

    // A second station of the shop knows the way to the data, and is asked for the country alone
    if (!database) return;
    // Only the country and its tax rate are taken out; the way to the server stays, so the
    // questions about it must not come up again.
    host::Ini other(station);
    other.remove("Sistemas", "pais");
    other.remove("Sistemas", "IVAA");
    ASSERT_TRUE(other.save());
    ASSERT_TRUE(begin([](User& u) {
        EXPECT_FALSE(u.shows("En un servidor") || u.shows("Server :"));
        u.type("P");
        u.click("Aceptar");
    }));
    EXPECT_EQ(setting("IVAA"), "7.00");
}

TEST_P(Start, WrongWaysToTheDataAreToldAndNotWritten) {
    if (!database) {
        // One overlong line of brackets, a line with neither key nor value and bytes that are not
        // UTF-8 come before the real section. The server's name must still be read and offered in
        // the form.
        std::ofstream(station) << std::string(3000, '[') << "\n=\n\xff\xfe garbage\n[Sistemas]\nserver=nadie.invalid\n";
        EXPECT_FALSE(begin([](User& u) {
            EXPECT_EQ(u.value("Server :"), "nadie.invalid");
            u.click("Cancelar");
        }));
        return;
    }
    EXPECT_FALSE(begin([this](User& u) {
        u.click("En un servidor");
        u.click("Server :");
        // The driver does not exist, so the connection fails and a message comes. The form stays
        // open behind it, which is why the script can go on to change the server.
        u.type("127.0.0.1\tbase\tportal\tfalsa\tNo Hay\t1");
        u.shot("portal-servidor.png");
        u.click("Aceptar");
        EXPECT_NE(u.message(), "");
        u.answer("Aceptar");
        u.click("Server :");
        u.type(database->server().server + "x");
        // Leaving the field is what makes the new server count; the password typed for the earlier
        // one is then gone.
        u.press(key::Tab);
        EXPECT_EQ(u.value("Password :"), "") << "it belongs to the other server";
        u.click("Cancelar");
    }));
    EXPECT_FALSE(std::filesystem::exists(station));

    // A pulled cable: whoever knows the database's own password may mend the settings
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    host::Ini broken(station);
    // Everything but the port is still right, so the password to be given below can be checked
    // against the one in the file although the server is out of reach.
    broken.set("Sistemas", "port", "1");
    ASSERT_TRUE(broken.save());
    EXPECT_FALSE(begin([](User& u) {
        EXPECT_NE(u.message().find("¿Desea revisar los datos de conexión?"), std::string::npos);
        u.answer("Sí");
        // A wrong password brings a message and another try; only the right one opens the form,
        // which then shows the broken port.
        u.type("otra\n\n");
        u.answer("Aceptar");
        u.type("secreto\n\n");
        EXPECT_EQ(u.value("Port :"), "1");
        u.click("Cancelar");
    }));
}

TEST_P(Start, FromTheClosedPortalByKeyboardAlone) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    portal([](User& u) {
        enter(u);
        EXPECT_EQ(u.focus(), "Velmondo");
        u.press(key::Tab);
        EXPECT_EQ(u.focus(), "Usuarios");
        // The cards stand in the order Usuarios, Agenda, Contactos, Salir, so three steps down
        // reach the last. An SMS card would come before Salir and make it four.
        u.press(key::Down), u.press(key::Down), u.press(key::Down);
        EXPECT_EQ(u.focus(), "Salir");
        u.press(key::Enter);
        EXPECT_EQ(u.message(), "¿Seguro desea salir de la aplicación?");
        u.answer("No");

        // Answering No left the portal open. Now the change of user is begun and given up with
        // Esc, which ends the program after its message.
        u.press(key::Alt + 'U');
        u.press(key::Esc);
        EXPECT_EQ(u.message(), "No seleccionó un nuevo usuario, el programa finalizará.");
        u.answer("Aceptar");
    });
}

TEST_P(Start, TilesFollowTheUser) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    SecUsuML sec;
    ASSERT_TRUE(findUser(firstUser().code, sec));
    // The rights are taken away in the stored record before the portal starts, so the sign-in
    // already reads them as refused.
    sec.accvlmulk = sec.acceusu = false;
    qv::update(sec);
    portal([](User& u) {
        const FirstUser first = firstUser();
        u.type(first.code + "\n" + first.password + "\n\n");
        u.answer("Aceptar");
        u.click("Cancelar");
        // The focus starts on the main program's card. It is only muted without the right and can
        // still be pressed, so the refusal comes as a message.
        u.press(key::Enter);
        EXPECT_EQ(u.message(), "Ud. no tiene acceso al sistema velmondo.");
        u.answer("Aceptar");
        u.click("Usuarios");
        EXPECT_EQ(u.message(), "Ud. no tiene acceso al mantenimiento de usuarios.");
        u.answer("Aceptar");
        EXPECT_FALSE(u.shows("Contabilidad") || u.shows("SMS"));
        u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Start, NotesAndContactsAreEachUsersOwn) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    const std::string today = qv::show(qv::Date::today(), "d06");
    portal([&](User& u) {
        enter(u);
        u.click("Agenda");
        u.click("Agregar");
        EXPECT_EQ(u.value("Fecha:"), today);
        u.type("Llamar al banco\t ");
        u.click("Aceptar");
        ASSERT_EQ(u.rows(), 1);
        const std::string month = u.value("Mes");
        u.click("Mes");
        // Takes a month that is surely not the present one: 3 in February, otherwise 2. The
        // selected day moves with it, and today's note drops out of the list.
        u.type(month == "2" ? "3\t" : "2\t");
        EXPECT_EQ(u.rows(), 0) << "the notes are those of the marked day";
        u.click("Agregar");
        // In a date shown with "d06" the month is the fourth and fifth character, after a
        // two-digit day and its separator. A new note must start on the selected day and not on
        // today.
        EXPECT_EQ(u.value("Fecha:").substr(3, 2), month == "2" ? "03" : "02");
        u.click("Cancelar");
        u.shot("portal-agenda.png");
        u.screen(1024, 768);
        u.shot("portal-agenda-1024.png");
        u.screen(1366, 768);
        u.click("Volver");
        u.click("Contactos");
        EXPECT_EQ(u.focus(), "") << "its list";
        for (const char* name : {"Zulay", "Ana", "Marta"}) {
            u.click("Agregar");
            u.type(std::string(name) + "\nEmpresa de " + name + "\n6612-0000");
            u.click("Aceptar");
        }
        u.click("Buscar:");
        // Lower case finds "Marta", and the list moves to her row.
        u.type("mar");
        EXPECT_TRUE(u.row().starts_with("Marta"));
        u.shot("portal-contactos.png");
        // Enter takes the focus from the search field to the list, so that Delete works on the row
        // found and not on the text.
        u.type("\n");
        u.press(key::Delete);
        u.answer("Sí");
        EXPECT_EQ(u.rows(), 2);
        // Esc leads back to the cards; Salir is one of them and cannot be clicked while a panel
        // shows.
        u.press(key::Esc);
        u.click("Salir");
        u.answer("Sí");
    });
    portal([&](User& u) {
        enter(u);
        EXPECT_EQ(u.message(), "Tiene notificación de mensaje. Desea verlo?");
        u.answer("Sí");
        EXPECT_EQ(u.message(), "Fecha: " + today + "|Mensaje: Llamar al banco");
        u.answer("Aceptar");
        // Closing the user list makes the portal build a new window. The reminder belongs to the
        // first window of a run, so it must not come again.
        u.click("Usuarios"), u.click("Cerrar");
        EXPECT_EQ(u.message(), "") << "once at each start";
        u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Start, TellsHowToGetInUntilSomebodyHas) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    const auto unused = host::readFile(station);
    // The station file is put back after the first round, so in the second one only the shop's
    // data can tell that somebody has signed in. The hint must be gone all the same.
    for (const bool first : {true, false}) {
        portal([&](User& u) {
            EXPECT_EQ(u.shows("Para empezar: usuario KOVA, clave KOVA"), first);
            enter(u);
            u.click("Salir");
            u.answer("Sí");
        });
        host::replaceFile(station, *unused);  // a further station, where nobody has signed in yet
    }
}

TEST_P(Start, NeverTellsAPasswordOfTheShopsChoice) {
    // Written before the first start, because the first user gets his password while the data are
    // made.
    std::ofstream(station) << "[Sistemas]\r\nPrimeraClave=NUESTRA\r\n";
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    portal([](User& u) {
        // The usual password is looked for as well: here it would not let anybody in, so showing
        // it would mislead.
        for (const std::string password : {"NUESTRA", "KOVA"})
            EXPECT_FALSE(u.shows("Para empezar: usuario KOVA, clave " + password));
        u.type("KOVA\nNUESTRA\n\n");
        u.answer("Aceptar");
        u.click("Cancelar");
        u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Start, OtherDataAreSignedInToAtOnce) {
    if (!database) return;
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    ParameML par = company();
    // The new name appears as the title, which tells whether the server's data or this computer's
    // are in use.
    par.nombre = "La del servidor";
    qv::update(par);
    portal([](User& u) {
        const FirstUser first = firstUser();
        // Starts by checking that the title is still the server's. The second call thereby also
        // proves that the cancelled first one changed nothing.
        const auto toThisComputer = [&](const char* button) {
            EXPECT_EQ(u.title(), "La del servidor");
            u.press(key::Ctrl + 'M');
            EXPECT_EQ(u.title(), "Autorización");
            u.type(first.code + "\n" + first.password + "\n");
            u.click("En este equipo");
            u.click(button);
        };
        toThisComputer("Cancelar");
        toThisComputer("Aceptar");
        // The local data carry the demonstration company's name, and the sign-in shows it without
        // another start of the program.
        EXPECT_EQ(u.title(), "Empresa para Demostración");
        u.press(key::Esc);
    });
    EXPECT_EQ(setting("server"), "");
}

TEST_P(Start, AMessageThatDidNotGoIsNotCalledSent) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    host::Ini file(station);
    // Set after the station is prepared and before the portal is built, since the SMS card and its
    // panel are made only if messages can be sent. Nothing is expected to answer at port 1, so the
    // sending fails.
    file.set("Sistemas", "ServidorSMS", "http://127.0.0.1:1/");
    ASSERT_TRUE(file.save());
    portal([](User& u) {
        enter(u);
        u.click("SMS");
        EXPECT_EQ(u.focus(), "Prefijo movil:");
        // The tab leaves the prefix at 414 and goes on to the number.
        u.type("\t5550123");
        u.click("Enviar");
        EXPECT_EQ(u.message(), "No indicó ningún mensaje para enviar..");
        u.answer("Aceptar");
        // No click is needed first: sendTextMessage() puts the focus on the text before it refuses
        // an empty one.
        u.type("Hola");
        u.click("Enviar");
        u.answer("Sí");
        EXPECT_TRUE(u.message().starts_with("El mensaje al 414 5550123 no se envió")) << u.message();
        u.answer("Aceptar");
        u.click("Volver"), u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Start, AChangeOfUserInTheMainProgramLocksThePortalWhateverIsOpen) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    portal([](User& u) {
        enter(u);
        u.click("Usuarios");
        // Ends the sign-in from outside while the user list is open. Both that window and the
        // portal have to close before the sign-in shows.
        endPortalSignIn();
        // The sign-in is noticed as ended only after a while, so the test looks up to 50 times and
        // stops as soon as the user field has the focus.
        for (int i = 0; i < 50 && u.focus() != "Usuario"; ++i) u.wait(100);
        EXPECT_EQ(u.focus(), "Usuario");
        enter(u);
        // Were the new sign-in not to hold, the portal would lock again during this pause and
        // Salir could not be clicked.
        u.wait(400);
        u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Start, ChangesMadeInTheMainProgramHoldInThePortal) {
    ASSERT_TRUE(begin([this](User& u) { answer(u); }));
    portal([](User& u) {
        enter(u);
        qv::Session::current().stores.business->execute("UPDATE CFPARAME SET NOMBRE='Ferretería Sol'");
        // The portal rereads the company only when its window has been come back to, and does so
        // in its timer; hence the repeated looks below.
        u.comeBack();
        const auto isRenamed = [&] { return u.value("Estado").starts_with("Cliente: Ferretería Sol "); };
        for (int i = 0; i < 50 && !isRenamed(); ++i) u.wait(100);
        EXPECT_TRUE(isRenamed()) << u.value("Estado");
        // The portal still holds the rights from the sign-in. The refusal shows that it rereads
        // them when the card is pressed.
        qv::Session::current().stores.business->execute("UPDATE CFUSUARI SET ACCEUSU=0");  // at another station
        u.click("Usuarios");
        EXPECT_EQ(u.message(), "Ud. no tiene acceso al mantenimiento de usuarios.");
        u.answer("Aceptar");
        u.click("Salir");
        u.answer("Sí");
    });
}

// A day that the new month lacks becomes its last one, as 31 January becomes 28 February. The
// arrows in the agenda pass month 0 or 13 at the ends of the year, which must give December and
// January of the same year.
TEST(Agenda, TheSelectedDayMovesAlong) {
    const qv::Date last(2025, 1, 31);
    EXPECT_EQ(inMonth(last, 2), qv::Date(2025, 2, 28));
    EXPECT_EQ(inMonth(last, 0), qv::Date(2025, 12, 31)) << "months go round within the year";
    EXPECT_EQ(inMonth(qv::Date(2025, 12, 5), 13), qv::Date(2025, 1, 5));
    EXPECT_EQ(inYear(qv::Date(2024, 2, 29), 2025), qv::Date(2025, 2, 28));
}

}  // namespace shop::portal
