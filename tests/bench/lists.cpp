/*
 * Times a window over 100,000 zones, first on SQLite and then on MariaDB. Each run creates and
 * fills a new table, measures opening and closing the window, then opens it once more to measure
 * single actions within it. The session's business store points to the run's connection and is
 * cleared before that closes.
 */
#include <algorithm>

#include "data/lookups/lookups.h"
#include "data/tables/zonas.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;

namespace {

constexpr int count = 100'000;

// Writes the number in base 36, filling from the right: 35 gives 000Z, 36 gives 0010 and 99,999
// gives 255R. Codes are distinct up to 36^4 - 1; beyond that the leading figure is lost.
std::string codeOf(int number) {  // four letters or figures
    std::string code(4, '0');
    for (int i = 3; i >= 0; --i, number /= 36)
        code[static_cast<std::size_t>(i)] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[number % 36];
    return code;
}

void fill() {
    std::vector<Zonas> rows(1000);
    std::vector<const qv::Record*> pointers;
    // The pointers stay valid because rows is never resized; each batch of 1000 overwrites the
    // same records.
    for (const Zonas& row : rows) pointers.push_back(&row);
    qv::inTransaction([&] {
        for (int i = 0; i < count; i += 1000) {
            for (int j = 0; j < 1000; ++j) {
                rows[static_cast<std::size_t>(j)].codzon = codeOf(i + j);
                // Multiplying by 7919 shuffles the names against the codes without repeating one,
                // so sorting by name differs from sorting by code. The largest product, about 792
                // million, still fits an int.
                rows[static_cast<std::size_t>(j)].nombre = "Zona " + std::to_string((i + j) * 7919 % count);
            }
            qv::insert(pointers);
        }
    });
}

void measure(qv::Dialect dialect) {
    const tests::Database database(dialect);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    qv::createTable(*connection, Zonas::description());
    fill();

    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    Zonas zon;
    const auto open = [&](const Hook<void(User&)>& work) {
        play([&] { Zonas_Brw(Request::Change, zon); },
             [&](User& u) {
                 u.shot("");
                 work(u);
                 u.press(key::Esc);
             });
    };
    bench::figure("100,000 zones: opened, looked at and closed" + on, bench::milliseconds([&] { open([](User&) {}); }),
                  "ms", "50");
    open([&](User& u) {
        const auto figure = [&](const char* name, const Hook<void()>& act) {  // the longest: each place is a new one
            double longest = 0;
            for (int i = 0; i < 5; ++i) longest = std::max(longest, bench::milliseconds([&] { act(), u.shot(""); }, 1));
            bench::figure(name + on, longest, "ms", "50");
        };
        figure("  next page", [&] { u.press(key::PageDown); });
        figure("  end and start", [&] { u.press(key::End), u.press(key::Home); });
        // One character for each of the five runs in figure. Each act runs once per measurement,
        // so the pointer stops at the end of the text; more runs need more characters.
        const char* letter = "1R3K9";
        figure("  a letter typed to search", [&] { u.press(*letter++); });
        u.press(key::Home);
        figure("  sorted by a column without index", [&] { u.heading("Nombre"); });
    });
    qv::Session::current().stores = {};
}

}  // namespace

static const bench::Part part("lists", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
