/*
 * Drives the sales window as a cashier would, with keys, clicks and barcode bursts, and then
 * checks the rows it stored. A test puts products, customers and settings in place, then hands
 * play two callables: one opens the window, the other is the script that acts on it and checks
 * captions, titles and messages. Keystrokes go to whatever holds the focus, so the order inside a
 * script matters, and focus and title are checked between steps to keep it in step with the
 * window. Expected sums follow from the price plus tax, 16 percent unless product is given
 * another: a price of 10 shows as 11.60.
 */
#include "sales/window/sale_procedures.h"

#include <fstream>

#include "data/tables/bancos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/configfiscal.h"
#include "data/tables/seriales.h"
#include "data/tables/tipostar.h"
#include "runtime/host/folders.h"
#include "tests/support/till.h"

using namespace ui;

namespace shop::sales::window {

namespace {

class Sales : public Till {};
// TEST_P bodies run only for a suite that has been instantiated with parameters, so this line has
// to stay and has to name the same class as the tests below.
ON_BOTH_DATABASES(Sales);

}  // namespace

// Scans that arrive during payment are held back until the sale is saved, and the answer then
// decides where they go. "No" carries the scan over to the next sale; leaving the question with
// Esc puts the scans into the sale that is still open. Both ways are walked through here, the
// first with one scan, the second with two.
TEST_P(Sales, ABarcodeScannedWhilePayingIsNoAmountAndGoesToWhomTheCashierSays) {
    add(product("7591000000017", 10, 50));
    // With the customer fixed like this the window starts at the product line, so the script types
    // a barcode at once and no customer code before it.
    dct->actcliente = false;
    dct->valcliente = "C1";
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             u.type("7591000000017\n\n");
             u.press(key::Esc);
             u.burst("7591000000017\n");
             EXPECT_EQ(u.value("Monto pagado:"), "11.60");
             while (u.focus() != "Grabar") u.type("\n");
             u.burst("\n\n", 300);  // the second Enter was meant for what follows the sale
             told(u, "Se leyó 1 producto durante el cobro. ¿Es de este cliente?", "No");
             EXPECT_EQ(u.value("Descripción:"), "Producto 7591000000017");
             u.press(key::Alt + 'T');
             u.burst("7591000000017\n7591000000017\n");
             u.click("Grabar");
             EXPECT_EQ(u.message(), "Se leyeron 2 productos durante el cobro. ¿Son de este cliente?");
             u.press(key::Esc);  // stores nothing
             // The carried-over scan and the first of the two new ones are stored lines, 2 × 11.60
             // = 23.20. The third is still open in the line window and is counted only when Alt+T
             // closes it on the way to the totals, which gives 34.80.
             EXPECT_EQ(u.value("Descripción:") + " " + u.value("Documento:"), "Producto 7591000000017 23.20");
             u.press(key::Alt + 'T');
             EXPECT_EQ(u.value("Monto pagado:"), "34.80");
             payCash(u);
             u.press(key::Up);
             u.press(key::Esc);
         });
    // An ASSERT, not an EXPECT, because the lines below index the vector and must not run when an
    // invoice is missing.
    ASSERT_EQ(invoices().size(), 2u);
    EXPECT_EQ(invoices()[0].cambio, 0);
    EXPECT_EQ(invoices()[0].montotot.text() + " " + invoices()[1].montotot.text(), "11.60 34.80");
}

