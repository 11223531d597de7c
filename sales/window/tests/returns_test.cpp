/*
 * Drives the window for returned goods from the keyboard and checks the money, the stock, the
 * messages and the credit notes that result. The path is the same in most tests: store a sale,
 * open it by its number, type quantities, press Esc for the totals and save, then read the stored
 * return. The expected amounts rest on a piece of P1 at 11.60, so ten make 116.00. The later tests
 * add the printer, the electronic service or the handover by tables, where a credit note must
 * refer to its invoice and be issued once. The global switches are set before the window that
 * reads them opens.
 */
#include "tests/support/returns.h"

#include "addons/tests/standin.h"
#include "data/menu/registry.h"
#include "data/tables/bancos.h"
#include "data/tables/encabezadocr.h"
#include "data/tables/fecorrel.h"
#include "data/tables/tipostar.h"
#include "reports/library.h"
#include "runtime/store/view.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/handover.h"
#include "sales/fiscal/pending.h"
#include "sales/window/library.h"
#include "sales/window/returns/return_window.h"
#include "tests/support/saved_once.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::sales::window {

namespace {

class ReturnWindows : public ReturnsTill {
  protected:
    // With actdeposito set, the window stops at the warehouse, and open() counts on that stop.
    ReturnWindows() { dct->usacaja = dct->actdeposito = true; }

    static void ofInvoices() { DevolucionCompras_Form(docSide::customer, 0); }
    /** From the number to the lines. */
    static void open(User& u, const std::string& number) { u.type(number + "\nMD\n\n"); }
    /** Credit notes NC1 to NC50, besides the service's invoices. */
    static void useNotes(const std::string& url) {
        useService(url);
        for (const auto& [key, value] : {std::pair("Prefijo_NC", "NC"), {"Desde_NC", "1"}, {"Hasta_NC", "50"}})
            setting(key, value);
    }
    /** One piece of the first line comes back, as the totals propose it. */
    static void returnOne(User& u, const std::string& number = "100") {
        // Numbers may be typed without their zeros: 100 finds 000100. Esc leads from the lines to
        // the totals, and the last Enter saves with the proposed refund.
        open(u, number);
        u.type("1\n");
        u.press(key::Esc);
        u.press(key::Enter);
    }
    static void told(User& u, const std::string& words, const char* answer = "Aceptar") {
        EXPECT_TRUE(has(u.message(), words));
        u.answer(answer);
    }
    // Joins both amounts, so that one comparison shows how the part that is not refunded is
    // divided: first what comes off the balance, then what is kept as an advance.
    static std::string split(User& u) { return u.value("Rebaja del saldo:") + " " + u.value("Queda como anticipo:"); }
    static CpdocuML lastReturn() { return headerOf(lastSaved(SaleKind::returned)); }
};
ON_BOTH_DATABASES(ReturnWindows);

}  // namespace

