#include "data/company/session.h"
#include "data/tables/inventml.h"
#include "inventory/form.h"
#include "inventory/goods.h"
#include "inventory/lists.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/mariadb.h"

using namespace ui;

static void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    tests::Database database(dialect);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(*connection, *table);
    bench::fillProducts(*connection);
    connection->execute("INSERT INTO \"IVNIVEL1\" (\"CODIGO\") VALUES ('D0')");
    dct->modifprecios = dct->modifcostos = dct->modifexis = true;

    InventML inv;
    inv.codpro = "P1007919";
    qv::get(inv);
    const auto window = [&](const char* name, const Hook<void()>& open) {
        const double took =
            bench::milliseconds([&] { play([&] { open(); }, [&](User& u) { u.shot(""), u.press(key::Esc); }); });
        bench::figure(name + on, took, "ms", "50");
    };
    window("list of 100,000 products", [] { Inventario_Brw(); });
    window("form of a product", [&] { Updateproductos(Request::Change, inv); });
    Belongings none;
    bench::figure("product saved" + on, bench::milliseconds([&] {
                      const InventML shown = inv;
                      inv.precio1 += 1, inv.existencia += 1;
                      changeGoods(inv, shown, Prices(inv), none);
                  }),
                  "ms", "50");
    qv::Session::current().stores = {};
}

static const bench::Part part("inventory", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
