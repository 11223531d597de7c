/*
 * Plays a user at the window that splits a payment into advance, income tax withheld, cash,
 * cheque, card, instruments and bills, and then compares the stored columns. Each test first sets
 * the company's switches and the customer, then hands a script of keys and clicks to full(), and
 * reads the result with saved(). The scripts check focus, refusals and proposals on the way, so
 * each step depends on where the one before left the focus. The document comes to 232.00, of which
 * 32.00 is tax, and the expected amounts follow from that.
 */
#include "data/company/numbers.h"
#include "sales/totals/tests/paying.h"

using namespace ui;

namespace shop::sales {

namespace {

/** The amount to pay is confirmed, and its parts are asked for. */
class PaymentDetail : public Paying {
  protected:
    // Without the global discount the focus starts at the amount to pay, so the first Enter of
    // most scripts confirms 232.00 and opens the parts.
    PaymentDetail() { dct->actdesctoglobal = false; }
    // The first "Aceptar" closes the parts and must lead back to the totals; the second one saves.
    // A script that is still held by a refusal fails at the focus in between.
    static void acceptAndSave(User& u) {
        u.click("Aceptar");
        EXPECT_EQ(u.focus(), "Orden de compra:");
        u.click("Aceptar");
    }
};
ON_BOTH_DATABASES(PaymentDetail);

}  // namespace

TEST_P(PaymentDetail, EachPartProposesTheRestAndAsksForWhatItLacks) {
    // Each proposal is what the parts before it leave: 232 - 30 = 202 for the cheque, and 202 - 2
    // = 200 for the card. A refused amount gives way to the proposal again.
    full([](User& u) {
        u.type("\n30\n");
        EXPECT_EQ(refusalAndFocus(u), " > En Cheque: 202.00");
        u.type("203\n");
        EXPECT_EQ(refusalAndFocus(u), "Monto en cheque no puede ser mayor que el saldo del pago. > En Cheque: 202.00");
        u.type("-2\n");
        EXPECT_EQ(refusalAndFocus(u), "El monto no puede ser negativo. > En Cheque: 202.00");
        u.type("2\n\n");
        EXPECT_EQ(refusalAndFocus(u), "No ha indicado el número del cheque. > Número: ");
        u.type("778\n\n\n");
        EXPECT_EQ(u.title(), "Bancos");
        u.type("\n");
        EXPECT_EQ(refusalAndFocus(u), " > En Tarjeta: 200.00");
        u.type("100\n4111\n\n");
        EXPECT_EQ(u.title(), "Instrumentos de pago");
        u.press(key::Esc);  // no kind of card is picked
        u.click("Aceptar");
        EXPECT_EQ(refusalAndFocus(u), "No ha indicado el código de la tarjeta. > Tipo: ");
        // Leaving with Up does not get round the check of the code: an unknown one opens the
        // picker just as a missing one does.
        u.type("DB");
        u.press(key::Up);
        EXPECT_EQ(u.title(), "Instrumentos de pago") << "there is no such kind";
        u.press(key::Esc);
        u.type("DE\n60\nT-1\n\n");
        // 39 is one too little: 30 + 2 + 100 + 60 + 39 = 231. The difference is noticed on
        // accepting, and the whole 232.00 is then proposed in cash.
        u.type("\nB1\n39\n");  // its kind is picked on the way to the bank
        pictures(u, "detail");
        u.click("Aceptar");
        EXPECT_EQ(refusalAndFocus(u), "Diferencia en la distribución del pago. Verifique. > En Efectivo: 232.00");
        // The space ticks the box for another town, stored below as 1. All parts are typed anew,
        // because the refusal has put everything into cash.
        u.type("30\n2\n778\n ");
        u.type("\nB1\n100\n4111\nDE\n60\nT-1\nDE\nB1\n\n");
        acceptAndSave(u);
    });
    // The last instrument was accepted as proposed: 232 - 30 - 2 - 100 - 60 = 40.
    EXPECT_EQ(saved({"MONTOEFE", "MONTOCHE", "NUMCHE", "OTRAPLAZA", "CODBANCO", "MONTOTAR", "FUNCIONTAR",
                     "MONTOINSTRU1", "FUNCIONINSTRU1", "CODBANINSTRU1", "MONTOINSTRU2"}),
              "30 2 778 1 B1 100 3 60 3 B1 40");
}

TEST_P(PaymentDetail, WhatPaysTheWholeStaysWhenAPartIsOnlyPassed) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 50; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        // 20 of advance, the proposed base, 1 withheld under R1, no cash and no cheque, and 211 on
        // the card add up to 232.
        u.type("20\n\n1\nR1\n0\n0\n211\n4111\nDE\n");
        for (const char* passed :
             {"Monto Anticipo:", "Base retención ISLR:", "Monto:", "Tipo Ret. ISLR.:", "En Efectivo:", "En Cheque:"})
            u.click(passed);
        u.click("En Tarjeta:");
        EXPECT_EQ(u.value("En Tarjeta:"), "211.00");
        u.click("Monto:");
        // One more withheld makes the sum 233. The parts are refused and cash is proposed for 232
        // - 20 - 2 = 210, which the script then moves to the card by hand.
        u.type("2");
        u.click("Aceptar");
        EXPECT_EQ(refusalAndFocus(u), "Diferencia en la distribución del pago. Verifique. > En Efectivo: 210.00")
            << "the card does not become cash in silence";
        u.type("0\n0\n\n4111\nDE\n");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTORET", "CODRET", "MONTOEFE", "MONTOTAR", "NUMTAR"}), "20 2 R1 0 210 4111");
}