TEST_P(ReturnWindows, CashCreditAndFinancedSalesComeBackByKeyboard) {
    sold({{"P1", 10}, {"K", 2}, {"TEL", 3}}, 600);
    sold({{"P1", 10}}, 86);
    soldWithBills();
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        u.type("2\n");
        u.press(key::Alt + 'C');
        EXPECT_TRUE(has(u.row(), "Producto A"));
        u.press(key::Alt + 'S');
        u.type("1\n2\n");
        u.type("X9\n");
        told(u, "El serial X9 no está pendiente");
        // The serial is found although it is typed in small letters. S1 is then taken from the
        // list, so that both ways of naming a serial end up in stock.
        u.type("s3\n");
        u.shot("return-serials.png");
        u.type("\n\n");  // to the list, where S1 is marked
        EXPECT_EQ(u.value("Total:"), "278.40");
        u.press(key::Esc);
        u.press(key::Enter);
        EXPECT_EQ(u.focus(), "Factura:");
        EXPECT_EQ(u.rows(), 0);
        EXPECT_EQ(u.value("Devolución Número:"), "000002");

        open(u, "101");
        // All ten pieces come back, worth 116.00, of which 86.00 was paid and 30.00 is owed. More
        // than 86.00 cannot be refunded. With 50.00 refunded, 66.00 remains: 30.00 clears the
        // balance and 36.00 becomes an advance.
        u.press(key::Alt + 'D');
        u.press(key::Esc);
        u.type("90\n");
        told(u, "Solo se puede reembolsar hasta 86.00.");
        u.type("50\t");
        EXPECT_EQ(split(u), "30.00 36.00");
        u.press(key::Alt + 'F');
        EXPECT_FALSE(u.shows("Monto Anticipo:"));
        u.type("20\n0\n0\n30\n");
        // Cancelling drops the division just typed, and the Enter that follows saves the return.
        u.click("Cancelar");
        u.press(key::Enter);
        u.type("101\n");
        told(u, "no tiene nada pendiente por devolver");

        u.type("102\nMD\n\n10\n");
        u.press(key::Esc);
        EXPECT_EQ(u.value("Reembolso:") + " " + split(u), "56.00 0.00 60.00");
        u.shot("return-financed.png");
        u.press(key::Enter);
        u.press(key::Esc);
    });
    EXPECT_EQ(serialsOnHand("TEL", "01"), (std::vector<std::string>{"S1", "S3"}));
    // 36.00 from the second return and 60.00 from the third.
    EXPECT_EQ(party().anticipos, 96);
    EXPECT_EQ(inRegister(), "268.00");
}

TEST_P(ReturnWindows, GoodsThatWereCreditedNameTheNoteAndLeaveNoReceipt) {
    glo->impfiscal = true;
    const CpdocuML half = sold({{"P1", 10}}, 0), whole = sold({{"P1", 10}}, 0);
    // One invoice is credited by half and the other in full before the goods come back. A return
    // may then credit just the rest: 116.00 less 58.00, and 116.00 less 116.00.
    creditOn(half, 58);
    creditOn(whole, 116);
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        u.press(key::Alt + 'D');
        EXPECT_EQ(u.value("Notas de crédito descontadas:"), "000077 por 58.00");
        EXPECT_EQ(u.value("Total:"), "58.00");
        u.shot("return-credited.png");
        u.press(key::Esc);
        EXPECT_EQ(split(u), "58.00 0.00");
        u.press(key::Enter);
        open(u, "101");
        u.press(key::Alt + 'D');
        u.press(key::Esc);
        // A return worth nothing is still saved, since the goods have to go back into stock.
        EXPECT_EQ(u.value("Total devolución:"), "0.00");
        u.press(key::Enter);
        EXPECT_EQ(u.rows(), 0) << u.message();
        u.press(key::Esc);
    });
    const std::string receipts = paper();
    // The first and the last hit are the same, so the paper holds no second DEVOLUCION: the return
    // of 0.00 printed none. It must not be left waiting either, as the empty marks show.
    EXPECT_EQ(receipts.find("DEVOLUCION"), receipts.rfind("DEVOLUCION")) << receipts;
    EXPECT_EQ(stored("P1").existencia, 500);
    EXPECT_TRUE(pending::marks().empty());
}

TEST_P(ReturnWindows, WithheldTaxesAreShownAndTheirReceiptIsPrintedThoughNobodyGetsMoney) {
    glo->impfiscal = true;
    // The ten pieces contain 16.00 of tax, of which the customer withholds 75 %, or 12.00. He
    // therefore pays 104.00, and the invoice is settled by that.
    changeCustomer([](ProCliML& pro) { pro.conespecial = true, pro.porretimp = 75; });
    const CpdocuML paid = sold({{"P1", 10}}, 104), discounted = sold({{"P1", 10}}, 0);
    creditOn(discounted, 104);
    CpdocuML discount = documents(docKind::creditOnInvoice).back();
    discount.comoretimp = true, discount.desdemodulo = "CxC";  // of a receipt: it leaves what was withheld
    qv::update(discount);
    play(ofInvoices, [&](User& u) {
        // For the paid invoice 104.00 goes back to the customer. For the one already credited with
        // 104.00, the 12.00 left is exactly what was withheld, so no refund is shown.
        for (const auto& [number, total, money] : {std::tuple("100", "116.00", "104.00"), {"101", "12.00", ""}}) {
            open(u, number);
            u.press(key::Alt + 'D');
            u.press(key::Esc);
            EXPECT_EQ(u.value("Total devolución:"), total);
            EXPECT_EQ(u.value("Retenido por el cliente:"), "12.00");
            EXPECT_EQ(u.shows("Reembolso:") ? u.value("Reembolso:") : "", money);
            u.shot("return-withheld-" + std::string(number) + ".png");
            u.press(key::Enter);
            EXPECT_EQ(u.rows(), 0) << u.message();
        }
        u.press(key::Esc);
    });
    const std::string receipts = paper();
    // Here the two hits must differ: the return without money gets a receipt as well, unlike one
    // whose total is 0.00.
    EXPECT_NE(receipts.find("DEVOLUCION"), receipts.rfind("DEVOLUCION")) << receipts;
    EXPECT_EQ(inRegister(), "0.00");
}

