#pragma once
#include <functional>
#include <string>
#include <vector>

#include "runtime/store/connection.h"
#include "runtime/values/expression.h"

namespace qv {

/** A column as a condition sees it. */
struct SqlColumn {
    std::string text;     // p."NOMBRE"
    std::string sortKey;  // SQLite: p."NOMBRE_K" where the table has one
    Kind kind = Kind::none;
    short width = 0, places = 0;
    std::string search = {}, searched = {};  // SQLite: p."RID" IN (SELECT "RID" FROM … WHERE, and there "NOMBRE_K"
};

/** A constant or the present value of a variable, kept so that a statement can take it. */
struct SqlValue {
    Kind kind = Kind::text;  // or decimal, or real
    short places = 0;
    Wide units = 0;
    double real = 0;
    std::string text;
    Variable variable() {
        if (kind == Kind::text) return text;
        return kind == Kind::real ? Variable(real) : Variable(Kind::decimal, places ? 36 : 19, places, &units);
    }
};

/** The part of a condition that the database decides, with "?" for each value, and the rest to check on each row. */
struct SqlCondition {
    std::string text;  // empty: everything is left
    std::vector<SqlValue> values;
    std::vector<Expression> rest;  // all must hold
    bool search = false;           // texts are looked through
    bool inside = false;           // not only at their beginning
    Variable searched;             // and these alone decide: the index of this column is shorter than the table
};

/** Whether a variable is a column of the query (a field of its records): true and fills it in. Anything else is bound. */
using SqlColumns = std::function<bool(const Variable& variable, SqlColumn& column)>;

/**
 * Cuts a condition at its "and"s and gives the database what it decides exactly as an Expression would. Columns are
 * never null. On SQLite, LIKE, MATCHES and SORTKEY are functions that our connections bring along.
 */
SqlCondition sqlOf(const Expression& condition, const Names& names, Dialect dialect, const SqlColumns& columns);

/** A test by SQL, and the value for its "?". */
struct SqlMatch {
    std::string text, value;
};
/** Whether a column matches a pattern with "*" and "?" as lists search: without regard to accents. */
SqlMatch matchWithoutAccents(const std::string& column, std::string_view pattern, Dialect dialect);

}  // namespace qv
