/*
 * Translates a condition into SQL for one dialect, as far as the database can decide it. sqlOf()
 * cuts the condition at its outer "and"s and gives each part to a Writer of its own, which walks
 * the nodes and gathers text and values. Where a Writer meets something it cannot express, it
 * throws Undecided, and that part goes to the rest that is checked on each row. Comparisons end in
 * one of three forms: texts by their sort order, single columns against an adjusted number, or
 * sums brought to the same decimal places. The values must stay in the order of their "?".
 */
#include "runtime/store/condition.h"

#include <algorithm>

#include "runtime/error.h"
#include "runtime/values/code.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

/** This is thrown for a condition that SQL cannot express, so that it has to be checked on each row. */
struct Undecided : Error {
    Undecided() : Error("La condición no se puede expresar en SQL.") {}
};

constexpr std::string_view beyondAll = "\U0010FFFF";  // comes after every text with the same beginning

constexpr std::string_view likePlace = " LIKE ? ESCAPE '!'";

// The signs that LIKE reads in its own way get a "!" before them, so that they stand for
// themselves: "50%*" becomes "50!%%".
std::string likePattern(std::string_view pattern) {
    std::string likeThis;
    for (const char c : pattern) {
        if (c == '%' || c == '_' || c == '!' || c == '[') likeThis += '!';
        likeThis += c == '*' ? '%' : c == '?' ? '_' : c;
    }
    return likeThis;
}

std::string_view nameOf(const Node& node) { return node.op == Op::call ? builtIns()[node.function].name : ""; }

// The empty answer for other operators matters: condition() tells by it whether a node is a
// comparison.
std::string_view sign(Op op) {
    switch (op) {
        case Op::equal:
            return "=";
        case Op::different:
            return "<>";
        case Op::less:
            return "<";
        case Op::greater:
            return ">";
        case Op::atMost:
            return "<=";
        case Op::atLeast:
            return ">=";
        default:
            return {};
    }
}

/** The operator for swapped sides: "5 < TOTAL" is "TOTAL > 5". */
Op turned(Op op) {
    switch (op) {
        case Op::less:
            return Op::greater;
        case Op::greater:
            return Op::less;
        case Op::atMost:
            return Op::atLeast;
        case Op::atLeast:
            return Op::atMost;
        default:
            // Equal and different read the same from both sides.
            return op;
    }
}

// Writes one part of a condition. When it throws Undecided, text and values may be half written,
// so a Writer serves for one part and is then dropped.
class Writer {
  public:
    Writer(const Expression& condition, const Names& names, Dialect dialect, const SqlColumns& columns)
        : code_(*condition.code()), names_(names), dialect_(dialect), columns_(columns) {}

    std::string text;
    std::vector<SqlValue> values;
    // match() sets these two: the column it searches, and whether the pattern has no fixed
    // beginning. With several matches in one part the last one stays.
    Variable searched;
    bool inside = false;

    void condition(const Node& node) {
        if (!hasColumn(node)) {
            // A node without columns has the same answer for every row, so it is evaluated here
            // and not sent.
            text += isTrue(valueOf(node)) ? "1=1" : "1=0";
        } else if (node.op == Op::both || node.op == Op::either) {
            text += '(';
            condition(argument(node, 0));
            text += node.op == Op::both ? " AND " : " OR ";
            condition(argument(node, 1));
            text += ')';
        } else if (node.op == Op::negation) {
            text += "NOT (";
            condition(argument(node, 0));
            text += ')';
        } else if (!sign(node.op).empty()) {
            comparison(node.op, argument(node, 0), argument(node, 1));
        } else if (node.op == Op::name) {
            // A column standing alone holds when it differs from the empty text. For a number
            // column numberOf() turns that text into a default Number.
            comparison(Op::different, node, Cell(std::string_view()));
        } else {
            function(node);
        }
    }

  private:
    const Node& argument(const Node& node, int index) const { return code_.argument(node, index); }

    bool hasColumn(const Node& node) const {
        SqlColumn column;
        // Names from this number on are not looked up among the columns; the whole part is left to
        // the check on each row.
        if (node.op == Op::name && node.first >= Names::totals) throw Undecided();
        if (node.op == Op::name) return columnOf(node, column);
        for (int i = 0; i < node.count; ++i)
            if (hasColumn(argument(node, i))) return true;
        return false;
    }

