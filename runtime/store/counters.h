#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "runtime/store/connection.h"

namespace qv {

/** The change of a whole number in one row, as pieces of SQL. */
struct CounterChange {
    std::string table, column, value;
    std::string row;     // the condition that finds it
    std::string onlyIf;  // a further condition, which need not hold afterwards
};

/**
 * Changes a counter and answers what it has become; nothing when there was no such row. No other station gets a number in
 * between, and MariaDB is asked only once.
 */
std::optional<std::int64_t> changeCounter(Connection& connection, const CounterChange& change);

}  // namespace qv