TEST_P(ReturnWindows, EachMistakeGetsOneMessageAndWhatWasTypedStays) {
    InventML dear = product("7591001000017", 12'345'678, 9);
    dear.descrip1 = "Planta eléctrica diésel trifásica de 60 kVA con cabina";
    add(std::move(dear));
    sold({{"P1", 3}, {"7591001000017", 2, "10%"}, {"K", 2}, {"TEL", 3}}, 0, "5%");
    play(ofInvoices, [&](User& u) {
        u.type("999\n");
        told(u, "No existe un documento con el número 999.");
        EXPECT_EQ(u.value("Factura:"), "999");
        u.press(key::F2);
        u.press(key::Enter);
        // The type of return is skipped, and the complaint about it comes last: the quantities are
        // checked first.
        u.type("\t\t");
        u.press(key::Esc);
        told(u, "No ha indicado ninguna cantidad a devolver.");
        u.type("-1\n");
        told(u, "no puede ser negativa");
        u.type("4\n");
        told(u, "solo se puede devolver hasta 3.");
        u.press(key::Down);
        u.type("1\n");
        u.type("1\n");
        for (const auto& [width, height] : {std::pair(1024, 768), std::pair(1366, 768)}) {
            u.screen(width, height);
            u.shot("return-" + std::to_string(width) + ".png");
        }
        // The refused 4 was left standing while other lines were filled in. Esc must not carry it
        // to the totals, and leads back to that line instead.
        u.press(key::Esc);
        told(u, "solo se puede devolver hasta 3.");
        EXPECT_TRUE(has(u.row(), "\t4"));
        u.type("3\n");
        u.press(key::Esc);
        told(u, "No ha indicado el tipo de devolución.");
        EXPECT_EQ(u.focus(), "Motivo:");
        u.type("MD\n");
        // Lines are counted, not pieces: 3, 1 and 1 were typed in three lines.
        EXPECT_EQ(u.value("Total items:"), "3");
        u.press(key::Alt + 'S');
        told(u, "¿Desea salir sin guardar", "Sí");
    });
    EXPECT_TRUE(documents(docKind::invoiceReturn).empty());
}

