/*
 * Tests fields of a record against the checks of their columns and words the first complaint in
 * Spanish. In each column the range comes first, then the list of choices, and last a query for
 * the value in another table, so the database is asked only when the other two pass. checkRecord()
 * looks at the changed columns, refuses empty links and returns the complaint, while rows::check()
 * takes the columns it is given, lets empty links pass and throws.
 */
#include "runtime/store/rows.h"

namespace qv {
namespace {

std::string numberText(double number) { return Number(number).plain(); }

bool listed(const Check& check, const Value& value) {
    const std::string text = value.asText();
    for (const Choice& choice : check.choices)
        if (clip(choice.value) == clip(text)) return true;
    return false;
}

std::string listText(const Check& check) {
    std::string text;
    for (const Choice& choice : check.choices) text += (text.empty() ? "'" : ",'") + std::string(choice.text) + "'";
    return text;
}

// Without a field name this searches the first part of the other table's primary key, or column 0
// when there is no such key. One row is enough, so the statement is closed after the first; SQL
// Server knows no LIMIT and gets the query without it.
bool storedElsewhere(const Table& other, const char* field, const Value& value) {
    const Key* primary = other.primary();
    const int column = field ? other.column(field) : primary ? primary->parts[0].column : 0;
    Connection& connection = connectionOf(other);
    const Dialect dialect = connection.dialect();
    sql::Values values;
    values.add(other.columns[static_cast<std::size_t>(column)], value);
    Statement& statement = connection.prepared(
        "SELECT 1 FROM " + sql::name(other) + " WHERE " + sql::ordered(other, column, dialect) + "=" +
        sql::place(other, column, dialect) + (dialect == Dialect::sqlserver ? "" : " LIMIT 1"));
    statement.run(values);
    std::int32_t one = 0;
    const bool found = statement.next({one});
    statement.close();
    return found;
}

/** The message for a value that a column does not accept, ending with what is allowed. It is empty for a good value. */
std::string complaint(const Column& column, const Value& value, bool emptyLinks) {
    const Check& check = *column.check;
    const std::string field = "«" + rows::captionOf(column) + "»: ";
    // The range counts only when low is below high, so 0 and 0 mean that there is none.
    if (check.low < check.high && (value.asNumber() < Number(check.low) || value.asNumber() > Number(check.high)))
        return field + "el valor debe estar en el rango " + numberText(check.low) + " .. " + numberText(check.high);
    if (!check.choices.empty() && !listed(check, value))
        return field + "elija uno de estos valores: " + listText(check);
    const Table* other = check.table ? findTable(check.table) : nullptr;
    if (!other || (emptyLinks && value.empty()) || storedElsewhere(*other, check.field, value)) return {};
    if (value.empty()) return field + "indique un valor";
    return field + "el valor «" + value.asText() + "» no está en " + check.table;
}

Complaint firstComplaint(const Record& record, std::span<const int> asked, bool emptyLinks) {
    for (const int number : asked) {
        const Column& column = record.table().columns[static_cast<std::size_t>(number)];
        if (!column.check) continue;
        const Variable field = record.field(number);
        if (std::string text = complaint(column, field.read(), emptyLinks); !text.empty()) return {text, field};
    }
    return {};
}

}  // namespace

Complaint checkRecord(const Record& record) { return firstComplaint(record, rows::changedColumns(record), false); }

void rows::check(const Record& record, std::span<const int> columns) {
    if (const Complaint complaint = firstComplaint(record, columns, true); complaint.refused())
        throw DbError(Fail::refused, complaint.why(), record.table().name);
}

std::vector<int> rows::changedColumns(const Record& record) {
    std::vector<int> columns;
    for (int i = 0; i < static_cast<int>(record.table().columns.size()); ++i)
        if (RecordAccess::changed(const_cast<Record&>(record), i)) columns.push_back(i);
    return columns;
}

// The caption must point to a text, if only an empty one, because its first character is read.
std::string rows::captionOf(const Column& column) { return *column.caption ? column.caption : column.name; }

}  // namespace qv
