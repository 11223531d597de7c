/*
 * Plays a user at the window of the totals: discount, withheld tax, amount to pay, references,
 * dates, copies and additional data, up to saving or putting aside. Most tests prepare the
 * customer and the company's switches, run a script through full() on the shared draft, and
 * compare the stored columns; those that need other documents build their own and call TotalFac
 * through play(). Running the draft a second time needs begin() and write() first. The last tests
 * concern the summary, the counter of invoices and the list of balances. The plain document is
 * dated 10/03/2026 and comes to 232.00.
 */
#include <algorithm>
#include <tuple>

#include "data/tables/clientesampliada.h"
#include "data/tables/operaciones.h"
#include "runtime/store/sql.h"
#include "sales/core/copy.h"
#include "sales/totals/tests/paying.h"

using namespace ui;

namespace shop::sales {

namespace {

class FullTotals : public Paying {};
ON_BOTH_DATABASES(FullTotals);

}  // namespace

TEST_P(FullTotals, DiscountAndWithholdingAreCheckedAndCanBeGivenAnew) {
    customer([](ProCliML& pro) {
        pro.pormaxdesglo = 10, pro.aplicadstofac = true;
        pro.conespecial = true, pro.porretimp = 75;
    });
    add(product("R", 50, 5, 8));
    // Adds 40 taxed at 8 % to the 200 taxed at 16 %, so that discount and withholding have to deal
    // with two rates.
    draft.put(typed(draft, "R", 1, "10"));
    full([](User& u) {
        EXPECT_EQ(refusalAndFocus(u), " > Descuento global: 10%") << "the one he always gets";
        // One cent above the limit: 10 % of 240 is 24.00. An amount is thus measured against the
        // percentage as well.
        u.type("24.01\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "% Descuento no puede ser mayor al asignado al cliente.|El descuento máximo otorgado es de 10% > "
                  "Descuento global: 0.00");
        for (const char* slip : {"1o\n", "uno\n", "5%%\n"}) {
            u.type(slip);
            EXPECT_EQ(refusalAndFocus(u), "Indique un monto (10) o un porcentaje (10%). > Descuento global: 0.00")
                << slip;
        }
        // With 5 % off, the tax is 30.40 + 3.04 = 33.44, and the 75 % proposed for withholding is
        // 25.08.
        u.type("%5\n");
        EXPECT_EQ(refusalAndFocus(u), " > IVA Retenido: 25.08");
        u.type("101%\n");
        EXPECT_EQ(refusalAndFocus(u), "Porcentaje de retención no puede ser mayor al 100 %. > IVA Retenido: 25.08");
        // One cent more than the tax of 33.44, and so refused.
        u.type("33.45\n");
        EXPECT_EQ(refusalAndFocus(u), "Retención no puede ser mayor al monto del impuesto. > IVA Retenido: 0.00");
        // All of the tax is withheld, so the amount to pay is the net sum, 240 - 12 = 228.00.
        u.type("100%\n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto a pagar: 228.00");
        u.press(key::Up);
        EXPECT_EQ(u.focus(), "IVA Retenido:");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Total general:"), "228.00") << "what was given stays when its field is only passed";
        // The same discount leaves the total as it was, so the withholding of 100 % is not
        // replaced by the proposal of 75 %.
        u.type("5%\n");
        EXPECT_EQ(refusalAndFocus(u), " > IVA Retenido: 33.44") << "or when it is typed once more";
        u.type("\n");
        pictures(u, "full");
        u.type("\n");
        u.click("Aceptar");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTODES", "PORDES", "MONTOIMP", "MONTOIMPR", "PORRETIMP", "MONTORETIMP", "MONTOTOT"}),
              "12 5 30.4 3.04 100 33.44 261.44");
}

TEST_P(FullTotals, KeysLeadBackOrOutAndLeavingChangesNothing) {
    // One row for each kind of document and field, with the field to which the keys lead back.
    // That depends on which fields the document has before it and on whether discounts are
    // allowed.
    const struct {
        SaleKind kind;
        bool discounts;
        const char *field, *leadsTo;  // null: out
    } cases[] = {
        {SaleKind::invoice, true, "Descuento global:", nullptr},
        {SaleKind::invoice, true, "Monto a pagar:", "Descuento global:"},
        {SaleKind::invoice, false, "Monto a pagar:", nullptr},
        {SaleKind::invoice, true, "Clasificador:", nullptr},
        {SaleKind::invoice, true, "Orden de compra:", "Monto a pagar:"},
        {SaleKind::deliveryNote, true, "Orden de compra:", nullptr},
        {SaleKind::returned, true, "Fec. Emis/exped:", "Monto a pagar:"},
        {SaleKind::quote, true, "Fec. Emis/exped:", nullptr},
        {SaleKind::quote, true, "Copias:", "Fec. Emis/exped:"},
    };
    customer([](ProCliML& pro) { pro.pormaxdesglo = 10; });
    for (const auto& c : cases)
        for (const int back : {key::Up, key::BackTab, key::Esc}) {
            // Made anew for each key, so that a document from which the user has left cannot
            // influence the next.
            Draft document(c.kind, rules());
            write(document);
            dct->actdesctoglobal = c.discounts;
            play([&] { EXPECT_FALSE(TotalFac(document)); },
                 [&](User& u) {
                     // Typed without Enter; the click on the next field takes it. The check at the
                     // end shows that leaving has put the total and the discount back.
                     if (c.discounts) u.type("10%");
                     u.click(c.field);
                     u.press(back);
                     // The window is already closed here, so there is no focus left to ask for.
                     if (!c.leadsTo) return;
                     EXPECT_EQ(u.focus(), c.leadsTo) << c.field;
                     u.click("Salir");
                 });
            EXPECT_EQ(document.cpd.montotot.text() + " " + document.cpd.pordes.text(), "232.00 0.00") << c.field;
        }
}

TEST_P(FullTotals, APaymentStaysAsItWasConfirmedWhenOtherFieldsArePassed) {
    dct->girfac = true;
    customer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75, pro.anticipos = 20, pro.diascre = 15; });
    // The customer withholds 75 % of the 32 of tax, 24, so 208 is to be paid. The stored columns
    // are balance, cash, card, advance, bills, change and days of credit. With 300 paid the change
    // is 92; with 20 of advance the cash is 188. Where no balance remains, the days are 0 instead
    // of the customer's 15.
    const struct {
        const char *paid, *advance, *parts, *stored;
    } cases[] = {
        {"0\n", nullptr, nullptr, "208 0 0 0 0 0 15"},
        {"60\n", "No", nullptr, "148 60 0 0 0 0 15"},
        {"300\n", "No", nullptr, "0 300 0 0 0 92 0"},
        {"\n", "No", "0\n0\n208\n4111\nDE\n", "0 0 208 0 0 0 0"},
        {"\n", "No", "108\n0\n0\n0\n0\n \n\n2\n\n\n30\n\nV1\n\n\n\n", "0 108 0 0 100 0 0"},
        {"\n", "Sí", "\n", "0 188 0 20 0 0 0"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stored);
        // full() works on the same draft in each round, so the one saved before has to be cleared
        // and written again.
        draft.begin();
        write(draft);
        full([&](User& u) {
            u.click("Monto a pagar:");
            u.type(c.paid);
            if (c.advance) u.answer(c.advance);
            if (c.parts) u.type(c.parts);
            if (u.title() == "Emisión giros o letras de cambio") u.press(key::Esc), u.click("Aceptar");
            if (c.advance) u.click("Aceptar");
            u.click("IVA Retenido:");
            u.type("5");
            u.press(key::Up);  // takes it back
            EXPECT_EQ(u.focus(), "Descuento global:");
            u.type("\n");
            EXPECT_EQ(u.value("IVA Retenido:"), "24.00");
            // Jumps over the amount to pay without entering it. The total is unchanged, so the
            // window must not ask again for the parts.
            u.click("Copias:");
            u.click("Aceptar");
        });
        EXPECT_EQ(saved({"MONTOSAL", "MONTOEFE", "MONTOTAR", "MONTOPA", "MONTOGIROS", "CAMBIO", "DIASVEN"}), c.stored);
    }
}

