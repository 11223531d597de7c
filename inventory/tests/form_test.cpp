/*
 * Plays a scripted user against the product list and the product and service forms, then compares
 * the stored rows with what was typed. Each test prepares rows and the shared settings glo and dct
 * first, because the form works with them while it is open. The first function given to play opens
 * the window and the second acts as the user; checks inside it concern the screen, and those after
 * play read the database again. Many expected figures follow one rule: price = cost / (1 - margin
 * / 100), rounded to cents.
 */
#include "inventory/windows/product_form.h"

#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/inventim.h"
#include "data/tables/prodreemplazos.h"
#include "data/tables/propro.h"
#include "inventory/tests/fixture.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/testing/fingers.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Gives the fixture a name of its own, which the TEST_P cases and ON_BOTH_DATABASES must share to
// belong to one suite.
struct GoodsFormOn : GoodsOn {};
ON_BOTH_DATABASES(GoodsFormOn);

/** The station sells at 16 % and at 8 %. */
struct StationRates {
    // The member file is initialised before this body runs, although it is declared further down.
    // A failed save is reported with EXPECT, since the ASSERT macros return from the function and
    // cannot be used in a constructor.
    StationRates() {
        host::Ini station(file);
        station.set("Sistemas", "IVAA", "16"), station.set("Sistemas", "IVAB", "8");
        EXPECT_TRUE(station.save());
    }
    // Removes the rates again, so that later tests do not find them. A test therefore keeps its
    // StationRates alive until its last form has closed.
    ~StationRates() { std::filesystem::remove(file); }
    const std::filesystem::path file = host::programFolder() / "Quorvis.ini";
};

}  // namespace

// Both pages have to fit 1024x768 without scrolling. The first is measured only after the
// category, code and description have been typed, the second after its page has been opened.
TEST_P(GoodsFormOn, FitsASmallScreen) {
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.screen(1024, 768);
             u.click("Agregar");
             u.type("fer\tTORNILLERÍA\t\tT-100\tTornillo\t");
             EXPECT_FALSE(scrolls(u));
             u.click("2) Existencias-Impuestos-Servidor");
             EXPECT_TRUE(u.shows("Buscar imagen"));
             EXPECT_FALSE(scrolls(u));
             u.screen(1366, 768);
             u.click("Cancelar");
             u.click("Salir");
         });
}

// Follows one product through its life: refused input, insert, change, copy and delete. The first
// play leaves T-100 in the database, and the second play copies it.
TEST_P(GoodsFormOn, AddChangeAndDeleteAProduct) {
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Agregar");
             EXPECT_EQ(u.title(), "Incluyendo producto");
             EXPECT_EQ(u.focus(), "Departamento:");
             // Jumping ahead while the category is empty has to be stopped with a message. The
             // typing after the answer begins with the department again, so it relies on the focus
             // being back there.
             u.click("Descripción 1:");
             EXPECT_EQ(u.message(), "No ha indicado la categoría Departamento");
             u.answer("Aceptar");
             u.type("fer\tTORNILLERÍA\t\tT-100\tTornillo 1/4 pulg.\t");
             // A negative amount is refused twice: on leaving the field and again on Aceptar.
             // Between the two, the field must still hold -5.00 and the focus, so that the user
             // sees what is wrong. Only the typed 0 lets the script go on.
             for (const char* amount : {"Costo Actual:", "Mayor:"}) {
                 type(u, amount, "-5");
                 EXPECT_EQ(u.message(), "El monto no puede ser negativo.");
                 u.answer("Aceptar");
                 // Focus and value are joined so that one comparison covers both, for example
                 // "Mayor:-5.00".
                 EXPECT_EQ(u.focus() + u.value(amount), amount + std::string("-5.00"));
                 u.click("Aceptar");
                 EXPECT_EQ(u.message(), "El monto no puede ser negativo.") << "no 0 is stored in its place";
                 u.answer("Aceptar");
                 u.type("0\t");
             }
             // On a new product the current cost also fills the average cost. The price of 12.50
             // over a cost of 10 then gives (12.50 - 10) / 12.50 = 20 %.
             type(u, "Costo Actual:", "10");
             EXPECT_EQ(u.value("Costo Promedio:"), "10.00");
             type(u, "Mayor:", "12.50");
             EXPECT_EQ(u.value("Utilidad %:"), "20.00");
             u.shot("product.png");
             u.screen(1024, 768), u.shot("product-1024.png"), u.screen(1366, 768);
             u.click("2) Existencias-Impuestos-Servidor");
             u.shot("product-stock.png");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "");
             EXPECT_EQ(u.title(), "Productos");
             EXPECT_EQ(u.rows(), 1);
             u.shot("products.png");
             u.click("Modificar");
             EXPECT_EQ(u.title(), "Modificando producto");
             // Only the average cost is typed here. The margin of 20 % stays and the price
             // follows: 20 / 0.80 = 25.00, which is what the stored row must show.
             type(u, "Costo Promedio:", "20");
             u.click("Aceptar");
             u.press(key::Esc);
         });
    const InventML inv = read("T-100");
    EXPECT_EQ(inv.codigo, "FER");
    EXPECT_EQ(inv.costopro.text() + " " + inv.precio1.text() + " " + inv.utilprecio1.text(), "20.00 25.00 20.00");
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Copiar");
             u.answer("Sí");
             // The code of the original is tried first. A copy may not take a code that exists,
             // and the question stays open for another one, so T-200 can be typed without starting
             // again.
             u.type("T-100");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "El código indicado, ya existe, intentelo con otro.");
             u.answer("Aceptar");
             u.type("T-200");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             // The new copy has to be the selected row, because the Borrar that follows acts on
             // the selection and must not remove T-100.
             EXPECT_EQ(u.row().substr(0, 6), "\tT-200");
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
    // read gives a record with an empty code when the product is not there.
    EXPECT_TRUE(read("T-200").codpro.empty());
}

