/*
 * Times the making of a new company database and the numbering of documents, once embedded and
 * once on a server. One connection serves the measures in turn, except for the stations, which are
 * four threads with a connection each on the same database. The creation has to come first, as the
 * later figures need its tables and first rows.
 */
#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/numbers.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/bench/bench.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace shop;

namespace {

/** Four stations that save documents at once; answers the longest wait for one. */
double stations(const tests::Database& database) {
    std::vector<std::thread> all;
    std::atomic<double> longest = 0;
    for (int station = 0; station < 4; ++station)
        all.emplace_back([&] {
            const std::unique_ptr<qv::Connection> connection = database.open();
            qv::Stores own;
            own.business = connection.get();
            qv::useStores(&own);
            for (int i = 0; i < 100; ++i) {
                // With one run the median is that run itself, so no slow save is hidden from the
                // longest wait.
                const double took = bench::milliseconds(
                    [] {
                        CpdocuML cpd;
                        cpd.prime();
                        cpd.control = GETNUMCONTROL();
                        // The document's number is drawn in the same transaction as its insert,
                        // while the control key is fetched before it.
                        qv::inTransaction([&] {
                            cpd.numref = std::to_string(nextNumber(&ParameML::nroinifac));
                            qv::insert(cpd);
                        });
                    },
                    1);
                // A failed exchange loads the present value into known. With 12 stored and 15
                // took, another thread may put 18 there first; then 15 > 18 is false and the loop
                // ends.
                for (double known = longest; took > known && !longest.compare_exchange_weak(known, took);) continue;
            }
            // The stores are a local of this thread, so they are given up before they go out of
            // scope.
            qv::useStores(nullptr);
        });
    for (std::thread& station : all) station.join();
    return longest;
}

void measure(qv::Dialect dialect, const std::string& name, const char* creation) {
    const tests::Database database(bench::durableServer(dialect));
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores own;
    own.business = own.station = own.work = connection.get();
    qv::useStores(&own);
    // One run only, as the tables can be created just once.
    const double made = bench::milliseconds(
        [&] {
            qv::inTransaction(*connection, [&] {
                for (const qv::Table* table : qv::allTables())
                    if (table->place != qv::Place::work) qv::createTable(*connection, *table);
            });
            firstRows();
        },
        1);
    bench::figure(name + ": new database with first rows", made, "ms", creation);
    bench::figure(name + ": first rows, all there", bench::milliseconds(firstRows), "ms", "20");
    bench::figure(name + ": control key", bench::milliseconds([] { GETNUMCONTROL(); }, 50), "ms", "5");
    bench::figure(name + ": longest save of four stations", stations(database), "ms", "200");
    qv::useStores(nullptr);
}

const bench::Part part("company", [] {
    *dct;  // shared from here on
    measure(qv::Dialect::sqlite, "embedded", "1000");
    measure(qv::Dialect::mariadb, "server", "10000");
});

}  // namespace
