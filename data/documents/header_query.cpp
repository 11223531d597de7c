/*
 * Puts together a SELECT on the document headers and runs it. Conditions gather in `where_` and
 * their values in `values_`, and the select methods add columns, order or grouping around them.
 * Texts and values must grow in the same order, because the values are handed over as one list
 * when the statement runs.
 */
#include "data/documents/header_query.h"

#include "runtime/store/rows.h"

namespace shop {

// `where_` starts with a condition of its own, so each later one can simply be joined with AND.
// The initialisers use `table_`, `connection_`, `key_` and `prefix_`, so the order in which the
// class declares them matters.
HeaderQuery::HeaderQuery(const char* key, const std::string& alias)
    : key_(*table_.key(key)),
      alias_(alias),
      prefix_(alias.empty() ? "" : alias + "."),
      where_(" WHERE " + qv::sql::present(table_, key_, dialect(), prefix_)) {}

HeaderQuery& HeaderQuery::among(const char* name, std::span<const std::string> values, bool wanted) {
    const int column = table_.column(name);
    // One value is added for each place that `oneOf` is told to make.
    for (const std::string& value : values) values_.add(table_.columns[static_cast<std::size_t>(column)], value);
    return where((wanted ? "" : "NOT ") + qv::sql::oneOf(table_, column, values.size(), dialect(), prefix_));
}

HeaderQuery& HeaderQuery::from(const char* name, const std::string& first) {
    const int column = table_.column(name);
    values_.add(table_.columns[static_cast<std::size_t>(column)], first);
    return where(qv::sql::ordered(table_, column, dialect(), prefix_) +
                 ">=" + qv::sql::place(table_, column, dialect()));
}

// Takes the condition as it stands and adds no value, so constants have to be written into the
// text.
HeaderQuery& HeaderQuery::where(const std::string& condition) {
    where_ += " AND " + condition;
    return *this;
}

std::string HeaderQuery::selection(const std::string& columns, const std::string& join) const {
    return "SELECT " + columns + " FROM " + qv::sql::name(table_) + " " + alias_ +
           qv::sql::hint(table_, key_, dialect()) + join + where_;
}

std::string HeaderQuery::keyFields(std::size_t parts) const {
    std::string fields;
    // `parts` must not exceed the number of fields in the key.
    for (const qv::KeyPart& part : key_.parts.first(parts))
        fields += (fields.empty() ? "" : ",") + qv::sql::ordered(table_, part.column, dialect(), prefix_);
    return fields;
}

qv::Statement& HeaderQuery::run(qv::Statement& query) {
    query.run(values_);
    return query;
}

qv::Statement& HeaderQuery::select(const std::string& columns, const std::string& join) {
    return run(connection_.prepared(selection(columns, join)));
}

/** SQLite takes no hint, but it chooses the key that gives the order. */
qv::Statement& HeaderQuery::selectByKey(const std::string& columns, const std::string& join) {
    return run(connection_.preparedAnew(selection(columns, join) + " ORDER BY " + keyFields(key_.parts.size())));
}

qv::Statement& HeaderQuery::sumByKey(const std::string& columns, std::size_t parts) {
    // The groups are the key's leading fields: with 2, there is one row for each pair of values in
    // the first two.
    return run(connection_.preparedAnew(selection(columns, {}) + " GROUP BY " + keyFields(parts)));
}

// Only MariaDB gets the locking clause; with another dialect this reads just as `read` does.
std::vector<CpdocuML> HeaderQuery::lock() { return wholeRows(dialect() == qv::Dialect::mariadb ? " FOR UPDATE" : ""); }

// Selects from the table without `alias_`, while the conditions carry its prefix, so this is for
// queries made without an alias.
std::vector<CpdocuML> HeaderQuery::wholeRows(const char* locking) {
    const std::string sql =
        qv::rows::selection(table_, dialect()) + qv::sql::hint(table_, key_, dialect()) + where_ + locking;
    std::vector<CpdocuML> found;
    CpdocuML row;
    // `row` is filled anew for each header, so a copy of it is kept.
    qv::rows::readEach(connection_, sql, values_, row, {}, [&] { found.push_back(row); });
    return found;
}

}  // namespace shop
