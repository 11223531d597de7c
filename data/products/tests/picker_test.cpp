/*
 * Plays a scripted user against the product lists and checks which code comes back and what the
 * screen showed on the way. Each test hands play two functions: the first opens a picker or
 * window, the second acts as the user while it is open, and what was chosen is checked inside the
 * call or after play returns. The fixture stores six products and one service, and row counts
 * build on those seven plus whatever a test adds. Settings live in the shared dct and glo, which
 * tests may change because the fixture's destructor resets them.
 */
#include "data/products/picker.h"

#include <array>

#include "data/company/session.h"
#include "data/products/alternatives.h"
#include "data/products/tests/fixture.h"
#include "data/tables/almacen.h"
#include "data/tables/departml.h"
#include "data/tables/prodequivalencias.h"
#include "data/tables/prodreemplazos.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop {

namespace {

class PickersOn : public ShopOn {
  protected:
    PickersOn() {
        glo->titprecio1 = "Detal", glo->titprecio2 = "Mayor", glo->titprecio3 = "Especial", glo->idimpuesto = "ITBMS";
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
        dct->vercostoinfovent = true, dct->facinfo = false;
        dct->accarc = dct->accproductos = true;
        DepartML dep;
        dep.codigo = "01", dep.nombre = "Ferretería";
        add(std::move(dep));
        const char* names[] = {"Principal", "Tienda Norte", "Tránsito"};
        for (int i = 0; i < 3; ++i) {
            Almacen alm;
            alm.codigo = "0" + std::to_string(i + 1), alm.nombre = names[i];
            add(std::move(alm));
        }
        // Codes and references run in opposite directions, from A10 with R-7 to S01 with R-1, so a
        // list sorted by the wrong field lands on another row. The tests assert names, totals and
        // counts taken from these rows; a change here has to be followed through their numbers.
        const struct {
            const char *code, *name, *reference;
            int stock;
        } rows[] = {{"A10", "Tornillo 1/4 pulg.", "R-7", 40}, {"A11", "Tornillo 1/2*3 acero", "R-5", 12},
                    {"B20", "Ñandú de adorno", "R-6", 1},     {"B21", "Pintura látex 100% blanca", "R-4", 9},
                    {"C30", "Llave ajustable", "R-3", 3},     {"C31", "Cinta métrica 5 m", "R-2", 25},
                    {"S01", "Corte de vidrio", "R-1", 0}};
        for (const auto& row : rows) {
            InventML inv = product(row.code, row.name, row.stock);
            inv.codref = row.reference;
            inv.descrip2 = "Caja de 100 unidades", inv.unidad = "UND";
            // These 2 come on top of the stock in the row, so totals are two higher than the table
            // says: C31 shows 25 + 2 = 27.00, and even the service S01 holds 2. The reserved 3 are
            // not taken off that total.
            inv.existencia5 = 2, inv.ubicacion1 = "A-04-2", inv.canreservada = 3;
            inv.grupoinv = "TORNILLERÍA", inv.lineainv = "ACERO";
            inv.imppor = 16, inv.precio1 = 100, inv.precio2 = 90, inv.precio3 = 85, inv.costoact = 70;
            // Codes in S are services and codes in B are exempt. The exempt ones still hold a rate
            // of 16, which lets a test tell whether the tax shown follows the flag or the rate.
            inv.tipinv = row.code[0] == 'S';
            inv.exento = row.code[0] == 'B';
            add(std::move(inv));
        }
    }
    // dct and glo outlive the fixture, so flags such as rap_ventas would otherwise reach the next
    // test. The quantity mask has to be set after clear(), or later quantities would be without
    // it.
    ~PickersOn() override { dct->clear(), glo->clear(), dct->maskcant = "@n-12.2"; }
};
// TEST_P bodies run only for a fixture that has been instantiated, so a new parameterized fixture
// needs its own line like this one.
ON_BOTH_DATABASES(PickersOn);

}  // namespace

