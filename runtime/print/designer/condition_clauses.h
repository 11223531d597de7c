#pragma once
#include "runtime/print/designer/edited_format.h"

/** Converts conditions into rows that an owner can read, and back. */
namespace print {

struct Comparison {
    const char *words, *sign;  // a sign with "*" is a pattern around the value
};
std::span<const Comparison> comparisons();

/** One row of a condition: field, comparison and typed value. Without a field, `value` is a free formula. */
struct Clause {
    std::string field, sign = "=", value;
};
/** Splits a condition at each `and`. */
std::vector<Clause> clausesOf(const Draft& draft, std::string_view condition);
/** Joins clauses into a condition. Throws Trouble when a value does not suit its field. */
std::string conditionOf(const Draft& draft, const std::vector<Clause>& clauses);
/** The condition that limits a field to a window's answer, where an empty one is no limit. */
std::string conditionFor(const Answer& answer, bool isText, const std::string& field);
/** Whether a filter is computed or written in SQL, so that it cannot be shown as clauses. */
bool onlyFormula(std::string_view condition);

struct Sorting {
    std::string field;
    bool down = false;
};
std::vector<Sorting> sortingsOf(std::string_view order);
std::string orderOf(const std::vector<Sorting>& sortings);

}  // namespace print
