/*
 * Exercises the attributes of products: how a value prints, how a definition reaches the products
 * of its category, and how windows and searches treat both. The fixture stores two categories and
 * five products; the tests define attributes by call or through a scripted user, then read the
 * stored values back. In each play call the first function opens a window and the second is the
 * user working in it, so the steps of a script must follow the order in which windows open and
 * close.
 */
#include "data/products/attributes.h"

#include <array>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/products/tests/fixture.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/departml.h"
#include "data/tables/parameml.h"
#include "data/tables/tabdetalle.h"
#include "data/tables/tabheader.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop {

namespace {

// Starts each test with A1 and A2 in category 01 and B1 to B3 in category 02, none with an
// attribute yet. The row counts expected below rest on these five products.
class AttributesOn : public ShopOn {
  protected:
    AttributesOn() {
        dct->nomcat1 = "Departamento";
        dct->cat1 = true;
        ParameML par;
        par.prime();
        par.control = 1;
        qv::accumulate(std::array<const qv::Record*, 1>{&par});
        for (const auto& [code, name] : {std::pair{"01", "Alimentos"}, {"02", "Ropa"}}) {
            DepartML dep;
            dep.codigo = code, dep.nombre = name;
            add(std::move(dep));
        }
        for (const char* code : {"A1", "A2", "B1", "B2", "B3"}) {
            InventML inv = product(code, "Producto " + std::string(code));
            inv.codigo = code[0] == 'A' ? "01" : "02";
            // The literal becomes a std::string so that the texts are compared, not two pointers.
            // B3 is the only product with this mark, which matters to the last search of
            // FindProducts.
            inv.tipinv = code == std::string("B3");
            add(std::move(inv));
        }
    }
    // dct outlives the test. Clearing it also empties the quantity mask, so the mask is set again
    // for whatever test runs next.
    ~AttributesOn() override { dct->clear(), dct->maskcant = "@n-12.2"; }

    // Goes through addAttribute instead of inserting a bare row, so the products of the category
    // get their values as well. The record it returns carries the id by which valueOf and give
    // find those values.
    static Atributos define(const char* category, const char* label, const char* kind, const char* value) {
        Atributos atr;
        atr.codigo = category, atr.etiqueta = label, atr.tipo = kind, atr.valdefecto1 = value, atr.busquedas = true;
        addAttribute(atr);
        return atr;
    }
    // Tells a product without a row ("none") from one whose value is blank; the tests rely on that
    // difference.
    static std::string valueOf(const char* product, const Atributos& atr) {
        AtributosxProducto pca;
        pca.codpro = product, pca.id = atr.id;
        return qv::get(pca) ? pca.valor.str() : "none";
    }
    // Changes the value of one product, as a user would do by hand. The row must exist already, so
    // the attribute has to be defined for the product's category first.
    static void give(const char* product, const Atributos& atr, const char* value) {
        AtributosxProducto pca;
        pca.codpro = product, pca.id = atr.id;
        ASSERT_TRUE(qv::get(pca));
        pca.valor = value;
        qv::update(pca);
    }
};
ON_BOTH_DATABASES(AttributesOn);

}  // namespace

TEST_P(AttributesOn, ShowTheirValuesByKind) {
    // Only the detail row is stored, without a header for COL: the text of kind T is found by the
    // pair COL and R alone, and a pair that is not there prints nothing.
    TabDetalle dta;
    dta.codorgh = "COL", dta.codorgd = "R", dta.descrip = "Rojo";
    add(std::move(dta));
    const struct {
        const char *kind, *value, *table, *text;
    } cases[] = {{"N", "1234.5", "", "1,234.50"},
                 {"N", "0", "", ""},
                 {"N", "abc", "", ""},
                 {"A", "abc", "", "abc"},
                 {"T", "R", "COL", "Rojo"},
                 {"T", "R", "OTRA", ""},
                 {"T", "", "COL", ""},
                 {"F", "05062024", "", "05/06/2024"}};
    for (const auto& c : cases) EXPECT_EQ(attributeText(c.kind, c.value, c.table), c.text) << c.kind << c.value;
}