TEST_P(PickersOn, NarrowByCodeOrByAPieceOfTheName) {
    glo->estadiseninfoprod = true;
    std::string code;
    // The text passed on opening only places the bar: B2 is no complete code, yet the list keeps
    // all 7 rows and stands on B20, the first code that begins so. It is text entered in Buscar
    // that takes rows away.
    play([&] { code = findProduct(FindBy::code, "B2"); },
         [](User& u) {
             u.press(key::F3);
             EXPECT_EQ(u.title(), "Consultando Producto");
             EXPECT_EQ(u.value("Código:"), "B20");
             u.press(key::Esc);
             EXPECT_EQ(u.title(), "Productos y servicios disponibles");
             EXPECT_EQ(u.rows(), 7);
             EXPECT_EQ(u.row().substr(0, 3), "B20") << "it begins at what was typed";
             EXPECT_EQ(u.value("ITBMS:"), "0.00") << "exempt, whatever rate it holds";
             EXPECT_EQ(u.value("Buscar:"), "");
             u.shot("picker.png");
             u.screen(1024, 768), u.shot("picker-1024.png"), u.screen(1366, 768);
             // With a leading star the text is looked for in the names, in either case of letters,
             // so the two Tornillo rows remain.
             u.type("*TORN");
             EXPECT_EQ(u.focus(), "Buscar:") << "letters typed on the list go on in the box";
             u.press(key::Enter);
             EXPECT_EQ(u.rows(), 2);
             // Stars, percent signs and underscores are ordinary characters in names such as 1/2*3
             // or 100%, and typing them has to leave something to choose from.
             for (const char* text : {"*1/2*3", "1%", "*100_ b"}) {
                 u.click("Buscar:");
                 u.type(text);
                 u.press(key::Enter);
                 EXPECT_GE(u.rows(), 1) << text;
             }
             // Quotes and backslashes must reach the database as plain text: they match no product
             // and raise no error. With an empty list there is nothing to return, so the button
             // has to be disabled.
             for (const char* text : {"'; DROP TABLE x", "\"\\", "zzz"}) {
                 u.click("Buscar:");
                 u.type(text);
                 u.press(key::Enter);
                 EXPECT_EQ(u.rows(), 0) << text;
                 EXPECT_FALSE(u.enabled("Seleccionar"));
             }
             // A search replaces the one before it, so the list recovers from the empty result and
             // A11 can be chosen.
             u.click("Buscar:");
             u.type("A");
             u.press(key::Enter);
             u.row("A11");
             u.press(key::Enter);
         });
    EXPECT_EQ(code, "A11");
}

TEST_P(PickersOn, GoToTheTextInTheirOrder) {
    // For each picker: the text it opens with, the text typed on the list, how the row reached
    // must begin, and the number of rows before and after. Columns are joined by tabs, so begins
    // also fixes which column comes first. The stock lists by name and by code leave the service
    // out and count 6; the one by reference keeps it and counts 7.
    const struct {
        ProductPicker picker;
        const char *opened, *typed, *begins;
        int all;
    } cases[] = {
        {ProductPicker::name, "llave", "pin", "B21\tPintura látex", 7},
        {ProductPicker::fastName, "", "ñ", "B20\tÑandú", 7},
        {ProductPicker::reference, "R-3", "r-6", "B20\t", 7},
        {ProductPicker::fastReference, "", "R-2", "C31\t", 7},
        {ProductPicker::alias, "B", "c3", "C30\t", 7},
        {ProductPicker::fastAlias, "B", "c31", "C31\t", 7},
        {ProductPicker::replacement, "B", "c3", "C30\t", 7},
        {ProductPicker::fastReplacement, "B", "c3", "C30\t", 7},
        {ProductPicker::component, "B", "s", "S01\t", 7},
        {ProductPicker::fastComponent, "B", "s", "S01\t", 7},
        {ProductPicker::stockName, "", "llave", "Llave ajustable\tC30\tR-3\t3.00\t0.00", 6},
        {ProductPicker::stockCode, "", "b", "B20\tÑandú de adorno\tR-6\t1.00\t0.00\t0.00\t0.00\t2.00", 6},
        {ProductPicker::stockReference, "", "r-1", "R-1\tS01\tCorte", 7},
    };
    for (const auto& c : cases) {
        std::string code;
        play([&] { code = pickProduct(c.picker, c.opened); },
             [&](User& u) {
                 EXPECT_EQ(u.rows(), c.all) << c.begins;
                 EXPECT_EQ(u.value("Buscar:"), "");
                 u.type(c.typed);
                 EXPECT_EQ(u.rows(), c.all) << "nothing is narrowed";
                 EXPECT_TRUE(u.row().starts_with(c.begins)) << u.row();
                 u.press(key::Enter);
                 u.press(key::Enter);
             });
        // The code is looked for inside the expected row, as its column differs between lists. An
        // empty code would be found in any text, hence the second check.
        EXPECT_NE(std::string(c.begins).find(code), std::string::npos) << code;
        EXPECT_NE(code, "");
    }
}

