// Every procedure that a library registers, opened by somebody who does not know it.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <optional>
#include <set>

#include "data/company/company.h"
#include "data/menu/menu.h"
#include "data/tables/ventasabiertas.h"
#include "pos/rules/till_kinds.h"
#include "reports/administrator.h"
#include "tests/stories/every_window/hasty_user.h"
#include "tests/stories/every_window/visitor.h"
#include "tests/stories/new_shop.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

namespace shop::mainprog {
namespace {

namespace fs = std::filesystem;
using tests::numberFrom;

/** These two end the main window, whose own tests run them. */
const std::set<std::string> ofTheFrame = {"SALIR", "CAMBIOUSUARIO"};

/** What is typed in these names a server, a device or a program, which a random user must not reach. */
bool reachesOutside(const std::string& name) {
    // Just the random run leaves these out. The other suites open them as well.
    return name.starts_with("UPDATEPARAESTACION") || name.starts_with("SMS_") || name == "FACTURAELECTRONICACONFIG";
}

// One opening of a procedure. The same name may occur more than once with different contexts, as
// when menu rows share a procedure.
struct Call {
    std::string name;
    Context context;
};

// Walks the menu depth first, so the rows below a row come before it. A row without a procedure
// adds nothing of its own. Names are put in upper case, so that calls() can compare them with the
// registered ones.
void addCalls(const std::vector<MenuRow>& rows, std::vector<Call>& calls) {
    for (const MenuRow& row : rows) {
        addCalls(row.rows, calls);
        if (!row.procedure.empty()) calls.push_back({qv::upper(row.procedure), row.context});
    }
}

// `name` becomes the last part of the test's name, and `full` decides whether SetUp() calls
// fill().
struct ShopKind {
    const char* name;
    qv::Dialect dialect;
    bool full;
};

std::uint32_t seed() { return static_cast<std::uint32_t>(numberFrom("QUORVIS_RANDOM_SEED", 1)); }

// Registered while globals are initialised, before any test runs. GoogleTest owns the environment
// and deletes it. The seed is part of the name, so seed 7 gives "every_window/seed7".
const auto* const program =
    testing::AddGlobalTestEnvironment(new tests::MainProgram("every_window/seed" + std::to_string(seed())));

// Each test gets a new shop in SetUp(), and the fixtures derived from this one inherit that. They
// are classes of their own so that each can be instantiated with its own kinds of shop.
class EveryWindow : public testing::TestWithParam<ShopKind> {
  protected:
    void SetUp() override {
        opened_.emplace(GetParam().dialect, "pais=507\nEstacion=01\nIVAA=16\nIVAB=8\nIVAC=31\n");
        ParameML par = company();
        par.feccierre = qv::Date(2026, 2, 28);
        qv::update(par);
        opened_->signIn(Shop::rules().date);  // always the same day
        // Fails early if today's date does not follow the one signed in with, which would make the
        // pages change from day to day.
        EXPECT_EQ(qv::Date::today().month(), 3);
        if (GetParam().full) fill();
        // Throws away what the preparation logged, so that a test sees just its own entries.
        takeLog();
    }

    /** Products, a seller, and a customer who has bought for cash and on credit. */
    static void fill() {
        // P1 costs 10 and P60 costs 600. Odd numbers are taxed at 16 and even ones at 8, two of
        // the rates set above.
        for (int i = 1; i <= 60; ++i) Shop::add(Shop::product("P" + std::to_string(i), 10 * i, 500, i % 2 ? 16 : 8));
        Vendedores ven;
        // Comes before the customer, whose codven names this seller.
        ven.codven = "V1", ven.nombre = "Luis";
        qv::insert(ven);
        ProCliML pro;
        pro.prime();
        pro.tipreg = docSide::customer;
        pro.codigo = "C1", pro.nombre = "Ana Pérez", pro.rif = "J-1", pro.codven = "V1";
        pro.percredito = true;
        pro.precio = 1;
        qv::insert(pro);
        sell(6);
    }

    // Sales alternate, beginning with 0 as the last argument and then 60, so the six of fill() are
    // three of each.
    static void sell(int sales) {
        for (int sale = 0; sale < sales; ++sale) {
            Draft draft(SaleKind::invoice, Shop::rules());
            Shop::welcome(draft);
            draft.put(Shop::typed(draft, "P1", 3));
            draft.put(Shop::typed(draft, "P2", 1));
            FiscalTill::payAndSave(draft, sale % 2 ? 60 : 0);
        }
    }

