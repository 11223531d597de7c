#pragma once
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "runtime/store/bound_sql.h"
#include "runtime/store/view.h"
#include "runtime/values/expression.h"

namespace qv {

/** Describes the cells of a page of rows. */
struct PageLayout {
    std::vector<Variable> targets;   // the field of a record that a cell goes to; none = only the order reads it
    std::vector<std::size_t> order;  // cells with the values of the order
    std::vector<std::size_t> more;   // cells with the identities of joined rows that belong to a place
};

/** Gives those who fill a page access to its inside. */
struct PageAccess {
    static View::Page start(std::shared_ptr<const PageLayout> layout);
    static void restart(View::Page& page, std::shared_ptr<const PageLayout> layout);  // empty again, it keeps its room
    static void expect(View::Page& page, std::size_t rows);                           // takes the room at once
    /** Adds a row: its identity, then the cells in the order of the layout. */
    static void add(View::Page& page, const std::vector<Landing>& row);
    static void add(View::Page& page, const View::Page& other, std::size_t row);     // of the same layout
    static void add(View::Page& page, std::int64_t id) { page.ids_.push_back(id); }  // without cells
    static std::shared_ptr<const PageLayout> bare();                                 // for those
    static void reverse(View::Page& page);
    static std::int64_t id(const View::Page& page, std::size_t row) { return page.ids_[row]; }
    static std::int64_t number(const View::Page& page, std::size_t row, std::size_t cell);
    static void copy(const View::Page& page, std::size_t row, std::size_t cell, const Variable& to);
    static Wide keep(View::Page& page, std::string_view text);
    static std::string_view text(const View::Page& page, Wide cell);
    static const PageLayout& layout(const View::Page& page) { return *page.layout_; }
};

/** What a view was told, and the rows behind it: a table's or those of a vector. */
struct ViewRows {
    struct From {
        Record* record;
        std::vector<View::Link> links;
    };
    struct Only {
        Variable field, from;  // without `from` the value is a constant
        Value value;
        Value now() const { return from ? from.read() : value; }
    };

    virtual ~ViewRows() = default;
    virtual View::Page page(const Position& place, View::Way way, int count) = 0;
    virtual View::Page pageAt(std::int64_t row, int count) = 0;
    virtual void load(const View::Page& page, std::size_t row) = 0;
    virtual bool read(const Position& place) = 0;
    virtual Position find(const Value& typed) = 0;
    virtual Position here() = 0;
    virtual std::int64_t count() = 0;
    virtual std::int64_t countBefore(const Position& place) = 0;
    virtual std::vector<Number> sums(const std::vector<std::string>& formulas) = 0;
    virtual Variable leading() = 0;
    virtual bool joins(const Record& joined) const = 0;     // one statement reads both
    virtual bool owns(const Variable& variable) const = 0;  // a field that differs from row to row
    virtual void close() = 0;                               // the next use opens the rows anew

    /** What a name in a condition or an order means: "PRO:CODIGO", or one that was given to the view. */
    Variable named(std::string_view name) const;
    /** The names that conditions and formulas over these rows may use. */
    Names formulaNames() const;
    std::vector<View::Sort> sortsOf(const std::string& fields) const;
    Number sum() const;  // of the summands, as the records hold them
    bool stale() const;

    std::vector<From> sources;  // the first is the main record
    std::vector<Only> only;
    std::map<std::string, std::string> conditions;
    std::map<std::string, std::string> sqls;  // conditions in the database's own words
    std::map<std::string, Variable> names;    // in capitals
    Names known;                              // besides them
    KeyNo key;
    std::vector<View::Sort> sorts;   // instead of the key
    std::vector<Variable> summands;  // an order "+A&B&C" goes by their sum; `sorts` then holds the first of them
    std::vector<Variable> needed;
    int mostFound = 0;  // by a search; 0 = all

    View::Page ahead;  // of next()
    std::size_t at = 0;
    bool reading = false, last = false;

  protected:
    void see(const Variable& variable) { seen_.emplace_back(variable, variable.read()); }
    std::vector<std::pair<Variable, Value>> seen_;  // the variables that the open rows depend on
};

/** Compares texts in the databases' order, and numbers by size. */
int compare(const Cell& a, const Cell& b);
int compare(const Value& a, const Value& b);
/** Appended to a prefix, this sorts after every text that begins with the prefix. */
constexpr const char* lastText = "\xF4\x8F\xBF\xBF";
/** Compiles a formula, or throws with a text for the user. */
Expression compiled(const std::string& formula, Names& names);
/** Adds what a formula reads. The names in use can be more: a report's are those of its whole format. */
void addRead(const Expression& formula, const Names& names, std::vector<Variable>& variables);

std::unique_ptr<ViewRows> tableRows(Record& main, KeyNo key);
/** Wraps rows whose joined records lie in another database, so that no single statement can join them. */
std::unique_ptr<ViewRows> apartRows(std::unique_ptr<ViewRows> main);
std::unique_ptr<ViewRows> memoryRows(const MemoryRows& rows, Record* current);

}  // namespace qv