TEST_P(FullTotals, AnotherTotalIsPaidAsTheUserSaysAnew) {
    customer([](ProCliML& pro) { pro.pormaxdesglo = 10, pro.diascre = 30; });
    full([](User& u) {
        const auto refused = [&u] {
            u.click("Aceptar");
            return refusalAndFocus(u);
        };
        u.type("\n0\n");
        u.click("Días vencimiento:");
        u.type("15\n");
        u.click("Descuento global:");
        // Changes the total: 190 + 16 % = 220.40. The payment of 0 was confirmed for 232.00 and no
        // longer counts.
        u.type("5%\n");
        const std::string anew = "Falta indicar cómo se paga este total. > Monto a pagar: 220.40";
        u.click("Copias:");  // asks in the window with the parts
        u.press(key::Esc);
        u.press(key::Up);
        EXPECT_EQ(refused(), anew);
        // Typed but left with Up, which is not a confirmation, so the proposal comes back and
        // accepting is still refused.
        u.type("50");
        u.press(key::Up);
        EXPECT_EQ(u.value("Monto a pagar:"), "220.40");
        EXPECT_EQ(refused(), anew);
        u.type("20.40\n");
        u.click("Aceptar");
        EXPECT_EQ(u.value("Saldo:"), "200.00");
        u.click("Aceptar");
    });
    // 220.40 - 20.40 = 200 remains owed. The 15 days the user gave have survived the change of the
    // total, in place of the customer's 30, and lead from 10/03 to 25/03.
    EXPECT_EQ(saved({"MONTODES", "MONTOEFE", "MONTOSAL", "DIASVEN", "FECVENCS"}), "10 20.4 200 15 20260325");
    // The counterpart: here the first payment was the whole total in cash, so the change needs no
    // new answer and 232 becomes 220.4.
    draft.begin();
    write(draft);
    full([](User& u) {
        u.type("\n\n");
        u.click("Aceptar");
        u.click("Descuento global:");
        u.type("5%\n");  // exact cash follows the total
        u.click("Copias:");
        u.click("Aceptar");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"MONTOEFE", "MONTOSAL"}), "220.4 0");
}

