// A regular customer after five years: what he still owes is found among all that he has paid.
#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"
#include "sales/core/customer.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace shop;
using namespace shop::sales;

namespace {

constexpr int copied = 1000, paid = 250'000;

// Due 100 days ago with montosal left unset, so it counts as paid until a caller gives it a
// balance.
CpdocuML invoice(const std::string& control) {
    CpdocuML cpd;
    cpd.control = cpd.numref = control;
    cpd.tipreg = docSide::customer;
    cpd.codigo = "C1";
    cpd.tiptran = docKind::invoice;
    cpd.fecemis = cpd.fecvenc = qv::Date::today() - 100;
    cpd.montotot = 116;
    return cpd;
}

/** The first ones are stored as programs do it; the database copies them. */
void fillPaidInvoices(qv::Connection& connection) {
    const qv::Table& table = CpdocuML::description();
    for (int i = 0; i < copied; ++i) {
        CpdocuML cpd = invoice("A" + std::to_string(i));
        qv::insert(cpd);
    }
    // One list of columns serves both the INSERT and the SELECT, so that their order matches.
    std::string names;
    for (const qv::Column& column : table.columns)
        names += (names.empty() ? "" : ",") + qv::sql::quotedName(column.name);
    // 249 copies of 1,000 rows and the 1,000 originals make 250,000.
    for (int copy = 1; copy < paid / copied; ++copy) {
        std::string values = names;
        // Nine characters are CONTROL with its two quotes. In the third copy A12 becomes B3-12, so
        // that no two rows share a control.
        values.replace(values.find("\"CONTROL\""), 9, "REPLACE(\"CONTROL\",'A','B" + std::to_string(copy) + "-')");
        // The RID limit keeps each round to the originals; without it every round would double the
        // table. It relies on a new table numbering its rows from 1.
        connection.execute("INSERT INTO " + qv::sql::name(table) + " (" + names + ") SELECT " + values + " FROM " +
                           qv::sql::name(table) + " WHERE \"RID\"<=" + std::to_string(copied));
    }
    // CONTROL was changed in SQL, outside qv::insert, so the keys are brought up to date
    // afterwards.
    qv::renewSortKeys(connection, table);
}

void measure(qv::Dialect dialect, const std::string& on) {
    const tests::Database database(dialect);
    const auto connection = database.open(qv::Access::upgrade);
    qv::Stores own;
    own.business = connection.get();
    qv::useStores(&own);
    qv::createTable(*connection, CpdocuML::description());
    qv::inTransaction([&] { fillPaidInvoices(*connection); });
    ProCliML pro;
    pro.codigo = "C1";
    bench::figure("nothing overdue among 250,000 paid invoices" + on, bench::milliseconds([&] { hasOverdue(pro); }),
                  "ms", "30");
    // One open invoice of 16 among the paid ones: the balances must come to exactly that sum.
    CpdocuML open = invoice("Z");
    open.montosal = 16;
    qv::insert(open);
    const auto balances = [] {
        if (balancesOf("C1", qv::Date::today()).overdue != 16) throw qv::Error("The open invoice was not found.");
    };
    bench::figure("  his balances by age" + on, bench::milliseconds(balances), "ms", "30");
    // own and connection end with this function, so the stores must stop pointing at them.
    qv::useStores(nullptr);
}

const bench::Part part("overdue", [] {
    measure(qv::Dialect::mariadb, ", MariaDB");
    measure(qv::Dialect::sqlite, ", SQLite");
});

}  // namespace
