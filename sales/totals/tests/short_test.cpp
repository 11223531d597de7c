/*
 * Drives the short payment window with keys and clicks, and compares what it shows, what it
 * refuses and what the saved header holds. The tests share the fixture's draft of 200.00 plus
 * 32.00 VAT. Playing a window puts its result in `end`, and `saved` finds the header through that,
 * so it speaks of the last window played. Settings and customers are prepared before the window
 * that needs them opens.
 */
#include "sales/totals/tests/paying.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop::sales {

namespace {

class ShortTotals : public Paying {
  protected:
    // Without a kind the customer pays the 32.00 of VAT like the usual one; with "Exento" the same
    // sale costs 200.00.
    static void another(const char* code, const char* name, const char* kind = "") {
        ProCliML pro;
        pro.prime();
        pro.tipreg = 1;
        pro.codigo = code, pro.nombre = name, pro.tipocli = kind, pro.precio = 3;
        add(std::move(pro));
    }
};
ON_BOTH_DATABASES(ShortTotals);

}  // namespace

TEST_P(ShortTotals, CashLeavesItsRestToChequeAndCard) {
    dct->acc_totalcorto_fac = true;
    brief([](User& u) {
        u.type("%120\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "% del monto a pagar por el paciente no puede ser mayor al 100 %. > Descuento global: 0.00");
        u.type("120%\n");
        EXPECT_EQ(refusalAndFocus(u), "% del monto no puede ser mayor al 100 %. > Descuento global: 0.00");
        // The limit is the amount before VAT: 200.01 is one cent above 200.00, though still below
        // the 232.00 to pay.
        u.type("200.01\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "Monto de descuento no puede ser mayor al monto de la transacción. > Descuento global: 0.00");
        // Half of 200.00 is 100.00, and VAT makes it 116.00, so 115 would leave a debt that this
        // window does not take.
        u.type("50%\t115\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "Esta ventana solo permite facturación de contado.|Invoque la ventana expandida de totalización "
                  "[Shift] + [Esc] > Monto pagado: 116.00");
        EXPECT_FALSE(u.enabled("Descuento global:"));
        u.type("120\n121\n");
        EXPECT_EQ(refusalAndFocus(u), "Monto en efectivo no puede ser mayor que el monto del pago. > Efectivo: 120.00");
        EXPECT_EQ(u.value("Cambio:"), "4.00");
        // The parts must add up to the 120 handed over, not to the 116.00 owed: 60 and 10 leave 50
        // for the card, and 49 would make only 119.
        u.type("60\n10\n");
        EXPECT_EQ(refusalAndFocus(u), " > Tarjeta: 50.00");
        u.type("49\n");
        EXPECT_EQ(refusalAndFocus(u), "Distribución de pago errónea. > Efectivo: 120.00");
        u.type("\n\n\n");
        u.press(key::Esc);
        EXPECT_EQ(refusalAndFocus(u), " > Monto pagado: 116.00");
        u.type("120\n60\n10\n");
        pictures(u, "short");
        u.type("\n\n");
    });
    EXPECT_EQ(saved({"MONTOTOT", "MONTOEFE", "MONTOCHE", "MONTOTAR", "CAMBIO"}), "116 60 10 50 4");
}

TEST_P(ShortTotals, TheCustomersUsualDiscountIsInTheTotalThatIsShownAndSaved) {
    // Ten percent off 200.00 leaves 180.00, and with VAT 208.80. The record must change before a
    // window opens on the draft.
    customer([](ProCliML& pro) { pro.pormaxdesglo = 10, pro.aplicadstofac = true; });
    brief([](User& u) {
        EXPECT_EQ(u.value("Descuento global:") + " " + u.value("Total General:"), "10% 208.80");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"MONTOTOT"}), "208.8");
    // The first sale is finished, so the draft is begun and filled again before the full window
    // must reach the same total.
    draft.begin();
    write(draft);
    full([](User& u) {
        EXPECT_EQ(u.value("Descuento global:") + " " + u.value("Total general:"), "10% 208.80");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTOTOT"}), "208.8");
}

TEST_P(ShortTotals, WhoMayGiveNoDiscountBeginsWithTheAmount) {
    dct->actdesctoglobal = false;
    brief([](User& u) {
        EXPECT_EQ(u.focus(), "Monto pagado:");
        EXPECT_FALSE(u.enabled("Descuento global:") || u.shows("Cambio cliente"));
        u.press(key::Esc);
    });
    // Leaving with Esc ends without a sale, which makes the result false.
    EXPECT_FALSE(end);
}

TEST_P(ShortTotals, AllOfItIsTypedOnTheScreen) {
    draft.rules.till = true;
    brief([](User& u) {
        const auto tap = [&](std::initializer_list<const char*> keys) {
            for (const char* key : keys) u.click(key);
        };
        // "Borrar" removes the 7, so the discount is 50% and the total 116.00; 150 paid gives
        // 34.00 back.
        tap({"7", "Borrar", "5", "0", "%", "Próximo", "1", "5", "0", "Próximo"});
        EXPECT_EQ(u.value("Cambio:"), "34.00");
        pictures(u, "touch");
        // Back in the amount, the new digits replace the 150 instead of following it: 120.5 less
        // 116 is 4.50.
        tap({"Anterior", "1", "2", "0", ".", "5", "Próximo", "Teclas"});
        u.shot("touch-folded.png");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"MONTOTOT", "CAMBIO"}), "116 4.5");
}

TEST_P(ShortTotals, AnotherCustomerPaysHisOwnTaxes) {
    draft.rules.till = true;
    glo->idfiscal = "RUC";
    another("E1", "Embajada", "Exento");
    another("C9", "?Eventual");
    brief([](User& u) {
        u.type("10%\n");
        u.click("Cambio cliente");
        // The code alone changes nothing: after "Salir" the old customer and the total of 208.80
        // are still there.
        u.type("E1\n");
        u.click("Salir");
        EXPECT_EQ(u.value("Cliente:") + " " + u.value("Total General:"), "Ana Pérez 208.80");
        u.click("Cambio cliente");
        // The typed 10% outlives the change while the VAT goes, hence 180.00; with C9 the VAT
        // returns and the total is 208.80 again.
        u.type("E1\n\n");
        EXPECT_EQ(u.value("Cliente:") + refusalAndFocus(u), "Embajada > Monto pagado: 180.00");
        u.click("Cambio cliente");
        // The question mark before the name of C9 makes the window ask for the buyer's own
        // details, and these, not "Eventual", must reach the header.
        u.type("C9\n\n");
        EXPECT_EQ(refusalAndFocus(u), "No se permite el nombre del cliente en blanco. > Nombre: ");
        u.type("Pedro Mora\n8-123\nCalle 2");
        pictures(u, "customer");
        u.type("\n\n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto pagado: 208.80");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"CODIGO", "NOMBRE", "RIF", "DIRECCION", "CODVEN", "MONTOTOT"}),
              "C9 Pedro Mora 8-123 Calle 2 V1 208.8");
}

TEST_P(ShortTotals, AnotherCustomerIsTakenWholeOrNotAtAllWhileTheDatabaseGoesAway) {
    draft.rules.till = true;
    another("E1", "Embajada", "Exento");
    another("C9", "?Eventual");
    brief([&](User& u) {
        u.click("Cambio cliente");
        tests::failsAt(1, [&] { u.type("C9\n"); });
        EXPECT_EQ(refusalAndFocus(u), "Falló. > Cliente: C9");
        u.type("\n\n");
        EXPECT_EQ(refusalAndFocus(u), " > Nombre: ") << "nobody has asked for it yet";
        u.type("Pedro Mora\n\n\n");
        // Each round lets a later statement of the same change fail. As long as the old name
        // stands, the old total of 232.00 must stand with it. Once the number is beyond the last
        // statement nothing fails, the change goes through and the new name ends the loop.
        for (int statement = 1; u.value("Cliente:") == "Pedro Mora"; ++statement) {
            SCOPED_TRACE(statement);
            EXPECT_EQ(u.value("Total General:"), "232.00");
            u.click("Cambio cliente"), u.click("Cliente:");
            u.type("E1\n");
            if (tests::failsAt(statement, [&] { u.click("Grabar"); })) u.answer("Aceptar"), u.click("Salir");
        }
        EXPECT_EQ(u.value("Total General:"), "200.00");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"CODIGO", "NOMBRE", "MONTOTOT"}), "E1 Embajada 200");
}

