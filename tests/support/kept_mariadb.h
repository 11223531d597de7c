#pragma once
#include <filesystem>
#include <memory>

#include "tests/support/mariadb.h"

namespace tests {

/** A server that waits for its disk, and whose data stay in this folder for the next time. */
std::unique_ptr<MariaDb> keptMariaDb(const std::filesystem::path& folder);

}  // namespace tests
