#include "data/customers/codes.h"

#include <set>

#include "data/documents/documents.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/bench/bench.h"
#include "tests/mariadb.h"

using namespace ui;

namespace {

constexpr int documents = 100'000, own = 5000;  // of the customer whose code changes, with five lines each

void fill() {
    std::vector<CpdocuML> headers(1000);
    std::vector<DetMovML> lines(5000);
    for (int i = 0; i < documents; i += 1000) {
        std::vector<const qv::Record*> first, second;
        for (int j = 0; j < 1000; ++j) {
            CpdocuML& cpd = headers[static_cast<std::size_t>(j)];
            const std::string number = std::to_string(100'000 + i + j);
            cpd.tipreg = 1;
            cpd.control = "K" + number, cpd.numref = number, cpd.controldoc = cpd.control;
            cpd.codigo = i < own ? std::string("C1") : "C" + std::to_string(2 + j);
            cpd.tiptran = "FAC", cpd.nombre = "Cliente " + cpd.codigo, cpd.montotot = j;
            first.push_back(&cpd);
            for (int k = 0; k < (i < own ? 5 : 1); ++k) {
                DetMovML& det = lines[static_cast<std::size_t>(j * 5 + k)];
                det.control = cpd.control, det.codigo = cpd.codigo, det.tipreg = 1, det.tiptran = "FAC";
                det.codpro = "P" + std::to_string(j), det.fechora = number + std::to_string(k);
                second.push_back(&det);
            }
        }
        qv::inTransaction([&] { qv::insert(first), qv::insert(second); });
    }
}

void measure(qv::Dialect dialect) {
    const tests::Database database(dialect);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    std::set<std::string> names{"ProCliML"};
    for (const CustomerColumn& column : customerCodes()) names.insert(column.table);
    for (const std::string& name : names) qv::createTable(*connection, *qv::findTable(name));
    fill();
    ProCliML pro;
    pro.tipreg = 1, pro.codigo = "C1", pro.nombre = "Ana";
    qv::insert(pro);

    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    std::string code = "C1";
    const auto change = [&] {
        const std::string next = code == "C1" ? "NEW" : "C1";
        changeCustomerCode(code, next);
        code = next;
    };
    bench::figure("another code for a customer with 5,000 documents" + on, bench::milliseconds(change, 2), "ms",
                  "3000");
    const auto pick = [] {
        CpdocuML cpd;
        play([&] { SeleccFactura(cpd); },
             [](User& u) {
                 u.shot("");
                 u.press(key::Esc);
             });
    };
    bench::figure("100,000 invoices to copy from: opened and closed" + on, bench::milliseconds(pick), "ms", "50");
    qv::Session::current().stores = {};
}

}  // namespace

static const bench::Part part("customers", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});
