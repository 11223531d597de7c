/*
 * Writes the SQL that creates tables from their descriptions and brings existing tables up to
 * them, for MariaDB and SQLite. createStatements describes a new table; storedTables reads what a
 * database holds, and missingStatements compares that with a description and answers only what has
 * to be added, widened or renamed. Those two statement builders run nothing, while createTable and
 * renewSortKeys do. Each dialect has helper columns: on SQLite sort keys ending in _K, which the
 * indexes use in place of the text, and on MariaDB marks starting with U_, which limit a unique
 * index to certain rows.
 */
#include "runtime/store/schema.h"

#include <algorithm>

#include "runtime/store/sql.h"
#include "runtime/store/table_hooks.h"

namespace qv {
namespace {

using sql::quotedName;

/** Texts of 40 to 63 characters get 64, because MariaDB can move those out of a row that is too wide. */
int storedWidth(int width) { return width >= 40 && width < 64 ? 64 : width; }

bool isText(const Column& column) { return column.kind == Kind::text || column.kind == Kind::memo; }

// Doubles each quote, so that O'Neil becomes 'O''Neil'.
std::string textLiteral(std::string_view text) {
    std::string result = "'";
    for (const char c : text) result += c == '\'' ? "''" : std::string(1, c);
    return result + "'";
}

std::string type(const Column& column, Dialect dialect) {
    const std::string width = std::to_string(storedWidth(column.width));
    // SQLite keeps a decimal as a whole number of its smallest unit, so initial has to scale the
    // default in the same way.
    if (dialect == Dialect::sqlite) return isText(column) ? "TEXT" : column.kind == Kind::real ? "REAL" : "INTEGER";
    switch (column.kind) {
        case Kind::text:
            return "VARCHAR(" + width + ")";
        case Kind::memo:
            // TEXT holds 65,535 bytes. At four bytes a character, 16,000 characters take 64,000
            // and still fit.
            return column.width > 16000 ? "MEDIUMTEXT" : "TEXT";
        case Kind::flag:
        case Kind::byte:
            return "TINYINT UNSIGNED";
        case Kind::shortInt:
            return "SMALLINT";
        case Kind::real:
            return "DOUBLE";
        case Kind::decimal:
            return "DECIMAL(" + width + "," + std::to_string(column.places) + ")";
        // Kinds without a case of their own, such as longInt, date and time, end here.
        default:
            return "INT";
    }
}

std::string initial(const Column& column, Dialect dialect, bool added) {
    if (column.flags & Column::now) {
        if (dialect == Dialect::mariadb) return "(DATE_FORMAT(NOW(),'%Y-%m-%d %H:%i:%s'))";
        return added ? "''" : "(datetime('now','localtime'))";  // a column that is added later takes constants only
    }
    const std::string text = column.initial ? column.initial : "";
    // MySQL takes only an expression for a long text, and MariaDB takes both.
    if (column.kind == Kind::memo && dialect == Dialect::mariadb) return "(" + textLiteral(text) + ")";
    if (isText(column)) return textLiteral(text);
    const Number number = Number::of(text);
    if (column.kind != Kind::decimal || dialect != Dialect::sqlite) return number.plain();
    // With two places, 1.5 becomes 150, as the INTEGER column stores it.
    return Number(number.rounded(column.places).units, 0).plain();
}

/** The SQL definition of a column. `added` says that its table has rows already. */
std::string definition(const Column& column, Dialect dialect, bool added = false) {
    // widened() relies on this shape: the quoted name comes first, and NOT NULL follows the type
    // directly.
    std::string text =
        quotedName(column.name) + " " + type(column, dialect) + " NOT NULL DEFAULT " + initial(column, dialect, added);
    // Other programs select and insert without naming columns: they must not meet one that is new to them.
    if (dialect == Dialect::mariadb && (added || (column.flags & Column::ours))) text += " INVISIBLE";
    return text;
}

// A table has either a counted column of its own, which then serves as identity, or an extra RID
// column. On SQLite, AUTOINCREMENT also keeps the numbers of deleted rows from being given out
// again.
std::string identityDefinition(const Table& table, Dialect dialect) {
    const int counted = sql::countedColumn(table);
    const std::string name = quotedName(counted < 0 ? "RID" : table.columns[static_cast<std::size_t>(counted)].name);
    if (dialect == Dialect::sqlite) return name + " INTEGER PRIMARY KEY AUTOINCREMENT";
    if (counted >= 0) return name + " INT NOT NULL AUTO_INCREMENT PRIMARY KEY";
    return name + " BIGINT UNSIGNED NOT NULL AUTO_INCREMENT INVISIBLE PRIMARY KEY";
}

bool unique(const Key& key) { return key.unique || key.primary; }
/** MariaDB has no conditions on indexes: a further part that is NULL keeps empty rows out of a unique one. */
bool marked(const Table& table, const Key& key) {
    return unique(key) && !sql::present(table, key, Dialect::mariadb).empty();
}
// The column, the index and the search in sameIndex all have to use this same name.
std::string mark(const Key& key) { return std::string("U_") + key.name; }

// The mark is 1 for rows that count and NULL for the others, and a unique index does not treat two
// NULLs as equal. Two rows with code 5 both give (5, 1) and collide; two rows with an empty code
// give NULL in the mark and do not.
std::string markDefinition(const Table& table, const Key& key) {
    return quotedName(mark(key)) + " TINYINT AS (IF(" + sql::present(table, key, Dialect::mariadb) +
           ",1,NULL)) VIRTUAL INVISIBLE";
}

// The mark goes last, so that the index still begins with the parts of the key. A key needs at
// least one part, because the first one opens the bracket.
std::string parts(const Table& table, const Key& key, Dialect dialect) {
    std::string text;
    for (const KeyPart& part : key.parts)
        text +=
            (text.empty() ? "(" : ",") + sql::ordered(table, part.column, dialect) + (part.descending ? " DESC" : "");
    return text + (dialect == Dialect::mariadb && marked(table, key) ? "," + quotedName(mark(key)) : "") + ")";
}

std::string indexClause(const Table& table, const Key& key) {
    return std::string(unique(key) ? "UNIQUE " : "") + "KEY " + quotedName(key.name) + " " +
           parts(table, key, Dialect::mariadb);
}

/** The statement that creates an index on SQLite, where index names are shared by all tables. */
std::string sqliteIndex(const Table& table, const Key& key) {
    // The table's name in front keeps keys of the same name in two tables apart. The WHERE
    // condition does for SQLite what the mark column does for MariaDB.
    return std::string("CREATE ") + (unique(key) ? "UNIQUE " : "") + "INDEX IF NOT EXISTS " +
           quotedName(std::string(table.stored) + "." + key.name) + " ON " + quotedName(table.stored) + " " +
           parts(table, key, Dialect::sqlite) +
           (marked(table, key) ? " WHERE " + sql::present(table, key, Dialect::sqlite) : "");
}

std::string joined(const std::vector<std::string>& texts) {
    std::string all;
    for (const std::string& text : texts) all += (all.empty() ? "" : ", ") + text;
    return all;
}

std::vector<std::string> createForMariadb(const Table& table) {
    std::vector<std::string> all;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i)
        all.push_back(i == sql::countedColumn(table)
                          ? identityDefinition(table, Dialect::mariadb)
                          : definition(table.columns[static_cast<std::size_t>(i)], Dialect::mariadb));
    // A counted column was defined in its own place above; only a table without one gets RID,
    // after all its columns.
    if (sql::countedColumn(table) < 0) all.push_back(identityDefinition(table, Dialect::mariadb));
    for (const Key& key : table.keys) {
        // The identity is already the primary key by its column definition, so a second index
        // would be of no use.
        if (sql::isIdentity(table, key)) continue;
        if (marked(table, key)) all.push_back(markDefinition(table, key));
        all.push_back(indexClause(table, key));
    }
    // With the DYNAMIC row format InnoDB can keep long variable columns wholly outside the row,
    // which storedWidth counts on.
    return {"CREATE TABLE IF NOT EXISTS " + quotedName(table.stored) + " (" + joined(all) +
            ") ENGINE=InnoDB ROW_FORMAT=DYNAMIC"};
}

std::vector<std::string> createForSqlite(const Table& table) {
    std::vector<std::string> all, keys;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
        const Column& column = table.columns[static_cast<std::size_t>(i)];
        all.push_back(i == sql::countedColumn(table) ? identityDefinition(table, Dialect::sqlite)
                                                     : definition(column, Dialect::sqlite));
        // Sort key columns are collected apart and put at the end, so that the described columns
        // keep their positions. They have no default and may be NULL until they are filled.
        if (sql::keyed(table, i)) keys.push_back(quotedName(std::string(column.name) + "_K") + " BLOB");
    }
    if (sql::countedColumn(table) < 0) all.push_back(identityDefinition(table, Dialect::sqlite));
    all.insert(all.end(), keys.begin(), keys.end());
    std::vector<std::string> statements{"CREATE TABLE IF NOT EXISTS " + quotedName(table.stored) + " (" + joined(all) +
                                        ")"};
    // CREATE TABLE in SQLite has no clause for ordinary indexes, so each needs a statement of its
    // own, after the table.
    for (const Key& key : table.keys)
        if (!sql::isIdentity(table, key)) statements.push_back(sqliteIndex(table, key));
    return statements;
}

}  // namespace

