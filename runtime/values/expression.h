#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/values/variable.h"

/**
 * Formulas and conditions: filters of lists, formulas that users type, print formats.
 *
 *     Names names;
 *     names.add("PRO:NOMBRE", pro.nombre).add("glo:campoinfo", pattern);
 *     Expression matches("MATCH(PRO:NOMBRE, glo:campoinfo, 17)", names);
 *     if (!matches.error().empty()) …            // "No existe el nombre PRO:NOMBER. ¿Quiso decir PRO:NOMBRE?"
 *     if (matches.holds(names)) …
 *
 * Amounts are exact; dates and times are their numbers. Texts compare as the store orders them: letter case and
 * trailing blanks do not count, accents do. runtime/store/condition.h turns a condition into SQL.
 */
namespace qv {

/** A value where it lies: a number, or a view of a text that is kept elsewhere. Rows are held as these. */
struct Cell {
    Wide units = 0;
    const char* data = nullptr;
    std::uint32_t size = 0;
    std::int16_t places = 0;
    bool isText = false;

    Cell() = default;
    Cell(const Number& n) : units(n.units), places(static_cast<std::int16_t>(n.places)) {}
    Cell(std::string_view t) : data(t.data()), size(static_cast<std::uint32_t>(t.size())), isText(true) {}
    explicit Cell(const Variable& variable);                // a text is viewed, not copied
    Number number() const;                                  // a text that is no number is 0
    std::string_view text() const { return {data, size}; }  // of a text
    Value value() const { return isText ? Value(text()) : Value(number()); }
};

/** Gives the values of the numbered names while an expression is evaluated: the variables themselves, or a kept row. */
struct Source {
    virtual Cell at(int place) const = 0;

  protected:
    ~Source() = default;
};

class Expression;

/** The names and functions that a set of expressions may use. A name gets its place when it is first used. */
class Names final : public Source {
  public:
    using Function = std::function<Value(std::span<const Value>)>;

    Names& add(std::string_view name, Variable variable);
    Names& function(std::string_view name, int arguments, Function function);

    /** Looks up what was not added, such as the fields of records. Gets the name in capitals. */
    std::function<Variable(std::string_view name)> more;
    /** Answers the other known names, from which "¿Quiso decir …?" is chosen. */
    std::function<std::vector<std::string>()> suggestions;
    /**
     * SUM, COUNT, AVG, MIN and MAX: whoever goes through the rows keeps the total, and answers a place of his own, at
     * or above `totals`, where the source has it. Throws std::invalid_argument with a Spanish text for a wrong scope.
     */
    std::function<int(std::string_view function, const Expression& each, std::string_view scope)> total;
    static constexpr int totals = 10000;

    /** The variables in use, by their place. A kept row has to hold these. */
    std::span<const Variable> used() const { return used_; }
    const std::string& name(int place) const { return usedNames_[static_cast<std::size_t>(place)]; }
    Cell at(int place) const override { return Cell(used_[static_cast<std::size_t>(place)]); }

  private:
    friend class Parser;
    struct Entry {
        std::string name, capitals;
        Variable variable;
        int arguments = -1;  // of a function
        std::shared_ptr<const Function> function;
    };
    int place(const std::string& capitals);
    const Entry* entry(std::string_view capitals, bool function) const;
    std::string nearest(std::string_view capitals, bool function) const;

    std::vector<Entry> entries_;
    std::vector<Variable> used_;
    std::vector<std::string> usedNames_;
};

/**
 * A formula, compiled once and evaluated for millions of rows. Copies are cheap, and several threads may evaluate it.
 */
class Expression {
  public:
    Expression() = default;  // empty: holds always, its value is empty
    Expression(std::string_view text, Names& names);

    bool empty() const { return !code_; }
    /** What is wrong, for the user, and where in the text. A faulty expression has an empty value and never holds. */
    const std::string& error() const { return error_; }
    std::size_t errorAt() const { return errorAt_; }

    Value value(const Source& source) const;
    Number number(const Source& source) const;
    bool holds(const Source& source) const;

    /** The places of the names that the expression reads, each once. */
    std::vector<int> places() const;
    /** The name whose picture suits the result: PRO:DEBE for "PRO:DEBE - PRO:HABER"; -1 = none. */
    int like() const;

    /** The compiled form, for code that translates expressions; see code.h. */
    struct Code;
    const Code* code() const { return code_.get(); }
    int root() const { return root_; }
    Expression part(int node) const;

  private:
    friend class Parser;
    std::shared_ptr<const Code> code_;
    int root_ = 0;  // its node
    std::string error_;
    std::size_t errorAt_ = 0;
};

enum class Accents { count, ignored };  // Ñ is a letter of its own in any case
/** Whether the whole text matches: "*" any run of characters, "?" any one; letter case does not count. */
bool matches(std::string_view text, std::string_view pattern, Accents accents = Accents::count);
/** Matches as SQL's LIKE does, with "%" and "_". What follows the escape character stands for itself. */
bool matchesLike(std::string_view text, std::string_view pattern, char32_t escape);

}  // namespace qv
