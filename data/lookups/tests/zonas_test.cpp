/*
 * Plays the zone lists and the zone form against both databases, with scripted users who add,
 * change, delete, choose and look up zones. Within a script, direct calls to the store act as
 * another station that changes rows behind the open window. Some tests put a Flaky connection
 * between the session and the real one, to lose the connection before or after a commit. What the
 * user sees is checked during the play, and what was stored or returned is mostly checked after
 * it.
 */
#include "data/lookups/lookups.h"

#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/browse.h"
#include "tests/support/empty_shop.h"
#include "tests/support/flaky.h"

using namespace ui;

namespace shop {

namespace {

// Gives each test the zones 01 Centro, 02 Norte and 03 Sur, whose order by code and by name is the
// same. The row counts and highlights expected below rest on these three.
class ZonesOn : public tests::OnBoth {
  protected:
    ZonesOn() {
        create({"Zonas"});
        add("01", "Centro");
        add("02", "Norte");
        add("03", "Sur");
    }

    // Stores a zone without any window. It is static so that scripts without captures can call it
    // too, as another station would.
    static void add(const char* code, const char* name) {
        Zonas zon;
        zon.codzon = code;
        zon.nombre = name;
        qv::insert(zon);
    }
    // Answers "none" for a code that is not stored, which keeps a deleted zone apart from one with
    // an empty name.
    static std::string nameOf(const char* code) {
        Zonas zon;
        zon.codzon = code;
        return qv::get(zon) ? zon.nombre.str() : "none";
    }
};

}  // namespace

ON_BOTH_DATABASES(ZonesOn);

TEST_P(ZonesOn, AreAddedChangedAndDeleted) {
    Zonas zon;
    play([&] { EXPECT_TRUE(Zonas_Brw(Request::Change, zon)); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 3);
             EXPECT_FALSE(u.shows("Seleccionar"));
             u.click("Agregar");
             EXPECT_EQ(u.title(), "Datos zona");
             u.type("03\tOeste");
             u.click("Aceptar");
             EXPECT_NE(u.message(), "") << "the code exists";
             u.answer("Aceptar");
             EXPECT_EQ(u.value("Nombre:"), "Oeste") << "what was typed stays";
             EXPECT_EQ(u.focus(), "Código:");
             // The refused code has the focus, so typing replaces 03 while the name stays. 00
             // sorts before 01, so the highlight has to move to the top to follow the new row.
             u.type("00");
             u.click("Aceptar");
             EXPECT_EQ(u.title(), "Zonas");
             EXPECT_EQ(u.row(), "00\tOeste") << "the new row is highlighted";
             EXPECT_EQ(u.rows(), 4);

             // The last row is 03 Sur, and Enter opens it for changing.
             u.press(key::End);
             u.press(key::Enter);
             EXPECT_EQ(u.focus(), "Nombre:") << "the code of a stored row is fixed";
             u.type("Sureste");
             // Ctrl+H brings in this field's value from the record saved before, the new zone 00,
             // and not the stored name Sur.
             u.press(key::Ctrl + 'H');
             EXPECT_EQ(u.value("Nombre:"), "Oeste") << "as saved last";
             u.type("Sureste");
             u.click("Aceptar");
             EXPECT_EQ(u.row(), "03\tSureste");

             u.click("Modificar");
             u.type("Nada");
             u.press(key::Esc);
             EXPECT_EQ(u.row(), "03\tSureste");

             u.click("Borrar");
             EXPECT_EQ(u.message(), "¿Desea borrar 03 Sureste?");
             // Enter takes the default button, so the row must still be there for the Delete key
             // that follows.
             u.press(key::Enter);
             EXPECT_EQ(u.rows(), 4) << "No is the default";
             u.press(key::Delete);
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 3);
             // The deleted row was the last one, so the highlight falls back to the row before it.
             EXPECT_EQ(u.row(), "02\tNorte");
             u.press(key::Esc);
         });
    EXPECT_EQ(nameOf("03"), "none");
    EXPECT_EQ(nameOf("00"), "Oeste");
}