/** Nobody looks where the highlight is after a refusal: what he types next is the quantity of the same product. */
TEST_P(ReturnWindows, ARefusedQuantityIsTypedAgainInItsRowHoweverItWasLeft) {
    for (const char* code : {"101", "102"}) add(product(code, 10, 500));
    // One piece of the first product was sold, so 10 is refused there, while the second line has
    // room. If the 1 typed afterwards slipped into the second line, the result would be 10.00
    // 1.00.
    sold({{"101", 1}, {"102", 5}}, 0);
    const struct {
        const char* way;
        std::function<void(User&)> leave;
        const char* returned;  // of both products, when 1 is typed afterwards
    } cases[] = {
        {"Enter", [](User& u) { u.press(key::Enter); }, "1.00 0.00"},
        {"Tab", [](User& u) { u.press(key::Tab); }, "1.00 0.00"},
        {"Down", [](User& u) { u.press(key::Down); }, "1.00 0.00"},
        {"a letter with Alt", [](User& u) { u.press(key::Alt + 'T'); }, "1.00 0.00"},
        {"a command", [](User& u) { u.click("Devolver todo"); }, "1.00 0.00"},
        {"a heading", [](User& u) { u.heading("Código"); }, "1.00 0.00"},
        {"a product that is read", [](User& u) { u.burst("102\n", 2); }, "1.00 0.00"},
        {"two products", [](User& u) { u.burst("102\n102\n", 2); }, "1.00 0.00"},
        {"Enter, and a product before the message", [](User& u) { u.type("\n"), u.burst("102\n", 2); }, "1.00 0.00"},
        {"a click on another row", [](User& u) { u.row("102"); }, "10.00 1.00"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.way);
        play(ofInvoices, [&](User& u) {
            open(u, "100");
            // No Enter follows: each case supplies its own way of leaving the cell. All but the
            // last must bring the highlight back to the refused row; a click on another row is a
            // deliberate choice and is respected.
            u.type("10");
            c.leave(u);
            told(u, "solo se puede devolver hasta 1.");
            while (!u.message().empty()) told(u, "Guarde primero esta cifra.|Después, lea otra vez el código «102».");
            EXPECT_TRUE(has(u.lines()[0], "\t10")) << "it stays in sight";
            u.type("1\n");
            const auto quantity = [&u](std::size_t line) {
                // Takes the last column but one: the text is cut at its last tab, and what follows
                // the tab before that is the quantity.
                const std::string cells = u.lines()[line];
                const std::string before = cells.substr(0, cells.rfind('\t'));
                return before.substr(before.rfind('\t') + 1);
            };
            EXPECT_EQ(quantity(0) + " " + quantity(1), c.returned);
            u.press(key::Alt + 'S');
            told(u, "¿Desea salir sin guardar", "Sí");
        });
    }
}

TEST_P(ReturnWindows, AScanLeadsToItsLineAndIsNoQuantity) {
    for (const char* code : {"101", "102"}) add(product(code, 10, 500));
    // With 200 pieces sold, 101 and 102 would both pass as quantities of the first line. A code
    // mistaken for a number would thus be accepted without a message and show up in the figures
    // below.
    sold({{"101", 200}, {"102", 3}}, 0);
    play(ofInvoices, [&](User& u) {
        u.press(key::F2);
        u.press(key::Enter);
        // The 2 is not followed by Enter; the next code that is read has to complete it before
        // moving on to its own line. The code 999 is on no line and must change nothing.
        u.burst("102\n", 2), u.type("2");
        u.burst("101\n", 2), u.type("1");
        u.burst("999\n", 2), u.type("\n");
        EXPECT_EQ(u.value("Total items:"), "2");
        EXPECT_TRUE(has(u.lines()[0], "\t1") && has(u.lines()[1], "\t2")) << u.lines()[0] << u.lines()[1];
        u.press(key::Alt + 'S');
        told(u, "¿Desea salir sin guardar", "Sí");
    });
}

TEST_P(ReturnWindows, ASharedNumberOpensThePickerAndNoReturnPrecedesItsInvoice) {
    sold({{"P1", 10}}, 0);
    CpdocuML later = sold({{"P2", 1}}, 0);
    // The second invoice gets the number of the first and a date one day after the selling day.
    // The number alone is no longer enough, and a return made today would precede this invoice.
    later.numref = "000100";
    later.fecemis = rules().date + 1;
    qv::update(later);
    play(ofInvoices, [&](User& u) {
        u.type("100\n");
        EXPECT_EQ(u.rows(), 2);
        u.row("11/03/2026");
        u.press(key::Enter);
        u.type("MD\n\n1\n");
        u.press(key::Esc);
        told(u, "no puede ser anterior a la del documento, 11/03/2026.");
        u.press(key::Alt + 'S');
        told(u, "¿Desea salir sin guardar", "Sí");
    });
    EXPECT_TRUE(documents(docKind::invoiceReturn).empty());
}

