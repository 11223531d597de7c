#include "tests/support/mariadb.h"
#include "tests/system/system.h"

namespace tests {

MariaDb::MariaDb(bool) { onlyOnLinux("no server can be started here"); }
MariaDb::~MariaDb() = default;
void MariaDb::kill() {}
void MariaDb::start() {}

}  // namespace tests
