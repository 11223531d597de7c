/*
 * Drives the line editor and the quantity window of the tills by scanner, keyboard and finger, and
 * checks which lines and totals come out. The settings in dct decide where the editor stops:
 * canautomat adds a line without asking for the quantity, and actdesctopar brings in the discount.
 * Several tests change these settings, and one does so in the middle of a sale.
 */
#include "pos/tests/counter.h"

namespace shop::pos {

namespace {

class Editors : public Counter {
  public:
    Editors() {
        // The discounts typed in these tests are 10 %, well below this 50.
        changeCustomer([](ProCliML& pro) { pro.pormaxdespar = 50; });
    }
};
INSTANTIATE_TEST_SUITE_P(, Editors, testing::Values(qv::Dialect::sqlite));

}  // namespace

TEST_P(Editors, AScanWithoutABoxOpensTheEditorAndEnterPassesTheDiscountBy) {
    dct->canautomat = false;
    dct->actdesctopar = true;
    compact([](User& u) {
        scan(u, coffee);
        EXPECT_EQ(u.focus(), "Cantidad:");
        u.type("3\n");
        EXPECT_EQ(u.focus(), "Producto:");
        scan(u, bread);
        scan(u, coffee);  // completes the bread
        u.press(key::Alt + 'E');
        u.type("10%\n");
        u.press(key::Up);
        EXPECT_EQ(u.rows(), 3);
        EXPECT_EQ(u.value("Total:"), "66.84");
    });
}

// F4 after F3 replaces the code in the field and does not append to it. Two coffees are 23.20 with
// tax, and 10 % less is 20.88.
TEST_P(Editors, FingersAloneFillCodeQuantityPriceAndDiscount) {
    dct->canautomat = false;
    dct->actdesctopar = dct->allpvp = true;
    dct->af3 = bread;
    dct->af4 = coffee;
    wide([](User& u) {
        u.screen(800, 600);
        u.click("Agregar");
        u.click("Teclado");
        u.click("F3");
        u.click("F4");
        EXPECT_EQ(u.value("Producto:"), coffee);
        EXPECT_EQ(u.value("Descripción:"), "");
        for (const char* key : {"Entrar", "2", "Entrar", "Entrar"}) u.tap(key);
        EXPECT_EQ(u.value("Monto:"), "23.20");
        EXPECT_FALSE(scrolls(u));
        u.shot("pos-editor-800.png");
        for (const char* key : {"1", "0", "%", "Entrar"}) u.tap(key);
        u.click("Cancelar");
        EXPECT_EQ(u.value("Total:"), "20.88");
        u.screen(1366, 768);
    });
}

// The cheese label sells 1.5 for 15.00, the coffee adds 10.00, and the ham, whose label holds no
// quantity, stops for the typed 2 and adds 20.00. The bread picked from the search gets no
// quantity by itself, so Enter is refused and the sum stays at 45.00.
TEST_P(Editors, TheAutomaticAddSellsTheLabelsQuantityButNotWhatWasSearched) {
    createTheOthers();
    InventML cheese = product("00123", 10, 0), ham = product("00124", 10, 9);
    cheese.leer_can_pre = ham.leer_can_pre = true;
    cheese.tipomedida = "Cantidad";
    cheese.can_decimales_medida = 3;
    ham.tipomedida = "Precio";
    add(std::move(cheese));
    add(std::move(ham));
    setCompany([](ParameML& par) {
        // In 2000123015000 the five characters from the third are the code 00123, and the five
        // from the eighth are 01500, which three decimals turn into 1.5.
        par.leer_can_pre_en = "Codigo";
        par.pos_inicial_codref = 3;
        par.pos_inicial_medida = 8;
        par.largo_codref = par.largo_medida = 5;
    });
    compact([](User& u) {
        u.burst(std::string("2000123015000\n") + coffee + "\n2000124015000\n");
        EXPECT_EQ(u.focus(), "Cantidad:");
        u.type("2\n");
        u.click("Buscar");
        u.doubleClick(bread);
        u.press(key::Enter);
        told(u, "Cantidad no puede ser cero (0).");
        u.press(key::Esc);
        EXPECT_EQ(u.rows(), 3);
        EXPECT_EQ(u.value("Monto productos:"), "45.00");
    });
}

// Four coffees less 10 % are 36.00. Once the right to discounts is gone, the change to 2 drops the
// discount as well and gives 20.00, not 18.00.
TEST_P(Editors, AQuantityChangesByKeypadAndKeepsItsDiscountOnlyForWhoMayGiveOne) {
    dct->actdesctopar = true;
    wide([](User& u) {
        u.click("Café");
        u.click("Modificar");
        u.click("Descuento:");
        u.type("10%\n");
        u.click("Cambio cantidad");
        for (const char* key : {"9", "Borrar", "4", "Próximo"}) u.click(key);
        EXPECT_EQ(u.value("Monto productos:"), "36.00");
        dct->actdesctopar = false;
        dct->facput = true;
        u.press(key::Alt + 'O');
        u.type("2000\n");
        told(u, "No se permite salida a los productos sin disponibilidad.");
        u.type("2\n");
        EXPECT_EQ(u.value("Monto productos:"), "20.00");
    });
}

// Five coffees down to one needs the password of a user with accgaveta. Giving up the question
// must leave the old quantity of five in place.
TEST_P(Editors, LoweringAQuantityIsRemovingForWhoMayDoNeither) {
    SecUsuML keeper;
    keeper.prime();
    keeper.zommrptdefault = 75;
    keeper.coduser = "JEFE", keeper.clave = "CLAVE", keeper.accgaveta = true;
    qv::insert(keeper);
    dct->facput = dct->facdel = true;
    wide([](User& u) {
        const auto change = [&](const char* quantity) {
            u.click("Cambio cantidad");
            u.type(quantity);
        };
        u.click("Café");
        change("5\n");
        EXPECT_EQ(u.value("Monto productos:"), "50.00") << "raising it is free";
        change("1\n");
        EXPECT_EQ(u.title(), "Autorización");
        u.press(key::Esc);
        u.press(key::Esc);
        EXPECT_EQ(u.value("Monto productos:"), "50.00");
        change("1\n");
        u.type("jefe\nclave\n");
        EXPECT_EQ(u.value("Monto productos:"), "10.00");
    });
}

}  // namespace shop::pos