// What happens to an open line depends on how it is left. Esc on a line that was only scanned
// reports it as not added; once the cashier has typed in it, Esc drops it silently. Going to the
// totals takes the open line along, whether it is new, being changed or just a typed code, and a
// line that is refused keeps the totals from opening.
TEST_P(Sales, AnOpenLineIsNeverLeftOutWithoutAWord) {
    add(product("7591000000017", 10, 50));
    add(product("7591000000024", 20, 50));
    dct->facput = false;
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             u.type("C1\n");
             // The second barcode arrives while the first line still waits at its quantity. It
             // closes that line with a quantity of 1 and opens its own, so after Esc only the
             // first product counts, 11.60.
             u.burst("7591000000017\n7591000000024\n", 2);
             u.press(key::Esc);
             told(u, "«Producto 7591000000024» se leyó y no se agregó.|Para agregarlo, léalo otra vez.");
             EXPECT_EQ(u.value("Total:"), "11.60");
             u.burst("7591000000024\n", 2);
             u.type("5");
             u.press(key::Esc);  // he has seen it
             EXPECT_EQ(u.message(), "");
             u.burst("7591000000024\n", 2);
             u.other("Facturación");
             u.click("Totalizar");
             u.other("Totalizar facturación");
             // The scanned line was added on the way: 11.60 + 20 × 1.16 = 34.80.
             EXPECT_EQ(u.value("Total General:"), "34.80");
             u.click("Salir");
             // Enter opens the selected line, the second one, and 3 becomes its quantity without
             // an Enter to confirm it. The total has to use it all the same: 11.60 + 3 × 23.20 =
             // 81.20.
             u.type("\n3");
             u.press(key::Alt + 'T');
             EXPECT_EQ(u.value("Total General:"), "81.20") << "a line that is being changed";
             u.click("Salir");
             u.type("\n-1");
             u.press(key::Alt + 'T');
             u.answer("Aceptar");
             EXPECT_EQ(u.title(), "Modificando detalle") << "a refused line stays open";
             u.press(key::Esc);
             u.press(key::Insert);
             // The code is typed but not confirmed, so the product has not been looked up when
             // Totalizar is clicked. It must still be found and added with a quantity of 1: 81.20
             // + 11.60 = 92.80.
             u.type("7591000000017");
             u.other("Facturación");
             u.click("Totalizar");
             u.other("Totalizar facturación");
             EXPECT_EQ(u.value("Total General:"), "92.80") << "a code without its Enter";
             u.click("Salir");
             pay(u);
             u.press(key::Esc);
             u.answer("Sí");
         });
    EXPECT_EQ(invoices().at(0).montotot.text(), "92.80");
}

TEST_P(Sales, TheSumsShowTheTaxesOfEachSale) {
    InventML taxed = product("RUM", 10, 50);
    taxed.imppor2 = 5, taxed.imppor3 = 10;
    add(std::move(taxed));
    dct->actcliente = false;
    dct->valcliente = "C1";
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             for (const char* sums : {"11.60", "12.60", "13.10"}) {
                 u.type("RUM\n\n\n");
                 u.press(key::Up);
                 EXPECT_EQ(u.value("Total:"), sums);
                 u.shot(std::string("sale-taxes-") + sums + ".png");
                 // The company is changed while a sale is open, and the next pass expects the new
                 // sum in the same window. The settings therefore have to be read again for a
                 // later sale, not just once when the window opens.
                 setCompany([&](ParameML& par) {
                     // The order matters: actimp2 takes the old value of actimp3 before that is
                     // switched on. The first pass has neither, 10 + 1.60 = 11.60; the second has
                     // the third tax, 10 percent more, 12.60; the last has the second tax too,
                     // another 5 percent, 13.10.
                     par.actimp2 = par.actimp3, par.actimp3 = true;
                     par.idimpuesto2 = "ISC", par.idimpuesto3 = "TUR";
                 });
                 pay(u);
             }
             u.press(key::Up);
             u.press(key::Esc);
         });
    EXPECT_EQ(invoices().size(), 3u);
}

