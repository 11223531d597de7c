/*
 * Plays a user at the lists of products, prices, labels, categories and services, on the databases
 * that ON_BOTH_DATABASES gives. A test hands play two functions: the first opens a window, and the
 * second presses keys and clicks in it and checks what it shows. After play, read fetches the rows
 * again and the test checks what was stored. The counts of rows rest on the four rows that the
 * fixture adds. Where a test swaps shared state, such as the usual print output or the business
 * connection, it puts it back before it reads the results.
 */
#include <fstream>

#include "data/lookups/lookups.h"
#include "data/programs/programs.h"
#include "data/tables/lineas.h"
#include "data/tables/secusuml.h"
#include "inventory/tests/fixture.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/print/report.h"
#include "runtime/testing/fingers.h"
#include "tests/support/flaky.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Three products and one service, in the order of their codes. A list without services therefore
// has 3 rows, one with them has 4, and S1 comes last, so that End reaches it. A row added here
// changes the counts expected further down.
struct GoodsListsOn : GoodsOn {
    GoodsListsOn() {
        for (const char* code : {"A1", "A2", "A3"}) add(goods(code, "Producto " + std::string(code)));
        InventML service = goods("S1", "Instalación");
        // This is what makes S1 a service, which the lists of counts and labels refuse to change.
        service.tipinv = 1;
        add(std::move(service));
    }
};
ON_BOTH_DATABASES(GoodsListsOn);

// Takes the place of the printer and remembers whether a report ended with pages. A null pointer
// means that there were none. A later report overwrites the answer of an earlier one.
struct Labels final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        printed = pages != nullptr;
    }
    bool printed = false;
};

}  // namespace

