/*
 * Reads rows into a record by key or identity, and steps through a table in key order. The public
 * functions pick the key and leave the search to Seek, which tries one-row queries from the
 * longest shared key prefix to the shortest and stops at the first hit. A miss leaves the record
 * as it was, so the next query still starts from the same values. Connections come from the stores
 * of the calling thread, or of the process when the thread has none.
 */
#include "runtime/store/records.h"

#include <map>
#include <mutex>
#include <tuple>
#include <utility>

#include "runtime/store/rows.h"
#include "runtime/store/table_hooks.h"

namespace qv {
namespace {

// Null means that this thread uses the stores of the process. The pointer owns nothing: whoever
// sets it keeps the stores alive until it is replaced.
thread_local Stores* ofThread = nullptr;

const Key& keyOf(const Record& record, KeyNo key) {
    const Table& table = record.table();
    const Key* found = key.index < 0 ? table.primary() : &table.keys[static_cast<std::size_t>(key.index)];
    if (!found) throw std::logic_error(std::string("no primary key: ") + table.name);
    return *found;
}

/**
 * Moves a record along a key. One short query for each part of the key, most exact first: that is what an index answers
 * at once, however large the table.
 */
class Seek {
  public:
    enum Start : std::uint8_t { fields, row };  // from what the fields hold, or from the row as it was read

    // `row` needs a stored record; otherwise the fields count after all. The hook runs once for
    // each Seek, however many queries follow. connection_ has to stay declared before dialect_,
    // which is read from it.
    Seek(Record& record, const Key& key, bool forward, Start start = fields)
        : record_(record),
          table_(record.table()),
          key_(key),
          forward_(forward),
          fromRow_(start == row && RecordAccess::stored(record)),
          connection_(connectionOf(table_)),
          dialect_(connection_.dialect()),
          count_(static_cast<int>(key.parts.size())) {
        Hooks::before(Operation::read, record_);
    }

    /** Finds a row that shares the first parts of the key. */
    bool sharing(int parts) { return query(parts, nullptr); }

    // With a key of three parts holding 1, 2, 3 and `fixed` = 1, this asks for 1, 2, >=3, then for
    // 1, >2, and stops there, because the first part must not change.
    bool atOrAfter(int fixed) {
        if (fixed >= count_) return sharing(count_);
        return query(count_ - 1, "=") || beyond(count_ - 2, fixed);
    }

    // Rows with equal values in a key that is not unique follow each other by identity, so the
    // rest of those comes first. That needs the identity of the row as it was read.
    bool after(int fixed) {
        if (!(key_.unique || key_.primary) && fromRow_ && query(count_, "")) return true;
        return beyond(count_ - 1, fixed);
    }

  private:
    bool beyond(int part, int fixed) {
        for (; part >= fixed; --part)
            if (query(part, "")) return true;
        return false;
    }

    Value value(int column) const {
        return fromRow_ ? RecordAccess::before(record_, column) : record_.field(column).read();
    }

    // A descending part turns the comparison and the sort order round together. `part` equal to
    // count_ stands for the identity, which has no direction of its own.
    std::string direction(int part, const char* up, const char* down) const {
        const bool descending = part < count_ && key_.parts[static_cast<std::size_t>(part)].descending;
        return forward_ != descending ? up : down;
    }

    /**
     * Finds the row that shares `equal` key parts and lies beyond the next part's value, or at it when `orAt` is "=".
     */
    bool query(int equal, const char* orAt) {
        std::string sql = rows::selection(table_, dialect_) + sql::hint(table_, key_, dialect_);
        sql::Values values;
        const char* glue = " WHERE ";
        // Adds the placeholder and its value in one step, which keeps both in the same order.
        const auto compare = [&](int part, const std::string& by) {
            const int column = key_.parts[static_cast<std::size_t>(part)].column;
            sql += glue + sql::ordered(table_, column, dialect_) + by + sql::place(table_, column, dialect_);
            glue = " AND ";
            values.add(table_.columns[static_cast<std::size_t>(column)], value(column));
        };
        for (int part = 0; part < equal; ++part) compare(part, "=");
        if (orAt && equal < count_) compare(equal, direction(equal, ">", "<") + orAt);
        if (orAt && equal == count_) {
            sql += glue + sql::identity(table_) + direction(equal, ">?", "<?");
            values.add(record_.rid);
        }
        // On SQLite the index of such a unique key has this condition too, and SQLite uses a
        // partial index only when the query implies its condition.
        if (const std::string present = sql::present(table_, key_, dialect_); !present.empty()) sql += glue + present;
        if (!rows::read(connection_, sql + order(equal) + sql::limit(dialect_, 1), values, record_)) return false;
        Hooks::after(Operation::read, record_);
        return true;
    }

    // The parts before `from` are fixed by equality and need no sorting. The identity settles the
    // order of equal rows, and has to agree with the comparison in query.
    std::string order(int from) const {
        std::string text;
        for (int part = from; part < count_; ++part)
            text += (text.empty() ? " ORDER BY " : ",") +
                    sql::ordered(table_, key_.parts[static_cast<std::size_t>(part)].column, dialect_) +
                    direction(part, "", " DESC");
        if (key_.unique || key_.primary) return text;
        return text + (text.empty() ? " ORDER BY " : ",") + sql::identity(table_) + direction(count_, "", " DESC");
    }

