/*
 * Changes a number in one row and answers what it became, either in one block of statements or
 * with an UPDATE and a SELECT in a transaction. Writes that writeAndDraw holds back travel in
 * front of the change, in the same block. When such a block fails, it is reported as a deadlock,
 * so that inTransaction repeats the work, and the next writeAndDraw then holds nothing back.
 */
#include "runtime/store/counters.h"

#include <utility>

#include "runtime/store/link.h"

namespace qv {
namespace {

std::string updateOf(const CounterChange& change, const std::string& value) {
    return "UPDATE " + change.table + " SET " + change.column + "=" + value + " WHERE " + change.row +
           (change.onlyIf.empty() ? "" : " AND " + change.onlyIf);
}

/** Whether an error concerns the whole transaction, whatever statement met it. */
bool concernsAll(Fail kind) {
    using enum Fail;
    return kind == deadlock || kind == lockWait || kind == lost || kind == cancelled || kind == full;
}

void run(Statement& block, const BoundSql& sql, HeldWrites& held) {
    try {
        block.run(sql.values);
    } catch (const DbError& error) {
        // The change itself binds no values, so an empty list means that no held write was in the
        // block and the error already tells its cause.
        if (sql.values.empty() || concernsAll(error.kind)) throw;
        held.failed = true;
        throw DbError(Fail::deadlock, error.what(), error.detail, error.native);  // which repeats the transaction
    }
}

/** The server remembers the value for this connection, so nobody else's change is read, also outside a transaction. */
std::optional<std::int64_t> changeInOneTrip(Link& link, const CounterChange& change) {
    HeldWrites& held = *link.heldWrites();
    // Emptied first, because running a statement sends whatever is still held, and the writes
    // would go out twice.
    const std::list<BoundSql> writes = std::exchange(held.writes, {});
    BoundSql sql;
    sql += "BEGIN NOT ATOMIC ";
    for (const BoundSql& write : writes) {
        sql.add(write);
        // An UPDATE that finds no row must stop the block, as it stops sendHeldWrites when sent
        // alone.
        sql += write.text.starts_with("UPDATE ") ? "; IF ROW_COUNT()<>1 THEN SIGNAL SQLSTATE '45000'; END IF; " : "; ";
    }
    // LAST_INSERT_ID(x) stores x and remembers it: a counter at 41 with the value "n+1" becomes
    // 42, and 42 is answered.
    sql += updateOf(change, "LAST_INSERT_ID(" + change.value + ")") + "; SELECT ROW_COUNT(),LAST_INSERT_ID(); END";
    Statement& block = link.prepared(sql.text);
    Count rows, now;
    run(block, sql, held);
    block.next({rows, now});
    block.close();
    return rows == 0 ? std::nullopt : std::optional(static_cast<std::int64_t>(now.units));
}

std::optional<std::int64_t> changeAndRead(Connection& connection, const CounterChange& change) {
    std::optional<std::int64_t> result;
    inTransaction(connection, [&] {
        // A repeated attempt must not keep the number of the one that was undone.
        result.reset();
        if (!connection.prepared(updateOf(change, change.value)).run()) return;
        // Leaves out onlyIf, which the change itself may have made false.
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
    auto* const link = dynamic_cast<Link*>(&connection);
    return link && link->heldWrites() ? changeInOneTrip(*link, change) : changeAndRead(connection, change);
}

void writeAndDraw(Connection& connection, const std::function<void()>& write, const std::function<void()>& draw) {
    auto* const link = dynamic_cast<Link*>(&connection);
    HeldWrites* const held = link ? link->heldWrites() : nullptr;
    // Reading the flag also clears it, so only one attempt after a failed block goes without
    // holding.
    const bool together = held && !std::exchange(held->failed, false);
    if (together) held->holding = true;
    try {
        write();
        draw();
    } catch (...) {
        if (together) held->holding = false;
        throw;
    }
    if (together) held->holding = false;
}

}  // namespace qv