TEST_P(ShortTotals, ACardStaysWhenTheInvoiceGetsAnotherNameForTheSameTotal) {
    draft.rules.till = true;
    another("C9", "Berta");
    another("E1", "Embajada", "Exento");
    brief([](User& u) {
        // Closes the customer window itself if the typed keys left it open, as the empty text
        // does, so that the focus read afterwards is that of the payment window.
        const auto change = [&u](const char* typed) {
            u.click("Cambio cliente");
            u.type(typed);
            if (u.title() == "Cambiar cliente") u.click("Salir");
            return refusalAndFocus(u);
        };
        // Accepts discount and amount, then puts zero in cash and cheque, which leaves the whole
        // 232.00 to the card.
        u.type("\n\n0\n0\n");
        EXPECT_EQ(u.focus(), "Tarjeta:");
        EXPECT_EQ(change(""), " > Tarjeta: 232.00");
        EXPECT_EQ(change("C9\n\n"), " > Tarjeta: 232.00");
        // A total that moves from 232.00 to 200.00 makes the old split worthless: all of it
        // returns to cash, the card to zero, and the cashier is asked again.
        EXPECT_EQ(change("E1\n\n"), "Falta indicar cómo se paga este total. > Monto pagado: 200.00");
        EXPECT_EQ(u.value("Efectivo:") + " " + u.value("Tarjeta:"), "200.00 0.00");
        u.type("\n0\n0\n");
        EXPECT_EQ(change("C9\n\n"), "Falta indicar cómo se paga este total. > Monto pagado: 232.00");
        u.type("\n0\n0\n");
        EXPECT_EQ(change("C1\n\n"), " > Tarjeta: 232.00");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"CODIGO", "MONTOEFE", "MONTOTAR"}), "C1 0 232");
    draft.begin();
    write(draft);
    brief([](User& u) {
        u.click("Efectivo:");
        u.type("0\n0\n");
        u.click("Descuento global:");
        // Passing through the discount without changing it must not disturb the split.
        u.click("Tarjeta:");
        EXPECT_EQ(refusalAndFocus(u), " > Tarjeta: 232.00");
        u.click("Descuento global:");
        // Now the total does change: 190.00 with VAT is 220.40. The first "Grabar" only refuses
        // and puts all in cash; the second one accepts that and saves.
        u.type("10");
        u.click("Grabar");
        EXPECT_EQ(refusalAndFocus(u), "Falta indicar cómo se paga este total. > Monto pagado: 220.40");
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"MONTODES", "MONTOEFE", "MONTOTAR"}), "10 220.4 0");
}

