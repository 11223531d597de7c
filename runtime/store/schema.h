#pragma once
#include <map>
#include <string>
#include <vector>

#include "runtime/store/connection.h"
#include "runtime/store/table.h"

/** Creates tables from their descriptions, and brings stored ones up to date. */
namespace qv {

/** The first line of an SQL script that an administrator runs by hand. */
std::string scriptStart(Dialect dialect);
/** The statements that create a table and its indexes. */
std::vector<std::string> createStatements(const Table& table, Dialect dialect);
void createTable(Connection& connection, const Table& table);

struct StoredColumn {
    std::string name, type;     // "varchar(20)", in small letters
    std::string collation;      // with its character set, as a definition repeats it
    int width = 0, places = 0;  // characters of a text, digits of a number
    bool automatic = false;     // the database numbers it
    bool nullable = false;
};
struct StoredIndex {
    std::string name;
    std::vector<std::string> columns;
    bool unique = false;
};
struct StoredTable {
    std::string name;  // as it is spelled there
    std::vector<StoredColumn> columns;
    std::map<std::string, StoredIndex> indexes;
    const StoredColumn* column(const std::string& wanted) const;  // letter case free
};
/** All tables of a database by name, in capitals. */
std::map<std::string, StoredTable> storedTables(Connection& connection);

/**
 * What brings a stored table up to date: missing columns and indexes, wider columns. Nothing is narrowed or dropped, and
 * whatever else the table holds stays. Empty: nothing to do. Each statement can be run again after a power cut.
 */
std::vector<std::string> missingStatements(const Table& table, const StoredTable& stored, Dialect dialect);

/** SQLite: fills in the sort keys of rows that another program wrote; `all`: of every row. */
void renewSortKeys(Connection& connection, const Table& table, bool all = false);

}  // namespace qv
