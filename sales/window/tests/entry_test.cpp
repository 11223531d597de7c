/*
 * Drives the forms that add a line to an invoice by typing, clicking and scanning, then checks the
 * line that reached the draft. A test stores its products and sets the company switches in dct,
 * then hands a script to enter, or to play where the script needs the test's own variables. The
 * draft and the entry habits outlive a single form, so a later form in the same test sees the
 * lines and the queued scans that an earlier one left. Expected tax amounts are worked out at 16
 * %.
 */
#include "sales/selling/line_entry.h"

#include "data/products/typed_product.h"
#include "data/tables/propro.h"
#include "data/tables/seriales.h"
#include "data/tables/servidores.h"
#include "sales/totals/windows.h"
#include "tests/support/flaky.h"
#include "tests/support/till.h"

using namespace ui;

namespace shop::sales::window {

namespace {

class Lines : public Till {
  protected:
    // The members are built before this body runs, so welcome gets a finished draft. Level 1 is
    // the full price handed to product.
    Lines() {
        welcome(draft);
        draft.precio = 1;
    }
    // The script is a plain function pointer, so a lambda passed here cannot capture. The form
    // returns inside play, which is why its result comes out through a captured variable.
    LineEnd enter(void (*script)(User&)) {
        LineEnd end = LineEnd::left;
        play([&] { end = MovimientoINFO_Frm(Request::Insert, draft, draft.newLine(), habits); }, script);
        return end;
    }

    Draft draft{SaleKind::invoice, rules()};
    EntryHabits habits;
};
INSTANTIATE_TEST_SUITE_P(, Lines, testing::Values(qv::Dialect::sqlite));

}  // namespace

TEST_P(Lines, ScalesPrintTheQuantityIntoTheCode) {
    ParameML par;
    par.control = 1;
    ASSERT_TRUE(qv::get(par));
    par.leer_can_pre_en = "Codigo";
    // Positions count from 1. In 212345012508 the five characters from position 2 are 12345, the
    // product, and the five from position 7 are 01250, which three decimals turn into 1.250. The
    // first and last characters fall outside both ranges.
    par.pos_inicial_codref = 2, par.largo_codref = 5, par.pos_inicial_medida = 7, par.largo_medida = 5;
    qv::update(par);
    InventML cheese = product("12345", 8, 50);
    cheese.leer_can_pre = true, cheese.tipomedida = "Cantidad", cheese.can_decimales_medida = 3;
    cheese.codref = "QUESO";
    add(std::move(cheese));
    const auto found = productTyped("212345012508", false);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->inv.codpro, "12345");
    EXPECT_EQ(found->quantity.text(), "1.250");
    // The second argument decides whether a codref may be matched as well. QUESO is the codref of
    // product 12345, not its code.
    EXPECT_TRUE(productTyped("QUESO", true));
    EXPECT_FALSE(productTyped("QUESO", false));
    // A hyphen becomes a slash and an apostrophe becomes a hyphen.
    EXPECT_EQ(scannedCode("AB-12'3"), "AB/12-3");
}

TEST_P(Lines, PricesAreHeldToWhatTheUserMay) {
    InventML inv = product("P1", 100, 5);
    inv.costopro = 10;
    add(std::move(inv));
    // With these switches on, 7 pieces pass although 5 are in stock, the cursor stops at the
    // price, and 80 is taken against a list price of 100. The cost of 10 still binds, so 9.99 is
    // refused.
    dct->allpvp = dct->actfacexi = dct->ventamenospvp = true;
    EXPECT_EQ(enter([](User& u) {
                  u.type("P1\n7\n");
                  EXPECT_EQ(u.focus(), "Precio:");
                  u.type("9.99\n");
                  EXPECT_EQ(u.message(), "Ud. no está autorizado a vender por debajo del costo.");
                  u.answer("Aceptar");
                  u.type("80\n");
              }),
              LineEnd::stored);
    ASSERT_EQ(draft.lines().size(), 1u);
    // 7 at 80 make 560.00, and 16 % of that is 89.60.
    EXPECT_EQ(draft.lines()[0].det.total.text() + " " + draft.lines()[0].det.montoimp.text(), "560.00 89.60");
    dct->cambiarprecio = false;
    EXPECT_EQ(enter([](User& u) {
                  u.type("P1\n");
                  u.press(key::F5);
                  EXPECT_EQ(u.message(), "Ud. no esta autorizado para cambiar precio");
                  u.answer("Aceptar");
                  u.press(key::Down);
              }),
              LineEnd::left);
    // Leaving an empty form stores nothing, but the key decides what the caller is told to do
    // next.
    EXPECT_EQ(enter([](User& u) { u.press(key::Esc); }), LineEnd::totals);
    EXPECT_EQ(enter([](User& u) { u.press(key::Shift + key::Esc); }), LineEnd::otherTotals);
    EXPECT_EQ(enter([](User& u) { u.press(key::Down); }), LineEnd::left);
}

