/*
 * Times the stock windows and the saving of stock documents in a shop with many serials and
 * documents. measure() sets the session's stores, fills the shop and then opens windows, enters
 * one long document by script and saves others directly. What the scripts type depends on the rows
 * of fillShop(): which products have serials, and how those serials are numbered. The steps share
 * one database, so the later ones meet what the earlier ones have saved.
 */
#include <malloc.h>

#include <algorithm>

#include "data/company/first_rows.h"
#include "inventory/windows/stock_procedures.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/many_rows.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"
#include "tests/support/stock_room.h"

using namespace ui;
using namespace shop;
using namespace shop::inventory;
using namespace tests::stockRoom;

namespace {

// Thirteen digits for the numbers used here: 5 gives 7591000000005. The pacing in measureEntry()
// counts on this fixed length.
std::string barcode(int number) { return std::to_string(7591000000000 + number); }

/** Products 0 to 999 have no serials, and 1000 to 1999 have. Product 1000 has 50,000 of them. */
void fillShop(qv::Connection& business, qv::Connection& station) {
    // The tables of other places are passed over, and each remaining one is created on the
    // connection of its place.
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business || table->place == qv::Place::station)
            qv::createTable(table->place == qv::Place::business ? business : station, *table);
    bench::fillProducts(business);
    firstRows();
    signInStorekeeper();
    dct->fechaproceso = qv::Date::today();
    // One transaction for all the rows, which spares the database a commit for each insert. It is
    // given no connection, so the session's stores must be set by now.
    qv::inTransaction([] {
        bench::addRows<InventML>(2000, [](InventML& inv, int i) {
            inv.codpro = barcode(i), inv.descrip1 = "Producto " + barcode(i), inv.codigo = "D0";
            inv.costopro = 10, inv.existencia = 50'000, inv.usaserial = i >= 1000;
        });
        // From SN100000 to SN149999. The equal length makes the order of the texts that of the
        // numbers.
        bench::addRows<Seriales>(50'000, [](Seriales& ser, int i) {
            ser.codigo = "01", ser.codpro = barcode(1000), ser.serial = "SN" + std::to_string(100'000 + i);
        });
        // Even numbers become FAC and odd ones CAR, 50,000 of each.
        bench::addRows<CpdocuML>(100'000, [](CpdocuML& cpd, int i) {
            cpd.control = "V" + std::to_string(i), cpd.numref = std::to_string(100'000 + i);
            cpd.tipreg = 1, cpd.tiptran = i % 2 ? "CAR" : "FAC", cpd.codigo = noParty, cpd.fecemis = qv::Date::today();
        });
    });
}

// Every call writes a new document, and this happens outside the clock. A refusal is thrown with
// its text, so it cannot pass for a quick save.
double timeToSave(const StockKind& kind, const std::vector<Item>& items) {
    StockDocument document(kind);
    write(document, "01>02", items);
    return bench::milliseconds(
        [&] {
            if (const SavedStock saved = saveStockDocument(document); !saved) throw std::runtime_error(saved.refused);
        },
        1);
}

// Takes a copy, so the caller's order stays. Of seven times it returns the fourth; of an even
// count, the upper of the two middle ones. The list must not be empty.
double median(std::vector<double> times) {
    std::ranges::sort(times);
    return times[times.size() / 2];
}

void measureSaving(const std::string& on) {
    std::vector<Item> twenty, thousand;
    for (int i = 0; i < 20; ++i) twenty.push_back({barcode(i), 1});
    for (const StockKind* kind : {&stockKind::charge(), &stockKind::transfer()}) {
        std::vector<double> times;
        for (int i = 0; i < 7; ++i) times.push_back(timeToSave(*kind, twenty));
        bench::figure(std::string(kind->tiptran) + " of 20 lines saved" + on, median(times), "ms", "15");
    }
    // Products with serials, five pieces each, which makes the 5,000. The new serials begin with
    // N, as in N1000-1, and so differ from the SN ones already in the shop.
    for (int i = 1000; i < 2000; ++i)
        thousand.push_back({barcode(i), 5, *GENSERIAL("N" + std::to_string(i) + "-1", 5)});
    bench::figure("1,000 lines with 5,000 serials saved" + on, timeToSave(stockKind::charge(), thousand), "ms", "400");

    // Bytes handed out by malloc, read before the document exists and again while it is still
    // open. It is then discarded unsaved.
    const double before = static_cast<double>(mallinfo2().uordblks);
    StockDocument document(stockKind::charge());
    write(document, "03", thousand);
    bench::figure("  memory while it is open" + on, (static_cast<double>(mallinfo2().uordblks) - before) / 1e6, "MB",
                  "20");
    document.discard();
}

double timeToOpen(void (*window)()) {
    std::vector<double> times;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        play(window, [&](User& u) {
            u.shot("");
            times.push_back(
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
            u.click("Salir");
        });
    }
    return median(times);
}

// All in one document, which ends with 1,000 lines: one for product 1000, then 980 scanned in a
// burst and 19 scanned singly.
void measureEntry(User& u, const std::string& on) {
    const auto painted = [&](int key) { return bench::milliseconds([&] { u.press(key), u.shot(""); }, 1); };
    u.type("\n1\n\nRosa\n\n\n" + barcode(1000) + "\n10000\n");
    bench::figure("picker of 50,000 serials opened" + on, painted(key::F2), "ms", "30");
    u.press(key::Esc), u.press(key::F3);
    // First serial and count: SN100000 to SN109999, which all exist since the shop was filled.
    u.type("SN100000\n10000\n");
    bench::figure("a run of 10,000 serials generated and tested" + on, painted(key::Enter), "ms", "200");
    u.type("\n");
    std::string scans;
    for (int i = 0; i < 980; ++i) scans += barcode(i) + "\n";
    // A code and its newline are 14 characters, at 2 ms each. The cut falls between two codes: 880
    // come without pauses and 100 are paced.
    constexpr std::size_t paced = 100 * 14;  // the last hundred come one every 28 ms
    u.burst(scans.substr(0, scans.size() - paced));
    u.burst(scans.substr(scans.size() - paced), 2);
    u.press(key::Enter);
    std::vector<double> times;
    // Stops before 999, so that the document has exactly the 1,000 lines the last figure counts
    // from.
    for (int i = 980; i < 999; ++i) {
        u.burst(barcode(i) + "\n");
        times.push_back(painted(key::Enter));
    }
    bench::figure("a line stored and painted, near line 1,000" + on, median(times), "ms", "15");
    u.press(key::Up);
    bench::figure("scans lost" + on, 1000 - static_cast<int>(u.rows()), "scans", "0");
    u.click("Salir"), u.answer("Sí");
}

void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    const tests::Database shared(bench::durableServer(dialect)), own(qv::Dialect::sqlite);
    const auto business = shared.open(), station = own.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = business.get();
    // Must precede the filling and the windows, which find their connections here.
    stores.station = stores.work = station.get();
    glo->prime(), dct->prime();
    fillShop(*business, *station);
    bench::figure("document window opened" + on, timeToOpen(Cargos_Brw), "ms", "30");
    bench::figure("reprint window opened" + on, timeToOpen(ReimprimeMovInv_Brw), "ms", "30");
    play(Descargos_Brw, [&](User& u) { measureEntry(u, on); });
    measureSaving(on);
    stores = {};
}

const bench::Part part("stock", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});

}  // namespace
