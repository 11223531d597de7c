#pragma once
#include <deque>

#include "runtime/store/bound_sql.h"
#include "runtime/store/condition.h"
#include "runtime/store/sql.h"
#include "runtime/store/view_rows.h"

namespace qv {

/** A column of one of the records. */
struct Field {
    static constexpr int identity = -1, none = -2, sum = -3;  // sum: of the order
    std::size_t source = 0;
    int column = none;
    explicit operator bool() const { return column != none; }
    bool operator==(const Field&) const = default;
};

/** Columns on their way into a page. */
struct Reading {
    std::vector<Field> fields;  // the identity of the main row first
    std::shared_ptr<PageLayout> layout;
    std::vector<Landing> landings;
    std::vector<Variable> places;
};

/** A view's filters, joins and order as pieces of SQL. */
class ViewQuery {
  public:
    explicit ViewQuery(const ViewRows& told) : told_(told) {}

    struct Part {
        Field field;
        bool descending = false;
    };
    /** Finds the key that yields the order. */
    void settleOrder();
    /** Takes the variables' present values. */
    void settle(Dialect dialect);

    std::vector<Part> parts;          // of the order, without what is the same in all rows
    const Key* index = nullptr;       // that yields it
    bool sorted = false;              // no key does
    std::vector<std::size_t> many;    // joined records of which several can match one row
    std::vector<Expression> rest;     // conditions to check on each row
    std::vector<Variable> read;       // by conditions
    std::vector<Variable> variables;  // those of them, and of the joins, that are no fields of the rows
    Names names;
    bool searching = false;  // texts are looked through

    Variable variable(const Field& field) const;
    Field fieldOf(const Variable& variable) const;
    std::string identity(std::size_t source) const { return plain({source, Field::identity}); }
    bool precedes(const std::vector<Value>& row, const std::vector<Value>& place) const;
    Reading reading(std::vector<Field> fields, bool places) const;

    /** Builds the SELECT. With `byKey` it uses the index of the order, otherwise whatever finds the rows soonest. */
    BoundSql select(const Reading& reading, bool byKey) const;
    /** The same without its conditions, which filter() adds. */
    BoundSql selectUnfiltered(const Reading& reading, bool byKey) const;
    void filter(BoundSql& query) const;
    BoundSql aggregate(const std::vector<Field>& sums, bool byKey) const;
    /**
     * Restricts a query to the rows that share the first `level` values with a position and go on from the next value.
     */
    void past(BoundSql& query, const std::vector<Value>& place, std::size_t level, bool back, bool including) const;
    void orderBy(BoundSql& query, std::size_t first, bool back) const;
    void limit(BoundSql& query, std::int64_t count, std::int64_t skip = 0) const;
    /** Builds a SELECT of rows by their identities, whatever the conditions say. */
    BoundSql among(const Reading& reading, std::span<const std::int64_t> ids) const;

  private:
    const Table& table(std::size_t source = 0) const { return told_.sources[source].record->table(); }
    bool fixed(int column) const;
    bool follow(const Key& candidate, const std::vector<Part>& wanted, std::vector<Part>& found, int& same) const;
    const Key* linked(std::size_t source) const;
    const Key* searched(int column, bool inside) const;
    const Key* byDays() const;
    std::string among() const;

    std::string plain(const Field& field) const;
    std::string ordered(const Field& field) const;
    void bind(BoundSql& query, const Field& field, const Value& value) const;
    void equal(const Field& field, const Value& value);
    void satisfy(const std::string& condition);
    void satisfySql(const std::string& condition);
    void from(BoundSql& query, std::uint64_t used, const Key* leading) const;

    const ViewRows& told_;
    Dialect dialect_ = Dialect::sqlite;
    bool present_ = false;          // rows that are not in the key are left out
    const Key* forced_ = nullptr;   // the index of the order, unless the server may know one that leaves fewer rows
    const Key* through_ = nullptr;  // whose index a search looks through
    BoundSql filter_;
    std::deque<SqlValue> values_;  // that the filter binds
    std::uint64_t filtered_ = 0;   // records that it looks at
};

}  // namespace qv