// Builds a kit from parts and then changes the cost of a part, which must carry through to the
// kit. With codproau on, the code is given by the program: the department counter stands at 41, so
// the kit becomes FER0042 and the focus skips to the description.
TEST_P(GoodsFormOn, PutAKitTogetherThatFollowsItsParts) {
    glo->codproau = true;
    add(goods("A", "Tornillo")), add(goods("B", "Tuerca", 5));
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Agregar");
             u.type("FER\tTORNILLERÍA\t\t");
             EXPECT_EQ(u.focus(), "Descripción 1:");
             EXPECT_EQ(u.value("Código:"), "FER0042");
             u.type("Juego\t");
             // F6 opens the components only once the kit box is marked. The title shows that the
             // first press left the user in the product form.
             u.press(key::F6);
             EXPECT_EQ(u.title(), "Incluyendo producto") << "no kit yet";
             u.click("¿Kit o producto compuesto?");
             EXPECT_FALSE(u.shows("¿Producto con seriales?"));
             u.press(key::F6);
             // Two of A at a cost of 10 and four of B at 5 make 40.00. The prices add up the same
             // way: 2 x 20 + 4 x 10 = 80.00.
             for (const char* part : {"A\t2", "B\t4"}) u.click("Agregar"), u.type(part), u.click("Aceptar");
             // A part may appear in a kit only once. The message comes on leaving the code field,
             // before any quantity is asked for.
             u.click("Agregar");
             u.type("A\t");
             EXPECT_EQ(u.message(), "El producto seleccionado ya es componente.");
             u.answer("Aceptar");
             u.press(key::Esc);
             EXPECT_EQ(u.value("Promedio:"), "40.00");
             u.shot("kit.png");
             u.click("Salir");
             EXPECT_EQ(u.value("Mayor:"), "80.00");
             u.shot("kit-form.png");
             u.click("Aceptar");
             u.type("A");
             u.press(key::Enter);
             u.click("Modificar");
             // Part A keeps its margin of 50 %, so its price goes from 20 to 40. With Sí the kit
             // is worked out again: cost 2 x 20 + 4 x 5 = 60, price 2 x 40 + 4 x 10 = 120.
             type(u, "Costo Promedio:", "20");
             u.click("Aceptar");
             EXPECT_EQ(
                 u.message(),
                 "Este producto es componente del FER0042|Desea Ud. actualizar los precios y costos del compuesto.");
             u.answer("Sí");
             u.press(key::Esc);
         });
    EXPECT_EQ(read("FER0042").costopro.text() + " " + read("FER0042").precio1.text(), "60.00 120.00");
}

// Attributes and replacements are entered while the new product has no row yet. They must be
// stored with it on the final Aceptar, under the code that it gets, FER0042.
TEST_P(GoodsFormOn, KeepAttributesAndAlternativesWithANewProduct) {
    glo->codproau = true;
    add(goods("A", "Tornillo"));
    Atributos atr;
    atr.codigo = "FER", atr.id = 7, atr.etiqueta = "Color", atr.tipo = "A", atr.valdefecto1 = "Gris";
    add(std::move(atr));
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Agregar");
             u.type("FER\tTORNILLERÍA\t\tClavo\t");
             u.click("3) Atributos del producto");
             u.press(key::Enter);
             // Aplicar brings in the attributes defined for the department, with their default
             // values. The rows cannot be added or deleted here, only their values changed, which
             // the loop and the edit to Rojo show.
             u.click("Aplicar");
             u.answer("Sí");
             EXPECT_EQ(u.row(), "000007\tColor\tGris");
             for (const char* button : {"Agregar", "Borrar"}) {
                 u.click(button);
                 EXPECT_TRUE(u.message().starts_with("Los atributos de un producto se definen")) << button;
                 u.answer("Aceptar");
             }
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Enter);
             u.type("Rojo");
             u.click("Aceptar");
             u.shot("attributes.png");
             u.click("4) Reemplazos");
             u.click("Agregar");
             u.type("A\t");
             u.shot("replacement.png");
             u.click("Aceptar");
             EXPECT_EQ(u.row(2), "A\tTornillo");
             u.shot("replacements.png");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Esc);
         });
    // The rows are looked up by the new code, so the test fails if they were stored without a code
    // or under another one. ASSERT stops before values of a row that was not found are compared.
    AtributosxProducto pca;
    pca.codpro = "FER0042", pca.id = 7;
    ASSERT_TRUE(qv::get(pca));
    EXPECT_EQ(pca.valor, "Rojo");
    ProdReemplazos prr;
    prr.codpro = "FER0042";
    ASSERT_TRUE(qv::first(prr, ProdReemplazos::keyprr01, 1));
    EXPECT_EQ(prr.codreemplazo, "A");
}