TEST_P(Sales, FortyScannedLinesArePaidInCashByKeyboardAlone) {
    std::string scans;
    for (int i = 0; i < 40; ++i) {
        const std::string code = std::to_string(7591000000000 + i * 7);
        // Prices run from 10 to 49, with 16 percent tax for even i and 8 for odd. The even ones
        // add up to 580, with tax 672.80; the odd ones to 600, with tax 648.00. Together that is
        // the 1,320.80 expected below, so changing the loop changes that sum, the change given and
        // the stored amounts.
        add(product(code, 10 + i, 50, i % 2 ? 8 : 16));
        scans += code + "\n\n";  // the second Enter confirms the quantity of 1
    }
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             EXPECT_EQ(u.message(), "");
             EXPECT_EQ(u.value("Factura Número:"), "000100");
             u.type("C1\n");
             EXPECT_EQ(u.title(), "Agregando detalle");
             u.burst(scans, 2);
             EXPECT_EQ(u.title(), "Agregando detalle");
             u.shot("sale-line.png");
             u.press(key::Up);
             EXPECT_EQ(u.rows(), 40);
             EXPECT_EQ(u.value("Total items:"), "40");
             EXPECT_EQ(u.value("Total:"), "1,320.80");
             u.shot("sale.png");
             u.press(key::Esc);
             EXPECT_EQ(u.title(), "Totalizar facturación");
             // More than the total is handed over, so change is due: 1400 − 1320.80 = 79.20.
             u.type("1400\n");
             EXPECT_EQ(u.value("Cambio:"), "79.20");
             u.shot("sale-totals.png");
             u.type("\n\n\n\n");
             EXPECT_EQ(u.title(), "Facturación");
             EXPECT_EQ(u.focus(), "Cliente:") << "the next document waits";
             EXPECT_EQ(u.value("Factura Número:"), "000101");
             EXPECT_EQ(u.rows(), 0);
             u.press(key::Esc);
             u.answer("Sí");
         });
    const std::vector<CpdocuML> sold = invoices();
    ASSERT_EQ(sold.size(), 1u);
    EXPECT_EQ(sold[0].numref, "000100");
    // The payment is stored as the amount that settles the invoice, 1320.80, and not as the 1400
    // received; the difference is kept apart in cambio.
    EXPECT_EQ(sold[0].montotot.text() + " " + sold[0].montopagf.text() + " " + sold[0].cambio.text(),
              "1320.80 1320.80 79.20");
    EXPECT_EQ(qv::Number(stored("7591000000000").existencia), 49);
}

/** One line, and then the totals window that is not the short one. */
static void sellOne(User& u, const char* customer = "C1\n") {
    u.type(customer);
    u.type("P1\n");
    // Two units at 100 plus 16 percent make the 232.00 that the callers reckon with. They must
    // have added P1 at that price beforehand.
    u.type("2\n");
    u.press(key::Shift + key::Esc);
}

TEST_P(Sales, APaymentIsMadeUpOfCashChequeAndCard) {
    add(product("P1", 100, 50));
    dct->actcredito = true;
    Bancos ban;
    ban.codigo = "B1", ban.nombre = "Banco Uno";
    add(std::move(ban));
    TiposTar tar;
    tar.codtar = "VI", tar.nombre = "Crédito";
    add(std::move(tar));
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             sellOne(u);
             EXPECT_EQ(u.title(), "Totalizar facturación");
             EXPECT_EQ(u.focus(), "Monto a pagar:");
             EXPECT_EQ(u.value("Total general:"), "232.00");
             u.shot("totals.png");
             u.type("\n");
             EXPECT_EQ(u.title(), "Facturación");
             EXPECT_EQ(u.focus(), "En Efectivo:");
             u.type("100\n");
             EXPECT_EQ(u.focus(), "En Cheque:");
             // Each means of payment proposes what is still owed: 232 − 100 = 132.00 here, and
             // 100.00 for the card once the cheque is 32. A cheque above the remainder, such as
             // the 500 below, is refused and the field stays open for another amount.
             EXPECT_EQ(u.value("En Cheque:"), "132.00");
             u.type("500\n");
             EXPECT_EQ(u.message(), "Monto en cheque no puede ser mayor que el saldo del pago.");
             u.answer("Aceptar");
             u.type("32\n778\n\nB1\n");
             u.shot("payment.png");
             u.click("En Tarjeta:");
             EXPECT_EQ(u.value("En Tarjeta:"), "100.00");
             u.type("\n4111\nVI\n");
             u.click("Aceptar");
             EXPECT_EQ(u.focus(), "Orden de compra:");
             u.click("Aceptar");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    const std::vector<CpdocuML> sold = invoices();
    ASSERT_EQ(sold.size(), 1u);
    EXPECT_EQ(sold[0].montoefe.text() + " " + sold[0].montoche.text() + " " + sold[0].montotar.text(),
              "100.00 32.00 100.00");
    EXPECT_EQ(sold[0].codbanco + " " + sold[0].codtar, "B1 VI");
}

