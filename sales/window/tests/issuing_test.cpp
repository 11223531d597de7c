#include "addons/tests/standin.h"
#include "data/menu/registry.h"
#include "data/notify/notify.h"
#include "data/tables/encabezadocr.h"
#include "data/tables/fecorrel.h"
#include "data/tables/secusudnotify.h"
#include "reports/library.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/pending.h"
#include "sales/fiscal/receipt.h"
#include "sales/selling/after_sale.h"
#include "sales/window/library.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::sales::window {

namespace {

/** A cashier with his own seller and warehouse, at a station that issues what he sells. */
class IssuingSales : public FiscalTill {
  protected:
    // Customer, product and a quantity of 2 at 11.60 each, so the sale comes to 23.20. Esc leaves
    // the lines, 300 goes into the first field that follows, and five Enters in all lead through
    // to saving and issuing. The caller then meets the issuing message, if there is one.
    static void cashSale(User& u) {
        u.type("C1\nP1\n2\n");
        u.press(key::Esc);
        u.type("300\n\n\n\n\n");
    }
    /** The box that is open holds these words, and is closed. */
    static void told(User& u, const std::string& words, const char* answer = "Aceptar") {
        // The words are compared before the answer, because answering closes the box and another
        // may open in its place. A part of the text is enough; answer is the caption of the
        // button.
        EXPECT_TRUE(has(u.message(), words));
        u.answer(answer);
    }
    static void leave(User& u) {
        u.click("Salir");
        u.answer("Sí");
    }
    static CpdocuML lastInvoice() { return headerOf(lastSaved(SaleKind::invoice)); }
    static int count(const std::string& text, const std::string& part) {
        int found = 0;
        // The search resumes one character after each hit, so overlapping hits count too: "aa" is
        // found twice in "aaa".
        for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++found;
        return found;
    }
};
ON_BOTH_DATABASES(IssuingSales);

/** Somebody pulls the plug at a certain moment: each question to the add-ons has one before it and one after it. */
class Doomed : public Caller {
  public:
    explicit Doomed(int moments) : left_(moments) {}
    void moment() {
        // The value is tested before it is lowered: with 0 the first moment kills, with 3 the
        // fourth. Once a run has more calls than the number allows, it has died; a number larger
        // than the count of moments lets the run survive.
        if (left_-- == 0) tests::killSelf();
    }

  private:
    std::string call(Function function, const std::string& request) override {
        moment();
        // Dying before this call means the add-on was never asked. Dying after it means the add-on
        // has acted but the till noted nothing of the answer, which is where a second receipt
        // could arise.
        const std::string answer = Caller::call(function, request);
        moment();
        return answer;
    }
    int left_;
};

/** A station whose own store is a file, so that the next program finds what the last one noted. */
class KilledTill : public IssuingSales {
  protected:
    KilledTill() {
        // The test's own stores and those of the session are pointed at the same file, so that the
        // window reads the notes the other process leaves. The tables are created here, before any
        // till opens the file for itself.
        stores.station = session.stores.station = notes.get();
        createTables(*notes, qv::Place::station);
        qv::createTable(*notes, PorEmitir::description());
    }

    /** Another process saves a sale and issues it. False: it was killed on the way. */
    bool sellsUntil(int moment) {
        tests::Child till([&] {
            // The selling process opens connections of its own to both stores instead of working
            // through those of the test. They are declared before the draft and therefore outlive
            // it.
            const std::unique_ptr<qv::Connection> shop = database.open(),
                                                  own = qv::openFile((folder.path / "station").string());
            stores.business = shop.get();
            stores.station = own.get();
            Draft draft(SaleKind::invoice, rules());
            AfterSale after(draft);
            welcome(draft);
            draft.put(typed(draft, "P1", 1));
            after.totalling();
            // One piece costs 11.60, so 20 covers it. From here on the sale is stored but not
            // issued, and the moment that follows directly is number 0: death there leaves a sale
            // with neither receipt nor invoice.
            const std::string control = payAndSave(draft, 20);
            Doomed caller(moment);
            caller.moment();
            // A false result is thrown, so that a till that failed to issue does not run on to the
            // last moment as if it had succeeded.
            if (!(glo->impfiscal ? issueReceipt(control, draft.rules, caller) : sendElectronic(control, caller)))
                throw std::runtime_error("not issued");
            caller.moment();
        });
        return till.finishes();
    }