TEST_P(ReturnWindows, AWeightComesBackWholeWhenItIsTypedAsShown) {
    const CpdocuML invoice = sold({{"P1", qv::Number::of("0.335")}}, 0);
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        // The window shows 0.335 as 0.34, and the customer's whole weight is typed that way. It
        // counts as all of it, although it is above what was sold.
        u.type("0.34\n");
        u.press(key::Esc);
        u.press(key::Enter);
        u.press(key::Esc);
    });
    EXPECT_TRUE(headerOf(invoice.control).devuelta);
    // The stock gets back 0.335 and not 0.34, which would leave 500.005.
    EXPECT_EQ(stored("P1").existencia, 500);
}

TEST_P(ReturnWindows, WhoIsTiedToAWarehouseTakesTheGoodsThere) {
    sold({{"P1", 10}}, 0);
    // The window no longer stops at the warehouse, so one Enter fewer is typed than in open(), and
    // the piece lands in the stock of warehouse 02.
    dct->actdeposito = false, dct->valdeposito = "02";
    play(ofInvoices, [](User& u) {
        u.type("100\nMD\n1\n");  // the warehouse is passed over
        u.press(key::Esc);
        u.press(key::Enter);
        u.press(key::Esc);
    });
    EXPECT_EQ(stored("P1").existencia2, 1);
}

TEST_P(ReturnWindows, APaymentMeanwhileShowsTheSplitAgainAndAChequeCanPayOut) {
    CpdocuML invoice = sold({{"P1", 10}}, 0);
    Bancos bank;
    bank.codigo = "B1";
    add(std::move(bank));
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        u.type("5\n");
        u.press(key::Esc);
        EXPECT_EQ(split(u), "58.00 0.00");
        // Changes the stored balance behind the open window, as a payment of 108.00 at another
        // till would.
        invoice.montosal = 8;
        qv::update(invoice);
        u.press(key::Enter);
        // The first attempt saves nothing. Of the 58.00 returned, 8.00 now clears the balance and
        // 50.00 has to be refunded, and the user sees this before he confirms again.
        told(u, "El saldo de la factura 000100 cambió");
        EXPECT_EQ(u.value("Reembolso:") + " " + split(u), "50.00 8.00 0.00");
        u.press(key::Alt + 'F');
        // 20 in cash; the empty entry accepts the remaining 30.00 as a cheque, followed by its
        // number and bank.
        u.type("20\n\n4711\n\nB1\n");
        u.press(key::Alt + 'A');
        u.press(key::Enter);
        u.press(key::Esc);
    });
    EXPECT_EQ(lastReturn().montoche.text() + " " + lastReturn().numche.str(), "30.00 4711");
    EXPECT_EQ(inRegister(), "-50.00");
}

TEST_P(ReturnWindows, HowItIsPaidOutStaysOrIsAskedForAgain) {
    CpdocuML invoice = sold({{"P1", 10}}, 116);
    TiposTar card;
    card.codtar = "DE", card.nombre = "Débito", card.funcion = 3;
    add(std::move(card));
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        u.type("10\n");
        u.press(key::Esc);
        const auto byCard = [&u] {
            u.press(key::Alt + 'F');
            // Cash and cheque are set to 0, and the empty entry leaves the whole refund to the
            // card.
            u.type("0\n0\n\n4111\nDE\n");
            u.press(key::Alt + 'A');
        };
        byCard();
        // Opening the form again and accepting it unchanged must keep the card.
        u.press(key::Alt + 'F');
        u.press(key::Alt + 'A');
        EXPECT_TRUE(u.shows("en tarjeta"));
        u.click("Reembolso:");
        // The division was made for 116.00 and does not fit 100.00. It falls back to cash, and the
        // user is told so rather than finding out afterwards.
        u.type("100\n");
        told(u,
             "El reembolso ahora es de 100.00 (en efectivo).|Si se paga de otra forma, indíquela de nuevo en "
             "«Forma de pago».");
        byCard();
        // With 6.00 owed again, 110.00 of the 116.00 is refundable. The first attempt to save
        // reports the new balance, the second the return to cash, and the third saves.
        invoice.montosal = 6;
        qv::update(invoice);
        u.press(key::Enter);
        told(u, "El saldo de la factura 000100 cambió");
        u.press(key::Alt + 'G');
        told(u, "El reembolso ahora es de 110.00 (en efectivo)");
        u.press(key::Alt + 'G');
        u.press(key::Esc);
    });
    EXPECT_EQ(lastReturn().montoefe.text(), "110.00");
}