TEST_P(FullTotals, ChangeAndBalanceAreShownOnlyForTheTotalInSight) {
    customer([](ProCliML& pro) { pro.pormaxdesglo = 10; });
    full([](User& u) {
        // Each round pays and then changes the total, first from 232.00 to 220.40 and then back.
        // The change or balance belongs to the earlier total and has to disappear.
        for (const auto& [paid, shown, discount] : {std::tuple("300\n", "Cambio:", "5%"), {"0\n", "Saldo:", "0"}}) {
            u.click("Monto a pagar:");
            u.type(paid);
            // Paying more than nothing opens the parts first, while a payment of 0 goes on
            // directly.
            if (u.title() == "Facturación") u.click("Aceptar");
            EXPECT_TRUE(u.shows(shown));
            u.click("Descuento global:");
            u.type(discount);
            u.click("Orden de compra:");
            EXPECT_FALSE(u.shows("Cambio:") || u.shows("Saldo:"));
        }
        u.click("Salir");
    });
}

TEST_P(FullTotals, TheCompanyCanMakeTheClassifierMandatory) {
    dct->operacobliga = true;
    Operaciones ope;
    ope.operaciones = "Mostrador";
    add(std::move(ope));
    full([](User& u) {
        u.click("Aceptar");
        EXPECT_EQ(refusalAndFocus(u), "No ha indicado el clasificador del documento. > Clasificador: ");
        u.type("Mostrador\n");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"OPERACIONES"}), "Mostrador");
}

