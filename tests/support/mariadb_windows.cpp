/*
 * Takes the server's place where none can be started: the constructor calls onlyOnLinux(), and
 * kill() and start() do nothing.
 */
#include "tests/support/kept_mariadb.h"
#include "tests/system/system.h"

namespace tests {

MariaDb::MariaDb(bool) { onlyOnLinux("no server can be started here"); }
MariaDb::~MariaDb() = default;
void MariaDb::kill() {}
void MariaDb::start() {}

std::unique_ptr<MariaDb> keptMariaDb(const std::filesystem::path&) { return std::make_unique<MariaDb>(true); }

}  // namespace tests
