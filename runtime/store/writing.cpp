/*
 * Adds, changes and deletes the rows of records, in SQLite or on a server. Inserting takes a
 * statement built once for a table and binds values in that statement's column order. Inserting,
 * updating or removing a single record runs its hooks, writes within a transaction and then tells
 * the record its stored state; an update first reads the row again, so that another station's
 * change is not overwritten. The bulk calls and the calls for amounts run no hooks. Amounts are
 * added by the database itself, so stations that change the same sum at once do not lose each
 * other's share.
 */
#include <algorithm>
#include <map>
#include <mutex>
#include <tuple>

#include "runtime/store/link.h"
#include "runtime/store/rows.h"
#include "runtime/store/table_hooks.h"
#include "runtime/store/unread_writes.h"
#include "runtime/values/moment.h"

namespace qv {
namespace {

/** To a server many rows go together. SQLite takes them one by one, so a few need less memory and are no slower. */
std::size_t rowsAtOnce(Dialect dialect) { return dialect == Dialect::sqlite ? 50 : 500; }

/** The column takes the time of writing when a new row brings none. */
bool lacksTime(const Record& record, int column) {
    return (record.table().columns[static_cast<std::size_t>(column)].flags & Column::now) &&
           record.field(column).empty();
}

/** The statement that adds a row, and the columns that it takes values for. */
struct InsertionText {
    std::string sql;
    std::vector<int> columns;

    InsertionText() = default;
    InsertionText(const Table& table, Dialect dialect) {
        std::string names, places;
        for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
            const Column& column = table.columns[static_cast<std::size_t>(i)];
            const std::string name = column.name;
            // In SQLite a keyed column has a companion column, its name plus _K, which must be
            // written together with it or sorting would follow an old value.
            const bool hasSortKey = dialect == Dialect::sqlite && sql::keyed(table, i);
            if (column.flags & Column::counted) continue;  // by the database
            // The order of this list is the order of the places in the statement, so values must
            // be bound in the same order.
            columns.push_back(i);
            // SQLite places are numbered so that one bound value can serve twice. With a counted
            // column first, then a keyed A and a plain B, the values read ?1,SORTKEY(?1),?2 and
            // only two values are bound.
            const std::string place = dialect == Dialect::sqlite ? "?" + std::to_string(columns.size()) : "?";
            names += (names.empty() ? "" : ",") + sql::quotedName(name);
            places += (places.empty() ? "" : ",") + place;
            if (hasSortKey) {
                names += "," + sql::quotedName(name + "_K");
                places += ",SORTKEY(" + place + ")";
            }
        }
        sql = "INSERT INTO " + sql::name(table) + " (" + names + ") VALUES (" + places + ")";
    }
};

// The reference outlives the lock because a map does not move its entries and a text is filled
// only once. Tables and spellings are recognised by address, so they have to stay where they are
// while the program runs.
const InsertionText& insertionText(const Table& table, Dialect dialect) {
    static std::mutex lock;
    static std::map<std::tuple<const Table*, Dialect, const sql::Spellings*>, InsertionText> texts;
    const std::lock_guard guard(lock);
    InsertionText& text = texts[{&table, dialect, sql::spellings()}];
    // A built text starts with INSERT INTO, so an empty one can only be an entry that was just
    // created.
    if (text.sql.empty()) text = InsertionText(table, dialect);
    return text;
}

// One insertion can serve many records, provided that they belong to the table of the model. Rows
// without a time of their own then share one and the same time.
struct Insertion {
    Insertion(const Record& model, Dialect dialect) : text(insertionText(model.table(), dialect)) {}

    void values(const Record& record, sql::Values& all) const {
        for (const int column : columns) {
            if (lacksTime(record, column))
                all.add(record.table().columns[static_cast<std::size_t>(column)], now);
            else
                all.add(record, column);
        }
    }