    bool columnOf(const Node& node, SqlColumn& column) const {
        return node.op == Op::name && columns_(names_.used()[static_cast<std::size_t>(node.first)], column);
    }

    // The SQL receives what the variables hold at this moment; later changes to them do not reach
    // it.
    Cell valueOf(const Node& node) { return evaluate(code_, node, names_, scratch_); }

    void function(const Node& node) {
        const std::string_view name = nameOf(node);
        if (name == "MATCH") {
            match(argument(node, 0), argument(node, 1),
                  node.count > 2 ? accentsOf(valueOf(argument(node, 2))) : Accents::count);
        } else if (name == "INRANGE") {
            text += '(';
            comparison(Op::atLeast, argument(node, 0), argument(node, 1));
            text += " AND ";
            comparison(Op::atMost, argument(node, 0), argument(node, 2));
            text += ')';
        } else if (name == "INLIST") {
            // INLIST(X, 1, 2) becomes (X=? OR X=?). Each value passes through comparison(), so 1.5
            // against a column without decimal places gives 1=0 in its turn.
            for (int i = 1; i < node.count; ++i) {
                text += i == 1 ? "(" : " OR ";
                comparison(Op::equal, argument(node, 0), argument(node, i));
            }
            text += ')';
        } else if (name == "NULL") {
            text += "NOT (";
            condition(argument(node, 0));
            text += ')';
        } else {
            throw Undecided();
        }
    }

    // Once the first two lines are passed, both sides contain columns. Two amounts or two texts
    // can be compared; a text with an amount, or anything with a real column, is left to each row.
    void comparison(Op op, const Node& left, const Node& right) {
        if (!hasColumn(right)) return comparison(op, left, valueOf(right));
        if (!hasColumn(left)) return comparison(turned(op), right, valueOf(left));
        Amount a, b;
        if (amount(left, a) && amount(right, b)) {
            level(a, b);
            write(a);
            text += sign(op);
            write(b);
        } else if (const std::string x = words(left), y = words(right); !x.empty() && !y.empty()) {
            text += x + std::string(sign(op)) + y;
        } else {
            throw Undecided();
        }
    }

    // The order of the cases matters: texts first, then a single number column, whose value is
    // adjusted so that the column stays bare, then sums, and last the test functions.
    void comparison(Op op, const Node& node, const Cell& value) {
        SqlColumn column;
        Amount calculated;
        if (const std::string key = words(node); !key.empty()) {
            if (!value.isText) throw Undecided();  // "007" is 7
            text += key + std::string(sign(op));
            bind(value.text());
        } else if (columnOf(node, column)) {
            const Number number = numberOf(value);
            if (column.kind == Kind::real)
                real(op, column, number);
            else
                whole(op, column, number);
        } else if (amount(node, calculated)) {
            Amount fixed = constant(numberOf(value));
            level(calculated, fixed);
            write(calculated);
            text += sign(op);
            write(fixed);
        } else {
            predicate(op, node, value);
        }
    }

    /** Translates a comparison of a test function with 0 or 1, such as MATCH(…) = 1 or INLIST(…) <> 0. */
    void predicate(Op op, const Node& node, const Cell& value) {
        const std::string_view name = nameOf(node);
        const bool known = name == "MATCH" || name == "INRANGE" || name == "NULL" || name == "INLIST";
        const Number number = value.number();
        // INLIST is taken only against 0; a comparison of it with 1 is checked on each row.
        const bool none = number.zero(), one = number == Number(1) && name != "INLIST";
        if (!known || value.isText || !(none || one) || (op != Op::equal && op != Op::different)) throw Undecided();
        // "= 0" and "<> 1" ask for the opposite of the test, while "= 1" and "<> 0" ask for the
        // test itself.
        if (none == (op == Op::equal)) text += "NOT ";
        text += '(';
        function(node);
        text += ')';
    }

    // A blank text counts as a default Number. Any other text that is no number throws, so that
    // its part is checked on each row.
    static Number numberOf(const Cell& value) {
        Number number;
        if (value.isText && !clip(value.text()).empty() && !Number::read(value.text(), number)) throw Undecided();
        return value.isText ? number : value.number();
    }

    void real(Op op, const SqlColumn& column, const Number& number) {
        text += column.text + std::string(sign(op)) + '?';
        values.push_back({Kind::real, 0, 0, number.real(), {}});
    }