// Switching boxes, pages and screen sizes must not disturb figures. The photo names a file that
// does not exist, so the form also has to open and work without the picture.
TEST_P(GoodsFormOn, KeepsItsFiguresWhileOtherThingsAreSet) {
    InventML inv = goods("A", "Tornillo");
    inv.foto = "no-such-file.png", inv.usaserial = true;
    qv::insert(inv);
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [](User& u) {
             // Marking the product as imported changes no cost by itself. After a factor of 5 and
             // a foreign cost of 4 the cost is 5 x 4 = 20, and the margin of 50 % gives a price of
             // 40.
             u.click("Importado");
             EXPECT_EQ(u.value("Costo Promedio:"), "10.00") << "until a foreign cost is typed";
             type(u, "Factor cambio:", "5"), u.type("4\t");
             EXPECT_EQ(u.value("Mayor:"), "40.00");
             u.click("¿Precios por escala?"), u.click("¿Activar comisiones de venta por producto?");
             u.shot("product-full.png");
             u.click("Foto"), u.press(key::Delete);
             EXPECT_FALSE(u.enabled("Ampliar imagen"));
             u.press(key::Alt + '2');
             EXPECT_TRUE(u.enabled("Seriales"));
             u.screen(1024, 768), u.shot("product-serials-1024.png"), u.screen(1366, 768);
             u.press(key::Up);
             EXPECT_EQ(u.focus(), "Departamento:") << "back from another page drops nothing";
             u.press(key::Alt + '2');
             // The second tab leaves the field after the minimum. A minimum of 5 with no maximum
             // entered must be refused at that point.
             type(u, "Existencia mínima:", "5"), u.type("\t");
             EXPECT_EQ(u.message(), "La cantidad mínima no puede ser mayor a la cantidad máxima.");
             u.answer("Aceptar");
             u.type("0\t"), u.click("Aceptar");
         });
    // The photo was deleted, so its text adds nothing and only the cost of 20.00 remains in the
    // joined string.
    EXPECT_EQ(read("A").foto + read("A").costopro.text(), "20.00");
}

// Takes rights away one at a time and tries side ways to the same figures: through the cost,
// through another department, and through a kit that contains the product.
TEST_P(GoodsFormOn, LeavesNoWayRoundARight) {
    InventML part = goods("A", "Tornillo"), kit = goods("K", "Juego");
    kit.procompuesto = true, kit.precio1 = 99;
    qv::insert(part), qv::insert(kit);
    ProPro rpp;
    rpp.codpro = "K", rpp.codpropro = "A", rpp.cantidad = 1;
    qv::insert(rpp);
    DepartML supplies;
    supplies.codigo = "9999";
    qv::insert(supplies);
    // Set after the rows are stored and before the form opens. The user may still change costs,
    // but neither prices nor stock.
    dct->modifprecios = dct->modifexis = false;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, part)); },
         [](User& u) {
             for (const char* field : {"Mayor:", "Utilidad %:", "Con ITBMS:"}) EXPECT_FALSE(u.enabled(field)) << field;
             // The second text goes to the next field, since type ends with a tab: the current
             // cost becomes 0 and the average 15. The price has to stay at 20, so it is the margin
             // that moves: (20 - 15) / 20 = 25 %.
             type(u, "Costo Actual:", "0"), u.type("15\t");
             // Moving the product to another department counts as a change of prices and is
             // refused on Aceptar. With FER typed back, the same form can be stored.
             u.click("Departamento:"), u.type("9999\t"), u.click("Aceptar");
             EXPECT_EQ(u.message(), "No tiene permiso para modificar precios.");
             u.answer("Aceptar");
             type(u, "Departamento:", "FER");
             u.click("Aceptar");  // and the kit is not offered
         });
    EXPECT_EQ(read("A").costopro.text() + " " + read("A").precio1.text() + " " + read("A").utilprecio1.text(),
              "15.00 20.00 25.00");
    // Part A now costs 15, but the kit was stored with 10 and 99. Without the right to change
    // costs, opening its components must neither allow edits nor bring the kit up to date, so both
    // figures stay.
    dct->modifcostos = false;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, kit)); },
         [](User& u) {
             u.press(key::F6);
             EXPECT_FALSE(u.shows("Agregar"));
             u.press(key::Delete), u.press(key::Insert), u.press(key::Enter);
             u.click("Salir"), u.click("Aceptar");
         });
    EXPECT_EQ(read("K").costopro.text() + " " + read("K").precio1.text(), "10.00 99.00");
}

