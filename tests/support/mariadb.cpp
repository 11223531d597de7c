/*
 * Gives a test its own database: a file in a new folder, or a randomly named database on a server.
 * Which of the two it is depends on whether the server has a name; later `file_` tells them apart,
 * in open() and when all is removed.
 */
#include "tests/support/mariadb.h"

#include <cstdlib>
#include <random>

#include "runtime/store/known_servers.h"
#include "tests/system/system.h"

namespace tests {

const qv::Server& sharedServer() {
    // Read once, at the first call; later calls get the same server.
    static const char* const given = std::getenv("QUORVIS_TEST_SERVER");
    if (given && *given) {
        const std::string address = given;
        const auto colon = address.find(':');
        static const qv::Server server{address.substr(0, colon),
                                       "",
                                       "root",
                                       "",
                                       "MariaDB Unicode",
                                       colon == address.npos ? "" : address.substr(colon + 1)};
        static const char* const certificate = std::getenv("QUORVIS_TEST_CERTIFICATE");
        if (certificate) qv::knowServer(server, certificate);
        return server;
    }
    static const MariaDb own;
    return own.settings();
}

Database::Database(qv::Dialect dialect) : Database(dialect == qv::Dialect::sqlite ? qv::Server{} : sharedServer()) {}

Database::Database(const qv::Server& server) : server_(server) {
    if (server.server.empty()) {
        file_ = newFolder() / "prueba.db";
        return;
    }
    // Programs that run at the same time may share the server, so their databases need different
    // names.
    std::random_device any;
    server_.database = "q" + std::to_string(any()) + "_" + std::to_string(any());
    qv::createDatabase(server_);
}

Database::~Database() {
    // With an error code remove_all reports a failure instead of throwing, which a destructor must
    // not do.
    std::error_code ignored;
    if (!file_.empty()) std::filesystem::remove_all(file_.parent_path(), ignored);
    if (server_.database.empty()) return;
    try {
        open()->execute("DROP DATABASE " + server_.database);
    } catch (const qv::DbError&) {
        // The server goes with the tests anyway.
    }
}

std::unique_ptr<qv::Connection> Database::open(qv::Access access) const {
    return file_.empty() ? qv::openServer(server_, access) : qv::openFile(file_.string(), access);
}

}  // namespace tests