TEST_P(FullTotals, CreditNeedsUserCustomerAndLimit) {
    dct->actdesctoglobal = dct->actcredito = false;
    dct->modiffec = true;
    customer([](ProCliML& pro) { pro.percredito = false, pro.mensafacturar = "Moroso", pro.diascre = 15; });
    full([this](User& u) {
        u.type("-1\n");
        EXPECT_EQ(refusalAndFocus(u), "El monto a pagar no puede ser negativo. > Monto a pagar: 232.00");
        // Paying 60 of 232 leaves a debt, so it needs permission. The user's own is tested first
        // and the customer's after it, as the next steps show.
        u.type("60\n");
        EXPECT_EQ(refusalAndFocus(u), "Ud no esta autorizado para facturación a crédito. > Monto a pagar: 232.00");
        dct->actcredito = true;
        u.type("60\n");
        EXPECT_EQ(u.message(), "No hay autorización para otorgar crédito al cliente.");
        u.answer("Aceptar");
        EXPECT_EQ(refusalAndFocus(u), "Alerta: Moroso > Monto a pagar: 232.00");
        customer(
            [](ProCliML& pro) { pro.percredito = true, pro.limitecre = 250, pro.montodeb = 20, pro.anticipos = 5; });
        u.type("0\n");
        EXPECT_EQ(u.value("Saldo anterior:") + " " + u.value("Sobregiro:"), "25.00 7.00");
        pictures(u, "limit");
        u.type("\n");
        EXPECT_EQ(refusalAndFocus(u), " > Monto a pagar: 232.00");
        // 232 + 18 is exactly the limit of 250, which is still allowed.
        customer([](ProCliML& pro) { pro.montodeb = 18; });
        u.type("0\n");
        EXPECT_EQ(u.focus(), "Clasificador:") << "nothing is paid, so there is nothing to distribute";
        u.type("\n\n\n\n");
        EXPECT_EQ(refusalAndFocus(u), " > Días vencimiento: 15");
        // The refused days have already moved the due date: 10/03/2026 + 400 days is the
        // 14/04/2027 shown.
        u.type("400\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "Los días de vencimiento no deben ser mayor a 365. > Fecha vencimiento: 14/04/2027");
        u.type("09/03/2026\n");
        EXPECT_EQ(refusalAndFocus(u),
                  "Fecha de vencimiento no puede ser menor a la fecha de emisión o expedición. > Fecha vencimiento: ");
        u.type("20/03/2030\n");
        EXPECT_TRUE(refusalAndFocus(u).starts_with("Días de Vencimiento debe estar entre 0 y 999."));
        u.click("Fec. Emis/exped:");
        u.type("\n");
        EXPECT_EQ(u.value("Días vencimiento:"), "0");
        u.click("Fecha vencimiento:");
        u.type("20/03/2026\n");
        u.click("Fec. Emis/exped:");
        // Moving the date of issue keeps the due date the user gave and counts the days again:
        // from 05/03 to 20/03 are 15.
        u.type("05/03/2026\n");
        pictures(u, "credit");
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"TIPOFACTURA", "MONTOSAL", "DIASVEN", "FECVENCS"}), "CREDITO 232 15 20260320");
}

TEST_P(FullTotals, TheLimitIsTestedAgainAfterASaveThatFailed) {
    dct->actdesctoglobal = false;
    customer([](ProCliML& pro) { pro.limitecre = 250; });
    const auto nextInvoice = [this](const std::string& number) {
        business->execute("UPDATE " + qv::sql::name(ParameML::description()) + " SET NROINIFAC=" + number);
    };
    // The highest number, at which saving is refused. The window stays open, so that the user can
    // try again.
    nextInvoice("999999");
    full([&](User& u) {
        u.type("0\n");
        u.click("Aceptar");
        EXPECT_TRUE(refusalAndFocus(u).starts_with("Se ha excedido el contador de facturas"));
        nextInvoice("1");
        customer([](ProCliML& pro) { pro.montodeb = 100; });  // by another till, meanwhile
        // The limit was respected when 0 was entered, but the debt has grown since: 100 + 232 -
        // 250 = 82. Each attempt to save has to test it afresh.
        u.click("Aceptar");
        EXPECT_EQ(u.value("Sobregiro:"), "82.00");
        u.type("\n");
        u.click("Salir");
    });
    EXPECT_FALSE(end);
}

