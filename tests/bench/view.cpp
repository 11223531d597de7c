/*
 * Times a View over 100,000 products: paging, finding, searching, sorting and reading all rows,
 * first on SQLite and then on MariaDB. All figures share one list, whose order, condition, sorting
 * and columns stay in force until a later step changes them, so moving a figure changes what it
 * measures. The stores are swapped for the run and put back at the end.
 */
#include "runtime/store/view.h"

#include "data/tables/inventml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/support/mariadb.h"

using namespace qv;

namespace {

void measure(Dialect dialect) {
    const tests::Database database(dialect);
    const auto connection = database.open();
    Stores mine;
    mine.business = connection.get();
    // View is given no connection and reads through the current stores, so they must be set before
    // the list is used.
    Stores* before = useStores(&mine);
    InventML inv;
    createTable(*connection, inv.table());
    const std::string on = dialect == Dialect::sqlite ? "SQLite: " : "MariaDB: ";
    const auto figure = [&](const std::string& what, const std::string& target, auto work) {
        bench::figure(on + what, bench::milliseconds(work), "ms", target);
    };
    bench::figure(on + "100,000 products stored", bench::milliseconds([&] { bench::fillProducts(*connection); }, 1),
                  "ms");

    View list(inv, InventML::keyinv02);
    list.need({inv.codpro, inv.descrip1, inv.precio1, inv.existencia});
    figure("open, first page of 100", "50", [&] {
        list.restart();
        list.page({}, View::after, 100);
    });
    // The figures for the next page and the page before start from this place.
    Position place = list.find(Value("llave"));
    // Row 99 is the last of the hundred, so place moves on by one page whenever this work runs.
    figure("next page of 100", "50", [&] { place = list.page(place, View::after, 100).place(99); });
    figure("page before of 100", "50", [&] { list.page(place, View::before, 100); });
    figure("find a text and its row number", "50", [&] { list.countBefore(list.find(Value("manguera pvc"))); });
    figure("scroll bar dragged far", "50", [&] { list.pageAt(40'000, 100); });
    figure("count and two sums", "", [&] { list.sums({"INV:EXISTENCIA", "INV:PRECIO1"}); });
    figure("whole row", "", [&] { list.read(place); });

    figure("search *ura l* with its count", "100", [&] {
        list.where("search", "MATCH(INV:DESCRIP1, '*ura l*', 17)").page({}, View::after, 100);
        list.count();
    });
    // The search stays in force here; only the key that gives the order changes.
    list.order(InventML::keyinv01);
    figure("the same in the order of another key", "100", [&] {
        list.restart();
        list.page({}, View::after, 100);
    });
    list.where("search", "").order(InventML::keyinv02);
    figure("sorted by a column without a key", "", [&] {
        // Products with equal stock are put in order by their price.
        list.sort({{inv.existencia, true}, {inv.precio1}}).page({}, View::after, 100);
        list.count();
    });
    figure("next page of 100 there", "50", [&] { list.pageAt(50'000, 100); });

    list.order(InventML::keyinv01);
    figure("all rows, 4 columns", "", [&] {
        while (list.next()) {}
    });
    list.need({});
    bench::figure(on + "all rows, all columns",
                  bench::milliseconds(
                      [&] {
                          while (list.next()) {}
                      },
                      1),
                  "ms");
    // mine lives in this function, so the current stores must not point to it afterwards.
    useStores(before);
}

const bench::Part part("view", [] {
    measure(Dialect::sqlite);
    measure(Dialect::mariadb);
});

}  // namespace