std::string scriptStart(Dialect dialect) {
    // quotedName writes names in double quotes, which MariaDB reads as names only with
    // ANSI_QUOTES. Strict mode turns a value that does not fit into an error instead of cutting
    // it.
    return dialect == Dialect::mariadb ? "SET sql_mode='STRICT_ALL_TABLES,ANSI_QUOTES'" : "PRAGMA foreign_keys=OFF";
}

std::vector<std::string> createStatements(const Table& table, Dialect dialect) {
    return dialect == Dialect::sqlite ? createForSqlite(table) : createForMariadb(table);
}

void createTable(Connection& connection, const Table& table) {
    const auto all = [&] {
        Hooks::beforeCreating(table);
        for (const std::string& statement : createStatements(table, connection.dialect()))
            connection.execute(statement);
        Hooks::afterCreating(table);
    };
    // SQLite can undo CREATE TABLE, so the table, its indexes and the work of the hooks stand or
    // fall together. MariaDB commits at each such statement, and a transaction would not hold
    // them.
    if (connection.dialect() == Dialect::sqlite)
        inTransaction(connection, all);
    else
        all();
}

// ---- what is there already

const StoredColumn* StoredTable::column(const std::string& wanted) const {
    // Names are compared without regard to case. The pointer leads into `columns` and is good only
    // until that vector changes.
    for (const StoredColumn& column : columns)
        if (upper(column.name) == upper(wanted)) return &column;
    return nullptr;
}