TEST_P(FullTotals, TheDateStaysInThePeriodAndWithThoseWhoMayChangeIt) {
    glo->fecprodes = qv::Date(2026, 3, 1), glo->fecprohas = qv::Date(2026, 3, 31);
    full([](User& u) {
        u.click("Fec. Emis/exped:");
        u.type("01/04/2026\n");
        EXPECT_EQ(
            refusalAndFocus(u),
            "Fecha de emisión o expedición de la transacción no está dentro del periodo.|El periodo actual es del "
            "01/03/2026 al 31/03/2026 > Fec. Emis/exped: 10/03/2026");
        u.type("02/03/2026");
        // The typed date stays in the field although the user may not change it, so the same rule
        // has to be applied once more on accepting.
        u.press(key::Up);  // past the check of the field
        u.type("\n");
        u.click("Aceptar");
        u.click("Aceptar");
        EXPECT_EQ(refusalAndFocus(u),
                  "Ud. no está autorizado para modificar la fecha de la transacción. > Fec. Emis/exped: 10/03/2026");
        dct->preguntartotal = true;
        u.type("02/03/2026\n");
    });
    EXPECT_FALSE(end);
    dct->modiffec = true;
    full([](User& u) {
        u.click("Fec. Emis/exped:");
        u.type("02/03/2026\n2\n\n");
    });
    EXPECT_EQ(saved({"FECEMISS", "FECVENCS"}) + " " + std::to_string(end.copies), "20260302 20260302 2");
}

TEST_P(FullTotals, WhoMayNotReprintGetsTheCopiesOfTheStation) {
    dct->reimprimeult = false;
    // A station set to 0 still gets one copy, hence the max() in the expectations.
    for (const int station : {0, 2}) {
        SCOPED_TRACE(station);
        glo->copias = static_cast<std::uint8_t>(station);
        Draft sale(SaleKind::invoice, rules());
        write(sale);
        play([&] { end = TotalFac(sale); },
             [&](User& u) {
                 u.click("Copias:");
                 u.type("3\n");
                 EXPECT_TRUE(u.message().starts_with("Ud. no está autorizado para reimprimir: puede indicar hasta " +
                                                     std::to_string(std::max(station, 1))));
                 u.answer("Aceptar");
                 // Entered a second time so that the limit is not enforced by the field alone: the
                 // copies returned must be within it even then.
                 u.type("3");
                 u.press(key::Up);  // past the check of the field
                 u.click("Aceptar");
                 u.click("Aceptar");
             });
        EXPECT_TRUE(end);
        EXPECT_EQ(end.copies, std::max(station, 1));
    }
}

TEST_P(FullTotals, ADeliveryNoteWithoutPricesOnlyTakesItsReferences) {
    SaleRules without = rules();
    without.notesWithoutPrice = true;
    Draft note(SaleKind::deliveryNote, without);
    write(note);
    play([&] { end = TotalFac(note); },
         [](User& u) {
             EXPECT_FALSE(u.enabled("Monto a pagar:") || u.enabled("Descuento global:") || u.shows("Guardar"));
             // The reference and then Enter through the remaining fields; the last one saves, with
             // no button clicked.
             u.type("OC-7\n\n\n\n\n");
         });
    EXPECT_EQ(saved({"TIPTRAN", "ODC", "MONTOPAGF"}), "N/E OC-7 0");
}

TEST_P(FullTotals, AnInvoiceIsPutAside) {
    dct->actespera = true;
    full([](User& u) {
        u.click("Guardar");
        u.answer("No");
        // The first Enter presses the button that has the focus. The second follows so quickly
        // that it must not answer the question, which therefore still stands below.
        u.burst("\n\n", 300);  // the second Enter was meant for another window
        EXPECT_EQ(u.message(), "¿Desea guardar como factura en espera?");
        u.press(key::Enter);
    });
    EXPECT_TRUE(end.sale.held);
    EXPECT_EQ(saved({"TIPTRAN", "NUMREF"}), "FACxESP 000008");
}

TEST_P(FullTotals, WhoIsAtTheAmountToPayPutsTheInvoiceAsideAsWell) {
    dct->actespera = true, dct->actdesctoglobal = false;
    customer([](ProCliML& pro) { pro.anticipos = 50; });
    full([](User& u) {
        // Typed but not confirmed. "Guardar" must neither ask for the parts nor lose the 300 when
        // its question is answered with "No".
        u.type("300");
        u.click("Guardar");
        EXPECT_EQ(u.message(), "¿Desea guardar como factura en espera?");
        u.answer("No");
        EXPECT_EQ(u.focus() + " " + u.value("Monto a pagar:"), "Monto a pagar: 300.00");
        u.click("Aceptar");
        EXPECT_TRUE(has(u.message(), "pagos anticipados")) << "the payment has not been passed";
        u.answer("No");
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Monto a pagar:");
        u.press(key::Alt + 'G');
        u.answer("Sí");
    });
    // An invoice put aside does not keep the unconfirmed 300: it is stored with exact cash and no
    // change.
    EXPECT_EQ(saved({"TIPTRAN", "MONTOTOT", "MONTOEFE", "CAMBIO"}), "FACxESP 232 232 0");
}

