/*
 * Times the opening of a shop's database, first on SQLite and then on MariaDB. For each, one run
 * starts from nothing and adds the first rows; 20 more then open what that run left, so the order
 * of the two figures matters.
 */
#include <filesystem>

#include "data/company/first_rows.h"
#include "data/database/open.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"
#include "tests/system/system.h"

using namespace shop;

namespace {

void measure(const ShopData& data, const std::string& where, const char* creation) {
    bool first = true;
    const auto open = [&] {
        // Each run has a session of its own, current until the scope ends with the run.
        qv::Session session(qv::Session::current());
        const qv::Session::Scope scope(session);
        if (const Opened opened = openShop(session, data); !opened) bench::figure(opened.message, 0, "");
        if (first) firstRows();
    };
    bench::figure(where + "a new shop with its first rows", bench::milliseconds(open, 1), "ms", creation);
    first = false;
    bench::figure(where + "opening an up-to-date one", bench::milliseconds(open, 20), "ms", "20");
}

}  // namespace

static const bench::Part part("open", [] {
    const tests::Folder folder;
    ShopData data;
    data.station = folder.path;
    data.folder = folder.path.string();
    measure(data, "SQLite: ", "1000");
    const tests::MariaDb server(true);
    const tests::Database database(server.settings());
    data.server = database.server();
    const auto root = database.open();
    // This user has to exist, with its rights, before measure() connects with the settings below.
    root->execute("CREATE USER tienda IDENTIFIED BY 'clave'");
    root->execute("GRANT ALL ON *.* TO tienda");
    data.server.user = "tienda";
    data.server.password = "clave";
    measure(data, "MariaDB: ", "10000");
});
