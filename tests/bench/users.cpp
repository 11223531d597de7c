/*
 * Times the user list, the user form, the menu and the password check, the first three on SQLite
 * and on MariaDB. For each dialect measure opens a database, makes its connection the business
 * store of the session, fills it with a thousand users and takes its figures. The windows and the
 * records are given no connection, so the session must have its store before fill runs.
 */
#include "data/users/users.h"
#include "data/company/session.h"
#include "data/menu/menu.h"
#include "data/tables/almacen.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "data/users/passwords.h"
#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;

namespace {

void fill(qv::Connection& connection) {
    for (const qv::Table* table :
         {&SecUsuML::description(), &ProCliML::description(), &Vendedores::description(), &Almacen::description(),
          &DepartML::description(), &Grupos::description(), &Lineas::description(), &Zonas::description()})
        qv::createTable(connection, *table);
    qv::inTransaction([] {
        // The codes run from U1000 to U1999, which includes the U1500 that measure looks up.
        for (int i = 1000; i < 2000; ++i) {
            SecUsuML sec;
            sec.prime();
            sec.coduser = "U" + std::to_string(i);
            sec.descrip = "Usuario " + std::to_string(i);
            sec.zommrptdefault = 75;
            sec.accarc = sec.accfac = sec.accclientes = sec.accecon = true;
            qv::insert(sec);
        }
    });
}

void measure(qv::Dialect dialect) {
    const tests::Database database(bench::durableServer(dialect));
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    fill(*connection);
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    // The scripted Esc ends the window, so the time covers opening, drawing and closing.
    const auto shown = [](const Hook<void()>& window) {
        return bench::milliseconds([&] {
            play([&] { window(); },
                 [](User& u) {
                     u.shot("");
                     u.press(key::Esc);
                 });
        });
    };
    bench::figure("1,000 users: opened, looked at and closed" + on, shown([] { Usuarios(); }), "ms", "50");
    SecUsuML sec;
    sec.coduser = "U1500";
    // Read outside the timed work, so the figures for form and menu leave out fetching the user.
    qv::get(sec);
    bench::figure("form of a user with all rights" + on, shown([&] { Usuarios_Frm(Request::View, sec); }), "ms", "50");
    bench::figure("menu of a user" + on, bench::milliseconds([&] { menuOf(sec, {}); }), "ms", "50");
    // The session holds a plain pointer to the connection, which is closed when this function
    // returns.
    qv::Session::current().stores = {};
}

const bench::Part part("users", [] {
    SecUsuML sec;
    setPassword(sec, "SECRETA");
    bench::figure("password checked", bench::milliseconds([&] { passwordIs(sec, "SECRETA"); }), "ms", "300");
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});

}  // namespace
