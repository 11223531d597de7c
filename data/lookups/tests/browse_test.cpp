/*
 * Drives lists, forms and code fields with a scripted user against real tables, on both databases.
 * Small lists and forms defined here stand for the different ways a master list can behave: one
 * that stays open, one that only picks, one that shows children. Each test creates the tables it
 * needs, then gives play() the window to run and the keys and clicks of the user, and checks what
 * is on screen and what is left in the record.
 */
#include "runtime/windows/browse.h"

#include "data/tables/bancos.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/procliml.h"
#include "data/tables/tiposdevolucion.h"
#include "runtime/store/waiting.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/server_wait.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

/** Master lists that differ from each other, to see that one engine carries them. */
namespace {

// The database is the parameter of each test, so one body runs once for each.
class MastersOn : public tests::OnBoth {};

bool TiposDevolucion_Frm(Request request, TiposDevolucion& dev) {
    Form w("Tipos devolución", request, dev);
    w.entry("Código:", dev.coddev);
    w.entry("Descripción:", dev.nombre);
    // A rule that depends on the row: "MD" may not be deleted, other codes may.
    w.keeps([&] { return dev.coddev == "MD" ? "Este código es de uso restringido, no puede eliminarse" : ""; });
    w.stays();
    return w.run();
}

bool TiposDevolucion_Brw(Request request, TiposDevolucion& dev) {
    Browse w("Tipos devolución", request, dev, TiposDevolucion::keydev01, TiposDevolucion_Frm);
    w.rows.column("Código", dev.coddev);
    w.rows.column("Descripción", dev.nombre, "s40");
    // Opened to maintain, this list also gets "Seleccionar", which the first test uses at its end.
    w.alwaysSelects();
    w.locator();
    return w.run();
}

// No form is given, so the list offers no "Agregar". The two named orders and the search by name
// are what the tests below exercise.
bool Bancos_Brw(Request request, Bancos& ban) {
    Browse w("Bancos", request, ban);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Nombre", ban.nombre, "s40");
    w.rows.column("Conciliación", ban.fechacon, "d06");
    w.order("&1) Por código", Bancos::keyban01, "Código:");
    w.order("&2) Por nombre", Bancos::keyban03, "Nombre:");
    w.search(ban.nombre);
    return w.run();
}

void addBanks(Bancos& ban) {
    ban.prime();
    for (const auto& [code, name] : {std::pair("1", "Norte"), {"2", "Mercantil"}, {"3", "Ahorro"}}) {
        ban.codigo = code;
        ban.nombre = name;
        // Gives the banks 21, 22 and 23 December 2026, so that sorting by date and by code agree
        // and typing "231226" can only mean bank 3.
        ban.fechacon = qv::Date(2026, 12, 20 + std::stoi(code));
        qv::insert(ban);
    }
}

// Does not ask for the country, so the test can see that the list supplies it.
bool Region2_Frm(Request request, EntidadGeo2& eng2) {
    Form w("Región", request, eng2);
    w.entry("Nombre:", eng2.nombreegeo2);
    w.keyMayChange();
    return w.run();
}

}  // namespace

ON_BOTH_DATABASES(MastersOn);