namespace {

// Both column queries have to give the eight values in the order in which readColumns takes them.
// SQLite gives no collation and zero widths, which only the MariaDB changes look at, and reports a
// primary key column as automatic.
const char* const sqliteColumns = R"(
    SELECT t.name, c.name, c.type, '', 0, 0, c.pk, 0 FROM sqlite_master t, pragma_table_info(t.name) c
    WHERE t.type='table' AND t.name NOT LIKE 'sqlite_%' ORDER BY t.name, c.cid)";
// The width is the number of characters for texts and the precision for numbers.
const char* const serverColumns = R"(
    SELECT table_name, column_name, column_type,
           COALESCE(CONCAT('CHARACTER SET ', character_set_name, ' COLLATE ', collation_name), ''),
           COALESCE(character_maximum_length, numeric_precision, 0), COALESCE(numeric_scale, 0),
           extra LIKE '%auto_increment%', is_nullable='YES'
    FROM information_schema.columns WHERE table_schema=DATABASE() ORDER BY table_name, ordinal_position)";
// The name of an indexed expression is NULL in SQLite and becomes an empty text here. Sorting by
// seqno matters, because readIndexes appends the columns as they come.
const char* const sqliteIndexes = R"(
    SELECT t.name, i.name, COALESCE(c.name, ''), i."unique"
    FROM sqlite_master t, pragma_index_list(t.name) i, pragma_index_info(i.name) c
    WHERE t.type='table' ORDER BY t.name, i.name, c.seqno)";
const char* const serverIndexes = R"(
    SELECT table_name, index_name, column_name, 1 - non_unique
    FROM information_schema.statistics WHERE table_schema=DATABASE() ORDER BY table_name, index_name, seq_in_index)";

void readColumns(Connection& connection, std::map<std::string, StoredTable>& tables) {
    Statement& statement = connection.prepared(connection.dialect() == Dialect::sqlite ? sqliteColumns : serverColumns);
    statement.run();
    std::string table;
    StoredColumn column;
    Count width, places;
    std::uint8_t automatic = 0, nullable = 0;
    while (statement.next({table, column.name, column.type, column.collation, width, places, automatic, nullable})) {
        column.type = lower(column.type);
        // LONGTEXT reports 4,294,967,295 characters, more than an int holds, so the width is cut
        // to 1,073,741,824.
        column.width = static_cast<int>(std::min<Wide>(width.units, 1 << 30));
        column.places = static_cast<int>(places.units);
        column.automatic = automatic;
        column.nullable = nullable;
        // The map is keyed by the name in upper case, and `name` keeps the spelling of the
        // database for use in statements.
        StoredTable& stored = tables[upper(table)];
        stored.name = table;
        stored.columns.push_back(column);
    }
}

