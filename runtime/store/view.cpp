/*
 * Keeps the settings of a view, hands out its rows one by one, and packs rows that were read into
 * compact pages. A View owns one ViewRows, made for a table or for rows in memory, and passes the
 * actual reading on to it. The methods that set up a view change that object and, except for
 * name(), restart it, so that rows read under older settings are dropped. PageAccess fills and
 * reads a page, whose cells refer to texts kept in one common string. The remaining functions turn
 * names into variables, compare values and tell whether a variable has changed since the rows were
 * opened.
 */
#include "runtime/store/view.h"

#include <algorithm>
#include <cstring>

#include "runtime/store/connection.h"
#include "runtime/store/sizes.h"
#include "runtime/store/view_rows.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

// A caller who stops early has cost at most 100 rows, while a long run needs few further reads.
constexpr int firstRows = 100, followingRows = 1000;  // that next() reads at a time

}  // namespace

View::View(Record& main, KeyNo order) : rows_(tableRows(main, order)) {}
View::View(const MemoryRows& rows, Record* current) : rows_(memoryRows(rows, current)) {}
// Defined here because view.h only declares ViewRows, and unique_ptr needs the complete type to
// delete it.
View::~View() = default;

View& View::join(Record& joined, const std::vector<Link>& links) {
    // Rows that cannot join this record themselves are handed over to a new object that does. This
    // comes before the push_back, so that the link lands in the object that rows_ holds from now
    // on.
    if (!rows_->joins(joined)) rows_ = apartRows(std::move(rows_));
    rows_->sources.push_back({&joined, links});
    restart();
    return *this;
}

// Keeps the variable and not its present value. The variable points at the caller's data, which
// must live as long as the view uses it. A second call for the same field adds another entry and
// does not replace the first.
View& View::onlyVariable(Variable field, Variable equal) {
    rows_->only.push_back({field, equal, {}});
    restart();
    return *this;
}

View& View::onlyValue(Variable field, const Value& equal) {
    rows_->only.push_back({field, {}, equal});
    restart();
    return *this;
}

// Fields are matched by the address of their data, so it must be the field of the same record. All
// entries for it go, constants and variables alike.
View& View::any(Variable field) {
    std::erase_if(rows_->only, [&](const auto& only) { return only.field.data == field.data; });
    restart();
    return *this;
}

void View::adopt() {
    for (const auto& only : rows_->only) only.field.write(only.now());
}

// A slot holds one condition, so a second call with the same slot replaces the first.
View& View::where(const std::string& slot, const std::string& condition) {
    if (clip(condition).empty())
        rows_->conditions.erase(slot);
    else
        rows_->conditions[slot] = condition;
    restart();
    return *this;
}

View& View::sql(const std::string& slot, const std::string& condition) {
    if (clip(condition).empty())
        rows_->sqls.erase(slot);
    else
        rows_->sqls[slot] = condition;
    restart();
    return *this;
}

// Stored in capitals, because named() looks names up that way. Nothing is restarted here: rows
// already read stay as they are.
View& View::name(const std::string& name, Variable variable) {
    rows_->names[upper(name)] = variable;
    return *this;
}

View& View::names(const Names& known) {
    rows_->known = known;
    restart();
    return *this;
}

View& View::order(KeyNo key) {
    rows_->key = key;
    // The empty list also clears the fields and summands of an earlier order, which leaves the key
    // alone to decide.
    return sort({});
}

// A "&" anywhere in the list asks for a sum: "PRO:DEBE&PRO:HABER" sorts by PRO:DEBE, in its
// direction, and makes both fields summands.
View& View::order(const std::string& fields) {
    std::string list = fields;
    std::ranges::replace(list, '&', ',');
    const std::vector<Sort> all = rows_->sortsOf(list);
    if (list == fields) return sort(all);
    sort({all[0]});
    // Must follow sort(), which clears the summands.
    for (const Sort& one : all) rows_->summands.push_back(one.field);
    return *this;
}

View& View::sort(const std::vector<Sort>& fields) {
    rows_->sorts = fields;
    rows_->summands.clear();
    restart();
    return *this;
}

View& View::need(std::vector<Variable> fields) {
    rows_->needed = std::move(fields);
    restart();
    return *this;
}

View& View::searchAtMost(int rows) {
    rows_->mostFound = rows;
    restart();
    return *this;
}

Variable View::leading() const { return rows_->leading(); }
bool View::stale() const { return rows_->stale(); }

// Only drops what was read; the settings stay. Nothing is read until the next use.
void View::restart() {
    rows_->close();
    rows_->ahead = {};
    rows_->reading = false;
}

