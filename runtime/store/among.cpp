#include "runtime/store/among.h"

#include <algorithm>

#include "runtime/store/rows.h"

namespace qv {

namespace {

std::string selection(const Table& table, std::span<const std::string_view> columns, Dialect dialect) {
    if (columns.empty()) return rows::selection(table, dialect);
    std::string text;
    for (const std::string_view column : columns) text += (text.empty() ? "SELECT " : ",") + sql::quotedName(column);
    return text + " FROM " + sql::name(table);
}

}  // namespace

void readAmong(Record& record, KeyNo key, std::span<const std::string> values,
               std::initializer_list<std::string_view> need, const std::function<void()>& found) {
    if (values.empty()) return;
    // There are only two sizes of question, so that the database knows them. The last value fills what is left.
    const std::size_t atOnce = values.size() <= 20 ? 20 : 500;
    const Table& table = record.table();
    const Key& wanted = table.keys[static_cast<std::size_t>(key.index)];
    const int column = wanted.parts.front().column;
    Connection& connection = connectionOf(table);
    const Dialect dialect = connection.dialect();
    // Of so many values MariaDB looks for none to learn how many rows they have. After many new rows it would read them all.
    const std::string sql = selection(table, {need.begin(), need.size()}, dialect) + sql::hint(table, wanted, dialect) +
                            " WHERE " + sql::oneOf(table, column, atOnce, dialect) + " AND " +
                            sql::present(table, wanted, dialect);
    for (std::size_t first = 0; first < values.size(); first += atOnce) {
        sql::Values places;
        for (std::size_t i = first; i < first + atOnce; ++i)
            places.add(table.columns[static_cast<std::size_t>(column)], values[std::min(i, values.size() - 1)]);
        rows::readEach(connection, sql, places, record, {need.begin(), need.size()}, found);
    }
}

}  // namespace qv
