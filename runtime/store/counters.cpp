#include "runtime/store/counters.h"

#include "runtime/store/link.h"

namespace qv {
namespace {

std::string updateOf(const CounterChange& change, const std::string& value) {
    return "UPDATE " + change.table + " SET " + change.column + "=" + value + " WHERE " + change.row +
           (change.onlyIf.empty() ? "" : " AND " + change.onlyIf);
}

/** The server remembers the value for this connection, so nobody else's change is read, also outside a transaction. */
std::optional<std::int64_t> changeInOneTrip(Connection& connection, const CounterChange& change) {
    Statement& block =
        connection.prepared("BEGIN NOT ATOMIC " + updateOf(change, "LAST_INSERT_ID(" + change.value + ")") +
                            "; SELECT ROW_COUNT(),LAST_INSERT_ID(); END");
    Count rows, now;
    block.run();
    block.next({rows, now});
    block.close();
    return rows == 0 ? std::nullopt : std::optional(static_cast<std::int64_t>(now.units));
}

std::optional<std::int64_t> changeAndRead(Connection& connection, const CounterChange& change) {
    std::optional<std::int64_t> result;
    inTransaction(connection, [&] {
        result.reset();
        if (!connection.prepared(updateOf(change, change.value)).run()) return;
        Statement& read =
            connection.prepared("SELECT " + change.column + " FROM " + change.table + " WHERE " + change.row);
        read.run();
        Count now;
        if (read.next({now})) result = static_cast<std::int64_t>(now.units);
        read.close();
    });
    return result;
}

}  // namespace

std::optional<std::int64_t> changeCounter(Connection& connection, const CounterChange& change) {
    const auto* const link = dynamic_cast<const Link*>(&connection);
    return link && link->runsBlocks() ? changeInOneTrip(connection, change) : changeAndRead(connection, change);
}

}  // namespace qv
