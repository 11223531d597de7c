#include <algorithm>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "sales/window/sale_procedures.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::sales;
using namespace shop::sales::window;

namespace {

constexpr int scanned = 200;

std::string barcode(int number) { return std::to_string(7591000000000 + number); }

void fillShop(qv::Connection& business, qv::Connection& station) {
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business || table->place == qv::Place::station)
            qv::createTable(table->place == qv::Place::business ? business : station, *table);
    bench::fillProducts(business);
    firstRows();
    qv::inTransaction([] {
        InventML inv;
        for (int i = 0; i < scanned; ++i) {
            inv.prime();
            inv.codpro = barcode(i), inv.descrip1 = "Producto " + barcode(i), inv.codigo = "D0";
            inv.precio1 = 10, inv.existencia = 1000;
            qv::insert(inv);
        }
    });
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1, pro.codigo = "C1", pro.nombre = "Ana Pérez";
    qv::insert(pro);
    dct->actcliente = true, dct->valvendedor = "01", dct->valdeposito = "01", dct->valprecio = 1;
    dct->fechaproceso = qv::Date::today();
}

/** `work` begins at the customer; afterwards the window is left. */
void sell(const Hook<void(User&)>& work) {
    play([] { FacturacionconINFO_EIP(); },
         [&](User& u) {
             work(u);
             u.click("Salir");
             u.answer("Sí");
         });
}

void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    const tests::Database shared(dialect), own(qv::Dialect::sqlite);
    const auto business = shared.open(), station = own.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = business.get();
    stores.station = stores.work = station.get();
    glo->prime(), dct->prime();
    fillShop(*business, *station);

    double open = 1e300;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        sell([&](User& u) {
            u.shot("");
            const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
            open = std::min(open, took.count());
        });
    }
    bench::figure("sale window open and painted" + on, open, "ms", "50");
    sell([&](User& u) {
        u.type("C1\n");
        std::vector<double> lines;
        for (int i = 0; i < 41; ++i) {
            u.burst(barcode(i) + "\n");
            lines.push_back(bench::milliseconds([&] { u.press(key::Enter), u.shot(""); }, 1));
        }
        std::ranges::sort(lines);
        bench::figure("a line stored, list and totals painted, median" + on, lines[lines.size() / 2], "ms", "50");
        u.press(key::Up);
    });
    sell([&](User& u) {
        u.type("C1\n");
        std::string scans;
        for (int i = 0; i < scanned; ++i) scans += barcode(i) + "\n";
        const double took = bench::milliseconds([&] { u.burst(scans, 2); }, 1);
        u.press(key::Enter);
        u.press(key::Up);
        bench::figure("200 scans, one every 28 ms: lost" + on, scanned - static_cast<int>(u.rows()), "scans", "0");
        bench::figure("  the last one taken after" + on, took - 2.0 * static_cast<double>(scans.size()), "ms");
    });
    stores = {};
}

const bench::Part part("selling", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});

}  // namespace