    // This must stay declared before the two references below, which are initialised from it in
    // the order of declaration.
    const InsertionText& text;
    const std::string& sql = text.sql;
    const std::vector<int>& columns = text.columns;
    // Of this station: a server elsewhere can have another time, and would list an evening under the next day.
    const std::string now = Moment::now().text();
};

// Needs an open transaction, which is handed on so that the record's state is tied to it. The
// record is altered only after the row has gone in, so a refused row leaves its fields as they
// were.
void writeNew(Connection& connection, Record& record, const Insertion& insertion) {
    sql::Values values;
    insertion.values(record, values);
    try {
        if (connection.prepared(insertion.sql).run(values) != 1)
            throw DbError(Fail::other, usualText(Fail::other), "inserted nothing · " + insertion.sql);
    } catch (const DbError& error) { rows::explain(connection, error, record); }
    // Asked for directly after the insertion, since another insertion on this connection would
    // replace the number.
    const std::int64_t rid = connection.lastId();
    const int counted = sql::countedColumn(record.table());
    if (counted >= 0) record.field(counted).write(Number(static_cast<long long>(rid)));
    // Binding did not touch the record, so the same fields are still empty here and receive
    // exactly the time that was stored.
    for (const int column : insertion.columns)
        if (lacksTime(record, column)) record.field(column).write(insertion.now);
    noteAdded(connection, record, rid);
    RecordAccess::written(record, rid, connection.transaction());
}

[[noreturn]] void tellGone(const Record& record) {
    throw DbError(Fail::gone, usualText(Fail::gone), record.table().name);
}

// Compares only the columns about to be written. If this record changes a price from 10 to 12 and
// the row now holds 11, it throws; if the price is still 10 and someone else changed the name,
// both changes stand.
void expectUnchanged(Record& record, const Record& now, std::span<const int> columns) {
    for (const int column : columns) {
        if (rows::sameValue(now.field(column).read(), RecordAccess::before(record, column))) continue;
        const Column& c = record.table().columns[static_cast<std::size_t>(column)];
        throw DbError(
            Fail::changed,
            "Otra estación modificó «" + rows::captionOf(c) + "» de este registro. Ábralo de nuevo antes de cambiarlo.",
            std::string(record.table().name) + "." + c.name);
    }
}

}  // namespace

void insert(Record& record) {
    // The hook comes before the check and before the values are bound, so what it fills in is
    // checked and stored too.
    Hooks::before(Operation::insert, record);
    Connection& connection = connectionOf(record.table());
    const Insertion insertion(record, connection.dialect());
    rows::check(record, insertion.columns);
    inTransaction(connection, [&] {
        writeNew(connection, record, insertion);
        Hooks::after(Operation::insert, record);
    });
}

// Adds many rows of one table without hooks, and without giving the records their new identity.
// The statement comes from the first record, so the others must share its table.
void insert(std::span<const Record* const> records) {
    if (records.empty()) return;
    const Table& table = records[0]->table();
    Connection& connection = connectionOf(table);
    const Insertion insertion(*records[0], connection.dialect());
    // The records are checked before the first row is sent, so an unfit one is found without any
    // database work.
    for (const Record* record : records) rows::check(*record, insertion.columns);
    const std::size_t atOnce = rowsAtOnce(connection.dialect());
    inTransaction(connection, [&] {
        // 1200 rows go to a server as 500, 500 and 200. The minimum keeps the last step within the
        // span, as cutting off more than is left would be undefined. One transaction holds the
        // parts together.
        for (auto rest = records; !rest.empty(); rest = rest.subspan(std::min(rest.size(), atOnce))) {
            const auto part = rest.first(std::min(rest.size(), atOnce));
            sql::Values values;
            for (const Record* record : part) insertion.values(*record, values);
            if (connection.runMany(insertion.sql, insertion.columns.size(), values) !=
                static_cast<std::int64_t>(part.size()))
                throw DbError(Fail::other, usualText(Fail::other), "rows are missing · " + insertion.sql);
        }
    });
}

