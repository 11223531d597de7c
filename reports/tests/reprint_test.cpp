/*
 * Plays a user in the windows that print stored documents again, and checks the totals they show,
 * the search by number, the marks and the papers that come out. A fixture builds the tables and
 * the company, and puts a Papers object in print::Output::usual, so that a print started by a
 * click ends as a line of text in papers->all. The tests store their documents before play opens
 * the window, and the script then works step by step on that stored state. Marks last from one
 * step to the next, so the order of clicks decides what a later print takes.
 */
#include "reports/reprint.h"

#include "data/company/session.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/vendedores.h"
#include "reports/reports.h"
#include "reports/tests/stored.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop::reports {

namespace {

/** Notes which papers would come out of the printer. */
struct Papers final : print::Output {
    // The text of page 0 tells which document it is. Its line, such as "Factura 000041 x1", is
    // made of the file name without extension, the number and the copies. Only the four numbers
    // listed here are looked for, so a test that uses another number has to add it.
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request& request) override {
        const std::string text = pages->lines(0);
        for (const std::string number : {"000041", "000042", "000043", "000044"})
            if (text.find(number) != std::string::npos) {
                // Thrown before the line is added, so a jammed document is missing from all, as
                // its paper would be. While jammed is empty no number equals it.
                if (number == jammed) throw print::Trouble("Sin papel.");
                all += host::toPath(request.file).stem().string() + " " + number + " x" +
                       std::to_string(request.copies) + "\n";
            }
    }
    std::string all, jammed;
};

class ReprintOn : public tests::OnBoth {
  protected:
    // papers is already made when this body runs, since member initialisers come first. The tables
    // must exist before stored::company() inserts into them.
    ReprintOn() {
        qv::Stores& stores = qv::Session::current().stores;
        stores.work = stores.station = connection.get();
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(*connection, *table);
        stored::company();
        glo->idimpuesto = "IVA", dct->nomregimen1 = "Simplificado", dct->maskcant = "n-12.2";
        dct->usane = 1, glo->copias = 2;
        print::Output::usual = papers;
    }
    // usual is shared by the whole program; left set, it would let a later test print into the
    // Papers of this one.
    ~ReprintOn() override { print::Output::usual = nullptr; }

    // Stores 40 x 9.85 and 60 x 6.40: 778.00 net, 124.48 of tax, 902.48 in total. The change runs
    // after those sums are made, so montosal becomes 752.48. The date counts back from today
    // because stored::document would otherwise use a fixed day in 2024.
    static std::string document(const char* kind, const char* number, int daysAgo = 0) {
        return stored::document(kind, number, {stored::goods()[0], stored::goods()[1]}, [&](CpdocuML& cpd) {
            cpd.fecemis = qv::Date::today() - daysAgo;
            cpd.montopagf = 100, cpd.montosal = cpd.montotot - 150;
        });
    }

    std::shared_ptr<Papers> papers = std::make_shared<Papers>();
};
ON_BOTH_DATABASES(ReprintOn);

}  // namespace

