#pragma once
#include <cstdint>
#include <functional>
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

/**
 * In a transaction: writes rows that many stations want, and then draws a number for which they wait, too. MariaDB gets
 * both in one round trip, as long as nothing is read in between. When that fails, the transaction is repeated with single
 * statements, so that each error is told as ever.
 */
void writeAndDraw(Connection& connection, const std::function<void()>& write, const std::function<void()>& draw);

}  // namespace qv
