/*
 * Checks that the tills and the windows above them fit their screens without scroll bars, and that
 * the quick buttons survive bad settings and are written by the station's settings window. The
 * button definitions live in Quorvis.ini, which the fixture writes and the last test reads back,
 * and later replaces by a directory. Scripts that change the screen size put 1366 by 768 back or
 * end with it, so that what follows starts from the same size.
 */
#include "pos/rules/quick_buttons.h"
#include "pos/tests/counter.h"

namespace shop::pos {

namespace {

class Layout : public Counter {};
INSTANTIATE_TEST_SUITE_P(, Layout, testing::Values(qv::Dialect::sqlite));

}  // namespace

// Each till is filled until its list is longer than the window. The newest line has to be in sight
// at first, and the swipe has to move it out of sight; the same layout is then tested with the
// keyboard on screen, which takes room from the list.
TEST_P(Layout, NoTillScrollsAndAFingerMovesItsList) {
    dct->af3 = coffee;
    dct->actespera = true;
    add(product("CARO", 1234567, 99));
    // Even numbers get a caption with an ampersand, odd ones none at all, and the picture file
    // does not exist, so the layout is measured with awkward buttons.
    for (int number = 3; number <= 25; ++number) button(number, "CARO", number % 2 ? "" : "Té & limón", "falta.png");
    const struct {
        SaleVariant till;
        int width, height;
    } screens[] = {{SaleVariant::posCompact, 800, 600},
                   {SaleVariant::earlierPosCompact, 800, 600},
                   {SaleVariant::newPrintingPos, 1024, 768},
                   {SaleVariant::pos, 800, 600},
                   {SaleVariant::pos, 1024, 768},
                   {SaleVariant::pos, 1920, 1080},
                   {SaleVariant::pos, 1366, 768}};
    for (const auto& s : screens)
        at(s.till, [&](User& u) {
            u.screen(s.width, s.height);
            // Twelve double taps add 24 lines, enough to overflow the list on the largest screen
            // too.
            for (int i = 0; i < 12; ++i) doubleTap(u, "Café");
            u.click("Té & limón");
            EXPECT_FALSE(scrolls(u)) << s.width;
            EXPECT_TRUE(has(u.lines().back(), "CARO"));
            u.shot(std::string(tillOf(s.till).name) + "-" + std::to_string(s.width) + ".png");
            swipe(u, -3);
            EXPECT_FALSE(has(u.lines().back(), "CARO"));
            callKeyboard(u);
            EXPECT_FALSE(scrolls(u)) << s.width << " with the keyboard";
            u.shot(std::string(tillOf(s.till).name) + "-" + std::to_string(s.width) + "-keys.png");
            u.tap("Cerrar");
        });
}

// The percent sign may come before the number: %10 brings 11.60 down to 10.44. The click on the
// heading of the unit price fails if that column has been pushed away.
TEST_P(Layout, ADiscountLeavesThePriceOfAPieceInSight) {
    changeCustomer([](ProCliML& pro) { pro.pormaxdespar = 50; });
    dct->actdesctopar = true;
    wide([](User& u) {
        u.screen(1024, 768);
        u.click("Café");
        u.click("Modificar");
        u.click("Descuento:");
        u.type("%10\n");
        EXPECT_EQ(u.value("Total:"), "10.44");
        u.shot("pos-discount.png");
        u.heading("Precio unitario");
    });
}

// One sale is led through the windows in an order that makes each of them reachable: the phone
// without a serial opens the form for it, the credit total opens the full window, and holding the
// sale leaves something for the list of held sales to show. Each window is measured while it is
// the front one, mostly with the keyboard up.
TEST_P(Layout, TheWindowsAboveATillFitTheSmallestScreenWithTheKeyboard) {
    createTheOthers();
    addPhoneAndKit();
    dct->actdesctoglobal = dct->actespera = true;
    const auto fits = [](User& u, const std::string& name) {
        EXPECT_FALSE(scrolls(u)) << name;
        u.shot("pos-" + name + ".png");
    };
    wide([&](User& u) {
        u.screen(800, 600);
        u.type("TEL\n");
        u.click("Cambio cantidad");
        fits(u, "quantity");
        u.press(key::Enter);
        callKeyboard(u);
        fits(u, "serials");
        u.type("S1\n");
        u.click("Agregar");
        u.press(key::F2);
        fits(u, "products");
        callKeyboard(u);
        fits(u, "products-keys");
        u.press(key::Esc);
        // The product list is measured a second time here, since a wider screen can lay it out
        // differently.
        u.screen(1024, 768);
        u.press(key::F2);
        callKeyboard(u);
        fits(u, "products-wide-keys");
        u.press(key::Esc);
        u.screen(800, 600);
        u.press(key::Up);
        u.click("Cambio cliente");
        u.click("Buscar");
        callKeyboard(u);
        fits(u, "customers");
        u.click("Salir");
        u.click("Totalizar");
        fits(u, "short");
        u.click("Cambio cliente");
        fits(u, "customer");
        u.click("Salir");
        u.click("Salir");
        u.click("Total crédito");
        callKeyboard(u);
        fits(u, "full");
        u.type("\n\n");
        u.type("50\n");
        fits(u, "payment");
        u.click("Cancelar");
        u.click("Salir");
        u.press(key::Ctrl + 'G');
        u.answer("Sí");
        u.press(key::F5);
        callKeyboard(u);
        fits(u, "held");
        u.click("Salir");
        u.press(key::F12);
        callKeyboard(u);
        fits(u, "prices");
        u.press(key::Esc);
        u.screen(1366, 768);
    });
}

// The third button has neither a caption nor a stored product: it then shows its code, and a click
// names that code in the error. The fourth has 300 characters in each setting, and the window must
// still open and be drawn.
TEST_P(Layout, AButtonWhoseProductIsGoneSaysSoAndRubbishInTheFileHarmsNothing) {
    button(3, "BORRADO", "", "Quorvis.ini");
    button(4, std::string(300, 'x'), std::string(300, '&'), std::string(300, '/'));
    wide([](User& u) {
        u.shot("");
        u.click("BORRADO");
        told(u, "Error leyendo producto. Error: No existe el producto BORRADO");
    });
}

// The first half accepts the window and reads the settings back from the file; the second makes
// the writing fail and then cancels.
TEST_P(Layout, TheOwnerLaysOutButtonsAndCancellingRestoresTheKeys) {
    InventML service = product("CORTE", 30, 0);
    service.tipinv = 1;
    add(std::move(service));
    ui::play([] { EXPECT_TRUE(UpdateParaEstacion_POS()); },
             [](User& u) {
                 u.screen(1024, 768);
                 u.click("¿Control de flujo de efectivo?");
                 u.click("Velto POS (cont..)");
                 u.press(key::Esc);
                 EXPECT_EQ(u.focus(), "¿Control de flujo de efectivo?") << "one step back from a later page";
                 u.click("Velto POS (cont..)");
                 u.type("Salón\ncorte.png");
                 // The list is opened and given up once, so that the following code NO has to open
                 // it anew by itself.
                 u.press(key::F2), u.press(key::Esc);
                 u.type("\nNO\n\n");
                 EXPECT_EQ(u.title(), "Productos y servicios disponibles") << "a hurried Enter chooses nothing";
                 u.click("2) Solo Servicios");
                 EXPECT_EQ(u.rows(2), 1);
                 u.doubleClick("CORTE", 2);
                 u.type("Corte & barba\n");
                 EXPECT_FALSE(scrolls(u));
                 u.click("Aceptar");
             });
    const host::Ini ini(file("Quorvis.ini"));
    EXPECT_EQ(ini.get("Sistemas", "Etiqueta2"), "Salón");
    EXPECT_EQ(ini.get("Sistemas", "Imagen_pos_2_1"), "corte.png");
    EXPECT_EQ(ini.get("Sistemas", "Producto_pos_2_1"), "CORTE");
    EXPECT_EQ(ini.get("Sistemas", "Descrip_pos_2_1"), "Corte & barba");
    // Laying out the second group must not lose the buttons of the first.
    EXPECT_EQ(ini.get("Sistemas", "Producto_pos_1_2"), bread);
    EXPECT_EQ(ini.get("Sistemas", "CONTROLFLUJOEFECTIVO"), "1");
    EXPECT_EQ(QuickButtons::read().settings().size(), 153u);

    ui::play([] { EXPECT_FALSE(UpdateParaEstacion_POS()); },
             [](User& u) {
                 u.click("Teclas programadas [Alt]");
                 u.type("CORTE\n");
                 EXPECT_EQ(dct->af3, "CORTE");
                 std::filesystem::remove(file("Quorvis.ini"));
                 std::filesystem::create_directory(file("Quorvis.ini"));  // so that it cannot be written
                 u.click("Aceptar");
                 EXPECT_TRUE(has(u.message(), "Quorvis.ini"));
                 u.answer("Aceptar");
                 u.screen(1366, 768);
                 u.click("Cancelar");
             });
    // F3 was already CORTE in the shared settings while the window was open, so cancelling has to
    // put the old empty value back in memory, not just skip the file.
    EXPECT_EQ(dct->af3, "");
}

}  // namespace shop::pos