// A cost typed by mistake and then corrected must leave the prices as if the mistake had never
// been made. Each case types a series of values into one open form and compares current cost,
// average cost and the first two prices.
TEST_P(GoodsFormOn, TakesBackWhatAWrongCostHasChanged) {
    const auto amounts = [](const InventML& inv) {
        return inv.costoact.text() + " " + inv.costopro.text() + " " + inv.precio1.text() + " " + inv.precio2.text();
    };
    // Only the first price is typed in the cases. The second shows what happens to a price that
    // nobody touched, and the two often end differently.
    constexpr const char *current = "Costo Actual:", *average = "Costo Promedio:", *price = "Mayor:";
    const struct {
        int cost, price;  // 0 and 0: a new product
        // Typed in this order within one form. With cost 10 and price 20, an average of 100
        // corrected to 12, with a margin of 20 typed in between, gives 12 / 0.80 = 15.00 for the
        // first price and 12 / 0.50 = 24.00 for the second.
        std::vector<std::pair<const char*, const char*>> typed;
        // Holds the texts of the four amounts with two decimals. For 7 and 10, an average of 0.03
        // makes a price of 0.04 after rounding. Going back to 7 must still give 10.00, so the
        // margin of 30 % may not be worked out anew from that rounded price.
        const char* stored;
    } cases[] = {
        {0, 50, {{average, "100"}, {average, "12"}}, "0.00 12.00 50.00 50.00"},
        {10, 20, {{average, "0"}, {average, "12"}}, "10.00 12.00 24.00 24.00"},
        {10, 20, {{current, "0"}, {current, "12"}}, "12.00 10.00 20.00 20.00"},
        {0, 0, {{current, "100"}, {price, "15"}, {current, "10"}}, "10.00 10.00 15.00 10.00"},
        {0, 0, {{current, "1"}, {price, "15"}, {current, "10"}}, "10.00 10.00 15.00 10.00"},
        {10, 20, {{average, "15"}, {price, "30.00"}, {average, "12"}}, "10.00 12.00 30.00 24.00"},  // as it was shown
        {10, 20, {{average, "100"}, {"Utilidad %:", "20"}, {average, "12"}}, "10.00 12.00 15.00 24.00"},
        {10, 20, {{current, "0"}, {average, "15"}, {current, "12"}}, "12.00 15.00 30.00 30.00"},
        {7, 10, {{average, "0.03"}, {average, "7"}}, "7.00 7.00 10.00 10.00"},
        {10, 20, {{average, "0"}, {current, "0"}, {average, "12"}}, "0.00 12.00 12.00 12.00"},
        {10, 20, {{average, "100"}, {average, "10"}, {price, "30"}, {average, "12"}}, "10.00 12.00 36.00 24.00"},
        {1, 3, {{average, "1"}, {current, "1"}}, "1.00 1.00 3.00 3.00"},  // over itself
        {7, 10, {{average, "7"}, {price, "12"}, {average, "8"}}, "7.00 8.00 12.00 11.43"},
        {1, 3, {{current, "0"}, {average, "1"}, {current, "1"}}, "1.00 1.00 3.00 3.00"},
        // once, as ever
        {10, 20, {{price, "30"}, {average, "12"}}, "10.00 12.00 36.00 24.00"},
        {10, 20, {{average, "12"}, {price, "30"}, {current, "11"}}, "11.00 12.00 30.00 24.00"},
    };
    int number = 0;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stored + (" of case " + std::to_string(++number)));
        const bool adding = !c.price;
        InventML inv = goods("P" + std::to_string(number), "Tornillo", c.cost);
        inv.precio1 = inv.precio2 = c.price;
        // Integer division makes the margin of 1 in 3 come out as 67 instead of 66.67. Working the
        // price out from it would give 3.03, so the cases that type the same cost again show that
        // 3.00 is left alone.
        inv.utilprecio1 = inv.utilprecio2 = adding ? 0 : 100 - 100 * c.cost / c.price;
        if (!adding) qv::insert(inv);
        play([&] { EXPECT_TRUE(Updateproductos(adding ? Request::Insert : Request::Change, inv)); },
             [&](User& u) {
                 // A new product needs code and description before its figures can be reached. The
                 // record passed in carries the code only for the script to type.
                 if (adding) type(u, "Código:", inv.codpro.str().c_str()), u.type("Tornillo\t");
                 // After each value the user tabs on through the fields that follow. Passing a
                 // price without typing must not count as setting it, or a later cost could no
                 // longer move it.
                 for (const auto& [field, value] : c.typed) {
                     type(u, field, value);
                     for (int i = 0; i < 9; ++i) u.press(key::Tab);  // only passes the prices
                 }
                 u.click("Aceptar");
             });
        EXPECT_EQ(amounts(read(inv.codpro.str())), c.stored);
    }
}

// A service has its cost as an amount or as a percentage, and filling in one empties the other. A
// correction may therefore come through either field, and the prices have to find their way back
// from both.
TEST_P(GoodsFormOn, TakesBackAServicesWrongCostFromEitherField) {
    constexpr const char *amount = "Costo en monto:", *percent = "Costo en %:", *price = "Mayor:";
    const struct {
        int cost, percent;  // and a price of 100
        std::vector<std::pair<const char*, const char*>> typed;
        // Holds the amount, the percentage and two prices. Cost 60 at a price of 100 is a margin
        // of 40 %, so a percentage of 12 corrected to an amount of 12 gives 12 / 0.60 = 20.00.
        const char* stored;
    } cases[] = {
        {60, 0, {{percent, "12"}, {amount, "12"}}, "12.00 0.00 20.00 20.00"},
        {60, 0, {{percent, "12"}, {price, "50"}, {amount, "12"}}, "12.00 0.00 50.00 20.00"},
        {60, 0, {{percent, "12"}, {amount, "60"}}, "60.00 0.00 100.00 100.00"},
        {60, 0, {{percent, "30"}, {price, "90"}, {amount, "12"}, {amount, "0"}}, "0.00 30.00 90.00 0.00"},
        {60, 0, {{percent, "30"}, {price, "90"}, {amount, "60"}, {percent, "30"}}, "0.00 30.00 90.00 0.00"},
        {60,
         0,
         {{percent, "30"}, {amount, "12"}, {percent, "25"}, {amount, "15"}, {amount, "0"}},
         "0.00 25.00 0.00 0.00"},
        {0, 30, {{amount, "12"}, {amount, "0"}}, "0.00 30.00 100.00 100.00"},
        {0,
         0,
         {{percent, "12"}, {amount, "30"}, {percent, "12"}, {percent, "0"}, {amount, "0"}},
         "0.00 0.00 100.00 100.00"},
        {0,
         0,
         {{amount, "30"}, {percent, "12"}, {amount, "30"}, {amount, "0"}, {percent, "0"}},
         "0.00 0.00 100.00 100.00"},
        {0, 30, {{amount, "12"}, {percent, "30"}, {percent, "30"}}, "0.00 30.00 100.00 100.00"},
        // once, as ever
        {60, 0, {{price, "90"}, {percent, "30"}}, "0.00 30.00 0.00 0.00"},
        {60, 0, {{amount, "50"}, {price, "90"}, {percent, "30"}}, "0.00 30.00 0.00 0.00"},
        {60, 0, {{amount, "0"}}, "0.00 0.00 0.00 0.00"},
    };
    int number = 0;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stored + (" of case " + std::to_string(++number)));
        InventML inv = goods("S" + std::to_string(number), "Revisión", c.cost);
        inv.tipinv = 1, inv.costopor = c.percent;
        // The price is 100, so the margin is simply 100 less the cost. A case that starts without
        // an amount has a margin of 100 %, from which no price can be worked out, and its prices
        // stay at 100.
        inv.precio1 = inv.precio2 = 100, inv.utilprecio1 = inv.utilprecio2 = 100 - c.cost;
        qv::insert(inv);
        play([&] { EXPECT_TRUE(UpdateServicios(Request::Change, inv)); },
             [&](User& u) {
                 for (const auto& [field, value] : c.typed) type(u, field, value);
                 u.click("Aceptar");
             });
        const InventML now = read(inv.codpro.str());
        EXPECT_EQ(now.costopro.text() + " " + now.costopor.text() + " " + now.precio1.text() + " " + now.precio2.text(),
                  c.stored);
    }
}

