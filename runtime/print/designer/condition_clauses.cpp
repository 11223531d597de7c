/*
 * Takes a condition apart into clauses of field, sign and typed value, and builds the text again
 * from them. Reading goes from clausesOf to clauseOf, which tries a MATCH pattern, then a simple
 * comparison, and otherwise keeps the part whole as a free formula. Writing goes from conditionOf
 * to `written`, which reads a typed value by the picture that typedOf uses to show it, so both
 * must agree on it. Sort orders use the same splitter.
 */
#include "runtime/print/designer/condition_clauses.h"

#include <algorithm>
#include <optional>

#include "runtime/values/picture.h"
#include "runtime/values/text.h"

namespace print {
namespace {

std::string trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return std::string(qv::clip(text));
}

/** Splits a condition at a word that stands neither in a quoted text nor in parentheses. */
std::vector<std::string> split(std::string_view text, std::string_view word) {
    // `word` must be in lower case, as only the text is lowered before comparing. A blank text
    // gives no parts. An empty part between two words is kept, an empty last one is not.
    std::vector<std::string> parts;
    std::size_t start = 0;
    int depth = 0;
    bool quoted = false;
    for (std::size_t at = 0; at < text.size(); ++at) {
        quoted ^= text[at] == '\'';
        if (!quoted) depth += (text[at] == '(') - (text[at] == ')');
        // `at < start` passes over the rest of a word just found, whose closing blank could
        // otherwise begin the next match.
        if (quoted || depth || at < start || text[at] != word.front() ||
            qv::lower(text.substr(at, word.size())) != word)
            continue;
        parts.push_back(trimmed(text.substr(start, at - start)));
        start = at + word.size();
    }
    if (const std::string last = trimmed(text.substr(start)); !last.empty()) parts.push_back(last);
    return parts;
}

qv::Picture pictureOf(const Datum& datum) {
    const qv::Kind kind = datum.variable.kind;
    return kind == qv::Kind::date ? "d06" : kind == qv::Kind::time ? "t03" : datum.variable.isText() ? "" : "n-23.4";
}

/** Converts a constant or a name into the way it is typed. Anything more complex gives nothing. */
std::optional<std::string> typedOf(const Draft& draft, const Datum& field, const std::string& written) {
    // Braces mark a name, so that `written` can tell {TOTAL} from the typed text TOTAL.
    if (const Datum* const other = draft.datum(written); other && other->variable) return "{" + other->name + "}";
    if (written.ends_with("()") && draft.datum(written.substr(0, written.size() - 2))) return "{" + written + "}";
    qv::Names none;
    const qv::Expression constant(written, none);
    // Evaluating a call here would put its result in place of the formula, so calls are refused.
    // Quoted texts and DATE() are let through as constants.
    const bool call = written.find('(') != written.npos && !written.starts_with('\'') && !written.starts_with("DATE(");
    if (!constant.error().empty() || call) return std::nullopt;
    const qv::Value value = constant.value(none);
    if (value.isText != field.variable.isText()) return std::nullopt;
    return pictureOf(field).number() ? value.asText() : pictureOf(field).show(value);
}

std::optional<Clause> patternOf(const Draft& draft, const std::string& text) {
    if (!text.starts_with("MATCH(") || !text.ends_with(')')) return std::nullopt;
    const std::vector<std::string> parts = split(text.substr(6, text.size() - 7), ",");
    const Datum* const field = parts.size() == 2 ? draft.datum(parts[0]) : nullptr;
    const auto typed = field ? typedOf(draft, *field, parts[1]) : std::nullopt;
    if (!typed || !typed->ends_with('*') || typed->size() < 2) return std::nullopt;
    // As a number `within` is 0 or 1, the leading stars to skip: *ab* has 4 characters and gives
    // the 2 from position 1, ab* gives the 2 from position 0.
    const bool within = typed->starts_with('*');
    return Clause{field->name, within ? "**" : "*", typed->substr(within, typed->size() - 1 - within)};
}

Clause clauseOf(const Draft& draft, const std::string& text) {
    if (const auto pattern = patternOf(draft, text)) return *pattern;
    // In `A >= 5` the sign starts at 2 and what follows it at 4. Without a sign both searches give
    // npos, and the text stays a free formula.
    const std::size_t sign = text.find_first_of("<=>"), value = text.find_first_not_of("<=>", sign);
    const Datum* const field = value == text.npos ? nullptr : draft.datum(trimmed(text.substr(0, sign)));
    if (field && field->variable)
        if (const auto typed = typedOf(draft, *field, trimmed(text.substr(value))))
            return {field->name, text.substr(sign, value - sign), *typed};
    return {{}, "=", text};
}

std::string written(const Draft& draft, const Clause& clause) {
    const Datum& field = *draft.datum(clause.field);
    // The sign without its first star is what goes before the value: ** with ab gives *ab*, and *
    // gives ab*.
    if (clause.sign.starts_with('*'))
        return "MATCH(" + field.name + ", " + constantOf(clause.sign.substr(1) + clause.value + "*") + ")";
    const std::string start = field.name + " " + clause.sign + " ";
    if (clause.value.starts_with('{') && clause.value.ends_with('}'))
        return start + clause.value.substr(1, clause.value.size() - 2);
    if (field.variable.isText()) return start + constantOf(clause.value);
    const qv::Picture picture = pictureOf(field);
    qv::Value value;
    if (!picture.read(clause.value, value))
        throw Trouble("«" + clause.value + "» no es un valor de «" + field.caption + "». Escriba " +
                      (picture.date()   ? "una fecha, como 31/12/2025."
                       : picture.time() ? "una hora, como 02:30PM."
                                        : "un número."));
    if (!picture.date() || value.empty()) return start + value.asText();
    qv::Date day;
    qv::Variable(day).write(value);
    return start + "DATE(" + std::to_string(day.dayOfMonth()) + ", " + std::to_string(day.month()) + ", " +
           std::to_string(day.year()) + ")";
}

}  // namespace

