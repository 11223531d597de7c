#include <algorithm>

#include "runtime/store/link.h"
#include "runtime/store/rows.h"

namespace qv {
namespace {

using Columns = std::span<const int>;

bool has(Columns columns, int column) { return std::find(columns.begin(), columns.end(), column) != columns.end(); }

/** "TIPREG=1": the rule acts only on such rows. */
bool applies(const Rule& rule, const Record& row) {
    if (!rule.when) return true;
    const std::string_view text = rule.when;
    const auto equals = text.find('=');
    return rows::sameValue(row.field(text.substr(0, equals)).read(), Value(text.substr(equals + 1)));
}

bool linked(const Rule& rule, Columns changed) {
    return std::any_of(rule.links.begin(), rule.links.end(),
                       [&](const Rule::Link& link) { return has(changed, link.own); });
}

/** The rows of another table that belong to one of ours. */
struct Children {
    Children(Connection& connection, const Rule& rule, const Record& row)
        : connection(connection), rule(rule), parent(row) {
        const Table* found = findTable(rule.child);
        // Rules never cross stores, and nothing belongs to a row whose linking fields are empty.
        const bool any = std::any_of(rule.links.begin(), rule.links.end(),
                                     [&](const Rule::Link& link) { return !row.field(link.own).empty(); });
        if (found && any && applies(rule, row) && found->place != Place::work && &connectionOf(*found) == &connection)
            table = found;
    }
    explicit operator bool() const { return table != nullptr; }

    std::string where(sql::Values& values) const {
        std::string text;
        for (const Rule::Link& link : rule.links) {
            const int column = table->column(link.field);
            text += (text.empty() ? " WHERE " : " AND ") + sql::ordered(*table, column, connection.dialect()) + "=" +
                    sql::place(*table, column, connection.dialect());
            values.add(table->columns[static_cast<std::size_t>(column)], parent.field(link.own).read());
        }
        return text;
    }

    std::vector<std::int64_t> identities(bool onlyOne) const {
        sql::Values values;
        const std::string condition = where(values);
        Statement& statement =
            connection.prepared("SELECT " + sql::identity(*table) + " FROM " + sql::quoted(table->stored) + condition +
                                (onlyOne ? " LIMIT 1" : ""));
        statement.run(values);
        std::vector<std::int64_t> all;
        for (Count rid; statement.next({rid});) all.push_back(static_cast<std::int64_t>(rid.units));
        return all;
    }

    void refuse(const char* doing) const {
        if (identities(true).empty()) return;
        throw DbError(
            Fail::refused,
            std::string("No se puede ") + doing + ": hay registros en " + table->name + " que dependen de este.",
            parent.table().name);
    }

    Connection& connection;
    const Rule& rule;
    const Record& parent;
    const Table* table = nullptr;
};

void eraseChildren(const Children& children) {
    const Table& table = *children.table;
    if (std::any_of(table.rules.begin(), table.rules.end(),
                    [](const Rule& rule) { return rule.remove != Rule::none; })) {
        for (const std::int64_t rid : children.identities(false)) {
            const auto row = table.make();
            if (rows::read(children.connection, *row, rid, true)) rows::erase(children.connection, *row);
        }
        return;
    }
    sql::Values values;
    const std::string condition = children.where(values);
    children.connection.prepared("DELETE FROM " + sql::quoted(table.stored) + condition).run(values);
}

/** The linking fields of the children take the new values of their parent. */
void moveChildren(const Children& children, const Record& parent) {
    const Table& table = *children.table;
    std::vector<int> columns;
    for (const Rule::Link& link : children.rule.links) columns.push_back(table.column(link.field));
    if (std::any_of(table.rules.begin(), table.rules.end(),
                    [&](const Rule& rule) { return rule.change != Rule::none && linked(rule, columns); })) {
        for (const std::int64_t rid : children.identities(false)) {
            const auto before = table.make(), row = table.make();
            if (!rows::read(children.connection, *before, rid, true)) continue;
            copyFields(*before, *row);
            row->rid = rid;
            for (const Rule::Link& link : children.rule.links)
                row->field(link.field).write(parent.field(link.own).read());
            rows::rewrite(children.connection, *row, *before, columns);
        }
        return;
    }
    sql::Values values;
    std::string set;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        set += (set.empty() ? "" : ",") +
               sql::assignment(table, columns[i], children.connection.dialect(), static_cast<int>(i + 1));
        values.add(table.columns[static_cast<std::size_t>(columns[i])],
                   parent.field(children.rule.links[i].own).read());
    }
    const std::string condition = children.where(values);
    children.connection.prepared("UPDATE " + sql::quoted(table.stored) + " SET " + set + condition).run(values);
}

void writeColumns(Connection& connection, const Record& row, Columns columns) {
    const Table& table = row.table();
    sql::Values values;
    std::string set;
    for (const int column : columns) {
        set += (set.empty() ? "" : ",") +
               sql::assignment(table, column, connection.dialect(), static_cast<int>(values.size() + 1));
        values.add(row, column);
    }
    values.add(row.rid);
    try {
        if (connection
                .prepared("UPDATE " + sql::quoted(table.stored) + " SET " + set + " WHERE " + sql::identity(table) +
                          "=?")
                .run(values) != 1)
            throw DbError(Fail::gone, usualText(Fail::gone), table.name);
    } catch (const DbError& error) { rows::explain(connection, error, row); }
}

}  // namespace

