/*
 * Times the cash windows and the storing behind them on a MariaDB database with a million register
 * movements. The part fills the database, then measures counts, then the deposit. A scripted user
 * drives the windows, so those figures take in the keys, the work they set off and the painting.
 * Both measures lean on what was put in place before them: the session's user C0, who is also a
 * filled register, and bank B1.
 */
#include <fstream>

#include "cash/rules/counts.h"
#include "cash/rules/movements.h"
#include "cash/windows/count_lists.h"
#include "cash/windows/count_window.h"
#include "cash/windows/deposit_window.h"
#include "cash/windows/movement_maintenance.h"
#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "data/tables/bancos.h"
#include "runtime/session.h"
#include "runtime/store/long_work.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::cash;

namespace {

/** Twenty registers with 100 movements a day each, of which the last 2,000 are pending cash. */
void fill(qv::Connection& database) {
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(database, *table);
    // The day is seq DIV 2000: row 0 falls 499 days ago, and row 999,999 gives 499, which is
    // today.
    const std::string firstDay = std::to_string(qv::Date::today().day - 499);
    database.execute("INSERT INTO CJHEADER (CODCAJA) SELECT CONCAT('C',seq) FROM seq_0_to_19");
    const qv::LongWork longWork;
    constexpr int all = 1'000'000, part = 100'000;  // more in one statement take longer than a connection waits
    for (int first = 0; first < all; first += part) {
        const std::string rows = " FROM seq_" + std::to_string(first) + "_to_" + std::to_string(first + part - 1);
        // From row 960,000 on DEPOSITADO is 0. Those 40,000 rows fall to 20 registers by seq MOD
        // 20, which leaves each its 2,000 pending ones.
        database.execute(
            "INSERT INTO CJDETALL (CONTROL,CODCAJA,NUMREF,FECEMIS,MONTOCOBRADO,TIPTRAN,DEPOSITADO) SELECT "
            "LPAD(seq,9,'0'),CONCAT('C',seq MOD 20),LPAD(seq,7,'0'),seq DIV 2000+" +
            firstDay + ",12.5,'FAC',seq<960000" + rows);
        // Five lines share a document, so the million lines cover documents 0 to 199,999. Document
        // 000100000, whose detail is opened later, is among them.
        database.execute(
            "INSERT INTO movimientoscaja (CONTROLCAJA,CONTROLOPERACION,DENOMINACION,VALOR,CANTIDAD,OPERACION) SELECT "
            "1+seq DIV 100,LPAD(seq DIV 5,9,'0'),'Billete',20,1,'ENTRADA'" +
            rows);
    }
    // Each 40 rows make one day: 20 openings, then 20 closings. Rows 19,960 to 19,999 are today's.
    database.execute(
        "INSERT INTO aperturacierrecaja (CODUSER,OPERACION,FECHAHORA) SELECT CONCAT('C',seq MOD 20),"
        "IF(seq MOD 40<20,'APE','CIE'),NOW()-INTERVAL (499-seq DIV 40) DAY FROM seq_0_to_19999");
    Bancos ban;
    ban.codigo = "B1";
    qv::insert(ban);
}

/** The resident memory of this program; 0 where the system does not tell it in this way. */
double megabytes() {
    // The first two numbers of statm are pages, taken here as 4096 bytes: 25,000 resident pages
    // give 102.4 MB. If the file cannot be read, both keep their 0.
    double all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * 4096 / 1e6;
}

// Pass one run for work that cannot be repeated as it was, such as a key that moves the window on.
void figure(const std::string& name, const char* target, const Hook<void()>& work, int runs = 3) {
    bench::figure(name, bench::milliseconds([&] { work(); }, runs), "ms", target);
}

void openedAndClosed(const std::string& name, const Hook<void()>& open) {
    const auto look = [](User& u) {
        u.shot("");
        u.press(key::Esc);
    };
    figure(name + ", opened and closed", "30", [&] { play([&] { open(); }, look); });
}

void measureCounts() {
    // The last row filled for C0, 19,980, is a closing, so an opening is stored before the count
    // windows and currentOpening need one.
    storeRegisterEvent("C0", "APE");
    openedAndClosed("count window after a sale", [] { MovimientosCaja("", "FAC", "NUEVA", 10); });
    CountLines lines;
    for (int value = 1; value <= 10; ++value) lines.push_back({"Billete", value, 2});
    const Opening opening = currentOpening("C0");
    // Counts up with each run, so that the runs store documents V1, V2 and V3 and not one document
    // again.
    int sale = 0;
    figure("its 10 lines stored", "10",
           [&] { std::ignore = storeDocumentCount(opening, {"V" + std::to_string(++sale), "FAC", true}, lines); });
    openedAndClosed("a document's detail", [] { MovimientosCajaDetalle("000100000"); });
    openedAndClosed("a day's movements", MantenimientoCajaFactura_Brw);
    // The window opens once, outside the clock; only the key and the painting are timed.
    play(AperturasCierresCaja, [](User& u) {
        figure("a day's openings", "30", [&] {
            u.press(key::Alt + 'F');
            u.shot("");
        });
        u.press(key::Esc);
    });
}

void measureDeposit() {
    const double before = megabytes();
    play(MovimientoCaja_Brw, [&](User& u) {
        const auto pressed = [&](const std::string& name, const char* target, int key) {
            const auto work = [&] {
                u.press(key);
                u.shot("");
            };
            figure(name, target, work, 1);
        };
        u.press(key::F2);
        pressed("a register chosen, with all lists and totals", "60", key::Enter);
        pressed("one movement set aside", "30", key::Enter);
        pressed("all 2,000 set aside", "150", key::Alt + 'A');
        // Read while the window is still open, since its rows would no longer count after Esc.
        bench::figure("memory of that window", megabytes() - before, "MB", "20");
        u.press(key::Esc);
    });
    const DepositList list = readDepositList();
    Movbanco mov;
    mov.control = mov.referen = "D1";
    mov.codigo = "B1";
    const auto store = [&] { storeDeposit(list, mov, std::vector<Conbanco>(2)); };
    // A single run, because a second would store the same list under control D1 again.
    figure("deposit of " + std::to_string(list.rows.size()) + " movements stored", "200", store, 1);
}

}  // namespace

static const bench::Part part("cash", [] {
    tests::Database database(qv::Dialect::mariadb);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    fill(*connection);
    glo->coduser = "C0";
    dct->acccaja = dct->generadep = true;
    measureCounts();
    measureDeposit();
    // The session must let go of the connection before it closes at the end of this block.
    qv::Session::current().stores = {};
});
