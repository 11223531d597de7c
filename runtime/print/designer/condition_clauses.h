#pragma once
#include "runtime/print/designer/edited_format.h"

/** Conditions and orders as rows that an owner can read, and back. */
namespace print {

struct Comparison {
    const char *words, *sign;  // a sign with "*" is a pattern around the value
};
std::span<const Comparison> comparisons();

/** Field, comparison and value as it is typed; without a field, `value` is a formula that no row can tell. */
struct Clause {
    std::string field, sign = "=", value;
};
/** What `and` joins. */
std::vector<Clause> clausesOf(const Draft& draft, std::string_view condition);
/** Throws Trouble when a value is none that its field can have. */
std::string conditionOf(const Draft& draft, const std::vector<Clause>& clauses);
/** A filter that is worked out, or meant for the database, is no list of clauses. */
bool onlyFormula(std::string_view condition);

struct Sorting {
    std::string field;
    bool down = false;
};
std::vector<Sorting> sortingsOf(std::string_view order);
std::string orderOf(const std::vector<Sorting>& sortings);

}  // namespace print