bool View::next() {
    ViewRows& r = *rows_;
    // Fewer rows than asked for mean that none follow. A page that is exactly full leaves this
    // open, and the next read may then come back empty.
    const auto read = [&r](const Position& place, int count) {
        r.ahead = r.page(place, after, count);
        r.last = r.ahead.size() < static_cast<std::size_t>(count);
        r.at = 0;
        r.reading = true;
    };
    // With 250 rows, the first read brings 100. At row 100 the second starts after the position of
    // the last row and brings 150, fewer than 1000, so no third is made. The position is a copy,
    // so it survives the replacement of the page it came from.
    if (!r.reading)
        read({}, firstRows);
    else if (r.at == r.ahead.size() && !r.last)
        read(r.ahead.place(r.at - 1), followingRows);
    // Still at the end after a possible read: there are no more rows. The restart makes the
    // following call begin with the first row again.
    if (r.at == r.ahead.size()) {
        restart();
        return false;
    }
    r.load(r.ahead, r.at++);
    return true;
}

View::Page View::page(const Position& place, Way way, int count) { return rows_->page(place, way, count); }
View::Page View::pageAt(std::int64_t row, int count) { return rows_->pageAt(row, count); }
void View::load(const Page& page, std::size_t row) { rows_->load(page, row); }
bool View::read(const Position& place) { return rows_->read(place); }
Position View::find(const Value& typed) { return rows_->find(typed); }
Position View::here() const { return rows_->here(); }
std::int64_t View::count() { return rows_->count(); }
std::int64_t View::countBefore(const Position& place) { return rows_->countBefore(place); }
std::vector<Number> View::sums(const std::vector<std::string>& formulas) { return rows_->sums(formulas); }

// Rebuilds the position from the page alone, without touching the records, so it can name a row
// other than the loaded one. Each order cell is copied into a temporary of its column's kind and
// read from there.
Position View::Page::place(std::size_t row) const {
    Position place;
    place.rid = ids_[row];
    for (const std::size_t cell : layout_->order) {
        Landing landing;
        const Variable to = landing.like(layout_->targets[cell]);
        PageAccess::copy(*this, row, cell, to);
        place.values.push_back(to.read());
    }
    for (const std::size_t cell : layout_->more) place.more.push_back(PageAccess::number(*this, row, cell));
    return place;
}

View::Page PageAccess::start(std::shared_ptr<const PageLayout> layout) {
    View::Page page;
    page.layout_ = std::move(layout);
    return page;
}

// Cells are found by the width of the layout, so old ones must not remain under a new layout.
// Clearing the vectors keeps their memory for the next rows.
void PageAccess::restart(View::Page& page, std::shared_ptr<const PageLayout> layout) {
    page.layout_ = std::move(layout);
    page.ids_.clear();
    page.cells_.clear();
    page.texts_.clear();
}

void PageAccess::expect(View::Page& page, std::size_t rows) {
    page.ids_.reserve(rows);
    page.cells_.reserve(rows * page.layout_->targets.size());
}

/** Stores a text in the page, and answers a cell that says where it stands. */
Wide PageAccess::keep(View::Page& page, std::string_view text) {
    // The start goes above the lower 32 bits and the length into them: "abc" added to 5 bytes of
    // text gives 5 << 32 | 3. The start has to be taken before the text is appended.
    const Wide cell = static_cast<Wide>(page.texts_.size()) << 32 | static_cast<Wide>(text.size());
    page.texts_ += text;
    return cell;
}

// Takes apart what keep() put together. The result points into the page and is good only until its
// texts change.
std::string_view PageAccess::text(const View::Page& page, Wide cell) {
    return std::string_view(page.texts_)
        .substr(static_cast<std::size_t>(cell >> 32), static_cast<std::size_t>(cell & 0xffffffff));
}

std::shared_ptr<const PageLayout> PageAccess::bare() {
    static const auto layout = std::make_shared<const PageLayout>();
    return layout;
}

void PageAccess::add(View::Page& page, const std::vector<Landing>& row) {
    // The first landing is the row's identity, so column i stands at i + 1 and the row needs one
    // landing more than there are columns.
    page.ids_.push_back(static_cast<std::int64_t>(row[0].number));
    for (std::size_t i = 0; i < page.layout_->targets.size(); ++i) {
        const Landing& cell = row[i + 1];
        page.cells_.push_back(page.layout_->targets[i].isText() ? keep(page, cell.text) : cell.number);
    }
}

// The other page is indexed with this page's width, so both need the same columns. Texts are
// stored anew, because a cell's start counts only in its own page.
void PageAccess::add(View::Page& page, const View::Page& other, std::size_t row) {
    page.ids_.push_back(other.ids_[row]);
    const std::size_t width = page.layout_->targets.size();
    for (std::size_t i = 0; i < width; ++i) {
        const Wide cell = other.cells_[row * width + i];
        page.cells_.push_back(page.layout_->targets[i].isText() ? keep(page, text(other, cell)) : cell);
    }
}