TEST_P(ZonesOn, AreChosen) {
    Zonas zon;
    zon.codzon = "02";
    play([&] { EXPECT_TRUE(Zonas_Brw(Request::Select, zon)); },
         [](User& u) {
             EXPECT_EQ(u.row(), "02\tNorte") << "the list opens at the code of the caller";
             // Typing goes to the search field without a click on it first.
             u.type("03");
             EXPECT_EQ(u.value("Buscar:"), "03");
             u.press(key::Enter);
         });
    EXPECT_EQ(zon.nombre, "Sur");

    play([&] { EXPECT_FALSE(Zonas_Brw(Request::Select, zon)); },
         [](User& u) {
             // Moving to 01 Centro before leaving makes the check below meaningful: the caller's
             // record must still hold 03 Sur and not the row highlighted last.
             u.press(key::Home);
             u.click("Salir");
         });
    EXPECT_EQ(zon.nombre, "Sur") << "a cancelled choice changes nothing";
}

TEST_P(ZonesOn, AreAskedForByTheirCode) {
    qv::Text<4> code = "01";
    Zonas zon;
    play(
        [&] {
            Window w("Cliente");
            w.entry("Zona:", code).lookup(zon, Zonas_Brw);
            w.ok();
            EXPECT_TRUE(w.run());
        },
        [&](User& u) {
            EXPECT_EQ(zon.nombre, "Centro") << "the name of the stored code stands beside it";
            // The Enter leaves the field, which looks the code up and fills zon. No list opens,
            // because 02 exists.
            u.type("02\n");
            EXPECT_EQ(zon.nombre, "Norte");
            u.click("Zona:");
            u.type("99\n");
            EXPECT_EQ(u.title(), "Zonas") << "an unknown code opens the list";
            u.press(key::Esc);
            EXPECT_EQ(u.focus(), "Zona:");
            EXPECT_EQ(u.value("Zona:"), "") << "and must be mended";
            u.press(key::F2);
            u.row("Sur");
            u.press(key::Enter);
            EXPECT_EQ(code, "03");
            u.click("Aceptar");
        });
}

TEST_P(ZonesOn, TheListOfACodeFieldActsOnItsHighlightedRow) {
    // The field is empty here, so the list opens with its first row, 01, highlighted.
    qv::Text<4> code;
    Zonas zon;
    play(
        [&] {
            Window w("Cliente");
            w.entry("Zona:", code).lookup(zon, Zonas_Brw);
            // This opens the list by a direct call instead of through the field's lookup, and both
            // ways have to return to the same window.
            w.on(key::F3, [&] { EXPECT_TRUE(Zonas_Brw(Request::Select, zon)); });
            w.ok();
            w.run();
        },
        [&](User& u) {
            u.press(key::F3), u.press(key::Enter);
            EXPECT_EQ(u.title(), "Cliente") << "also when the window opens the list by itself";
            u.press(key::F2), u.press(key::Enter);
            EXPECT_EQ(code, "01") << "chosen without moving the highlight";
            // The field now holds 01, and the list opens there. The highlight is then moved to
            // Sur, so a deletion that went by the field's code would remove Centro instead.
            u.click("Zona:"), u.press(key::F2);
            u.row("Sur"), u.click("Borrar"), u.answer("Sí");
            EXPECT_EQ(u.lines(), (std::vector<std::string>{"01\tCentro", "02\tNorte"})) << "not the row of the field";
            u.press(key::Esc);
            u.click("Aceptar");
        });
}

TEST_P(ZonesOn, KeepWhatAnotherStationStored) {
    Zonas zon;
    play([&] { Zonas_Brw(Request::Change, zon); },
         [](User& u) {
             u.click("Modificar");
             u.type("Mío");
             // While the form is open, another station changes the name, which this user is also
             // changing, and clase, which the form does not show.
             Zonas other;
             other.codzon = "01";
             qv::get(other);
             other.nombre = "Suyo";
             other.clase = "A";
             qv::update(other);
             u.click("Aceptar");
             // The first save is refused and tells the name stored meanwhile. Saving again then
             // goes through, as the user has seen what it replaces.
             EXPECT_NE(u.message().find("Suyo"), std::string::npos) << u.message();
             u.answer("Aceptar");
             EXPECT_EQ(u.value("Nombre:"), "Mío");
             u.click("Aceptar");
             EXPECT_EQ(u.row(), "01\tMío");
             u.press(key::Esc);
         });
    Zonas stored;
    stored.codzon = "01";
    ASSERT_TRUE(qv::get(stored));
    EXPECT_EQ(stored.nombre, "Mío");
    EXPECT_EQ(stored.clase, "A") << "fields that this form did not change are left alone";
}