// Follows a list from empty to two rows, with a form that opens again after each one, and a row
// that refuses to be deleted.
TEST_P(MastersOn, StayOpenForTheNextRowAndKeepSomeRows) {
    create({"TiposDevolucion"});
    TiposDevolucion dev;
    play([&] { TiposDevolucion_Brw(Request::Change, dev); },
         [](User& u) {
             EXPECT_FALSE(u.enabled("Modificar")) << "the list is empty";
             EXPECT_FALSE(u.enabled("Seleccionar"));
             u.click("Agregar");
             // The tab in each text moves from the code to the description. The second turn works
             // only if the form has come back empty with the focus on the code.
             for (const char* row : {"MD\tMercancía dañada", "CI\tCliente inconforme"}) {
                 EXPECT_EQ(u.focus(), "Código:");
                 u.type(row);
                 u.click("Aceptar");
             }
             EXPECT_EQ(u.value("Código:"), "") << "ready for the next one";
             // Ctrl+H brings back what the previous row had in this field.
             u.press(key::Ctrl + 'H');
             EXPECT_EQ(u.value("Código:"), "CI");
             // Leaves the form that was waiting for a third row; the two already accepted remain.
             u.click("Cancelar");
             EXPECT_EQ(u.rows(), 2);
             EXPECT_EQ(u.row(), "CI\tCliente inconforme");
             u.rightClick("MD");
             u.click("Borrar");
             EXPECT_EQ(u.message(), "Este código es de uso restringido, no puede eliminarse");
             u.answer("Aceptar");
             // The same refusal must come by keyboard as by the menu of the row.
             u.press(key::Alt + 'O');  // its B belongs to "Buscar"
             EXPECT_EQ(u.message(), "Este código es de uso restringido, no puede eliminarse");
             u.answer("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             // The cursor is still on "MD" after the refused deletions, so this is the row that
             // the record holds at the end.
             u.press(key::Enter);  // its button is there in every mode
         });
    EXPECT_EQ(dev.coddev, "MD");
}

TEST_P(MastersOn, AreSearchedByNameAndHaveSeveralOrders) {
    create({"Bancos"});
    // "Norte" ends two names and begins none, which separates a search for the beginning from one
    // for any part. The last name sorts first and contains a character that SQL patterns treat
    // specially.
    const char* names[][2] = {{"1", "Banco Norte"}, {"2", "Mercantil"}, {"3", "Ahorro del Norte"}, {"4", "100% Banco"}};
    Bancos ban;
    for (const auto& [code, name] : names) {
        ban.prime();
        ban.codigo = code;
        ban.nombre = name;
        qv::insert(ban);
    }
    play([&] { EXPECT_TRUE(Bancos_Brw(Request::Select, ban)); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Agregar")) << "this one only picks";
             u.click("2) Por nombre");
             // The tab at the end precedes the third column, the date, which these banks do not
             // have.
             EXPECT_EQ(u.lines()[0], "4\t100% Banco\t");
             u.type("m");
             EXPECT_EQ(u.row(), "2\tMercantil\t");
             u.click("Nombre:");
             u.type("ahorro del n");
             EXPECT_EQ(u.value("Nombre:"), "ahorro del n") << "a blank does not end what is sought";
             EXPECT_EQ(u.row(), "3\tAhorro del Norte\t");
             u.press(key::PageDown);  // leads from the search into the list
             u.press(key::Home);
             EXPECT_EQ(u.row(), "4\t100% Banco\t");
             u.press(key::F2);
             // The asterisk asks for the text anywhere in the name, so both banks appear, still in
             // the order of names: Ahorro before Banco.
             u.type("*norte\n");
             EXPECT_EQ(u.lines(), (std::vector<std::string>{"3\tAhorro del Norte\t", "1\tBanco Norte\t"}));
             u.press(key::F2);
             EXPECT_EQ(u.value("Buscar:"), "*norte*");
             u.type("100%");
             // Escape closes the search and keeps the two rows found before, but the text typed is
             // still there: the next F2 and Enter search for "100%".
             u.press(key::Esc);
             EXPECT_EQ(u.rows(), 2) << "left without searching";
             u.press(key::F2);
             u.press(key::Enter);
             EXPECT_EQ(u.rows(), 1) << "% is a character like any other";
             u.press(key::F2);
             u.type("x\n");
             EXPECT_EQ(u.rows(), 0);
             EXPECT_FALSE(u.enabled("Seleccionar"));
             u.press(key::F2);
             // A blank takes the filter away, and all four banks are back.
             u.type(" ");
             u.press(key::Enter);
             EXPECT_EQ(u.rows(), 4);
             // Picks the row under the cursor, which is the first by name.
             u.press(key::Enter);
         });
    EXPECT_EQ(ban.nombre, "100% Banco");
}

// Enter in a list opened from a field must not hand over a row that does not match what was typed,
// or the field would get the wrong code without notice.
TEST_P(MastersOn, GiveAFieldOnlyWhatWasTyped) {
    create({"Bancos"});
    Bancos ban;
    addBanks(ban);
    qv::Text<15> code;
    play(
        [&] {
            Window w("Prueba");
            w.entry("Banco:", code).lookup(ban, Bancos_Brw);
            w.cancel();
            w.run();
        },
        [&](User& u) {
            // Presses Enter and tells by the title whether the list has closed and the field's
            // window is in front again.
            const auto taken = [&] {
                u.press(key::Enter);
                return u.title() == "Prueba";
            };
            u.press(key::F2);
            u.type("merc");
            EXPECT_FALSE(taken()) << "the list is searched by code";
            u.click("2) Por nombre");
            u.type("merx");
            EXPECT_FALSE(taken());
            // "merx" becomes "mer", with which Mercantil begins, so the same Enter now succeeds
            // and gives code 2.
            u.press(key::Backspace);
            EXPECT_TRUE(taken());
            EXPECT_EQ(code, "2");
            u.pick("Banco:");
            u.type("o");
            EXPECT_FALSE(taken()) << "«Ahorro» only ends with it";
            // Moving by arrow is a choice of its own, so the letter typed before it no longer
            // counts.
            u.press(key::Up);
            EXPECT_TRUE(taken()) << "an arrow has chosen it";
            EXPECT_EQ(code, "2");
            u.press(key::F2);
            u.press(key::Down);
            // Here the typing comes last and counts again: no bank has a code beginning with 9.
            u.type("9");
            EXPECT_FALSE(taken()) << "typed after the arrow";
            u.press(key::Esc);
            u.press(key::F2);
            EXPECT_TRUE(taken()) << "nothing was typed";
            u.press(key::F2);
            u.type("nor");
            // If the typed text survived the change of order, the second "nor" would make "nornor"
            // and find nothing.
            u.heading("Nombre");
            u.type("nor");
            EXPECT_TRUE(taken()) << "in another order the search begins anew";
            EXPECT_EQ(code, "1");
            u.press(key::F2);
            u.heading("Conciliación");
            // The date is typed without separators, and the match has to go by the day it means,
            // not by the characters shown.
            u.type("231226");
            EXPECT_TRUE(taken()) << "23/12/2026 is typed in many ways";
            EXPECT_EQ(code, "3");
            u.press(key::Esc);
        });
}

TEST_P(MastersOn, ShowNoTabAsTheOrderWhileAHeadingSorts) {
    create({"Bancos"});
    Bancos ban;
    addBanks(ban);
    // Opens the list three times, so that each Escape leads to the next and shows what was
    // remembered of the order.
    play([&] { Bancos_Brw(Request::View, ban), Bancos_Brw(Request::View, ban), Bancos_Brw(Request::View, ban); },
         [&](User& u) {
             // Joins the selected tab and the code of the first row: "2) Por nombre 3" means that
             // tab, with bank 3 on top.
             const auto order = [&u] { return u.value("Orden:") + " " + u.lines()[0].substr(0, 1); };
             u.click("2) Por nombre");
             // The first click on a heading sorts upwards, with bank 1 on top, the second
             // downwards, with bank 3. The tab by name also puts bank 3 first, as Ahorro comes
             // before the others.
             u.heading("Código");
             EXPECT_EQ(order(), " 1");
             u.heading("Código");
             EXPECT_EQ(order(), " 3");
             u.heading("Código");
             EXPECT_EQ(order(), "2) Por nombre 3") << "the third click gives the tab's order back";
             u.heading("Nombre");
             u.press(key::Esc);
             EXPECT_EQ(order(), " 3") << "it is remembered";
             // Choosing a tab ends the sorting by heading, and the next opening confirms that it
             // does not come back.
             u.click("1) Por código");
             EXPECT_EQ(order(), "1) Por código 1");
             u.press(key::Esc);
             EXPECT_EQ(order(), "1) Por código 1") << "and forgotten";
             u.press(key::Esc);
         });
}

// Shows the regions of one country and checks that a row added there gets that country, although
// its form never asks for it.
TEST_P(MastersOn, ShowTheChildrenOfOneRowAndAddToThem) {
    create({"EntidadGeo1", "EntidadGeo2", "EntidadGeo3"});
    EntidadGeo1 eng1;
    // The last name inserted, "Perú", stays in eng1 and is the parent that the list below shows.
    for (const char* name : {"Panamá", "Perú"}) eng1.prime(), eng1.nombreegeo1 = name, qv::insert(eng1);
    EntidadGeo2 eng2;
    play(
        [&] {
            Browse w("Regiones", Request::Change, eng2, EntidadGeo2::keyeng201, Region2_Frm);
            w.rows.column("Nombre", eng2.nombreegeo2).only(eng2.nombreegeo1, eng1.nombreegeo1);
            w.run();
        },
        [](User& u) {
            u.click("Agregar");
            u.type("Lima");
            u.click("Aceptar");
            EXPECT_EQ(u.lines(), std::vector<std::string>{"Lima"});
            // Changes the name, which is part of the key; the row must still be found afterwards
            // and remain in the list.
            u.click("Modificar");
            u.type("Lima Norte");
            u.click("Aceptar");
            EXPECT_EQ(u.row(), "Lima Norte");
            u.press(key::Esc);
        });
    EXPECT_EQ(eng2.nombreegeo1, "");
    // Country and name together find the row, so this fails if the list had stored it without its
    // parent.
    eng2.nombreegeo1 = "Perú";
    eng2.nombreegeo2 = "Lima Norte";
    EXPECT_TRUE(qv::get(eng2)) << "it belongs to the region shown";
}

// A customer and a supplier may have the same code; the field must find the one of its own kind.
TEST_P(MastersOn, FindCodesAmongTheRowsOfOneKind) {
    create({"ProCliML"});
    ProCliML pro;
    // Kind 0 is the supplier and kind 1 the customer, both with code "A1".
    for (const int kind : {0, 1}) {
        pro.prime();
        pro.tipreg = kind;
        pro.codigo = "A1";
        pro.nombre = kind ? "Cliente" : "Proveedor";
        qv::insert(pro);
    }
    // Empties the record, so that the name checked later can only come from the lookup.
    pro.clear();
    qv::Text<25> code;
    play(
        [&] {
            Window w("Factura");
            // The list does nothing and answers false, so the row must be found by the typed code
            // alone. The plus turns the lambda into a plain function pointer.
            w.entry("Cliente:", code).lookup(pro, +[](Request, ProCliML&) { return false; }).within(pro.tipreg, 1);
            w.entry("Nota:", pro.direcc1);
            w.ok();
            w.run();
        },
        [&](User& u) {
            // The tab leaves the field, which starts the search; the code typed in lower case is
            // replaced by the stored one.
            u.type("a1\t");
            EXPECT_EQ(pro.nombre, "Cliente");
            EXPECT_EQ(code, "A1") << "as it is stored";
            u.press(key::Esc);
        });
}

// The list wants to count its rows while a slow statement holds the connection. The count must
// wait its turn and still arrive, without a message of error.
TEST_P(MastersOn, AreCountedOnceTheServerHasAnsweredSomethingElse) {
    // The statement below is in the language of MariaDB, so the other database has nothing to run.
    if (GetParam() != qv::Dialect::mariadb) return;
    create({"Bancos"});
    for (int i = 0; i < 100; ++i) {
        Bancos ban;
        ban.codigo = std::to_string(100 + i);
        qv::insert(ban);
    }
    // Installs the handling of slow calls, which the last line takes away again so that it does
    // not reach later tests.
    tellSlowServers();
    Bancos ban;
    Window w("Bancos");
    w.list(ban, Bancos::keyban01).column("Código", ban.codigo);
    // Keeps the server busy for two and a half seconds. Being a SET, it leaves no rows to be
    // fetched.
    w.command("&Lento", [this] { connection->execute("SET @a=SLEEP(2.5)"); });
    play([&] { w.run(); },
         [](User& u) {
             // The picture itself is not used; taking it forces the list to be painted.
             u.shot("");  // a painted list soon wants to count its rows
             u.click("Lento");
             EXPECT_EQ(u.message(), "");
             EXPECT_EQ(u.rows(), 100);
             u.press(key::Esc);
         });
    qv::makeServerCallsBy(nullptr);
}

}  // namespace shop
