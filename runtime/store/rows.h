#pragma once
#include <functional>
#include <span>
#include <string_view>

#include "runtime/store/records.h"
#include "runtime/store/sql.h"

/** What reading and writing of records share. */
namespace qv::rows {

/** The SQL that selects all columns of a table and its identity, up to the table's name. */
const std::string& selection(const Table& table, Dialect dialect);
/** Runs a selection and reads its first row; false: none, and the record is as it was. */
bool read(Connection& connection, const std::string& sql, std::span<const Variable> in, Record& record);
/** Runs a selection and hands on each of its rows. `columns`: what it selects, if that is not a whole row. */
void readEach(Connection& connection, const std::string& sql, std::span<const Variable> in, Record& record,
              std::span<const std::string_view> columns, const std::function<void()>& found);
/** Reads a row by its identity. With `locked`, no other station can change it before the transaction ends. */
bool read(Connection& connection, Record& record, std::int64_t rid, bool locked = false);

/** Refuses a row with a value that its table does not accept in one of these columns. */
void check(const Record& record, std::span<const int> columns);
/** The columns that differ from the row as it was read; all of them for a new row. */
std::vector<int> changedColumns(const Record& record);
bool sameValue(const Value& a, const Value& b);
bool sameField(const Record& a, const Record& b, int column);  // of two rows of one table
std::string captionOf(const Column& column);

/** Deletes a stored row and the rows that depend on it. */
void erase(Connection& connection, const Record& row);
/** Writes these columns of a stored row; rows of other tables follow or forbid it. `before`: the row as it is stored. */
void rewrite(Connection& connection, const Record& row, const Record& before, std::span<const int> columns);
/** Rethrows a failed write. For a duplicate key the message names the fields. */
[[noreturn]] void explain(Connection& connection, const DbError& error, const Record& row);

}  // namespace qv::rows
