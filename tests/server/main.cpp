#include <iostream>
#include <limits>

#include "runtime/store/known_servers.h"
#include "tests/support/mariadb.h"

// A server for a whole run of tests: says where it is and by which certificate it is known, and goes when its input ends.
int main() {
    const tests::MariaDb server;
    std::cout << server.settings().server << ':' << server.settings().port << ' '
              << qv::knownFingerprint(server.settings()) << std::endl;
    std::cin.ignore(std::numeric_limits<std::streamsize>::max());
}
