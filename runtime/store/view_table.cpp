#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "runtime/store/records.h"
#include "runtime/store/view_query.h"

namespace qv {
namespace {

constexpr std::size_t largest = 1000;  // rows that one statement reads by their identities

/** Lets conditions and formulas read a row that has just arrived from the database. */
class Landed final : public Source {
  public:
    Landed(const Names& names, const ViewQuery& query, const Reading& reading) {
        for (const Variable& used : names.used()) {
            const auto found = std::find(reading.fields.begin(), reading.fields.end(), query.fieldOf(used));
            const bool read = query.fieldOf(used) && found != reading.fields.end();
            places_.push_back(read ? reading.places[static_cast<std::size_t>(found - reading.fields.begin())] : used);
        }
    }
    Cell at(int place) const override { return Cell(places_[static_cast<std::size_t>(place)]); }

  private:
    std::vector<Variable> places_;
};

void land(const View::Page& page, std::size_t row, const Reading& reading) {
    for (std::size_t i = 1; i < reading.places.size(); ++i) PageAccess::copy(page, row, i - 1, reading.places[i]);
}

/** Makes MariaDB refuse writes while it lives, for conditions written in SQL. SQLite cannot write in a query anyway. */
class ReadingOnly {
  public:
    explicit ReadingOnly(Connection* connection)
        : connection_(connection && connection->dialect() == Dialect::mariadb && !connection->inTransaction()
                          ? connection
                          : nullptr) {
        if (connection_) connection_->execute("START TRANSACTION READ ONLY");
    }
    ~ReadingOnly() {
        try {
            if (connection_) connection_->execute("COMMIT");
        } catch (const DbError&) {}  // the connection is gone, and the transaction with it
    }
    ReadingOnly(const ReadingOnly&) = delete;

  private:
    Connection* connection_;
};

/**
 * Rows by key: short queries from a place on, whatever the size of the table. Where no key yields the order, or each
 * page would have to look for its rows all over the table, the rows are numbered instead: their identities are read
 * once, in their order.
 */
class TableRows final : public ViewRows {
  public:
    TableRows(Record& main, KeyNo order) : query_(*this) {
        sources.push_back({&main, {}});
        key = order;
    }
    View::Page page(const Position& place, View::Way way, int count) override;
    View::Page pageAt(std::int64_t row, int count) override;
    void load(const View::Page& page, std::size_t row) override;
    bool read(const Position& place) override;
    Position find(const Value& typed) override;
    Position here() override;
    std::int64_t count() override;
    std::int64_t countBefore(const Position& place) override;
    std::vector<Number> sums(const std::vector<std::string>& formulas) override;
    Variable leading() override;
    bool joins(const Record& joined) const override {
        const Table &own = sources[0].record->table(), &other = joined.table();
        return own.place == other.place || &connectionOf(own) == &connectionOf(other);
    }
    bool owns(const Variable& variable) const override { return static_cast<bool>(query_.fieldOf(variable)); }
    void close() override { connection_ = nullptr; }

  private:
    void open();
    std::vector<Field> fields(bool all) const;
    void take(const BoundSql& query, Reading& reading, View::Page& page, bool fromKey = false);
    std::vector<Number> totals(const std::vector<Field>& sums);
    std::vector<Number> totalsByRow(const std::vector<Expression>& formulas, const Names& names);

    std::vector<Value> valuesOf(const Position& place) const;
    View::Page byKey(const Position& place, View::Way way, std::size_t count);

    bool onlySorted() const;
    void list();
    void numberRows();
    std::size_t numbered() const { return ids_.size() / width_; }
    std::vector<std::int64_t> identities(const Position& place) const;
    void byNumber(std::size_t begin, std::size_t end, View::Page& page);
    View::Page byNumber(std::size_t from, bool back, std::size_t count);
    void byIdentity(Reading& reading, std::span<const std::int64_t> ids, View::Page& page);
    std::size_t rowOf(const Position& place, bool following);
    std::size_t firstFrom(const std::vector<Value>& place);

