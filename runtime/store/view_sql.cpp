#include <algorithm>
#include <set>

#include "runtime/store/view_query.h"

namespace qv {
namespace {

[[noreturn]] void refuse(const std::string& why) {
    throw DbError(Fail::other, "La condición SQL no se puede usar: " + why);
}

bool plainLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}
bool isForeign(char c) { return static_cast<signed char>(c) < 0; }
bool letter(char c) { return plainLetter(c) || isForeign(c); }

/** A server that ignores the case of tables reads some of these letters as plain ones: a Turkish "İ" is its "I". */
[[noreturn]] void refuseForeignName() { refuse("los nombres de tablas y campos no llevan acentos."); }

bool isSecret(const Column& column) { return column.flags & Column::secret; }

const Table* tableWithSecrets(const std::string& capitals) {
    for (const Table* table : allTables())
        if (table->stored && upper(table->stored) == capitals && std::ranges::any_of(table->columns, isSecret))
            return table;
    return nullptr;
}

std::string withoutSecrets(const Table& table) {
    std::string columns;
    for (const Column& column : table.columns)
        if (!isSecret(column)) columns += (columns.empty() ? "" : ",") + sql::quotedName(column.name);
    return "(SELECT " + columns + " FROM " + sql::quotedName(table.stored) + ")";
}

bool isOneOf(std::string_view word, std::initializer_list<std::string_view> words) {
    return std::ranges::find(words, word) != words.end();
}

/**
 * Copies a condition word for word, with "?" for each text and variable. A table that has secrets gives way to a
 * selection of its other columns, so that neither "*" nor a natural join reaches them.
 */
class Copier {
  public:
    Copier(std::string_view text, const Names& names, Dialect dialect, BoundSql& query)
        : rest_(text), names_(names), dialect_(dialect), query_(query) {}

    void all() {
        while (!rest_.empty()) {
            const char c = rest_.front();
            if (c == '\'')
                bind(Value(enclosed('\'')), Kind::text);
            else if (c == '"')
                quotedName(enclosed('"'));
            else if (c == '[')
                quotedName(enclosed(']'));
            else if (plainLetter(c))
                word();
            else if (c == ':' && rest_.size() > 1 && letter(rest_[1]))
                variable();
            else
                sign(c);
        }
        if (depth_) refuse("falta cerrar un paréntesis.");
    }

    /** The condition sees the rows of the outer query too, so their secret columns are refused by name. */
    void refuseSecretsOf(const Table& table) const {
        for (const Column& column : table.columns)
            if (isSecret(column) && named_.contains(upper(column.name)))
                refuse("el campo " + std::string(column.name) + " es secreto.");
    }
    const std::set<const Table*>& guardedTables() const { return guarded_; }

  private:
    static std::string_view firstWord(std::string_view text) {
        return {text.begin(), std::ranges::find_if_not(text, plainLetter)};
    }

    void word() {
        const std::string written(firstWord(rest_));
        rest_.remove_prefix(written.size());
        name(upper(written), written);
    }

    void quotedName(const std::string& text) {
        // SQLite compares names byte by byte, and takes one that it does not know for a text.
        if (dialect_ != Dialect::sqlite && std::ranges::any_of(text, isForeign)) refuseForeignName();
        name(upper(text), sql::quotedName(text));
    }

    void name(const std::string& capitals, const std::string& written) {
        // files, accounts, the statements that other tills run, raw pages
        if (isOneOf(capitals, {"LOAD_FILE", "MYSQL", "INFORMATION_SCHEMA", "PERFORMANCE_SCHEMA", "SYS", "SQLITE_DBPAGE",
                               "SQLITE_STAT4"}))
            refuse(capitals + " no es de los datos de la empresa.");
        named_.insert(capitals);
        const Table* const table = tableWithSecrets(capitals);
        const std::string_view next = rest_.substr(std::min(rest_.find_first_not_of(" \t\r\n"), rest_.size()));
        if (!table || next.starts_with('.')) {
            query_ += written;
            return;
        }
        guarded_.insert(table);
        query_ += withoutSecrets(*table);
        if (!beginsWithAlias(next)) query_ += " " + written;
    }