TEST_P(PaymentDetail, KeysLeadBackPartByPartAndThenOut) {
    dct->girfac = true;
    full([](User& u) {
        // Five zeros pass the cash, the cheque, the card and two instruments; the space then ticks
        // the financing, for which all of the amount is left.
        u.type("\n0\n0\n0\n0\n0\n \n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto a financiar: 232.00");
        // One more than is left, and not confirmed: Esc must drop it without a refusal, so that
        // 232.00 stands there again below.
        u.type("233");
        // The two instruments share a caption, hence the same name twice. The first Esc goes from
        // the amount to the second instrument, past the box that was ticked.
        for (const char* before :
             {"Otro instrumento:", "Otro instrumento:", "En Tarjeta:", "En Cheque:", "En Efectivo:"}) {
            u.press(key::Esc);
            EXPECT_EQ(u.focus(), before);
        }
        EXPECT_EQ(u.value("Monto a financiar:"), "232.00");
        u.type("232\n");
        EXPECT_FALSE(u.shows("Monto a financiar:")) << "nothing is left for it";
        u.type("\n\n\n\n\n");
        EXPECT_EQ(u.focus(), "Aceptar");
        u.press(key::Up);
        u.press(key::Up);
        EXPECT_EQ(refusalAndFocus(u), " > Monto a pagar: 232.00");
        // With the discount switched off nothing comes before the amount to pay, so this Up leaves
        // the totals without saving.
        u.press(key::Up);
    });
    EXPECT_FALSE(end);
}

TEST_P(PaymentDetail, TheWithholdingFollowsItsBaseAndIsPutRight) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 50; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        EXPECT_EQ(refusalAndFocus(u), " > Monto Anticipo: 50.00");
        u.type("0\n");
        EXPECT_EQ(
            refusalAndFocus(u),
            "Monto a aplicar no puede ser cero (0).|El monto de pagos anticipados es de 50.00 > Monto Anticipo: 50.00");
        // The base is compared with the whole 232.00, not with what the advance of 50 leaves. From
        // a base of 150, 2 % gives the 3.00 proposed next.
        u.type("\n233\n");
        EXPECT_EQ(refusalAndFocus(u), "El monto base no puede ser mayor al monto pagado. > Base retención ISLR: 0.00");
        u.type("150\n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto: 3.00");
        // The cases run one after the other in the same window, so their order matters. After the
        // advance 232 - 50 = 182 is left: cash shows 182.00 where nothing is withheld and 179.00
        // where 3.00 is. The percent sign may stand before or after the number, and "%10" takes 15
        // from the base of 150, which leaves 167.
        const struct {
            const char *typed, *answer, *cash;
        } cases[] = {
            {"150%\n", "% Retención no puede ser mayor al 100 %. > Tipo Ret. ISLR.: ", "182.00"},
            {"%150\n", "% Retención no puede ser mayor al 100 %. > Tipo Ret. ISLR.: ", "179.00"},
            {"201\n", "Retención no puede ser mayor al monto neto de la transacción. > Tipo Ret. ISLR.: ", "182.00"},
            {"183\n", "Retención no puede ser mayor al monto neto de la transacción. > Monto: 3.00", "179.00"},
            {"-1\n", "La retención no puede ser negativa. > Monto: 3.00", "179.00"},
            {"%10\n", " > Tipo Ret. ISLR.: ", "167.00"},
        };
        for (const auto& c : cases) {
            // Some cases leave the focus on the kind of tax, one field further on; Up brings it
            // back to the amount.
            if (u.focus() != "Monto:") u.press(key::Up);
            u.type(c.typed);
            EXPECT_EQ(refusalAndFocus(u), c.answer) << c.typed;
            EXPECT_EQ(u.value("En Efectivo:"), c.cash) << c.typed;
        }
        u.type("\n");
        EXPECT_EQ(u.title(), "Conceptos de retención");
        u.type("\n");
        EXPECT_EQ(refusalAndFocus(u), " > En Efectivo: 167.00");
        pictures(u, "withheld");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTORET", "PORRET", "CODRET", "MONTOEFE"}), "50 15 10 R1 167");
}

