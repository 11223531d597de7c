/*
 * Sells the same goods through the wide till, the compact till and the sale window, and checks
 * that screen totals, stored invoices, printed papers and stock agree. The tests prepare products
 * and settings first, then drive a window with a script of keys and clicks. Two more cases change
 * a tax while a sale is open, and count cash on a small screen while another article is scanned.
 */
#include "cash/library.h"
#include "cash/windows/denominations.h"
#include "data/cash/register_events.h"
#include "data/cash/register_tables.h"
#include "pos/tests/counter.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/paper.h"

namespace shop::pos {

namespace {

/** The tills beside the sale window and the cash registers. */
class TillStory : public Counter {
  protected:
    TillStory() { createTheOthers(); }
};
ON_BOTH_DATABASES(TillStory);

}  // namespace

TEST_P(TillStory, TheSaleWindowAndEveryWayOfTheTillsChargeTheSame) {
    InventML exempt = product("LIBRE", qv::Number::of("2.35"), 99);
    exempt.exento = true;
    add(std::move(exempt));
    add(product("ODD", qv::Number::of("3.33"), 99));
    add(product("LOW", qv::Number::of("0.07"), 99, 8));
    add(product("CARO", qv::Number::of("1234567.89"), 99, 31));
    const std::vector<std::string> goods{"ODD", "LOW", "LIBRE", "ODD", "CARO"};
    for (int number = 0; const std::string& code : goods) button(++number, code, code);
    // With tax rounded to cents: ODD 3.86 twice, LOW 0.08, LIBRE 2.35 untaxed and CARO 1617283.94.
    const qv::Number total = qv::Number::of("1617294.09");
    // The sale window takes a second Enter after a code, so the caller passes what ends a line.
    const auto typeAndPay = [&](User& u, const char* afterCode) {
        for (const std::string& code : goods) u.type(code + afterCode);
        u.press(key::Esc);
        EXPECT_EQ(amountIn(u.value("Total General:")), total);
        payCash(u);
    };

    wide([&](User& u) { typeAndPay(u, "\n"); });
    compact([&](User& u) {
        for (const std::string& code : goods) u.click(code);
        EXPECT_EQ(amountIn(u.value("Total:")), total);
        pay(u);
        u.press(key::Insert);
        typeAndPay(u, "\n");
    });
    dct->actcliente = true;
    ui::play([] { sales::window::FacturacionconINFO_EIP(); },
             [&](User& u) {
                 u.type("C1\n");
                 typeAndPay(u, "\n\n");
                 u.click("Salir");
                 u.answer("Sí");
             });

    // One sale from the wide till, two from the compact one, by button and by code, and one from
    // the sale window.
    ASSERT_EQ(invoices().size(), 4u);
    for (const CpdocuML& cpd : invoices()) {
        EXPECT_EQ(qv::Number(cpd.montotot), total) << cpd.numref.str();
        EXPECT_EQ(amountAfter("Total", printed(cpd.control.str(), "Factura")), total);
        EXPECT_EQ(amountAfter("TOTAL", printed(cpd.control.str(), "Recibo80")), total);
    }
    // Two ODD in each of the four sales.
    EXPECT_EQ(stored("ODD").existencia, 99 - 8);
}

TEST_P(TillStory, ASaleThatWaitsForItsFirstLineTakesTheTaxThatTheOwnerSwitchesOn) {
    InventML liquor = product("RON", 100, 99);
    liquor.imppor2 = 10;
    add(std::move(liquor));
    wide([&](User& u) {
        setCompany([](ParameML& par) { par.actimp2 = true; });
        // Gives the open window time to notice the change before the first code starts the sale.
        u.wait(3000);
        u.type("RON\n");
        // 16 of VAT and 10 of the second tax, both on the bare price of 100; one on top of the
        // other would give 127.60.
        EXPECT_EQ(u.value("Total:"), "126.00");
        setCompany([](ParameML& par) { par.actimp2 = false; });  // a sale that has begun keeps its taxes
        u.wait(3000);
        u.type("RON\n");
        // Without the second tax, the second line would add 116.00 and show 242.00.
        EXPECT_EQ(u.value("Total:"), "252.00");
        pay(u);
    });
}

TEST_P(TillStory, CashIsCountedByFingerOnTheSmallestScreenWhileTheNextScanWaits) {
    VLMCAJA_INIT();
    setting("CONTROLFLUJOEFECTIVO", "1", "Sistemas");
    dct->usacaja = true;
    cash::Denomination coin;
    coin.denominacion = "Moneda";
    coin.valor = qv::Number::of("0.40");
    add(std::move(coin));
    ASSERT_TRUE(storeRegisterEvent("CAJA1", "APE"));
    wide([](User& u) {
        u.screen(800, 600);
        u.click("Café");
        u.click("Totalizar");
        u.click("Grabar");
        ASSERT_EQ(u.title(), "Entrada/Salida de efectivo");
        EXPECT_FALSE(scrolls(u));
        // Scanned while the count is open: it must not disturb the count, and the total read below
        // comes after it.
        scan(u, bread);
        u.click("Agregar");
        EXPECT_FALSE(scrolls(u));
        u.click("Seleccionar");
        callKeyboard(u);
        EXPECT_FALSE(scrolls(u));
        // 29 pieces of 0.40 make 11.60.
        for (const char* key : {"2", "9"}) u.tap(key);
        u.click("Aceptar");
        u.click("Aceptar");
        EXPECT_EQ(u.value("Total:"), "21.60");
        u.screen(1366, 768);
    });
    EXPECT_EQ(rowsOf(RegisterCashFlow(), {}, 0).size(), 1u);
}

}  // namespace shop::pos