TEST_P(FullTotals, ADocumentNamesOneOfItsCustomersVehicles) {
    glo->usacamposadd = true, glo->nombretablaadic = "Vehículos", glo->nomcampotext1 = "Placa";
    qv::createTable(*business, ClientesAmpliada::description());
    const auto vehicle = [](const char* id, const char* customer, const char* plate) {
        ClientesAmpliada cad;
        cad.idtablaadicional = id, cad.codigo = customer, cad.string01 = plate;
        add(std::move(cad));
    };
    // Covers the awkward cases: a vehicle of another customer, two with the same plate, and one
    // with no plate at all.
    vehicle("X", "C2", "XYZ-789"), vehicle("T1", "C1", "TAXI"), vehicle("T2", "C1", "TAXI"),
        vehicle("D", "C1", "DEF-456"), vehicle("A", "C1", "ABC-123"), vehicle("N", "C1", "");
    // The identifier the document starts with, what is typed, the keys pressed in the list, and
    // then the plate shown and the identifier stored. Without keys, no list may open.
    const struct {
        SaleKind kind;
        const char *before, *typed;
        std::vector<int> inList;
        const char *shown, *stored;
    } cases[] = {
        {SaleKind::invoice, "", "def-456\n", {}, "DEF-456", "D"},
        {SaleKind::quote, "D", "\n", {}, "DEF-456", "D"},
        {SaleKind::order, "D", " \n", {}, "", ""},
        {SaleKind::deliveryNote, "X", "\n", {}, "", ""},
        {SaleKind::returned, "D", "XYZ-789\n", {key::Enter, key::Esc}, "DEF-456", "D"},
        {SaleKind::invoice, "D", "XYZ-789\n", {key::Home, key::Down, key::Enter}, "ABC-123", "A"},
        {SaleKind::invoice, "", "TAXI\n", {key::Down, key::Enter}, "TAXI", "T2"},
        {SaleKind::invoice, "T2", "TAXI\n", {}, "TAXI", "T2"},
        {SaleKind::invoice, "T2", "", {key::Enter}, "TAXI", "T2"},
        {SaleKind::invoice, "", "", {key::Home, key::Enter}, "", "N"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.before) + " " + c.typed);
        Draft document(c.kind, rules());
        write(document);
        document.cpd.idtablaadicional = c.before;
        play([&] { end = TotalFac(document); },
             [&](User& u) {
                 u.click("Vehículos:");
                 u.type(c.typed);
                 // Where nothing is typed, the list is opened by key, with the present vehicle
                 // selected: T2 is kept by Enter alone, although T1 has the same plate.
                 if (!*c.typed) u.press(key::F2);
                 EXPECT_EQ(u.title() == "Vehículos disponibles...", !c.inList.empty());
                 EXPECT_FALSE(u.shows("Agregar")) << "to who may add no customers";
                 for (const int key : c.inList) u.press(key);
                 EXPECT_EQ(u.value("Vehículos:"), c.shown);
                 u.click("Aceptar");
             });
        // The identifier is compared, not the plate, since only it tells T1 from T2.
        EXPECT_EQ(saved({"IDTABLAADICIONAL"}), c.stored);
    }
    dct->creacliente = true;
    // A customer without vehicles, and a user who may now add them.
    draft.cpd.codigo = "C3";
    full([](User& u) {
        u.click("Vehículos:"), u.type("NEW-1\n");
        u.click("Agregar"), u.type("NEW-1"), u.click("Aceptar");
        u.press(key::Enter);
        EXPECT_EQ(u.value("Vehículos:"), "NEW-1") << "his first one";
        // Left with Up: an unknown plate falls back to the one before, a blank removes the
        // vehicle, and small letters find it again.
        for (const auto& [typed, shown] :
             {std::pair("NEW-2", "NEW-1"), std::pair(" ", ""), std::pair("new-1", "NEW-1")}) {
            u.click("Vehículos:"), u.type(typed), u.press(key::Up);
            EXPECT_EQ(u.focus() + " " + u.value("Vehículos:"), std::string("Nro. control factura: ") + shown);
        }
        u.click("Salir");
    });
}

