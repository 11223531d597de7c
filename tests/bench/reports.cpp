#include "reports/reports.h"

#include "data/tables/detmovml.h"
#include "data/tables/parameml.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/bench/bench.h"
#include "tests/mariadb.h"

namespace {

struct ToPdf final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        bytes = print::pdf(*pages).size();
    }
    std::size_t bytes = 0;
};

void measure(qv::Dialect dialect, const std::string& name) {
    const tests::Database database(dialect);
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = stores.work = stores.station = connection.get();
    for (const qv::Table* table : qv::allTables())
        if (table->place != qv::Place::none) qv::createTable(*connection, *table);
    CpdocuML cpd;
    cpd.control = "1", cpd.tiptran = "FAC", cpd.tipreg = 1, cpd.numref = "000001";
    qv::insert(cpd);
    for (int i = 0; i < 20; ++i) {
        DetMovML det;
        det.control = "1", det.fechora = std::to_string(100 + i), det.descrip1 = "Cemento gris", det.cantidad = i;
        qv::insert(det);
    }
    PrintRequest request;
    request.documents = {"1"}, request.file = formatFile({}, "Factura"), request.output = std::make_shared<ToPdf>();
    bench::figure("stored invoice of 20 lines to PDF, " + name, bench::milliseconds([&] { runReport({}, request); }),
                  "ms", "100");
    stores = {};
}

const bench::Part part("reports", [] {
    measure(qv::Dialect::sqlite, "SQLite");
    measure(qv::Dialect::mariadb, "MariaDB");
});

}  // namespace