namespace rows {

bool sameValue(const Value& a, const Value& b) {
    return a.isText && b.isText ? clip(a.text) == clip(b.text) : a.asNumber() == b.asNumber();
}

// The row itself goes first, so that rules which lead back to it find an end; what is refused is refused before.
void erase(Connection& connection, const Record& row) {
    const auto& rules = row.table().rules;
    for (const Rule& rule : rules)
        if (rule.remove == Rule::restrict)
            if (const Children children(connection, rule, row); children) children.refuse("eliminar");
    sql::Values identity;
    identity.add(row.rid);
    connection
        .prepared("DELETE FROM " + sql::quoted(row.table().stored) + " WHERE " + sql::identity(row.table()) + "=?")
        .run(identity);
    for (const Rule& rule : rules)
        if (rule.remove == Rule::cascade)
            if (const Children children(connection, rule, row); children) eraseChildren(children);
}

void rewrite(Connection& connection, const Record& row, const Record& before, std::span<const int> columns) {
    const auto& rules = row.table().rules;
    for (const Rule& rule : rules)
        if (rule.change == Rule::restrict && linked(rule, columns))
            if (const Children children(connection, rule, before); children) children.refuse("cambiar el código");
    writeColumns(connection, row, columns);
    for (const Rule& rule : rules)
        if (rule.change == Rule::cascade && linked(rule, columns))
            if (const Children children(connection, rule, before); children) moveChildren(children, row);
}

void explain(Connection& connection, const DbError& error, const Record& row) {
    if (error.kind != Fail::duplicate) throw error;
    const Table& table = row.table();
    for (const Key& key : table.keys) {
        if (!(key.unique || key.primary) || sql::isIdentity(table, key)) continue;
        sql::Values values;
        std::string condition, told;
        for (const KeyPart& part : key.parts) {
            const Column& column = table.columns[static_cast<std::size_t>(part.column)];
            condition += sql::ordered(table, part.column, connection.dialect()) + "=" +
                         sql::place(table, part.column, connection.dialect()) + " AND ";
            values.add(row, part.column);
            told +=
                (told.empty() ? "" : ", ") + captionOf(column) + " «" + row.field(part.column).read().asText() + "»";
        }
        values.add(row.rid);
        if (const std::string present = sql::present(table, key, connection.dialect()); !present.empty())
            condition += present + " AND ";
        Statement& statement = connection.prepared("SELECT 1 FROM " + sql::quoted(table.stored) + " WHERE " +
                                                   condition + sql::identity(table) + "<>?");
        statement.run(values);
        std::int32_t one = 0;
        const bool exists = statement.next({one});
        statement.close();
        if (exists)
            throw DbError(Fail::duplicate, "Ya existe un registro con " + told + ".", error.detail, error.native);
    }
    throw error;
}

}  // namespace rows
}  // namespace qv