TEST_P(PickersOn, ShowServicesAndProductsApart) {
    // insideName opens with a text to look for, the others with none. The letter i occurs in five
    // names, those of A10, A11, B21, C31 and S01, so that list has 5 rows, 4 of them products. The
    // other lists have 7 and 6, which is why the counts below are lower bounds.
    for (const ProductPicker picker : {ProductPicker::code, ProductPicker::name, ProductPicker::fastAlias,
                                       ProductPicker::insideName, ProductPicker::fastComponent})
        play([&] { EXPECT_EQ(pickProduct(picker, picker == ProductPicker::insideName ? "i" : ""), ""); },
             [&](User& u) {
                 u.click("2) Solo Servicios");
                 EXPECT_EQ(u.row().substr(0, 3), "S01");
                 EXPECT_EQ(u.rows(), 1);
                 u.click("3) Solo Productos");
                 EXPECT_EQ(u.row().substr(0, 3), "A10");
                 EXPECT_GE(u.rows(), 4);
                 u.click("1) Su Selección");
                 EXPECT_GE(u.rows(), 5);
                 u.press(key::Esc);
             });
}

TEST_P(PickersOn, FindTextsInsideNames) {
    // Names count down while codes count up: X100 is Bombillo 99% and X129 is Bombillo 70%. A
    // batch picked by code and shown by name therefore starts with its highest code.
    for (int i = 0; i < 30; ++i)
        add(product("X" + std::to_string(100 + i), "Bombillo " + std::to_string(99 - i) + "% ahorro"));
    for (const bool fast : {false, true}) {
        dct->rap_ventas = fast;
        // Matches arrive in batches of 24 with rap_ventas and 14 without. The first 14 by code are
        // X100 to X113, and X113 has the lowest name among them; with 24 it is X123.
        const int most = fast ? 24 : 14;
        std::string code;
        play([&] { code = findProduct(FindBy::name, "*BOMB*"); },
             [&](User& u) {
                 EXPECT_EQ(u.rows(), most);
                 EXPECT_EQ(u.row().substr(0, 4), fast ? "X123" : "X113") << "the first by code, shown by name";
                 u.click("Buscar mas...");
                 // Two batches of 14 give 28, so the slow list needs a third for the last two,
                 // while 24 + 24 already passes 30. The button must be tested before that click,
                 // since it is disabled once nothing is left.
                 EXPECT_EQ(u.rows(), std::min(30, 2 * most));
                 if (u.enabled("Buscar mas...")) u.click("Buscar mas...");
                 EXPECT_EQ(u.rows(), 30);
                 EXPECT_FALSE(u.enabled("Buscar mas...")) << "no match comes twice";
                 u.press(key::Enter);
             });
        // With all 30 loaded, the lowest name is Bombillo 70%, which belongs to X129.
        EXPECT_EQ(code, "X129");
    }
    // rap_ventas is still true from the last round, so a search stops at 24. The percent sign
    // occurs in 31 names, the 30 added and B21, and fills one batch. A question mark is taken
    // literally and occurs in none. Stars with no text between them are no search at all and give
    // the full list of 7 + 30 = 37, beyond the size of a batch.
    for (const char* text : {"*%*", "*2*3*", "*?*", "**", "*"})
        play([&] { EXPECT_EQ(findProduct(FindBy::name, text), ""); },
             [&](User& u) {
                 const std::string typed = text;
                 EXPECT_EQ(u.rows(), typed == "*%*" ? 24 : typed == "*2*3*" ? 1 : typed == "*?*" ? 0 : 37) << text;
                 u.press(key::Esc);
             });
}