    ViewQuery query_;
    Connection* connection_ = nullptr;  // null: the rows are not open
    Reading needed_;
    std::optional<std::int64_t> count_;
    std::vector<std::int64_t> loaded_;  // the rows that load() put into the records
    bool byNumber_ = false, listed_ = false;
    std::vector<std::int64_t> ids_;
    std::size_t width_ = 1;  // identities of one row
    View::Page found_;       // by identity, before they are put in order
};

void TableRows::open() {
    if (connection_) return;
    Connection& connection = connectionOf(sources[0].record->table());
    query_.settle(connection.dialect());
    seen_.clear();
    for (const Variable& variable : query_.variables) see(variable);
    needed_ = query_.reading(fields(false), true);
    count_.reset();
    loaded_.assign(sources.size(), -1);
    connection_ = &connection;
    byNumber_ = query_.sorted || query_.searching || !query_.many.empty() || !query_.rest.empty();
    listed_ = false;
    if (byNumber_ && !onlySorted()) list();
}

/** Whether the rows are only sorted, not searched. They are then numbered only when somebody leaves the first page. */
bool TableRows::onlySorted() const {
    return query_.sorted && !query_.searching && query_.many.empty() && query_.rest.empty();
}

void TableRows::list() {
    if (!listed_) numberRows();
    listed_ = true;
}

/** The columns to load: identities of the joined records first. */
std::vector<Field> TableRows::fields(bool all) const {
    std::vector<Field> result;
    for (std::size_t i = 1; i < sources.size(); ++i) result.push_back({i, Field::identity});
    for (const Variable& variable : needed)
        if (const Field field = query_.fieldOf(variable); field && !all) result.push_back(field);
    if (all || needed.empty())
        for (std::size_t i = 0; i < sources.size(); ++i)
            for (std::size_t column = 0; column < sources[i].record->table().columns.size(); ++column)
                result.push_back({i, static_cast<int>(column)});
    return result;
}

/** Reads a query's rows into a page. It reads to the end, so that no cursor stays open. */
void TableRows::take(const BoundSql& query, Reading& reading, View::Page& page, bool fromKey) {
    const ReadingOnly guard(sqls.empty() ? nullptr : connection_);
    Statement& statement = fromKey ? connection_->preparedAnew(query.text) : connection_->prepared(query.text);
    statement.run(query.values);
    while (statement.next(reading.places)) PageAccess::add(page, reading.landings);
}

// ---- by key

std::vector<Value> TableRows::valuesOf(const Position& place) const {
    std::vector<Value> values = place.values;
    if (values.size() + 1 == query_.parts.size() && place.rid) values.emplace_back(place.rid);
    values.resize(std::min(values.size(), query_.parts.size()));
    return values;
}

/** Reads a page with one short query for each part of the order, the most exact first, until the page is full. */
View::Page TableRows::byKey(const Position& place, View::Way way, std::size_t count) {
    const bool back = way == View::before;
    const std::vector<Value> values = valuesOf(place);
    View::Page page = PageAccess::start(needed_.layout);
    PageAccess::expect(page, std::min(count, largest));
    for (std::size_t given = values.size(); page.size() < count; --given) {
        BoundSql query = query_.selectUnfiltered(needed_, true);
        const std::size_t level = given ? given - 1 : 0;
        if (given) query_.past(query, values, level, back, way == View::from && given == values.size());
        // Of two limits on one column SQLite seeks by the first. After the filter's, each page would pass all before it.
        query_.filter(query);
        query_.orderBy(query, level, back);
        query_.limit(query, static_cast<std::int64_t>(count - page.size()));
        take(query, needed_, page);
        if (given <= 1) break;
    }
    if (back) PageAccess::reverse(page);
    return page;
}

// ---- by number

void TableRows::numberRows() {
    std::vector<Field> read;
    for (const std::size_t source : query_.many) read.push_back({source, Field::identity});
    width_ = read.size() + 1;
    for (const Variable& variable : query_.read)
        if (const Field field = query_.fieldOf(variable); field && !query_.rest.empty()) read.push_back(field);
    Reading row = query_.reading(read, false);
    const Landed landed(query_.names, query_, row);
    BoundSql query = query_.select(row, false);
    query_.orderBy(query, 0, false);
    for (const std::size_t source : query_.many) query += "," + query_.identity(source);
    if (mostFound && query_.rest.empty()) query_.limit(query, mostFound);
    // Read to the end first: a condition may call functions that read something themselves.
    View::Page all = PageAccess::start(row.layout);
    take(query, row, all, true);
    ids_.clear();
    const auto holds = [&](const Expression& condition) { return condition.holds(landed); };
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (!query_.rest.empty()) land(all, i, row);
        if (!std::all_of(query_.rest.begin(), query_.rest.end(), holds)) continue;
        ids_.push_back(PageAccess::id(all, i));
        for (std::size_t more = 1; more < width_; ++more) ids_.push_back(PageAccess::number(all, i, more - 1));
    }
}

std::vector<std::int64_t> TableRows::identities(const Position& place) const {
    std::vector<std::int64_t> ids{place.rid};
    ids.insert(ids.end(), place.more.begin(), place.more.end());
    ids.resize(width_);
    return ids;
}

/** Reads the rows with these identities in the given order, without those that are gone. */
void TableRows::byIdentity(Reading& reading, std::span<const std::int64_t> ids, View::Page& page) {
    std::vector<std::int64_t> main;
    for (std::size_t i = 0; i < ids.size(); i += width_) main.push_back(ids[i]);
    PageAccess::restart(found_, reading.layout);
    PageAccess::expect(found_, main.size());
    PageAccess::expect(page, page.size() + main.size());
    take(query_.among(reading, main), reading, found_);
    std::map<std::vector<std::int64_t>, std::size_t> rows;
    for (std::size_t i = 0; i < found_.size(); ++i) rows[identities(found_.place(i))] = i;
    for (std::size_t i = 0; i < ids.size(); i += width_)
        if (const auto row = rows.find({&ids[i], &ids[i] + width_}); row != rows.end())
            PageAccess::add(page, found_, row->second);
}

void TableRows::byNumber(std::size_t begin, std::size_t end, View::Page& page) {
    for (end = std::min(end, numbered()); begin < end; begin += largest) {
        const std::size_t count = std::min(largest, end - begin);
        byIdentity(needed_, std::span(ids_).subspan(begin * width_, count * width_), page);
    }
}

/** Reads a page by row number. Rows that were deleted meanwhile are made up for by those beyond. */
View::Page TableRows::byNumber(std::size_t from, bool back, std::size_t count) {
    View::Page page = PageAccess::start(needed_.layout);
    for (std::size_t size = count; back; size += count - page.size()) {
        page = PageAccess::start(needed_.layout);
        byNumber(from - std::min(from, size), from, page);
        if (page.size() >= count || size >= from) return page;
    }
    for (std::size_t missing = count; missing && from < numbered(); missing = count - page.size()) {
        byNumber(from, from + missing, page);
        from += missing;
    }
    return page;
}

/** The number of a row. When it is not among the rows, it is that of the first one after its position. */
std::size_t TableRows::rowOf(const Position& place, bool following) {
    const std::vector<std::int64_t> wanted = identities(place);
    for (std::size_t row = 0; place.rid && row < numbered(); ++row)
        if (ids_[row * width_] == wanted[0] && std::equal(wanted.begin(), wanted.end(), &ids_[row * width_]))
            return row + following;
    return firstFrom(valuesOf(place));
}

/** Finds the first row at or after these values by binary search. */
std::size_t TableRows::firstFrom(const std::vector<Value>& place) {
    Reading values = query_.reading({}, true);
    std::size_t low = 0, high = numbered();
    while (low < high) {
        const std::size_t middle = low + (high - low) / 2;
        // A row that was deleted meanwhile says nothing: the next one that is left speaks for it.
        View::Page row = PageAccess::start(values.layout);
        std::size_t at = middle;
        for (; at < high && row.empty(); ++at) byIdentity(values, std::span(ids_).subspan(at * width_, width_), row);
        if (!row.empty() && query_.precedes(valuesOf(row.place(0)), place))
            low = at;
        else
            high = middle;
    }
    return low;
}

// ---- both

View::Page TableRows::page(const Position& place, View::Way way, int count) {
    open();
    const auto wanted = static_cast<std::size_t>(std::max(count, 0));
    const bool back = way == View::before;
    if (!byNumber_ || (!listed_ && place.empty() && !back)) return byKey(place, way, wanted);
    list();
    if (place.empty()) return byNumber(back ? numbered() : 0, back, wanted);
    return byNumber(rowOf(place, way == View::after), back, wanted);
}

View::Page TableRows::pageAt(std::int64_t row, int count) {
    open();
    row = std::max<std::int64_t>(row, 0);
    if (byNumber_) {
        list();
        return byNumber(static_cast<std::size_t>(row), false, static_cast<std::size_t>(count));
    }
    // Only the place of the row is looked for: its key knows that, so the rows passed over are not read.
    const bool back = count_ && row > *count_ / 2;
    const std::int64_t skip = back ? *count_ - 1 - row : row;
    if (skip < 0) return PageAccess::start(needed_.layout);
    Reading place = query_.reading({}, true);
    BoundSql query = query_.select(place, true);
    query_.orderBy(query, 0, back);
    query_.limit(query, 1, skip);
    View::Page at = PageAccess::start(place.layout);
    take(query, place, at, true);
    return at.empty() ? PageAccess::start(needed_.layout)
                      : byKey(at.place(0), View::from, static_cast<std::size_t>(count));
}

void TableRows::load(const View::Page& page, std::size_t row) {
    open();
    for (std::size_t i = 0; i < sources.size(); ++i) {
        const std::int64_t id = i ? PageAccess::number(page, row, i - 1) : PageAccess::id(page, row);
        Record& record = *sources[i].record;
        // Fields that are not read must not keep what another row had there.
        if (!id || record.rid != loaded_[i]) record.clear();
        loaded_[i] = id;
    }
    const auto& targets = PageAccess::layout(page).targets;
    for (std::size_t cell = 0; cell < targets.size(); ++cell)
        if (targets[cell]) PageAccess::copy(page, row, cell, targets[cell]);
    for (std::size_t i = 0; i < sources.size(); ++i)
        if (loaded_[i]) RecordAccess::loaded(*sources[i].record, loaded_[i]);
}

bool TableRows::read(const Position& place) {
    open();
    Reading all = query_.reading(fields(true), true);
    View::Page row = PageAccess::start(all.layout);
    byIdentity(all, identities(place), row);
    if (!row.empty()) load(row, 0);
    return !row.empty();
}

Position TableRows::here() {
    open();
    Position place;
    place.rid = sources[0].record->rid;
    if (!summands.empty()) place.values.emplace_back(sum());
    for (const ViewQuery::Part& part : query_.parts)
        if (part.field.column >= 0) place.values.push_back(query_.variable(part.field).read());
    for (const std::size_t source : query_.many) place.more.push_back(sources[source].record->rid);
    return place;
}

Position TableRows::find(const Value& typed) {
    open();
    Position place;
    place.values.push_back(typed);
    // Where the order descends, what begins with the text comes before it.
    if (query_.parts[0].descending && typed.isText) place.values[0].text += lastText;
    const View::Page row = page(place, View::from, 1);
    return row.empty() ? Position() : row.place(0);
}

Variable TableRows::leading() {
    if (!connection_) query_.settleOrder();
    return query_.parts[0].field.column == Field::identity ? Variable() : query_.variable(query_.parts[0].field);
}

std::int64_t TableRows::count() {
    open();
    if (byNumber_ && listed_) return static_cast<std::int64_t>(numbered());
    if (!count_) totals({});
    return *count_;
}

std::int64_t TableRows::countBefore(const Position& place) {
    open();
    if (byNumber_) {
        list();
        return static_cast<std::int64_t>(rowOf(place, false));
    }
    const std::vector<Value> values = valuesOf(place);
    if (values.empty()) return 0;
    // Each level of the order has a count of its own, which an index can answer. Together they take one round trip.
    std::vector<BoundSql> levels(values.size());
    BoundSql query;
    for (std::size_t level = 0; level < values.size(); ++level) {
        levels[level] = query_.aggregate({}, true);
        query_.past(levels[level], values, level, true, false);
        query += level ? ")+(" : "SELECT (";
        query.add(levels[level]);
    }
    query += ")";
    Count found;
    Statement& statement = connection_->preparedAnew(query.text);
    statement.run(query.values);
    statement.next({found});
    statement.close();
    return static_cast<std::int64_t>(found.units);
}

std::vector<Number> TableRows::totals(const std::vector<Field>& sums) {
    const BoundSql query = query_.aggregate(sums, false);
    std::vector<Landing> landings(sums.size() + 1);
    std::vector<Variable> places{landings[0].like({Kind::decimal, 19, 0, nullptr})};
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const Variable field = query_.variable(sums[i]);
        const Kind kind = field.kind == Kind::real ? Kind::real : Kind::decimal;
        places.push_back(landings[i + 1].like({kind, 36, field.places, nullptr}));
    }
    Statement& statement = connection_->preparedAnew(query.text);
    statement.run(query.values);
    statement.next(places);
    statement.close();
    count_ = static_cast<std::int64_t>(landings[0].number);
    std::vector<Number> result;
    for (std::size_t i = 1; i < places.size(); ++i) result.push_back(places[i].read().number);
    return result;
}

