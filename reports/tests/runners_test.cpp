// What the types of report work out for their formats, and where their pages go.
#include <algorithm>
#include <future>

#include "data/company/station.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/vehodch.h"
#include "reports/functions.h"
#include "reports/tests/stored.h"
#include "tests/support/empty_shop.h"

namespace shop::reports {

namespace {

struct Runners : tests::OnBoth {
    Runners() { stored::shop(*connection); }

    // The page is 2000 wide to give a long row of values room on one line, and Caught keeps the
    // pages instead of printing them. documents takes the control keys that stored::document
    // returns.
    static PrintRequest requestOf(const std::string& format, std::vector<std::string> documents) {
        PrintRequest request;
        request.format =
            std::make_shared<print::Format>(print::Format::read("report 1\npage size=2000x280\n" + format));
        request.documents = std::move(documents), request.output = std::make_shared<Caught>();
        return request;
    }
    /** What a text prints for each row. */
    static std::string rows(const char* type, const std::string& text, std::vector<std::string> documents) {
        const PrintRequest request = requestOf("band detail 5\ntext 0 0 1900 5 \"" + text + "\"", std::move(documents));
        runReport(type, request);
        // The cast holds because requestOf puts a Caught into each request.
        return static_cast<Caught&>(*request.output).text();
    }
    // Without lines the sums come to zero, so the total is set by the change, which runs after
    // them.
    static std::string amount(const char* kind, int total, int side = 1) {
        return stored::document(
            kind, "7", {}, [&](CpdocuML& cpd) { cpd.montotot = total, cpd.tipreg = static_cast<std::uint8_t>(side); });
    }
};
ON_BOTH_DATABASES(Runners);

TEST_P(Runners, StatementColumnsFollowSideAndKind) {
    const auto of = [](int side) {
        return rows("Formatos_Documentos", "[{TipoTran}] {Debitos} {Credito} {Saldo}",
                    {amount("FAC", 100, side), amount("PAGxFAC", 60, side), amount("N/CxP/A", 10, side)});
    };
    // Credito is printed negative, so Saldo is the one before plus both columns: 100, then 100 -
    // 60 = 40, then 40 - 10 = 30. On side 0 the amounts change columns and the balance has the
    // opposite sign.
    EXPECT_EQ(of(1), "[FAC] 100.00 0.00 100.00\n[  PAGxFAC] 0.00 -60.00 40.00\n[N/CxP/A] 0.00 -10.00 30.00");
    EXPECT_EQ(of(0), "[FAC] 0.00 -100.00 -100.00\n[  PAGxFAC] 60.00 0.00 -40.00\n[  N/CxP/A] 10.00 0.00 -30.00");
    // A return counts against the balance, and Saldo moves by the document's total on each of its
    // two lines: -100.00, then -200.00. The warehouse is that of codalent 01.
    const std::string back = stored::document("DEVxFAC", "8", {stored::goods()[3], stored::goods()[4]},
                                              [](CpdocuML& cpd) { cpd.montotot = 100; });
    EXPECT_EQ(rows("Formatos_Especiales", "{Saldo} {ALM:NOMBRE} [{TipoDocumento}]", {back}),
              "-100.00 Mostrador []\n-200.00 Mostrador []");
}

TEST_P(Runners, ACompanionThatIsMissingLeavesNothingOfTheRowBefore) {
    for (const char* number : {"S-1", ""}) {
        VehODCH claim;
        claim.field("CONTROL").write(std::string("K") + number), claim.nrosiniestro = number, claim.placa = "AB123";
        qv::insert(claim);
    }
    // Document 1 has the claim S-1 and the stored seller V1. Document 2 names V9, who is not
    // stored, so a plate or a name printed for it could only come from the wrong record.
    const std::vector<std::string> both{
        stored::document("FAC", "1", {}, [](CpdocuML& cpd) { cpd.nrosiniestro = "S-1"; }),
        stored::document("FAC", "2", {}, [](CpdocuML& cpd) { cpd.codven = "V9"; })};
    for (const char* type : {"Formatos_Factura", "Formatos_Especiales"})
        EXPECT_EQ(rows(type, "{CPT:NUMREF}:{VEHH:PLACA}:{VEN:NOMBRE}", both), "1:AB123:Carmen Ortega\n2::");
}

TEST_P(Runners, SerialsFillTheirTextsAndNoneIsLost) {
    const std::string control = stored::document("FAC", "1", {{"T1", "Descrito al vender", 30, 1, 0}});
    InventML inv;
    inv.codpro = "T1";
    // stored::document made this product, so it is read back before the change. With this
    // descrip1, which begins with a question mark, the format prints the description of the sale
    // line instead.
    qv::get(inv), inv.usaserial = 1, inv.descrip1 = "?Varios", qv::update(inv);
    // Makes 30 serials of 12 characters, ending in 10 to 39. Their fechora must be that of the
    // first line, which stored::document builds from the control and 101.
    for (int i = 10; i < 40; ++i) {
        DetSeriales des;
        des.control = control, des.codpro = "T1", des.fechora = control + "101",
        des.serial = "ABCDEFGHIJ" + std::to_string(i);
        qv::insert(des);
    }
    // A text takes five serials, each with comma and blank: 5 x 14 less the last blank is 69.
    // Texto4Seriales therefore holds 25 to 29, the last of them at 4 x 14 + 1 = 57. All 30 joined
    // are 30 x 12 + 29 x 2 = 418.
    EXPECT_EQ(rows("Formatos_Factura", "{LEN(Texto1Seriales)} {SUB(Texto4Seriales, 57, 20)} {LEN(Seriales)} {descrip1}",
                   {control}),
              "69 ABCDEFGHIJ29, 418 Descrito al vender");
    // This type cuts the text by length, even inside a serial. 18 serials with their separators
    // end at 250, so 251 to 253 hold a comma, a blank and the A of ABCDEFGHIJ28, and the second
    // text goes on with its B.
    EXPECT_EQ(rows("Formatos_Especiales", "{SUB(Texto1Seriales, 251, 3)} {SUB(Texto2Seriales, 1, 12)} {DES:SERIAL}",
                   {control}),
              ", A BCDEFGHIJ28, ABCDEFGHIJ39");
}

TEST_P(Runners, ATransferOfASerialIsNamedToo) {
    DetSeriales des;
    des.control = amount("TRA", 1), des.codpro = stored::goods()[0].product, des.serial = "SN-1";
    qv::insert(des);
    // The request names no document: the row comes from the stored serial, and the word Traslado
    // from the TRA document it belongs to.
    EXPECT_EQ(rows("Movimiento_Seriales", "{DES:SERIAL} {TipoTranserial}", {}), "SN-1 Traslado");
}

TEST_P(Runners, FunctionsOfFormats) {
    const std::string control = stored::document("FAC", "1", {stored::goods()[0]});
    int number = 0;
    // tipo decides how valor is read: N as a number, so 1,234.50 prints as 1234.5, F as a date
    // that takes a picture, T as plain text. Nothing is stored under 4, and the format prints
    // nothing for it.
    for (const auto& [kind, value] : {std::pair{"N", "1,234.50"}, {"F", "05/07/2023"}, {"T", "Rojo"}}) {
        AtributosxProducto pca;
        pca.codpro = stored::goods()[0].product, pca.id = ++number, pca.tipo = kind, pca.valor = value;
        qv::insert(pca);
    }
    // 1 x 1.235 is printed as 1.24, rounded to two decimals. What is not a number gives the word
    // Error.
    dct->multiplica_divide = "*", dct->factorconversion = qv::Number::of("1.235");
    EXPECT_EQ(rows("Formatos_Factura",
                   "{AtributoxProducto(1)} {AtributoxProducto(2)|d06} {AtributoxProducto(3)}[{AtributoxProducto(4)}] "
                   "{ConvBC(1)} {ConvBC('x')}",
                   {control}),
              "1234.5 05/07/2023 Rojo[] 1.24 Error");
    // Dividing by a factor of 0 also gives Error and does not stop the report. The name of the
    // function may be written in capitals.
    dct->multiplica_divide = "/";
    dct->factorconversion = 0;
    EXPECT_EQ(rows("Formatos_Factura", "{ConvBC(1)} {CONVBC(1)}", {control}), "Error Error");
    // Trailing blanks are dropped, leading ones stay, and ñ counts as one character: 3 + 117 stars
    // make 120.
    EXPECT_EQ(RellenarDerecha("  ñ  "), "  ñ" + std::string(117, '*'));
    // Padding goes evenly on both sides, so three letters give 58 + 3 + 58 = 119, one less than
    // 120.
    EXPECT_EQ(Rellenar("abc"), std::string(58, '*') + "abc" + std::string(58, '*'));
}

TEST_P(Runners, TheCompanysNameInTheFootIsSmallAndAlwaysThere) {
    const std::string control = amount("FAC", 1);
    const auto name = [&](const char* type) {
        // The condition 1 = 0 never holds, so a name that still comes out is there in spite of the
        // format.
        const PrintRequest request =
            requestOf("band page-footer 9 if=\"1 = 0\"\ntext 50 3 20 5 \"=glo:nomser\" size=12 right", {control});
        runReport(type, request);
        const print::Pages& pages = *static_cast<Caught&>(*request.output).pages;
        // Copied because the pages go away with the request. A page without items gives an empty
        // Item, as back() must not be called on an empty list.
        const print::Item item = pages[0].items.empty() ? print::Item() : pages[0].items.back();
        return std::tuple(pages.lines(0), item.x, item.size, item.y);
    };
    const auto [text, left, size, top] = name("Formatos_Especiales");
    EXPECT_EQ(std::tuple(text, left, size), std::tuple("Comercial El Roble, S.A.", 1500 + 176, 600));
    EXPECT_EQ(std::get<3>(name("Formatos_Factura")), top - 71 - (1693 - 1500))
        << "2 points higher, above a margin of 48";
    // Once the shop names this format for its invoices, the foot of Formatos_Factura stays empty.
    dct->factura = "Propia.rpt";
    EXPECT_EQ(std::get<0>(name("Formatos_Factura")), "");
}

TEST_P(Runners, BadInputIsToldInPlainWordsAndNothingIsPrinted) {
    const std::string control = amount("FAC", 1);
    const std::pair<const char*, const char*> cases[] = {
        {"type Cuentas", "es de tipo «Cuentas», y aquí se necesita uno de tipo «Formatos_Documentos»"},
        {"band detail 5\ntext 0 0 9 5 \"{Deditos}\"", "¿Quiso decir Debitos?"},
        {"filter \"CPD:MONTOTOT >\"", "El filtro del formato"},
        {"filter \"SQL 1 = 1; DELETE FROM DCHEADER\"", "una sola condición"},
        {"filter \"SQL NOEXISTE = 1\"", "filtro"},
        {"order \"+CPD:NOMBER\"", "CPD:NOMBER"}};
    for (const auto& [format, words] : cases) {
        const PrintRequest request = requestOf(format, {control});
        // Stays empty if nothing is thrown, and then the search for the expected words fails.
        std::string told;
        try {
            runReport("Formatos_Documentos", request);
        } catch (const std::exception& wrong) { told = wrong.what(); }
        EXPECT_NE(told.find(words), std::string::npos) << format << ": " << told;
        // No pages means that the run stopped before it handed anything to its output.
        EXPECT_FALSE(static_cast<Caught&>(*request.output).pages) << format;
    }
}

TEST_P(Runners, ThePrinterIsThatOfTheFormatElseThatOfTheKind) {
    struct Where final : print::Output {
        // Notes the request as it stands when the printer would be chosen; the answer false ends
        // the printing there.
        bool ask(const print::Format&, print::Request& request) override {
            asked = request;
            asked.output.reset();  // it would keep itself alive
            return false;
        }
        void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
        print::Request asked;
    };
    // Gives the printer and the format's file name, with "!" added when mustLook is set, as in
    // "Caja Recibo80!".
    const auto where = [](const std::string& control, const char* format = "") {
        const auto output = std::make_shared<Where>();
        PrintRequest request;
        request.output = output;
        if (*format) request.file = formatFile({}, format);
        printDocument(control, request);
        return output->asked.printer.name + " " + std::filesystem::path(output->asked.file).stem().string() +
               (output->asked.mustLook ? "!" : "");
    };
    // With tiporegimen 1 the second invoice prints in the format of factura2 instead of factura.
    const std::string usual = amount("FAC", 1),
                      other = stored::document("FAC", "8", {}, [](CpdocuML& cpd) { cpd.tiporegimen = 1; });
    const auto kinds = printedKinds();
    for (const auto& [format, printer] : {std::pair{&Dct::factura, "Caja"}, {&Dct::factura2, "Oficina"}}) {
        // The kind is found by its pointer to the format's field in Dct, and its other pointers
        // lead to the printer and port that belong to it. kinds stays in a variable because this
        // reference points into it.
        const PrintedKind& kind = *std::ranges::find(kinds, format, &PrintedKind::format);
        (*dct).*kind.printer = printer, (*dct).*kind.port = printer;
    }
    EXPECT_EQ(where(usual), "Caja Factura");
    EXPECT_EQ(where(other), "Oficina FacturaEspecial");
    // Set only after the checks above, which need the usual format and no "!".
    dct->factura = "Recibo80.rpt", glo->impelectronica = 1;
    EXPECT_EQ(where(usual), "Caja Recibo80!");
    EXPECT_EQ(where(usual, "Factura"), " Factura!") << "a sheet does not go to the printer of the roll";
}

TEST_P(Runners, RunsAtTheSameTimeKeepTheirOwnDocumentsAndDates) {
    std::vector<std::future<int>> stations;
    for (int station = 1; station <= 4; ++station) {
        const std::string number = std::to_string(station),
                          control = stored::document("FAC", number.c_str(), stored::goods());
        // The copied session opens and owns a connection of its own, so the threads do not share
        // one.
        const auto session = std::make_shared<qv::Session>(qv::Session::current());
        session->stores.business = session->own(database.open());
        // Captured by value: the thread keeps its session and strings while the loop goes on and
        // the main thread stores the next document.
        stations.push_back(std::async(std::launch::async, [=] {
            // Makes the copy the current session of this thread, before the first report runs.
            const qv::Session::Scope scope(*session);
            int mixed = 0;
            for (int time = 0; time < 10; ++time) {
                PrintRequest request = requestOf(
                    "band report-footer 5\ntext 0 0 90 5 \"{Numero} {DAY(FechaDesde)} {COUNT()}\"", {control});
                // The day is the station's number, so a mix-up shows in the text: station 3
                // expects "3 3 20", where 20 is the count of lines in goods().
                request.values = {{"FechaDesde", qv::Date(2024, 6, station)}};
                runReport("Formatos_Factura", request);
                mixed += static_cast<Caught&>(*request.output).text() != number + " " + number + " 20";
            }
            return mixed;
        }));
    }
    // get waits for the thread and rethrows what it threw. The threads only count differences; the
    // check is made here.
    for (std::future<int>& station : stations) EXPECT_EQ(station.get(), 0);
}

}  // namespace

}  // namespace shop::reports