TEST_P(PickersOn, FindNamesWhoseAccentsWereNotTyped) {
    add(product("L1", "Lámina cóncava TRÉBOL eléctrico"));
    // Missing, complete and misplaced accents must all find the one product, both through the
    // opening text and through the Buscar box. The two ways are checked separately because either
    // could compare accents on its own.
    for (const char* text : {"concava", "CÓNCAVA", "trebol electrico", "concáva"}) {
        std::string code;
        play([&] { code = findProduct(FindBy::name, "*" + std::string(text) + "*"); },
             [&](User& u) {
                 EXPECT_EQ(u.rows(), 1) << text;
                 u.press(key::Enter);
             });
        EXPECT_EQ(code, "L1") << text;
        play([&] { code = findProduct(FindBy::code, ""); },
             [&](User& u) {
                 u.click("Buscar:");
                 u.type("*" + std::string(text) + "\n");
                 EXPECT_EQ(u.rows(), 1) << text;
                 u.press(key::Enter);
             });
        EXPECT_EQ(code, "L1") << text;
    }
    // The name doubles as the code here. Accents are ignored in both directions: cafe finds Café,
    // and CAFÉ finds CAFE and Cafetera.
    for (const char* name : {"Café molido", "CAFE verde", "Cafetera"}) add(product(name, name));
    // Ignoring accents must not turn a vowel into a wildcard: cuncava differs from cóncava by more
    // than its accent and finds nothing.
    for (const auto& [text, found] : {std::pair{"*cuncava*", 0}, {"*cafe*", 3}, {"*CAFÉ*", 3}})
        play([text = text] { EXPECT_EQ(findProduct(FindBy::name, text), ""); },
             [&, found = found](User& u) {
                 EXPECT_EQ(u.rows(), found) << text;
                 u.press(key::Esc);
             });
    play([] { EXPECT_EQ(findProduct(FindBy::code, ""), ""); },
         [](User& u) {
             u.click("Buscar:");
             u.type("*cafe*\n");
             EXPECT_EQ(u.rows(), 3);
             u.press(key::Esc);
         });
}