/** Sums row by row, for formulas and for conditions that the database cannot evaluate. */
std::vector<Number> TableRows::totalsByRow(const std::vector<Expression>& formulas, const Names& names) {
    std::vector<Field> read;
    for (const Variable& used : names.used())
        if (const Field field = query_.fieldOf(used)) read.push_back(field);
    Reading usual = std::exchange(needed_, query_.reading(read, true));
    const Landed landed(names, query_, needed_);
    std::vector<Number> result(formulas.size());
    Position place;
    try {
        for (std::size_t rows = largest; rows == largest;) {
            const View::Page part = page(place, View::after, largest);
            rows = part.size();
            for (std::size_t row = 0; row < rows; ++row) {
                land(part, row, needed_);
                for (std::size_t i = 0; i < formulas.size(); ++i) result[i] = result[i] + formulas[i].number(landed);
            }
            if (rows) place = part.place(rows - 1);
        }
    } catch (...) {
        close();
        throw;
    }
    needed_ = std::move(usual);
    return result;
}

std::vector<Number> TableRows::sums(const std::vector<std::string>& formulas) {
    open();
    Names names = formulaNames();
    std::vector<Expression> expressions;
    std::vector<Field> sums;
    for (const std::string& formula : formulas) {
        expressions.push_back(compiled(formula, names));
        if (const Field field = query_.fieldOf(named(clip(formula)))) sums.push_back(field);
    }
    const bool plain = sums.size() == formulas.size() && query_.rest.empty();
    return plain ? totals(sums) : totalsByRow(expressions, names);
}

}  // namespace

std::unique_ptr<ViewRows> tableRows(Record& main, KeyNo order) { return std::make_unique<TableRows>(main, order); }

}  // namespace qv