// A price typed with tax is a promise to the customer: when the tax changes in the same form, the
// price before tax has to give way. Three sessions on the same product check this in turn.
TEST_P(GoodsFormOn, KeepsThePriceThatWasTypedWithTax) {
    const StationRates rates;
    glo->imppor = 16;
    InventML inv = goods("A", "Tornillo");
    inv.imppor = 16;
    qv::insert(inv);
    const auto change = [&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); };
    play(change, [](User& u) {
        // At 16 % the 25 would be 21.55 before tax. Once the product is exempt the whole 25.00
        // becomes its price, and only passing through the price field must not change that.
        type(u, "Con ITBMS:", "25");
        u.click("Mayor:");  // only passed
        u.click("2) Existencias-Impuestos-Servidor");
        u.click("Exento ?"), u.click("Aceptar");
    });
    EXPECT_EQ(read("A").precio1.text() + " " + read("A").imppor.text(), "25.00 0.00");
    play(change, [](User& u) {
        u.click("2) Existencias-Impuestos-Servidor");
        // Here no price is typed with tax, so the rate returns to 16 and the price before tax
        // stays at 25.00, however often the box is switched.
        for (int i = 0; i < 3; ++i) u.click("Exento ?");  // no longer exempt, then twice by mistake
        u.click("Aceptar");
    });
    EXPECT_EQ(read("A").precio1.text() + " " + read("A").imppor.text(), "25.00 16.00");
    // Turns on a second tax, whose name becomes the caption of its field on the form.
    dct->actimp2 = true, dct->idimpuesto2 = "LICOR", dct->imppor2 = 5;
    play(change, [](User& u) {
        type(u, "Con ITBMS:", "10");
        u.click("2) Existencias-Impuestos-Servidor");
        u.click("LICOR:"), u.type("5\n");
        u.click("Aceptar");
    });
    // Each tax is rounded by itself: 8.27 + 1.32 + 0.41 = 10.00. With 8.26 the sum would be 9.99,
    // so 8.27 is the price that gives back what was typed.
    EXPECT_EQ(read("A").precio1.text() + " " + read("A").imppor2.text(), "8.27 5.00");
}

// The price of 33 differs from the 40 that the two parts add up to. Opening the components may not
// replace it; only a real change of them may.
TEST_P(GoodsFormOn, LeavesThePriceOfAKitWhoseComponentsAreOnlyLookedAt) {
    InventML kit = goods("K", "Juego");
    kit.procompuesto = true, kit.precio1 = 33;
    qv::insert(kit);
    for (const char* code : {"B", "A"}) {
        add(goods(code, code));
        ProPro rpp;
        rpp.codpro = "K", rpp.codpropro = code, rpp.cantidad = 1;
        qv::insert(rpp);
    }
    // Each text lists the quantities typed one after another. Nothing typed, or a 2 that is put
    // back to 1, leaves 33.00. A lasting 2 makes three pieces at 20, which is 60.00.
    for (const auto& [quantity, price] : {std::pair("", "33.00"), {"2 1", "33.00"}, {"2", "60.00"}}) {
        play([&] { EXPECT_TRUE(Updateproductos(Request::Change, kit)); },
             [&](User& u) {
                 std::istringstream typed(quantity);
                 // Salir is the step of the loop, so the components are closed after each quantity
                 // and opened anew for the next. An empty text skips the loop and leaves only the
                 // visit below.
                 for (std::string each; typed >> each; u.click("Salir")) {
                     u.press(key::F6), u.click("Modificar");
                     type(u, "Cantidad:", each.c_str()), u.click("Aceptar");
                 }
                 u.press(key::F6), u.click("Salir"), u.click("Aceptar");
             });
        EXPECT_EQ(read("K").precio1.text(), price);
    }
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, kit)); },
         [](User& u) {
             // The typed margin has to survive a look at the components. They now cost 3 x 10 =
             // 30, and 30 / 0.80 = 37.50.
             u.click("Utilidad %:"), u.type("20");
             u.press(key::F6), u.click("Salir"), u.click("Aceptar");
         });
    EXPECT_EQ(read("K").precio1.text(), "37.50") << "the margin counts, of a cost of 30.00";
}