TEST_P(ReturnWindows, WhatTheCustomerOwesElsewhereIsToldBesideHisRefund) {
    soldWithBills();
    const struct {
        bool mayNotSee;
        const char* owed;
    } cases[] = {{false, ""}, {false, "58.00"}, {true, ""}};
    // The cases build on one another, since no return is saved. The debt of 58.00 from the second
    // case still exists in the third, so its absence there is due to facadd alone. The bills of
    // invoice 100 itself do not count as owed elsewhere.
    for (const auto& c : cases) {
        if (*c.owed) sold({{"P1", 5}}, 0);
        dct->facadd = c.mayNotSee;
        play(ofInvoices, [&](User& u) {
            open(u, "100");
            u.type("10\n");
            u.press(key::Esc);
            EXPECT_EQ(u.value("Reembolso:"), "56.00");
            EXPECT_EQ(u.shows("Debe en otros documentos:") ? u.value("Debe en otros documentos:") : "", c.owed);
            if (*c.owed) u.shot("return-owed.png");
            u.press(key::Esc);
            u.press(key::Alt + 'S');
            told(u, "¿Desea salir sin guardar", "Sí");
        });
    }
}

TEST_P(ReturnWindows, TheMenuOpensEachKindAndItsPapersFollow) {
    createTheOthers();
    VLMREPORTES_INIT();
    VLMVENTAS_INIT();
    // 6.00 of this sale is still owed. Typing 0 at the totals refunds nothing, so the 11.60 of the
    // returned piece has to go to the balance and an advance.
    sold({{"P1", 10}}, 110);
    sold({{"P1", 10}}, 0, "", SaleKind::deliveryNote);
    bought(docKind::invoice, 5);
    bought(docKind::deliveryNote, 0);
    glo->copias = 1;
    const struct {
        const char* procedure;
        std::uint8_t side, ofNote;
        const char *number, *atTotals;
        int papers;
    } cases[] = {{"DEVOLUCIONCOMPRAS_FORM", 1, 0, "100", "0\n", 3},
                 {"DEVOLUCIONCOMPRAVENTAS_FORM", 1, 1, "1", "\n", 1},
                 {"DEVOLUCIONCOMPRAS_FORM", 0, 0, "A-77", "\n", 2},
                 {"DEVOLUCIONCOMPRAS_FORM", 0, 1, "A-77", "\n", 1}};
    // The counter lives across all cases, so the pictures of the papers get consecutive names.
    for (int shots = 0; const auto& one : cases) {
        Context context;
        context.tipreg = one.side;
        context.compraventa = one.ofNote;
        play([&] { runAllowed(one.procedure, context); },
             [&](User& u) {
                 const std::string title = u.title();
                 open(u, one.number);
                 u.type("1\n");
                 u.press(key::Esc);
                 u.type(one.atTotals);
                 for (int paper = 0; paper < one.papers; ++paper) {
                     u.click("Aceptar");
                     EXPECT_TRUE(u.shows("PDF")) << title << ": " << u.message();
                     u.shot("return-paper-" + std::to_string(++shots) + ".png");
                     u.press(key::Esc);
                 }
                 // Once the papers are closed the same window must be in front again, ready for
                 // the next return.
                 EXPECT_EQ(u.title(), title);
                 u.press(key::Esc);
             });
    }
    glo->copias = 0;
    // The two sales took 20 pieces. Two customers' returns bring back 2, and the two returns to
    // suppliers take 2 away, which leaves 480.
    EXPECT_EQ(stored("P1").existencia, 480);
    VLMVENTAS_KILL();
    VLMREPORTES_KILL();
}