TEST_P(ShortTotals, ADiscountThatNobodyTypedFollowsTheCustomer) {
    draft.rules.till = true;
    another("C9", "Berta");
    ProCliML pro;
    pro.tipreg = 1, pro.codigo = "C9";
    // The record is read whole before it is changed; if it were not found, the test stops here
    // instead of updating with a nearly empty one.
    ASSERT_TRUE(qv::get(pro));
    pro.pormaxdesglo = 10, pro.aplicadstofac = true;
    qv::update(pro);
    // Changes the customer inside the open window and returns the total that follows from it.
    const auto totalOf = [](User& u, const char* code) {
        u.click("Cambio cliente");
        u.type(std::string(code) + "\n\n");
        return u.value("Total General:");
    };
    brief([&](User& u) {
        EXPECT_EQ(totalOf(u, "C9"), "208.80");
        EXPECT_EQ(totalOf(u, "C1"), "232.00");
        u.press(key::Esc);
    });
    brief([&](User& u) {
        u.type("20\n");  // what the cashier gives stays
        // An amount of 20 also leaves 180.00 before VAT, so both customers come to 208.80. A
        // second discount of 10% for C9 would show as a lower total.
        EXPECT_EQ(totalOf(u, "C9") + " " + totalOf(u, "C1"), "208.80 208.80");
        u.press(key::Esc);
    });
    brief([&](User& u) {
        u.type("0\n");  // also none
        EXPECT_EQ(totalOf(u, "C9"), "232.00");
        u.press(key::Esc);
    });
    dct->actdesctoglobal = false;
    brief([&](User& u) {
        // The usual 10% of C9 is not applied by a change of customer when the cashier may give no
        // discounts.
        EXPECT_EQ(totalOf(u, "C9"), "232.00") << "she could take the full price first";
        u.click("Grabar");
    });
    EXPECT_EQ(saved({"CODIGO", "MONTODES", "MONTOTOT"}), "C9 0 232");
}

}  // namespace shop::sales