TEST_P(PaymentDetail, AnAdvanceEndsItOnlyWhenNothingIsLeft) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 500; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        // 232 - 230 = 2 remains, so the window has to stay open for it even though the usual
        // withholding no longer fits.
        u.type("230\n");  // leaves less than his withholding of 4.00
        EXPECT_EQ(u.focus(), "Base retención ISLR:");
        u.click("Monto Anticipo:");
        u.type("\n");
        EXPECT_EQ(u.focus() + " " + u.value("En Efectivo:"), "Base retención ISLR: 2.00");
        u.click("Monto Anticipo:");
        // The advance now covers everything. The window of the parts closes by itself, which is
        // why a single "Aceptar" follows instead of acceptAndSave().
        u.type("232\n");
        EXPECT_EQ(u.focus(), "Orden de compra:");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTORET", "MONTOEFE", "TOTCONTADOR"}), "232 0 0 3");
}

TEST_P(PaymentDetail, EnterAcceptsWhatAnAdvanceAndTheChangeLeaveToWithhold) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 500; });
    full([](User& u) {
        // 300 for a document of 232 means 68 of change. The advance covers the document itself, so
        // nothing is left to withhold from, and the 68 must come in as cash.
        u.type("300\n");
        u.answer("Sí");
        u.type("\n\n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto: 0.00");
        u.type("\n\n");
        EXPECT_EQ(refusalAndFocus(u), " > En Efectivo: 68.00");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTORET", "MONTOEFE", "CAMBIO"}), "232 0 68 68");
}

TEST_P(PaymentDetail, AnAdvanceNeverPaysTheChange) {
    customer([](ProCliML& pro) { pro.anticipos = 500; });
    full([](User& u) {
        u.type("300\n");
        u.answer("Sí");
        // The proposal is limited by the document, neither by the 300 paid nor by the 500
        // available.
        EXPECT_EQ(u.value("Monto Anticipo:"), "232.00");
        u.type("40\n");
        EXPECT_EQ(u.focus(), "En Efectivo:") << "it came into view only now";
        u.click("Monto Anticipo:");
        // The advances would suffice for this, but it is more than the 232.00 of the document, so
        // it is refused and the earlier proposal returns.
        u.type("300\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "Monto excede del total del monto pagado.|El monto de pagos anticipados es de 500.00 > "
                  "Monto Anticipo: 232.00");
        u.type("\n\n");
        u.click("Aceptar");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTOEFE", "CAMBIO"}), "232 68 68");
}

TEST_P(PaymentDetail, BillsArePlannedChangedAndStored) {
    dct->girfac = true;
    full([](User& u) {
        // 132 in cash leaves 100 to finance, and the last Enter opens the plan of the bills.
        // Leaving that with Esc is told as a refusal, since the amount has no bills yet.
        u.type("\n132\n0\n0\n0\n0\n \n\n");
        u.press(key::Esc);
        EXPECT_EQ(refusalAndFocus(u), "No se crearon los giros o letras de cambio. > Monto a financiar: 100.00");
        u.type("\n\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "No ha indicado el número de giros o letras de cambio. > Nro. Giros o letras de cambio: 0");
        u.type("3\n\n\n30\n09/03/2026\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "La fecha de vencimiento no puede ser menor a la fecha de emisión o expedición > 1 er Vencimiento: ");
        u.type("31/03/2026\nV1\n-1\n");
        EXPECT_EQ(refusalAndFocus(u), "El monto no puede ser negativo. > Monto manejo: 0.00");
        // The bills carry the charges as well: 100 + 4 + 6 = 110. A third is cut to 36.66 and the
        // last bill takes the remainder, 110 - 2 × 36.66 = 36.68. The 999 typed into the global
        // amount has no effect on them. Each bill falls due 30 days after the one before.
        u.type("4\n6\n999\n");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"1/3\t31/03/2026\t36.66", "2/3\t30/04/2026\t36.66",
                                                       "3/3\t30/05/2026\t36.68"}));
        pictures(u, "bills");
        u.type("\n");
        u.press(key::Down);
        u.type("01/03/2026\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "La fecha de vencimiento no puede ser menor a la fecha de emisión o expedición > Vencimiento: ");
        u.type("01/05/2026\n0\n");
        EXPECT_EQ(refusalAndFocus(u), "No se permite monto de giro o letra de cambio en cero (0). > Monto: 0.00");
        u.shot("bill.png");
        u.type("40\n");
        EXPECT_EQ(u.row(), "2/3\t01/05/2026\t40.00");
        // The bills now come to 36.66 + 40.00 + 36.68 = 113.34 instead of 110, so leaving brings
        // up the notice about the difference.
        u.press(key::Esc);
        EXPECT_EQ(refusalAndFocus(u),
                  "El monto total de los giros  o letras de cambio es diferente al monto inicial. El mismo será "
                  "ajustado > Aceptar");
        u.type("\n");
        // The number is taken while this sale is still open. The bills must name the one the
        // invoice gets on saving, 101, as checked below.
        nextNumber(&ParameML::nroinifac);  // another till is faster
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOGIROS", "MONTOMANEJO", "MONTOINTERES"}), "100 4 6");
    CpdocuML like;
    // These three fields select the customer's bills through the key, and the rows come back in
    // the order of their due dates.
    like.tipreg = 1, like.codigo = "C1", like.tiptran = "GIRO";
    std::string bills;
    for (const CpdocuML& bill : rowsOf(like, CpdocuML::keycpd03, 3))
        bills += bill.fecvencs + " " + bill.montosal.text() + " " + bill.descrip1.str() + "|";
    EXPECT_EQ(bills,
              "20260331 36.66 Financiamiento factura 101|20260501 40.00 Financiamiento factura 101|"
              "20260530 36.68 Financiamiento factura 101|");
}

TEST_P(PaymentDetail, BillsKeepWhatWasTypedWhileItFits) {
    dct->girfac = true;
    full([](User& u) {
        u.type("\n132\n0\n0\n0\n0\n \n\n2\n\n\n30\n\nV1\n4\n6\n\n");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"1/2\t09/04/2026\t55.00", "2/2\t09/05/2026\t55.00"}));
        // 60 here and 50 on the second bill still make 110, so the plan is kept as typed instead
        // of being divided evenly again.
        u.type("\n\n60\n");
        u.press(key::Down);
        u.type("\n");
        u.type("20/05/2026");
        u.press(key::Up);  // to the bill before, and out of it
        u.press(key::Up);
        u.press(key::Down);
        u.type("\n\n50\n");
        const std::vector<std::string> changed = {"1/2\t09/04/2026\t60.00", "2/2\t20/05/2026\t50.00"};
        EXPECT_EQ(u.lines(), changed);
        // Passing the global amount without a change must not divide the bills anew, which would
        // lose the 60 and 50.
        u.click("Monto Global:");
        u.type("\n");
        EXPECT_EQ(u.lines(), changed);
        u.click("1 er Vencimiento:");
        // Another first due date moves the later bills with it, 10/04 + 30 days = 10/05, and so
        // replaces the 20/05 that was typed. The amounts stay.
        u.type("10/04/2026\n");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"1/2\t10/04/2026\t60.00", "2/2\t10/05/2026\t50.00"}));
        u.click("Nro. Giros o letras de cambio:");
        // Another number of bills needs another division, but the charges of 4 and 6 are kept.
        u.type("3\n");
        EXPECT_EQ(u.value("Monto manejo:") + " " + u.value("Monto interés:"), "4.00 6.00");
        EXPECT_EQ(u.lines().size(), 3);
        u.click("Monto Global:");
        u.click("Aceptar");
        u.click("Monto a financiar:");
        // Visiting another part without changing it keeps the amount to finance, and with it the
        // three bills already planned.
        u.click("En Efectivo:");
        u.click("Monto a financiar:");
        u.type("\n");
        EXPECT_EQ(u.lines().size(), 3);
        u.press(key::Esc);
        u.click("Monto a financiar:");
        u.type("\n");
        u.row("1/3");
        u.type("\n\n40\n");
        u.click("Monto Global:");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "El mismo será ajustado"));
        u.answer("Aceptar");
        u.click("Monto a financiar:");
        u.press(key::Alt + 'A');
        EXPECT_EQ(u.focus(), "Orden de compra:");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTOEFE", "MONTOGIROS", "MONTOMANEJO", "MONTOINTERES"}), "132 100 4 6");
}