void readIndexes(Connection& connection, std::map<std::string, StoredTable>& tables) {
    Statement& statement = connection.prepared(connection.dialect() == Dialect::sqlite ? sqliteIndexes : serverIndexes);
    statement.run();
    std::string table, index, column;
    std::uint8_t single = 0;
    while (statement.next({table, index, column, single})) {
        const auto found = tables.find(upper(table));
        // Indexes are kept only for tables that readColumns has entered; it passes over SQLite's
        // internal ones.
        if (found == tables.end()) continue;
        StoredIndex& stored = found->second.indexes[upper(index)];
        stored.name = index;
        stored.unique = single;
        stored.columns.push_back(upper(column));
    }
}

/** A column of another program's table that cannot hold all of our values. */
bool tooNarrow(const Column& column, const StoredColumn& stored) {
    // readColumns has put the type in lower case, so plain comparisons do. A stored type that is
    // not recognised for the kind is left as it is.
    const bool text = stored.type.find("char") != stored.type.npos || stored.type.find("text") != stored.type.npos;
    const auto is = [&](const char* type) { return stored.type.starts_with(type); };
    switch (column.kind) {
        case Kind::text:
        case Kind::memo:
            return text && stored.width < column.width;
        case Kind::decimal:
            // Digits before the point are compared apart from the places. For DECIMAL(10,2) of
            // ours, a stored DECIMAL(9,3) has places enough, but only 6 digits before the point
            // where 8 are needed.
            return is("decimal") &&
                   (stored.places < column.places || stored.width - stored.places < column.width - column.places);
        case Kind::flag:
            return false;
        case Kind::byte:
            // A byte goes up to 255, a signed TINYINT only to 127.
            return is("tinyint") && stored.type.find("unsigned") == stored.type.npos;
        case Kind::shortInt:
            return is("tinyint");
        case Kind::longInt:
        case Kind::date:
        case Kind::time:
            return is("tinyint") || is("smallint") || is("mediumint");
        default:
            return false;
    }
}

std::string widened(const Column& column, const StoredColumn& stored) {
    Column wider = column;
    if (column.kind == Kind::byte) wider.kind = Kind::shortInt;  // negative values of others stay
    if (column.kind == Kind::decimal) {
        // Neither side may lose digits: DECIMAL(10,2) of ours and a stored DECIMAL(9,3) give 8
        // digits before the point and 3 after it, so DECIMAL(11,3).
        wider.places = static_cast<short>(std::max<int>(column.places, stored.places));
        wider.width =
            static_cast<short>(std::max(column.width - column.places, stored.width - stored.places) + wider.places);
    }
    std::string text = definition(wider, Dialect::mariadb);
    const std::string rule = " NOT NULL";
    // The character set has to follow the type directly, so it goes in ahead of NOT NULL. A column
    // that allowed NULL goes on allowing it, since its rows may hold some.
    text.replace(text.find(rule), rule.size(),
                 (stored.collation.empty() ? "" : " " + stored.collation) + (stored.nullable ? " NULL" : rule));
    return text.replace(0, quotedName(column.name).size(), quotedName(stored.name));
}

/** Finds a stored index with the same parts as this key, whatever its name. */
const StoredIndex* sameIndex(const Table& table, const Key& key, const StoredTable& stored, Dialect dialect) {
    std::vector<std::string> wanted;
    for (const KeyPart& part : key.parts) {
        const std::string name = table.columns[static_cast<std::size_t>(part.column)].name;
        // SQLite indexes the sort key in place of the text, so that is the name to look for.
        wanted.push_back(upper(name) + (dialect == Dialect::sqlite && sql::keyed(table, part.column) ? "_K" : ""));
    }
    std::vector<std::string> withMark = wanted;
    // An index counts with the mark or without it, so a unique index that another program made
    // over the same parts is accepted.
    withMark.push_back(upper(mark(key)));
    // PRIMARY is passed over because changesForMariadb renames what it gets from here, and MariaDB
    // does not rename a primary key.
    for (const auto& [name, index] : stored.indexes)
        if (name != "PRIMARY" && index.unique == unique(key) && (index.columns == wanted || index.columns == withMark))
            return &index;
    return nullptr;
}

