/*
 * Tells the two kinds of server apart by the version text, in which a MariaDB names itself.
 */
#include "tests/support/server_kind.h"

#include "tests/support/mariadb.h"

namespace tests {

bool onMysql() {
    // The static keeps the answer, so only the first call opens a connection.
    static const bool mysql = [] {
        const auto connection = qv::openServer(sharedServer());
        qv::Statement& statement = connection->prepared("SELECT VERSION()");
        std::string version;
        statement.run();
        statement.next({version});
        return version.find("MariaDB") == version.npos;
    }();
    return mysql;
}

}  // namespace tests