TEST_P(ReturnWindows, EachFaultOfThePrinterEndsInOneCreditNote) {
    sold({{"P1", 10}}, 116);
    glo->impfiscal = 1;
    int receipts = 0;
    play(ofInvoices, [&](User& u) {
        // Six faults return one piece each, so the ten pieces sold are enough.
        for (const char* name : {"apagada", "sin papel", "se detiene", "muda", "pierde respuesta", "disparates"}) {
            SCOPED_TRACE(name);
            fault(name);
            returnOne(u);
            told(u, "use el botón Imprimir");
            fault("");
            u.click("Imprimir");
            u.press(key::Enter);
            // The numbers run from 1 to 6 without a gap: a failed attempt neither loses a number
            // nor takes two.
            EXPECT_EQ(lastReturn().com_fiscal, ++receipts);
        }
        EXPECT_FALSE(u.shows("Por emitir:"));
        u.press(key::Esc);
    });
}

TEST_P(ReturnWindows, AnElectronicCreditNoteWaitsForItsInvoiceAndIsSentOnce) {
    const CpdocuML invoice = sold({{"P1", 10}}, 116);
    sold({{"P1", 1}}, 12);  // it never was electronic
    StandIn service;
    useNotes(service.url);
    // The invoice is marked as waiting, so its credit note has no electronic number to refer to
    // yet.
    pending::mark(invoice.control, 0);
    play(ofInvoices, [&](User& u) {
        returnOne(u, "101");
        // Both texts must be empty: no message was shown and the service was asked nothing. An
        // invoice that was not electronic needs no electronic credit note.
        EXPECT_EQ(u.message() + service.questions(), "");
        EXPECT_FALSE(u.shows("Por emitir:"));
        returnOne(u);
        told(u, "espera a que se envíe la factura 000100");
        u.click("Sincronizar");
        // Two documents are offered, the invoice before its note. The note sent last can therefore
        // name FE10, its identifier and its date.
        for (int document = 0; document < 2; ++document) {
            u.answer("Sí");
            told(u, "exitosamente");
        }
        told(u, "Todas las operaciones");
        const std::string sent = service.documents().back();
        EXPECT_EQ(elementOf(sent, "TipoFac") + " " + elementOf(sent, "NroFacturaDev") + " " +
                      elementOf(sent, "UUIDNroFacturaDev") + " " + elementOf(sent, "FechaFacturaDev") + " " +
                      elementOf(sent, "TipoDevol"),
                  "B FE10 id-FE10 2026-01-02 03:04:05 1");
        int notes = 1;
        for (const StandIn::Mood mood : {StandIn::refuses, StandIn::late, StandIn::hangsUp, StandIn::losesAnswer,
                                         StandIn::nonsense, StandIn::broken}) {
            SCOPED_TRACE(mood);
            service.mood = mood;
            fault("", mood == StandIn::late ? 1 : 30);
            returnOne(u);
            told(u, "La devolución está guardada.");
            service.mood = StandIn::fine;
            fault("");
            u.click("Imprimir");
            u.press(key::Enter);
            told(u, "¿Desea imprimir la última Devolución", "No");
            EXPECT_EQ(lastReturn().com_fiscal, ++notes);
            // The invoice is among the documents, hence one more than there are notes. A note
            // whose answer got lost must be recognised by the service and not sent anew.
            EXPECT_EQ(static_cast<int>(service.documents().size()), notes + 1);
        }
        u.press(key::Esc);
    });
}

TEST_P(ReturnWindows, AStoredReturnNeverSoundsLost) {
    sold({{"P1", 100}}, 0);
    play(ofInvoices, [&](User& u) {
        // Brings a return up to the totals without saving it. The helper combines this with the
        // click that saves and with the count of stored returns; 100 pieces leave enough for
        // repeated attempts.
        const auto write = [&] {
            open(u, "100");
            u.type("1\n");
            u.press(key::Esc);
        };
        const auto count = [] { return documents(docKind::invoiceReturn).size(); };
        tests::expectSavedOnce(u, write, [&] { u.click("Grabar"); }, count);
        u.press(key::Esc);
    });
}

