// The lists that ship, from their question to their pages, and the work that their types do on the rows.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <set>
#include <sstream>
#include <thread>
#include <tuple>

#include "data/company/processing_date.h"
#include "data/company/station_file.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/qfmenrpt.h"
#include "data/tables/tempdetmov.h"
#include "reports/administrator.h"
#include "reports/lists.h"
#include "reports/report_run.h"
#include "reports/rows/day_closing.h"
#include "reports/rows/stock_movements.h"
#include "reports/tests/stored.h"
#include "runtime/host/files.h"
#include "runtime/print/preview/paint.h"
#include "runtime/store/sql.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "tests/support/empty_shop.h"

namespace shop::reports {

namespace {

using Fields = std::vector<std::pair<const char*, qv::Value>>;
using Steps = std::vector<std::string>;

// The day on which most rows are stored. It lies within June 2024, the period that the fixture
// sets, while june5 + 40 is 15 July and lies outside it.
const qv::Date june5(2024, 6, 5);

// Stores a row of any table by the names of its fields. prime() comes first, so that fields not
// named hold their starting values and those given are not overwritten.
void put(const char* table, const Fields& fields) {
    const auto row = qv::findTable(table)->make();
    row->prime();
    for (const auto& [name, value] : fields) row->field(name).write(value);
    qv::insert(*row);
}

/** Changes the first row that meets the condition. */
void change(const char* table, const std::string& condition, const Fields& fields) {
    const auto row = qv::findTable(table)->make();
    // Rows are told by a condition rather than a key; "1" holds for each row and so takes the
    // first. If none is found, the assertion ends this function and the test goes on with the row
    // unchanged.
    ASSERT_TRUE(qv::View(*row).where("which", condition).next()) << condition;
    for (const auto& [name, value] : fields) row->field(name).write(value);
    qv::update(*row);
}

// The fields are written from the hook of stored::document, over what it has worked out from the
// lines. Fields given here therefore win, and they need not agree with the lines.
std::string documentWith(const char* kind, const char* number, const std::vector<stored::Line>& lines,
                         const Fields& fields = {}) {
    return stored::document(kind, number, lines, [&](CpdocuML& cpd) {
        for (const auto& [name, value] : fields) cpd.field(name).write(value);
    });
}

/** A step is a key ("Enter", "Esc", "Aceptar" with Alt), "=text" to type, or the caption of a box to tick. */
void perform(ui::User& u, const Steps& steps) {
    for (const std::string& step : steps) {
        // Other words fall through to a click, so a caption that is misspelt is looked for as a
        // box. "Salir" takes this way as well.
        if (step == "Aceptar")
            u.press(ui::key::Alt + 'A');
        else if (step == "Enter" || step == "Esc")
            u.press(step == "Esc" ? ui::key::Esc : ui::key::Enter);
        else if (step.starts_with('='))
            u.type(step.substr(1));
        else
            u.click(step);
    }
}

// Many expected figures rest on these three. Cement is 394 with 16 % tax, 457.04 in all; sand is
// 112 with 8 %, 120.96 in all; seed is 64 without tax.
const stored::Line cement = stored::goods()[0], sand = stored::goods()[3], seed = stored::goods()[16];
// Side 0 is the supplier's, and a purchase has no seller.
const Fields ofSupplier{{"TIPREG", 0}, {"CODIGO", "P01"}, {"NOMBRE", "Cementos del Istmo, S.A."}, {"CODVEN", ""}};

// Fields are written in order, so one that stands in both lists ends with the value from the
// second. The first list is a copy, and constants such as ofSupplier stay as they are.
Fields with(Fields fields, const Fields& more) {
    fields.insert(fields.end(), more.begin(), more.end());
    return fields;
}

// clang-format off
void storeTrade() {
    stored::invoice();
    // Large amounts fill the columns: 3 x 4,115,226 is 12,345,678, and with 16 % tax
    // 14,320,986.48. That is 321,000 in cash less 13.52 of change, plus 14,000,000 by card, so
    // nothing is left open.
    const std::string paid = documentWith("FAC", "000042", {{"P9", "Excavadora de oruga 20 t, con cucharón", 3, 4'115'226, 16}},
        {{"MONTOEFE", 321'000}, {"CAMBIO", 13.52}, {"MONTOTAR", 14'000'000}, {"FUNCIONTAR", 3}, {"FECULTIMOPAGO", june5},
         {"COMISVEN", 123'456.78}, {"COMISCOB", 500}, {"MONTOPAGF", 14'320'986.48}, {"MONTOCOS", 9'000'000}});
    // The payment names its invoice by control and repeats the cash of 321,000 and the commission
    // of 500.
    documentWith("PAGxFAC", "000042", {}, {{"CONTROLDOC", paid}, {"NUMDOC", "000042R"}, {"MONTOTOT", 14'320'986.48},
                                           {"MONTOEFE", 321'000}, {"COMISCOB", 500}});
    // A return takes the seller's commission back: 5 % of 112 is 5.60, with a minus. The whole
    // 120.96 was paid out in cash.
    documentWith("DEVxFAC", "000003", {sand}, {{"COMISVEN", -5.6}, {"MONTOEFE", 120.96}, {"MONTOPAGF", 120.96}});
    documentWith("N/E", "000007", {cement, sand});
    // 394 + 112 + 64 with 72 of tax make 642, all of it still owed to the supplier.
    documentWith("FAC", "A-7781", {cement, sand, seed}, with(ofSupplier, {{"MONTOSAL", 642}}));
    documentWith("DEVxFAC", "000002", {sand}, ofSupplier);
    put("DepartML", {{"CODIGO", "01"}, {"NOMBRE", "Materiales"}});
    put("Zonas", {{"CODZON", "Z1"}, {"NOMBRE", "Centro"}});
    put("Servidores", {{"CODSER", "S1"}, {"NOMBRE", "Dra. Luisa O'Neil"}, {"ESPECIALIDAD_ME", "Cardiología"}, {"REGCOLEGIO", "4471"}});
    put("ProCliML", {{"TIPREG", 0}, {"CODIGO", "P01"}, {"NOMBRE", "Cementos del Istmo, S.A."}, {"NUMTEL", "507-300-1200"}});
    change("ProCliML", "PRO:TIPREG = 1", {{"CODZON", "Z1"}, {"MONTODEB", 2'345'678.9}, {"LIMITECRE", 5'000'000}});
    // Both tables of ranges have one range up to 99,000,000, wide enough for the large sale above.
    // Collecting is reckoned at 0.01 and selling at 0.05.
    change("Vendedores", "VEN:CODVEN = 'V1'", {{"TIPOCALCULOCOBRO", "Porcentaje"}, {"TCR1H", 99'000'000}, {"TCR1CAL", 0.01},
                                               {"TIPOCALCULOVENTA", "Porcentaje"}, {"TVR1H", 99'000'000}, {"TVR1CAL", 0.05},
                                               {"USATABCOBROS", 1}, {"USATABLAVENTAS", 1}});
    // 2 and 1 in two warehouses are far below the minimum of 50, which gives the list of products
    // below their minimum a row.
    change("InventML", "INV:CODPRO = 'P0000118'", {{"CODIGO", "01"}, {"EXISTENCIA", 2}, {"EXISTENCIA2", 1}, {"COSTOPRO", 7.5},
                                                  {"EXIMINIMA", 50}, {"USASERIAL", 1}});
    // The line repeats the seller, the commission and the cost of its document, for the lists that
    // read lines instead of documents.
    change("DetMovML", "DET:CODPRO = 'P9'", {{"CODVEN", "V1"}, {"NOMBRE", "Carmen Ortega"}, {"COMISVEN", 123'456.78},
                                            {"MONTOCOS", 9'000'000}, {"CODSER", "S1"}, {"MONTOCOMISION", 250}});
    // Two serials in two tables: SN-2 among the product's serials, and SN-1 on a document line,
    // the one typed in for the history. FECHORA is the control followed by 101, as for a
    // document's first line.
    put("Seriales", {{"CODIGO", "01"}, {"CODPRO", cement.product}, {"SERIAL", "SN-2"}});
    put("DetSeriales", {{"CONTROL", "R11001"}, {"CODPRO", cement.product}, {"SERIAL", "SN-1"}, {"FECHORA", "R11001101"}});
}

void storeMoney() {
    // The first amount is the sale's cash after change, 321,000 - 13.52; the second is its card
    // payment; the third is the money given back for the sand.
    for (const auto& [key, kind, amount] : {std::tuple("K1", 0, 320'986.48), {"K2", 2, 14'000'000.0}, {"K3", 0, -120.96}})
        put("CajaM", {{"CONTROL", key}, {"CODCAJA", "ANA"}, {"FECEMIS", june5}, {"HORA", qv::Time(14, 52)}, {"TIPOCOBRO", kind},
                      {"MONTOCOBRADO", amount}, {"NUMREF", "000042R"}, {"DESCRIP1", "Factura 000042"}});
    put("Bancos", {{"CODIGO", "B1"}, {"NOMBRE", "Banco del Istmo"}, {"CUENTA", "04-72-01-123456-7"}});
    // For June 1,000 + 500 - 300 gives 1,200. The row for the end of May holds 1,000, the balance
    // with which June opens.
    for (const auto& [day, balance] : {std::pair(qv::Date(2024, 5, 31), 1000), {qv::Date(2024, 6, 30), 1200}})
        put("SaldoBancos", {{"CODIGO", "B1"}, {"FECHACON", day}, {"SALDOCONANT", 1000}, {"DEPOCON", 500}, {"CHCON", 300},
                            {"SALDOCONACT", balance}, {"SALDOEDOCTA", balance}, {"SALLIBROACT", balance}});
    put("Movbanco", {{"CONTROL", "M1"}, {"CODIGO", "B1"}, {"FECHA", june5}, {"TIPOREF", "DP"}, {"REFEREN", "8801"},
                     {"CONCEPTO", "Depósito de caja"}, {"DEBITOS", 500}});
    put("Movbanco", {{"CONTROL", "M2"}, {"CODIGO", "B1"}, {"FECHA", june5 + 1}, {"TIPOREF", "CH"}, {"REFEREN", "000120"},
                     {"BENEFICIARIO", "Cementos del Istmo, S.A."}, {"CONCEPTO", "Factura A-7781"}, {"CREDITOS", 300}});
    // The cheque alone has accounting lines, a debit and a credit of 300. The deposit M1 has none.
    put("Conbanco", {{"CONTROL", "M2"}, {"NUMLIN", 1}, {"CUENTACON", "2.1.01"}, {"DESCRIP1", "Proveedores"}, {"DEBITOS", 300}});
    put("Conbanco", {{"CONTROL", "M2"}, {"NUMLIN", 2}, {"CUENTACON", "1.1.02"}, {"DESCRIP1", "Bancos"}, {"CREDITOS", 300}});
}

// Uses the server S1, which storeTrade() stores, and the customer C0001, so storeTrade() is called
// before it.
void storeClinic() {
    put("SEREspecialidad", {{"ESPECIALIDAD_ME", "Cardiología"}});
    put("Citas", {{"FECHA", june5}, {"HORA", qv::Time(9, 30)}, {"CODIGO", "C0001"}, {"CODSER", "S1"}, {"MOTIVOCONSULTA", "Control"}});
    put("SERBNivel1", {{"CODIGO", "01"}, {"NOMBRE", "Consultas"}});
    // Three levels that hang together by the name and then the code; the price stands on the last
    // one. A missing level would break the chain.
    put("SERBaremosA", {{"NOMBREBAREMO", "Seguros"}});
    put("SERBaremosB", {{"NOMBREBAREMO", "Seguros"}, {"CODIGO", "01"}});
    put("SERBaremosC", {{"NOMBREBAREMO", "Seguros"}, {"CODIGO", "01"}, {"CODPRO", "S0000010"}, {"PRECIO1", 45}});
    // The observation holds a line break, so the report has a text of more than one line to set.
    put("SERHistorias", {{"CODIGO", "C0001"}, {"CODSER", "S1"}, {"FECHAHISTORIA", june5}, {"DIAGNOSTICO", "Hipertensión leve"},
                         {"OBSERVACION1", "Se indica dieta baja en sodio.\nControl en tres meses."}});
    // H1 ties the recipe to its medicines. The long instructions give it a text that has to be
    // wrapped.
    put("SERHRecipes", {{"CONTROLCHIS", "H1"}, {"CODIGO", "C0001"}, {"CODSER", "S1"}, {"FECHAHISTORIA", june5}});
    put("SERHRecipesD", {{"CONTROLCHIS", "H1"}, {"CONTROLUNICOREC", "H11"}, {"MEDICAMENTO", "Losartán 50 mg"},
                         {"INDICACIONES", "Una tableta cada mañana, después del desayuno, durante noventa días."}});
    put("SERBAnamnesis", {{"ESPECIALIDAD_ME", "Cardiología"}, {"DESCRIP1", "¿Fuma?"}, {"TIPODATOEVALUAR", "Si/No"}});
    put("SERBClinico", {{"ESPECIALIDAD_ME", "Cardiología"}, {"DESCRIP1", "Describa el dolor"}, {"TIPOSISTEMA", "Respiratorio"}});
}

// The two captions differ by a colon at the end. They are looked up as the windows write them, so
// they cannot be made one.
const Steps accept{"Aceptar"}, allBanks{"¿ Todos los bancos ?", "Aceptar"}, allBanksOfMonth{"¿ Todos los bancos ?:", "Aceptar"};
// The formats with the steps that answer their windows; no steps means that the report asks
// nothing. The test of the empty shop also reads the first step, so turning "Enter" into another
// answer changes what that test covers.
const std::pair<const char*, Steps> shipped[] = {
    {"Clientes", accept}, {"Proveedores", accept}, {"SaldosClientes", accept}, {"ListaPrecios", accept},
    {"Existencias", accept}, {"BajoMinimo", accept}, {"EtiquetasExistencia", accept}, {"EtiquetasExistenciaHoja", accept},
    {"Seriales", {"Esc"}}, {"Kardex", {"Con Seriales", "Aceptar"}}, {"MovimientoPeriodo", accept}, {"Pendientes", accept},
    {"HistoriaSerial", {"=SN-1", "Aceptar"}}, {"SerialesMovidos", {"Enter"}}, {"VentasPorDia", accept},
    {"VentasPorVendedor", accept}, {"AntiguedadSaldos", accept}, {"CierreParcial", {"=05/06/2024", "Aceptar"}},
    {"CierreDefinitivo", {"=05/06/2024", "Aceptar"}}, {"EstadosCuentaClientes", accept}, {"EstadosCuentaProveedores", accept},
    {"ComisionesProducto", {"Aceptar", "Esc"}}, {"VentasPorProducto", accept}, {"ComisionesServidores", accept},
    {"ComisionesVendedor", {"Aceptar", "Esc"}}, {"ComisionesCobranza", accept}, {"ComprasProveedor", accept},
    {"CuentasPorPagar", accept}, {"CierreCaja", {}}, {"MovimientosCaja", accept}, {"CierreDiario", accept},
    {"ResumenOperaciones", accept}, {"LibroBanco", allBanksOfMonth}, {"MovimientosBanco", allBanks},
    {"AsientosBanco", allBanks}, {"Conciliacion", allBanksOfMonth}, {"Citas", accept}, {"Baremo", {"Enter"}},
    {"Cuestionario", {"Enter"}}, {"InformeMedico", {}}, {"Recipe", {}}};
// clang-format on

class Lists : public tests::OnBoth {
  protected:
    // Sets what the windows propose and the tax rates of the station, which must be saved to its
    // file before a report is run. EXPECT is used because a fatal assertion cannot stand in a
    // constructor.
    Lists() {
        stored::shop(*connection);
        glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = qv::Date(2024, 6, 30), glo->coduser = "ANA";
        dct->fechaproceso = june5, dct->nomcat1 = "Departamento";
        host::Ini station = stationFile();
        station.set("Sistemas", "IVAA", "16"), station.set("Sistemas", "IVAB", "8"),
            station.set("Sistemas", "IVAC", "31");
        EXPECT_TRUE(station.save());
    }

    static print::Outcome run(PrintRequest request, const Steps& steps, const std::shared_ptr<Caught>& caught) {
        // If the report throws, the outcome stays cancelled, and a caller that expects done or
        // empty fails too.
        print::Outcome outcome = print::Outcome::cancelled;
        request.output = caught;
        ui::play([&] { EXPECT_NO_THROW(outcome = runReport({}, request)) << request.file; },
                 [&](ui::User& u) { perform(u, steps); });
        return outcome;
    }

    static PrintRequest shippedFormat(const std::string& name) {
        PrintRequest request;
        request.file = formatFile({}, name);
        // This one opens no window, so its two dates are given as values.
        if (name == "CierreCaja") request.values = {{"FechaDesde", june5}, {"FechaHasta", june5}};
        return request;
    }

    /** The rows of a format with this head and one text, parted by "|". */
    static std::string rows(const std::string& head, const std::string& text, const Steps& steps = {}) {
        PrintRequest request;
        request.format = std::make_shared<print::Format>(
            print::Format::read("report 1\n" + head + "\nband detail 5\ntext 0 0 180 5 \"" + text + "\""));
        const auto caught = std::make_shared<Caught>();
        run(request, steps, caught);
        std::string all = caught->text();
        // Row breaks become "|", so that a whole result fits in one expected string.
        std::ranges::replace(all, '\n', '|');
        return all;
    }
};
ON_BOTH_DATABASES(Lists);

/** For what does not depend on the kind of database. */
class ListRules : public Lists {};
INSTANTIATE_TEST_SUITE_P(, ListRules, testing::Values(qv::Dialect::sqlite), [](const auto&) { return "SQLite"; });

TEST_P(Lists, EachPrintsItsPagesFromStoredRows) {
    // The three together hold at least one row for each format of the list below, and the clinic's
    // rows lean on those of the trade.
    storeTrade(), storeMoney(), storeClinic();
    for (const auto& [format, steps] : shipped) {
        const auto caught = std::make_shared<Caught>();
        EXPECT_EQ(run(shippedFormat(format), steps, caught), print::Outcome::done)
            << format << ": storeTrade() and its neighbours must store a row for it";
        caught->compareWithStored(format);
    }
}

/** Each amount and date of the paper stands in the text too, or a sign tells that it was too long. */
TEST_P(ListRules, AsATextTheyLoseNoFigureWithoutASign) {
    storeTrade(), storeMoney(), storeClinic();
    // Fifty times the amounts, written straight into the table, make some figures wider than their
    // columns. Without that the test would hardly meet a cut figure.
    for (const char* field : {"MONTOTOT", "MONTOSAL", "MONTOBRU", "MONTOIMP", "BASEIMPONIBLEIVA", "MONTOPAGF"})
        connection->execute("UPDATE " + qv::sql::name(CpdocuML::description()) + " SET \"" + field + "\" = \"" + field +
                            "\" * 50");
    // Collects words that end in a digit and contain a comma, a point or a slash: 1,035.04 and
    // 05/06/2024 count, 000042 does not. A multiset, because the same amount may stand several
    // times and each must be found again.
    const auto figuresOf = [](const std::string& text) {
        std::istringstream words(text);
        std::multiset<std::string> figures;
        for (std::string word; words >> word;)
            if (std::isdigit(word.back()) && word.find_first_of(",./") != word.npos) figures.insert(word);
        return figures;
    };
    for (const auto& [format, steps] : shipped)
        for (const int columns : {80, 132}) {
            const auto paper = std::make_shared<Caught>(), letters = std::make_shared<Caught>();
            run(shippedFormat(format), steps, paper);
            // The request is built anew, as the columns are set for the text alone.
            PrintRequest request = shippedFormat(format);
            request.columns = columns;
            run(request, steps, letters);
            ASSERT_TRUE(paper->pages && letters->pages) << format;
            const std::string text = print::plainText(*letters->pages);
            // Starts with all figures of the paper and strikes out one for each equal figure of
            // the text. What is left did not come through whole.
            std::multiset<std::string> lost = figuresOf(paper->text());
            for (const std::string& figure : figuresOf(text))
                if (const auto found = lost.find(figure); found != lost.end()) lost.erase(found);
            std::size_t signs = 0;
            // Counts both signs of a value that was too long. Each lost figure needs a sign, so
            // there may be more signs than losses but not fewer.
            for (const char* sign : {"…", "#"})
                for (std::size_t at = 0; (at = text.find(sign, at)) != text.npos; ++at) ++signs;
            EXPECT_LE(lost.size(), signs) << format << columns << "\n" << text;
        }
}

TEST_P(ListRules, AnEmptyShopHasNoRowsAndLeavingTheQuestionEndsTheRun) {
    // The fixture's shop starts with a customer and a seller, and either would give some list a
    // row.
    for (const char* table : {"ProCliML", "Vendedores"}) {
        const auto row = qv::findTable(table)->make();
        ASSERT_TRUE(qv::View(*row).next());
        qv::remove(*row);
    }
    for (const auto& [format, steps] : shipped) {
        const std::string_view name = format;
        // Left out are the two reports named here and those answered by "Enter", whose steps count
        // on stored rows. A report without steps is still tried, so the size is checked before the
        // first step is read.
        if (name == "InformeMedico" || name == "Recipe" || (!steps.empty() && steps[0] == "Enter")) continue;
        const auto caught = std::make_shared<Caught>();
        EXPECT_EQ(run(shippedFormat(format), steps, caught), print::Outcome::empty) << format;
    }
    // Leaving a window must be told apart from an empty result, for a few reports with different
    // windows.
    for (const char* format : {"ComisionesVendedor", "Kardex", "LibroBanco", "HistoriaSerial", "Baremo"})
        EXPECT_EQ(run(shippedFormat(format), {"Salir"}, std::make_shared<Caught>()), print::Outcome::cancelled)
            << format;
}

// An output that prints nothing. For the action design it takes the place of the designer, asks
// the report for its sample and keeps the number of rows and the faults for the test to read.
struct Paper final : print::Output {
    void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
    void design(print::Report& report, const print::Request& request) override {
        const auto sample = report.sample();
        rows = sample->rows();
        sample->pages(*request.format, faults);
        // A second sample must have as many rows as the first. If the work table were not emptied
        // in between, the number would grow.
        EXPECT_EQ(report.sample()->rows(), rows) << "a work table is filled anew, as for a preview";
    }
    std::size_t rows = 0;
    std::vector<print::Fault> faults;
};

TEST_P(ListRules, EveryTypeHasRowsInTheDesignerBeforeAnythingIsStored) {
    for (const ReportType& type : reportTypes()) {
        // Headings only group the types and have nothing to print.
        if (type.isHeading()) continue;
        PrintRequest request;
        const auto paper = std::make_shared<Paper>();
        // The action leads runReport to design() of the output instead of end().
        request.action = PrintRequest::design, request.output = paper;
        request.format = std::make_shared<print::Format>(newFormat(type.name));
        EXPECT_FALSE(request.format->bands.empty()) << type.name;
        EXPECT_NO_THROW(runReport(type.name, request)) << type.name;
        EXPECT_GT(paper->rows, 0u) << type.name << ": reports/example.cpp must have a row for it";
        EXPECT_TRUE(paper->faults.empty()) << type.name;
    }
}

TEST_P(ListRules, EveryWindowOfEveryTypeOpens) {
    std::set<std::string> tried;
    for (const ReportType& type : reportTypes()) {
        if (!type.inMenu) continue;
        // The last table of the catalogue lists the windows that a format of this type can start
        // with.
        const std::vector<print::DataTable> tree = ReportRun(type, {}).report.catalogue();
        for (const print::Datum& window : tree.back().data) {
            // Windows that need arguments are passed over before they are noted as tried. A window
            // shared by several types is opened once, with the first type that has it.
            if (window.arguments || !tried.insert(window.name).second) continue;
            SCOPED_TRACE(window.name);
            rows("type " + std::string(type.name) + "\nstart " + window.name + "()", "x", {"Salir"});
        }
    }
    // Guards the test itself: with an empty catalogue the loops would pass without opening
    // anything.
    EXPECT_GT(tried.size(), 45u);
}

TEST_P(ListRules, BothNamesOfTheLastDayHoldTheAnswer) {
    // The second invoice is of 15 July, past the last day of 30 June, so the filter by FechaHasta
    // must drop it. The text then shows the same day under the other name, FechasHasta.
    documentWith("FAC", "1", {sand}), documentWith("FAC", "2", {sand, seed}, {{"FECEMIS", june5 + 40}});
    // Two windows follow each other: the first "Aceptar" answers the dates, the box and the second
    // one answer the question about descriptions.
    EXPECT_EQ(rows("type Ventas\nstart \"SFec() & Detalledescripcion()\"\nfilter \"CPD:FECEMIS <= FechaHasta\"",
                   "{CPD:NUMREF} {FechasHasta} {DescripProductos}", {"Aceptar", "Detallar producto?", "Aceptar"}),
              "1 30/06/2024 Arena lavada de río, metro cúbico");
}

TEST_P(Lists, DeliveryNotesAreClosedWhenNothingIsPending) {
    stored::Line part = seed;
    part.component = true;
    const std::string covered = documentWith("N/E", "1", {cement, part}),
                      half = documentWith("N/E", "2", {cement, sand});
    documentWith("N/E", "3", {});
    documentWith("N/E", "4", {}, {{"FECEMIS", june5 + 40}});
    // Document lines are found by control plus 101, 102 and so on. 30 invoiced and 10 returned
    // cover the 40 bags of cement in both notes.
    for (const std::string& note : {covered, half})
        change("DetMovML", "DET:FECHORA = '" + note + "101'", {{"CANTIDADFAC", 30}, {"CANTIDADDEV", 10}});
    // A little less than what was delivered, so this line stays open and its note with it.
    change("DetMovML", "DET:FECHORA = '" + half + "102'", {{"CANTIDADFAC", 3.99}});
    // The two digits tell whether the note and its line are closed. Note 1 closes although its
    // component is not marked; note 2 closes one line but not itself; note 3 has no lines and
    // closes; note 4 is of July and is left alone. The balance takes each note once: 457.04, then
    // 457.04 + 578.00 = 1,035.04.
    EXPECT_EQ(rows("type Movimiento_Pendiente", "{CPD:NUMREF} {CPD:DEVUELTA|}{DET:DEVUELTA|} {Saldo}"),
              "1 11 -457.04|1 10 -457.04|2 01 -1,035.04|2 00 -1,035.04|3 10 -1,035.04|4 00 -1,035.04");
}

TEST_P(ListRules, PurchasesTurnTheirSignAndSplitTheirTax) {
    stored::Line part = sand;
    part.component = true;
    const std::string invoice = documentWith("FAC", "1", {cement, part, seed}, ofSupplier);
    documentWith("DEVxFAC", "2", {sand}, ofSupplier);
    documentWith(
        "N/DxRET", "3", {},
        with(ofSupplier,
             {{"CONTROLDOC", invoice}, {"DESCRIP1", "N/D por retención IVA"}, {"NUMDOC", "12"}, {"MONTOTOT", 40}}));
    documentWith("N/DxFAC", "4", {}, with(ofSupplier, {{"COMORETIMP", 1}, {"MONTOTOT", 7}, {"MONTOSUB", 7}}));
    documentWith("DEVxFAC", "5", {},
                 with(ofSupplier, {{"CODIGO", "P02"}, {"TIPODOC", 1}, {"BASEIMPONIBLEIVA", 100}, {"MONTOTOT", 116}}));
    // The invoice counts 394 + 64 = 458 without its component, and owes 521.04. The return brings
    // that to 400.08, the tax withheld (40) to 360.08 and the other note (7) to 353.08. The last
    // row is of another supplier, so its balance starts again, at 116. The number in brackets is
    // year and month followed by 12 filled up to seven digits.
    EXPECT_EQ(rows("type Compras",
                   "{CPD:MONTOSUB|} {CPD:MONTORETIMP|} {Base_IVA_A|} {Base_IVA_B|} {Saldo|} "
                   "[{NRORETENCIONIVA}]"),
              "458 0 394 0 -521.04 [2024060000012]|-112 0 0 -112 -400.08 []|0 0 0 0 -360.08 []|0 7 0 0 -353.08 []|"
              "0 0 -100 0 116 []");
}

TEST_P(ListRules, AMovementCountsOnceInTheBalanceOfItsAccountingLines) {
    storeMoney();
    const std::string head = "type ContabilidadBancos\nstart SFecBancoMesTipo()";
    // The cheque of 300 has two accounting lines and so two rows. Both must say 1000 - 300 = 700;
    // taken off once per line, the second would say 400.
    EXPECT_EQ(rows(head, "{SaldoMesAnterior|} {SaldoActual|} {Fechahasta|d06}", allBanksOfMonth),
              "1000 700 31/05/2024|1000 700 31/05/2024");
    EXPECT_EQ(rows(head, "{SaldoActual|}", {"Salir"}), "0|0") << "a window that is left switches nothing on";
}

TEST_P(ListRules, CommissionsBelongToTheirOwnRowAndSeller) {
    const Fields paid{{"FECULTIMOPAGO", june5}, {"COMISVEN", 5}};
    documentWith("FAC", "1", {sand}, paid), documentWith("PRE", "2", {sand}, paid);
    documentWith("FAC", "3", {sand}, with(paid, {{"CODVEN", "V2"}}));
    documentWith("FAC", "4", {seed}, with(paid, {{"CODVEN", "V3"}}));
    documentWith("FAC", "5", {seed}, with(paid, {{"CODVEN", ""}}));
    // The quote is listed but earns nothing, though its row holds a commission. The balance starts
    // again with each seller: it stays 5 for V2 and V3 instead of growing to 10 and 15.
    EXPECT_EQ(rows("type Comisiones", "{NumDoc} {Debitos|} {Saldo|}"), "1 5 5|2 0 5|3 5 5|4 5 5|5 0 5");
    // Quotes and sales without a seller give no row here, which leaves the sales of V1, V2 and V3.
    EXPECT_EQ(rows("type Formatos_ComisionesCV\norder +TPC:CODVEN", "{Base|}"), "112|112|64");
}

TEST_P(Lists, WhoCollectsEarnsByTaxesThatAreWithheldAfterTheMoney) {
    documentWith("PAGxFAC", "1", {}, {{"COMISCOB", 0.9}});
    documentWith("N/CxFAC", "1", {}, {{"NUMDOC", "000007"}, {"COMISCOB", 0.08}});
    documentWith("N/CxIMP", "1", {}, {{"NUMDOC", "000008 IMP"}, {"COMISCOB", 0.02}});
    documentWith("N/CxFAC", "1", {}, {{"NUMDOC", "000009"}});
    const auto caught = std::make_shared<Caught>();
    run(shippedFormat("ComisionesVendedor"), {"Aceptar", "Esc"}, caught);
    const std::string text = caught->text();
    // 0.90 for the money, 0.08 and 0.02 for the two taxes make 1.00.
    EXPECT_NE(text.find("Total general\t1.00\t1.00"), text.npos) << text;
    EXPECT_EQ(text.find("000009"), text.npos) << "a discount earns nothing, and does not show";
}

/** Sold for 1,000.00 and 1,000.50, which earns 24.69 by the invoice and a tenth by the seller's ranges. */
TEST_P(Lists, ASellerEarnsNothingByWhatCameBackOrWasForgiven) {
    change("Vendedores", "VEN:CODVEN = 'V1'",
           {{"TIPOCALCULOCOBRO", "Porcentaje"}, {"TCR1H", 99'000}, {"TCR1CAL", 0.1}});
    // 1,000 without tax and 1,000.50 with 160.08 of tax make the 2,160.58 paid. The uneven amount
    // shows whether the part of the commission that is left was reckoned from the right base.
    const stored::Line exempt{"E", "Semilla", 1, 1000, 0}, taxed{"T", "Bomba", 1, qv::Number::of("1000.50"), 16};
    const auto sell = [&](const char* number, const Fields& more = {}) {
        return documentWith(
            "FAC", number, {exempt, taxed},
            with({{"FECULTIMOPAGO", june5}, {"COMISCOB", 24.69}, {"MONTOCOS", 1500}, {"MONTOPAGF", 2160.58}}, more));
    };
    // The return names its invoice by control and brings back the cost of the goods, which must
    // lower the cost of the sale as well.
    const auto giveBack = [](const std::string& invoice, const std::vector<stored::Line>& lines, int cost) {
        documentWith("DEVxFAC", "9", lines, {{"CONTROLDEV", invoice}, {"MONTOCOS", cost}});
    };
    sell("1");
    giveBack(sell("2"), {exempt, taxed}, 1500);
    giveBack(sell("3"), {taxed}, 800);
    documentWith("N/CxFAC", "7", {},
                 {{"CONTROLDOC", sell("4", {{"MONTOPAGF", 0}})},
                  {"MONTOTOT", 1160.58},
                  {"PORIMP", 16},
                  {"BASEIMPONIBLEIVA", 1000.5},
                  {"MONTOIMP", 160.08}});
    // The whole invoice is forgiven, so it must vanish from the list like number 2, which came
    // back completely.
    documentWith("N/CxFAC", "8", {}, {{"CONTROLDOC", sell("5", {{"MONTOPAGF", 0}})}, {"MONTOTOT", 2160.58}});
    // Invoice 1 earns 10 % of 2000.5, or 200.05. Invoice 3 keeps 1000 at a cost of 1500 - 800 =
    // 700, so it gains 300, and its commission falls to 24.69 x 1000 / 2000.5 = 12.34. In invoice
    // 4 a part was forgiven but the goods stayed out, so the cost remains 1500 and the gain is
    // -500.
    EXPECT_EQ(rows("type Formatos_ComisionesCV\norder +TPC:NUMREF",
                   "{TPC:NUMREF} {TPC:MONTOBASE|} {TPC:MONTOTOTAL|} {TPC:UTILIDADVENTA|} {TPC:MONTOCOMI|} "
                   "{ComisionDocumento|}"),
              "1 2000.5 2160.58 500.5 24.69 200.05|3 1000 1000 300 12.34 100|4 1000 1000 -500 12.34 100");
}

/** Sold for 1,000.00 each time. What comes back is worth less where the customer was forgiven a part of the invoice. */
TEST_P(Lists, ASellersRangesForSalesPayNothingForGoodsThatCameBack) {
    const auto move = [](const char* kind, const char* number, int amount, const Fields& more = {}) {
        return documentWith(kind, number, {{"E", "Semilla", 1, amount, 0}}, more);
    };
    const auto giveBack = [&](const std::string& invoice, int amount, const Fields& more = {}) {
        move("DEVxFAC", "9", amount, with({{"CONTROLDEV", invoice}}, more));
    };
    const Fields second{{"CODVEN", "V2"}};
    // V2 earns a fixed 7 for a sale within the range, as no percentage is set; V1 gets a
    // percentage further down. The two kinds of range react differently to a return.
    put("Vendedores", {{"CODVEN", "V2"}, {"TVR1H", 9000}, {"TVR1CAL", 7}, {"USATABLAVENTAS", 1}});
    giveBack(move("FAC", "1", 1000), 400);
    move("FAC", "2", 1000, second);
    // Worth 900 against a sale of 1000, but the invoice is marked as returned, so nothing of the 7
    // may stay.
    giveBack(move("FAC", "3", 1000, with(second, {{"DEVUELTA", 1}})), 1000, with(second, {{"MONTOSUB", 900}}));
    giveBack(move("FAC", "4", 1000, second), 400, second);
    move("FAC", "5", 1000, second);
    giveBack("", 1000, with(second, {{"NUMPRE", "5"}}));  // which copied it
    const std::string head = "type Comisiones\norder \"+CPD:CODVEN, +CPD:CONTROL\"", row = "{ComisionRangos|}";
    const Fields ranges{
        {"TIPOCALCULOVENTA", "Porcentaje"}, {"TVR1D", 500}, {"TVR1H", 9000}, {"TVR1CAL", 0.05}, {"USATABLAVENTAS", 1}};
    change("Vendedores", "VEN:CODVEN = 'V1'", ranges);
    // V1 earns 5 % of 1000, or 50; 400 came back, 600 are left and earn 30, hence -20. For V2 a
    // full return takes the 7 back, and a part of 400 takes nothing, since the 600 left are still
    // in the range. The last return finds its sale by the number in NUMPRE.
    EXPECT_EQ(rows(head, row), "50|-20|7|7|-7|7|0|7|-7");
    // These two returns name an invoice that is not stored, so they count against what the seller
    // sold as a whole.
    giveBack("of another month", 200);
    documentWith("DEVxFAC", "0", {},
                 with(second, {{"CONTROL", "0"}, {"CONTROLDEV", "of another month"}, {"MONTOSUB", 9000}}));
    // V1 is left with 600 - 200 = 400, below the range that starts at 500, so the remaining 30 go.
    // V2 has the return of 9000 first, as its control "0" sorts before the others, and it takes
    // away 0 rather than falling below nothing.
    EXPECT_EQ(rows(head, row), "50|-20|-30|0|7|7|-7|7|0|7|-7") << "400.00 are in no range";

    const auto total = [] {
        const auto caught = std::make_shared<Caught>();
        run(shippedFormat("ComisionesVendedor"), {"Aceptar", "Esc"}, caught);
        // Cuts out the line of the grand total: from its caption up to the next line break.
        const std::string text = caught->text(), line = text.substr(text.find("Total general"));
        return line.substr(0, line.find('\n'));
    };
    // The sellers' tables are switched off one after the other. Without V1 the sum of V2 is left,
    // 7 + 7 - 7 + 7 + 0 + 7 - 7 = 14; without both it is 0.
    for (const auto& [seller, earned] : {std::pair("V1", "14.00"), std::pair("V2", "0.00")}) {
        change("Vendedores", std::string("VEN:CODVEN = '") + seller + "'", {{"USATABLAVENTAS", 0}});
        EXPECT_EQ(total(), std::string("Total general\t0.00\t") + earned);
    }
}

/** The last day is cleared in the question. */
TEST_P(ListRules, WithoutALastDayAListEndsWithTheNewestRow) {
    storeTrade();
    for (const char* format : {"VentasPorVendedor", "ComprasProveedor", "ComisionesServidores"}) {
        PrintRequest request = shippedFormat(format);
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        ui::play([&] { EXPECT_EQ(runReport({}, request), print::Outcome::done) << format; },
                 [](ui::User& u) {
                     // Selects the proposed date and deletes it, so the window is accepted with an
                     // empty last day.
                     u.click("Hasta la fecha:"), u.press(ui::key::Ctrl + 'A'), u.press(ui::key::Delete);
                     u.press(ui::key::Alt + 'A');
                 });
        ASSERT_TRUE(caught->pages) << format;
        EXPECT_NE(caught->text().find("Desde el 01/06/2024"), std::string::npos) << caught->text();
    }
}

TEST_P(ListRules, AReceiptForSeveralDocumentsCountsOnceInTheDailyClosing) {
    put("TiposTar", {{"CODTAR", "DB"}, {"FUNCION", 3}});
    // One receipt, number 000009, has a row for each of its two invoices, and each row carries the
    // full 10 in cash and 30 by card.
    for (const char* invoice : {"1", "2"})
        documentWith("PAGxFAC", invoice, {},
                     {{"NUMDOC", "000009"}, {"MONTOEFE", 10}, {"MONTOTAR", 30}, {"CODTAR", "DB"}});
    // 30 + 10 = 40 is what came in. Adding up the rows would give 60 and 80.
    EXPECT_EQ(rows("type Formato_CierreCajaD", "{TTCD:NUMDOC|} {TTCD:TOTALDEBITO|} {TTCD:MONTOMOV|}"), "9 30 40");
}

TEST_P(ListRules, AClosingCountsItsStationAndRaisesOnlyItsCounter) {
    documentWith("FAC", "000007", {}, {{"CONTROL", "8160012345670000101"}});
    documentWith("FAC", "000008", {}, {{"CONTROL", "81600123456780201"}});  // of a station without code
    // Lets the user close a day other than the processing date, which is needed for the 6th and
    // 7th below.
    dct->cambiafeccierred = true;
    // Station, first and last invoice, number of invoices, then the counters of partial and
    // definitive closings. The filter keeps one fixed row, so the text is printed once even for a
    // day without invoices.
    const std::string text =
        "{EstacionJornada} {NroFacIni|} {NroFacFin|} {TotalFacJornada|} {PAR:NROCIEPAR|} {PAR:NROCIEDEF|}";
    const std::string head = "type Ventas\nfilter \"CPD:NUMREF = '000007'\"\nstart ";
    // The 1 after the tab picks station 01, which made invoice 7 only.
    EXPECT_EQ(rows(head + "Fiscal_Parcial()", text, {"=05/06/2024\t1", "Aceptar"}), "01 7 7 1 1 0");
    // Nothing was sold on the 6th, so the partial counter stays at 1.
    EXPECT_EQ(rows(head + "Fiscal_Parcial()", text, {"=06/06/2024", "Aceptar"}), "00 0 0 0 1 0");
    // The definitive closing takes all stations, invoices 7 and 8, and leaves the partial counter
    // alone.
    EXPECT_EQ(rows(head + "Fiscal_Definitivo()", text, {"=05/06/2024", "Aceptar"}), "00 7 8 2 1 1");

    // Heading, list and counter speak of the same documents: manual invoices are not listed, and returns are.
    documentWith("FAC", "007001", {}, {{"TIPODOC", 1}});
    EXPECT_EQ(rows(head + "Fiscal_Definitivo()", text, {"=05/06/2024", "Aceptar"}), "00 7 8 2 1 2");
    documentWith("FAC", "007002", {}, {{"TIPODOC", 1}, {"FECEMIS", june5 + 2}});
    // A day with nothing but a manual invoice has nothing to close, and the counter stays at 2.
    EXPECT_EQ(rows(head + "Fiscal_Definitivo()", text, {"=07/06/2024", "Aceptar"}), "00 0 0 0 1 2");
    documentWith("DEVxFAC", "000001", {}, {{"FECEMIS", june5 + 2}});
    // The return raises the counter to 3, though there are still no invoices to count.
    EXPECT_EQ(rows(head + "Fiscal_Definitivo()", text, {"=07/06/2024", "Aceptar"}), "00 0 0 0 1 3");
}

TEST_P(ListRules, WithoutTheRightOnlyTheProcessingDateIsClosed) {
    // The invoice of the 4th shows that this day is refused for want of the right, not for want of
    // documents.
    documentWith("FAC", "000007", {}), documentWith("FAC", "000008", {}, {{"FECEMIS", june5 - 1}});
    for (const auto& [format, day] : {std::pair("CierreParcial", "Indique fecha cierre:"),
                                      std::pair("CierreDefinitivo", "Indique fecha de cierre:")}) {
        PrintRequest request = shippedFormat(format);
        request.output = std::make_shared<Caught>();
        ui::play([&] { EXPECT_EQ(runReport({}, request), print::Outcome::done); },
                 [&](ui::User& u) {
                     EXPECT_EQ(u.value(day), "05/06/2024");
                     u.type("04/06/2024"), u.click("Aceptar");
                     // The lines of the message are parted by "|".
                     EXPECT_EQ(u.message(),
                               "Ud. no está autorizado para cambiar la fecha del cierre diario.|"
                               "Indique la fecha de proceso, 05/06/2024.");
                     u.answer("Aceptar");
                     // The window stays open with the cursor on the date, so the user can correct
                     // it at once.
                     EXPECT_EQ(u.focus(), day);
                     u.type("05/06/2024"), u.click("Aceptar");
                 });
    }
    // Each closing has raised its own counter once; the attempt with the 4th has raised none.
    EXPECT_EQ(rows("type Ventas\nfilter \"CPD:NUMREF = '000007'\"", "{PAR:NROCIEPAR|} {PAR:NROCIEDEF|}"), "1 1");

    const qv::Date today = qv::Date::today();
    takeTodaysDate(today - 1);  // by a program that stayed on overnight
    // The window proposes the real day, while the day before, still the processing date, is
    // accepted as well. Two days back is refused.
    EXPECT_EQ(proposedClosingDay(), today);
    EXPECT_TRUE(checkClosingDay(today).ok() && checkClosingDay(today - 1).ok());
    EXPECT_FALSE(checkClosingDay(today - 2).ok());
}

TEST_P(ListRules, StockMovementsFollowTheChoice) {
    // Ten pieces at 5 and without tax, so amounts can be read as five times the quantity.
    const auto ten = [](const char* code) { return stored::Line{code, "Tornillo", 10, 5, 0}; };
    documentWith("N/E", "1", {ten("9")}), documentWith("FAC", "2", {ten("10"), ten("A1"), {"9", "Tornillo", 4, 5, 0}});
    documentWith("CAR", "3", {ten("9")}, {{"FECEMIS", june5 + 40}});
    change("DetMovML", "DET:TIPTRAN = 'N/E'", {{"CANTIDADFAC", 4}});
    // A line whose document does not exist. Its 99 pieces must appear in none of the results.
    put("DetMovML", {{"CONTROL", "TYPED"},
                     {"FECHORA", "T1"},
                     {"CODPRO", "9"},
                     {"TIPTRAN", "FAC"},
                     {"TIPREG", 1},
                     {"FECEMIS", june5},
                     {"CANTIDAD", 99}});
    // Stock in two warehouses, one with a fraction, so the opening balance must add them and keep
    // the decimals.
    change("InventML", "INV:CODPRO = '9'", {{"EXISTENCIA", 25}, {"EXISTENCIA3", 0.125}});
    // The work table lasts as long as the object work, so each call starts with an empty one. The
    // text gives product, opening stock, quantity and amount.
    const auto filled = [](const MovementChoice& choice) {
        const WorkTables work{TEMPDETMOV::description()};
        fillStockMovements(choice, {june5, june5}, [](qv::Date) { return true; });
        std::string all;
        TEMPDETMOV row;
        qv::View rows(row);
        for (rows.order("+DTM:CODPRO,+DTM:CONTROL"); rows.next();)
            all += row.codpro.str() + " " + qv::Number(row.saldoini).plain() + " " + qv::Number(row.cantidad).plain() +
                   " " + qv::Number(row.montoutilact).plain() + "|";
        return all;
    };
    MovementChoice choice;
    choice.products = {false, "9", "10"};
    // As texts "9" comes after "10", and the range would be empty. The delivery note counts 10 - 4
    // = 6, as the invoice holds the other 4. The opening stock is today's 25.125, plus the 10 that
    // left on the day, less the 10 that came in later.
    EXPECT_EQ(filled(choice), "10 10 10 50|9 25.125 6 30|9 25.125 4 20|") << "numbers are compared as numbers";
    choice.products = {false, "A", "B"};
    EXPECT_EQ(filled(choice), "A1 10 10 50|");
    choice.products = {false, "9", "9"}, choice.allKinds = false;
    choice.kinds[8] = false;  // the sales
    EXPECT_EQ(filled(choice), "9 25.125 10 50|") << "without its invoice a delivery note counts in full";
    EXPECT_FALSE(choice.isComplete());

    documentWith("TRA", "4", {ten("9")}, {{"CODALENT", "01"}, {"CODALREC", "03"}});
    change("DetMovML", "DET:TIPTRAN = 'N/E'", {{"CODALENT", "02"}});  // its document names the warehouse 01
    // The invoice's 4 pieces belong to warehouse 01 and drop out.
    choice = {}, choice.products = {false, "9", "9"}, choice.warehouse = {false, "02", ""};
    EXPECT_EQ(filled(choice), "9 25.125 6 30|9 25.125 10 50|") << "the line's own warehouse, and all transfers";
}

TEST_P(Lists, ASaleSavedDuringAFillingIsNotInItAndDoesNotWait) {
    documentWith("FAC", "1", {cement});
    const auto till = database.open();
    const WorkTables work{TEMPDETMOV::description()};
    bool sold = false;
    // The function passed in is called while the filling is under way and returns true to let it
    // go on. That makes it the place to slip in a sale from another till.
    fillStockMovements({}, {june5, june5}, [&](qv::Date) {
        // exchange() returns the former value, so the sale is made at the first call and not at
        // later ones.
        if (std::exchange(sold, true)) return true;
        // For the sale the business store points to the second connection. It must be put back
        // before returning, or the filling would go on with the other till's connection.
        qv::Connection* const own = std::exchange(qv::stores().business, till.get());
        documentWith("FAC", "2", {cement});
        change("InventML", "1", {{"EXISTENCIA", -40}});
        qv::stores().business = own;
        return true;
    });
    TEMPDETMOV row;
    // One row means that the second sale was not seen.
    EXPECT_EQ(qv::View(row).count(), 1);
    ASSERT_TRUE(qv::View(row).next());
    // The stock was 0 and 40 had been sold, so the day opened with 40. Had the new stock of -40
    // slipped in, this would be 0.
    EXPECT_EQ(qv::Number(row.saldoini), 40);
}

TEST_P(Lists, TwoStationsAtOnceRaiseTheCounterByTwoAndAddTheMenuOnce) {
    documentWith("FAC", "000007", {});
    completedReportMenu();  // the station's settings are written once, before the threads share their file
    QfMenRpt row;
    // The complete menu is counted and then emptied, so both stations find it missing and try to
    // add it.
    const std::int64_t whole = qv::View(row).count();
    while (qv::View(row).next()) qv::remove(row);
    // Both sessions are made here, from the one of this thread, before the second thread starts.
    qv::Session first(qv::Session::current()), second(qv::Session::current());
    const auto station = [this](qv::Session& session) {
        // The scope makes the session the current one of its thread, and each gets a connection of
        // its own, as two real stations would have.
        const qv::Session::Scope scope(session);
        session.stores.business = session.own(database.open());
        completedReportMenu();
        ReportRun run(*reportType("Ventas"), {});
        run.set("FechaCierre", june5);
        // An exception that left a std::thread would end the whole program, so it is caught here
        // and reported as a failure.
        EXPECT_NO_THROW(closeDay(run, Closing::definitive));
    };
    std::thread other([&] { station(first); });
    // The second station runs on this thread, at the same time as the other. The results are read
    // only after join().
    station(second);
    other.join();
    EXPECT_EQ(qv::View(row).count(), whole);
    EXPECT_EQ(rows("type Ventas", "{PAR:NROCIEDEF|}"), "2");
}

TEST_P(ListRules, WrongDatesAndMissingBanksKeepTheirWindowOpen) {
    // Expects a cancelled report, so each script has to end by leaving the window with "Salir".
    const auto ask = [](const char* format, ui::Hook<void(ui::User&)> user) {
        PrintRequest request = shippedFormat(format);
        request.output = std::make_shared<Caught>();
        ui::play([&] { EXPECT_EQ(runReport({}, request), print::Outcome::cancelled); }, std::move(user));
    };
    put("DepartML", {{"CODIGO", "01"}});
    ask("Kardex", [](ui::User& u) {
        u.screen(1024, 768), u.shot("movement-options.png");
        for (const char* box : {"Todos los registros de Departamento", "Todos los Productos", "Todos los Clientes",
                                "Todos los Proveedores", "Todos los Almacenes"})
            u.click(box);
        u.shot("movement-options-open.png");
        u.click("Desde :"), u.type("01\t01\t");
        u.click("Transacciones"), u.shot("movement-options-kinds.png"), u.click("Selección"), u.screen(1366, 768);
        // 1 July is after the last day of 30 June that the fixture sets.
        u.click("Fecha Desde :"), u.type("01/07/2024"), u.click("Aceptar");
        EXPECT_EQ(u.message(), "La fecha desde no puede ser mayor a la fecha hasta.");
        u.answer("Aceptar");
        EXPECT_EQ(u.value("Desde :") + u.value("Hasta :"), "0101") << "no product limits them";
        u.click("Salir");
    });
    ask("LibroBanco", [](ui::User& u) {
        u.click("Aceptar"), u.shot("bank-month.png");
        // Without a bank the window stays open and puts the cursor where one is missing.
        EXPECT_EQ(u.focus(), "Banco Desde:");
        u.click("Salir");
    });
}

TEST_P(ListRules, AFillingThatFailsPrintsNothing) {
    documentWith("FAC", "1", {cement});
    // Without the table of document lines the filling fails in the middle of its work. The error
    // must reach the caller, and no page may have gone to the output before.
    connection->execute("DROP TABLE " + qv::sql::name(DetMovML::description()));
    PrintRequest request = shippedFormat("MovimientoPeriodo");
    const auto caught = std::make_shared<Caught>();
    request.output = caught;
    ui::play([&] { EXPECT_THROW(runReport({}, request), qv::DbError); }, [](ui::User& u) { u.click("Aceptar"); });
    EXPECT_FALSE(caught->pages);
}

TEST_P(Lists, ManyRowsOfAWorkTableFindTheirProducts) {
    std::vector<std::string> codes;
    std::vector<stored::Line> lines;
    // All codes are made before the first line takes a pointer into them. Growing the vector later
    // could move the texts.
    for (int i = 0; i < 70; ++i) codes.push_back("P" + std::to_string(100 + i));
    for (const std::string& code : codes) lines.push_back({code.c_str(), code.c_str(), 1, 1, 0});
    documentWith("FAC", "1", lines);
    const std::string head = "type Transacciones_Inventario\norder -DTM:CODPRO\nfilter ";
    // The filter is on the product's name while the rows come from the work table, so products
    // must be joined before rows are dropped.
    EXPECT_EQ(rows(head + "\"INV:DESCRIP1 > 'P167'\"", "{INV:DESCRIP1}"), "P169|P168");
    EXPECT_TRUE(rows(head + "\"DTM:CANTIDAD = 1\"", "{INV:DESCRIP1}").ends_with("|P102|P101|P100"));

    const WorkTables work{TEMPDETMOV::description()};
    MovementChoice unnumbered;
    unnumbered.ofPeriod = true;
    // Each filling adds its 70 rows to those already there, which gives 16 x 70 = 1,120 rows for
    // the same products.
    for (int i = 0; i < 16; ++i) fillStockMovements(unnumbered, {june5, june5}, [](qv::Date) { return true; });
    TEMPDETMOV row;
    InventML product;
    qv::View whole(row, TEMPDETMOV::keydtm02);
    whole.join(product, {{product.codpro, row.codpro}});
    ASSERT_TRUE(whole.next());
    EXPECT_EQ(product.descrip1, "P100");
    // Quantity and price are 1 throughout, so the sum counts the rows that found their product.
    EXPECT_EQ(whole.sums({"DTM:CANTIDAD * INV:PRECIO1"}).front(), 16 * 70);
}

TEST_P(ListRules, LabelsAskOncePerProductAndStockIsSummedOverWarehouses) {
    documentWith("FAC", "1", {cement});
    // Each stock is rounded before it is added: 1.005 becomes 1.01, and two of them 2.02 rather
    // than 2.01. Warehouse 5 lies outside the range from 01 to 02.
    change("InventML", "1", {{"EXISTENCIA", 1.005}, {"EXISTENCIA2", 1.005}, {"EXISTENCIA5", 0.5}});
    // One answer of 7 serves both rows, so the question may not come again for the same product.
    // An unknown product has a stock of 0, not an error.
    EXPECT_EQ(rows("type InventarioCodBar",
                   "{ObtCantidad(INV:CODPRO)} {CalCular_Depo(INV:CODPRO, '01', '02')} {CalCular_Depo('no', 1, 5)}",
                   {"=7", "Aceptar"}),
              "7 2.02 0|7 2.02 0");
}

TEST_P(ListRules, LabelsTellWhatTheTillTakes) {
    documentWith("FAC", "1", {cement});
    // Two tax rates are stored, 16 and 5, and the settings changed below decide which of them
    // count.
    change("InventML", "1", {{"EXISTENCIA", 1}, {"PRECIO1", 100}, {"IMPPOR", 16}, {"IMPPOR2", 5}});
    dct->precioventad = 1;
    const auto label = [] { return rows("type InventarioCodBar\nfilter \"INV:PRECIO1=100\"", "{PrecioVentaConIVA}"); };
    // 100 and 16 %. The second rate is ignored until it is switched on, and then both are reckoned
    // on the 100, for 121.
    EXPECT_EQ(label(), "116.00");
    dct->actimp2 = true;
    EXPECT_EQ(label(), "121.00");
    // With this setting no tax is added, although both rates are still stored and the second is
    // still switched on.
    dct->contriformal = true;
    EXPECT_EQ(label(), "100.00");
}

}  // namespace

}  // namespace shop::reports