// Two of A give the kit a price of 40, which the user replaces with 55. Adding B by mistake works
// the price out as 2 x 20 + 10 = 50. Deleting B has to bring back the 55, not the 40, and the cost
// of 2 x 10 = 20.
TEST_P(GoodsFormOn, KeepsThePriceOfANewKitThatGotAComponentByMistake) {
    add(goods("A", "Tornillo")), add(goods("B", "Tuerca", 5));
    InventML inv;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Insert, inv)); },
         [](User& u) {
             u.type("FER\tTORNILLERÍA\t\tK\tJuego\t");
             u.click("¿Kit o producto compuesto?");
             u.press(key::F6), u.press(key::Insert), u.type("A\n2\n\n"), u.press(key::Esc);
             u.click("Mayor:"), u.type("55");
             u.press(key::F6), u.press(key::Insert), u.type("B\n1\n\n"), u.press(key::Esc);
             EXPECT_EQ(u.value("Mayor:"), "50.00");
             u.press(key::F6), u.row("B"), u.click("Borrar"), u.answer("Sí"), u.press(key::Esc);
             u.click("Aceptar");
         });
    EXPECT_EQ(read("K").costopro.text() + " " + read("K").precio1.text(), "20.00 55.00");
}

// Lets the database fail at one statement after another while a component is saved and the list is
// left. Whatever point is hit, the kit must end with the price of its parts, 2 x 20 = 40.00, after
// the user tries again.
TEST_P(GoodsFormOn, GivesAKitThePriceOfItsPartsAlsoWhereTheyWereReadInVain) {
    add(goods("A", "Tornillo"));
    // A reference to the pointer in the session, so that assigning to it switches the connection
    // which the form uses.
    qv::Connection*& business = qv::Session::current().stores.business;
    qv::Connection* const real = business;
    bool failed = true;
    // Goes on until a run ends without a failure, which means that the statement number lies
    // beyond the last one. Each run has a kit of its own, so nothing stored earlier can help it.
    for (int statement = 1; failed; ++statement) {
        SCOPED_TRACE(statement);
        InventML kit = goods("K" + std::to_string(statement), "Juego");
        kit.procompuesto = true, kit.precio1 = 33;
        qv::insert(kit);
        play([&] { EXPECT_TRUE(Updateproductos(Request::Change, kit)); },
             [&](User& u) {
                 u.press(key::F6), u.click("Agregar"), u.type("A\t2\t");
                 tests::Interrupted line(*real, statement, tests::failStatement);
                 business = &line;
                 u.click("Aceptar");
                 // If saving the component went through, leaving the list still runs on the
                 // failing line, so that the reading done there is covered too.
                 if (u.title() == "Componentes" && !line.happened()) u.click("Salir");
                 // The real connection has to be back before line goes out of scope at the end of
                 // this script, and before the second attempt.
                 business = real;
                 failed = line.happened();
                 if (failed) u.answer("Aceptar");
                 // The failure may have left either window open. The titles tell which steps still
                 // have to be repeated.
                 if (u.title() == "Componente") u.click("Aceptar");
                 if (u.title() == "Componentes") u.click("Salir");
                 // A price typed afterwards must be kept beside the one worked out from the parts.
                 type(u, "Detal:", "50");
                 u.click("Aceptar");
             });
        const InventML stored = read(kit.codpro.str());
        EXPECT_EQ(stored.precio1.text() + " " + stored.precio2.text(), "40.00 50.00");
    }
}

// Two stations change the same product. The first Aceptar only reports this; the second stores
// what the user typed together with what the other station wrote.
TEST_P(GoodsFormOn, IsStoredAfterAnotherStationChangedThePrice) {
    InventML inv = goods("A", "Tornillo");
    qv::insert(inv);
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [](User& u) {
             type(u, "Mayor:", "25");
             // Plays the other station while the form is open, by writing to the row directly.
             InventML theirs = read("A");
             theirs.costopro = 20, theirs.precio1 = theirs.precio2 = theirs.precio3 = 40;
             qv::update(theirs);
             u.click("Aceptar");
             EXPECT_TRUE(u.message().starts_with("Otra estación modificó"));
             u.answer("Aceptar"), u.click("Aceptar");
         });
    const InventML now = read("A");
    // The typed 25 wins for the first price, the other station's 40 stays in the second, and the
    // margin is worked out over the new cost: (25 - 20) / 25 = 20 %.
    EXPECT_EQ(now.precio1.text() + " " + now.utilprecio1.text() + " " + now.precio2.text(), "25.00 20.00 40.00");
}

// The user typed 25 with tax at 16 %, and meanwhile the rate became 8 %. The price with tax is
// kept, so the price before tax becomes 25 / 1.08 = 23.15 instead of 21.55.
TEST_P(GoodsFormOn, KeepsAPriceWithItsTaxWhenAnotherStationChangedTheRate) {
    const StationRates rates;
    glo->imppor = 16;
    InventML inv = goods("A", "Tornillo");
    inv.imppor = 16;
    qv::insert(inv);
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [](User& u) {
             type(u, "Con ITBMS:", "25");
             InventML theirs = read("A");
             theirs.imppor = 8;
             qv::update(theirs);
             u.click("Aceptar");
             EXPECT_TRUE(u.message().starts_with("Otra estación modificó"));
             u.answer("Aceptar"), u.click("Aceptar");
         });
    EXPECT_EQ(read("A").precio1.text() + " " + read("A").imppor.text(), "23.15 8.00");
}