// Follows one definition through its changes. A new label touches no value, a new default replaces
// only values still equal to the old one, and a new kind resets them all.
TEST_P(AttributesOn, ReachEveryProductOfTheirCategory) {
    Atributos color = define("02", "Color", "A", "Blanco");
    // The values are joined to check three products at once. A1 is in category 01, so it has no
    // row.
    EXPECT_EQ(valueOf("B1", color) + valueOf("B3", color) + valueOf("A1", color), "BlancoBlanconone");
    give("B2", color, "Rojo");
    color.etiqueta = "Tono";
    changeAttribute(color);
    EXPECT_EQ(valueOf("B2", color), "Rojo") << "another label changes no value";
    color.valdefecto1 = "Negro";
    changeAttribute(color);
    EXPECT_EQ(valueOf("B1", color) + valueOf("B2", color), "NegroRojo") << "only what was never changed";
    // B4 is inserted directly after the attribute was defined. The change of kind below must give
    // it a value too.
    InventML inv = product("B4", "Nuevo");
    inv.codigo = "02";
    add(std::move(inv));
    color.tipo = "N", color.valdefecto1 = "7";
    changeAttribute(color);
    // Rojo is no number, so even the value given by hand yields to the new default, which is
    // stored with two decimals.
    EXPECT_EQ(valueOf("B1", color) + " " + valueOf("B2", color) + " " + valueOf("B4", color), "7.00 7.00 7.00");
    Atributos twin;
    // Differs from the stored label Tono only in its capital, and that is enough to be refused
    // within one category.
    twin.codigo = "02", twin.etiqueta = "tono", twin.tipo = "A";
    EXPECT_THROW(addAttribute(twin), qv::DbError);
    AtributosxProducto pca;
    // One row for each of B1 to B4.
    EXPECT_EQ(qv::View(pca).count(), 4) << "a refused definition leaves nothing";
}