TEST_P(PickersOn, GiveAReplacementOrAnEquivalent) {
    // C30 gets one replacement that exists, and two equivalents of which GONE has no product
    // behind it.
    ProdReemplazos prr;
    prr.codpro = "C30", prr.codreemplazo = "C31", prr.indice = "1";
    add(std::move(prr));
    ProdEquivalencias pre;
    pre.codpro = "C30", pre.codequivalencia = "A10", pre.indice = "1";
    add(std::move(pre));
    // The record was moved from, so it is assigned afresh before its fields are filled again.
    pre = {};
    pre.codpro = "C30", pre.codequivalencia = "GONE", pre.indice = "2";
    add(std::move(pre));
    // Goes from the list to the replacements of C30 and takes C31. What happens next depends on
    // the picker, so each case below goes on from here in its own way.
    const auto replace = [](User& u) {
        u.row("Llave");
        u.click("Reemplazos");
        EXPECT_EQ(u.title(), "Selección de reemplazos");
        EXPECT_EQ(u.row(), "C31\tCinta métrica 5 m\tR-2\t27.00");
        u.press(key::Enter);
    };
    std::string code;
    play([&] { code = pickProduct(ProductPicker::name); },
         [&](User& u) {
             replace(u);
             EXPECT_EQ(u.value("Reemplazo elegido:"), "C31  Cinta métrica 5 m");
             u.press(key::Esc);
         });
    EXPECT_EQ(code, "C31") << "it waits, and counts however the list is left";
    // The replacement belongs to the row it was chosen for. Moving to Corte drops it, and coming
    // back to Llave does not restore it, so Enter gives C30 itself.
    play([&] { code = pickProduct(ProductPicker::name); },
         [&](User& u) {
             replace(u);
             u.row("Corte");
             u.row("Llave");
             u.press(key::Enter);
         });
    EXPECT_EQ(code, "C30") << "another row forgets it";
    play([&] { code = pickProduct(ProductPicker::fastCode); }, replace);
    EXPECT_EQ(code, "C31") << "here it closes the list";
    play([&] { code = pickProduct(ProductPicker::reference); },
         [&](User& u) {
             u.row("Llave");
             u.click("Equivalencias");
             EXPECT_EQ(u.rows(), 2);
             u.shot("equivalents.png");
             // End reaches GONE, the equivalent with index 2. Enter has no effect there and the
             // same window stays open, so A10 can still be taken.
             u.press(key::End), u.press(key::Enter);
             EXPECT_EQ(u.title(), "Selección de equivalencias") << "what no longer exists cannot be chosen";
             u.row("A10");
             u.click("Seleccionar");
         });
    EXPECT_EQ(code, "A10");
}

TEST_P(PickersOn, KeepEquivalentsWhileChoosing) {
    ParameML par;
    par.prime();
    par.control = 1;
    qv::accumulate(std::array<const qv::Record*, 1>{&par});
    std::string code;
    // Adds an equivalent from within the choice: the form already holds A10 as the product, and
    // c31 typed in small letters is stored as C31.
    play([&] { code = pickProduct(ProductPicker::code, "A10"); },
         [&](User& u) {
             u.click("Equivalencias");
             EXPECT_EQ(u.rows(), 0);
             u.click("Agregar");
             EXPECT_EQ(u.value("Producto:"), "A10");
             u.click("Equivalencia:");
             u.type("c31\t");
             u.click("Aceptar");
             EXPECT_EQ(u.row(), "C31\tCinta métrica 5 m\tR-2\t27.00");
             u.press(key::Delete);
             EXPECT_EQ(u.message(), "¿Desea borrar C31 Cinta métrica 5 m de «Equivalencias»?");
             // Answering No must keep the row, or the Enter after it would have nothing to return.
             u.answer("No"), u.press(key::Enter);
         });
    EXPECT_EQ(code, "C31");
}

TEST_P(PickersOn, OnlyWhoMaintainsProductsMaintainsWhatStandsForThem) {
    ProdReemplazos prr;
    prr.codpro = "C30", prr.codreemplazo = "C31", prr.indice = "1";
    add(std::move(prr));
    // Each of the three settings is enough to take maintenance away. The round first restores a
    // user who may do everything, then turns one setting the wrong way: solofac to true, or one of
    // the two access flags to false. Without the restoring, the second round would still be
    // blocked by the first.
    for (bool Dct::* const right : {&Dct::solofac, &Dct::accarc, &Dct::accproductos}) {
        dct->solofac = false, dct->accarc = dct->accproductos = true;
        (*dct).*right = right == &Dct::solofac;
        play([&] { EXPECT_EQ(pickProduct(ProductPicker::fastCode, "C30"), "C31"); },
             [](User& u) {
                 u.click("Reemplazos");
                 for (const char* button : {"Agregar", "Modificar", "Borrar"}) EXPECT_FALSE(u.shows(button)) << button;
                 // The keys and the right button must be as dead as the hidden buttons are absent.
                 // Title and message are compared as one text, so a form that opened or a question
                 // that appeared would both show up. Choosing C31 still works.
                 u.press(key::Insert), u.press(key::Delete), u.rightClick("C31");
                 EXPECT_EQ(u.title() + u.message(), "Selección de reemplazos");
                 u.press(key::Enter);
             });
    }
}

