/*
 * Carries out the rules that tie rows of other tables to a row being deleted or given a new key.
 * rows::erase and rows::rewrite ask the restricting rules first, then write the row itself, then
 * let Children delete or update the dependent rows. Children calls back into these two functions
 * for rows that may have dependents of their own, so a change travels down level by level. No
 * transaction is opened here: a caller that wants all or nothing has to hold one.
 */
#include <algorithm>

#include "runtime/store/link.h"
#include "runtime/store/rows.h"

namespace qv {
namespace {

using Columns = std::span<const int>;

bool has(Columns columns, int column) { return std::find(columns.begin(), columns.end(), column) != columns.end(); }

/** Whether a rule with a condition such as "TIPREG=1" applies to this row. */
bool applies(const Rule& rule, const Record& row) {
    if (!rule.when) return true;
    const std::string_view text = rule.when;
    const auto equals = text.find('=');
    // For "TIPREG=1" this compares the field TIPREG with 1. A field that is not text is compared
    // as a number.
    return rows::sameValue(row.field(text.substr(0, equals)).read(), Value(text.substr(equals + 1)));
}

// A rule matters to a change only when one of its own linking columns is among those written.
bool linked(const Rule& rule, Columns changed) {
    return std::any_of(rule.links.begin(), rule.links.end(),
                       [&](const Rule::Link& link) { return has(changed, link.own); });
}

enum class Event : std::uint8_t { change, remove };
Rule::Action actionOf(const Rule& rule, Event event) { return event == Event::change ? rule.change : rule.remove; }

bool isText(const Table& table, int column) {
    const Kind kind = table.columns[static_cast<std::size_t>(column)].kind;
    return kind == Kind::text || kind == Kind::memo;
}

/** Nothing belongs to a row whose code is empty, or every unlinked row would go with it. */
bool linking(const Rule& rule, const Record& row) {
    // One empty text settles it, while an empty number is tolerated beside a filled field: "A"
    // with an empty number links, an empty text with number 5 does not. A rule without links does
    // not link either.
    bool any = false;
    for (const Rule::Link& link : rule.links) {
        const Variable field = row.field(link.own);
        if (field.isText() && field.empty()) return false;
        any = any || !field.empty();
    }
    return any;
}

/** The SQL that compares two columns of different tables as their keys do. */
std::string equal(const Table& a, int column, const Table& b, int other, Dialect dialect) {
    // On SQLite a text column without a stored sort key gets SORTKEY here, so that it can be
    // compared with a column that has one.
    const auto side = [&](const Table& table, int c, const char* alias) {
        const std::string text = sql::ordered(table, c, dialect, alias);
        return dialect == Dialect::sqlite && isText(table, c) && !sql::keyed(table, c) ? "SORTKEY(" + text + ")" : text;
    };
    return side(a, column, "a.") + "=" + side(b, other, "b.");
}

/** The rows of another table that belong to one of ours. */
class Children {
  public:
    // table_ stays null when the row links to nothing, the rule's condition fails or the table is
    // out of reach. Test the object before calling its methods, which use table_ unchecked. Rule
    // and row are held by reference and have to outlive it.
    Children(Connection& connection, const Rule& rule, const Record& row)
        : connection_(connection), dialect_(connection.dialect()), rule_(rule), parent_(row) {
        if (linking(rule, row) && applies(rule, row)) table_ = reached(rule);
    }
    explicit operator bool() const { return table_ != nullptr; }

    // Returns quietly when there is no dependent row, so callers may go on to the next rule. One
    // match is enough to refuse.
    void refuse(const char* doing) const {
        sql::Values values;
        if (identities(where(values, "a.") + " LIMIT 1", values).empty()) return;
        throw DbError(
            Fail::refused,
            std::string("No se puede ") + doing + ": hay registros en " + table_->name + " que dependen de este.",
            parent_.table().name);
    }

    void erase() const {
        // Children with dependents go through rows::erase, so that their own rules are applied.
        // One of them may already have gone with an earlier one; then the read fails and it is
        // passed over.
        for (const std::int64_t rid : withOthers(Event::remove, {})) {
            const auto row = table_->make();
            if (rows::read(connection_, *row, rid, true)) rows::erase(connection_, *row);
        }
        // What still matches now has no dependents to look after, so one statement takes it all.
        sql::Values values;
        const std::string condition = where(values);
        connection_.prepared("DELETE FROM " + sql::name(*table_) + condition).run(values);
    }