TEST_P(FullTotals, AnEnterForTheSummaryAnswersNoQuestionBeforeIt) {
    Draft order(SaleKind::order, rules());
    write(order);
    const SavedSale ordered = saveSale(order);
    ASSERT_TRUE(ordered) << ordered.refused;
    CpdocuML source;
    source.control = ordered.control;
    ASSERT_TRUE(qv::get(source));
    // The draft now comes from a stored order, which is why saving it asks whether that order is
    // to be consumed.
    copyDocument(draft, source, Source::order, false);
    brief([](User& u) {
        while (u.focus() != "Grabar") u.type("\n");
        // One Enter saves. The other is meant for the summary and must not answer the question,
        // since a yes deletes the order.
        u.burst("\n\n", 300);
        EXPECT_TRUE(has(u.message(), "eliminar (Consumir)"));
        u.type("s");
    });
    EXPECT_TRUE(end);
    EXPECT_FALSE(qv::get(source)) << "the order is used up";
}

TEST_P(FullTotals, TheSummaryStaysUntilTheChangeWasSeen) {
    SavedSale sale;
    // Without change the two quick Enters close the message and the summary. With 8 to hand back,
    // the summary has to outlast them and wait for a separate Enter.
    for (const int change : {0, 8}) {
        sale.change = change;
        play(
            [&] {
                message("Impreso");
                MuestraResumen(sale);
            },
            [&](User& u) {
                u.burst("\n\n", 100);
                if (!change) return;
                EXPECT_EQ(u.title(), "Resumen");
                u.type("\n");
            });
    }
}

TEST_P(FullTotals, AFullCounterIsToldOnceAndWhatWasTypedStays) {
    ParameML par;
    par.control = 1;
    qv::get(par);
    par.nroinifac = 999999;
    qv::update(par);
    full([&](User& u) {
        u.type("\n300\n");
        u.click("Aceptar");
        u.type("OC-1");
        u.click("Aceptar");
        EXPECT_TRUE(refusalAndFocus(u).starts_with("Se ha excedido el contador de facturas|Pida al administrador"));
        EXPECT_EQ(u.value("Cambio:") + " " + u.value("Orden de compra:"), "68.00 OC-1");
        pictures(u, "change");
        qv::get(par);
        // One below the full counter: this number is still given out, and the invoice is saved
        // with everything typed before the refusal.
        par.nroinifac = 999998;
        qv::update(par);
        u.click("Aceptar");
    });
    EXPECT_EQ(saved({"NUMREF", "CAMBIO", "ODC"}), "999998 68 OC-1");
}

TEST_P(FullTotals, BalancesAreAgedByTheProcessingDate) {
    Payment payment(draft);
    // Sets 32 as if typed into the amount to pay, then has the payment worked out before saving;
    // 200 stays owed.
    draft.cpd.montopag = 32;
    std::ignore = payment.paidTyped();
    end.sale = saveSale(draft);
    ASSERT_TRUE(end);
    // The invoice was due on its own date, so 31 days later its balance belongs in the row up to
    // 60 days.
    dct->fechaproceso = draft.rules.date + 31;
    play([&] { Saldos(draft.pro); },
         [](User& u) {
             // The lower list stays empty until a row of ages is chosen.
             EXPECT_EQ(u.rows(2), 0);
             u.row("A 60 días");
             EXPECT_EQ(u.lines(2), (std::vector<std::string>{"000100\t10/03/2026\t10/03/2026\t200.00"}));
             pictures(u, "balances");
             u.click("Salir");
         });
    play([&] { MuestraResumen(end.sale); },
         [](User& u) {
             EXPECT_EQ(u.value("Total:") + " " + u.value("Pagado:") + " " + u.value("Cambio:"), "232.00 32.00 0.00");
             pictures(u, "summary");
             u.type("\n");
         });
}

}  // namespace shop::sales