    /** The cashier starts the program again and issues what it shows as waiting. */
    static void comesBack() {
        play(FacturacionconINFO_EIP, [](User& u) {
            // Depending on the moment of death, the sale may have been issued completely, and then
            // nothing waits and there is nothing to press. Without a fiscal printer, issuing is
            // followed by the offer to print the invoice, which has to be answered before the
            // window can be left.
            if (u.shows("Por emitir:")) {
                u.click("Imprimir");
                u.press(key::Enter);
                if (!glo->impfiscal) told(u, "¿Desea imprimir la última factura emitida?", "No");
            }
            EXPECT_FALSE(u.shows("Por emitir:"));
            leave(u);
        });
    }

    // The order of these two members matters: notes opens a file inside folder, and members are
    // initialised in the order of their declaration.
    const tests::Folder folder;
    const std::unique_ptr<qv::Connection> notes = qv::openFile((folder.path / "station").string());
};
ON_BOTH_DATABASES(KilledTill);

}  // namespace

TEST_P(IssuingSales, EachFaultOfThePrinterEndsInAMessageASavedSaleAndOneReceipt) {
    glo->impfiscal = 1;
    const std::pair<const char*, const char*> faults[] = {{"apagada", "Revise que esté encendida"},
                                                          {"sin papel", "no tiene papel"},
                                                          {"se detiene", "se detuvo"},
                                                          {"muda", "no contestó a tiempo"},
                                                          {"pierde respuesta", "no contestó a tiempo"},
                                                          {"disparates", "no se entiende"}};
    int receipts = 0;
    play(FacturacionconINFO_EIP, [&](User& u) {
        for (const auto& [name, words] : faults) {
            SCOPED_TRACE(name);
            fault(name);
            cashSale(u);
            EXPECT_TRUE(has(u.message(), "use el botón Imprimir"));
            told(u, words);
            EXPECT_EQ(u.value("Por emitir:"), "1 documento (botón Imprimir)");
            // While the receipt is missing the stored number stays 0, although the sale itself is
            // saved.
            EXPECT_EQ(lastInvoice().com_fiscal, 0);
            fault("");
            u.click("Imprimir");
            EXPECT_TRUE(has(u.row(), words));
            u.press(key::Enter);
            EXPECT_EQ(u.message(), "");
            // Number and paper have to agree for each fault. After "pierde respuesta" this matters
            // most: printing again blindly would put a second FACTURA on the paper, and the count
            // would run ahead of receipts.
            EXPECT_EQ(lastInvoice().com_fiscal, ++receipts);
            EXPECT_EQ(count(paper(), "\nFACTURA "), receipts);
            EXPECT_FALSE(u.shows("Por emitir:"));
            EXPECT_EQ(u.focus(), "Cliente:");
        }
        // A slow printer is no fault: the receipt comes out without a message. Six faulty sales
        // have used the numbers 1 to 6, so this one gets 7.
        fault("lenta");
        cashSale(u);
        EXPECT_EQ(u.value("Ult. Control Fiscal:"), "00000007");
        leave(u);
    });
}

TEST_P(IssuingSales, TheCashierTellsWhetherAPrinterHadPrintedBeforeItWasReplaced) {
    glo->impfiscal = 1;
    play(FacturacionconINFO_EIP, [&](User& u) {
        fault("pierde respuesta");
        cashSale(u);
        u.answer("Aceptar");
        // These streams are temporaries, closed at the end of each statement, so both files are
        // complete before the next sale. The printer that answers from now on has another serial
        // and has counted 500 receipts.
        std::ofstream(file("KelbAdds.ini")) << "Serie=SPARE\n";
        std::ofstream(file("ImpresoraSimulada.dat")) << "FACTURA=500\n";
        cashSale(u);
        EXPECT_TRUE(has(u.message(), "¿Salió de la anterior el recibo de la factura 000100, con el número 00000001?"));
        u.shot("issuing-replaced.png");
        u.answer("Todavía no se sabe");
        // An open question about the old receipt does not hold up the new sale, which takes 501
        // from the new printer. The first invoice goes on waiting.
        EXPECT_EQ(lastInvoice().com_fiscal, 501);
        EXPECT_EQ(u.value("Por emitir:"), "1 documento (botón Imprimir)");
        u.click("Imprimir");
        u.press(key::Enter);
        u.answer("Sí");
        EXPECT_FALSE(u.shows("Por emitir:"));
        leave(u);
    });
    // The answer "Sí" stores the number the old printer had announced, 1, instead of issuing the
    // invoice once more with 502.
    EXPECT_EQ(invoices().at(0).com_fiscal, 1);
}

