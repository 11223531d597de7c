#pragma once
#include <string>
#include <vector>

#include "runtime/store/connection.h"
#include "runtime/store/table.h"

namespace qv {

/** A place in a view: the values of its order and the identity of the row. */
struct Position {
    std::vector<Value> values;
    std::int64_t rid = 0;
    bool empty() const { return values.empty() && !rid; }
};

/**
 * The rows of a table in an order, with the matching rows of others beside them. Rows are read in pages by key, in both
 * directions, however large the table. Lists, reports and routines all read through it:
 *
 *     View v(pro, ProCliML::keypro01);
 *     v.join(zon, {{zon.codzon, pro.codzon}});
 *     v.where("side", "PRO:TIPREG = 1");
 *     while (v.next()) …                       // the records hold the row
 */
class View {
  public:
    View(Record& main, KeyNo order = {});
    ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    struct Link {
        Variable joined, from;
    };
    View& join(Record& joined, std::initializer_list<Link> links);  // outer: a missing row is cleared
    View& fix(int fields);  // only rows that share the first fields of the order with the main record
    /** A condition in the language of formulas. A slot holds one; an empty text takes it away. Variables are bound. */
    View& where(const std::string& slot, const std::string& condition);
    View& name(const std::string& name, Variable variable);         // for conditions, besides the fields
    View& order(KeyNo key);
    View& order(const std::string& fields);                         // "+PRO:NOMBRE,-PRO:CODIGO"; by any column
    View& need(std::vector<Variable> fields);                       // read only these; otherwise all

    bool next();      // from the start on; closes by itself
    void restart();

    /** Up to `count` rows from a place on: forward after it (or at it), backward before it. Answers the rows read. */
    struct Page {
        std::vector<Value> cells;        // rows * needed fields
        std::vector<Position> places;    // one a row
        std::size_t rows() const { return places.size(); }
    };
    Page page(const Position& from, int count, bool backward = false, bool including = false);
    Page page(std::int64_t offset, int count);                      // a dragged scroll bar
    void load(const Page& page, std::size_t row);                   // into the records
    Position find(const std::string& typed);                        // first row at or after a text in the first field
    std::int64_t count();
    std::int64_t countBefore(const Position& place);
    std::vector<Number> sums(const std::vector<Variable>& fields);  // over all rows, in one query

  private:
    struct Work;
    Work* work_;
};

}  // namespace qv