TEST_P(PickersOn, KeepReplacementsOfANewProductInItsForm) {
    ProdReemplazos prr;
    prr.codpro = "NEW", prr.indice = "1";
    // NEW is passed as a record and never inserted. The form fills prr and returns true, but the
    // table must stay empty, as the replacement still belongs to a product that is not stored.
    play([&] { EXPECT_TRUE(Update_Reemplazo_INV(Request::Change, prr, product("NEW", "Nuevo"))); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Reemplazos");
             u.type("c31\t");
             u.click("Aceptar");
         });
    EXPECT_EQ(prr.codreemplazo, "C31");
    EXPECT_EQ(qv::View(prr).count(), 0);
}

TEST_P(PickersOn, SearchByPatternsWhereReplacementsAndPartsAreChosen) {
    play([&] { EXPECT_EQ(pickProduct(ProductPicker::replacement), ""); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Valor:"));
             u.click("2) Por descripción");
             u.press(key::F2);
             // A newline in the typed text presses Enter, so this confirms the field offered,
             // enters tor and starts the search. No code begins with tor, hence no rows.
             u.type("\ntor\n");
             EXPECT_EQ(u.rows(), 0) << "by code";
             u.click("Buscar y Ordenar");
             // Right moves on to the next field before it is confirmed, and tor is then compared
             // with the names.
             u.press(key::Right);
             u.type("\ntor\n");
             EXPECT_FALSE(u.shows("Valor:"));
             u.shot("searched.png");
             EXPECT_EQ(u.rows(), 2) << "what begins with it";
             // The page by description stays in charge of the order: Tornillo 1/2*3 comes before
             // Tornillo 1/4, so A11 precedes A10.
             EXPECT_EQ(u.row().substr(0, 3), "A11") << "in the order of the open page";
             u.press(key::F2);
             u.shot("search.png");
             u.press(key::Esc);
             u.press(key::Esc);
         });
    std::string code;
    play([&] { code = pickProduct(ProductPicker::component); },
         [](User& u) {
             u.click("Referencia");
             // A reference has to match from end to end. No product has just r-, while r-? allows
             // one more character and fits R-1 to R-7, of which R-1 is S01. In the same way ?-3
             // leaves only R-3, the reference of C30.
             u.type("\nr-\n");
             EXPECT_EQ(u.rows(), 0) << "the whole field";
             u.press(key::F2);
             u.type("\nr-?\n");
             EXPECT_EQ(u.row().substr(0, 3), "S01") << "in the order of that field";
             u.shot("parts.png");
             u.press(key::F2);
             u.type("\n?-3\n");
             u.press(key::Enter);
         });
    EXPECT_EQ(code, "C30");
}

TEST_P(PickersOn, AreSortedByWhatAllWarehousesHold) {
    InventML far = read("C30");
    // The total of C30 becomes 3 + 30 + 2 = 35, the second highest. Were existencia3 left out of
    // the sum, it would sort near the bottom with 5.
    far.existencia3 = 30;
    qv::update(far);
    for (const ProductPicker picker : {ProductPicker::fastCode, ProductPicker::fastInsideName})
        play([&] { pickProduct(picker, picker == ProductPicker::fastCode ? "" : "a"); },
             [](User& u) {
                 // The second click on the heading turns the order round, so the highest total
                 // comes first.
                 u.heading("Existencias"), u.heading("Existencias");
                 std::string stocks;
                 for (const std::string& line : u.lines()) stocks += line.substr(line.rfind('\t'));
                 // Only the last column is collected, with its tab in front. The five totals are
                 // searched for as a run because the lists differ around them: the one by code
                 // also has A10 with 42 and S01 with 2, whose names have no letter a and so are
                 // missing from the other.
                 EXPECT_NE(stocks.find("\t35.00\t27.00\t14.00\t11.00\t3.00"), std::string::npos) << stocks;
                 u.press(key::End);
                 u.press(key::Esc);
             });
}