TEST_P(IssuingSales, SellingGoesOnWithoutPrinterAndAllReceiptsFollowInTheirOrder) {
    glo->impfiscal = 1;
    const std::string died = sell();  // between saving and printing
    // sell() saves without issuing, and the mark makes the sale one that waits. It is the oldest
    // of the three documents and must get the first receipt.
    pending::mark(died, 0);
    fault("apagada");
    play(FacturacionconINFO_EIP, [&](User& u) {
        told(u, "Puede vender");
        for (int i = 0; i < 2; ++i) cashSale(u), u.answer("Aceptar");
        // This sale stays unfinished on purpose: its single line must still be there after the
        // waiting documents have been issued.
        u.type("C1\nP2\n1\n");
        u.press(key::Up);
        u.shot("issuing-sale.png");
        u.click("Imprimir");
        EXPECT_EQ(u.rows(), 3);
        u.screen(1024, 768), u.shot("issuing-pending-small.png"), u.screen(1366, 768);
        u.shot("issuing-pending.png");
        u.press(key::Enter);
        told(u, "El documento 000100 sigue pendiente.");
        EXPECT_EQ(u.message(), "") << "the others are not tried";
        fault("");
        // One Enter now issues all three. The oldest takes receipt 1 and the newest 3, which shows
        // that the order of the sales was kept.
        u.press(key::Enter);
        EXPECT_EQ(u.rows(), 1) << "the document on the screen stays";
        EXPECT_EQ(headerOf(died).com_fiscal, 1);
        EXPECT_EQ(lastInvoice().com_fiscal, 3);

        u.click("Imprimir");
        told(u, "¿Desea imprimir la última factura emitida?", "Sí");
        // The copy reads "Factura: 00000003", while a fiscal receipt begins with "FACTURA " in
        // capitals. The count below is case-sensitive and so stays at 3 after the reprint.
        EXPECT_TRUE(has(paper(), "Factura: 00000003\nProducto P1"));
        EXPECT_EQ(count(paper(), "\nFACTURA "), 3);
        leave(u);
    });
}

TEST_P(IssuingSales, ASpoolFolderThatIsGoneIsNamedAndGetsTheReceiptLater) {
    glo->impfiscal = 1;
    business->execute("UPDATE " + qv::sql::name(ConfigFiscal::description()) + " SET MODELOIMPFISCAL=40");
    const std::filesystem::path spool = file("cola");
    std::ofstream(file("KelbAdds.ini")) << "Carpeta=" << host::fromPath(spool) << '\n';
    // The folder is there when the window opens and disappears just before the sale, so the fault
    // strikes while issuing and not at the start.
    std::filesystem::create_directory(spool);
    play(FacturacionconINFO_EIP, [&](User& u) {
        std::filesystem::remove_all(spool);
        cashSale(u);
        told(u, host::fromPath(spool));
        std::filesystem::create_directory(spool);
        u.click("Imprimir");
        u.press(key::Enter);
        leave(u);
    });
    // The failed attempt used up no number: the receipt that is written later is still the first.
    EXPECT_EQ(lastInvoice().com_fiscal, 1);
    EXPECT_EQ(std::filesystem::remove_all(spool), 4u) << "the folder, one receipt, the count of all tills and its lock";
}