TEST_P(GoodsListsOn, TakeCountsAndLabelsTypedDownTheList) {
    play([] { InventarioConteo1_Brw(); },
         [](User& u) {
             u.type("A\n");
             EXPECT_EQ(u.rows(), 3) << "it opens with its search";
             // The comma operator keeps the keys in order. An arrow stores the figure and moves
             // on: 5 goes to A1, 7 to A2 and 9 to A3, and Up leads back to A2.
             u.type("5"), u.press(key::Down), u.type("7"), u.press(key::Down), u.type("9"), u.press(key::Up);
             u.shot("count.png");
             // Tab stores as well but stays on the row, where 8 now replaces the 7 of A2.
             u.type("8\t");
             EXPECT_EQ(u.row(), "\tA2\tProducto A2\t8.00");
             // A2 ends with 1.5 instead of 8. The 6 is typed on A3 and dropped by Esc, so that A3
             // still has its 9 at the end.
             u.type("\n1.5\n6"), u.press(key::Esc);
             // An empty search brings the service into the list, and End goes to it. The 4 typed
             // there must be answered with a message and not stored.
             u.press(key::F2), u.type("\n\n"), u.press(key::End), u.type("4");
             EXPECT_EQ(u.message(), notForServices("modificado"));
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    // The stored field gives three decimals, though the list shows two.
    EXPECT_EQ(read("A1").conteo1.text() + " " + read("A2").conteo1.text() + " " + read("A3").conteo1.text(),
              "5.000 1.500 9.000");
    const auto labels = std::make_shared<Labels>();
    // Has to be set before the window prints, since the print button asks for no output of its own
    // in this test.
    print::Output::usual = labels;
    play([] { InventarioEtiquetas_Brw(); },
         [&](User& u) {
             // No product has a quantity yet, so there is nothing to print and the window has to
             // say so.
             u.click("Imprimir");
             EXPECT_EQ(u.message(), "No ha indicado la cantidad de etiquetas de ningún producto.");
             u.answer("Aceptar");
             // The 3 is taken, and 120 is more than the field admits. The 12 typed after the
             // message takes the place of the refused figure.
             u.type("3\t120\n");
             EXPECT_EQ(u.message(), "El número «120» está fuera de lo que admite este campo.");
             u.answer("Aceptar");
             u.type("12\n7"), u.press(key::Down);
             EXPECT_EQ(u.row().substr(0, 3), "\tA2") << "an arrow drops what was typed";
             u.press(key::End);
             u.press(key::Alt + 'M');
             EXPECT_EQ(u.message(),
                       "El registro seleccionado es un servicio. No puede ser modificado a través de este proceso");
             u.answer("Aceptar");
             u.shot("labels.png");
             u.click("Imprimir");
             u.press(key::Esc);
         });
    print::Output::usual = {};
    EXPECT_TRUE(labels->printed);
    EXPECT_EQ(read("A1").precio1.text(), "20.00") << "nothing else is written";
    // One number checks three fields: 3 for A1, 12 for A2 times 100, and 0 for the service make
    // 1203.
    EXPECT_EQ(read("A1").marca + read("A2").marca * 100 + read("S1").marca, 1203);
    // Opening the window once more and leaving it is enough to clear the quantities, without a key
    // typed in the list.
    play([] { InventarioEtiquetas_Brw(); }, [](User& u) { u.press(key::Esc); });
    EXPECT_EQ(read("A1").marca + read("A2").marca, 0) << "the marks of the last time";
}

TEST_P(GoodsListsOn, KeepAFigureAndItsPlaceWhileTheServerIsAway) {
    // A reference to the pointer in the session, not a copy of it. Assigning to it below sends
    // whatever uses the business store of the session through the flaky line.
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    play([] { InventarioConteo1_Brw(); },
         [&](User& u) {
             u.type("A\n");
             u.press(key::Down);
             line.down = true;
             // The figure cannot be stored while the line is down. It has to stay in its cell on
             // A2, because the lone Enter further down stores it without typing it again.
             u.type("5\n");
             EXPECT_EQ(u.message(), "Sin conexión.");
             u.answer("Aceptar");
             line.down = false;
             u.type("\n");
             EXPECT_EQ(u.row(), "\tA2\tProducto A2\t5.00");
             // A new order needs the server, so the list is left with no row at all.
             line.down = true;
             u.click("2) Por descripción");
             // The window may report the lost connection here or keep quiet, and both are
             // accepted. A message that is left open would stand in the way of the next keys.
             if (!u.message().empty()) u.answer("Aceptar");
             EXPECT_EQ(u.row(), "");
             line.down = false;
             // Shift types nothing, yet after it the list is filled again, now at A1. The 0.00
             // shows that the 5 of A2 did not slip onto that row.
             u.press(key::Shift);
             EXPECT_EQ(u.row(), "\tA1\tProducto A1\t0.00") << "no figure goes to a row that is not highlighted";
             u.press(key::Esc);
         });
    // The line is a local object, so the session would keep a pointer to something destroyed if
    // the real connection were not put back. It also comes before read, which needs a connection.
    business = &line.real;
    EXPECT_EQ(read("A2").conteo1.text(), "5.000");
}

/** Two people count. The figure that was refused is typed again at once, and the next ones go to the next products. */
TEST_P(GoodsListsOn, TakeARefusedFigureAgainForTheSameProduct) {
    // Reads the row afresh and stores it directly, so that the row in the window is now older than
    // the one in the database.
    const auto countedElsewhere = [](const char* code, int pieces) {
        InventML theirs = read(code);
        theirs.conteo1 = pieces;
        qv::update(theirs);
    };
    const auto refused = [](User& u) {
        EXPECT_TRUE(u.message().starts_with("Otra estación modificó")) << u.message();
        u.answer("Aceptar");
    };
    play([] { InventarioConteo1_Brw(); },
         [&](User& u) {
             // The 7 is still being typed when the other count of 5 is stored. Down then tries to
             // store the 7, is refused, and must stay on A1, where the list now shows the 5.
             u.type("A\n7");
             countedElsewhere("A1", 5);
             u.press(key::Down), refused(u);
             EXPECT_EQ(u.row(), "\tA1\tProducto A1\t5.00");
             // Typed a second time, the 7 is based on the row as it is now and is accepted. The 8
             // for A2 then meets the same fate as the first 7.
             u.type("7"), u.press(key::Down), u.type("8");
             countedElsewhere("A2", 6);
             // Here a click on another row causes the refusal, and the highlight stays where the
             // user clicked. The next figure, 9, therefore belongs to A3, and A2 keeps the 6 of
             // the other station.
             u.row("A3"), refused(u);  // who clicks looks
             u.type("9\n");
             u.click("Salir");
         });
    EXPECT_EQ(read("A1").conteo1.text() + " " + read("A2").conteo1.text() + " " + read("A3").conteo1.text(),
              "7.000 6.000 9.000");
}

TEST_P(GoodsListsOn, TakeTheFigureForTheProductThatWasScannedBefore) {
    for (const char* code : {"1001", "1003", "CLAVO-7"}) add(goods(code, "Producto " + std::string(code)));
    // The same steps run in both windows. The counts go to conteo1 and the labels to marca, which
    // is why both fields are checked afterwards.
    for (void (*const open)() : {InventarioConteo1_Brw, InventarioEtiquetas_Brw})
        play([=] { open(); },
             [](User& u) {
                 const auto scan = [&u](const std::string& code) { u.burst(code + "\n", 2); };
                 // No Enter follows the figure. The next scan has to store the 12 for 1001 before
                 // it moves to 1003.
                 scan("1001"), u.type("12");
                 scan("1003"), u.type("7");
                 scan("999999"), u.type("5");  // nobody has it, so nobody gets its figure
                 EXPECT_EQ(u.message(), "Ningún producto tiene el código 999999.");
                 u.answer("Aceptar");
                 // Changes the order of the list, so that CLAVO-7 has to be found wherever it now
                 // stands.
                 u.heading("Descripción"), u.heading("Descripción");
                 scan("CLAVO-7"), u.type("3\n");
                 // A search without a match leaves the list empty. The code scanned next must
                 // still be found, although its row is not among those shown.
                 u.press(key::F2), u.type("\nNADA\n");
                 EXPECT_EQ(u.rows(), 0);
                 stalledScan(u, "100", "1\n", 300);  // the search does not show it
                 // Replaces the 12 that 1001 got at the start, hence the 13.000 and the 13007
                 // below.
                 u.type("13\n");
                 u.click("Salir");
             });
    // 13 times 1000 plus 7 makes 13007, so one number checks the labels of both products.
    EXPECT_EQ(read("1001").marca * 1000 + read("1003").marca, 13007);
    EXPECT_EQ(read("1001").conteo1.text() + " " + read("1003").conteo1.text() + " " + read("CLAVO-7").conteo1.text(),
              "13.000 7.000 3.000");
    EXPECT_EQ(read("A1").conteo1, 0);
}

// A figure and a scanned code reach the cell as one run of digits. The window has to split them by
// the time between keys and by which codes exist. The products are chosen for that: 2003 and 003
// both exist, so that one run of digits can be read in two ways.
TEST_P(GoodsListsOn, TellAFigureFromACodeThatTheScannerHasBegun) {
    for (const char* code : {"1001", "1003", "2003", "003", "7591001000017"})
        add(goods(code, "Producto " + std::string(code)));
    play([] { InventarioConteo1_Brw(); },
         [](User& u) {
             // Takes the code out of the row, which is the text between the first two tabs. In a
             // row that begins with a tab, 1001 and another tab, the second tab is at 5, so 4
             // characters are taken from position 1.
             const auto product = [&u] { return u.row().substr(1, u.row().find('\t', 1) - 1); };
             u.burst("1001\n", 2), u.type("1");
             // The pause comes after the 2, so the 2 looks like the last digit of the figure. The
             // rest, 7591001000017, is a product, and 12 goes to 1001.
             stalledScan(u, "2", "7591001000017\n", 200);  // the figure is 12, and the scan follows at once
             u.type("7");
             // The digits are 71001 and the pause falls inside the code. No product is called 001,
             // but 1001 exists, so the figure is 7.
             stalledScan(u, "1", "001\n", 100);  // the scanner stalls after its first character
             EXPECT_EQ(u.row(), "\t1001\tProducto 1001\t12.00");
             u.type("15");
             // Two digits of the code come before the pause. The run 157591001000017 is split into
             // 15 and 7591001000017, the latter being a known code.
             stalledScan(u, "75", "91001000017\n", 400);
             EXPECT_EQ(u.row(), "\t7591001000017\tProducto 7591001000017\t7.00");
             // No figure was typed before this scan, so both halves together are the code, and
             // 7591001000017 keeps its 7.
             stalledScan(u, "10", "01\n", 150);
             EXPECT_EQ(u.row(), "\t1001\tProducto 1001\t15.00");
             u.type("4");
             // Both ways of splitting 42003 end in a known code. Since nothing decides between
             // them, nothing is stored, the highlight stays, and the user is asked to repeat both.
             stalledScan(u, "2", "003\n", 200);  // 42 pieces and 003, or 4 and 2003
             EXPECT_EQ(
                 u.message(),
                 "El código leído se mezcló con «42», que no se guardó.|Escríbalo otra vez, y lea de nuevo el código.");
             u.answer("Aceptar");
             EXPECT_EQ(u.row(), "\t1001\tProducto 1001\t15.00");
             for (const std::string begun : {"7591001", "7591001000017"}) {  // the second lacks only its Enter
                 // The beginning of the code is cut off its front, and what is left comes a second
                 // later. For the complete code substr starts right at the end, which is allowed
                 // and gives an empty string, so that Enter is all that remains.
                 stalledScan(u, begun, std::string("7591001000017").substr(begun.size()) + "\n", 1000);
                 u.type("6");  // nobody could wait so long for the code
                 EXPECT_EQ(u.message(), "El código no se leyó completo. Léalo otra vez.") << begun;
                 u.answer("Aceptar");
             }
             // The comma makes the figure unreadable, so it cannot be stored before the jump to
             // 1003. The window keeps the user on 1001 and names the code that has to be scanned
             // again, and the 16 then takes the place of the bad figure.
             u.type("12,5"), u.burst("1003\n", 2);
             EXPECT_TRUE(u.message().starts_with("«12,5» no se puede leer en este campo.")) << u.message();
             u.answer("Aceptar");
             EXPECT_EQ(u.message(), "Guarde primero esta cifra.|Después, lea otra vez el código «1003».");
             u.answer("Aceptar");
             u.type("16\n");  // in its place
             EXPECT_EQ(product(), "1001");
             u.click("Salir");
         });
    EXPECT_EQ(read("1001").conteo1.text() + " " + read("7591001000017").conteo1.text(), "16.000 7.000");
    // None of the other codes may have picked up a figure from a run that was split wrongly.
    for (const char* other : {"1003", "2003", "003"}) EXPECT_EQ(read(other).conteo1, 0) << other;
}

TEST_P(GoodsListsOn, StoreACellBeforeALineFeedOrAnAltLetter) {
    play([] { InventarioConteo1_Brw(); },
         [](User& u) {
             // The line feed is pressed as a key of its own. Reading A1 while the window is still
             // open shows that this key stored the 5, and not the closing.
             u.type("\n5"), u.press('\n');  // as some scanners end
             EXPECT_EQ(read("A1").conteo1.text(), "5.000");
             // The letter takes the keyboard to the search field, and the 7 has to be stored on
             // the way out of the cell.
             u.press(key::Down), u.type("7"), u.press(key::Alt + 'B');
             EXPECT_EQ(u.focus(), "Buscar:");
             u.click("Salir");
         });
    EXPECT_EQ(read("A2").conteo1.text(), "7.000");
}

TEST_P(GoodsListsOn, ChangePricesOfACategory) {
    play([] { Precios_Brw(); },
         [](User& u) {
             u.click("Mostrar");
             EXPECT_EQ(u.rows(), 3) << "of all departments";
             // Looking at products of all departments is allowed, but here choosing a row asks for
             // a department first. Down then opens the list of departments, and Enter takes one.
             u.row("A2");
             EXPECT_EQ(u.message(), "No ha indicado el departamento.");
             u.answer("Aceptar");
             u.press(key::Down);
             EXPECT_EQ(u.title(), "Departamento");
             u.type("\n");
             EXPECT_EQ(u.focus(), "Ordenado por :");
             u.press(key::Down);
             EXPECT_EQ(u.focus(), "Precio 1");
             u.type("\n");
             EXPECT_EQ(u.focus(), "Precio 2");
             // The space chooses the second price. This is why the form that opens next does not
             // show the first one.
             u.type(" \n\n");
             EXPECT_EQ(u.rows(), 3) << "no services";
             u.shot("price-list.png");
             u.press(key::Enter);
             EXPECT_FALSE(u.shows("Precio 1:"));
             u.type("40\t");
             u.shot("prices.png");
             u.click("Aceptar");
             u.click("Salir");
         });
    // The margin is a share of the price and not of the cost. With a cost of 10, a price of 40
    // gives (40 - 10) / 40, which is 75 percent.
    EXPECT_EQ(read("A1").precio2.text() + " " + read("A1").utilprecio2.text(), "40.00 75.00");
}

TEST_P(GoodsListsOn, ChangeOnePriceAfterTheOtherWithoutACategory) {
    // A department without products. If the list still had rows after choosing it, they would come
    // from the earlier list of all departments.
    DepartML empty;
    empty.codigo = "ALM", empty.nombre = "Alimentos";
    add(std::move(empty));
    play([] { Precios_Brw(); },
         [](User& u) {
             u.click("Precio 2"), u.click("Mostrar");
             u.click("Modificar"), u.type("41\t"), u.click("Aceptar");
             EXPECT_EQ(u.message(), "");
             EXPECT_EQ(u.rows(), 3);
             u.click("Buscar:"), u.type("A2\n\n42\t"), u.click("Aceptar");
             EXPECT_EQ(u.message(), "");
             // Asking for another order brings up the choice of a department, and Enter takes the
             // new one. The list must then be limited to it.
             u.click("Nombre"), u.type("\n");
             EXPECT_EQ(u.value("Departamento:"), "ALM");
             EXPECT_EQ(u.rows(), 0) << "those of the category that the order asked for";
             u.click("Salir");
         });
    EXPECT_EQ(read("A1").precio2.text() + " " + read("A2").precio2.text(), "41.00 42.00");
}

TEST_P(GoodsListsOn, GiveAChangedPriceTheMarginOfACostThatRoseMeanwhile) {
    play([] { Precios_Brw(); },
         [](User& u) {
             // The keys choose the department and the first price and then type 25 for A1. The
             // form stays open while the other station raises the cost to 20 and the three prices
             // to 40.
             u.type("FER\n\n \n\n\n\n25\n");
             InventML theirs = read("A1");
             theirs.costopro = 20, theirs.precio1 = theirs.precio2 = theirs.precio3 = 40;
             qv::update(theirs);
             u.click("Aceptar");
             EXPECT_TRUE(u.message().starts_with("Otra estación modificó"));
             // The first attempt is refused and the 25 stays in the form, so that accepting again
             // is enough.
             u.answer("Aceptar"), u.click("Aceptar"), u.click("Salir");
         });
    // The margin follows the new cost: (25 - 20) / 25 is 20 percent. The old cost of 10 would have
    // given 60.
    EXPECT_EQ(read("A1").precio1.text() + " " + read("A1").utilprecio1.text(), "25.00 20.00");
}

TEST_P(GoodsListsOn, ChangeNothingWhenOpenedToLookAt) {
    play([] { Inventario_Brw(Request::View); },
         [](User& u) {
             for (const char* button : {"Agregar", "Modificar", "Borrar", "Copiar"})
                 EXPECT_FALSE(u.shows(button)) << button;
             // The casts give the list one element type, since adding a letter to key::Ctrl makes
             // an int. The title shows that none of these keys opened another window.
             for (const int pressed : {int(key::Insert), int(key::Enter), int(key::Delete), key::Ctrl + 'C'}) {
                 u.press(pressed);
                 EXPECT_EQ(u.title(), "Productos");
             }
             u.press(key::Alt + 'I'), u.press(key::Esc), u.press(key::Down);
             EXPECT_EQ(u.row().substr(0, 3), "\tA2") << "the keyboard is in the list again";
             u.click("Salir");
         });
}

TEST_P(GoodsListsOn, ShowFewerRowsOnALowScreenRatherThanScrollTheWindow) {
    // Twenty more rows, so that the list has enough to fill a high screen and a short one can be
    // due only to the height.
    for (int i = 10; i < 30; ++i) add(goods(std::to_string(i), "Clavo"));
    play([] { InventarioEtiquetas_Brw(); },
         [](User& u) {
             u.screen(1366, 620), u.shot("");
             EXPECT_LT(u.lines().size(), 12U);
             // The larger size is set again before the window closes, so that the low screen does
             // not stay behind.
             u.screen(1366, 768), u.press(key::Esc);
         });
}

TEST_P(GoodsListsOn, ShowANewProductThatTheSearchWouldHide) {
    play([] { Inventario_Brw(); },
         [](User& u) {
             // The search is moved to the next field and finds A2 alone. The new product,
             // described as Clavo, does not match it.
             u.press(key::F2), u.press(key::Right), u.type("\n*a2\n");
             EXPECT_EQ(u.rows(), 1);
             u.screen(1024, 768), u.shot("products-1024.png"), u.screen(1366, 768);
             u.press(key::Insert);
             u.type("FER\nTORNILLERÍA\n\nN1\nClavo"), u.press(key::Alt + 'A');
             EXPECT_EQ(u.row().substr(0, 3), "\tN1");
             // The search has been given up in favour of the new row: A1, A2, A3, S1 and N1 make
             // 5.
             EXPECT_EQ(u.rows(), 5);
             u.press(key::Alt + 'S');
         });
}

TEST_P(GoodsListsOn, TakeAnyNonsenseInTheirSearches) {
    // Quotes, wildcards, a backslash, brackets and a long text, which mean something to SQL. They
    // must be searched for as plain characters, so that for instance a percent sign finds nothing
    // instead of everything.
    const char* const texts[] = {"'\"; --", "%_", "\\", "[A]!", "zzzzzzzzzzññññññññññ??????????"};
    play([] { Inventario_Brw(); },
         [&](User& u) {
             for (const char* field : {"Código", "Descripción", "Departamento", "Referencia", "Cod. Proveedor"}) {
                 const auto search = [&](const std::string& text) {
                     u.press(key::F2), u.click(field), u.burst("\n" + text + "\n");
                     return u.rows();
                 };
                 for (const char* text : texts) EXPECT_EQ(search(text), 0) << field << text;
                 // With no row in the list there is nothing to open, delete or copy. The search
                 // that follows would not work if one of these keys had opened a window.
                 u.press(key::Enter), u.press(key::Delete), u.press(key::Ctrl + 'C');
                 // Asterisks do match anything, so the four rows of the fixture come back, which
                 // also shows that the search survived the texts before.
                 EXPECT_EQ(search("***"), 4) << field;
             }
             // Nothing is compared here. It is enough that the window still answers to the steps
             // after it.
             for (const char* text : texts) u.burst(text), u.press(key::Enter);
             u.click("Avanzada");
             for (const char* text : texts) {
                 u.click("Departamento:"), u.burst(text), u.click("Buscar");
                 EXPECT_EQ(u.rows(2), 0) << text;
             }
             u.click("Salir"), u.click("Asistida");
             for (const char* text : texts) u.click("Valor:"), u.burst(text), u.press(key::Enter);
             u.click("Salir"), u.click("Salir");
         });
}

TEST_P(GoodsListsOn, OpenEachProductThatIsScanned) {
    for (const char* code : {"1001", "1003", "1004", "CLAVO-7"}) add(goods(code, std::string("Producto ") + code));
    play([] { Inventario_Brw(); },
         [&](User& u) {
             for (const int pace : {2, 20, 60})  // milliseconds from key to key
                 for (const char* code : {"1003", "1001", "CLAVO-7"}) {
                     u.burst(std::string(code) + "\n", pace);
                     EXPECT_EQ(u.value("Buscar:"), code);
                     u.press(key::Enter);
                     // The form that Enter opens shows which product was really highlighted, and
                     // not merely what the search field says.
                     EXPECT_EQ(u.value("Código:"), code);
                     u.press(key::Esc);
                 }
             u.press(key::Esc);
         });
}

TEST_P(GoodsListsOn, StartTheCalculatorsThatTheStationNames) {
    const std::filesystem::path file = host::programFolder() / "Quorvis.ini";
    host::Ini station(file);
    // Names a program that does not exist, so that starting it has to end in a message. The file
    // is saved before offerCalculators is called.
    station.set("Programas", "VlmCalcBC", "sin-instalar");
    EXPECT_TRUE(station.save());
    offerCalculators();
    play([] { Inventario_Brw(); },
         [](User& u) {
             if (!hasProgram("Calc")) u.press(key::Ctrl + key::Shift + 'C');  // Windows has one of its own
             EXPECT_EQ(u.title(), "Productos");
             u.press(key::Ctrl + key::Shift + 'F');
             EXPECT_TRUE(u.message().starts_with("No se pudo abrir el programa «sin-instalar»"));
             u.answer("Aceptar"), u.click("Salir");
         });
    offerCalculators(false);
    // The file lies in the program folder, which other tests use too, so it may not stay there.
    std::filesystem::remove(file);
}

TEST_P(GoodsListsOn, GoOnWhileACalculatorIsOpen) {
    tests::onlyOnLinux("the calculators are scripts");
    const tests::Folder folder;
    const std::filesystem::path file = host::programFolder() / "Quorvis.ini";
    host::Ini station(file);
    for (const char* name : {"Calc", "VlmCalcBC"}) {
        const std::filesystem::path program = folder.path / name;  // it stays open until its folder goes
        // The script leaves a file named after itself with .open added, which tells the test that
        // it has started. It then loops as long as the script itself exists, so removing the
        // folder also ends it.
        std::ofstream(program) << "#!/bin/sh\ntouch \"$0.open\"\nwhile [ -f \"$0\" ]; do sleep 0.1; done\n";
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        station.set("Programas", name, program.string());
    }
    EXPECT_TRUE(station.save());
    offerCalculators();
    play([] { Inventario_Brw(); },
         [&](User& u) {
             // Checks that the mark is not there yet, presses the keys, and waits up to 500 times
             // 20 milliseconds, or 10 seconds, for it. Waiting through the user lets the window go
             // on working meanwhile.
             const auto opens = [&](int letter, const char* mark) {
                 EXPECT_FALSE(std::filesystem::exists(folder.path / mark));
                 u.press(key::Ctrl + key::Shift + letter);
                 for (int i = 0; i < 500 && !std::filesystem::exists(folder.path / mark); ++i) u.wait(20);
                 return std::filesystem::exists(folder.path / mark);
             };
             EXPECT_TRUE(opens('C', "Calc.open"));
             u.press(key::Enter), u.click("Referencia:"), u.type("R-");
             EXPECT_TRUE(opens('F', "VlmCalcBC.open"));
             // The 1 is typed after the calculator has started and has to reach the field that
             // already holds R-. The stored R-1 shows that the window went on taking keys.
             u.type("1"), u.click("Aceptar"), u.click("Salir");
         });
    EXPECT_EQ(read("A1").codref, "R-1");
    offerCalculators(false);
    std::filesystem::remove(file);
}

TEST_P(GoodsListsOn, DeleteNothingWithoutTheRight) {
    // Withdrawn before the windows open, because they leave out the button altogether.
    dct->prodel = false;
    InventML inv;
    const auto tries = [](User& u) {
        EXPECT_FALSE(u.shows("Borrar"));
        u.press(key::Delete), u.press(key::Alt + 'O');
        EXPECT_EQ(u.message(), "");
        u.rightClick(u.row());
        // Up from the top of the menu goes round to its last entry. If deleting were offered
        // there, it would be the entry found instead of Modificar.
        u.press(key::Up);
        EXPECT_EQ(u.value(""), "Modificar") << "the last one in its menu";
        u.press(key::Esc);
        u.click("Salir");
    };
    play([] { Inventario_Brw(); }, tries);
    play([&] { Servicios_Brw(Request::Change, inv); }, tries);
}

TEST_P(GoodsListsOn, KeepCategories) {
    Lineas lin;
    play([&] { Lineas_Brw(Request::Change, lin); },
         [](User& u) {
             u.click("Agregar");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No ha indicado el código de Línea");
             u.answer("Aceptar");
             u.type("ACERO");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
    Grupos gru;
    play([&] { Grupos_Brw(Request::Change, gru); },
         [](User& u) {
             u.click("Borrar");
             // The products of the fixture belong to this group, so deleting it would leave them
             // without one.
             EXPECT_EQ(u.message(), "El (la) Grupo seleccionado posee productos asociados no puede ser eliminado");
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    DepartML dep;
    play([&] { Categoria1_Brw(Request::Change, dep); },
         [](User& u) {
             u.click("Agregar");
             // Tab leaves the field, and the code is checked at that moment, before the rest of
             // the form is filled in.
             u.type("FER\t");
             EXPECT_EQ(u.message(), "Código de Departamento ya existe.");
             u.answer("Aceptar");
             u.type("PIN\tPinturas\t");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Esc);
         });
}

TEST_P(GoodsListsOn, KeepServices) {
    InventML inv;
    play([&] { EXPECT_TRUE(Servicios_Brw(Request::Change, inv)); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 1);
             u.click("Agregar");
             // A1 is a product and not a service, yet its code is refused, since both share one
             // set of codes.
             u.type("FER\tTORNILLERÍA\t\tA1\t");
             EXPECT_EQ(u.message(), "El producto ya existe en el inventario. ");
             u.answer("Aceptar");
             u.type("S2\tCorte de vidrio\t");
             type(u, "Costo en monto:", "80");
             type(u, "Mayor:", "100");
             // (100 - 80) / 100 is 20 percent, again a share of the price.
             EXPECT_EQ(u.value("Utilidad %:"), "20.00");
             u.shot("service.png");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
    // A code that is not found leaves the record empty, so an empty codpro means that the row has
    // gone.
    EXPECT_TRUE(read("S2").codpro.empty());
}

TEST_P(GoodsListsOn, GiveAnotherCodeWithTheRight) {
    qv::createTable(*connection, SecUsuML::description());
    SecUsuML sec;
    sec.prime();
    // The row and the session get the same user code, so that the right stored in the row is the
    // one that applies to whoever is at the window.
    sec.coduser = glo->coduser = "ANA", sec.modifcodigos = true, sec.zommrptdefault = 100;
    qv::insert(sec);
    play([] { Inventario_Brw(); },
         [&](User& u) {
             u.click("Cambiar código");
             u.type("A2");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "El código indicado, ya existe, intentelo con otro.");
             u.answer("Aceptar");
             // Sixteen characters, one more than the code admits.
             u.type("1234567890123456\n\n");
             EXPECT_EQ(u.message(), "El código admite 15 caracteres como máximo.");
             u.answer("Aceptar");
             u.type("Z9");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Está seguro de cambiar el código de producto A1 por Z9");
             u.answer("Sí");
             EXPECT_EQ(u.row().substr(0, 3), "\tZ9");
             // The right is withdrawn while the window is open. The refusal that follows shows
             // that it is looked up at the click and not remembered from the opening.
             sec.modifcodigos = false;
             qv::update(sec);
             u.click("Cambiar código");
             EXPECT_EQ(u.message(), "No tiene permiso para modificar códigos.");
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    // The row of A1 has moved to the new code with its description, and no empty product was made.
    EXPECT_EQ(read("Z9").descrip1, "Producto A1");
}

}  // namespace shop::inventory
