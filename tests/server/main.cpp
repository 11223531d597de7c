#include <iostream>
#include <limits>

#include "tests/support/mariadb.h"

// A MariaDB for a whole run of tests: says where it is, and goes when its input ends.
int main() {
    const tests::MariaDb server;
    std::cout << server.settings().server << ':' << server.settings().port << std::endl;
    std::cin.ignore(std::numeric_limits<std::streamsize>::max());
}
