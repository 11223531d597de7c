#pragma once
#include <string>

namespace qv {

/**
 * A folder for MariaDB's driver that holds only those login methods that prove a password without sending it. Empty: the
 * driver of this system has all methods built in.
 */
std::string provingMethods();

}  // namespace qv