// Adds a row without hooks and without opening a transaction. The record is constant: it learns
// neither its identity nor a time that was filled in for it.
void insertUnread(const Record& record) {
    Connection& connection = connectionOf(record.table());
    const Insertion insertion(record, connection.dialect());
    rows::check(record, insertion.columns);
    sql::Values values;
    insertion.values(record, values);
    if (connection.prepared(insertion.sql).run(values) != 1)
        throw DbError(Fail::other, usualText(Fail::other), "inserted nothing · " + insertion.sql);
}

// Lets SQLite commit the work with less waiting for the disk, so it suits work that can be
// repeated after a power failure.
void inTransactionUnsynced(Connection& connection, const std::function<void()>& work) {
    // SQLite does not let this setting be changed inside a transaction, so nested work simply
    // joins the one that is open.
    if (connection.dialect() != Dialect::sqlite || connection.inTransaction()) return inTransaction(connection, work);
    const auto waitAgain = [&] { connection.execute("PRAGMA synchronous=FULL"); };
    connection.execute("PRAGMA synchronous=NORMAL");
    try {
        inTransaction(connection, work);
    } catch (...) {
        // Full waiting has to return on failure as well, because the setting belongs to the
        // connection and would otherwise hold for later, unrelated work.
        waitAgain();
        throw;
    }
    waitAgain();
}

void update(Record& record) {
    if (!RecordAccess::stored(record)) tellGone(record);
    Hooks::before(Operation::update, record);
    // Worked out after the hook, so that fields it changed are written as well.
    std::vector<int> columns = rows::changedColumns(record);
    // The database gives the counted column its number, so it is never part of an update.
    std::erase(columns, sql::countedColumn(record.table()));
    // With nothing to write there is no transaction, and the hook for afterwards does not run.
    if (columns.empty()) return;
    rows::check(record, columns);
    Connection& connection = connectionOf(record.table());
    inTransaction(connection, [&] {
        // Reading, comparing and writing share one transaction. The fresh copy is what the
        // comparison and the rewriting go by, while the record keeps the user's values.
        const auto now = record.table().make();
        if (!rows::read(connection, *now, record.rid, true)) tellGone(record);
        expectUnchanged(record, *now, columns);
        rows::rewrite(connection, record, *now, columns);
        RecordAccess::written(record, record.rid, connection.transaction(), columns);
        Hooks::after(Operation::update, record);
    });
}

void remove(Record& record) {
    Hooks::before(Operation::remove, record);
    Connection& connection = connectionOf(record.table());
    inTransaction(connection, [&] {
        const auto now = record.table().make();
        RecordAccess::stored(record);  // after a deletion that was undone, it is its row again
        if (!record.rid || !rows::read(connection, *now, record.rid, true)) tellGone(record);
        // The row is erased by what was just read, so unsaved edits in the record play no part.
        rows::erase(connection, *now);
        RecordAccess::written(record, 0, connection.transaction());
        Hooks::after(Operation::remove, record);
    });
}

// ---- amounts that several stations change