TEST_P(ReturnWindows, TheOfficeAsksBeforeItCreditsAFiscalReceipt) {
    CpdocuML invoice = sold({{"P1", 10}}, 116);
    // The invoice has a fiscal receipt, but this station works without a fiscal printer and cannot
    // take it back.
    invoice.com_fiscal = 8, invoice.modeloimp = "255";
    qv::update(invoice);
    const char* const question =
        "La factura 000100 tiene recibo fiscal y esta estación no puede emitir su nota de crédito: devuélvala en una "
        "caja "
        "con impresora fiscal.|¿Desea guardarla de todas formas?";
    play(ofInvoices, [&](User& u) {
        open(u, "100");
        u.type("1\n");
        u.press(key::Esc);
        EXPECT_EQ(u.message(), question);
        u.press(key::Enter);
        EXPECT_EQ(u.value("Total items:"), "1") << "the usual answer keeps it on the screen";
        u.press(key::Esc);
        told(u, question, "Sí");
        // Agreeing to the question leads to the totals; the return is stored with this further
        // Enter.
        u.press(key::Enter);
        EXPECT_EQ(u.rows(), 0) << u.message();
        u.press(key::Esc);
    });
    EXPECT_EQ(documents(docKind::invoiceReturn).size(), 1u);
}

TEST_P(ReturnWindows, AStationThatSendsNothingLeavesAnElectronicCreditNoteToATill) {
    const CpdocuML invoice = sold({{"P1", 10}}, 116);
    StandIn service;
    useNotes(service.url);
    electronicRecord(invoice.control);
    setting("Activa", "0");
    // A fiscal printer at the station makes no difference: the invoice is electronic, so its
    // return belongs to the service and not on paper.
    for (const bool printer : {false, true}) {
        glo->impfiscal = printer;
        play(ofInvoices, [](User& u) {
            returnOne(u);
            told(u, "queda por enviar.|Pulse «Sincronizar» en una caja");
            u.press(key::Esc);
        });
    }
    EXPECT_EQ(paper(), "") << "an electronic invoice has no receipt to take back";
    // A mark would make this station wait for something it cannot send. A till finds the returns
    // without one, as the second half shows.
    EXPECT_TRUE(pending::marks().empty());
    glo->impfiscal = false;
    setting("Activa", "1");
    play(ofInvoices, [](User& u) {
        u.click("Sincronizar");
        // The invoice and the two returns made above. The last document names FE10, so the invoice
        // went out before its notes.
        for (int document = 0; document < 3; ++document) {
            u.answer("Sí");
            told(u, "exitosamente");
        }
        told(u, "Todas las operaciones");
        u.press(key::Esc);
    });
    ASSERT_EQ(service.documents().size(), 3u);
    EXPECT_EQ(elementOf(service.documents().back(), "NroFacturaDev"), "FE10");
}

TEST_P(ReturnWindows, ACreditNoteByTablesNamesKeyAndDateOfItsInvoice) {
    const CpdocuML invoice = sold({{"P1", 10}}, 116);
    setting("Activa", "1");
    dct->paislicencia = "502";
    handoverLink(invoice.control);
    // Gives the next credit note the number of the invoice, 000100, so that number alone cannot
    // tell the two apart.
    setCompany([](ParameML& par) { par.nro_nc_dev_ventas = 100; });
    play(ofInvoices, [&](User& u) {
        returnOne(u);
        told(u, "espera a que se envíe la factura 000100");
        u.press(key::Esc);
    });
    CpdocuML twin = lastReturn();  // even with the invoice's number and moment it gets a row of its own
    ASSERT_EQ(twin.numref, invoice.numref);
    twin.hora = invoice.hora;
    qv::update(twin);
    ASSERT_TRUE(handOver(invoice.control));
    ASSERT_TRUE(handOver(lastReturn().control));
    // Handing the same note over again succeeds but adds no row: two rows are expected after three
    // calls.
    ASSERT_TRUE(handOver(lastReturn().control));
    std::vector<EncabezadoCR> rows;
    EncabezadoCR enc;
    // The view fills the same enc at each step, so every row is copied before the next one is
    // read.
    for (qv::View all(enc); all.next();) rows.push_back(enc);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[1].ref_tipo_doc + rows[1].ref_clave.str() + rows[1].ref_fecha.str(),
              "NC" + rows[0].clave.str() + rows[0].fecha.str());
}

}  // namespace shop::sales::window