    /** Gives the children's linking fields the parent's new values. */
    void follow(const Record& parent) const {
        // columns[i] belongs to rule_.links[i]; the SET list below relies on this.
        std::vector<int> columns;
        for (const Rule::Link& link : rule_.links) columns.push_back(table_->column(link.field));
        for (const std::int64_t rid : withOthers(Event::change, columns)) {
            // rewrite needs both states: `before` to find the grandchildren by their old values,
            // and `row` with the new ones. The identity is set by hand, because rewrite writes the
            // row by it.
            const auto before = table_->make(), row = table_->make();
            if (!rows::read(connection_, *before, rid, true)) continue;
            copyFields(*before, *row);
            row->rid = rid;
            for (const Rule::Link& link : rule_.links) row->field(link.field).write(parent.field(link.own).read());
            rows::rewrite(connection_, *row, *before, columns);
        }
        sql::Values values;
        std::string set;
        // The new values go in first and where() adds the old ones after them, in the order of the
        // placeholders. When a code changes from 10 to 20, this sets 20 where 10 still stands;
        // rows already rewritten above no longer match.
        for (std::size_t i = 0; i < columns.size(); ++i) {
            set += (set.empty() ? "" : ",") + sql::assignment(*table_, columns[i], dialect_, static_cast<int>(i + 1));
            values.add(table_->columns[static_cast<std::size_t>(columns[i])], parent.field(rule_.links[i].own).read());
        }
        const std::string condition = where(values);
        connection_.prepared("UPDATE " + sql::name(*table_) + " SET " + set + condition).run(values);
    }

  private:
    /** The table that a rule leads to, or null when it lies in another store. Rules never cross stores. */
    const Table* reached(const Rule& rule) const {
        // Work tables are left out even when they share the connection.
        const Table* table = findTable(rule.child);
        return table && table->place != Place::work && &connectionOf(*table) == &connection_ ? table : nullptr;
    }

    // Appends to `values`, which may already hold those of a SET list. The text cannot be empty,
    // which would reach the whole table, because linking() turns down a rule without links.
    std::string where(sql::Values& values, const char* alias = "") const {
        std::string text;
        for (const Rule::Link& link : rule_.links) {
            const int column = table_->column(link.field);
            text += (text.empty() ? " WHERE " : " AND ") + sql::ordered(*table_, column, dialect_, alias) + "=" +
                    sql::place(*table_, column, dialect_);
            values.add(table_->columns[static_cast<std::size_t>(column)], parent_.field(link.own).read());
        }
        return text;
    }

    std::vector<std::int64_t> identities(const std::string& condition, const sql::Values& values) const {
        Statement& statement = connection_.prepared("SELECT a." + sql::identity(*table_) + " FROM " +
                                                    sql::name(*table_) + " a" + condition);
        statement.run(values);
        std::vector<std::int64_t> all;
        // All identities are collected before the caller touches a row, so this statement has been
        // read to its end when further ones run.
        for (Count rid; statement.next({rid});) all.push_back(static_cast<std::int64_t>(rid.units));
        return all;
    }

    /** Finds the children that have children of their own. They are handled one by one, all others in one statement. */
    std::vector<std::int64_t> withOthers(Event event, Columns changed) const {
        std::vector<std::int64_t> all;
        for (const Rule& rule : table_->rules) {
            const Table* further = reached(rule);
            // Restricting rules count as well as cascading ones: a grandchild that forbids the
            // change has to be asked through the child's own rules.
            if (!further || actionOf(rule, event) == Rule::none || (event == Event::change && !linked(rule, changed)))
                continue;
            std::string matching;
            for (const Rule::Link& link : rule.links) {
                const int column = further->column(link.field);
                // Leaving out a pair of different kinds can only find too many children, not too
                // few; each is then checked by its own rules. When no pair is left, all children
                // are handled one by one.
                if (isText(*table_, link.own) == isText(*further, column))  // a number stored as text is compared later
                    matching +=
                        (matching.empty() ? "" : " AND ") + equal(*table_, link.own, *further, column, dialect_);
            }
            sql::Values values;
            std::string condition = where(values, "a.");
            if (!matching.empty())
                condition += " AND EXISTS (SELECT 1 FROM " + sql::name(*further) + " b WHERE " + matching + ")";
            const auto found = identities(condition, values);
            all.insert(all.end(), found.begin(), found.end());
        }
        // Several rules can find the same child, which must be handled once only.
        std::sort(all.begin(), all.end());
        all.erase(std::unique(all.begin(), all.end()), all.end());
        return all;
    }