// Walks the whole path by hand: a table of values, an attribute that draws on it, the value of one
// product, and the removal of an entry that a product uses.
TEST_P(AttributesOn, AreDefinedAndFilledInByHand) {
    play([] { TablasAtributos(); },
         [](User& u) {
             u.click("Agregar");
             EXPECT_EQ(u.message(), "No ha seleccionado la tabla.");
             u.answer("Aceptar");
             u.press(key::F2);
             u.click("Agregar");
             u.type("COL\tColores");
             u.click("Aceptar");
             u.press(key::Enter);
             EXPECT_EQ(u.value("Tabla:"), "COL  Colores");
             u.click("Agregar");
             // The form comes back empty after each accepted entry, so Agregar is clicked once and
             // Esc ends the series.
             for (const char* value : {"R\tRojo", "A\tAzul"}) u.type(value), u.click("Aceptar");
             u.press(key::Esc);
             EXPECT_EQ(u.rows(), 2);
             u.shot("tables.png");
             u.press(key::Esc);
         });
    play([] { Atributos_Brw(); },
         [](User& u) {
             u.click("Agregar");
             EXPECT_EQ(u.message(), "No ha seleccionado el código de Departamento");
             u.answer("Aceptar");
             u.press(key::F2);
             u.row("Ropa");
             u.press(key::Enter);
             u.click("Agregar");
             u.click("Etiqueta:");
             u.type("Color");
             u.click("Tabla");
             u.click("Tabla:");
             u.type("COL\tR");
             u.shot("attribute.png");
             u.click("Aceptar");
             EXPECT_EQ(u.row(), "000001\tColor\tTabla");
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_NE(u.message(), "") << "products have values";
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    AtributosxProducto pca;
    pca.codpro = "B1", pca.id = 1;
    ASSERT_TRUE(qv::get(pca));
    // The row keeps both the text and the code it was chosen by, so a search can read the text
    // without the table.
    EXPECT_EQ(pca.valor + pca.codorgd, "RojoR");
    play([&] { EXPECT_TRUE(UpdateAtributosxProducto(Request::Change, pca)); },
         [](User& u) {
             u.type("A\t");
             u.click("Aceptar");
         });
    EXPECT_EQ(pca.valor, "Azul");
    TabDetalle dta;
    dta.codorgh = "COL", dta.codorgd = "A";
    ASSERT_TRUE(qv::get(dta));
    qv::remove(dta);
    AtributosxProducto left;
    // B1 to B3 each had a row. B1 was the one using A, so its row goes and two stay.
    EXPECT_EQ(qv::View(left).count(), 2) << "values of products go with it";
}

// Day comes before month, and separators, leading zeros and the century may be left out: 5-6-24 is
// 05/06/2024.
TEST_P(AttributesOn, TakeADateHoweverItIsTyped) {
    const struct {
        const char *typed, *given;  // none: refused
    } cases[] = {{"25/12/2021", "25/12/2021"}, {"251221", "25/12/2021"}, {"25122021", "25/12/2021"},
                 {"5-6-24", "05/06/2024"},     {"31/02/2024", ""},       {"Navidad", ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        Atributos atr;
        // The typed text serves as the label too, which keeps the labels of the cases different
        // within category 02.
        atr.codigo = "02", atr.etiqueta = c.typed, atr.tipo = "F";
        play([&] { EXPECT_EQ(UpdateAtributos(Request::Insert, atr), *c.given != 0); },
             [&](User& u) {
                 u.click("Valor por defecto:");
                 u.type(c.typed);
                 u.click("Aceptar");
                 if (*c.given) return;
                 // After a refusal the form stays open with the focus on the field. It has to be
                 // left with Salir, or play would not return.
                 EXPECT_TRUE(u.message().starts_with("Esa fecha no existe."));
                 u.answer("Aceptar");
                 EXPECT_EQ(u.focus(), "Valor por defecto:");
                 u.click("Salir");
             });
        EXPECT_EQ(valueOf("B1", atr), *c.given ? c.given : "none");
    }
    Atributos stored = define("02", "Vence", "F", "25/12/2021");  // by an earlier version
    // The row is there but blank, since the answer is not "none". Opening the definition and
    // accepting it unchanged is what fills in the date.
    EXPECT_EQ(valueOf("B1", stored), "");
    play([&] { EXPECT_TRUE(UpdateAtributos(Request::Change, stored)); }, [](User& u) { u.click("Aceptar"); });
    EXPECT_EQ(valueOf("B1", stored), "25/12/2021");
}

TEST_P(AttributesOn, FindProducts) {
    // Makes seven values: a weight and a colour for each of A1 and A2, and a colour for each of B1
    // to B3. Both colours share a label but belong to different categories.
    const Atributos color = define("02", "Color", "A", "Blanco"), weight = define("01", "Peso", "N", "1234.5"),
                    other = define("01", "Color", "A", "Ñandú");
    give("B2", color, "Rojo");
    give("A2", weight, "7");
    std::string code;
    play([&] { code = AdvSearch(); },
         [](User& u) {
             EXPECT_EQ(u.rows(1), 3);
             u.click("Buscar");
             EXPECT_EQ(u.rows(2), 5) << "all pass";
             u.row("Peso", 1);
             u.type("1234*\t");
             u.click("Buscar");
             // A1 matches with 1234.5 and A2 fails with 7. B1 to B3 have no weight at all and are
             // not held back by the pattern.
             EXPECT_EQ(u.rows(2), 4) << "products without a weight pass";
             u.click("Departamento:");
             // Patterns ignore accents and capitals, so this finds Alimentos, and only the two
             // attributes of that category remain.
             u.type("álim*\t");
             EXPECT_EQ(u.rows(1), 2);
             u.row("Color", 1);
             u.type("*andu\t");
             u.click("Buscar");
             // Ñandú fits both A1 and A2, but the pattern on the weight still holds and leaves A1
             // alone.
             EXPECT_EQ(u.rows(2), 1);
             u.shot("advanced.png");
             u.click("Todos");
             u.click("Buscar");
             EXPECT_EQ(u.rows(2), 2);
             u.row("A2", 2);
             u.click("Seleccionar");
         });
    EXPECT_EQ(code, "A2");
    play([&] { code = AsiSearch_inv(); },
         [](User& u) {
             EXPECT_EQ(u.value("Atributo.:"), "Color · Alimentos");
             EXPECT_EQ(u.rows(), 2);
             u.click("Atributo.:");
             u.click("Color · Ropa");
             EXPECT_EQ(u.value("Atributo.:"), "Color · Ropa") << "the same label in another category";
             u.click("Valor:");
             // The question mark stands for one character and the asterisk for the rest, so Rojo
             // of B2 fits and Blanco does not.
             u.type("r?j*\n");
             EXPECT_EQ(u.rows(), 1);
             u.shot("assisted.png");
             u.press(key::Enter);
         });
    EXPECT_EQ(code, "B2");
    play([&] { code = AllAtrSearch(); },
         [](User& u) {
             // Of the seven values, the one of B3 is left out because of its mark, though the
             // advanced search above did list that product.
             EXPECT_EQ(u.rows(), 6) << "products only";
             u.click("Valor:");
             u.type("*ÑAN*\n");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Esc);
             u.press(key::Esc);
         });
    // The variable still held B2, so this shows that leaving without a choice returns an empty
    // code.
    EXPECT_EQ(code, "");
}

}  // namespace shop