    Record& record_;
    const Table& table_;
    const Key& key_;
    bool forward_, fromRow_;
    Connection& connection_;
    Dialect dialect_;
    int count_;
};

}  // namespace

Stores& stores() {
    static Stores ofProcess;
    return ofThread ? *ofThread : ofProcess;
}

Stores* useStores(Stores* mine) { return std::exchange(ofThread, mine); }

// The last match wins. Invoices fall back to the business database, but a missing work or station
// store does not: it throws, unless the table has an entry in `apart`.
Connection& connectionOf(const Table& table) {
    const Stores& all = stores();
    Connection* found = all.business;
    if (table.place == Place::invoices && all.invoices) found = all.invoices;
    if (table.place == Place::work) found = all.work;
    if (table.place == Place::station) found = all.station;
    if (const auto own = all.apart.find(&table); own != all.apart.end()) found = own->second;
    if (!found) throw DbError(Fail::other, "No hay una base de datos abierta.", table.name);
    return *found;
}

bool get(Record& record, KeyNo key) {
    const Key& wanted = keyOf(record, key);
    return Seek(record, wanted, true).sharing(static_cast<int>(wanted.parts.size()));
}

bool getOrClear(Record& record, KeyNo key) {
    if (get(record, key)) return true;
    record.clear();
    return false;
}

bool reread(Record& record) {
    Hooks::before(Operation::read, record);
    if (!rows::read(connectionOf(record.table()), record, record.rid)) return false;
    Hooks::after(Operation::read, record);
    return true;
}

bool first(Record& record, KeyNo key, int fixed) { return Seek(record, keyOf(record, key), true).atOrAfter(fixed); }
// Ignores the values after the first `fixed` parts: with key (A, B), `fixed` = 1 and A = 5 it
// takes the highest B among the rows with A = 5. With 0 it takes the last row of the key.
bool last(Record& record, KeyNo key, int fixed) { return Seek(record, keyOf(record, key), false).sharing(fixed); }
bool next(Record& record, KeyNo key, int fixed) {
    return Seek(record, keyOf(record, key), true, Seek::row).after(fixed);
}
bool previous(Record& record, KeyNo key, int fixed) {
    return Seek(record, keyOf(record, key), false, Seek::row).after(fixed);
}

namespace rows {

// The answer stays valid after the lock is released, because a map does not move its entries and a
// finished text is not written again. Tables are told apart by address.
const std::string& selection(const Table& table, Dialect dialect) {
    static std::mutex lock;
    static std::map<std::tuple<const Table*, Dialect, const sql::Spellings*>, std::string> texts;
    const std::lock_guard guard(lock);
    std::string& text = texts[{&table, dialect, sql::spellings()}];
    if (text.empty()) {
        text = "SELECT ";
        for (const Column& column : table.columns) text += sql::quotedName(column.name) + ",";
        text += sql::identity(table) + " FROM " + sql::name(table);
    }
    return text;
}

namespace {

/** The variables that take a whole row: its fields, and its identity. */
std::vector<Variable> placesOf(const Record& record, Count& rid) {
    std::vector<Variable> places;
    places.reserve(record.table().columns.size() + 1);
    // The same order as in selection: the columns by position, then the identity.
    for (std::size_t i = 0; i < record.table().columns.size(); ++i) places.push_back(record.field(static_cast<int>(i)));
    places.emplace_back(rid);
    return places;
}

}  // namespace

void readEach(Connection& connection, const std::string& sql, std::span<const Variable> in, Record& record,
              std::span<const std::string_view> columns, const std::function<void()>& found) {
    Statement& statement = connection.prepared(sql);
    statement.run(in);
    Count rid;
    std::vector<Variable> places;
    for (const std::string_view column : columns) places.push_back(record.field(column));
    if (columns.empty()) places = placesOf(record, rid);
    while (statement.next(places)) {
        // The one record is overwritten by each row, so `found` has to copy what it wants to keep.
        // A partial selection brings no identity and is not marked as loaded.
        if (columns.empty()) RecordAccess::loaded(record, static_cast<std::int64_t>(rid.units));
        found();
    }
}

bool read(Connection& connection, const std::string& sql, std::span<const Variable> in, Record& record) {
    Statement& statement = connection.prepared(sql);
    statement.run(in);
    Count rid;
    if (!statement.next(placesOf(record, rid))) return false;
    statement.close();
    RecordAccess::loaded(record, static_cast<std::int64_t>(rid.units));
    return true;
}

bool read(Connection& connection, Record& record, std::int64_t rid, bool locked) {
    const Table& table = record.table();
    sql::Values identity;
    identity.add(rid);
    // SQLite has no FOR UPDATE, so `locked` changes nothing there.
    const char* lock = locked && connection.dialect() == Dialect::mariadb ? " FOR UPDATE" : "";
    return read(connection, selection(table, connection.dialect()) + " WHERE " + sql::identity(table) + "=?" + lock,
                identity, record);
}

}  // namespace rows
}  // namespace qv
