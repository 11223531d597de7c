// The tax books on paper and as spreadsheets, from stored rows. tests/stories/ has a month that the real routines saved.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "data/company/station_file.h"
#include "data/menu/registry.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "reports/books/sales_book.h"
#include "reports/books/spreadsheets.h"
#include "reports/tests/stored.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"
#include "tests/support/spreadsheet.h"
#include "tests/system/system.h"

namespace shop::reports {

namespace {

using Fields = std::vector<std::pair<const char*, qv::Value>>;
using tests::filesIn;
using tests::ReadSheet;

// Both ends belong to the range: a note of june.to is in the book and an invoice of june.to + 1 is
// not.
const DateRange june{qv::Date(2024, 6, 1), qv::Date(2024, 6, 30)};
const VatRates rates{16, 8, 31};
// Product, name, quantity, price and rate. The general line is 2 x 50 = 100 plus 16 of tax, the
// reduced one 200 plus 16, the luxury one 300 plus 93. The foreign line has a rate of 12, which is
// none of the three above, so its 50 plus 6 finds no column in the sales book.
const stored::Line general{"007", "Cemento", 2, 50, 16}, reduced{"P2", "Arena", 1, 200, 8},
    luxury{"P3", "Reloj", 1, 300, 31}, exempt{"P4", "Semilla", 4, 10, 0}, foreign{"P5", "Tabaco", 1, 50, 12};

void store(const char* kind, const char* number, const std::vector<stored::Line>& lines, const Fields& fields = {}) {
    stored::document(kind, number, lines, [&](CpdocuML& cpd) {
        // Zeros fill the number up to 17 characters and the station follows as the last two. The
        // number must not be longer than 17, because the unsigned difference would wrap round. The
        // fields are written afterwards, so a test can still replace CONTROL or any other value
        // set here.
        cpd.control = cpd.control + std::string(17 - cpd.control.str().size(), '0') + "01";  // of station 01
        for (const auto& [name, value] : fields) cpd.field(name).write(value);
    });
}

/** Exempt, then base and tax of the rates A and B. */
std::string amounts(const VatAmounts& of) {
    return of.exempt.text() + " " + of.base[0].text() + " " + of.tax[0].text() + " " + of.base[1].text() + " " +
           of.tax[1].text();
}

void storeParty(int side, const char* code, const char* kind) {
    ProCliML pro;
    pro.prime();
    // Side 1 is a customer and side 0 a supplier, the same values that TIPREG has in the
    // documents. The kind of customer decides which group of columns in the sales book takes the
    // amounts.
    pro.tipreg = static_cast<std::uint8_t>(side);
    pro.codigo = pro.nombre = code;
    pro.tipocli = kind;
    pro.tipoproveedor = 1;
    qv::insert(pro);
}

void storeSale(const char* kind, const char* number, const char* customer, const std::vector<stored::Line>& lines,
               Fields fields = {}) {
    // Added last and therefore written last, so the customer given here wins over a CODIGO among
    // the fields.
    fields.emplace_back("CODIGO", customer);
    store(kind, number, lines, fields);
}

// clang-format off
void storeSales() {
    // A component repeats the general line but must not be counted. The invoice is 116 + 216 + 393
    // + 40 = 765; with the component it would be 881.
    stored::Line component = general;
    component.component = true;
    storeSale("FAC", "000001", "TAX", {general, component, reduced, luxury, exempt},
              {{"FECEMIS", june.from}, {"BASEIMPONIBLEL", 300}, {"PORIMPL", 31}, {"MONTOIMPL", 93}, {"MONTOTOT", 765}});
    // A long name and a large amount try the width of the columns: 3 x 141,152,263 = 423,456,789,
    // with 67,753,086.24 of tax. The CONTROL given here ends in 02, so this invoice belongs to
    // another till than the rest.
    storeSale("FAC", "000002", "END", {{"P9", "Excavadora", 3, 141'152'263, 16}},
              {{"COM_FISCAL", 77}, {"COM_FISCAL_Z", 12}, {"SERIALIMP", "Z1B8012345"}, {"MODELOIMP", "Simulada"},
               {"NOMBRE", "Asociación Cooperativa de Transportistas y Constructores del Istmo, R.L."},
               {"NROCONTROLCOMPRA", "00-000451"}, {"CONTROL", "R200010000000000002"}});
    // Split by the book: the general line has its column, while the 56.00 of the foreign line are
    // told as left out.
    storeSale("FAC", "000003", "TAX", {general, foreign}, {{"NROCONTROLCOMPRA", "00-000452"}});
    // Without product lines, so the amounts come from the document itself: 5 exempt + 25 + 2 of
    // tax = 32.
    storeSale("FAC", "9-B", "END", {}, {{"TIPODOC", 1}, {"TOTALEXENTAS", 5}, {"BASEIMPONIBLER", 25}, {"MONTOIMPR", 2},
                                        {"MONTOTOT", 32}});
    storeSale("DEVxFAC", "000004", "TAX", {reduced}, {{"NUMREFDEV", "000001"}, {"MONTORETIMP", 12}, {"NROCONTROLCOMPRA", "D"}});
    storeSale("N/D", "000005", "TAX", {}, {{"MONTOTOT", 58}, {"MONTOIMP", 8}, {"FECEMIS", june.to}});
    storeSale("N/CxFAC", "000001", "END", {}, {{"NUMDOC", "000006"}, {"MONTOTOT", 29}, {"MONTOIMP", 4}, {"FECEMIS", june.to}});
    // Carries no sale, just 150 of withheld tax, which with the -12 of the return above makes the
    // 138 in the totals.
    storeSale("N/CxRETIMP", "000001", "EXP", {}, {{"NUMDOC", "000007R"}, {"MONTORETIMP", 150}, {"FECEMIS", june.to}});
    // These belong in the book but have no column there.
    storeSale("FAC", "000008", "EXP", {general});
    // No customer GONE is stored, so nothing tells which group of columns this return belongs to.
    storeSale("DEVxFAC", "000009", "GONE", {general});
    storeSale("N/CxGIRO", "1/3", "TAX", {}, {{"NUMDOC", "000010"}, {"MONTOTOT", 9}, {"PORIMP", 0}});
    // These do not belong in it.
    storeSale("FAC", "000011", "TAX", {general}, {{"FECEMIS", june.to + 1}});
    // Each of the documents in this group fails for one reason: the one before by its date, this
    // one by AFECTALIBRO, the next by TIPODOC 3, and the last two by their kind.
    storeSale("FAC", "000012", "TAX", {general}, {{"AFECTALIBRO", 1}});
    storeSale("N/CxFAC", "000013", "TAX", {}, {{"TIPODOC", 3}, {"MONTOTOT", 29}, {"MONTOIMP", 4}});
    storeSale("N/CxRET", "000014", "TAX", {}, {{"MONTORETIMP", 3}});
    storeSale("PRE", "000015", "TAX", {general});
}

void storePurchases() {
    const auto purchase = [](const char* kind, const char* number, const std::vector<stored::Line>& lines, Fields fields) {
        // The supplier's fields go behind those of the caller, so they hold for each purchase
        // here.
        fields.insert(fields.end(), {{"TIPREG", 0}, {"CODIGO", "SUP"}, {"NOMBRE", "Cementos del Istmo, S.A."}, {"RIF", "J-30"}});
        store(kind, number, lines, fields);
    };
    purchase("FAC", "A-1", {general, reduced, exempt}, {{"NROCONTROLCOMPRA", "00-17"}, {"MONTORETIMP", 24}, {"NROCOMRET", "0042"}});
    purchase("DEVxFAC", "000002", {reduced}, {{"NUMREFDEV", "A-1"}});
    // On the side of purchases this note lowers what was bought. The list shows it as -1120, which
    // is the 1000 of the document plus the 120 withheld.
    purchase("N/DxFAC", "A-1", {}, {{"NUMDOC", "D-3"}, {"TIPODOC", 1}, {"MONTOTOT", 1000}, {"MONTORETIMP", 120}});
    // For a purchase of TIPODOC 1, AFECTALIBRO 1 puts it into the book; M-5 below lacks it and
    // stays out. The rate of 12 is none of the shop's three and is still accepted here: 12% of
    // 250,000,000 is 30,000,000.
    purchase("FAC", "M-4", {}, {{"TIPODOC", 1}, {"AFECTALIBRO", 1}, {"BASEIMPONIBLEIVA", 250'000'000}, {"PORIMP", 12},
                                {"MONTOIMP", 30'000'000}, {"MONTOTOT", 280'000'000}});
    purchase("FAC", "M-5", {general}, {{"TIPODOC", 1}});
    purchase("N/DxGIRO", "G-6", {}, {{"NUMDOC", "D-6"}, {"MONTOTOT", 7}});
}
// clang-format on

class Books : public tests::OnBoth {
  protected:
    Books() {
        stored::shop(*connection);
        // The windows propose these two dates, so a script can accept them without typing.
        glo->fecprodes = june.from;
        glo->fecprohas = june.to;
        glo->idimpuesto = "IVA";
        setRateC("31");
        // One customer for each way the sales book can go: taxpayer, final consumer and export.
        // The supplier has no such kind.
        storeParty(1, "TAX", "Contribuyente");
        storeParty(1, "END", "Consumidor Final");
        storeParty(1, "EXP", "Exportacion");
        storeParty(0, "SUP", "");
    }