    /**
     * Compares a column with a number cut to the column's places, so that an index still helps, and adjusts the
     * operator.
     */
    void whole(Op op, const SqlColumn& column, const Number& number) {
        Number value = number.truncated(column.places);
        const bool between = value != number;
        // A column without places can never equal 2.5, so the answer is known without looking at
        // it.
        if (between && (op == Op::equal || op == Op::different)) {
            text += op == Op::equal ? "1=0" : "1=1";
            return;
        }
        const bool up = op == Op::less || op == Op::atLeast;  // the first step at or above it; otherwise below it
        // With no places, "X >= 2.5" becomes "X >= 3" and "X > 2.5" becomes "X > 2"; "X > -2.5"
        // becomes "X > -3". The sign comes from the uncut number, because -0.5 cut to 0 has lost
        // it.
        if (between && up == (number.units > 0)) value.units += up ? 1 : -1;
        text += column.text + std::string(sign(op));
        write(constant(value));
    }

    // ---- amounts that the database adds up; SQLite holds them as whole numbers of their last place

    struct Amount {
        std::string text;
        int places = 0;
        std::vector<SqlValue> values;
    };

    // The value travels as units and places: 1250 with 2 places is 12.50. The servers get a cast
    // that states these places, whereas SQLite compares the bare units, which is why level() must
    // come before any comparison.
    Amount constant(const Number& number) const {
        const auto places = static_cast<short>(number.places);
        const std::string place =
            dialect_ == Dialect::sqlite || places == 0 ? "?" : "CAST(? AS DECIMAL(38," + std::to_string(places) + "))";
        return {place, places, {{Kind::decimal, places, number.units, 0, {}}}};
    }

    void write(const Amount& amount) {
        text += amount.text;
        values.insert(values.end(), amount.values.begin(), amount.values.end());
    }

    // SQLite would compare the units of different places as they stand. The side with fewer places
    // is multiplied: x with none against y with 2 becomes (x)*100. The servers know the places of
    // their decimals and need nothing.
    void level(Amount& a, Amount& b) const {
        if (dialect_ != Dialect::sqlite || a.places == b.places) return;
        Amount& coarse = a.places < b.places ? a : b;
        const int more = std::max(a.places, b.places) - coarse.places;
        coarse.text = "(" + coarse.text + ")*1" + std::string(static_cast<std::size_t>(more), '0');
        coarse.places += more;
    }

    // Only numbers, number columns other than real ones, and their sums and differences are
    // amounts. On SQLite, A with 2 places plus B with none gives (A+(B)*100) with 2 places. False
    // leaves the text of the Writer untouched, so the caller can try another form.
    bool amount(const Node& node, Amount& found) {
        SqlColumn column;
        if (!hasColumn(node)) {
            const Cell value = valueOf(node);
            if (value.isText) return false;
            found = constant(value.number());
            return true;
        }
        if (columnOf(node, column)) {
            if (column.kind == Kind::text || column.kind == Kind::memo || column.kind == Kind::real) return false;
            found = {column.text, column.places, {}};
            return true;
        }
        Amount a, b;
        if ((node.op != Op::add && node.op != Op::subtract) || !amount(argument(node, 0), a) ||
            !amount(argument(node, 1), b))
            return false;
        level(a, b);
        found = {"(" + a.text + (node.op == Op::add ? "+" : "-") + b.text + ")", std::max(a.places, b.places),
                 a.values};
        // The values of the left side come first, as their "?" do in the text.
        found.values.insert(found.values.end(), b.values.begin(), b.values.end());
        return true;
    }

    // ---- texts; letter case and trailing blanks never count, so UPPER, LOWER and CLIP change nothing

    bool textColumn(const Node& node, SqlColumn& column) const {
        const std::string_view name = nameOf(node);
        if (name == "UPPER" || name == "LOWER" || name == "CLIP") return textColumn(argument(node, 0), column);
        return columnOf(node, column) && (column.kind == Kind::text || column.kind == Kind::memo);
    }

    // Follows the first arguments down to a name, so it may be called only for a node that
    // textColumn() has accepted.
    const Variable& variableOf(const Node& node) const {
        if (node.op != Op::name) return variableOf(argument(node, 0));
        return names_.used()[static_cast<std::size_t>(node.first)];
    }