TEST_P(PaymentDetail, AClickFromAnAmountOfTheBillsGoesWhereItWasAimedAt) {
    dct->girfac = true;
    full([](User& u) {
        u.type("\n150\n0\n0\n0\n0\n \n");
        EXPECT_EQ(u.focus(), "Monto a financiar:");
        u.click("En Efectivo:");
        // 132 replaces 150 and is taken by the click alone, so the amount to finance becomes 100.
        // Accepting then leads to the plan, as there are no bills yet.
        u.type("132");
        u.click("Monto a financiar:");
        u.click("Aceptar");
        u.type("2\n\n\n30\n\nV1\n4\n60\n");
        EXPECT_EQ(u.focus(), "Monto Global:");
        u.click("Monto interés:");
        // 6 corrects the interest of 60 before the bills are accepted, giving 110 / 2 = 55. The
        // further keys lead into the first bill and set its date.
        u.type("6\n\n\n20/04/2026\n");
        EXPECT_EQ(u.title() + u.focus(), "Giros...Monto:");
        u.click("Vencimiento:");
        // A date changed inside one bill concerns that bill alone: the second stays at 09/05, 60
        // days after 10/03.
        u.type("10/04/2026\n");
        u.click("Aceptar");
        EXPECT_EQ(u.lines(), (std::vector<std::string>{"1/2\t10/04/2026\t55.00", "2/2\t09/05/2026\t55.00"}));
        u.press(key::Esc);
        u.type("\n");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOEFE", "MONTOGIROS", "MONTOMANEJO", "MONTOINTERES"}), "132 100 4 6");
}

TEST_P(PaymentDetail, UpLeadsFromTheIncomeTaxToItsBaseAndOnToTheAdvance) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 50; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        u.type("20\n150\n");
        EXPECT_EQ(u.focus(), "Monto:");
        u.press(key::Up);
        // Up takes the new base as Enter would: 2 % of 100 is the 2.00 checked below, where a base
        // of 150 had given 3.00.
        u.type("100");
        u.press(key::Up);
        EXPECT_EQ(u.focus() + u.value("Monto:"), "Monto Anticipo:2.00");
        // Raises the advance and passes the tax with its values kept: 232 - 30 - 2 = 200.
        u.type("30\n\n\nR1\n");
        EXPECT_EQ(u.value("En Efectivo:"), "200.00");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTORET", "MONTOEFE"}), "30 2 200");
}

TEST_P(PaymentDetail, UpLeadsFromTheCashToTheAdvance) {
    customer([](ProCliML& pro) { pro.anticipos = 50; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        u.type("20\n");
        u.press(key::Up);
        u.type("30\n");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOPA", "MONTOEFE", "MONTOSAL"}), "30 202 0");
}

TEST_P(PaymentDetail, CashThatIsOnlyAPartStaysWhenWhatComesBeforeItChanges) {
    customer([](ProCliML& pro) { pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 50; });
    full([](User& u) {
        u.type("\n");
        u.answer("Sí");
        u.type("20\n");
        // 232 - 20 - 4, the 4 being 2 % of the 200 before tax. Cash that covers the whole rest
        // moves with it.
        EXPECT_EQ(u.value("En Efectivo:"), "208.00") << "all of it follows";
        u.click("En Efectivo:");
        u.press(key::Esc);  // no kind of tax is picked yet
        // From here the cash is a chosen part. Changing the tax to 1 and the advance to 25 must
        // leave it at 30, and the card is offered the difference: 232 - 25 - 1 - 30 = 176.
        u.type("30");
        u.click("Monto Anticipo:");
        u.click("Monto:");
        u.type("1");
        u.click("Monto Anticipo:");
        u.type("25");
        u.click("En Tarjeta:");
        EXPECT_EQ(u.value("En Efectivo:") + " " + u.value("En Tarjeta:"), "30.00 176.00");
        u.click("Cancelar");
        u.click("Salir");
    });
}

TEST_P(PaymentDetail, BillsForWhichNothingIsLeftLetAnotherPartBeLowered) {
    dct->girfac = true;
    full([](User& u) {
        u.type("\n");
        // Ticked while the cash still covers everything, so nothing is left to finance. The empty
        // amount must let the user go back to the cash without a refusal, and the tick can be
        // taken off again.
        u.click("¿Cancelar con financiamiento?");
        u.click("Monto a financiar:");
        u.click("En Efectivo:");
        EXPECT_EQ(refusalAndFocus(u), " > En Efectivo: 232.00");
        u.click("Monto a financiar:");
        u.click("¿Cancelar con financiamiento?");
        acceptAndSave(u);
    });
    EXPECT_EQ(saved({"MONTOEFE", "MONTOGIROS"}), "232 0");
}

TEST_P(PaymentDetail, BillsAreADebtThatTheCustomerMayHaveOrTheUserMayGrant) {
    dct->girfac = true, dct->actcredito = false;
    customer([](ProCliML& pro) { pro.percredito = false; });
    // The first text confirms the amount and enters five zeros, which leads to the box. The second
    // ticks it, accepts the amount and plans one bill with 9 of interest.
    const auto toTheBox = "\n0\n0\n0\n0\n0\n", oneBill = " \n\n1\n\n\n30\n31/03/2026\nV1\n0\n9\n\n";
    full([&](User& u) {
        u.type(toTheBox);
        u.type(" ");
        EXPECT_EQ(refusalAndFocus(u),
                  "No hay autorización para otorgar crédito al cliente. > ¿Cancelar con financiamiento?");
        // The customer is changed while the window is open, and the next attempt must already see
        // it: 232 + 10 owed - 240 of limit = 2 too much.
        customer([](ProCliML& pro) { pro.percredito = true, pro.limitecre = 240, pro.montodeb = 10; });
        u.type(" ");
        EXPECT_EQ(u.value("Sobregiro:"), "2.00");
        u.press(key::Esc);
        EXPECT_FALSE(u.shows("Monto a financiar:"));
        customer([](ProCliML& pro) { pro.montodeb = 0; });
        u.type(oneBill);
        u.click("Aceptar");
        acceptAndSave(u);
        // The bill is for 232 + 9 = 241, one above the limit. Ticking the box had passed with 232,
        // so the limit must be tested again once the interest is known.
        EXPECT_EQ(u.value("Sobregiro:"), "1.00") << "with the interest";
        u.press(key::Esc);
        u.click("Salir");
    });
    EXPECT_FALSE(end);
    // Either permission is enough: in each round one of them is given and the other withheld, with
    // a limit high enough not to interfere.
    for (const bool byUser : {false, true}) {
        SCOPED_TRACE(byUser);
        Draft sale(SaleKind::invoice, rules());
        write(sale);
        dct->actcredito = byUser;
        customer([&](ProCliML& pro) { pro.percredito = !byUser, pro.limitecre = 1000; });
        play([&] { end = TotalFac(sale); },
             [&](User& u) {
                 u.type(toTheBox);
                 u.type(oneBill);
                 u.click("Aceptar");
                 acceptAndSave(u);
             });
        EXPECT_EQ(saved({"MONTOGIROS", "MONTOINTERES"}), "232 9");
    }
}

}  // namespace shop::sales