    static void setRateC(const char* rate) {
        // The three rates are written together, so the file is complete whatever it held before.
        // An empty rate C takes its two columns out of the spreadsheet.
        host::Ini station = stationFile();
        station.set("Sistemas", "IVAA", "16");
        station.set("Sistemas", "IVAB", "8");
        station.set("Sistemas", "IVAC", rate);
        EXPECT_TRUE(station.save());
    }

    /** Accepts the dates that are proposed, and the message about what is left out. */
    static std::shared_ptr<Caught> print(PrintRequest request, std::string* told = nullptr) {
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        ui::play([&] { EXPECT_NO_THROW(runReport({}, request)) << request.file; },
                 [&](ui::User& u) {
                     u.press(ui::key::Alt + 'A');
                     // Without told no message is awaited, so such a call is for reports that
                     // leave nothing out. With it, the message has to appear and is answered.
                     if (!told) return;
                     *told = u.message();
                     u.shot("book-left-out.png");
                     u.answer("Aceptar");
                 });
        return caught;
    }
    static PrintRequest shipped(const char* format) {
        PrintRequest request;
        request.file = formatFile({}, format);
        return request;
    }
    static PrintRequest rowsOf(const std::string& head, const std::string& text) {
        PrintRequest request;
        // The format has a single detail band, so the caught text has one line for each row of the
        // work table. The head names the start routine that fills the table.
        request.format = std::make_shared<print::Format>(print::Format::read(
            "report 1\ntype Libros_Ventas\n" + head + "\nband detail 5\ntext 0 0 180 5 \"" + text + "\""));
        return request;
    }