TEST_P(Lines, AKitIsNotSoldWithoutTheSerialsOfItsParts) {
    InventML kitProduct = product("KIT", 300, 0), part = product("TEL", 100, 5);
    kitProduct.procompuesto = true;
    part.usaserial = true;
    add(std::move(kitProduct));
    add(std::move(part));
    ProPro rpp;
    rpp.codpro = "KIT", rpp.codpropro = "TEL", rpp.cantidad = 1;
    add(std::move(rpp));
    dct->actfacexi = true;
    EXPECT_EQ(enter([](User& u) {
                  // The second Enter accepts one kit and opens its parts. Esc there does not store
                  // the line: the missing serial is reported, and Modificar leads to the part,
                  // whose own acceptance asks for the serial. S1 has no stock row in this test and
                  // is taken all the same.
                  u.type("KIT\n\n");
                  EXPECT_EQ(u.title(), "Componentes de un compuesto");
                  u.press(key::Esc);
                  told(u, "Existen productos a los cuales no se les han asignado los seriales.");
                  u.click("Modificar");
                  u.click("Aceptar");
                  EXPECT_EQ(u.title(), "Seriales");
                  u.type("S1\n");
                  u.press(key::Enter);
              }),
              LineEnd::stored);
    ASSERT_EQ(draft.lines().size(), 1u);
    EXPECT_EQ(draft.lines()[0].parts.at(0).serials, std::vector<std::string>{"S1"});
    // The kit is charged at its own 300; the 100 of its part is not added.
    EXPECT_EQ(draft.totals().gross.text(), "300.00");
}

TEST_P(Lines, ASerialThatIsScannedGoesToThePartThatHasItInStock) {
    InventML kitProduct = product("KIT", 300, 0);
    kitProduct.procompuesto = true;
    add(std::move(kitProduct));
    for (const char* code : {"CABLE", "RADIO", "TEL"}) {
        InventML part = product(code, 100, 5);
        // CABLE comes first but needs no serial, so the list has to open at RADIO.
        part.usaserial = std::string_view(code) != "CABLE";
        add(std::move(part));
        ProPro rpp;
        rpp.codpro = "KIT", rpp.codpropro = code, rpp.cantidad = 1;
        add(std::move(rpp));
        Seriales ser;
        ser.codigo = "01", ser.codpro = code, ser.serial = "SN-" + std::string(code);
        add(std::move(ser));
    }
    dct->actfacexi = true;
    EXPECT_EQ(enter([](User& u) {
                  u.type("KIT\n\n");
                  EXPECT_TRUE(u.row().find("RADIO") != std::string::npos) << u.row();
                  // RADIO is the selected row, yet this serial must go to TEL, whose stock row
                  // holds it. The repeated scan is refused and must not fall to RADIO instead.
                  u.burst("SN-TEL\n", 2);
                  u.burst("SN-TEL\n", 2);
                  EXPECT_EQ(u.message(), "El serial SN-TEL ya está en este documento.");
                  u.answer("Aceptar");
                  u.burst("SN-RADIO\n", 2);
              }),
              LineEnd::stored);
    ASSERT_EQ(draft.lines().size(), 1u);
    std::string serials;
    // The parts are walked in the kit's order, so RADIO precedes TEL although TEL was scanned
    // first. CABLE holds no serials and adds nothing.
    for (const Line& part : draft.lines()[0].parts)
        for (const std::string& serial : part.serials) serials += part.det.codpro.str() + "=" + serial + " ";
    EXPECT_EQ(serials, "RADIO=SN-RADIO TEL=SN-TEL ");
}

