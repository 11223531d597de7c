#pragma once
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "runtime/store/table.h"

namespace qv {

/** A place in a view: the values of its order and the identity of the row. It holds while other stations add and delete. */
struct Position {
    std::vector<Value> values;
    std::int64_t rid = 0;            // rows in memory: their number, from 1
    std::vector<std::int64_t> more;  // identities of the joined rows, where several match one
    bool empty() const { return values.empty() && !rid; }
    bool operator==(const Position& other) const { return rid == other.rid && more == other.more; }
};

/** Rows in memory, of any type: a list of lines, a queue of work. */
struct MemoryRows {
    void* rows;
    void* current;
    std::size_t width;
    std::size_t (*size)(const void* rows);
    void* (*at)(void* rows, std::size_t index);
    void (*copy)(void* to, const void* from);
};

/**
 * The rows of a table in an order, with the matching rows of others beside them. Rows are read in pages by key, in both
 * directions, however large the table. Lists, reports and routines all read through it:
 *
 *     View v(pro, ProCliML::keypro01);
 *     v.join(zon, {{zon.codzon, pro.codzon}});
 *     v.only(pro.tipreg, 1).where("saldo", "PRO:MONTODEB > PRO:MONTOCRE");
 *     while (v.next()) …                       // the records hold the row
 *
 * The same over rows in memory: View v(line, sale.lines); `line` takes the place of the record. What the rows depend on
 * (variables in conditions) is read when they are opened: at the first use, and again after restart().
 */
class View {
  public:
    explicit View(Record& main, KeyNo order = {});
    template <class Row>
    View(Row& current, std::vector<Row>& rows);
    ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    /** A field of the joined record, and what it must equal: a field of a record before it, or any variable. */
    struct Link {
        Variable joined, from;
    };
    /**
     * Outer: a row that is missing clears the record. Where several match, each of them makes a row. Rows in memory and
     * those of another store are joined in the same way, but to one row each; where they are many, tell need().
     */
    View& join(Record& joined, std::initializer_list<Link> links) { return join(joined, std::vector<Link>(links)); }
    View& join(Record& joined, const std::vector<Link>& links);

    /** Keeps the rows with this value in a field: a constant, or whatever a variable holds when the rows are opened. */
    template <class Equal>
    View& only(Variable field, Equal&& equal);
    /** Takes back only() for this field. */
    View& any(Variable field);
    /** Gives a new row's record the values that only() demands, so that it belongs to the view. */
    void adopt();
    /** Sets the condition of a slot, in the language of formulas. An empty text removes it. All slots must hold. */
    View& where(const std::string& slot, const std::string& condition);
    /**
     * A condition in the database's own words, as print formats can bring it: one expression over the columns of the main
     * table, with ":Name" for a variable. Texts in it are bound, amounts are plain numbers on every database. What is more
     * than one condition is refused, and the database is told to write nothing.
     */
    View& sql(const std::string& slot, const std::string& condition);
    /** Gives conditions a variable besides the records' fields. Rows in memory have only such names. */
    View& name(const std::string& name, Variable variable);
    /** Gives conditions the variables and functions of a report. */
    View& names(const class Names& known);

    struct Sort {
        Variable field;
        bool descending = false;
    };
    View& order(KeyNo key);
    View& order(const std::string& fields);  // "+ZON:NOMBRE,-PRO:CODIGO"; empty = the order it began with
    View& sort(const std::vector<Sort>& fields);
    Variable leading() const;  // the first field of the order: what find() looks at

    View& need(std::vector<Variable> fields);  // read only these; otherwise all
    /** A search inside texts stops after so many rows, instead of fetching the identities of all that match. */
    View& searchAtMost(int rows);

    /** Reads the next row into the records. False: there was none, and the next call begins anew. */
    bool next();
    /** Reads variables and rows again. */
    void restart();
    /** Whether a variable in a condition has changed since the rows were opened. */
    bool stale() const;

    /** Rows as they were read, in the order of the view. */
    class Page {
      public:
        std::size_t size() const { return ids_.size(); }
        bool empty() const { return ids_.empty(); }
        Position place(std::size_t row) const;

      private:
        friend struct PageAccess;
        std::shared_ptr<const struct PageLayout> layout_;
        std::vector<std::int64_t> ids_;
        std::vector<Wide> cells_;  // numbers, and where a text stands
        std::string texts_;
    };
    enum Way { from, after, before };  // from = the place itself, or what follows when it is gone
    /** Reads up to `count` rows. Without a position, `before` gives the last rows and the other ways the first. */
    Page page(const Position& place, Way way, int count);
    Page pageAt(std::int64_t row, int count);      // by number from 0: a dragged scroll bar
    void load(const Page& page, std::size_t row);  // into the records
    /** Reads all fields of this row into the records, as they are now. False: the row is gone. */
    bool read(const Position& place);

    /** The place of the row that the records hold, as after a form stored it. It need not be in the view. */
    Position here() const;

    /**
     * Finds the first row at or after a value in the leading field, in any letter case. The position is empty for
     * none.
     */
    Position find(const Value& typed);
    std::int64_t count();
    std::int64_t countBefore(const Position& place);
    /** Sums of fields or formulas ("PRO:DEBE - PRO:HABER") over all rows, with the count in one query. */
    std::vector<Number> sums(const std::vector<std::string>& formulas);

  private:
    explicit View(const MemoryRows& rows, Record* current);
    View& onlyVariable(Variable field, Variable equal);
    View& onlyValue(Variable field, const Value& equal);

    std::unique_ptr<struct ViewRows> rows_;
};

template <class Row>
View::View(Row& current, std::vector<Row>& rows)
    : View(MemoryRows{&rows, &current, sizeof(Row),
                      [](const void* all) { return static_cast<const std::vector<Row>*>(all)->size(); },
                      [](void* all, std::size_t i) -> void* { return &(*static_cast<std::vector<Row>*>(all))[i]; },
                      [](void* to, const void* from) { *static_cast<Row*>(to) = *static_cast<const Row*>(from); }},
           [&]() -> Record* {
               if constexpr (std::is_base_of_v<Record, Row>) return &current;
               return nullptr;
           }()) {}

template <class Equal>
View& View::only(Variable field, Equal&& equal) {
    if constexpr (std::is_lvalue_reference_v<Equal> && std::is_constructible_v<Variable, Equal>)
        return onlyVariable(field, Variable(equal));
    else
        return onlyValue(field, Value(equal));
}

}  // namespace qv
