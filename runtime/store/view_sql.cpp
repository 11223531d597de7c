#include "runtime/store/view_query.h"

namespace qv {
namespace {

[[noreturn]] void refuse(const std::string& why) {
    throw DbError(Fail::other, "La condición SQL no se puede usar: " + why);
}

bool letter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' ||
           static_cast<signed char>(c) < 0;
}

/** Copies a condition word for word, with "?" for each text and variable. */
class Copier {
  public:
    Copier(std::string_view text, const Names& names, BoundSql& query) : rest_(text), names_(names), query_(query) {}

    void all() {
        while (!rest_.empty()) {
            const char c = rest_.front();
            if (c == '\'')
                bind(Value(enclosed()), Kind::text);
            else if (c == '"')
                query_ += sql::quotedName(enclosed());
            else if (c == ':' && rest_.size() > 1 && letter(rest_[1]))
                variable();
            else
                sign(c);
        }
        if (depth_) refuse("falta cerrar un paréntesis.");
    }

  private:
    void sign(char c) {
        if (c == ';') refuse("debe ser una sola condición, sin punto y coma.");
        if (c == '#' || rest_.starts_with("--") || rest_.starts_with("/*")) refuse("no puede llevar comentarios.");
        if (c == '`' || c == '\\' || c == '?' || !c) refuse(std::string("sobra el signo ") + c + ".");
        depth_ += c == '(' ? 1 : c == ')' ? -1 : 0;
        if (depth_ < 0) refuse("sobra un paréntesis.");
        query_ += rest_.substr(0, 1);
        rest_.remove_prefix(1);
    }

    /** What stands between two equal signs; doubled they mean themselves. */
    std::string enclosed() {
        const char mark = rest_.front();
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
            query_ += value.number.text();
        }
    }

    std::string_view rest_;
    const Names& names_;
    BoundSql& query_;
    int depth_ = 0;
};

}  // namespace

/** Chosen by identity from the table as it looks on every database: SQLite keeps amounts as whole numbers. */
void ViewQuery::satisfySql(const std::string& condition) {
    const std::string id = sql::identity(table());
    std::string columns = id;
    for (const Column& column : table().columns) {
        const std::string name = sql::quotedName(column.name);
        if (name == id) continue;
        columns += "," + name;
        if (dialect_ == Dialect::sqlite && column.kind == Kind::decimal && column.places)
            columns += "/1" + std::string(static_cast<std::size_t>(column.places), '0') + ".0 AS " + name;
        else if (dialect_ == Dialect::sqlite && (column.kind == Kind::text || column.kind == Kind::memo))
            columns += " COLLATE NOCASE AS " + name;
    }
    BoundSql query;
    query += "t0." + id + " IN (SELECT " + id + " FROM (SELECT " + columns + " FROM " +
             sql::quotedName(table().stored) + ") x WHERE (";
    Copier(condition, names, query).all();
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