TEST_P(Lines, ATelephoneLineHasItsContractAndNumber) {
    add(product("SIM", 10, 5));
    add(product("7591000000011", 10, 5));
    dct->nombrecampo1 = "Contrato", dct->actfacexi = true;
    play([&] { MovimientoINFO_TELEFONO_Frm(Request::Insert, draft, draft.newLine(), habits); },
         [](User& u) {
             u.type("SIM\n");
             EXPECT_EQ(u.focus(), "Campo ?");
             // A lone space does not count as a contract.
             u.press(key::Space);
             u.click("Cantidad:");
             EXPECT_EQ(u.message(), "No ha indicado el número de contrato.");
             u.answer("Aceptar");
             u.type("C-77\n6000-1234\n2\n");
             EXPECT_EQ(u.message(), "La cantidad válida para venta con línea es de uno (1).");
             u.answer("Aceptar");
             u.type("\n");
         });
    ASSERT_EQ(draft.lines().size(), 1u);
    EXPECT_EQ(draft.lines()[0].det.numcontrato + " " + draft.lines()[0].det.numtelefono, "C-77 6000-1234");

    const auto next = [&] { MovimientoINFO_TELEFONO_Frm(Request::Insert, draft, draft.newLine(), habits); };
    // The second code arrives while the form waits for a contract. It belongs to a product, so it
    // ends this line and is kept for the next form, which opens with it already entered.
    play(next, [](User& u) { u.burst("SIM\n7591000000011\n", 2); });
    play(next, [](User& u) {
        EXPECT_EQ(u.focus() + u.value("Producto:"), "Campo ?7591000000011");
        u.press(key::Space);
        // CT-0078 is no product, so it is taken as the contract. Scanned again, it must not land
        // in the telephone number.
        for (int i = 0; i < 2; ++i) u.burst("CT-0078\n", 2);  // the contract's own barcode
        u.type("04141234567");
        u.burst("SIM\n", 2);
    });
    ASSERT_EQ(draft.lines().size(), 3u);
    EXPECT_EQ(draft.lines()[2].det.numcontrato + " " + draft.lines()[2].det.numtelefono, "CT-0078 04141234567");
    EXPECT_EQ(habits.scans, std::deque<std::string>{"SIM"}) << "the next line's";

    // Both store pointers have to be switched to the wrapper, and both put back before it goes out
    // of scope, or they would dangle.
    tests::Flaky line(*business);
    session.stores.business = stores.business = &line;
    play(next, [&](User& u) {
        u.type(" \nC-79\n0414");
        // With the connection down the scan cannot be looked up as a product. It must not get
        // lost: once the telephone number is typed again and the line accepted, the scan is
        // waiting for the next line.
        line.down = true;
        u.burst("7591000000011\n", 2);
        EXPECT_EQ(u.message(), "Sin conexión.");
        line.down = false;
        u.answer("Aceptar");
        told(u, "No ha indicado el número del teléfono.");
        u.type("0414\n\n");
    });
    session.stores.business = stores.business = business;
    EXPECT_EQ(draft.lines().back().det.numtelefono + " " + habits.scans.front(), "0414 7591000000011");
}

TEST_P(Lines, AServiceNamesWhoServedIt) {
    InventML cut = product("CORTE", 20, 0);
    cut.tipinv = 1, cut.usaservidor = true;
    add(std::move(cut));
    Servidores svd;
    svd.codser = "S1", svd.nombre = "Marta", svd.porcomision = 10;
    add(std::move(svd));
    dct->cambiarprecio = dct->actampliar = true;
    EXPECT_EQ(enter([](User& u) {
                  u.type("CORTE\n");
                  u.press(key::F5);
                  EXPECT_EQ(u.title(), "Cambio precio");
                  // Down moves from level 1 at 20 to the next level at 18, and the server's 10 %
                  // of 18.00 gives the commission of 1.80.
                  u.press(key::Down);
                  u.press(key::Enter);
                  u.press(key::F4);
                  // The window opens with the product's name filled in, and accepting it unchanged
                  // stores that text with the line.
                  EXPECT_EQ(u.value("1:"), "Producto CORTE");
                  u.click("Aceptar");
                  u.type("\n");
                  EXPECT_EQ(u.title(), "Datos de servidor");
                  u.click("Aceptar");
                  EXPECT_EQ(u.message(), "No ha indicado el servidor, del servicio.");
                  u.answer("Aceptar");
                  u.type("S1\n");
                  u.click("Aceptar");
              }),
              LineEnd::stored);
    ASSERT_EQ(draft.lines().size(), 1u);
    const Line& line = draft.lines()[0];
    EXPECT_EQ(line.det.precosuni.text() + " " + line.det.codser + " " + line.det.montocomision.text(), "18.00 S1 1.80");
    EXPECT_EQ(line.amp.desapliada, "Producto CORTE");
}

}  // namespace shop::sales::window