TEST_P(ReprintOn, MarkedDocumentsOfAllKindsGoOutInOrder) {
    // 000040 is two days old and outside the dates the window opens with, so the list of invoices
    // has two rows, not three.
    document("FAC", "000043"), document("FAC", "000041", 1), document("FAC", "000040", 2);
    document("FACxESP", "000042"), document("FACxRES", "000045"), document("DEVxFAC", "000044");
    play([] { ReimprimeFactura_Brw(); },
         [&](User& u) {
             EXPECT_EQ(u.rows(), 0) << "no kind is chosen yet";
             EXPECT_FALSE(u.enabled("Imprimir FAC"));
             u.click("Devoluciones");
             u.press(key::Space);
             u.click("Facturas");
             EXPECT_EQ(u.rows(), 2);
             // 902.48 in total, less the 752.48 still open and the 100.00 of montopagf, leaves
             // 50.00.
             EXPECT_EQ(u.value("Pago crédito:"), "50.00");
             EXPECT_EQ(u.rows(2), 2);
             u.press(key::Space);
             u.press(key::Space);
             u.press(key::Enter);
             u.doubleClick("000043");
             u.click("Facturas/Espera");
             EXPECT_EQ(u.rows(), 2) << "with and without reserve";
             u.row("000045"), u.row("000042"), u.row("000045");
             u.click("Facturas");
             u.shot("reprint/invoices.png");

             u.click("Imprimir FAC");
             // Answering No must print nothing and keep the marks: the same click is repeated
             // below without marking anything again.
             u.answer("No");
             EXPECT_EQ(papers->all, "");
             papers->jammed = "000043";
             u.click("Imprimir FAC");
             u.answer("Sí");
             EXPECT_NE(u.message().find("Sin papel."), std::string::npos) << u.message();
             u.answer("Aceptar");
             EXPECT_EQ(u.message(),
                       "El documento 000043 no se imprimió y sigue marcado.|¿Desea continuar con los demás?");
             u.answer("Sí");
             // The papers come out by kind, invoices first, although the return was marked before
             // the others. The jam of 000043 did not stop those after it.
             EXPECT_EQ(papers->all, "Factura 000041 x1\nFacturaEspera 000042 x1\nDevolucionFactura 000044 x1\n");

             // jammed is emptied so that 000043 can print now, and all so that the next check sees
             // this round only.
             papers->jammed.clear(), papers->all.clear();
             u.click("Imprimir NE");
             u.answer("Sí");
             EXPECT_EQ(papers->all, "NotaEntregaFactura 000043 x2\n") << "only the one that had not come out";
             EXPECT_FALSE(u.enabled("Imprimir NE"));
             u.click("Salir");
         });
    // The mark is a stored field and would outlive the window, so the documents are read from the
    // database once it is closed.
    CpdocuML cpd;
    for (bool more = qv::first(cpd, CpdocuML::keycpd01); more; more = qv::next(cpd, CpdocuML::keycpd01))
        EXPECT_FALSE(cpd.marcare) << "another station would print it";
}

/** The goods are taxed at 16 and at 8 %. */
TEST_P(ReprintOn, TheSummaryShowsTheVatOfAllRates) {
    const std::pair<const char*, const char*> invoices[] = {
        {"FAC", "Facturas"}, {"FACxESP", "Facturas/Espera"}, {"DEVxFAC", "Devoluciones"}};
    const std::pair<const char*, const char*> notes[] = {{"N/E", "Notas/Entrega"},
                                                         {"PRE", "Cotizaciones"},
                                                         {"PEDxCLI", "Pedidos/Pendientes"},
                                                         {"DEVxN/E", "Devolución NE"}};
    // Stores one document per kind, with 394.00 at 16 % and 112.00 at 8 %: 506.00 net and 63.04 +
    // 8.96 = 72.00 of tax. The second call with invoices stores the same three again under new
    // keys, which leaves the totals of the shown row as they were.
    const auto check = [](void (*window)(), std::span<const std::pair<const char*, const char*>> kinds) {
        for (const auto& [kind, choice] : kinds)
            stored::document(kind, "000041", {stored::goods()[0], stored::goods()[3]}, [](CpdocuML& cpd) {
                cpd.fecemis = qv::Date::today(), cpd.montogiros = 300;
                // montotot is 578.00 here, so montopagf becomes 542.00; less the 300.00 of
                // montogiros, that is the 242.00 expected as cash.
                cpd.montoretimp = 36, cpd.montopagf = cpd.montotot - cpd.montoretimp;
            });
        play(window, [&](User& u) {
            for (const auto& [kind, choice] : kinds) {
                u.click(choice);
                EXPECT_EQ(u.value("Total Neto:") + " + " + u.value("IVA:") + " = " + u.value("Total General:"),
                          "506.00 + 72.00 = 578.00")
                    << kind;
            }
            if (u.shows("Pago contado:")) {
                EXPECT_EQ(u.value("Pago contado:") + " " + u.value("Pago crédito:"), "242.00 300.00")
                    << "36.00 of tax were withheld, and 300.00 are owed by bills";
            }
            u.click("Salir");
        });
    };
    check(ReimprimeFactura_Brw, invoices);
    check(ReimprimeFactura_SER_Brw, invoices);
    check(ReimpresionNEPRE, notes);
}