std::vector<std::string> changesForMariadb(const Table& table, const StoredTable& stored) {
    std::vector<std::string> changes;
    for (const Column& column : table.columns) {
        const StoredColumn* there = stored.column(column.name);
        if (!there)
            changes.push_back("ADD COLUMN " + definition(column, Dialect::mariadb, true));
        else if (tooNarrow(column, *there))
            changes.push_back("MODIFY COLUMN " + widened(column, *there));
    }
    // Any column that numbers itself can serve as identity. Otherwise RID is added with a unique
    // key and not as primary key, as the table may have one already; MariaDB wants an
    // AUTO_INCREMENT column to be in some key.
    const bool numbered =
        std::any_of(stored.columns.begin(), stored.columns.end(), [](const StoredColumn& c) { return c.automatic; });
    if (!numbered)
        changes.push_back(
            "ADD COLUMN \"RID\" BIGINT UNSIGNED NOT NULL AUTO_INCREMENT INVISIBLE, ADD UNIQUE KEY \"RID\" (\"RID\")");
    for (const Key& key : table.keys) {
        if (sql::isIdentity(table, key)) continue;
        const StoredIndex* index = sameIndex(table, key, stored, Dialect::mariadb);
        if (!index) {
            // The mark column can be there without the index, and adding it twice would fail. When
            // it is missing, it goes ahead of the index that uses it.
            if (marked(table, key) && !stored.column(mark(key)))
                changes.push_back("ADD COLUMN " + markDefinition(table, key));
            changes.push_back("ADD " + indexClause(table, key));
        } else if (upper(index->name) != upper(key.name)) {
            // An index with the right parts under another name is renamed, which saves building it
            // again.
            changes.push_back("RENAME INDEX " + quotedName(index->name) + " TO " + quotedName(key.name));
        }
    }
    if (changes.empty()) return {};
    // All changes go into one ALTER TABLE, so that a large table is not worked through once for
    // each.
    return {"ALTER TABLE " + quotedName(stored.name) + " " + joined(changes)};
}

std::vector<std::string> changesForSqlite(const Table& table, const StoredTable& stored) {
    std::vector<std::string> all;
    const std::string start = "ALTER TABLE " + quotedName(stored.name) + " ADD COLUMN ";
    // SQLite adds one column for each ALTER TABLE, hence the separate statements. Nothing is
    // widened, because SQLite does not enforce the width of a type.
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
        const Column& column = table.columns[static_cast<std::size_t>(i)];
        const std::string key = std::string(column.name) + "_K";
        if (!stored.column(column.name)) all.push_back(start + definition(column, Dialect::sqlite, true));
        // The order counts: the text column first, then its sort key, then the UPDATE that fills
        // it for the rows already there, and the indexes over it last. SORTKEY is not built into
        // SQLite, so the connection that runs this has to provide it.
        if (!sql::keyed(table, i) || stored.column(key)) continue;
        all.push_back(start + quotedName(key) + " BLOB");
        all.push_back("UPDATE " + quotedName(stored.name) + " SET " + quotedName(key) + "=SORTKEY(" +
                      quotedName(column.name) + ")");
    }
    for (const Key& key : table.keys)
        if (!sql::isIdentity(table, key) && !sameIndex(table, key, stored, Dialect::sqlite))
            all.push_back(sqliteIndex(table, key));
    return all;
}

}  // namespace

std::map<std::string, StoredTable> storedTables(Connection& connection) {
    std::map<std::string, StoredTable> tables;
    // Columns come first, because readIndexes adds only to tables that are already in the map.
    readColumns(connection, tables);
    readIndexes(connection, tables);
    return tables;
}

std::vector<std::string> missingStatements(const Table& table, const StoredTable& stored, Dialect dialect) {
    return dialect == Dialect::sqlite ? changesForSqlite(table, stored) : changesForMariadb(table, stored);
}

void renewSortKeys(Connection& connection, const Table& table, bool all) {
    if (connection.dialect() != Dialect::sqlite) return;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
        if (!sql::keyed(table, i)) continue;
        const std::string name = table.columns[static_cast<std::size_t>(i)].name, key = quotedName(name + "_K");
        // Without `all`, only rows that have no sort key yet are filled. With it, each key is
        // worked out again, as is needed when SORTKEY gives other results than before, but only
        // rows that differ are written. IS NOT also catches a NULL key, for which <> would not be
        // true.
        connection.execute(
            "UPDATE " + quotedName(table.stored) + " SET " + key + "=SORTKEY(" + quotedName(name) + ")" +
            (all ? " WHERE " + key + " IS NOT SORTKEY(" + quotedName(name) + ")" : " WHERE " + key + " IS NULL"));
    }
}

}  // namespace qv