    /** QUORVIS_PAGES=folder keeps the spreadsheets there. */
    ReadSheet sheet(Spreadsheet book, DateRange days = june) const {
        const char* const kept = std::getenv("QUORVIS_PAGES");
        // value() throws when no file was written, so a failed sheet ends the test here and not at
        // a missing cell.
        return ReadSheet(writeSpreadsheet(book, days, kept ? kept : folder.path).value().file);
    }

    const tests::Folder folder;
};
ON_BOTH_DATABASES(Books);

TEST_P(Books, EachFormatPrintsItsPagesAndSaysWhatItLeavesOut) {
    storeSales();
    storePurchases();
    for (const char* format : {"LibroVentas", "LibroVentasFiscal", "LibroVentasResumen", "LibroVentasResumenFiscal"}) {
        std::string told;
        print(shipped(format), &told)->compareWithStored(format);
        // The reasons in figures: a return of 116 without a customer, an export invoice that bears
        // tax, the line at 12% with 50 + 6, and a note of 9 on a GIRO. Returns and credit notes
        // count as negative.
        for (const char* reason : {"1 documento por -116.00 (000009)", "1 documento por 116.00 (000008)",
                                   "1 documento por 56.00 (000003)", "1 documento por -9.00 (000010)"})
            EXPECT_NE(told.find(reason), told.npos) << told;
    }
    // No message is expected here, although one purchase has a rate that the shop does not use.
    print(shipped("LibroCompras"))->compareWithStored("LibroCompras");
}

TEST_P(Books, TheWorkTableHoldsWhatItsWindowAskedFor) {
    // The brackets make an empty field visible in the expected text.
    const std::string text =
        "{MaquinaFiscal} {MesProceso} {AnioProceso} {LIBV:TIPODOC} {LIBV:COM_FISCAL_Z|} "
        "[{LIBV:NROCAJA}] [{LIBV:NRODOC_HASTA}] [{LIBV:NROCONTROLCOMPRA}]";
    // Before the first sale this start still makes one row, so that the summary can be printed,
    // while Opciones2 below gives no pages at all.
    EXPECT_EQ(print(rowsOf("start Opciones3()", text))->text(), "0 Junio 2024 0 0 [] [] []");
    EXPECT_FALSE(print(rowsOf("start Opciones2()", text))->pages);
    EXPECT_NE(print(shipped("LibroVentasResumenFiscal"))->text().find("Sin operaciones"), std::string::npos);
    // The higher number is stored first. As text "9" would come after "10", but filled with zeros
    // 0000000010 is the last one, so the summary must take its fiscal number 5 and its control
    // number.
    storeSale("FAC", "10", "TAX", {general}, {{"COM_FISCAL_Z", 5}, {"NROCONTROLCOMPRA", "last"}});
    storeSale("FAC", "9", "TAX", {general}, {{"COM_FISCAL_Z", 4}, {"NROCONTROLCOMPRA", "first"}});
    storeSale("DEVxFAC", "1", "TAX", {general}, {{"NROCONTROLCOMPRA", "next"}});
    EXPECT_EQ(print(rowsOf("start Opciones5()", text))->text(),
              "1 Junio 2024 1 5 [01] [0000000010] [last]\n1 Junio 2024 2 0 [01] [0000000001] [next]");
    // The same three documents, without their fiscal numbers from Opciones2 and with them from
    // Opciones4.
    EXPECT_EQ(print(rowsOf("start Opciones2()", "{LIBV:COM_FISCAL_Z|}"))->text(), "0\n0\n0");
    EXPECT_EQ(print(rowsOf("start Opciones4()", "{LIBV:COM_FISCAL_Z|}"))->text(), "5\n4\n0");
    EXPECT_FALSE(print(rowsOf("start SFec()", text))->pages) << "no run sees the rows of another";

    storeSale("N/CxRETIMP", "11", "END", {}, {{"MONTORETIMP", 150}, {"MONTOTOT", 150}});
    const std::string withheld = "{LIBV:CONIVA_A|} {LIBV:CONBASEIVA_A|} {LIBV:MONTORETENCION|}";
    // The second amount includes the tax: two invoices of 116 make 232, with 32 of tax. The
    // withheld 150 joins the row of returns and notes and leaves its -116 alone, although the note
    // has a MONTOTOT of its own.
    EXPECT_EQ(print(rowsOf("start Opciones3()", withheld))->text(), "32 232 0\n-16 -116 150");

    // The row is copied, because the book it comes from is gone at the end of the statement. Rates
    // two and three are both 16 here, and the 100 must stand under the second one without being
    // counted again.
    const SalesBookRow row = readSalesBook(june, {8, 16, 16})->rows.front();
    EXPECT_TRUE(row.taxpayers.base[1] == 100 && !row.taxpayers.base[2]) << "of two equal rates the earlier one";
}

TEST_P(Books, TheSalesBookAsASpreadsheet) {
    storeSales();
    ReadSheet book = sheet(Spreadsheet::salesBook);
    const std::string name = "|Constructora Los Almendros, S.A.|155-718-9021 DV 40|";
    EXPECT_EQ(book.row(3), "RIF 155-602-4418");
    EXPECT_EQ(book.row(5), "Periodo: Junio-2024");
    EXPECT_EQ(book.row(7),
              "Fecha|Comp. fiscal|Caja|Modelo|Serial|Comp. Z|Razón social/Nombre apellido|RIF/C.I.|Exentas|BI 16%|"
              "Alicuota 16%|BI 8%|Alicuota 8%|BI 31%|Alicuota 31%|Base mas IVA|Total Ventas|IVA retenido");
    // A # marks a cell that holds a number, and day 45444 is 1 June 2024. The sums are 116 + 216 +
    // 393 = 725 with tax, and 765 with the 40 exempt.
    EXPECT_EQ(book.row(9), "#45444|#1|01|||" + name + "#40|#100|#16|#200|#16|#300|#93|#725|#765|#0");
    // A document without a fiscal number shows its own number in that column, here 4; the invoice
    // in row 16 shows its fiscal 77.
    EXPECT_EQ(book.row(11), "#45448|#4|01|||" + name + "#0|#0|#0|#-200|#-16|#0|#0|#-216|#-216|#-12");
    EXPECT_TRUE(book.row(16).starts_with("#45448|#77|02|Simulada|Z1B8012345||Asociación")) << book.row(16);
    // The general base is 423,456,789 from the large invoice, 100 from each of 000001 and 000003,
    // 50 from the debit note and -25 from the credit note. The reduced base is 200 - 200 + 25.
    EXPECT_EQ(book.row(18),
              "Totales:||||||||#45|#423457014|#67753122.24|#25|#2|#300|#93|#491210556.24|#491210601.24|#138");
    EXPECT_EQ(book.row(20), "CONCEPTO|BASE IMPONIBLE|ALICUOTA");
    EXPECT_EQ(book.row(23), "Ventas Internas Gravadas por Alicuota General 16|#423457014|#67753122.24");
    EXPECT_EQ(book.row(25), "Ventas Internas Gravadas por Alicuota 31|#300|#93");
    EXPECT_TRUE(book.merges("A7:A8") && book.merges("R7:R8") && book.merges("C20:C21"));

    // With no rate C the totals have eight amounts and not ten. The nine days before June have no
    // documents, so the totals move up to row 10, two rows below the heading.
    setRateC("");
    ReadSheet empty = sheet(Spreadsheet::salesBook, {june.from - 9, june.from - 1});
    EXPECT_EQ(empty.row(10), "Totales:||||||||#0|#0|#0|#0|#0|#0|#0|#0");
    EXPECT_EQ(empty.rows(), 16);
}

TEST_P(Books, TheListsOfDocumentsAndProductsAsSpreadsheets) {
    storeSales();
    storePurchases();
    const std::string supplier = "|#45448|J-30|Cementos del Istmo, S.A.|NR|";
    ReadSheet book = sheet(Spreadsheet::purchasesBook);
    EXPECT_EQ(book.row(8),
              "Oper. Nro.|Fecha de la Factura|RIF|Nombre o Razón Social|Tip.Pro.|Nro.Comp.|Nro.Fac.|Nro.ND|Nro.NC|Tipo|"
              "Afectada|Compras|Sin Derecho|Base|% IVA|IVA|Retenido");
    EXPECT_EQ(book.row(10), "#1" + supplier + "0042|A-1|||01||#372|#40|#300|#16|#32|#24");
    EXPECT_EQ(book.row(11), "#2" + supplier + "||000002||02|A-1|#-216|#0|#-200|#-8|#-16|#0");
    EXPECT_EQ(book.row(12), "#3" + supplier + "||D-3||02|A-1|#-1120|#0|#0|#-16|#0|#-120");
    // Rows 10 to 13 hold A-1, its return, D-3 and M-4. M-5 and the note on a GIRO are not in the
    // book.
    EXPECT_EQ(book.rows(), 13);
    const std::string paper = print(shipped("LibroCompras"))->text();
    for (const char* total : {"250,000,100.00", "30,000,016.00"}) EXPECT_NE(paper.find(total), paper.npos) << total;
    // Column 14 is the base: 300 - 200 + 0 + 250,000,000. It has to agree with the total on paper
    // just above.
    EXPECT_EQ(book.amount(10, 14) + book.amount(11, 14) + book.amount(12, 14) + book.amount(13, 14), 250'000'100);

    // The plain list takes the six purchases, M-5 and G-6 included, and so ends in row 15. With
    // the dates the wrong way round only the heading is left.
    EXPECT_EQ(sheet(Spreadsheet::purchases).rows(), 15);
    EXPECT_EQ(sheet(Spreadsheet::purchases, {june.to, june.from}).rows(), 8);

    const std::string customer = "|155-718-9021 DV 40|Constructora Los Almendros, S.A.|||";
    ReadSheet sales = sheet(Spreadsheet::sales);
    // Several rates are added up in one row: 100 + 200 + 300 = 600 of base and 16 + 16 + 93 = 125
    // of tax. The rate shown is that of the general line.
    EXPECT_EQ(sales.row(10), "#1|#45444" + customer + "000001|||01||#765|#40|#600|#16|#125|#0");
    EXPECT_EQ(sales.row(11), "#2|#45448" + customer + "0000000000||000004|02|000001|#-216|#0|#-200|#-8|#-16|#-12");
    EXPECT_EQ(sales.row(20), "#11|#45473" + customer + "0000000000|000005||02||#58|#0|#0|#16|#8|#0");
    EXPECT_EQ(sales.rows(), 20);

    InventML inv;
    inv.codpro = "007";
    ASSERT_TRUE(qv::get(inv));
    // Stock in two different places, which the list adds up to 6.5.
    inv.existencia = 1.5;
    inv.existencia5 = 5;
    qv::update(inv);
    ReadSheet products = sheet(Spreadsheet::products);
    EXPECT_EQ(products.row(10), "´007|´|Cemento|#0|#0|#50|#0|#0|#0|#51|#0|#6.5|#0|#16|No");
    // The last column follows from the rate: 0 makes the product exempt, while the 16 of the first
    // row gives No.
    EXPECT_TRUE(products.row(13).ends_with("|#0|Si"));
    EXPECT_TRUE(products.merges("O8:O9"));
}

TEST_P(Books, NotesTellAllTheirRatesAndTheFiscalNumberOfTheirInvoice) {
    // The later documents point to this one by its CONTROL. What they must show as affected is its
    // fiscal number 2, not the document number 000101 they also carry.
    storeSale("FAC", "000101", "TAX", {general, reduced}, {{"CONTROL", "SOLD"}, {"COM_FISCAL", 2}});
    storeSale("DEVxFAC", "000001", "TAX", {general}, {{"CONTROLDEV", "SOLD"}, {"NUMREFDEV", "000101"}});
    // Adds up from both sides: 180 + 9 withheld = 189, and 50 + 8 + 100 + 8 + 20 + 3 = 189. The
    // sales list shows 189 with a base of 150 and a tax of 16, the two rates taken together.
    const Fields note{{"CONTROLDOC", "SOLD"},   {"NUMDOC", "000030"}, {"MONTOTOT", 180},       {"MONTORETIMP", 9},
                      {"BASEIMPONIBLEIVA", 50}, {"MONTOIMP", 8},      {"BASEIMPONIBLER", 100}, {"MONTOIMPR", 8},
                      {"TOTALEXENTAS", 20},     {"MONTOIMP2", 3}};
    storeSale("N/CxFAC", "000101", "TAX", {}, note);
    // The whole total is withheld tax, so the base of 100 and the exempt 7 must not lower the
    // sales. Just the 40 are shown, and with a positive sign.
    storeSale("N/CxFAC", "000101", "TAX", {},
              {{"CONTROLDOC", "SOLD"},
               {"NUMDOC", "000031"},
               {"MONTOTOT", 40},
               {"MONTORETIMP", 40},
               {"COMORETIMP", 1},
               {"BASEIMPONIBLEIVA", 100},
               {"TOTALEXENTAS", 7},
               {"TIPODOC", 1}});
    storeSale("N/CxFAC", "000101", "TAX", {},
              {{"CONTROLDOC", "SOLD"}, {"NUMDOC", "000101 P/G"}, {"MONTOTOT", 60}, {"AFECTALIBRO", 1}});

    const SalesBook book = readSalesBook(june, rates).value();
    ASSERT_EQ(book.rows.size(), 4u);
    for (const SalesBookRow& row : book.rows)
        EXPECT_EQ(row.affected.str(), row.kind == "FAC" ? "" : "0000000002") << row.number.str();
    EXPECT_EQ(amounts(book.rows[1].taxpayers), "-20.00 -50.00 -8.00 -100.00 -8.00");
    std::string withheld;
    for (const SalesBookRow& row : book.rows) withheld += row.withheld.text() + " ";
    EXPECT_EQ(withheld, "0.00 -9.00 40.00 0.00 ");

    ReadSheet sales = sheet(Spreadsheet::sales);
    EXPECT_EQ(sales.rows(), 13) << "bills that take over a debt lower no sale";
    // Starts at the document type, which leaves the date and the customer out of the comparison.
    // In a row of another type nothing is found and substr throws, so a wrong order of rows cannot
    // pass unseen.
    const auto endOf = [&](int row) { return sales.row(row).substr(sales.row(row).find("|02|")); };
    EXPECT_EQ(endOf(10), "|02|0000000002|#-116|#0|#-100|#-16|#-16|#0");
    EXPECT_EQ(endOf(12), "|02|0000000002|#-189|#-20|#-150|#-16|#-16|#-9");
    EXPECT_EQ(endOf(13), "|02|0000000002|#0|#0|#0|#-16|#0|#40");
}

TEST_P(Books, WhatAReceiptTookOffIsADiscountAndNothingWithheld) {
    // Here too COMORETIMP is 1 and the total stands as withheld, but the note comes from CxC and
    // is a discount. The book divides the 116 at 16% into 100 and 16 and pays no heed to the base
    // of 500.
    const Fields older{{"NUMDOC", "000032"}, {"DESDEMODULO", "CxC"}, {"COMORETIMP", 1},
                       {"MONTOTOT", 116},    {"MONTORETIMP", 116},   {"BASEIMPONIBLEIVA", 500}};
    // The parts make the total: 100 + 16 + 6 + 50 + 4 + 80 + 6 = 262. The 6 of interest are no
    // sale, so the list shows 256, with a base of 150 and a tax of 20.
    const Fields newer{{"NUMDOC", "000033"},      {"DESDEMODULO", "CxC"}, {"COMORETIMP", 1},  {"MONTOTOT", 262},
                       {"BASEIMPONIBLEIVA", 100}, {"MONTOIMP", 16},       {"MONTOIMP2", 6},   {"BASEIMPONIBLER", 50},
                       {"MONTOIMPR", 4},          {"TOTALEXENTAS", 80},   {"MONTOINTERES", 6}};
    // The same note outside the book: the book has two rows for three notes, while the list still
    // shows this one with its full 262 and no base or tax.
    Fields outside = newer;
    outside.emplace_back("AFECTALIBRO", 1);
    for (const Fields& note : {older, newer, outside}) storeSale("N/CxFAC", "000101", "END", {}, note);

    const SalesBook book = readSalesBook(june, rates).value();
    ASSERT_EQ(book.rows.size(), 2u);
    EXPECT_EQ(amounts(book.rows[0].consumers), "0.00 -100.00 -16.00 0.00 0.00");
    EXPECT_EQ(amounts(book.rows[1].consumers), "-80.00 -100.00 -16.00 -50.00 -4.00");
    EXPECT_FALSE(book.rows[0].withheld || book.rows[1].withheld);
    ReadSheet sales = sheet(Spreadsheet::sales);
    const char* const shown[] = {"|#-116|#0|#-100|#-16|#-16|#0", "|#-256|#-80|#-150|#-16|#-20|#0",
                                 "|#-262|#0|#0|#0|#0|#0"};
    for (int row = 0; row < 3; ++row) EXPECT_TRUE(sales.row(10 + row).ends_with(shown[row])) << sales.row(10 + row);
}

TEST_P(Books, ADocumentWhoseProductsWereDeletedIsInTheBookAsItWasSold) {
    storeSale("FAC", "1", "TAX", {general, reduced, exempt});
    storeSale("DEVxFAC", "2", "TAX", {general, reduced, exempt});
    const auto ofBook = [] {
        std::string all;
        const SalesBook book = readSalesBook(june, rates).value();
        for (const SalesBookRow& row : book.rows) all += amounts(row.taxpayers) + "\n";
        return all;
    };
    const std::string sold = ofBook();
    EXPECT_EQ(sold, "40.00 100.00 16.00 200.00 16.00\n-40.00 -100.00 -16.00 -200.00 -16.00\n");
    // The lines go one product at a time, from the invoice and the return alike. The general one
    // is last, so both the partly emptied documents and those without a single line are compared
    // with the first result.
    for (const stored::Line& line : {reduced, exempt, general}) {
        connection->execute("DELETE FROM " + qv::sql::name(DetMovML::description()) + " WHERE CODPRO = '" +
                            line.product + "'");
        EXPECT_EQ(ofBook(), sold) << line.description;
    }
}

TEST_P(Books, ASaleSavedMeanwhileIsNotInTheBookAndDoesNotWait) {
    storeSale("FAC", "1", "TAX", {general});
    // A second connection to the same database plays the till that goes on selling.
    const auto till = database.open();
    const auto book = readSalesBook(june, rates, [&](qv::Date) {
        // The function is called while the book is being read. The till's connection takes the
        // place of the reader's for as long as the sale is stored, and must be put back before the
        // reading goes on.
        qv::Connection* const own = std::exchange(qv::stores().business, till.get());
        storeSale("FAC", "2", "TAX", {general});
        // Spoils the first invoice as well. The book still has to give its 116.00, so it must read
        // the state from before these changes, and the till must be able to write without waiting
        // for it.
        till->execute("DELETE FROM " + qv::sql::name(DetMovML::description()));
        till->execute("UPDATE " + qv::sql::name(CpdocuML::description()) + R"( SET "BASEIMPONIBLEIVA" = 0)");
        qv::stores().business = own;
        return true;
    });
    ASSERT_EQ(book->rows.size(), 1u);
    EXPECT_EQ(book->rows[0].taxpayers.total().text(), "116.00");
}

TEST_P(Books, TwoLongMonthsAtOnceDoNotMix) {
    qv::inTransaction([] {
        for (int i = 0; i < 1200; ++i)  // more than are read at a time
            storeSale("FAC", std::to_string(i).c_str(), "TAX", {general},
                      {{"FECEMIS", june.from + i % 32}, {"MONTOIMP", 0}});
    });
    const auto station = [&](qv::Session& session, DateRange days, int invoices) {
        // Makes the session current for the thread that runs this, which then opens a connection
        // of its own. Sharing one would mix the two readings.
        const qv::Session::Scope scope(session);
        session.stores.business = session.own(database.open());
        ReadSheet book(writeSpreadsheet(Spreadsheet::salesBook, days, folder.path).value().file);
        // The invoices begin in row 9 and a blank row follows them, so the totals stand in row
        // invoices + 10. Column 11 is the tax of the general rate.
        EXPECT_EQ(book.amount(invoices + 10, 11), invoices * 16);
    };
    // Declared before the thread and joined before the end, so both sessions outlive their use.
    qv::Session first(qv::Session::current()), second(qv::Session::current());
    std::thread other([&] { station(first, june, 1126); });
    station(second, {june.to + 1, june.to + 31}, 74);
    other.join();
}

TEST_P(Books, NeitherCancellingNorAFailureLeavesAFileOrPages) {
    storeSales();
    storePurchases();
    for (const Spreadsheet book : {Spreadsheet::salesBook, Spreadsheet::purchases, Spreadsheet::products})
        EXPECT_FALSE(writeSpreadsheet(book, june, folder.path, [](std::int64_t, std::int64_t) { return false; }));
    // Without this table reading fails part of the way. It stays dropped for the printed report
    // below, which has to pass the same error on.
    connection->execute("DROP TABLE " + qv::sql::name(DetMovML::description()));
    EXPECT_THROW((void)writeSpreadsheet(Spreadsheet::salesBook, june, folder.path), qv::DbError);
    EXPECT_EQ(filesIn(folder.path), "");

    PrintRequest request = shipped("LibroVentasResumen");
    const auto caught = std::make_shared<Caught>();
    request.output = caught;
    ui::play([&] { EXPECT_THROW(runReport({}, request), qv::DbError); }, [](ui::User& u) { u.click("Aceptar"); });
    EXPECT_FALSE(caught->pages);
}

/** For what does not depend on the kind of database. */
class BookWindows : public Books {
  protected:
    static void retype(ui::User& u, const char* field, const std::string& text) {
        u.click(field);
        u.press(ui::key::Ctrl + 'A');
        // Deleted separately, because an empty text types nothing and would leave the old value
        // selected but in place.
        u.press(ui::key::Delete);
        u.type(text);
    }
    static void refused(ui::User& u, const char* message, const char* focus) {
        u.press(ui::key::Alt + 'A');
        EXPECT_EQ(u.message(), message);
        u.answer("Aceptar");
        // The focus shows which field was refused. The scripts also depend on it, as they type the
        // next date without clicking first.
        EXPECT_EQ(u.focus(), focus);
    }
};
INSTANTIATE_TEST_SUITE_P(, BookWindows, testing::Values(qv::Dialect::sqlite), [](const auto&) { return "SQLite"; });

TEST_P(BookWindows, ThePrintedBookWantsBothDatesInOrder) {
    PrintRequest request = shipped("LibroVentas");
    request.output = std::make_shared<Caught>();
    ui::play([&] { EXPECT_EQ(runReport({}, request), print::Outcome::cancelled); },
             [](ui::User& u) {
                 u.shot("book-dates.png");
                 retype(u, "Fecha Desde :", "");
                 refused(u, "No ha indicado la fecha inicial del proceso.", "Fecha Desde :");
                 // One day after the proposed 30 June, so the dates are out of order by the least
                 // possible amount.
                 u.type("01/07/2024");
                 refused(u, "La fecha desde no puede ser mayor a la fecha hasta.", "Fecha Desde :");
                 u.press(ui::key::Esc);
             });
}

TEST_P(BookWindows, TheSpreadsheetWindowsKeepTheirDatesAndTellWhereTheFileIs) {
    tests::onlyOnLinux("the test takes the desktop's program away");
    // Kept as a copy, since the text that getenv points to may change when the variable is set.
    // The new PATH names a folder without programs, so nothing can be found to open the
    // spreadsheet.
    const std::string path = std::getenv("PATH");
    tests::setVariable("PATH", folder.path.string());
    registerSpreadsheets();
    std::filesystem::remove_all(spreadsheetFolder());
    // A file of that name keeps the folder from being made, which gives the first attempt its
    // error.
    std::ofstream(spreadsheetFolder()) << "a file where the folder should be";
    ui::play([] { EXPECT_TRUE(runAllowed("Excel_Libro_Ventas_Win")); },
             [](ui::User& u) {
                 EXPECT_EQ(u.value("Fecha Desde:"), "01/06/2024");
                 retype(u, "Fecha Hasta:", "");
                 refused(u, "No ha indicado la fecha final del proceso.", "Fecha Hasta:");
                 u.type("31/05/2024");
                 refused(u, "Las fechas indicadas son erróneas.", "Fecha Desde:");
                 retype(u, "Fecha Desde:", "01/05/2024");
                 u.press(ui::key::Alt + 'A');
                 EXPECT_TRUE(u.message().starts_with("No se puede escribir en la carpeta")) << u.message();
                 u.answer("Aceptar");
                 // Removed while the window is still open: after an error the user can try again
                 // with the same dates.
                 std::filesystem::remove(spreadsheetFolder());
                 u.press(ui::key::Alt + 'A');
                 EXPECT_TRUE(u.message().ends_with("está listo, pero ningún programa lo abre.")) << u.message();
                 u.answer("Aceptar");
             });
    // The name is made from the dates typed in the window, and the attempt that failed has left
    // nothing beside it.
    EXPECT_EQ(filesIn(spreadsheetFolder()), "Libro de ventas 2024-05-01 a 2024-05-31.xlsx;");
    ui::play([] { EXPECT_FALSE(runAllowed("Excel_Inventario_Win")); },
             [](ui::User& u) {
                 // Another spreadsheet's window proposes the date typed in the previous one, not
                 // the 30 June of the fixture. Leaving it with Esc makes runAllowed return false.
                 EXPECT_EQ(u.value("Fecha Hasta:"), "31/05/2024");
                 u.shot("spreadsheet-dates.png");
                 u.press(ui::key::Esc);
             });
    // The environment belongs to the whole process, so later tests need the old PATH back.
    tests::setVariable("PATH", path);
}

}  // namespace

}  // namespace shop::reports