TEST_P(IssuingSales, EachFaultOfTheServiceEndsInAMessageASavedSaleAndOneInvoice) {
    StandIn service;
    useService(service.url);
    const std::pair<StandIn::Mood, const char*> faults[] = {
        {StandIn::refuses, "114 · Falta el <NIT>"}, {StandIn::late, "Error invocando servicio !"},
        {StandIn::hangsUp, "Revise la conexión"},   {StandIn::losesAnswer, "Revise la conexión"},
        {StandIn::nonsense, "Revise la conexión"},  {StandIn::broken, "Revise la conexión"},
        {StandIn::fine, "dirección del servicio"}};
    std::size_t invoices = 0;
    play(FacturacionconINFO_EIP, [&](User& u) {
        for (const auto& [mood, words] : faults) {
            SCOPED_TRACE(mood);
            service.mood = mood;
            fault("", mood == StandIn::late ? 1 : 30);
            // The last case leaves the service in order and breaks the address instead, so the
            // sale fails without the service hearing of it.
            if (mood == StandIn::fine) setting("Url", "http://127.0.0.1:1/");
            cashSale(u);
            EXPECT_TRUE(has(u.message(), "La factura está guardada."));
            EXPECT_FALSE(has(u.message(), "secreta"));
            if (mood == StandIn::refuses) u.shot("issuing-refused.png");
            told(u, words);
            EXPECT_EQ(lastInvoice().com_fiscal, 0);
            service.mood = StandIn::fine;
            fault("");
            // Mood, limits and address are all put back before the second attempt, since each case
            // spoils a different one of them.
            setting("Url", service.url);
            u.click("Imprimir");
            u.press(key::Enter);
            told(u, "¿Desea imprimir la última factura emitida?", "No");
            // One document more per case, even where the service had kept the invoice and lost its
            // answer: the second attempt has to recognise it. Numbers begin at 10, so the seven
            // cases take 10 to 16 and the sale after the loop gets 17.
            EXPECT_EQ(service.documents().size(), ++invoices);
            EXPECT_EQ(lastInvoice().com_fiscal, 9 + int(invoices));
            EXPECT_EQ(u.focus(), "Cliente:");
        }
        cashSale(u);
        told(u, "Ha sido facturado exitosamente.");
        EXPECT_EQ(u.value("Ult. Control Elect.:"), "17");
        leave(u);
    });
}

TEST_P(IssuingSales, SynchronisingOffersWhatHasNotArrivedAndCounts) {
    StandIn service;
    useService(service.url);
    setting("UltCorrelativo", "11");
    setting("Hasta", "40");
    // The service already holds FE11 to FE25 while the setting still says 11. On opening, the
    // window has to catch up and show 25.
    for (int number = 11; number <= 25; ++number) service.know("FE" + std::to_string(number));
    const std::string first = sell(), second = sell();
    pending::mark(first, 0), pending::mark(second, 0);
    play(FacturacionconINFO_EIP, [&](User& u) {
        EXPECT_EQ(u.value("Ult. Control Elect.:"), "25");
        u.screen(1024, 768), u.shot("issuing-electronic-small.png"), u.screen(1366, 768);
        service.statusMood = StandIn::hangsUp;
        u.click("Sincronizar");
        told(u, "No se envió ningún documento.");
        service.statusMood = StandIn::fine;
        service.mood = StandIn::refuses;
        u.click("Sincronizar");
        u.shot("issuing-resend.png");
        told(u, "La factura o N/C " + first + " no se ha sincronizado", "Sí");
        // The mood changes while the error about the first invoice is still open. Closing that box
        // leads straight to the question about the second, which would otherwise be refused as
        // well.
        service.mood = StandIn::fine;
        told(u, "Ha ocurrido un problema.");
        told(u, "Número 000101, Ana Pérez, 52.92", "Sí");
        told(u, "Ha sido facturado exitosamente.");
        told(u, "Documentos sin enviar: 1");
        u.click("Sincronizar");
        u.answer("Sí"), u.answer("Aceptar");
        told(u, "Todas las operaciones se han verificado exitosamente.");
        EXPECT_FALSE(u.shows("Por emitir:"));
        leave(u);
    });
    EXPECT_EQ(service.documents().size(), 2u);

    // 41 lies beyond the limit of 40 set above, and the window says so as soon as it opens.
    setting("UltCorrelativo", "41");
    play(FacturacionconINFO_EIP, [&](User& u) { told(u, "no puede ser mayor al límite designado"); });
}

TEST_P(IssuingSales, ByTablesTheInvoiceIsHandedOverWhenTheyAreBack) {
    setting("Activa", "1");
    dct->paislicencia = "502";
    // Without this table the handover fails at its header. The sale must be saved all the same and
    // be offered again once the table is back.
    business->execute("DROP TABLE " + qv::sql::name(EncabezadoCR::description()));
    play(FacturacionconINFO_EIP, [&](User& u) {
        EXPECT_EQ(u.value("Ult. Control Elect.:"), "100");
        cashSale(u);
        told(u, "Error grabando encabezado de factura electrónica");
        qv::createTable(*business, EncabezadoCR::description());
        u.click("Sincronizar");
        u.answer("Sí");
        // This message does not stop the handover: the closing message follows, and the row is
        // there afterwards.
        told(u, "Error leyendo código de ubicación.");
        told(u, "Todas las operaciones se han verificado exitosamente.");
        leave(u);
    });
    EncabezadoCR enc;
    ASSERT_TRUE(qv::View(enc).next());
    // The number shown before the failed attempt is the one in the row, so the failure did not
    // consume it.
    EXPECT_EQ(enc.consecutivo_completo, "100");
}