    /** Each row of the menu with what it passes on, then the procedures that the menu does not show. */
    std::vector<Call> calls() const {
        // Menu rows go first because they carry a context. A registered name is added with an
        // empty one only if no row has it already.
        std::vector<Call> all;
        addCalls(menuOf(opened_->user, company(), reports::completedReportMenu()).bar, all);
        for (const std::string& name : procedureNames())
            if (std::ranges::find(all, name, &Call::name) == all.end()) all.push_back({name, {}});
        std::erase_if(all, [](const Call& call) { return ofTheFrame.contains(call.name); });
        return all;
    }

    // Reading also deletes the file, so the next call returns just what was logged in between. No
    // file counts as an empty log, and removing it then does no harm.
    static std::string takeLog() {
        const fs::path file = host::configFolder() / "Quorvis.log";
        const std::string log = host::readFile(file).value_or("");
        fs::remove(file);
        return log;
    }

    std::optional<tests::NewShop> opened_;
};

TEST_P(EveryWindow, OpensAndIsLeftByKeyboardWithNothingInTheLog) {
    int opened = 0;
    for (const Call& call : calls()) {
        SCOPED_TRACE(call.name + " " + call.context.reporte);
        // The sum is what the check at the end relies on.
        EXPECT_NO_THROW(opened += tests::openAndLeave([&] { runAllowed(call.name, call.context); }));
        // Checked after each procedure, so that the trace names the one that logged something.
        EXPECT_EQ(takeLog(), "");
    }
    // Without this the test would also pass if hardly any procedure opened a window.
    EXPECT_GT(opened, 100);
}

// QUORVIS_RANDOM_ONLY narrows it, as below.
TEST_P(EveryWindow, TakesNothingElseForAnUnknownCodeAndStepsBackFromItsLaterPages) {
    // The other kinds of shop pass here at once, without opening anything.
    if (!GetParam().full || GetParam().dialect != qv::Dialect::sqlite) return;
    const char* const only = std::getenv("QUORVIS_RANDOM_ONLY");
    for (const Call& call : calls()) {
        if (only && call.name.find(only) == std::string::npos) continue;
        SCOPED_TRACE(call.name);
        // Declared outside the macro, so that it can still be read below. It stays empty if the
        // call throws.
        std::set<std::string> mistakes;
        EXPECT_NO_THROW(mistakes = tests::hurriedMistakes(call.name, [&] { runAllowed(call.name, call.context); }));
        for (const std::string& mistake : mistakes) ADD_FAILURE() << mistake;
    }
}

/** Names as long as their fields, and amounts of hundreds of millions: an everyday price in some countries. */
void enlargeEverything() {
    // The row passed in serves as the cursor of the walk. Since each row is updated before the
    // next is sought, `enlarge` must not touch the fields of the key that `order` names.
    const auto lengthen = [](auto row, qv::KeyNo order, auto enlarge) {
        for (bool more = qv::first(row, order); more; more = qv::next(row, order)) {
            enlarge(row);
            qv::update(row);
        }
    };
    const std::string name =
        "Ferretería y Materiales de Construcción Nuestra Señora del Carmen de Bolívar, Sociedad Anónima";
    lengthen(InventML(), InventML::keyinv01, [&](InventML& inv) {
        inv.descrip1 = name.substr(0, 60);
        // All three prices get the nine digits, so a window shows a wide number whichever of them
        // it takes.
        inv.precio1 = inv.precio2 = inv.precio3 = 256'789'012;
        inv.costopro = inv.costoact = 198'765'432;
    });
    lengthen(ProCliML(), ProCliML::keypro01,
             [&](ProCliML& pro) { pro.nombre = name, pro.direcc1 = name.substr(0, 40); });
    lengthen(Vendedores(), Vendedores::keyven01, [&](Vendedores& ven) { ven.nombre = name.substr(0, 40); });
    lengthen(Almacen(), Almacen::keyalm01, [&](Almacen& alm) { alm.nombre = name.substr(0, 60); });
}

/** Names give way to numbers and captions, and so do the samples of texts in the designer's list of data. */
bool isLongText(std::string_view text) {
    // fill() makes six sales and the page test two more, which agrees with the invoice number 8
    // here. Whoever changes either count has to look at this text too.
    return text.find("Ferretería") != text.npos || text.ends_with("Factura 000008") || text.ends_with("20260310");
}

class EveryPage : public EveryWindow {
  protected:
    /** A barcode at the third rate, and a user who sells in the clinic too. */
    void widenTheShop() {
        // Added before everything is enlarged, so that it gets the long name and the high price
        // too. leaveUnfinishedSales() needs this code, so this function must have run before it.
        Shop::add(Shop::product("7591001000017", 10, 500, 31));
        enlargeEverything();
        opened_->user.serfactura = opened_->user.serpresup = opened_->user.serdevfac = true;
        qv::update(opened_->user);
    }