std::span<const Comparison> comparisons() {
    static constexpr Comparison all[] = {{"es igual a", "="},   {"no es", "<>"},   {"es mayor que", ">"},
                                         {"es menor que", "<"}, {"desde", ">="},   {"hasta", "<="},
                                         {"empieza por", "*"},  {"contiene", "**"}};
    return all;
}

bool onlyFormula(std::string_view condition) {
    return condition.starts_with('=') || qv::upper(condition.substr(0, 3)) == "SQL";
}

std::vector<Clause> clausesOf(const Draft& draft, std::string_view condition) {
    // Since `and` binds more tightly than `or`, cutting `A=1 or B=2 and C=3` at the `and` would
    // change its meaning, so such a condition stays one formula.
    if (onlyFormula(condition) || split(condition, " or ").size() > 1) return {{{}, "=", std::string(condition)}};
    std::vector<Clause> clauses;
    for (const std::string& part : split(condition, " and ")) clauses.push_back(clauseOf(draft, part));
    return clauses;
}

std::string conditionOf(const Draft& draft, const std::vector<Clause>& clauses) {
    std::string all;
    for (const Clause& clause : clauses) {
        std::string one = clause.field.empty() ? trimmed(clause.value) : written(draft, clause);
        // Joined with others, `A=1 or B=2` needs parentheses, or the next `and` would bind to B=2
        // alone. A single clause needs none.
        if (clauses.size() > 1 && split(one, " or ").size() > 1) one = "(" + one + ")";
        all += (all.empty() || one.empty() ? "" : " and ") + one;
    }
    return all;
}

std::string conditionFor(const Answer& answer, bool isText, const std::string& field) {
    const std::string none = isText ? " = '' or " : " = 0 or ";
    // For a number Q and a field F this gives `(Q = 0 or F = Q)`. The parentheses hide the `or`
    // from `split`, so a further `and` can be joined to it.
    if (answer.to.empty()) return "(" + answer.from + none + field + " = " + answer.from + ")";
    return field + " >= " + answer.from + " and (" + answer.to + none + field + " <= " + answer.to + ")";
}

std::vector<Sorting> sortingsOf(std::string_view order) {
    std::vector<Sorting> all;
    // The sign test counts as the 0 or 1 characters to skip. `-A, B` gives A falling and B rising,
    // as no sign means rising.
    for (const std::string& part : split(order, ","))
        all.push_back({trimmed(part.substr(part.starts_with('+') || part.starts_with('-'))), part.starts_with('-')});
    return all;
}

std::string orderOf(const std::vector<Sorting>& sortings) {
    std::string order;
    for (const Sorting& one : sortings) order += (order.empty() ? "" : ", ") + ((one.down ? "-" : "+") + one.field);
    return order;
}

}  // namespace print