// The line breaks after the commit, so the data is stored but the form gets an error. Saving again
// must recognise this and not apply the change a second time.
TEST_P(GoodsFormOn, StoresOnceWhatItsLineLostTheAnswerOf) {
    glo->codproau = true;
    InventML inv = goods("A", "Tornillo"), added;
    inv.existencia = 5;
    qv::insert(inv);
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    // Cuts the line at the commit, brings it back and saves again, as a user would after the error
    // message.
    const auto saveTwice = [&line](User& u) {
        line.cutAfterCommit = true;
        u.click("Aceptar");
        EXPECT_NE(u.message(), "");
        line.down = false;
        u.answer("Aceptar"), u.click("Aceptar");
    };
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [&](User& u) {
             u.click("2) Existencias-Impuestos-Servidor");
             type(u, "01 Desconocido:", "12");
             saveTwice(u);
         });
    // Going from 5 to 12 adds 7. Added twice it would be 19.
    EXPECT_EQ(read("A").existencia.text(), "12.000");
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [&](User& u) {
             u.click("2) Existencias-Impuestos-Servidor");
             type(u, "01 Desconocido:", "30");
             line.cutAfterCommit = true;
             u.click("Aceptar"), u.answer("Aceptar");
             line.down = false;
             // Another station sells one piece between the two attempts, so 30 becomes 29. The
             // repeated save may not write 30 over that: the user is told, sees 29.00 and confirms
             // it.
             InventML sold = read("A");
             qv::adjust(sold, {{sold.existencia, -1}});
             u.click("Aceptar");
             EXPECT_NE(u.message().find("las existencias cambiaron"), std::string::npos);
             u.answer("Aceptar");
             EXPECT_EQ(u.value("01 Desconocido:"), "29.00");
             u.click("Aceptar");
         });
    play([&] { EXPECT_TRUE(Updateproductos(Request::Insert, added)); },
         [&](User& u) {
             // The codes are numbered by the program here, so T-100 lands in the description. An
             // insert done twice would get a second number and show up as a third row in the count
             // below.
             u.type("fer\tTORNILLERÍA\t\tT-100\tClavo\t");
             saveTwice(u);
         });
    // The session has to point at the real connection again before line is destroyed at the end of
    // the test.
    business = &line.real;
    EXPECT_EQ(read("A").existencia.text(), "29.000");
    EXPECT_EQ(qv::View(inv).count(), 2);
}

// The station knows 16 and 8 %. A usual rate of 12 is not among them and gives way to 16, while 8
// and 0 are taken as they are.
TEST_P(GoodsFormOn, GivesEachProductARateThatTheStationHas) {
    const StationRates rates;
    for (const auto& [usual, given] : {std::pair(12, "16.00"), {8, "8.00"}, {0, "0.00"}}) {
        glo->imppor = usual;
        const std::string fresh = "NEW" + std::to_string(usual), old = "OLD" + std::to_string(usual);
        InventML inv = goods(old, "Tornillo");
        // The stored rate of 12 is refused on the first Aceptar. The second stores the product
        // with the same rate that a new one gets.
        inv.imppor = 12;  // of last year
        qv::insert(inv);
        play([&] { Updateproductos(Request::Change, inv); },
             [](User& u) {
                 u.click("Aceptar");
                 EXPECT_TRUE(u.message().starts_with("El % de impuesto indicado no corresponde")) << u.message();
                 u.answer("Aceptar"), u.click("Aceptar");
             });
        InventML added;
        play([&] { Updateproductos(Request::Insert, added); },
             [&](User& u) {
                 u.type("fer\tTORNILLERÍA\t\t" + fresh + "\t" + fresh + "\t");
                 u.click("Aceptar");
             });
        EXPECT_EQ(read(fresh).imppor.text() + " " + read(old).imppor.text(), given + std::string(" ") + given);
    }
}

// A kit must still open for viewing when its department and one of its parts no longer exist. The
// part is shown as unknown with zero amounts, and the kit keeps its stored price of 20.00 even
// after its components were visited.
TEST_P(GoodsFormOn, ShowsAKitWhoseCategoryAndPartAreGone) {
    InventML kit = goods("K", "Juego");
    kit.procompuesto = true;
    qv::insert(kit);
    ProPro rpp;
    rpp.codpro = "K", rpp.codpropro = "GONE", rpp.cantidad = 2;
    qv::insert(rpp);
    connection->execute("DELETE FROM \"IVNIVEL1\"");
    play([&] { Updateproductos(Request::View, kit); },
         [](User& u) {
             u.press(key::F6);
             EXPECT_EQ(u.row(), "\tGONE\tProducto Desconocido\t2.00\t0.00\t0.00\t0.00");
             u.click("Salir");
             EXPECT_EQ(u.value("Mayor:"), "20.00");
             u.click("Aceptar");
         });
}

