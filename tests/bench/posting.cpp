/*
 * Times the posting of a month, the migration file and the account list on a MariaDB database
 * filled by SQL. fill() makes the rows inside the server from its sequence tables, which SQLite
 * does not have under these names. measure() hands each export a callback that counts rows and
 * samples memory, then prints the time and the growth. The files written are deleted and the
 * session's store is cleared at the end.
 */
#include <algorithm>
#include <fstream>

#include "data/company/company.h"
#include "posting/rules/export_sections.h"
#include "posting/rules/posting_run.h"
#include "posting/windows/account_lists.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace shop;

namespace {

const qv::Date firstDay(2026, 4, 1);

/** Fifty months of 10,000 invoices, a tenth of them open; those of the first month have ten lines each. */
void fill(qv::Connection& database) {
    for (const char* name :
         {"ParameML", "CpdocuML", "DetMovML", "InventML", "DepartML", "Grupos", "Lineas", "ProCliML", "Seriales"})
        qv::createTable(database, *qv::findTable(name));
    database.execute("INSERT INTO " + std::string(ParameML::description().stored) + " (CONTROL) VALUES (1)");
    database.execute("INSERT INTO IVNIVEL1 (CODIGO,NOMBRE) SELECT seq,'Categoría' FROM seq_0_to_49");
    database.execute(
        "INSERT INTO IVPROSER (CODPRO,CODIGO,DESCRIP1,PRECIO1,EXISTENCIA) SELECT CONCAT('P',seq),seq MOD 50,"
        "CONCAT('Producto número ',seq),1234.5,seq FROM seq_0_to_99999");
    database.execute(
        "INSERT INTO CFPROCLI (TIPREG,CODIGO,NOMBRE,CUENTACON) SELECT 1,CONCAT('C',seq),CONCAT('Cliente Núñez ',seq),"
        "'1.1.03' FROM seq_0_to_99999");
    // Dates advance by a day every 333 or 334 invoices: seq 9999 gives day offset 29 and seq 10000
    // gives 30, so the first 30 days hold 10,000 invoices. seq MOD 10 is 0 for each tenth one,
    // which stays open with 116.
    database.execute(
        "INSERT INTO DCHEADER (CONTROL,TIPREG,CODIGO,TIPTRAN,NUMREF,FECEMIS,MONTOTOT,MONTOIMP,MONTOSAL) SELECT "
        "LPAD(seq,9,'0'),1,CONCAT('C',seq MOD 100000),'FAC',LPAD(seq,6,'0'),seq*3 DIV 1000+" +
        std::to_string(firstDay.day) + ",116,16,IF(seq MOD 10,0,116) FROM seq_0_to_499999");
    database.execute(
        "INSERT INTO DCDETALL (CONTROL,FECHORA,CODPRO,DESCRIP1,CANTIDAD,TOTAL) SELECT LPAD(seq DIV 10,9,'0'),"
        "LPAD(seq,9,'0'),CONCAT('P',seq*7 MOD 100000),'Producto número uno',1,10 FROM seq_0_to_99999");
}

/** The resident memory of this program; 0 where the system does not tell it in this way. */
double megabytes() {
    // statm counts in pages, total size first and resident size second; 25,000 pages of 4,096
    // bytes are 102.4 MB. If the file cannot be opened, both stay 0.
    double all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * 4096 / 1e6;
}

/** The work calls its argument for each row, which samples the memory. */
template <class Work>
void measure(const std::string& name, Work work) {
    const double before = megabytes();
    double most = before;
    int rows = 0;
    const auto sample = [&](auto&&...) {
        // Reading the file for every row would slow the measured work. A peak between two samples
        // does not show, nor does one in a run of fewer than 1,000 rows.
        if (++rows % 1000 == 0) most = std::max(most, megabytes());
        return true;
    };
    const double took = bench::milliseconds([&] { work(sample); }, 1);
    bench::figure(name + ", " + std::to_string(rows) + " rows", took, "ms", "3000");
    bench::figure("memory that it adds", most - before, "MB", "50");
}

}  // namespace

static const bench::Part part("posting", [] {
    tests::Database database(qv::Dialect::mariadb);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    fill(*database.open(qv::Access::upgrade));  // its statements may take as long as they need
    measure("a month posted, with 100,000 lines", [](const auto& sample) {
        const std::string folder = host::fromPath(host::cacheFolder());
        posting::PostingRun run({firstDay, firstDay + 29, posting::Group::sales, false, {}, folder});
        // The order matters: problemCount() is asked once write() has succeeded.
        if (!run.write(sample) || run.problemCount()) throw qv::Error("The vouchers do not balance.");
        std::filesystem::remove(run.deliver());
    });
    measure("migration file", [](const auto& sample) {
        std::ignore = posting::writeExport({posting::ExportRequest::migration}, sample);
    });
    const auto look = [](ui::User& u) {
        u.shot("");
        u.click("Salir");
    };
    bench::figure("accounts of 100,000 customers, opened and closed",
                  bench::milliseconds([&] { ui::play(posting::Clientes_Consolida, look); }), "ms", "30");
    // Removing a file that does not exist is no error here; remove() just returns false.
    std::filesystem::remove(host::programFolder() / posting::voucherFileName(firstDay));
    std::filesystem::remove(posting::exportFile(posting::ExportRequest::migration));
    qv::Session::current().stores = {};
});
