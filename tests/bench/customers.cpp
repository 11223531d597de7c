/*
 * Times the invoice lists, the sums of a month and the change of a customer's code among 500,000
 * invoices, on SQLite and then on MariaDB. The rows are made in batches by one rule, so numbers,
 * dates and customers follow from a row's index, and the measures count on that. The code change
 * comes last, since it rewrites documents that the other measures read.
 */
#include "data/customers/codes.h"

#include <set>

#include "data/documents/documents.h"
#include "data/documents/summary.h"
#include "data/tables/cajam.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "reports/reprint.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::reports;

namespace {

constexpr int documents = 500'000, aDay = 334;  // 10,000 in 30 days, the last ones today
constexpr int own = 100;                        // each hundredth is of customer C1 and has five lines

template <class Row>
void store(const std::vector<Row>& rows) {
    // Holds pointers into the caller's rows, which must stay in place until the insert is done.
    std::vector<const qv::Record*> all;
    for (const Row& row : rows) all.push_back(&row);
    qv::insert(all);
}

/** Invoices, each with its payment in the register. */
void fill(int from, int to) {
    std::vector<CpdocuML> headers;
    std::vector<CajaM> payments;
    std::vector<DetMovML> lines;
    for (int i = from; i < to; ++i) {
        // The reference holds until headers grows again. Payments and lines are other vectors, so
        // adding to them does not disturb it.
        CpdocuML& cpd = headers.emplace_back();
        cpd.numref = std::to_string(100'000 + i), cpd.controldoc = cpd.control = "K" + cpd.numref;
        // Index 499,999 gives 0 days back, 499,665 gives 1, and index 0 gives 499,999 / 334 =
        // 1,497.
        cpd.tipreg = 1, cpd.tiptran = "FAC", cpd.fecemis = qv::Date::today() - (documents - 1 - i) / aDay;
        // Index 1,234 gives 2 + 237, customer C239. The others run from C2 to C998, so C1 has just
        // the hundredths: 5,000 invoices.
        cpd.codigo = "C" + std::to_string(i % own ? 2 + i % 997 : 1), cpd.nombre = "Cliente " + cpd.codigo;
        cpd.montosub = 100, cpd.montoimp = 7, cpd.montopagf = cpd.montotot = 107;
        CajaM& cam = payments.emplace_back();
        cam.control = cpd.control, cam.codigo = cpd.codigo, cam.tiptran = cpd.tiptran, cam.numdoc = cpd.numref;
        for (int line = 0; line < 5 && i % own == 0; ++line) {
            DetMovML& det = lines.emplace_back();
            det.control = cpd.control, det.codigo = cpd.codigo, det.tipreg = 1, det.tiptran = cpd.tiptran;
            det.codpro = "P" + std::to_string(line), det.fechora = cpd.numref + det.codpro;
        }
    }
    // One transaction for a batch: 5,000 invoices, 5,000 payments and 50 × 5 = 250 lines.
    qv::inTransaction([&] { store(headers), store(payments), store(lines); });
}

/** Until the window is painted and waits for the user; then what he does in it. */
void window(const std::string& name, const Hook<void()>& open, const Hook<void(User&)>& act,
            const char* target = "50") {
    std::vector<double> times;
    for (int run = 0; run < 3; ++run) {
        const auto start = std::chrono::steady_clock::now();
        play([&] { open(); },
             [&](User& u) {
                 // What the user does comes before the painting, so both are in the time; the
                 // closing is not.
                 act(u), u.shot("");
                 const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
                 times.push_back(took.count());
                 u.press(key::Esc);
             });
    }
    bench::figure(name, bench::median(times), "ms", target);
}

void measure(const tests::Database& database, const std::string& on) {
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    // A set, because a table may have more than one column with a customer's code and can be
    // created only once.
    std::set<std::string> names{"ProCliML"};
    for (const CustomerColumn& column : customerCodes()) names.insert(column.table);
    for (const std::string& name : names) qv::createTable(*connection, *qv::findTable(name));
    for (int i = 0; i < documents; i += 5000) fill(i, i + 5000);
    ProCliML pro;
    pro.tipreg = 1, pro.codigo = "C1", pro.nombre = "Ana";
    qv::insert(pro);

    const auto pick = [] {
        CpdocuML cpd;
        SeleccFactura(cpd);
    };
    window("500,000 invoices to copy from: opened" + on, pick, [](User&) {});
    window("  opened, all of them counted for the scroll bar" + on, pick, [](User& u) { u.shot(""), u.rows(); }, "");
    // Numbers start at 100,000, so 599000 is index 499,000, near the end of the list.
    window("  opened, and a number found" + on, pick, [](User& u) { u.press(key::Alt + 'B'), u.type("599000\n"); }, "");
    window(
        "  opened to print again, two days listed" + on, [] { ReimprimeFactura_Brw(); },
        [](User& u) { u.click("Facturas"); });
    window(
        "  the same, those on hold" + on, [] { ReimprimeFactura_Brw(); }, [](User& u) { u.click("Facturas/Espera"); });
    // Both ends count: 30 days of 334 invoices are 10,020.
    const auto month = [] { summaryOf(1, qv::Date::today() - 29, qv::Date::today()); };
    bench::figure("sums of a month of 10,000 among them" + on, bench::milliseconds(month), "ms", "200");
    bench::figure("a customer is found to have none" + on, bench::milliseconds([] { customerKept("X"); }, 2), "ms");
    // Each run turns the code back or forth, C1 to NEW and then NEW to C1, so both runs find the
    // same 5,000 documents and the data end as they began.
    const auto change = [code = std::string("C1")]() mutable {
        const std::string next = code == "C1" ? "NEW" : "C1";
        changeCustomerCode(code, next);
        code = next;
    };
    bench::figure("new code for 5,000 documents, 25,000 lines" + on, bench::milliseconds(change, 2), "ms", "3000");
    qv::Session::current().stores = {};
}

}  // namespace

static const bench::Part part("customers", [] {
    measure(tests::Database(qv::Dialect::sqlite), ", SQLite");
    // Declared on its own so that the server outlives the database made from its settings.
    const tests::MariaDb server(true);
    measure(tests::Database(server.settings()), ", MariaDB");
});
