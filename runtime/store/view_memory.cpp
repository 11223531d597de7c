/*
 * Serves the rows of a vector in memory through the same interface as rows of a database. Opening
 * tests each row and sorts the numbers of those that pass; pages, counts, searches and sums then
 * work on that list of numbers. Conditions and orders are written against the fields of one
 * current row, and their addresses are shifted to look at any other row in place. The current row
 * itself is overwritten just when a row is read or loaded. Closing makes the next use choose and
 * sort again.
 */
#include <algorithm>
#include <numeric>

#include "runtime/store/connection.h"
#include "runtime/store/view_rows.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

/** The rows of a vector: chosen and ordered here, by the rules of the databases. A place is the number of a row. */
class VectorRows final : public ViewRows, private Source {
  public:
    VectorRows(const MemoryRows& rows, Record* current) : rows_(rows) { sources.push_back({current, {}}); }
    View::Page page(const Position& place, View::Way way, int count) override;
    View::Page pageAt(std::int64_t row, int count) override;
    void load(const View::Page& page, std::size_t row) override { read(page.place(row)); }
    bool read(const Position& place) override;
    Position find(const Value& typed) override;
    Position here() override { return here_; }
    std::int64_t count() override {
        open();
        return static_cast<std::int64_t>(order_.size());
    }
    std::int64_t countBefore(const Position& place) override {
        open();
        return static_cast<std::int64_t>(rowOf(place));
    }
    std::vector<Number> sums(const std::vector<std::string>& formulas) override;
    Variable leading() override { return sorts.empty() ? Variable() : sorts[0].field; }
    bool joins(const Record&) const override { return false; }
    // A field belongs to these rows if its address lies within the bytes of the current row.
    bool owns(const Variable& variable) const override {
        const auto offset = static_cast<char*>(variable.data) - static_cast<char*>(rows_.current);
        return offset >= 0 && offset < static_cast<std::ptrdiff_t>(rows_.width);
    }
    void close() override { opened_ = false; }

  private:
    void open();
    bool chosen(const std::vector<Expression>& conditions) const;
    bool precedes(std::size_t a, std::size_t b) const;
    std::size_t rowOf(const Position& place) const;
    std::size_t size() const { return rows_.size(rows_.rows); }
    /** Maps a field of the current row to the same field of another row. Other variables stay as they are. */
    Variable in(std::size_t row, Variable field) const;
    // Expressions ask for variables by their number in `names_`, and get them from the row that
    // `row_` points to. Both must be set before an expression is evaluated.
    Cell at(int place) const override { return Cell(in(row_, names_.used()[static_cast<std::size_t>(place)])); }

    MemoryRows rows_;
    bool opened_ = false;
    std::vector<std::size_t> order_;  // numbers of the rows
    Names names_;
    std::size_t row_ = 0;  // that conditions look at
    Position here_;
};

// Keeps the distance from the start of the row: a field 16 bytes into the current row is read 16
// bytes into the other.
Variable VectorRows::in(std::size_t row, Variable field) const {
    if (owns(field))
        field.data = static_cast<char*>(rows_.at(rows_.rows, row)) +
                     (static_cast<char*>(field.data) - static_cast<char*>(rows_.current));
    return field;
}

void VectorRows::open() {
    if (opened_) return;
    if (!sqls.empty())
        throw DbError(Fail::other, "Estas filas no están en la base de datos: el filtro no puede ser SQL.");
    seen_.clear();
    names_ = formulaNames();
    std::vector<Expression> expressions;
    for (const auto& [slot, condition] : conditions) expressions.push_back(compiled(condition, names_));
    const auto note = [this](const Variable& variable) {
        if (variable && !owns(variable)) see(variable);
    };
    order_.clear();
    // The member itself is the loop counter, because at() reads the row from it while conditions
    // are tested.
    for (row_ = 0; row_ < size(); ++row_)
        if (chosen(expressions)) order_.push_back(row_);
    // Variables from outside the vector are noted, as the choice of rows depends on their values
    // too.
    for (const Variable& used : names_.used()) note(used);
    for (const Only& o : only) note(o.from);
    // Stable, so rows that compare equal stay in the order of the vector.
    if (!sorts.empty())
        std::stable_sort(order_.begin(), order_.end(), [this](std::size_t a, std::size_t b) { return precedes(a, b); });
    opened_ = true;
}

// The equalities are tested before the conditions, and the first failure ends the test. A row
// passes if there are neither.
bool VectorRows::chosen(const std::vector<Expression>& conditions) const {
    const auto same = [this](const Only& o) { return compare(in(row_, o.field).read(), o.now()) == 0; };
    const auto holds = [this](const Expression& condition) { return condition.holds(*this); };
    return std::all_of(only.begin(), only.end(), same) && std::all_of(conditions.begin(), conditions.end(), holds);
}

