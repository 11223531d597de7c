/*
 * Builds the pieces of SQL whose wording depends on the dialect, and gathers the values to bind to
 * them. The pieces work in pairs: on SQLite a text in a key is compared through its _K column, so
 * ordered() and place() must be asked with the same table, column and dialect. Names come from the
 * table description unless a spelling was published for that table; this shared map is swapped as
 * a whole under a lock and read without one. Values holds copies of single values or points at a
 * record's fields, and hands out places that point at either.
 */
#include "runtime/store/sql.h"

#include <algorithm>
#include <atomic>
#include <forward_list>
#include <mutex>

namespace qv::sql {
namespace {

const Column& at(const Table& table, int column) { return table.columns[static_cast<std::size_t>(column)]; }
bool isText(const Column& column) { return column.kind == Kind::text || column.kind == Kind::memo; }

// It starts at an empty map, so the loaded pointer can be followed even before the first spell().
std::atomic<const Spellings*>& spelled() {
    static const Spellings none;
    static std::atomic<const Spellings*> now = &none;
    return now;
}

// Tables are found by their address: spell() must have been given this same Table object, not a
// copy of it.
const Spelling* spellingOf(const Table& table) {
    const Spellings& all = *spelled().load();
    const auto found = all.find(&table);
    return found == all.end() ? nullptr : &found->second;
}

}  // namespace

std::string quotedName(std::string_view name) {
    std::string result;
    result.reserve(name.size() + 2);
    result += '"';
    for (const char c : name) {
        // A quote inside a name is doubled: A"B becomes "A""B".
        if (c == '"') result += c;
        result += c;
    }
    result += '"';
    return result;
}

int countedColumn(const Table& table) {
    for (std::size_t i = 0; i < table.columns.size(); ++i)
        if (table.columns[i].flags & Column::counted) return static_cast<int>(i);
    return -1;
}

void spell(Spellings ofOthers) {
    // Other threads may still read the ones before, so all stay: a program opens few databases.
    static std::mutex changing;
    static std::forward_list<Spellings> all;
    const std::lock_guard lock(changing);
    // The map enters the list before its address is published, and a forward_list does not move
    // its elements, so a pointer that a reader holds stays good. An empty map after an empty one
    // is skipped; otherwise the new map replaces the former one whole.
    if (!ofOthers.empty() || !spelled().load()->empty()) spelled() = &all.emplace_front(std::move(ofOthers));
}

const Spellings* spellings() { return spelled(); }

std::string name(const Table& table) {
    const Spelling* there = spellingOf(table);
    return quotedName(there ? there->name : table.stored);
}

std::string identity(const Table& table) {
    if (const Spelling* there = spellingOf(table)) return quotedName(there->identity);
    const int counted = countedColumn(table);
    return counted < 0 ? "\"RID\"" : quotedName(at(table, counted).name);
}

// With no counted column this compares with -1, which is no column's index. A key of two parts is
// not the identity, even if one of them is counted.
bool isIdentity(const Table& table, const Key& key) {
    return key.parts.size() == 1 && key.parts[0].column == countedColumn(table);
}

bool keyed(const Table& table, int column) {
    if (!isText(at(table, column))) return false;
    return std::any_of(table.keys.begin(), table.keys.end(), [&](const Key& key) {
        return std::any_of(key.parts.begin(), key.parts.end(),
                           [&](const KeyPart& part) { return part.column == column; });
    });
}

std::string ordered(const Table& table, int column, Dialect dialect, std::string_view alias) {
    const std::string name = at(table, column).name;
    return std::string(alias) + quotedName(dialect == Dialect::sqlite && keyed(table, column) ? name + "_K" : name);
}

std::string place(const Table& table, int column, Dialect dialect) {
    const Column& c = at(table, column);
    // A keyed text is compared with a stored sort key, so the value must pass through the same
    // function first.
    if (dialect == Dialect::sqlite) return keyed(table, column) ? "SORTKEY(?)" : "?";
    // Without the cast a bound amount is compared and calculated as a binary fraction.
    if (c.kind != Kind::decimal || !c.places) return "?";
    return "CAST(? AS DECIMAL(" + std::to_string(c.width) + "," + std::to_string(c.places) + "))";
}

// With two values for a keyed NOMBRE, SQLite gets "NOMBRE_K" IN (SORTKEY(?),SORTKEY(?)). Ask for
// at least one value: MariaDB and SQL Server refuse an empty list.
std::string oneOf(const Table& table, int column, std::size_t values, Dialect dialect, std::string_view alias) {
    const std::string one = place(table, column, dialect);
    std::string places;
    for (std::size_t i = 0; i < values; ++i) places += (i ? "," : "") + one;
    return ordered(table, column, dialect, alias) + " IN (" + places + ")";
}

std::string present(const Table& table, const Key& key, Dialect dialect, std::string_view alias) {
    const auto counted = [&](const KeyPart& part) { return part.column == countedColumn(table); };
    if (key.full || std::any_of(key.parts.begin(), key.parts.end(), counted)) return {};  // a number is never empty
    std::string result;
    for (const KeyPart& part : key.parts) {
        const bool text = isText(at(table, part.column));
        // Sort keys are blobs, and to SQLite a blob differs from every text, so a comparison with
        // '' would let all rows through.
        const char* empty = !text ? "<>0" : dialect == Dialect::sqlite ? "<>x''" : "<>''";
        result += (result.empty() ? "(" : " OR ") + ordered(table, part.column, dialect, alias) + empty;
    }
    return result + ")";
}

std::string hint(const Table& table, const Key& key, Dialect dialect) {
    if (dialect != Dialect::mariadb) return {};
    // PRIMARY is the fixed name of a primary key in MariaDB, whatever the key is called in the
    // description.
    return " FORCE INDEX(" + (isIdentity(table, key) ? "PRIMARY" : quotedName(key.name)) + ")";
}

std::string assignment(const Table& table, int column, Dialect dialect, int number) {
    const std::string name = at(table, column).name;
    if (dialect != Dialect::sqlite) return quotedName(name) + "=?";
    // The number lets one bound value serve twice: "NOMBRE"=?3,"NOMBRE_K"=SORTKEY(?3). Plain
    // question marks would need the value two times.
    const std::string value = "?" + std::to_string(number);
    return quotedName(name) + "=" + value +
           (keyed(table, column) ? "," + quotedName(name + "_K") + "=SORTKEY(" + value + ")" : "");
}

std::string limit(Dialect dialect, int rows) {
    const std::string count = std::to_string(rows);
    return dialect == Dialect::sqlserver ? " OFFSET 0 ROWS FETCH NEXT " + count + " ROWS ONLY" : " LIMIT " + count;
}

void Values::add(const Column& column, const Value& value) {
    // Places point into the cells, and a deque leaves its elements where they are when it grows at
    // the end.
    Cell& cell = cells_.emplace_back();
    if (isText(column)) {
        cell.text = value.asText();
        const bool padded = column.flags & Column::padded;
        if (const auto width = static_cast<std::size_t>(column.width); padded && length(cell.text) < width)
            cell.text.append(width - length(cell.text), ' ');
        // A padded text is bound as a memo because the SQLite link passes Kind::text through
        // clip() and binds a memo whole.
        places_.emplace_back(padded ? Kind::memo : column.kind, column.width, 0, &cell.text);
    } else if (column.kind == Kind::real) {
        cell.real = value.asNumber().real();
        places_.emplace_back(cell.real);
    } else {
        // Whole numbers travel wide: a value out of range matches nothing, instead of the largest one.
        const int places = column.kind == Kind::decimal ? column.places : 0;
        cell.number = value.asNumber().rounded(places).units;
        places_.emplace_back(Kind::decimal, column.kind == Kind::decimal ? column.width : 19, places, &cell.number);
    }
}

void Values::add(const Record& record, int column) {
    const Column& c = at(record.table(), column);
    // A padded field is copied now, so later changes to the record do not reach it; other fields
    // are bound in place, and the record must live until the statement has run.
    if (c.flags & Column::padded)
        add(c, record.field(column).read());
    else
        places_.push_back(record.field(column));
}

void Values::add(std::int64_t identity) {
    Cell& cell = cells_.emplace_back();
    cell.number = identity;
    // Bound as a wide number, since Kind::longInt has only 32 bits and an identity may have 64.
    places_.emplace_back(Kind::decimal, 19, 0, &cell.number);
}

}  // namespace qv::sql
