/*
 * Times the sale window as a scripted cashier sees it, on SQLite and on MariaDB. measure() opens
 * the databases, hangs their connections into the session's stores, where the windows find them,
 * and fills the shop; the sell() sessions that follow run on that shared state. On MariaDB the
 * business connection is then swapped for one that goes through bench::Network, and put back
 * afterwards. The stores hold plain pointers, so they are emptied before the connections close.
 */
#include <algorithm>
#include <utility>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/products/picker.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "sales/window/sale_procedures.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::sales;
using namespace shop::sales::window;

namespace {

// Both the number of products asked of the filling and the length of the long burst. The label
// "200 scans" repeats the number as text, so the two change together.
constexpr int scanned = 200;

// dct must be primed before this, since the values are set on top. With seller and warehouse fixed
// here, typing "C1" and Enter is enough to reach the products.
void openShop(qv::Connection& business, qv::Connection& station) {
    bench::fillShop(business, station, scanned);
    dct->accclientes = dct->accfac = dct->facfacturacion = true;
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

/** Opens and leaves the list of the products with a text inside their names. */
void searchInsideNames() {
    play([] { findProduct(FindBy::name, "*de acero 12*"); },
         [](User& u) {
             u.shot("");
             u.press(key::Esc);
         });
}

/** The cashier names seller and warehouse, and going back to the customer begins the next sale. */
void measureHeader(bench::Network& network) {
    // Switched on for this measurement and off again at the end, because the other sessions type
    // no seller or warehouse.
    dct->actvendedor = dct->actdeposito = true;
    sell([&](User& u) {
        const auto take = [&] {
            u.type("C1\n01\n01\n");
            u.shot("");
        };
        // The preparation before every take. In the first round the window still stands at the
        // customer, so Up is pressed only when the focus has reached the product.
        const auto beginAgain = [&] {
            if (u.focus() == "Producto:") u.press(key::Up);
            u.click("Cliente:");
        };
        network.report("customer, seller and warehouse taken", beginAgain, take, "7", "50");
        u.press(key::Up);
    });
    dct->actvendedor = dct->actdeposito = false;
}

// Expects the session's stores to be set already and the shop to be filled.
void measureAcrossNetwork(const tests::Database& database) {
    bench::Network network(database.server());
    const auto connection = network.open();
    // A reference to the pointer inside the stores: exchanging it redirects whatever asks the
    // session for its business connection, and the old one is kept to be put back.
    qv::Connection*& business = qv::Session::current().stores.business;
    qv::Connection* const direct = std::exchange(business, connection.get());
    sell([&](User& u) {
        u.type("C1\n");
        // Lives outside the lambda, so that every repetition scans another product.
        int next = 0;
        const auto scan = [&] {
            u.burst(bench::barcode(next++) + "\n");
            u.press(key::Enter);
            u.shot("");
        };
        network.report("a line scanned", {}, scan, "2", "20", 15);
        u.press(key::Up);
    });
    sell([&](User& u) {
        const auto typeCustomer = [&] { u.type("C1\n"); };
        const auto beginAgain = [&] {
            if (u.focus() == "Producto:") u.press(key::Up);
            u.click("Cliente:");
            u.shot("");
        };
        // Here typing the customer is the preparation, and going back to the customer is what is
        // measured.
        network.report("the next sale begun, with fixed seller and warehouse", typeCustomer, beginAgain, "2");
    });
    measureHeader(network);
    network.report("search for a text inside the names", {}, searchInsideNames, "4", "70");
    // Must come before the function ends, as the connection through the network is closed there.
    business = direct;
}

void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    // The business database follows the dialect, while the station's own is SQLite in both runs.
    // Both are declared before their connections and so outlive them.
    const tests::Database shared(bench::durableServer(dialect)), own(qv::Dialect::sqlite);
    const auto business = shared.open(), station = own.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = business.get();
    stores.station = stores.work = station.get();
    glo->prime(), dct->prime();
    openShop(*business, *station);

    // The clock starts before the window is asked for and stops at the first painted picture, so
    // leaving the window is not counted.
    std::vector<double> open;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        sell([&](User& u) {
            u.shot("");
            const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
            open.push_back(took.count());
        });
    }
    bench::figure("sale window open and painted" + on, bench::median(open), "ms", "50");
    sell([&](User& u) {
        u.type("C1\n");
        std::vector<double> lines;
        // An odd count has a true middle: of 41 sorted times, index 20 has twenty on either side.
        for (int i = 0; i < 41; ++i) {
            u.burst(bench::barcode(i) + "\n");
            // The code is sent outside the clock; Enter, which stores the line, and the painting
            // are inside.
            lines.push_back(bench::milliseconds([&] { u.press(key::Enter), u.shot(""); }, 1));
        }
        std::ranges::sort(lines);
        bench::figure("a line stored, list and totals painted, median" + on, lines[lines.size() / 2], "ms", "50");
        u.press(key::Up);
    });
    sell([&](User& u) {
        u.type("C1\n");
        std::string scans;
        for (int i = 0; i < scanned; ++i) scans += bench::barcode(i) + "\n";
        // At 2 ms a character, the 28 ms of the label are 14 characters, a code with its newline.
        const double took = bench::milliseconds([&] { u.burst(scans, 2); }, 1);
        // No scan follows the last code, so Enter completes its line. After Up the rows are
        // compared with the scans, with no allowance for an empty line.
        u.press(key::Enter);
        u.press(key::Up);
        bench::figure("200 scans, one every 28 ms: lost" + on, scanned - static_cast<int>(u.rows()), "scans", "0");
        // The pauses of the burst are taken off. With 2,800 characters they make 5,600 ms, so a
        // burst of 5,650 ms gives 50.
        bench::figure("  the last one taken after" + on, took - 2.0 * static_cast<double>(scans.size()), "ms");
    });
    if (dialect == qv::Dialect::mariadb) measureAcrossNetwork(shared);
    stores = {};
}

const bench::Part part("selling", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});

}  // namespace