// Identities and cells must turn together. Whole rows are exchanged from both ends: of five, 0
// with 4 and 1 with 3, while 2 stays. The texts need not move, as the cells carry their places
// along.
void PageAccess::reverse(View::Page& page) {
    const std::size_t rows = page.size(), width = page.layout_->targets.size();
    std::reverse(page.ids_.begin(), page.ids_.end());
    for (std::size_t i = 0; i < rows / 2; ++i)
        std::swap_ranges(page.cells_.begin() + static_cast<std::ptrdiff_t>(i * width),
                         page.cells_.begin() + static_cast<std::ptrdiff_t>((i + 1) * width),
                         page.cells_.begin() + static_cast<std::ptrdiff_t>((rows - 1 - i) * width));
}

std::int64_t PageAccess::number(const View::Page& page, std::size_t row, std::size_t cell) {
    return static_cast<std::int64_t>(page.cells_[row * page.layout_->targets.size() + cell]);
}

// The target decides how the cell is read, so its kind must be that of the column. A number's
// leading bytes are copied, which are its low ones on a little-endian machine.
void PageAccess::copy(const View::Page& page, std::size_t row, std::size_t cell, const Variable& to) {
    const Wide& stored = page.cells_[row * page.layout_->targets.size() + cell];
    if (to.isText())
        static_cast<std::string*>(to.data)->assign(text(page, stored));
    else
        std::memcpy(to.data, &stored, bytesOf(to.kind));
}

// Names given by name() win over fields, and an earlier record over a later one. With "ZON:NOMBRE"
// only records with the prefix ZON are asked. An empty variable means that nothing was found.
Variable ViewRows::named(std::string_view name) const {
    const std::string capitals = upper(name);
    if (const auto found = names.find(capitals); found != names.end()) return found->second;
    const std::size_t colon = capitals.find(':');
    for (const From& source : sources) {
        if (!source.record ||
            (colon != std::string::npos && upper(source.record->prefix()) != capitals.substr(0, colon)))
            continue;
        const Table& table = source.record->table();
        // Without a colon, npos + 1 wraps to 0 and the whole name is the column.
        const int column = table.column(capitals.substr(colon + 1));
        // A secret column counts as absent, so neither a formula nor an order can reach it by
        // name.
        if (column >= 0 && !(table.columns[static_cast<std::size_t>(column)].flags & Column::secret))
            return source.record->field(column);
    }
    return {};
}

Names ViewRows::formulaNames() const {
    Names all = known;
    // The view's own names come before the fallback of the known ones. The function holds this
    // object's address, so the result must not outlive it.
    all.more = [this](std::string_view name) {
        const Variable found = named(name);
        return found || !known.more ? found : known.more(name);
    };
    return all;
}

Number ViewRows::sum() const {
    Number all;
    for (const Variable& summand : summands) all = all + summand.read().number;
    return all;
}

// Reads "+ZON:NOMBRE,-PRO:CODIGO" as ZON:NOMBRE ascending and PRO:CODIGO descending. Spaces are
// dropped and empty entries skipped, but an unknown field is an error.
std::vector<View::Sort> ViewRows::sortsOf(const std::string& fields) const {
    std::vector<View::Sort> all;
    for (std::size_t at = 0; at < fields.size();) {
        const std::size_t end = std::min(fields.find(',', at), fields.size());
        std::string name = fields.substr(at, end - at);
        name.erase(std::remove(name.begin(), name.end(), ' '), name.end());
        at = end + 1;
        if (name.empty()) continue;
        const bool descending = name[0] == '-';
        if (descending || name[0] == '+') name.erase(0, 1);
        const Variable field = named(name);
        if (!field) throw DbError(Fail::missing, "No existe el campo " + name + " para ordenar la lista.");
        all.push_back({field, descending});
    }
    return all;
}

// Only two texts are compared as texts. As soon as one side is a number, both are taken as
// numbers.
int compare(const Cell& a, const Cell& b) {
    if (a.isText && b.isText) return compareTexts(a.text(), b.text());
    const Number left = a.number(), right = b.number();
    return left < right ? -1 : left > right;
}

int compare(const Value& a, const Value& b) {
    const auto cell = [](const Value& value) { return value.isText ? Cell(value.text) : Cell(value.number); };
    return compare(cell(a), cell(b));
}

// The names are not const: compiling notes in them the variables that the formula uses, for
// addRead() to find.
Expression compiled(const std::string& formula, Names& names) {
    Expression expression(formula, names);
    if (!expression.error().empty()) throw DbError(Fail::other, expression.error(), formula);
    return expression;
}

// The places are indexes into names.used(), so these must be the names the formula was compiled
// with. A variable may be added more than once.
void addRead(const Expression& formula, const Names& names, std::vector<Variable>& variables) {
    for (const int place : formula.places()) variables.push_back(names.used()[static_cast<std::size_t>(place)]);
}

// Compares the variables with the values noted for them earlier. Where none were noted, the answer
// is false.
bool ViewRows::stale() const {
    return std::any_of(seen_.begin(), seen_.end(), [](const auto& seen) {
        const Value now = seen.first.read();
        return now.isText ? now.text != seen.second.text : now.number != seen.second.number;
    });
}

}  // namespace qv