    /** The SQL by which a text column is compared. It is empty when the node is no text column. */
    std::string words(const Node& node) const {
        SqlColumn column;
        if (!textColumn(node, column)) return {};
        // SQLite compares sort keys: the stored one where the table has it, otherwise one worked
        // out for each row.
        if (dialect_ != Dialect::sqlite) return column.text;
        return column.sortKey.empty() ? "SORTKEY(" + column.text + ")" : column.sortKey;
    }

    void bind(std::string_view value) {
        // The value needs the same treatment as the column, since words() and the stored keys put
        // a sort key on the other side.
        text += dialect_ == Dialect::sqlite ? "SORTKEY(?)" : "?";
        values.push_back({Kind::text, 0, 0, 0, std::string(value)});
    }

    void match(const Node& node, const Node& patternNode, Accents accents) {
        SqlColumn column;
        if (!textColumn(node, column) || hasColumn(patternNode)) throw Undecided();
        const Cell cell = valueOf(patternNode);
        const std::string written = cell.value().asText();
        const std::string_view pattern = clip(written);
        // Nothing but "*" matches every text. sqlOf() leaves out a part that consists of this
        // alone.
        if (!pattern.empty() && pattern.find_first_not_of('*') == pattern.npos) {
            text += "1=1";
            return;
        }
        const std::string_view beginning = pattern.substr(0, pattern.find_first_of("*?"));
        searched = variableOf(node);
        inside = beginning.empty();
        const std::size_t start = text.size();
        // The narrowing test may let through rows that do not match, but must not drop one that
        // does, because the exact test after it can only remove rows. MariaDB gets it where LIKE
        // cannot use the index by itself: without a fixed beginning, or when the column is
        // converted to ignore accents.
        if (dialect_ == Dialect::sqlite)
            narrowByKeys(column, accents == Accents::count ? written : withoutAccents(written));
        else if (dialect_ == Dialect::mariadb && !pattern.empty() && (inside || accents == Accents::ignored))
            narrowByIndex(column, beginning);
        const bool narrowed = text.size() > start;
        // The brackets make one unit of both tests, whatever stands around them.
        if (narrowed) text.insert(start, "("), text += " AND ";
        if (accents == Accents::count)
            like(column, pattern);
        else
            likeWithoutAccents(column, pattern);
        if (narrowed) text += ')';
    }

    /** Lets SQLite find rows by the sort keys of their texts, before it compares these letter by letter. */
    void narrowByKeys(const SqlColumn& column, std::string_view pattern) {
        const std::string_view beginning = clip(pattern).substr(0, clip(pattern).find_first_of("*?"));
        // "AB*" asks for the keys from that of "AB" up to that of "AB" followed by the highest
        // character.
        if (!column.sortKey.empty() && !beginning.empty()) {
            text += column.sortKey + ">=";
            bind(beginning);
            text += " AND " + column.sortKey + "<=";
            bind(std::string(beginning) + std::string(beyondAll));
        } else if (const auto parts = partsOf(pattern); !column.search.empty() && !parts.empty()) {
            // The search text opens a bracket around a subquery, which is closed after the last
            // part. "*AB?C*" looks there for AB and for C, in any order; the exact test settles
            // their places.
            text += column.search;
            const char* word = "INSTR(";
            for (const std::string_view part : parts) {
                text += word + column.searched + ',';
                bind(part);
                text += ")>0";
                word = " AND INSTR(";
            }
            text += ')';
        }
    }

    /**
     * Gives a server a range, so that the index alone leaves out most rows. Tables of other programs may have another order
     * of accents and signs, so only plain letters and figures limit it.
     */
    void narrowByIndex(const SqlColumn& column, std::string_view beginning) {
        const auto isForeign = [](char c) { return static_cast<signed char>(c) < 0; };
        // Bytes of accented letters are negative as signed char, so the beginning stops before the
        // first of them: "CAÑON" leaves "CA".
        const std::string_view plain(beginning.begin(), std::ranges::find_if(beginning, isForeign));
        text += column.text;
        if (plain.empty()) {
            // The pattern holds some sign besides "*", so an empty text cannot match it.
            text += "<>''";
            return;
        }
        text += ">=";
        bind(plain);
        if (const std::string end = afterAllWith(plain); !end.empty()) text += " AND " + column.text + "<", bind(end);
    }