// Follows one sale of three units through its stages: quoted, copied into an invoice, put on hold,
// taken up again and paid. The steps build on each other, since the second window imports the
// quote that the first one stored.
TEST_P(Sales, EveryKindIsWrittenAndHeldOnesAreTakenUpAgain) {
    add(product("P1", 100, 50));
    dct->actespera = true, dct->facpre = dct->facesp = dct->facput = dct->facdel = false;
    // A quote, saved through the full totals
    play([] { FacturacionconINFO_Form(2, 0); },
         [&](User& u) {
             EXPECT_EQ(u.title(), "Emitir Cotización");
             u.type("C1\nP1\n3\n");
             u.press(key::Esc);
             EXPECT_EQ(u.title(), "Totalizar cotización");
             u.type("\n");
             u.click("Aceptar");
             u.click("Aceptar");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             // The quote becomes an invoice, customer and all
             u.click("Importar");
             u.click("Cotización");
             u.press(key::Enter);
             EXPECT_EQ(u.message(), "Desea Ud. copiar la cotización nro. 000001");
             u.answer("Sí");
             u.answer("No");
             EXPECT_EQ(u.rows(), 1);
             // The copy brings the quantity along: 3 × 100 plus 16 percent is 348.00. The same sum
             // is expected again after the sale has been held.
             EXPECT_EQ(u.value("Total:"), "348.00");
             EXPECT_EQ(u.value("Cliente:"), "C1");
             u.shot("copied.png");
             // … is put aside, and taken up again
             u.click("Guardar");
             u.answer("Sí");
             EXPECT_EQ(u.focus(), "Cliente:");
             EXPECT_EQ(u.rows(), 0);
             u.click("Importar");
             u.click("Fac.Espera");
             u.press(key::Enter);
             u.answer("Sí");
             EXPECT_EQ(u.value("Total:"), "348.00");
             u.press(key::Esc);
             // The first Enter accepts the proposed amount as paid in full, and the others run
             // through the remaining fields until the next document waits.
             u.type("\n\n\n\n\n");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    // One invoice and a stock of 50 − 3 = 47 show that quoting, holding and resuming neither leave
    // a second invoice nor take the goods out twice.
    EXPECT_EQ(invoices().size(), 1u);
    EXPECT_EQ(qv::Number(stored("P1").existencia), 47);
}

TEST_P(Sales, ALineAsksForSerialsAndKeepsToWhatTheUserMay) {
    // The stock of 2 matches the two serials added below. It is also what makes the quantity of 3
    // fail before serials are asked for.
    InventML phone = product("TEL", 100, 2);
    phone.usaserial = true;
    add(std::move(phone));
    for (const char* serial : {"A1", "A2"}) {
        Seriales ser;
        ser.codigo = "01", ser.codpro = "TEL", ser.serial = serial;
        add(std::move(ser));
    }
    dct->actdesctopar = true;
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             u.type("C1\nTEL\n3\n");
             EXPECT_EQ(u.message(), "No se permite salida a los productos sin disponibilidad.");
             u.answer("Aceptar");
             u.type("2\n");
             EXPECT_EQ(u.title(), "Seriales");
             u.type("A1\nA1\n");
             EXPECT_EQ(u.message(), "El serial A1 ya está en este documento.");
             u.answer("Aceptar");
             u.type("A2\n");
             EXPECT_EQ(u.focus(), "Descuento:");
             // Leaving a line that already has serials asks before they are dropped. After "No"
             // the line is still open, and the next Enter brings up the list with both serials
             // kept.
             u.press(key::Esc);
             u.press(key::Esc);
             EXPECT_EQ(u.message(), "Los seriales indicados en este renglón no se guardarán.|¿Desea descartarlos?");
             u.answer("No");
             u.type("\n");
             EXPECT_EQ(u.lines(), (std::vector<std::string>{"A1", "A2"}));
             u.press(key::Esc);
             EXPECT_EQ(u.focus(), "Descuento:");
             // The limit belongs to the customer, so this step needs C1 to be allowed less than 10
             // percent.
             u.type("10%\n");
             EXPECT_EQ(u.message(), "% Descuento no puede ser mayor al asignado al cliente.");
             u.answer("Aceptar");
             u.type("\n");
             EXPECT_EQ(u.focus(), "Producto:");
             u.press(key::Up);
             u.rightClick("TEL");
             u.click("Ver Seriales");
             EXPECT_EQ(u.lines(), (std::vector<std::string>{"A1", "A2"}));
             u.click("Cerrar");
             u.press(key::Esc);
             u.type("\n\n\n\n\n");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    Seriales ser;
    ser.codpro = "TEL", ser.codigo = "01";
    // Looks under the same product and codigo the serials were added with; under another codigo
    // the result would be empty even without a sale.
    EXPECT_TRUE(rowsOf(ser, Seriales::keyser03, 2).empty()) << "they left the stock";
}

TEST_P(Sales, WhatIsNotPaidIsCreditOrBills) {
    add(product("P1", 100, 50));
    dct->girfac = true;
    // The parameter is generic because each caller passes a lambda of its own type. The frame is
    // the same for both sales: sellOne leads to the full totals showing 232.00, pay does the rest
    // and must end with the window back at an empty document.
    const auto sell = [](const auto& pay) {
        play([] { FacturacionconINFO_EIP(); },
             [&](User& u) {
                 sellOne(u);
                 pay(u);
                 EXPECT_EQ(u.focus(), "Cliente:");
                 u.press(key::Esc);
                 u.answer("Sí");
             });
    };
    sell([](User& u) {
        u.type("100\n");
        EXPECT_EQ(u.message(), "Ud no esta autorizado para facturación a crédito.");
        u.answer("Aceptar");
        // Switched on while the totals are open, and the amount just refused is then accepted, so
        // the permission is looked up when the amount is entered. It stays on for the second sale.
        dct->actcredito = true;
        u.type("100\n");
        EXPECT_EQ(u.title(), "Facturación");
        u.click("Aceptar");
        EXPECT_EQ(u.value("Saldo:"), "132.00");
        u.type("\n\n");  // order, control number
        EXPECT_EQ(u.focus(), "Fec. Emis/exped:");
        u.type("\n30\n");
        // The expected date is a literal, so it holds only while the tests run with a fixed
        // current date.
        EXPECT_EQ(u.value("Fecha vencimiento:"), "09/04/2026");
        u.shot("credit.png");
        u.click("Aceptar");
    });
    sell([](User& u) {
        // The whole total is accepted first; then 32 in cash and zeros for the other means leave
        // 232 − 32 = 200.00, which is what the financing proposes.
        u.type("\n32\n0\n0\n0\n0\n");
        EXPECT_EQ(u.focus(), "¿Cancelar con financiamiento?");
        u.press(key::Space);
        u.type("\n");
        EXPECT_EQ(u.value("Monto a financiar:"), "200.00");
        u.type("\n");
        EXPECT_EQ(u.title(), "Emisión giros o letras de cambio");
        // The leading 3 is the number of bills, and the grid has to show as many rows.
        u.type("3\n\n\n30\n\nV1\n\n\n\n");
        EXPECT_EQ(u.rows(), 3);
        u.shot("bills.png");
        u.click("Aceptar");
        u.click("Aceptar");
        u.click("Aceptar");
        EXPECT_EQ(u.message(), "Desea imprimir los giros o letras de cambio.");
        u.answer("No");
    });
    const std::vector<CpdocuML> sold = invoices();
    ASSERT_EQ(sold.size(), 2u);
    EXPECT_EQ(sold[0].tipofactura + " " + sold[0].montosal.text(), "CREDITO 132.00");
    // The documents of one sale share its control value, which is how the payment and the note are
    // found from the invoice.
    EXPECT_EQ(documentsOf(sold[1].control).size(), 3u) << "invoice, payment, note of the financing";
}

TEST_P(Sales, CustomersWithoutARecordAreNamedOnTheDocument) {
    add(product("P1", 100, 50));
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1;
    // Entering this customer takes the focus to Nombre, where C1 in the other tests goes straight
    // on to the lines.
    pro.codigo = "C9", pro.nombre = "?Contado", pro.codven = "V1";
    add(std::move(pro));
    // The caption of the tax number field is built from this setting, hence the "RUC:" expected
    // below.
    glo->idfiscal = "RUC";
    play([] { FacturacionconINFO_EIP(); },
         [](User& u) {
             u.type("C9\n");
             EXPECT_EQ(u.focus(), "Nombre:");
             u.type("Pedro Mora\n");
             EXPECT_EQ(u.focus(), "RUC:");
             u.type("8-123\n");
             u.type("Calle 2\n\n\n");
             EXPECT_EQ(u.title(), "Agregando detalle");
             u.type("P1\n\n");
             u.press(key::Esc);
             u.type("\n\n\n\n\n");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    CpdocuML cpd;
    // These three fields are the start of the key, and the 3 passed to rowsOf is their number.
    // Filling in fewer means passing a smaller count.
    cpd.tipreg = 1, cpd.codigo = "C9", cpd.tiptran = "FAC";
    const std::vector<CpdocuML> sold = rowsOf(cpd, CpdocuML::keycpd03, 3);
    ASSERT_EQ(sold.size(), 1u);
    // The document must carry what was typed at the sale, not the name from the customer's record.
    EXPECT_EQ(sold[0].nombre + " " + sold[0].rif + " " + sold[0].direccion, "Pedro Mora 8-123 Calle 2");
}

TEST_P(Sales, LinesAreNotLostOnTheWayBack) {
    add(product("P1", 100, 50));
    dct->facdel = dct->facput = dct->facinfo = false;
    play([] { FacturacionconINFO_EIP(); },
         [](User& u) {
             u.type("C1\nP1\n\nP1\n\n");
             u.press(key::Up);
             // Going back to the customer would give up the lines already entered, so the window
             // asks first, and "No" must leave both in place.
             u.click("Cliente:");
             EXPECT_EQ(u.message(), "¿Desea anular la carga de esta transacción?");
             u.answer("No");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::F10);
             u.shot("info.png");
             EXPECT_EQ(u.value("Detal:"), "100.00");
             u.press(key::F10);
             u.press(key::Enter);
             EXPECT_EQ(u.title(), "Modificando detalle");
             u.type("5\n");
             // Just the selected line changes: 5 × 116 plus the other line's 116 is 696.00.
             EXPECT_EQ(u.value("Total:"), "696.00");
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 1);
             u.click("Salir");
             u.answer("No");
             EXPECT_EQ(u.rows(), 1);
             u.click("Salir");
             u.answer("Sí");
         });
    EXPECT_TRUE(invoices().empty());
    DetMovML det;
    // Searches the detail rows without any condition, so neither the deleted line nor those of the
    // abandoned sale may have left anything behind.
    EXPECT_FALSE(qv::first(det, {})) << "its rows are gone";
}

TEST_P(Sales, AFixedCustomerNeedsNoKeyAtAll) {
    add(product("P1", 100, 50));
    dct->actcliente = false, dct->valcliente = "C1";
    play([] { FacturacionconINFO_EIP(); },
         [](User& u) {
             // The second pass shows that saving leads straight back to a new line, with no
             // customer asked for in between.
             for (int sale = 0; sale < 2; ++sale) {
                 EXPECT_EQ(u.title(), "Agregando detalle");
                 u.type("P1\n\n");
                 u.press(key::Esc);
                 u.type("\n\n\n\n\n");
             }
             EXPECT_EQ(u.title(), "Agregando detalle") << "the next one has begun";
             // Nothing has been entered in this third document, so the script leaves without
             // having to answer a question.
             u.press(key::Esc);
             u.press(key::Esc);
         });
    EXPECT_EQ(invoices().size(), 2u);
}

TEST_P(Sales, TheOtherKindsMoveTheStockTheirWay) {
    // Each entry gives the two arguments that open the window, the type and title expected, and
    // the stock and reserved quantity afterwards. The numbers build up over the entries, since all
    // use the same product: the delivery note takes 50 to 48, the order reserves 2 and leaves the
    // stock alone, the return brings it back to 50 with the 2 still reserved. Reordering the
    // entries means working them out again.
    const struct {
        std::uint8_t movimiento, tipsalida;
        const char *tiptran, *title;
        int stock, reserved;
    } kinds[] = {{1, 1, "N/E", "Emitir Notas de Entrega a Clientes", 48, 0},
                 {4, 0, "PEDxCLI", "Recibir pedidos de clientes", 48, 2},
                 {3, 0, "DEVxFAC", "Devolución de Factura", 50, 2}};
    add(product("P1", 100, 50));
    for (const auto& kind : kinds) {
        play([&] { FacturacionconINFO_Form(kind.movimiento, kind.tipsalida); },
             [&](User& u) {
                 EXPECT_EQ(u.title(), kind.title);
                 u.type("C1\nP1\n2\n");
                 u.press(key::Shift + key::Esc);  // always the full window
                 u.type("\n");
                 u.click("Aceptar");
                 u.click("Aceptar");
                 EXPECT_EQ(u.focus(), "Cliente:") << kind.title;
                 u.press(key::Esc);
                 u.answer("Sí");
             });
        EXPECT_EQ(qv::Number(stored("P1").existencia), kind.stock) << kind.title;
        EXPECT_EQ(qv::Number(stored("P1").canreservada), kind.reserved) << kind.title;
        CpdocuML cpd;
        cpd.tipreg = 1, cpd.codigo = "C1", cpd.tiptran = kind.tiptran;
        EXPECT_EQ(rowsOf(cpd, CpdocuML::keycpd03, 3).size(), 1u) << kind.title;
    }
}

TEST_P(Sales, ADeliveryNoteWithoutPricesIsInvoicedAtTodays) {
    add(product("P1", 100, 50));
    // The note is issued without prices, so its script goes through no payment; the price is found
    // only when the note is copied into an invoice.
    dct->precione = true, dct->facne = false;
    play([] { FacturacionconINFO_Form(1, 1); },
         [](User& u) {
             u.type("C1\nP1\n2\n");
             u.press(key::Esc);
             u.click("Aceptar");
             u.press(key::Esc);
             u.answer("Sí");
         });
    play(FacturacionconINFO_EIP, [](User& u) {
        u.press(key::F6);
        u.press(key::Enter);
        told(u, "Desea Ud. copiar la nota de entrega o remisión nro. 000001", "Sí");
        // Joining the message to the total checks both at once: no message may be showing, and the
        // sum must be 2 × 100 plus 16 percent.
        EXPECT_EQ(u.message() + u.value("Total:"), "232.00");
        u.click("Salir");
        u.answer("Sí");
    });
}

TEST_P(Sales, WhoSearchesByReferenceDoesSoInTheNextWindowToo) {
    for (const char* caption : {"Producto:", "Referencia:"})
        play(FacturacionconINFO_EIP, [&](User& u) {
            u.type("C1\n");
            EXPECT_TRUE(u.shows(caption));
            // Switches the search from product to reference. The second pass opens a new window
            // and expects to find the choice there, so it has to outlive the window it was made
            // in.
            u.press(key::Ctrl + key::Tab);
            u.press(key::Up);
            u.click("Salir");
            u.answer("Sí");
        });
}

TEST_P(Sales, AdvancesAndWithholdingsComeBeforeTheCash) {
    add(product("P1", 100, 50));
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1, pro.codigo = "C2", pro.nombre = "Taller Sur", pro.codven = "V1";
    // The 50 is the most that can be drawn as an advance, which is why the 60 typed later is
    // refused.
    pro.calcimpuesto = true, pro.porret = 2, pro.anticipos = 50;
    add(std::move(pro));
    ConceptosRet ret;
    ret.codret = "R1", ret.nombre = "Servicios";
    add(std::move(ret));
    play([] { FacturacionconINFO_EIP(); },
         [](User& u) {
             sellOne(u, "C2\n");
             u.type("\n");
             u.answer("Sí");
             EXPECT_EQ(u.focus(), "Monto Anticipo:");
             u.type("60\n");
             EXPECT_EQ(u.message(),
                       "Monto excede del total de anticipo del cliente.|El monto de pagos anticipados es de 50.00");
             u.answer("Aceptar");
             u.type("\n\n");
             EXPECT_EQ(u.focus(), "Monto:");
             // A leading percent sign makes the field work out the amount itself. The base is the
             // sum before tax: 2 percent of 200 is 4.00, whereas the full 232 would give 4.64.
             u.type("%2\n");
             EXPECT_EQ(u.focus(), "Tipo Ret. ISLR.:");
             u.type("R1\n");
             // Cash is proposed last, for what the advance and the withholding leave: 232 − 50 − 4
             // = 178.00.
             EXPECT_EQ(u.value("En Efectivo:"), "178.00");
             u.shot("advance.png");
             u.click("Aceptar");
             EXPECT_EQ(u.focus(), "Orden de compra:");
             u.click("Aceptar");
             EXPECT_EQ(u.focus(), "Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
    CpdocuML cpd;
    cpd.tipreg = 1, cpd.codigo = "C2", cpd.tiptran = "FAC";
    const std::vector<CpdocuML> sold = rowsOf(cpd, CpdocuML::keycpd03, 3);
    ASSERT_EQ(sold.size(), 1u);
    EXPECT_EQ(sold[0].montopa.text() + " " + sold[0].montoret.text() + " " + sold[0].montoefe.text(),
              "50.00 4.00 178.00");
}

TEST_P(Sales, AReceiptThatFailedIsIssuedByPrinting) {
    // Sets the fault that the printer is to report. Opening the stream empties the file, so each
    // call replaces the previous fault, and the temporary stream is closed at the end of the
    // statement, so the setting is on disk before the next step.
    const auto fault = [](const char* name) {
        std::ofstream(host::programFolder() / "KelbAdds.ini") << "Falla=" << name << '\n';
    };
    add(product("P1", 100, 50));
    // Both tables have to exist before the window opens, and the first one before the add below
    // writes to it.
    qv::createTable(qv::connectionOf(ConfigFiscal::description()), ConfigFiscal::description());
    qv::createTable(*station, *qv::findTable("POREMITIR"));
    ConfigFiscal cfi;
    cfi.codigo = "1", cfi.modeloimpfiscal = 255;
    add(std::move(cfi));
    glo->impfiscal = true;
    fault("sin papel");
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             u.type("C1\nP1\n2\n");
             u.press(key::Esc);
             u.type("300\n\n\n\n\n");
             EXPECT_NE(u.message().find("La impresora fiscal no tiene papel."), std::string::npos) << u.message();
             u.answer("Aceptar");
             // The invoice is stored although its receipt failed; a com_fiscal of 0 tells that the
             // receipt is still to be issued.
             EXPECT_EQ(invoices().at(0).com_fiscal, 0);
             // Has to come before Imprimir, or the second attempt would meet the same fault as the
             // first.
             fault("");
             u.click("Imprimir");
             EXPECT_EQ(u.title(), "Recibos fiscales pendientes");
             u.press(key::Enter);
             EXPECT_GT(invoices().at(0).com_fiscal, 0);
             u.click("Cliente:");
             u.press(key::Esc);
             u.answer("Sí");
         });
}

}  // namespace shop::sales::window