TEST_P(PickersOn, TakeAnyNonsense) {
    // Walks the enumerators by number from 0 to stockReference, so a picker declared after that
    // one would not be covered until this bound is moved.
    for (int member = 0; member <= static_cast<int>(ProductPicker::stockReference); ++member)
        for (const char* text : {"'\"; --", "%\\_", "***", "zzzzzzzzzzññññññññññ[[[[[!!!!!"}) {
            const auto picker = static_cast<ProductPicker>(member);
            const bool inside = picker == ProductPicker::insideName || picker == ProductPicker::fastInsideName;
            play([&] { EXPECT_EQ(pickProduct(picker, text), ""); },
                 [&](User& u) {
                     // The two pickers that look inside names get the text on opening; the others
                     // also get it through their Buscar box.
                     if (!inside) u.click("Buscar:"), u.type(text), u.press(key::Enter);
                     // On an empty list the keys that choose or show a product have no row to work
                     // on and must do nothing. Leaving through Salir then has to return an empty
                     // code.
                     if (!u.rows()) u.press(key::Enter), u.press(key::F3), u.press(key::F10);
                     if (u.shows("Filtrar:") || u.shows("Buscar y Ordenar"))
                         u.press(key::F2), u.type("\n"), u.type(text), u.press(key::Enter);
                     EXPECT_EQ(u.message(), "") << member << text;
                     u.click("Salir");
                 });
        }
}

TEST_P(PickersOn, LeaveWhatWasThere) {
    InventML inv = read("B20");
    // The record passed in decides where the list opens. Moving to the last row and leaving must
    // return false and keep B20 in it.
    play([&] { EXPECT_FALSE(SeleccInventarioEstandarNOMBRE(Request::Select, inv)); },
         [](User& u) {
             EXPECT_EQ(u.row().substr(0, 3), "B20");
             u.press(key::End);
             u.press(key::Esc);
         });
    EXPECT_EQ(inv.codpro, "B20");
    // With no departments left the picker refuses with a message before showing a list, and
    // returns false as it does for a choice given up.
    connection->execute("DELETE FROM \"IVNIVEL1\"");
    play([&] { EXPECT_FALSE(SeleccInventario_REM_EQU(Request::Select, inv)); },
         [](User& u) {
             EXPECT_EQ(u.message(), "No posee departamentos definidos, No se pueden crear productos.");
             u.answer("Aceptar");
         });
}

TEST_P(PickersOn, ServeTheCodeFieldOfALine) {
    InventML inv;
    qv::Text<15> code;
    play(
        [&] {
            Window w("Renglón");
            // The lookup ties the typed code to inv: a code that exists fills the record, any
            // other opens the picker at the nearest row.
            w.entry("Producto:", code).lookup(inv, SeleccInventarioEstandar);
            w.entry("Cantidad:", inv.cancom);
            w.ok();
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.type("b2\t");
            EXPECT_EQ(u.title(), "Productos y servicios disponibles") << "an unknown code is looked for";
            EXPECT_EQ(u.row().substr(0, 3), "B20");
            // Leaving the picker goes back to the same field, where the code can be typed again
            // and looked for a second time.
            u.press(key::Esc);
            EXPECT_EQ(u.focus(), "Producto:");
            u.type("b2\t");
            u.press(key::Down);
            u.press(key::Enter);
            EXPECT_EQ(u.value("Producto:"), "B21");
            EXPECT_EQ(inv.precio2.text(), "90.00") << "the whole product is there";
            u.click("Producto:");
            // F2 opens the picker even though B21 is a valid code, and leaving it must not touch
            // the field.
            u.press(key::F2);
            u.press(key::Esc);
            EXPECT_EQ(code, "B21") << "left as it was";
            u.press(key::Esc);
        });
}

}  // namespace shop