    /** The first word after all texts with this beginning; empty where nothing comes after them. */
    static std::string afterAllWith(std::string_view beginning) {
        constexpr std::string_view letters = "0123456789abcdefghijklmnopqrstuvwxyz";
        std::string word = lower(beginning);
        // "ab" gives "ac". In "az" the last letter has no successor, so it is dropped and "b"
        // remains; a sign outside the list is dropped likewise, which only widens the range. "zz"
        // ends empty, and the range then has no upper end.
        for (; !word.empty(); word.pop_back())
            if (const auto at = letters.find(word.back()); at < letters.size() - 1) {
                word.back() = letters[at + 1];
                break;
            }
        return word;
    }

    /** Runs of plain letters: they stand in the sort key of a text as they do in the text. */
    static std::vector<std::string_view> partsOf(std::string_view pattern) {
        std::vector<std::string_view> parts;
        for (std::size_t at = 0; at < pattern.size(); ++at) {
            std::size_t end = at;
            while (end < pattern.size() && pattern[end] > ' ' && pattern[end] != '*' && pattern[end] != '?') ++end;
            if (end > at) parts.push_back(pattern.substr(at, end - at));
            at = end;
        }
        return parts;
    }

    void like(const SqlColumn& column, std::string_view pattern) {
        // The pattern is not sent through bind(), which on SQLite would make a sort key of it.
        text += column.text + std::string(likePlace);
        values.push_back({Kind::text, 0, 0, 0, likePattern(pattern)});
    }

    void likeWithoutAccents(const SqlColumn& column, std::string_view pattern) {
        SqlMatch match = matchWithoutAccents(column.text, pattern, dialect_);
        text += match.text;
        values.push_back({Kind::text, 0, 0, 0, std::move(match.value)});
    }

    const Expression::Code& code_;
    const Names& names_;
    Dialect dialect_;
    const SqlColumns& columns_;
    Scratch scratch_;
};

}  // namespace

SqlMatch matchWithoutAccents(const std::string& column, std::string_view pattern, Dialect dialect) {
    // MATCHES reads "*" and "?" itself, so the pattern goes to it unchanged.
    if (dialect == Dialect::sqlite) return {"MATCHES(" + column + ",?)", std::string(pattern)};
    // Tables of other programs may hold latin1, which has no such order.
    const std::string plain =
        dialect == Dialect::mariadb ? "CONVERT(" + column + " USING utf8mb4) COLLATE utf8mb4_spanish_ci" : column;
    return {plain + std::string(likePlace), likePattern(pattern)};
}

SqlCondition sqlOf(const Expression& condition, const Names& names, Dialect dialect, const SqlColumns& columns) {
    SqlCondition sql;
    if (condition.empty()) {
        // A condition with an error finds no rows, while one that is merely empty sets no limit.
        if (!condition.error().empty()) sql.text = "1=0";
        return sql;
    }
    const Expression::Code& code = *condition.code();
    // Only "and"s at the top are cut. An "and" below an "or" or a negation stays within its part,
    // since its halves do not decide alone.
    const auto cut = [&](const auto& self, int at) -> void {
        const Node& node = code.at(at);
        if (node.op == Op::both) {
            self(self, code.argumentAt(node, 0));
            self(self, code.argumentAt(node, 1));
            return;
        }
        Writer writer(condition, names, dialect, columns);
        try {
            writer.condition(node);
        } catch (const Undecided&) {
            // The rows found so far are then too many, never too few: the caller must still check
            // this part on them.
            sql.rest.push_back(condition.part(at));
            return;
        }
        if (writer.text == "1=1") return;
        // Parts can be joined as they are, because condition() has already put brackets around
        // every "or".
        if (!sql.text.empty()) sql.text += " AND ";
        sql.text += writer.text;
        sql.search |= static_cast<bool>(writer.searched);
        // Only a MATCH that is a whole part limits the rows by itself; one inside an "or" does
        // not. The first such column is kept.
        if (nameOf(node) == "MATCH" && !sql.searched) sql.searched = writer.searched, sql.inside = writer.inside;
        std::move(writer.values.begin(), writer.values.end(), std::back_inserter(sql.values));
    };
    cut(cut, condition.root());
    return sql;
}

}  // namespace qv
