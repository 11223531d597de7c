/*
 * Times the customer picker over 100,000 stored parties, on SQLite and then on MariaDB. measure()
 * fills a new database, makes it the session's business store and drives the window through
 * play(), where a scripted user presses the keys. Opening is timed as a whole; paging and
 * searching are timed inside one open window.
 */
#include <array>

#include "data/lookups/lookups.h"
#include "data/tables/procliml.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;

namespace {

constexpr int count = 100'000;

void fill() {
    constexpr std::array names{"Ana", "Beto", "Carla", "Darío", "Elena", "Fermín", "Gloria", "Hugo", "Iván", "Julia"};
    constexpr std::array families{"Quintero", "Samudio", "Ortega", "Núñez", "Peralta", "Ríos", "Sánchez"};
    std::vector<ProCliML> rows(1000);
    std::vector<const qv::Record*> pointers;
    // The same 1,000 rows are primed once and overwritten for each batch; the vector keeps its
    // size, so the pointers stay valid.
    for (ProCliML& row : rows) row.prime(), pointers.push_back(&row);
    qv::inTransaction([&] {
        for (int i = 0; i < count; i += 1000) {
            for (int j = i; j < i + 1000; ++j) {
                ProCliML& row = rows[static_cast<std::size_t>(j - i)];
                // One row in twenty is a supplier, which leaves 95,000 customers.
                row.tipreg = j % 20 != 0;  // the others are suppliers
                row.codigo = "C-" + std::to_string(100'000 + j);
                // 7919 shares no factor with 100,000, so each number from 0 to 99,999 occurs once,
                // in scattered order: row 1 ends in 7919, row 2 in 15838.
                row.nombre = std::string(names[j % names.size()]) + " " + families[j % families.size()] + " " +
                             std::to_string(j * 7919 % count);
            }
            qv::insert(pointers);
        }
    });
}

void measure(qv::Dialect dialect) {
    const tests::Database database(dialect);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    qv::createTable(*connection, ProCliML::description());
    fill();

    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    ProCliML pro;
    const auto open = [&](const Hook<void(User&)>& work) {
        play([&] { SelecClientes(Request::Select, pro); },
             [&](User& u) {
                 u.shot("");
                 work(u);
                 u.press(key::Esc);
             });
    };
    bench::figure("100,000 customers to choose from: opened and closed" + on,
                  bench::milliseconds([&] { open([](User&) {}); }), "ms", "50");
    open([&](User& u) {
        const auto figure = [&](const char* name, const char* target, const Hook<void()>& act) {
            bench::figure(name + on, bench::milliseconds([&] { act(), u.shot(""); }, 3), "ms", target);
        };
        figure("  next page", "50", [&] { u.press(key::PageDown); });
        u.type("C-1");
        // Counts down, so each run types another digit and the text grows: C-19, C-198, C-1987.
        int digit = '9';
        figure("  a key more of a code, to go there", "50", [&] { u.press(digit--); });
        figure("  names that begin with", "100", [&] { u.press(key::F2), u.type("Carla O\n"); });
        figure("  names that hold", "100", [&] { u.press(key::F2), u.type("*ortega 43\n"); });
    });
    // connection ends here, so the session must let go of it.
    qv::Session::current().stores = {};
}

}  // namespace

static const bench::Part part("pickers", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