// Each step types a text, tries to go on and must be sent to the first field still missing. What
// was typed stays, so every step starts where the one before it ended.
TEST_P(GoodsFormOn, TellsTheFirstThingThatIsMissingOnce) {
    const struct {
        const char *typed, *clicked, *message, *focus;
    } steps[] = {
        {"", "Grupo:", "No ha indicado el código de Departamento", "Departamento:"},
        {"", "Aceptar", "No ha indicado el departamento del producto.", "Departamento:"},
        {"FER", "Código:", "No ha indicado el código de Grupo", "Grupo:"},
        {"TORNILLERÍA", "Descripción 1:", "No ha indicado el código del producto.", "Código:"},
        {"A", "Mayor:", "No se ha indicado la descripción del producto.", "Descripción 1:"},
        {"", "Aceptar", "No se ha indicado la descripción del producto.", "Descripción 1:"},
    };
    InventML inv;
    play([&] { EXPECT_FALSE(Updateproductos(Request::Insert, inv)); },
         [&](User& u) {
             for (const auto& step : steps) {
                 u.type(step.typed);
                 u.click(step.clicked);
                 EXPECT_EQ(u.message(), step.message);
                 u.answer("Aceptar");
                 // With no message left, the sum is just the name of the focused field. A second
                 // message after the answer would make the comparison fail.
                 EXPECT_EQ(u.message() + u.focus(), step.focus);
             }
             u.press(key::Up);
             u.press(key::BackTab);
             EXPECT_EQ(u.focus(), "Código:") << "the way back ends here";
             u.click("Cancelar");
         });
}

// The up arrow on the first field closes the form, but only while nothing has been typed.
// Otherwise it asks first, and No leaves the form open with the text still in it.
TEST_P(GoodsFormOn, LetsNoArrowDropWhatWasTyped) {
    InventML inv = goods("A", "Tornillo");
    qv::insert(inv);
    const auto change = [&] { Updateproductos(Request::Change, inv); };
    play(change, [](User& u) {
        u.click("Descripción 1:");
        u.press(key::Up);  // nothing was typed: it closes
    });
    play(change, [](User& u) {
        u.click("Descripción 1:");
        u.type("Tuerca");
        u.press(key::Up);
        u.answer("No");
        u.click("Aceptar");
    });
    EXPECT_EQ(read("A").descrip1, "Tuerca");
    play(change, [](User& u) {
        // The change is on another page this time: a replacement that is not stored yet. It has to
        // count as unsaved data as well.
        u.click("4) Reemplazos");
        u.click("Agregar");
        u.type("A\t");
        u.click("Aceptar");
        u.click("1) Datos Generales");
        u.click("Descripción 1:");
        u.press(key::Up);
        EXPECT_EQ(u.message(), "Hay datos sin guardar.|¿Desea salir sin guardarlos?");
        u.answer("No");
        u.press(key::Esc);
    });
}

// The reference prices are in a row of their own, which another station changes from 4 to 6 while
// the form is open. Saving another field may not write the old 4 back.
TEST_P(GoodsFormOn, KeepsReferencePricesThatAnotherStationWrote) {
    InventML inv = goods("A", "Tornillo");
    inv.tippro = 1;
    qv::insert(inv);
    InventIm imp;
    imp.codpro = "A", imp.precio1 = 4;
    qv::insert(imp);
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [&](User& u) {
             type(u, "Referencia:", "R-1");
             imp.precio1 = 6;
             qv::update(imp);
             u.click("Aceptar");
         });
    // Reads the row again, since imp already holds 6 from the update above and would pass without
    // it.
    qv::get(imp);
    EXPECT_EQ(imp.precio1.text(), "6.00");
}

/** He changes prices all the same, and the costs stay as they were. */
TEST_P(GoodsFormOn, ShowsNoCostsToWhoMayNotSeeThem) {
    InventML inv = goods("A", "Tornillo");
    qv::insert(inv);
    const std::string cost = read("A").costopro.text();
    dct->modifcostos = dct->vercostoinfovent = false;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Change, inv)); },
         [](User& u) {
             for (const char* figure : {"Costo Actual:", "Costo Promedio:", "Utilidad %:"})
                 EXPECT_FALSE(u.shows(figure)) << figure;
             type(u, "Mayor:", "30");
             u.click("Aceptar");
         });
    EXPECT_EQ(read("A").precio1.text() + " " + read("A").costopro.text(), "30.00 " + cost);
}

// Each box is marked and cleared again. The 7 typed on the other page has to be there afterwards,
// since the product ends up as an ordinary one.
TEST_P(GoodsFormOn, HasItsStockAgainThatWasMarkedByMistake) {
    InventML inv;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Insert, inv)); },
         [](User& u) {
             u.type("FER\tTORNILLERÍA\t\tT-1\tTornillo\t"), type(u, "Costo Actual:", "10");
             u.press(key::Alt + '2'), type(u, "01 Desconocido:", "7"), u.press(key::Alt + '1');
             for (const char* box : {"¿Producto con seriales?", "¿Kit o producto compuesto?"})
                 u.click(box), u.click(box);
             u.click("Aceptar");
         });
    EXPECT_EQ(read("T-1").existencia.text(), "7.000");
}

// Without the right to change costs, the user cannot repair a cost by hand. The two parts bring in
// a cost of 20 and a price of 40. When the kit box is cleared the cost must go back to 0.00 by
// itself, while the price stays.
TEST_P(GoodsFormOn, TakesBackTheCostsOfAKitThatIsNoneAfterAll) {
    add(goods("A", "Tornillo"));
    dct->modifcostos = false;
    InventML inv;
    play([&] { EXPECT_TRUE(Updateproductos(Request::Insert, inv)); },
         [](User& u) {
             u.type("FER\tTORNILLERÍA\t\tK\tJuego\t");
             u.click("¿Kit o producto compuesto?");
             u.press(key::F6), u.press(key::Insert), u.type("A\n2\n\n"), u.press(key::Esc);
             u.click("¿Kit o producto compuesto?");
             u.click("Aceptar");
         });
    EXPECT_EQ(read("K").costopro.text() + " " + read("K").precio1.text(), "0.00 40.00");
}

}  // namespace shop::inventory