    Connection& connection_;
    Dialect dialect_;
    const Rule& rule_;
    const Record& parent_;
    const Table* table_ = nullptr;
};

// `columns` must not be empty, or the SET list would be. The identity is added last because its
// placeholder stands last.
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
        // Any count but one is reported as a row that is gone. That error is caught just below
        // too, and explain passes it on unchanged, since it is no duplicate.
        if (connection.prepared("UPDATE " + sql::name(table) + " SET " + set + " WHERE " + sql::identity(table) + "=?")
                .run(values) != 1)
            throw DbError(Fail::gone, usualText(Fail::gone), table.name);
    } catch (const DbError& error) { rows::explain(connection, error, row); }
}

}  // namespace

namespace rows {

bool sameValue(const Value& a, const Value& b) {
    // Two texts are compared after clip; as soon as one side is a number, both are compared as
    // numbers.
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
    connection.prepared("DELETE FROM " + sql::name(row.table()) + " WHERE " + sql::identity(row.table()) + "=?")
        .run(identity);
    noteRemoved(connection, row);
    // The restricting rules of the children are asked only now, with this row already deleted. A
    // refusal further down therefore relies on the caller's transaction to undo what was done.
    for (const Rule& rule : rules)
        if (rule.remove == Rule::cascade)
            if (const Children children(connection, rule, row); children) children.erase();
}

void rewrite(Connection& connection, const Record& row, const Record& before, std::span<const int> columns) {
    const auto& rules = row.table().rules;
    // The children still hold the old values, so they are looked up by `before`, here and in the
    // cascade below.
    for (const Rule& rule : rules)
        if (rule.change == Rule::restrict && linked(rule, columns))
            if (const Children children(connection, rule, before); children) children.refuse("cambiar el código");
    writeColumns(connection, row, columns);
    noteChanged(connection, row, columns);
    for (const Rule& rule : rules)
        if (rule.change == Rule::cascade && linked(rule, columns))
            if (const Children children(connection, rule, before); children) children.follow(row);
}

void explain(Connection& connection, const DbError& error, const Record& row) {
    if (error.kind != Fail::duplicate) throw error;
    const Table& table = row.table();
    for (const Key& key : table.keys) {
        // Only a unique key can cause a duplicate, and the identity has no message of its own.
        if (!(key.unique || key.primary) || sql::isIdentity(table, key)) continue;
        sql::Values values;
        std::string condition, told;
        for (const KeyPart& part : key.parts) {
            const Column& column = table.columns[static_cast<std::size_t>(part.column)];
            // Each piece ends with AND because the comparison of the identity always follows. That
            // comparison keeps the row from being reported as its own duplicate.
            condition += sql::ordered(table, part.column, connection.dialect()) + "=" +
                         sql::place(table, part.column, connection.dialect()) + " AND ";
            values.add(row, part.column);
            told +=
                (told.empty() ? "" : ", ") + captionOf(column) + " «" + row.field(part.column).read().asText() + "»";
        }
        values.add(row.rid);
        // Rows outside this condition do not take part in the unique key. It adds no placeholder,
        // so the identity stays the last value.
        if (const std::string present = sql::present(table, key, connection.dialect()); !present.empty())
            condition += present + " AND ";
        Statement& statement = connection.prepared("SELECT 1 FROM " + sql::name(table) + " WHERE " + condition +
                                                   sql::identity(table) + "<>?");
        statement.run(values);
        std::int32_t one = 0;
        const bool exists = statement.next({one});
        statement.close();
        if (exists)
            throw DbError(Fail::duplicate, "Ya existe un registro con " + told + ".", error.detail, error.native);
    }
    // No other row was found under any unique key, so the database's own message has to do.
    throw error;
}

}  // namespace rows
}  // namespace qv
