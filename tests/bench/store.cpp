/*
 * Times the record layer without windows: reading rows by key, saving documents from one till, and
 * saving from eight at once. prepare() creates the tables and the rows that the other steps look
 * up, so it runs first. Till connects a thread's work to a database, and the record calls find
 * their connection through it. In the last step each thread has its own connection and Till, and
 * they compete for the same few products and one counter.
 */
#include <atomic>
#include <thread>

#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/hispro.h"
#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace qv;

namespace {

constexpr int products = 1000, documents = 5000, lines = 20;

// The added 100,000 keeps six digits for numbers up to 899,999, so the codes have one length: P
// and 7 give P100007.
std::string code(const char* letter, int number) { return letter + std::to_string(100'000 + number); }

template <class Row, class Fill>
void fill(int count, Fill set) {
    // Sized once and never grown, so the pointers collected below stay valid until the insert.
    std::vector<Row> rows(static_cast<std::size_t>(count));
    std::vector<const Record*> all;
    int number = 0;
    for (Row& row : rows) {
        // Comes before `set`, which then changes just the fields it cares about.
        row.prime();
        set(row, number++);
        all.push_back(&row);
    }
    insert(all);
}

/** A station of the shop: its connection, and the products as they lie in a sale. */
class Till {
  public:
    // The address of `mine` is handed out, so the object must stay where it is while records are
    // read or written.
    explicit Till(Connection& connection) {
        mine.business = &connection;
        useStores(&mine);
    }
    // Sets no stores rather than the earlier ones, so two of these must not overlap in one thread.
    ~Till() { useStores(nullptr); }

    /** Stock and statistics in one order for all, then the counter, the header and its lines. */
    void save(int till, int number) {
        // Till 3 with document 7 gives C130007. Numbers below 10,000 keep the tills apart.
        const std::string control = code("C", till * 10'000 + number);
        std::vector<InventML> stock(lines);
        std::vector<HisPro> month(lines);
        std::vector<Adjustment> sold, sums;
        for (int i = 0; i < lines; ++i) {
            const auto at = static_cast<std::size_t>(i);
            // Twenty different products out of the first 50, since 7 and 50 share no factor. Till
            // 1 with document 2 begins at 85 % 50 = 35, then takes 42, 49 and 6. So few products
            // make the tills meet on the same rows.
            stock[at].codpro = month[at].codpro = code("P", (number * 37 + till * 11 + i * 7) % 50);
            // The year and month that prepare() has stored; another pair would find no row.
            month[at].anioh = 2026;
            month[at].mesh = 5;
            get(stock[at], InventML::keyinv01);
            get(month[at], HisPro::keyhpr01);
            // Points into `stock`, whose size is fixed above, so the pointer holds until the
            // transaction.
            sold.push_back({&stock[at], {{stock[at].existencia, -1}}});
            sums.push_back({&month[at], {{month[at].canventa, 1}, {month[at].montoventa, Number::of("12.50")}}});
        }
        ParameML par;
        par.control = 1;
        get(par, ParameML::keypar01);
        inTransaction([&] {
            adjust(sold);
            adjust(sums);
            // All the tills change this one row. On MariaDB its lock lasts until the commit, so
            // taking it after stock and statistics shortens the wait of the others.
            adjust(par, {{par.contadorcontrol, 1}});
            CpdocuML head;
            head.prime();
            head.control = control;
            head.numref = std::to_string(par.contadorcontrol);
            insert(head);
            fill<DetMovML>(lines, [&](DetMovML& line, int i) {
                line.control = control;
                // The index of the line makes the value different within the document, as in
                // C130007-0 and C130007-1.
                line.fechora = control + "-" + std::to_string(i);
                line.codpro = stock[static_cast<std::size_t>(i)].codpro;
            });
        });
    }

  private:
    Stores mine;
};

void prepare(Connection& connection) {
    const Table* const tables[] = {&CpdocuML::description(), &DetMovML::description(), &InventML::description(),
                                   &HisPro::description(), &ParameML::description()};
    for (const Table* table : tables) createTable(connection, *table);
    const Till till(connection);
    fill<InventML>(products,
                   [](InventML& row, int i) { row.codpro = code("P", i), row.descrip1 = "Producto " + code("", i); });
    fill<HisPro>(products, [](HisPro& row, int i) { row.codpro = code("P", i), row.anioh = 2026, row.mesh = 5; });
    fill<CpdocuML>(documents, [](CpdocuML& row, int i) {
        row.control = code("D", i);
        row.numref = std::to_string(i);
        row.codigo = code("V", i % 300);
        row.montotot = Number(i, 2);
    });
    // The row that save() looks up with control 1; the columns not named take their defaults.
    connection.execute(std::string("INSERT INTO ") + ParameML::description().stored + " (CONTROL) VALUES (1)");
}

void reading(Connection& connection, const std::string& where) {
    const Till till(connection);
    CpdocuML cpd;
    const int rows = 2000;
    int found = 0;
    const double took = bench::milliseconds([&] {
        for (int i = 0; i < rows; ++i) {
            // Every second document, the last being number 3,998, which lies within the 5,000
            // stored.
            cpd.control = code("D", i * 2);
            found += get(cpd, CpdocuML::keycpd01);
        }
    });
    // Milliseconds for all rows become microseconds for one: 100 ms over 2,000 rows are 50 µs.
    bench::figure(where + "row by key, 177 columns", took * 1000 / rows, "µs");
    // The work is repeated five times and `found` adds up over all of them, so a full result is
    // 10,000.
    if (found != rows * 5) bench::figure("rows are missing", found, "");
}

void saving(const tests::Database& database, const std::string& where) {
    const auto connection = database.open();
    // Runs on through the repetitions, since a second round with the same numbers would repeat the
    // control codes.
    std::atomic<int> next = 0;
    double longest = 0;
    const int count = 100;
    {
        Till till(*connection);
        // One save ahead of the clock, so that what is done just once per connection is left out
        // of the figure.
        till.save(0, next++);
        const double took = bench::milliseconds(
            [&] {
                for (int i = 0; i < count; ++i) till.save(0, next++);
            },
            2);
        bench::figure(where + "save a document of 20 lines", took / count, "ms", "50");
    }
    std::vector<std::thread> tills;
    // One place for each thread, made before they start, so each writes its own without a lock.
    std::vector<double> waits(8);
    const double all = bench::milliseconds(
        [&] {
            // `station` is captured by value because the loop changes it while the threads run.
            // The other captures outlive them, as the threads are joined below.
            for (int station = 1; station <= 8; ++station)
                tills.emplace_back([&, station] {
                    const auto own = database.open();
                    Till till(*own);
                    double& wait = waits[static_cast<std::size_t>(station - 1)];
                    for (int i = 0; i < count; ++i)
                        wait = std::max(wait, bench::milliseconds([&] { till.save(station, i); }, 1));
                });
            for (std::thread& till : tills) till.join();
        },
        1);
    for (const double wait : waits) longest = std::max(longest, wait);
    // 800 documents over the whole time, connecting included: 4,000 ms would be 200 a second.
    bench::figure(where + "8 tills at once: documents a second", 8 * count / all * 1000, "");
    bench::figure(where + "8 tills at once: longest save", longest, "ms", "200");
}

void measure(const tests::Database& database, const std::string& where) {
    const auto connection = database.open();
    prepare(*connection);
    reading(*connection, where);
    saving(database, where);
}

}  // namespace

static const bench::Part part("store", [] {
    const tests::Database file(Dialect::sqlite);
    measure(file, "SQLite: ");
    // Declared before the database that uses its settings, and therefore stopped after it.
    const tests::MariaDb server(true);
    const tests::Database database(server.settings());
    measure(database, "MariaDB: ");
});