    /** Selling windows open with a sale that a crash left behind, so that they have lines and sums to show. */
    static void leaveUnfinishedSales(bool clinic) {
        SaleRules rules = Shop::rules();
        rules.payer = clinic;
        for (const SaleKind kind : {SaleKind::invoice, SaleKind::deliveryNote, SaleKind::quote, SaleKind::order}) {
            // The draft goes out of scope without being saved or discarded, which leaves it
            // unfinished.
            Draft draft(kind, rules);
            Shop::welcome(draft);
            for (const char* code : {"P1", "P2", "7591001000017"}) draft.put(Shop::typed(draft, code, 3));
        }
        VentasAbiertas vab;
        // Clears proceso in all open sales, older ones included, as the last step in making them
        // look abandoned.
        for (bool more = qv::first(vab, {}); more; more = qv::next(vab, {})) vab.proceso = 0, qv::update(vab);
    }
};

// QUORVIS_PAGES=folder keeps a picture of each page. QUORVIS_RANDOM_ONLY narrows it, as below.
TEST_P(EveryPage, HasRoomForItsCaptionsAndNumbers) {
    widenTheShop();
    // After the prices have been raised, so that these two sales carry large sums.
    sell(2);
    const char* const pictures = std::getenv("QUORVIS_PAGES");
    const char* const only = std::getenv("QUORVIS_RANDOM_ONLY");
    for (const int width : {1024, 1366}) {
        // Collected for each width, so a text that is cut in many windows is reported once per
        // width.
        std::set<std::string> cut;
        // With QUORVIS_PAGES=out the pictures go to out/1024 and out/1366. An empty path stands
        // for no pictures.
        const tests::Sheet sheet{width, 768, pictures ? pictures + ("/" + std::to_string(width)) : ""};
        // A copy, since the context may be changed below.
        for (Call call : calls()) {
            if (only && call.name.find(only) == std::string::npos) continue;
            SCOPED_TRACE(call.name);
            // Tills are among the names that begin with FACTURACION, so they come in here too. The
            // sales are left anew for each such window, because an earlier one may have used them
            // up.
            if (const bool till = call.name.starts_with("FACTURACIONCONPOS"); call.name.starts_with("FACTURACION")) {
                leaveUnfinishedSales(call.name.starts_with("FACTURACIONCONCONS"));
                if (!call.context.movimiento) call.context.movimiento = 1;
                dct->actcliente = dct->actvendedor = dct->actdeposito = !till;  // a till has no fields for them
                dct->valcliente = "C1", dct->valvendedor = "V1", dct->valdeposito = "01";
            }
            // Rows that share a procedure differ in their report, which keeps their names apart.
            const std::string name = call.name + (call.context.reporte.empty() ? "" : "-" + call.context.reporte);
            EXPECT_NO_THROW(cut.merge(tests::cutTexts(name, [&] { runAllowed(call.name, call.context); }, sheet)));
        }
        for (const std::string& text : cut)
            if (!isLongText(text)) ADD_FAILURE() << width << ": " << text;
    }
}

// Adds nothing but a name, which gives the random run its own parameters and lets a filter pick
// it.
class AnyWindow : public EveryWindow {};

// A long run: QUORVIS_RANDOM_STEPS=500 QUORVIS_RANDOM_SEED=7 test_every_window --gtest_filter='*AnyWindow*'
// QUORVIS_RANDOM_ONLY=FACTURA keeps him to the procedures with that in their name.
// The log is shown and not judged, since a random user earns refusals: he prints, and there is no printer.
TEST_P(AnyWindow, OutlivesRandomKeysAndClicks) {
    const int steps = numberFrom("QUORVIS_RANDOM_STEPS", 6);
    const char* const only = std::getenv("QUORVIS_RANDOM_ONLY");
    // Leaves room for a thousand procedures between two seeds: seed 7 starts at 7001 and seed 8 at
    // 8001.
    std::uint32_t dice = seed() * 1000;
    for (const Call& call : calls()) {
        // Counted before anything is skipped, so a procedure keeps its number when the run is
        // narrowed to it and a failure can be repeated alone.
        ++dice;
        if (reachesOutside(call.name) || (only && call.name.find(only) == std::string::npos)) continue;
        // The temporary stream closes at the end of the statement, so the name is written before
        // the procedure starts.
        std::ofstream(Till::file("last_procedure.txt")) << call.name << '\n';  // tells where a crash happened
        SCOPED_TRACE(call.name);
        EXPECT_NO_THROW(tests::useAtRandom([&] { runAllowed(call.name, call.context); }, dice, steps));
        if (const std::string log = takeLog(); !log.empty()) std::cout << call.name << ": " << log << std::flush;
    }
}

// Compares what the database holds after a hasty user has worked with what he meant to enter.
// lastLine() marks where the lines ended before he began, and soldAfter() reads those beyond it.
// Counts are read from the products instead.
class AnyHaste : public EveryWindow {
  protected:
    // Gives 0 when there are no lines yet.
    static std::int64_t lastLine() {
        std::int64_t last = 0;
        DetMovML det;
        for (qv::View lines(det); lines.next();) last = std::max(last, det.rid);
        return last;
    }
    /** The lines that were written after this one, as a hasty user tells of them. */
    static tests::Work soldAfter(std::int64_t last) {
        // Being sorted by that key, the sales come out in the order they were made, which matters
        // because they are compared as a sequence.
        std::map<std::string, tests::Pieces> documents;  // by control key, which follows the time
        DetMovML det;
        for (qv::View lines(det); lines.next();)
            if (det.rid > last)
                documents[det.control.str()][det.codpro.str()] += static_cast<int>(qv::Number(det.cantidad).whole());
        tests::Work found;
        for (const auto& [control, pieces] : documents) {
            CpdocuML cpd;
            cpd.control = control;
            // Lines whose document is not found here belong to a stock movement and are taken as
            // `meant`. Each such document replaces the one before it, so a place should leave one
            // at most.
            if (!qv::get(cpd)) {
                found.meant = pieces;
                continue;
            }
            found.sales.emplace_back(cpd.codigo.str(), pieces);
            int count = 0;
            for (const auto& [code, some] : pieces) count += some;
            // All products here cost 10, which is 11.60 with 16 % tax. Less 10 % it is 9, and
            // 10.44 with tax, so three pieces cost this buyer 31.32.
            const qv::Number each = qv::Number::of(cpd.codigo == frequentBuyer ? "10.44" : "11.60");
            EXPECT_EQ(cpd.montotot, each * count) << cpd.codigo.str();
        }
        return found;
    }
    /** His usual discount is 10 %. */
    static constexpr auto frequentBuyer = "C9";
    static void addFrequentBuyer() {
        ProCliML pro;
        pro.prime();
        pro.tipreg = docSide::customer;
        pro.codigo = frequentBuyer, pro.nombre = "Rosa Díaz", pro.rif = "J-9", pro.codven = "V1";
        pro.precio = 1;
        // This is the discount that the 10.44 in soldAfter() counts on.
        pro.aplicadstofac = true, pro.pormaxdesglo = 10;
        qv::insert(pro);
    }
    static tests::Pieces counted() {
        tests::Pieces pieces;
        InventML inv;
        // Products without a count are left out rather than listed with 0, since a map with an
        // additional entry would not be equal.
        for (qv::View goods(inv); goods.next();)
            if (inv.conteo1 != 0) pieces[inv.codpro.str()] = static_cast<int>(qv::Number(inv.conteo1).whole());
        return pieces;
    }
};

// QUORVIS_RANDOM_STEPS, QUORVIS_RANDOM_SEED and QUORVIS_RANDOM_ONLY as above.
TEST_P(AnyHaste, EndsInWhatWasMeant) {
    const std::vector<std::string> codes{"7591000000017", "7591000000024", "SAL-01", "ACE-002", "NO-0003"};
    // One price for all, so that the expected total depends on the number of pieces alone.
    for (const std::string& code : codes) Shop::add(Shop::product(code, 10, 900'000));
    dct->actcliente = dct->actvendedor = dct->actdeposito = false;
    dct->valcliente = "C1", dct->valvendedor = "V1", dct->valdeposito = "01", dct->valprecio = 1;
    dct->canautomat = true;
    dct->actdesctoglobal = true;
    addFrequentBuyer();
    opened_->user.serfactura = true;
    qv::update(opened_->user);
    Context sale;
    sale.movimiento = 1;
    // `header` holds what is typed ahead of the lines, and `counts` says that the result is read
    // with counted() instead of soldAfter().
    struct Place {
        const char* procedure;
        std::vector<std::string> header;
        bool counts = false;
    };
    std::vector<Place> places{
        {"FACTURACIONCONINFO_EIP", {"C1\n"}},          {"FACTURACIONCONCONSULTORIOS_FORM", {"C1\n"}},
        {"CARGOS_BRW", {"\n", "1\n", "\n", "Rosa\n"}}, {"DESCARGOS_BRW", {"\n", "1\n", "\n", "Rosa\n"}},
        {"TRASLADOS", {"1\n", "2\n", "Rosa\n"}},       {"CARGOS_GYM_BRW", {"1\n", "Rosa\n"}},
        {"DESCARGOS_GYM_BRW", {"1\n", "Rosa\n"}},      {"INVENTARIOCONTEO1_BRW", {"\n"}, true}};
    // Tills have no header, which also turns the customer field off for them below.
    for (const pos::TillKind& till : pos::tillKinds()) places.push_back({till.name, {}});
    const char* const only = std::getenv("QUORVIS_RANDOM_ONLY");
    std::uint32_t dice = seed() * 1000;
    for (const Place& place : places) {
        ++dice;
        const std::string name = place.procedure;
        if (only && name.find(only) == std::string::npos) continue;
        SCOPED_TRACE(name);
        // Taken before the window opens, or lines of his own would pass for old ones.
        const std::int64_t last = lastLine();
        dct->actcliente = name.starts_with("FACTURACIONCON") && !place.header.empty();
        tests::Workplace workplace{[&] { runAllowed(name, sale); }, codes, place.header, place.counts};
        if (qv::upper(name).starts_with("FACTURACION"))
            workplace.customer = "C1", workplace.otherCustomer = frequentBuyer;
        tests::Work work, found;
        // The callback fills `found`, so workInHaste() decides when the database is read. If it
        // throws, `work` stays empty.
        EXPECT_NO_THROW(work = tests::workInHaste(workplace, dice, numberFrom("QUORVIS_RANDOM_STEPS", 6), [&] {
                            if (place.counts)
                                found.meant = counted();
                            else
                                found = soldAfter(last);
                        }));
        // The story is printed with a difference, to show what he did to get there.
        EXPECT_EQ(found.meant, work.meant) << work.story;
        EXPECT_EQ(found.sales, work.sales) << work.story;
    }
}

// GoogleTest appends this to the test's name, so it must be unique within a suite and hold just
// letters, digits and underscores.
const auto nameOf = [](const auto& info) { return info.param.name; };
INSTANTIATE_TEST_SUITE_P(, EveryWindow,
                         testing::Values(ShopKind{"EmptyOnSQLite", qv::Dialect::sqlite, false},
                                         ShopKind{"FullOnSQLite", qv::Dialect::sqlite, true},
                                         ShopKind{"FullOnMariaDB", qv::Dialect::mariadb, true}),
                         nameOf);
INSTANTIATE_TEST_SUITE_P(, EveryPage, testing::Values(ShopKind{"FullOnSQLite", qv::Dialect::sqlite, true}), nameOf);
INSTANTIATE_TEST_SUITE_P(, AnyHaste, testing::Values(ShopKind{"FullOnSQLite", qv::Dialect::sqlite, true}), nameOf);
INSTANTIATE_TEST_SUITE_P(, AnyWindow,
                         testing::Values(ShopKind{"FullOnSQLite", qv::Dialect::sqlite, true},
                                         ShopKind{"FullOnMariaDB", qv::Dialect::mariadb, true}),
                         nameOf);

}  // namespace
}  // namespace shop::mainprog
