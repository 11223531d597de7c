/*
 * Times the two settings windows, for the company and for the station, from opening to accepting.
 * A scripted user plays each window five times, and the shortest time of each step is the figure.
 * One start time is shared by the steps and set anew before the tab and before accepting. The
 * tables, the first rows and the loaded company must be there before a window opens.
 */
#include "mainprog/configuration/configuration.h"

#include <algorithm>
#include <chrono>

#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/station.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;

namespace {

using Clock = std::chrono::steady_clock;

/** Opens a window, changes the company's name, shows its fullest tab and accepts; each step until it is painted. */
void measure(const std::string& name, bool (*window)(), char tab, bool othersAreTold) {
    double open = 1e300, otherTab = 1e300, accept = 1e300;
    for (int run = 0; run < 5; ++run) {
        Clock::time_point start = Clock::now();
        const auto lap = [&](double& best) {
            best = std::min(best, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
        };
        play(
            [&] {
                // Returns only when the user has accepted, so this lap runs from the last start,
                // before Alt+A, to the window's end, with the answer to its question where there
                // is one.
                window();
                lap(accept);
            },
            [&](User& u) {
                u.shot("");
                lap(open);
                // The run's number makes the name differ each time, company0 to company4, so there
                // is a change to accept. The typing falls between two laps and is not counted.
                u.type(name + std::to_string(run) + "\t");
                start = Clock::now();
                u.press(key::Alt + tab);
                u.shot("");
                lap(otherTab);
                start = Clock::now();
                u.press(key::Alt + 'A');
                if (othersAreTold) u.answer("Aceptar");
            });
    }
    bench::figure(name + " window open", open, "ms", "100");
    bench::figure(name + " window: another tab", otherTab, "ms", "30");
    bench::figure(name + " window: accepted", accept, "ms", "50");
}

const bench::Part part("configuration", [] {
    const tests::Database database(qv::Dialect::mariadb);
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business) qv::createTable(*connection, *table);
    bench::fillProducts(*connection);
    firstRows();
    loadCompany();
    saveStationValues({{"Sistemas", "Estacion", "01"}, {"Sistemas", "impfactura", "Caja"}});
    measure("company", mainprog::UpdateParameML, 'B', true);
    measure("station", mainprog::UpdateParaEstacion, 'X', false);
    saveStationValues({{"Sistemas", "impfactura", ""}, {"Sistemas", "impfacPuerto", ""}});
    qv::Session::current().stores = {};
});

}  // namespace