TEST_P(IssuingSales, WithoutPrinterTheLastInvoiceIsPrintedAgainByItsFormat) {
    createTheOthers();
    VLMREPORTES_INIT();
    play(FacturacionconINFO_EIP, [&](User& u) {
        cashSale(u);
        u.type("C1\nP2\n1\n");
        u.press(key::Up);
        u.click("Imprimir");
        told(u, "¿Desea imprimir la última factura emitida?", "Sí");
        u.click("Aceptar");
        EXPECT_TRUE(u.shows("PDF")) << u.title() << u.message();
        u.press(key::Esc);
        EXPECT_EQ(u.rows(), 1) << "the document on the screen stays";
        leave(u);
    });
    VLMREPORTES_KILL();
}

TEST_P(IssuingSales, AQuoteIsNeverIssuedAndOneThatIsGoneIsNotPrinted) {
    StandIn service;
    // The service is set up and reachable. That it is asked nothing, and that no row of FECorrel
    // appears, is therefore due to the kind of document.
    useService(service.url);
    setting("UltCorrelativo", "11");
    play([] { FacturacionconINFO_Form(2, 0); },
         [&](User& u) {
             EXPECT_FALSE(u.shows("Sincronizar"));
             u.type("C1\nP1\n2\n");
             u.press(key::Esc);
             u.type("\n");
             u.click("Aceptar"), u.click("Aceptar");
             // The header vanishes between saving and printing, so the window has to look the
             // quote up again rather than trust what it remembers.
             business->execute("DELETE FROM " + qv::sql::name(CpdocuML::description()));
             u.click("Imprimir"), u.answer("Sí");
             told(u, "ya no existe: fue consumido o eliminado.");
             leave(u);
         });
    FECorrel fec;
    EXPECT_FALSE(qv::View(fec).next());
    EXPECT_EQ(service.questions(), "");
}

TEST_P(IssuingSales, TheMenusReportsArePrintedOrToldToHaveFailed) {
    VLMVENTAS_INIT();
    const char* const question = "El corte Z cierra el día de la impresora fiscal";
    // The X report asks nothing, so the first box belongs to the first Z. That one is declined by
    // Enter; the second is confirmed but meets a printer without paper. Hence the paper ends with
    // the X report alone.
    play([] { runAllowed("ReporteX"), runAllowed("ReporteZ"), fault("sin papel"), runAllowed("ReporteZ"); },
         [&](User& u) {
             EXPECT_TRUE(has(u.message(), question));
             u.press(key::Enter);  // the usual answer closes no day
             told(u, question, "Sí");
             told(u, "La impresora fiscal no tiene papel.");
         });
    EXPECT_EQ(paper(), "REPORTE X\n");
    business->execute("DELETE FROM " + qv::sql::name(ConfigFiscal::description()));
    play([] { runAllowed("ReporteZ"); },
         [&](User& u) {
             told(u, question, "Sí");
             told(u, "configuración fiscal para reporte Z");
         });
    VLMVENTAS_KILL();
}

TEST_P(IssuingSales, ASlowServiceAndALongSearchEndWithEscAndTheSaleWaits) {
    StandIn service;
    useService(service.url);
    setting("UltCorrelativo", "10");
    setting("Hasta", "300");
    for (int number = 10; number < 200; ++number) service.know("FE" + std::to_string(number));
    // The service's callback and the test both use these counters, hence the atomics. The question
    // numbered last is the one during which Esc is pressed.
    std::atomic<int> questions = 0, last = 0, wait = 0;
    service.whenAsked = [&] {
        if (++questions != last) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(wait));  // the cashier reads the notice
        pressMeanwhile(key::Esc);
        // The answer is held back a little longer, so that the key arrives while the question is
        // still open.
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
    };
    play(FacturacionconINFO_EIP, [&](User& u) {
        for (const auto& [question, milliseconds] : {std::pair(1, 3300), std::pair(12, 600)}) {
            questions = 0, last = question, wait = milliseconds;
            cashSale(u);
            told(u, "Cancelado por el usuario.|La factura está guardada.");
            // No question may follow the one that was cancelled. The first round stops at question
            // 1, the second at question 12, in the middle of the search for a free number.
            EXPECT_EQ(questions, question);
        }
        EXPECT_TRUE(service.documents().empty());
        // The counter goes on upwards from 12 and cannot meet 0, so this attempt runs undisturbed.
        last = 0;
        u.click("Imprimir");
        u.press(key::Enter);
        told(u, "¿Desea imprimir la última factura emitida?", "No");
        leave(u);
    });
    // FE10 to FE199 are taken; the two waiting sales therefore get 200 and 201.
    EXPECT_EQ(lastInvoice().com_fiscal, 201);
}