TEST_P(ReprintOn, NumbersAreFoundOrItIsSaidWhyNot) {
    document("FAC", "000041"), document("FAC", "000042"), document("FAC", "000030", 9);
    play([] { ReimprimeFactura_Brw(); },
         [](User& u) {
             u.click("Facturas");
             // Ctrl+A selects the old number so that typing replaces it, and the tab leaves the
             // field, which sets off the search.
             const auto search = [&](const char* number) {
                 u.click("Buscar Número:");
                 u.press(key::Ctrl + 'A');
                 u.type(number + std::string("\t"));
             };
             search("000030");
             EXPECT_NE(u.message().find("fuera de las fechas"), std::string::npos);
             u.answer("Aceptar");
             search("000099");
             EXPECT_EQ(u.message(), "Número del documento no existe");
             u.answer("Aceptar");
             u.heading("Número"), u.heading("Número");
             u.click("Procesar");
             EXPECT_NE(u.row().find("000042"), std::string::npos) << "the newest first, as the user sorted them";
             // End moves from 000042 to the last row, so finding it again shows that the search
             // moved the selection. The number is typed without its leading zeros.
             u.press(key::End);
             search("42");
             EXPECT_NE(u.row().find("000042"), std::string::npos) << u.row();
             u.click("Salir");
         });
}

TEST_P(ReprintOn, NotesShowWhatIsOpenAndSerials) {
    DetMovML det;
    det.control = document("PEDxCLI", "000041");
    ASSERT_TRUE(qv::first(det, DetMovML::keydet01, 1));
    // 10 less 3 returned and 5 invoiced leaves the 2.00 looked for in the second list.
    det.cantidad = 10, det.cantidaddev = 3, det.cantidadfac = 5;
    qv::update(det);
    DetSeriales des;
    // The serial is tied to its line by control, codpro and fechora, so all three are copied from
    // the line just read.
    des.control = det.control, des.codpro = det.codpro, des.fechora = det.fechora, des.serial = "SN-7";
    qv::insert(des);
    play([] { ReimpresionNEPRE(); },
         [&](User& u) {
             u.click("Pedidos/Pendientes");
             EXPECT_NE(u.lines(2).front().find("\t2.00\t"), std::string::npos) << u.lines(2).front();
             EXPECT_EQ(u.lines(3).front(), "SN-7");
             u.press(key::Space);
             u.shot("reprint/notes.png");
             u.click("Imprimir");
             u.answer("Sí");
             EXPECT_EQ(papers->all, "Pedido 000041 x1\n");
             u.click("Cotizaciones");
             EXPECT_EQ(u.rows() + u.rows(2) + u.rows(3), 0) << "nothing is left of the order";
             u.click("Salir");
         });
}

TEST_P(ReprintOn, AClinicPrintsAnInvoiceInItsSellersFormatOrNotAtAll) {
    Vendedores ven;
    ven.codven = "DRA", ven.nombreformatofac = "FacturaClinica.rpt";
    qv::insert(ven);
    CpdocuML cpd;
    // The record is read by its control first, so that the update changes the seller and keeps the
    // rest.
    cpd.control = document("FAC", "000043");
    ASSERT_TRUE(qv::get(cpd));
    cpd.codven = "DRA";
    qv::update(cpd);
    // This invoice keeps the seller V1, who was stored without a format. It brings the message
    // below, and the second "Sí" goes on to 000043.
    document("FAC", "000041");
    play(ReimprimeFactura_SER_Brw, [](User& u) {
        u.click("Facturas"), u.press(key::Space), u.row("000043");
        EXPECT_FALSE(u.shows("Imprimir NE"));
        u.shot("reprint/ReimprimeFactura_SER_Brw.png");
        u.click("Imprimir FAC"), u.answer("Sí");
        EXPECT_TRUE(u.message().starts_with("El facturador no tiene formato de factura asignado.")) << u.message();
        u.answer("Aceptar"), u.answer("Sí");
        u.click("Salir");
    });
    EXPECT_EQ(papers->all, "FacturaClinica 000043 x1\n");
}

}  // namespace shop::reports