TEST_P(ZonesOn, AreDoneWhenOnlyTheAnswerWasLost) {
    // A reference to the session's own pointer, so assigning to it sends the session's later store
    // calls through the Flaky wrapper. The wrapper is local to the test, so the real connection
    // has to be put back before the test ends.
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    Zonas zon;
    play([&] { Zonas_Brw(Request::Change, zon); },
         [&](User& u) {
             // Saves when the row is committed but the connection drops before the answer arrives:
             // the user sees a message, although the zone is stored. With the connection back, the
             // second click must recognise the form's own row and finish without a message, for a
             // new zone as well as for a changed one.
             const auto saveTwice = [&] {
                 line.cutAfterCommit = true;
                 u.click("Aceptar");
                 EXPECT_NE(u.message(), "");
                 line.down = false;
                 u.answer("Aceptar"), u.click("Aceptar");
                 EXPECT_EQ(u.message(), "");
             };
             u.click("Agregar");
             u.type("04\tOeste");
             saveTwice();
             EXPECT_EQ(u.row(), "04\tOeste");
             u.click("Modificar");
             u.type("Este");
             saveTwice();
             EXPECT_EQ(u.row(), "04\tEste");
             u.click("Agregar");
             // Zone 04 was stored by an earlier form. Only the form whose own answer was lost may
             // take an existing row for its own.
             u.type("04\tOtra");
             u.click("Aceptar");
             EXPECT_NE(u.message(), "") << "another zone with the same code is refused as ever";
             u.answer("Aceptar"), u.press(key::Esc);
             u.click("Agregar");
             u.type("05\tSur");
             line.cutAfterCommit = true;
             u.click("Aceptar"), u.answer("Aceptar");
             line.down = false;
             // Here the user changes the name between the two attempts. The first attempt already
             // stored Sur, so the form says so and the list shows Sur, not Sureste.
             u.click("Nombre:"), u.type("Sureste");
             u.click("Aceptar");
             EXPECT_TRUE(u.message().starts_with("Este registro ya se había guardado")) << "without the change";
             u.answer("Aceptar");
             EXPECT_EQ(u.row(), "05\tSur");
             u.press(key::Esc);
         });
    business = &line.real;
}

/** The form answers with what it stored, although its user typed another zone's code afterwards. */
TEST_P(ZonesOn, AreNotTakenForAnotherWhenTheAnswerWasLost) {
    create({"Vendedores"});
    add("07", "De otra estación");
    Zonas zon;
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    play(
        [&] {
            Form w("Datos zona", Request::Insert, zon);
            w.entry("Código:", zon.codzon);
            w.entry("Nombre:", zon.nombre);
            w.save("&Aceptar", [&] {
                // Two rows go in within one transaction, with the seller first. The second attempt
                // therefore meets the stored seller 88 before it comes to the zone.
                qv::inTransaction([&] {
                    Vendedores ven;
                    ven.codven = "88";
                    qv::insert(ven);
                    qv::insert(zon);
                });
                return true;
            });
            EXPECT_TRUE(w.run());
        },
        [&](User& u) {
            u.type("06\tOeste");
            line.cutAfterCommit = true;
            u.click("Aceptar"), u.answer("Aceptar");
            line.down = false;
            // 07 belongs to the zone added above. Were the lost save looked up by the code now in
            // the form, that zone would be taken for the one stored here.
            u.click("Código:"), u.type("07");
            u.click("Aceptar"), u.answer("Aceptar");
        });
    business = &line.real;
    // The record is back to 06 Oeste, the values of the attempt that was committed, and the typed
    // 07 is gone.
    EXPECT_EQ(zon.codzon + " " + zon.nombre, "06 Oeste");
}

