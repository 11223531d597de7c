// The lines of report_types.txt: those that ship, and what a further report can tell with them.
#include <algorithm>
#include <set>

#include "data/tables/tempdetmov.h"
#include "reports/report_run.h"
#include "reports/tests/stored.h"
#include "runtime/host/resource.h"
#include "runtime/print/designer/edit_commands.h"
#include "tests/support/empty_shop.h"

namespace shop::reports {

namespace {

// Each test starts with tables and company data but without products or documents; a test that
// needs them stores them itself.
struct Rows : tests::OnBoth {
    Rows() { stored::shop(*connection); }

    // Puts the line "report 1" in front, so a test gives only the lines that follow it, or none.
    static PrintRequest requestOf(const std::string& format) {
        PrintRequest request;
        request.format = std::make_shared<print::Format>(print::Format::read("report 1\n" + format));
        return request;
    }
};
ON_BOTH_DATABASES(Rows);

TEST_P(Rows, EveryTypeNamesWhatExists) {
    const std::vector<ReportType> all = parseReportTypes(host::resource("report_types"));
    ASSERT_FALSE(all.empty());
    // Not named again, but it has to live through the loop: it keeps the work table TEMPVENCIDOS
    // in place for the sample runs.
    const WorkTables schedule{TEMPVENCIDOS::description()};
    std::set<int> places;
    for (const ReportType& row : all) {
        EXPECT_FALSE(row.folder.empty() || row.place <= 0) << row.name;
        EXPECT_TRUE(places.insert(row.place).second) << row.name << ": another type has the place " << row.place;
        // Headings need a folder and a place of their own like the rest, but have no values or
        // joins to check.
        if (row.isHeading()) continue;
        for (const ValueOf& value : row.values) {
            EXPECT_TRUE(value.source.empty() || sharedVariable(value.source)) << row.name << " " << value.source;
            EXPECT_TRUE(value.field.empty() || CpdocuML().field(value.field)) << row.name << " " << value.field;
        }
        EXPECT_NO_THROW(ReportRun(row, requestOf("")).report.sample(1)) << row.name;  // its joins and listed fields
    }
    // Each mistake must be refused while parsing: a value outside a report, a misspelt word after
    // the name, an unknown table, an unknown join field, and a value without a caption.
    for (const char* wrong :
         {"value A byte \"a\"", "report A sqll", "report A\nrows Nada NAD F \"a\"\nfields F A",
          "report A\njoin Zonas ZON F \"a\" NADA=PRO:CODZON\nfields F CODZON", "report A\nvalue A byte"})
        EXPECT_THROW(parseReportTypes(wrong), std::logic_error) << wrong;
}

TEST_P(Rows, TheDesignerListsTheFieldsOfTheTypeFirst) {
    const std::vector<print::DataTable> tree = ReportRun(*reportType("Formatos_Factura"), {}).report.catalogue();
    const print::DataTable& banks = *std::ranges::find(tree, "Tabla de Bancos", &print::DataTable::caption);
    // The two fields the type lists come first and the other columns follow, so data still has one
    // entry per column of the table.
    EXPECT_EQ(banks.listed, 2u);
    EXPECT_EQ(banks.data[1].name, "BAN:NOMBRE");
    EXPECT_EQ(banks.data.size(), qv::findTable("Bancos")->columns.size()) << "the others are there for a search";
}

TEST_P(Rows, TheDesignerSumsWhatEachLineHasAndNoAmountOfTheDocument) {
    ReportRun run(*reportType("Formatos_Factura"), {});
    print::Draft draft(run.report,
                       print::Format::read("report 1\ntype Formatos_Factura\n"
                                           "band page-header 9\ntext 0 0 50 5 \"{CPT:NUMREF} {CPT:NOMBRE}\"\n"
                                           "band detail 5\ntext 0 0 50 5 \"{DET:DESCRIP1} {DET:TOTAL}\"\n"
                                           "band report-footer 30"));
    // Index of the report-footer in the format above: page-header is 0 and detail is 1.
    constexpr int totals = 2;
    // DET changes with each line, so its amount is summed. CPT and PRO stay the same through the
    // lines of a document, and a SUM would count their amount once per line.
    for (const auto& [field, text] : {std::pair("DET:MONTOIMP", "=SUM(DET:MONTOIMP)"),
                                      {"CPT:MONTOSAL", "=CPT:MONTOSAL"},
                                      {"PRO:MONTODEB", "=PRO:MONTODEB"}}) {
        // The dropped field becomes the last object of the band, which is why back() finds it.
        print::drop(draft, *draft.datum(field), totals, 0, 800, {});
        EXPECT_EQ(draft.format().bands[totals].objects.back().text, text);
    }
}

/** Fills the work table with three lines, and counts the rows in thousands. */
struct Gather final : RowHook {
    // run.add<Gather>(units) hands over the run itself ahead of units.
    Gather(ReportRun& run, int units) : run_(run), units_(units) {}
    // The quantities are units, units + 1 and units + 2, so a printed quantity tells both the
    // product and the run it came from.
    void begin() override {
        for (const int good : {0, 1, 2}) {
            TEMPDETMOV dtm;
            dtm.controldet = std::to_string(good);
            dtm.codpro = stored::goods()[static_cast<std::size_t>(good)].product;
            dtm.codprcl = good ? "C0001" : "";
            dtm.cantidad = units_ + good;
            qv::insert(dtm);
        }
    }
    void row() override { run_.set("Cuenta", run_.value("Cuenta").read().number + 1000); }
    ReportRun& run_;
    const int units_;
};

TEST_P(Rows, AReportOverItsOwnWorkTableIsLinesAndOneFunction) {
    // Copied out of the parsed list, which is gone at the end of this statement. A beside table
    // keeps a line whose customer is not found and leaves its fields blank. C0001 is found only
    // while Lado is 1, the tipreg that customer was stored with.
    const ReportType row = parseReportTypes(R"(
report Movidos side=1
  work     TEMPDETMOV DTM CODE "Movimientos"
  join     InventML INV CODE "Productos" CODPRO=DTM:CODPRO
  beside   ProCliML PRO NAME "Clientes" TIPREG=Lado CODIGO=DTM:CODPRCL
  one      ParameML PAR NAME "Empresa"
  value    Lado byte "Lado" from=GLO:TIPREG
  value    Cuenta long "Renglones" @n7
  function SelOpciones "Opciones"
  function ConvBc "Otra moneda"
fields CODE CODPRO
fields NAME NOMBRE
)")
                               .front();
    // Stored for its products: the join to InventML needs them.
    stored::invoice();
    const auto printed = [&](int units, const std::string& head) {
        ReportRun run(row, requestOf(head + "\nband detail 5\ntext 0 0 180 5 \"{Cuenta} {DTM:CANTIDAD|n3} "
                                            "{SUB(INV:DESCRIP1, 1, 6)} [{SUB(PRO:NOMBRE, 1, 6)}]\""));
        run.add<Gather>(units);
        return run.report.pages()->lines(0);
    };
    // Of 10, 11 and 12 the filter drops 11, and the minus sorts the descriptions downwards,
    // Cemento before Bloque. Cuenta ends at 2,000, so row() was not called for the dropped line.
    EXPECT_EQ(printed(10, "filter \"DTM:CANTIDAD <> 11\"\norder -INV:DESCRIP1"),
              "1,000 10 Cement []\n2,000 12 Bloque [Constr]");
    // 21 is 20 + 1, the rod of this run; one left from the first run would show as 11.
    EXPECT_EQ(printed(20, "filter \"MATCH(INV:DESCRIP1, 'var*', 17)\""), "1,000 21 Varill [Constr]")
        << "nothing is left of the run before";
    // For this type a filter in SQL is refused, even one that holds for every row.
    EXPECT_THROW(printed(30, "filter \"SQL 1 = 1\""), print::Trouble);
}

}  // namespace

}  // namespace shop::reports