    static bool beginsWithAlias(std::string_view text) {
        const std::string word = upper(firstWord(text));
        if (word.empty()) return text.starts_with('"') || text.starts_with('[');
        return !isOneOf(word, {"WHERE", "JOIN", "INNER", "LEFT", "RIGHT", "FULL", "CROSS", "NATURAL", "ON", "USING",
                               "GROUP", "HAVING", "ORDER", "LIMIT", "UNION", "EXCEPT", "INTERSECT"});
    }

    void sign(char c) {
        if (isForeign(c)) refuseForeignName();
        if (c == ';') refuse("debe ser una sola condición, sin punto y coma.");
        if (c == '#' || rest_.starts_with("--") || rest_.starts_with("/*")) refuse("no puede llevar comentarios.");
        if (c == '`' || c == '\\' || c == '?' || !c) refuse(std::string("sobra el signo ") + c + ".");
        depth_ += c == '(' ? 1 : c == ')' ? -1 : 0;
        if (depth_ < 0) refuse("sobra un paréntesis.");
        query_ += rest_.substr(0, 1);
        rest_.remove_prefix(1);
    }

    /** What stands between the present sign and the closing mark, which means itself when it is doubled. */
    std::string enclosed(char mark) {
        std::string text;
        for (std::size_t at = 1; at < rest_.size(); ++at) {
            if (rest_[at] == mark && rest_.substr(at + 1, 1) != std::string_view(&mark, 1)) {
                rest_.remove_prefix(at + 1);
                return text;
            }
            if (rest_[at] == mark) ++at;
            text += rest_[at];
        }
        refuse("falta cerrar un texto.");
    }

    void variable() {
        std::size_t end = 1;
        while (end < rest_.size() && (letter(rest_[end]) || rest_[end] == ':')) ++end;
        const std::string name(rest_.substr(1, end - 1));
        Names names = names_;
        const Expression value(name, names);
        if (!value.error().empty()) refuse(value.error());
        const Value now = value.value(names);
        bind(now, now.isText ? Kind::text : Kind::decimal);
        rest_.remove_prefix(end);
    }

    void bind(const Value& value, Kind kind) {
        // As a plain number: the columns are plain numbers here as well.
        if (kind == Kind::text) {
            query_ += "?";
            query_.bind(value, kind);
        } else {
            query_ += " " + value.number.text() + " ";  // it must not join a name or a minus before it
        }
    }

    std::string_view rest_;
    const Names& names_;
    const Dialect dialect_;
    BoundSql& query_;
    int depth_ = 0;
    std::set<std::string> named_;  // in capitals
    std::set<const Table*> guarded_;
};

}  // namespace

/**
 * Applies an SQL condition to the table as it looks on every database, since SQLite stores amounts as whole numbers.
 */
void ViewQuery::satisfySql(const std::string& condition) {
    const std::string id = sql::identity(table());
    std::string columns = id;
    for (const Column& column : table().columns) {
        const std::string name = sql::quotedName(column.name);
        if (name == id || isSecret(column)) continue;
        columns += "," + name;
        if (dialect_ == Dialect::sqlite && column.kind == Kind::decimal && column.places)
            columns += "/1" + std::string(static_cast<std::size_t>(column.places), '0') + ".0 AS " + name;
        else if (dialect_ == Dialect::sqlite && (column.kind == Kind::text || column.kind == Kind::memo))
            columns += " COLLATE NOCASE AS " + name;
    }
    BoundSql query;
    query += "t0." + id + " IN (SELECT " + id + " FROM (SELECT " + columns + " FROM " +
             sql::quotedName(table().stored) + ") x WHERE (";
    Copier copier(condition, names, dialect_, query);
    copier.all();
    for (const Table* named : copier.guardedTables()) copier.refuseSecretsOf(*named);
    for (const ViewRows::From& source : told_.sources)
        if (source.record) copier.refuseSecretsOf(source.record->table());
    query += "))";
    if (!filter_.text.empty()) filter_ += " AND ";
    for (const Variable& value : query.values) {
        SqlValue& kept = values_.emplace_back();
        kept.text = value.read().text;
        filter_.values.push_back(kept.variable());
    }
    filter_ += query.text;
}

}  // namespace qv