TEST_P(IssuingSales, WhoeverWatchesLargeSalesHearsOfThoseThatAreIssued) {
    create({"SECUSUNOTIFY", "SECUSUDNOTIFY"});
    SecUsuNotify secn;
    secn.coduser = "JEFE", secn.nroregistro = 9;
    qv::insert(secn);
    SecUsuDNotify secd;
    secd.coduser = "JEFE", secd.tipomodulo = "VENTAS", secd.nrosuscripcion = 60, secd.por_mas_menos = 1;
    secd.montoavalidar = qv::Number::of("11.60");
    qv::insert(secd);
    std::string heard;
    std::atomic<bool> arrived = false;
    {
        const tests::Service service([&](const std::string& request) {
            // The text is stored before the flag is raised, because the loop below stops waiting
            // as soon as it sees the flag. Other requests get the same answer but are not kept.
            if (request.find("sendNotifyToUser") != std::string::npos) heard += request, arrived = true;
            return tests::httpAnswer(R"({"status": 0, "token": "T"})");
        });
        ParameML par;
        par.activarveltovigral = dct->activarveltovigral = true;
        par.idveltovigral = 7, par.hostnotify = "http://127.0.0.1", par.puertonotify = service.port();
        openNotifications(par);
        play(FacturacionconINFO_EIP, [&](User& u) {
            // Of three sales one is reported. The first, 23.20, is not issued at all; the second,
            // 11.60, equals the maximum without exceeding it; the third, 23.20, is issued and
            // above it.
            cashSale(u);  // neither printer nor electronic invoice
            glo->impfiscal = 1;
            u.type("C1\nP1\n1\n");  // just the maximum
            u.press(key::Esc);
            u.type("\n\n\n\n\n");
            cashSale(u);
            leave(u);
        });
        // The notice may arrive after the window has closed, so up to 500 waits of 10 ms are
        // allowed. Notifications are closed while the service still exists.
        for (int tries = 0; !arrived && tries < 500; ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        closeNotifications();
    }
    EXPECT_EQ(count(heard, "Se procesó venta"), 1);
    EXPECT_TRUE(has(heard,
                    "Se procesó venta número 000102, cliente código C1 por un monto que supera lo permitido, monto de "
                    "la venta 23.2, monto máximo 11.6. Usuario: CAJA1"));
}

TEST_P(KilledTill, EverySaleEndsWithOneReceipt) {
    glo->impfiscal = 1;
    int sales = 0;
    for (bool survived = false; !survived;) {
        SCOPED_TRACE(sales);
        ASSERT_LT(sales, 10);
        // The old value is the moment of death and the raised one the number of sales so far.
        // Moment 0 thus belongs to sale 1, numbered 99 + 1 = 000100.
        survived = sellsUntil(sales++);
        comesBack();
        EXPECT_EQ(lastInvoice().numref.str(), "000" + std::to_string(99 + sales));
        EXPECT_EQ(lastInvoice().com_fiscal, sales);
        EXPECT_EQ(count(paper(), "\nFACTURA "), sales);
    }
    EXPECT_EQ(sales, 7) << "after saving, around the status and the receipt, at the end, and never";
}

TEST_P(KilledTill, EverySaleEndsWithOneElectronicInvoice) {
    StandIn service;
    useService(service.url);
    setting("Hasta", "40");
    int sales = 0;
    for (bool survived = false; !survived;) {
        SCOPED_TRACE(sales);
        ASSERT_LT(sales, 12);
        // Each question to the service adds two moments: one after saving, six around three calls
        // and one at the end make eight. Moments 0 to 7 kill, and the ninth sale, with moment 8,
        // survives.
        survived = sellsUntil(sales++);
        comesBack();
        EXPECT_EQ(lastInvoice().com_fiscal, 9 + sales);
        EXPECT_EQ(std::ssize(service.documents()), sales);
    }
    EXPECT_EQ(sales, 9) << "after saving, around two questions and the sending, at the end, and never";
}

}  // namespace shop::sales::window