// Reads the first sort when there are summands, so callers check beforehand that there is a sort.
bool VectorRows::precedes(std::size_t a, std::size_t b) const {
    Number more;
    // Adds up the differences: 3 and 4 against 5 and 1 give -2 + 3 = 1, so `a` has the greater sum
    // and comes first in descending order. Sorts after the first are not compared then.
    for (const Variable& summand : summands) more = more + in(a, summand).read().number - in(b, summand).read().number;
    if (!summands.empty()) return sorts[0].descending ? more > 0 : more < 0;
    for (const View::Sort& sort : sorts)
        if (const int order = compare(Cell(in(a, sort.field)), Cell(in(b, sort.field))))
            return (order < 0) != sort.descending;
    return false;
}

/** The index of a row in the order. For a row that is filtered out, it is where the row would stand. */
std::size_t VectorRows::rowOf(const Position& place) const {
    // Row ids start at 1. An empty id wraps round to a huge number, is not below the size, and so
    // yields the end of the order.
    const auto number = static_cast<std::size_t>(place.rid - 1);
    const auto found = std::find(order_.begin(), order_.end(), number);
    if (found != order_.end() || number >= size()) return static_cast<std::size_t>(found - order_.begin());
    const auto before = [this](std::size_t a, std::size_t b) { return sorts.empty() ? a < b : precedes(a, b); };
    // With rows 0, 2 and 5 chosen and no sort, id 4 is number 3 and yields index 2, where row 5
    // stands.
    return static_cast<std::size_t>(std::lower_bound(order_.begin(), order_.end(), number, before) - order_.begin());
}

View::Page VectorRows::page(const Position& place, View::Way way, int count) {
    open();
    std::size_t row = way == View::before ? order_.size() : 0;
    if (!place.empty()) row = rowOf(place);
    const auto wanted = static_cast<std::size_t>(std::max(count, 0));
    if (way == View::before) {
        // Going back from index 3 with a count of 5 begins at 0 and takes 3 rows.
        const std::size_t begin = row - std::min(row, wanted);
        return pageAt(static_cast<std::int64_t>(begin), static_cast<int>(row - begin));
    }
    // The place is skipped just when its row is really in the list. If it was filtered out, the
    // row at this index is already the next one.
    const bool there = !place.empty() && row < order_.size() && order_[row] + 1 == static_cast<std::size_t>(place.rid);
    return pageAt(static_cast<std::int64_t>(row + (there && way == View::after)), count);
}

View::Page VectorRows::pageAt(std::int64_t row, int count) {
    open();
    View::Page page = PageAccess::start(PageAccess::bare());
    for (auto i = static_cast<std::size_t>(std::max<std::int64_t>(row, 0)); i < order_.size() && count-- > 0; ++i)
        PageAccess::add(page, static_cast<std::int64_t>(order_[i] + 1));
    return page;
}

bool VectorRows::read(const Position& place) {
    // Also covers a vector that has become shorter since the place was taken. The current row and
    // the place stay unchanged then.
    if (place.rid < 1 || static_cast<std::size_t>(place.rid) > size()) return false;
    rows_.copy(rows_.current, rows_.at(rows_.rows, static_cast<std::size_t>(place.rid - 1)));
    here_ = place;
    return true;
}

Position VectorRows::find(const Value& typed) {
    open();
    if (sorts.empty()) return {};
    const View::Sort& sort = sorts[0];
    // Descending, longer texts stand before their beginning, so the wanted text is raised above
    // those that begin with it and the first of them is found.
    const Value wanted = sort.descending && typed.isText ? Value(typed.text + lastText) : typed;
    const auto found = std::partition_point(order_.begin(), order_.end(), [&](std::size_t row) {
        const int order = compare(in(row, sort.field).read(), wanted);
        return sort.descending ? order > 0 : order < 0;
    });
    Position place;
    if (found != order_.end()) place.rid = static_cast<std::int64_t>(*found + 1);
    return place;
}

std::vector<Number> VectorRows::sums(const std::vector<std::string>& formulas) {
    open();
    std::vector<Expression> expressions;
    // Uses the same `names_` as the conditions, since at() resolves numbers through it. open() has
    // to run first because it replaces them.
    for (const std::string& formula : formulas) expressions.push_back(compiled(formula, names_));
    std::vector<Number> result(formulas.size());
    for (const std::size_t row : order_) {
        row_ = row;
        for (std::size_t i = 0; i < formulas.size(); ++i) result[i] = result[i] + expressions[i].number(*this);
    }
    return result;
}

}  // namespace

std::unique_ptr<ViewRows> memoryRows(const MemoryRows& rows, Record* current) {
    return std::make_unique<VectorRows>(rows, current);
}

}  // namespace qv