/** In the list that is typed into, what the database refuses is typed again in its cell. */
TEST_P(ZonesOn, TakeARefusedCodeOrNameAgainInItsCell) {
    dct->accarc = true;
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    Zonas zon;
    play([&] { Zonas_CxC_Brw(Request::Change, zon); },
         [&](User& u) {
             // Adding in the list first stores a blank zone under the first free number, 04 here.
             // Typing 03 over it then collides with Sur.
             u.click("Agregar");
             u.type("03\n");
             EXPECT_NE(u.message(), "") << "the code exists";
             u.answer("Aceptar");
             EXPECT_EQ(u.message(), "") << "told once";
             // Enter moves on from the code to the name. The connection is cut before the name is
             // confirmed, so the code 07 is stored and only the name is refused.
             u.type("07\nOeste");
             line.down = true;
             u.press(key::Enter);
             EXPECT_EQ(u.message(), "Sin conexión.");
             u.answer("Aceptar");
             line.down = false;
             u.type("Este\n");
             u.row("Norte"), u.click("Modificar");
             // The leading Enter passes the code cell unchanged, and Noreste waits in the name
             // cell while the other station stores Noroeste.
             u.type("\nNoreste");
             Zonas theirs;
             theirs.codzon = "02";
             qv::get(theirs);
             theirs.nombre = "Noroeste";
             qv::update(theirs);
             u.press(key::Enter);
             EXPECT_TRUE(u.message().starts_with("Otra estación modificó")) << u.message();
             u.answer("Aceptar");
             // After the message the cell is open again, and a name typed now replaces the other
             // station's.
             u.type("Nordeste\n");
             u.click("Salir");
         });
    business = &line.real;
    // The blank zone ended as 07 Este, and the refused texts Oeste and Noreste were not stored.
    EXPECT_EQ(nameOf("01") + " " + nameOf("02") + " " + nameOf("03") + " " + nameOf("07"), "Centro Nordeste Sur Este");
    dct->accarc = false;
}

TEST_P(ZonesOn, AreFoundWhileAnotherStationAddsOthers) {
    Zonas zon;
    play([&] { EXPECT_TRUE(Zonas_Brw(Request::Select, zon)); },
         [](User& u) {
             // The new row comes before the ones already listed and shifts their places, so the
             // search has to go by code and not by position.
             add("00", "Oeste");
             u.type("02");
             EXPECT_EQ(u.row(), "02\tNorte");
             add("021", "Noreste");
             // The 1 continues the search text to 021, a zone added after 02 was found, and Enter
             // chooses it.
             u.type("1\n");
         });
    EXPECT_EQ(zon.nombre, "Noreste");
}

TEST_P(ZonesOn, TellWhatHappenedToTheirRows) {
    Zonas zon;
    play([&] { Zonas_Brw(Request::Change, zon); },
         [&](User& u) {
             u.press(key::Down);
             Zonas other;
             other.codzon = "02";
             qv::get(other);
             qv::remove(other);
             u.press(key::Enter);
             EXPECT_EQ(u.message(), "Otra estación borró este registro.");
             u.answer("Aceptar");
             // The highlight goes to the row that followed the deleted one.
             EXPECT_EQ(u.row(), "03\tSur");
             // Without its table the list cannot be read again, and the click on the heading asks
             // for just that.
             connection->prepared("DROP TABLE \"CFZONA\"").run();
             u.heading("Nombre");
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
             u.shot("");
             EXPECT_EQ(u.title(), "Zonas") << "told once, and the window stays";
             u.press(key::Esc);
         });
}

TEST_P(ZonesOn, AreChosenForAReportOnItsOwnThread) {
    // The report's thread works in a session of its own, which gets its own connection to the same
    // database from this function.
    qv::Session::current().connect = [&](qv::Session& session) {
        session.stores.business = session.own(database.open());
    };
    std::string chosen;
    play(
        [&] {
            Window w("Menú");
            w.command("&Informe", [&] {
                qv::runInBackground([&] {
                    Zonas zon;
                    zon.codzon = "02";
                    if (Zonas_Brw(Request::Select, zon)) chosen = zon.nombre;
                });
            });
            w.cancel();
            w.run();
        },
        [](User& u) {
            u.click("Informe");
            u.other("Zonas");
            EXPECT_EQ(u.row(), "02\tNorte");
            u.row("Sur");
            // The new order reads the rows again on the report's thread, after which the row is
            // picked once more.
            u.heading("Nombre");
            u.row("Sur");
            u.click("Seleccionar");
            u.other("Menú");
            u.press(key::Esc);
        });
    // The background function writes this variable, so it is read after the play has ended.
    EXPECT_EQ(chosen, "Sur");
    // The function refers to the fixture's database and must not stay in the session after the
    // test.
    qv::Session::current().connect = {};
}

}  // namespace shop