namespace {

/** The SQL that turns an INSERT into an update when its row exists already. */
std::string otherwise(Dialect dialect) {
    // Neither form names a key, so a clash on any unique key of the table leads to the update.
    return dialect == Dialect::sqlite ? " ON CONFLICT DO UPDATE SET " : " ON DUPLICATE KEY UPDATE ";
}

// Names the value that the refused new row carried for a column, as opposed to the one already
// stored.
std::string brought(const std::string& quotedName, Dialect dialect) {
    return dialect == Dialect::sqlite ? "excluded." + quotedName : "VALUES(" + quotedName + ")";
}

// Adds the arriving decimals to the stored ones: 100 stored and 25 arriving give 125. Decimals
// listed in once, and columns of other kinds, keep what the first row brought. At least one
// decimal must remain, as SQL allows no empty list of assignments.
std::string sumsInstead(const Table& table, std::initializer_list<std::string_view> once, Dialect dialect) {
    std::string sums;
    for (const Column& column : table.columns) {
        if (column.kind != Kind::decimal || std::ranges::count(once, std::string_view(column.name))) continue;
        const std::string name = sql::quotedName(column.name);
        sums += (sums.empty() ? "" : ",") + name + "=" + name + "+" + brought(name, dialect);
    }
    return otherwise(dialect) + sums;
}

std::string fieldsInstead(const Table& table, std::initializer_list<std::string_view> fields, Dialect dialect) {
    std::string all;
    const auto take = [&](const std::string& name) {
        all += (all.empty() ? "" : ",") + sql::quotedName(name) + "=" + brought(sql::quotedName(name), dialect);
    };
    for (const std::string_view field : fields) {
        take(std::string(field));
        // The sort key was computed for the arriving row already, so it is taken over along with
        // its field.
        if (dialect == Dialect::sqlite && sql::keyed(table, table.column(field))) take(std::string(field) + "_K");
    }
    return otherwise(dialect) + all;
}

void insertOr(std::span<const Record* const> records, const std::string& instead) {
    Connection& connection = connectionOf(records[0]->table());
    const Insertion insertion(*records[0], connection.dialect());
    sql::Values values;
    for (const Record* record : records) insertion.values(*record, values);
    // The number of rows is not compared here: a server counts a row that was updated instead of
    // inserted as two.
    connection.runMany(insertion.sql + instead, insertion.columns.size(), values);
}

// Collects the columns that any of the rows adds to, sorted and without repeats, so that one
// statement fits them all. A delta's field must lie in the record of its own row, since the column
// is found by the address of its data.
std::vector<int> columnsOf(const std::vector<Adjustment>& rows) {
    std::vector<int> columns;
    for (const Adjustment& row : rows)
        for (const Delta& delta : row.deltas) columns.push_back(row.record->columnOf(delta.field.data));
    std::sort(columns.begin(), columns.end());
    columns.erase(std::unique(columns.begin(), columns.end()), columns.end());
    return columns;
}

std::vector<int> setBy(const Adjustment& row) {
    std::vector<int> columns;
    for (const Variable& field : row.set) columns.push_back(row.record->columnOf(field.data));
    return columns;
}

// Sums come first, then the columns that are set, then the identity; values must be bound in that
// order. With two sums and one set column, the set column has number 3 and the identity is the
// fourth value.
std::string adding(const Table& table, std::span<const int> columns, std::span<const int> set, Dialect dialect) {
    std::string sql = "UPDATE " + sql::name(table) + " SET ";
    for (const int column : columns) {
        const std::string name = sql::quotedName(table.columns[static_cast<std::size_t>(column)].name);
        sql += (column == columns[0] ? "" : ",") + name + "=" + name + "+" + sql::place(table, column, dialect);
    }
    int number = static_cast<int>(columns.size());
    for (const int column : set) {
        // The number is still zero when there are no sums, and then the first assignment needs no
        // comma.
        sql += number ? "," : "";
        sql += sql::assignment(table, column, dialect, ++number);
    }
    return sql + " WHERE " + sql::identity(table) + "=?";
}

// Deltas for the same column add up, so 5 and -2 give 3. A row without a delta for the column gets
// zero, which leaves its stored sum alone.
Number deltaOf(const Adjustment& row, int column) {
    Number by;
    for (const Delta& delta : row.deltas)
        if (row.record->columnOf(delta.field.data) == column) by = by + delta.by;
    return by;
}

/** Puts the stored sums into the record. A sum that has outgrown its column undoes the whole change. */
void show(Record& record, std::span<const int> columns, std::span<const Variable> sums) {
    for (const int column : columns) {
        // The sums stand in the order of the columns and are used up from the front, one for each
        // column.
        const Variable sum = sums.front(), field = record.field(column);
        field.write(sum.read());
        checkWidth(field);
        // Reading the field back shows whether it could hold the sum. If it differs, part of the
        // amount was lost on the way in.
        if (!rows::sameValue(field.read(), sum.read())) refuseAmount(sum);
        sums = sums.subspan(1);
    }
}

void readSums(Connection& connection, const std::vector<Adjustment>& rows, std::span<const int> columns) {
    if (columns.empty()) return;
    const Table& table = rows[0].record->table();
    std::string sql = "SELECT ", marks;
    sql::Values identities, sums;
    for (const int column : columns) {
        const Column& c = table.columns[static_cast<std::size_t>(column)];
        sql += sql::quotedName(c.name) + ",";
        // Empty values of the right kind, there only to be filled with what the query returns.
        sums.add(c, {});
    }
    Count rid;
    std::vector<Variable> places(std::span<const Variable>(sums).begin(), std::span<const Variable>(sums).end());
    // The identity is read last, matching its position in the SELECT.
    places.emplace_back(rid);
    for (const Adjustment& row : rows) {
        identities.add(row.record->rid);
        marks += marks.empty() ? "?" : ",?";
    }
    Statement& statement = connection.prepared(sql + sql::identity(table) + " FROM " + sql::name(table) + " WHERE " +
                                               sql::identity(table) + " IN (" + marks + ")");
    statement.run(identities);
    while (statement.next(places))
        for (const Adjustment& row : rows)
            if (row.record->rid == static_cast<std::int64_t>(rid.units)) show(*row.record, columns, sums);
}

/** A server refuses a sum that is too large by itself. SQLite would store it, and is asked at no cost. */
void addDeltas(std::vector<Adjustment> rows, bool unread) {
    if (rows.empty()) return;
    const Table& table = rows[0].record->table();
    Connection& connection = connectionOf(table);
    // The columns to set are taken from the first row, so the others must set the same ones.
    // Columns to add to may differ between rows.
    const std::vector<int> columns = columnsOf(rows), set = setBy(rows[0]);
    std::vector<int> all = columns;
    all.insert(all.end(), set.begin(), set.end());
    // A fixed order by identity keeps two stations from locking the same rows crosswise. Being
    // stable, it lets the later of two adjustments to one row have the last word on set columns.
    std::stable_sort(rows.begin(), rows.end(),
                     [](const Adjustment& a, const Adjustment& b) { return a.record->rid < b.record->rid; });
    inTransaction(connection, [&] {
        sql::Values values;
        for (const Adjustment& row : rows) {
            for (const int column : columns)
                values.add(table.columns[static_cast<std::size_t>(column)], deltaOf(row, column));
            for (const int column : set) values.add(*row.record, column);
            values.add(row.record->rid);
        }
        const std::int64_t found = connection.runMany(adding(table, columns, set, connection.dialect()),
                                                      columns.size() + set.size() + 1, values);
        // Fewer rows than asked for means that one no longer exists. The first record only lends
        // its table's name to the message.
        if (found != static_cast<std::int64_t>(rows.size())) tellGone(*rows[0].record);
        // SQLite is read even when nobody wants the sums, because reading them is what finds one
        // that is too large.
        if (!unread || connection.dialect() == Dialect::sqlite) readSums(connection, rows, columns);
        if (unread) return;
        for (const Adjustment& row : rows)
            RecordAccess::written(*row.record, row.record->rid, connection.transaction(), all);
    });
}

}  // namespace

// Adds rows, or adds their amounts to rows that exist under the same key.
void accumulate(std::span<const Record* const> records, std::initializer_list<std::string_view> once) {
    if (records.empty()) return;
    const Table& table = records[0]->table();
    insertOr(records, sumsInstead(table, once, connectionOf(table).dialect()));
}

// Adds rows, or overwrites just the named fields where a row with the same key exists.
void replace(std::span<const Record* const> records, std::initializer_list<std::string_view> fields) {
    if (records.empty()) return;
    const Table& table = records[0]->table();
    insertOr(records, fieldsInstead(table, fields, connectionOf(table).dialect()));
}

void adjust(Record& record, std::initializer_list<Delta> deltas) { adjust({{&record, deltas}}); }

void adjust(std::vector<Adjustment> rows) { addDeltas(std::move(rows), false); }
// For callers that do not need the new sums: on a server it saves the query that reads them back.
void adjustUnread(std::vector<Adjustment> rows) { addDeltas(std::move(rows), true); }

}  // namespace qv
