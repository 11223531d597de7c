#include <algorithm>
#include <utility>

#include "runtime/store/view_rows.h"

namespace qv {
namespace {

/** The row of another store that belongs to the one at hand. */
struct Lookup {
    explicit Lookup(const ViewRows::From& from) : record(*from.record), links(from.links), view(record) {
        std::vector<View::Sort> order;
        for (const View::Link& link : links) {
            view.only(link.joined, link.from);
            order.push_back({link.joined});
        }
        view.sort(order);  // whatever key leads there
    }
    void follow() {
        std::vector<Value> wanted;
        for (const View::Link& link : links) wanted.push_back(link.from.read());
        const auto same = [](const Value& a, const Value& b) { return compare(a, b) == 0; };
        if (record.rid && record.rid == found && std::ranges::equal(wanted, values, same)) return;
        view.restart();
        const View::Page row = view.page({}, View::after, 1);
        if (row.empty())
            record.clear();
        else
            view.load(row, 0);
        found = record.rid;
        values = std::move(wanted);
    }

    Record& record;
    std::vector<View::Link> links;
    View view;
    std::vector<Value> values;
    std::int64_t found = 0;
};

/**
 * Rows beside which others stand that no statement can join: those of a vector, or of a store of their own. They are few,
 * so they are looked up, chosen and ordered here. Afterwards the records hold the row again that they held before.
 */
class ApartRows final : public ViewRows {
  public:
    explicit ApartRows(std::unique_ptr<ViewRows> main) : main_(std::move(main)) {
        sources = main_->sources;
        main_->sources.resize(1);
        only = main_->only;
        names = main_->names;
        known = main_->known;
        key = main_->key;
        sorts = std::exchange(main_->sorts, {});
        conditions = std::exchange(main_->conditions, {});
    }
    View::Page page(const Position& place, View::Way way, int count) override;
    View::Page pageAt(std::int64_t row, int count) override;
    void load(const View::Page& page, std::size_t row) override { read(page.place(row)); }
    bool read(const Position& place) override;
    Position find(const Value& typed) override;
    Position here() override { return main_->here(); }
    std::int64_t count() override { return open(), static_cast<std::int64_t>(rows_.size()); }
    std::int64_t countBefore(const Position& place) override { return open(), static_cast<std::int64_t>(rowOf(place)); }
    std::vector<Number> sums(const std::vector<std::string>& formulas) override;
    Variable leading() override { return sorts.empty() ? main_->leading() : sorts[0].field; }
    bool joins(const Record&) const override { return true; }
    bool owns(const Variable& variable) const override;
    void close() override { opened_ = false; }

  private:
    struct Row {
        std::int64_t rid;
        std::vector<Value> values;  // of the order
    };
    void open();
    void choose(const std::vector<Expression>& expressions, const Names& all);
    bool beside(const Variable& variable) const;  // a field of a joined record
    std::size_t rowOf(const Position& place) const;

    std::unique_ptr<ViewRows> main_;
    std::vector<std::unique_ptr<Lookup>> lookups_;
    std::vector<Row> rows_;
    bool opened_ = false;
};

bool ApartRows::beside(const Variable& variable) const {
    return std::any_of(sources.begin() + 1, sources.end(),
                       [&](const From& from) { return from.record->columnOf(variable.data) >= 0; });
}

bool ApartRows::owns(const Variable& variable) const { return main_->owns(variable) || beside(variable); }

void ApartRows::open() {
    if (opened_) return;
    lookups_.clear();
    for (std::size_t i = 1; i < sources.size(); ++i) lookups_.push_back(std::make_unique<Lookup>(sources[i]));
    Names all = formulaNames();
    std::vector<Expression> expressions;
    for (const auto& [slot, condition] : conditions) expressions.push_back(compiled(condition, all));
    seen_.clear();
    for (const Variable& used : all.used())
        if (!owns(used)) see(used);
    main_->key = key;
    main_->only.clear();
    for (const Only& o : only) {
        if (o.from && !owns(o.from)) see(o.from);
        if (!beside(o.field)) main_->only.push_back(o);
    }
    main_->close();
    choose(expressions, all);
    std::ranges::stable_sort(rows_, [this](const Row& a, const Row& b) {
        for (std::size_t i = 0; i < sorts.size(); ++i)
            if (const int order = compare(a.values[i], b.values[i])) return (order < 0) != sorts[i].descending;
        return false;
    });
    opened_ = true;
}

void ApartRows::choose(const std::vector<Expression>& expressions, const Names& all) {
    const Position before = main_->here();
    const auto same = [this](const Only& o) { return !beside(o.field) || compare(o.field.read(), o.now()) == 0; };
    const auto holds = [&](const Expression& expression) { return expression.holds(all); };
    constexpr int size = 1000;
    rows_.clear();
    for (View::Page part = main_->page({}, View::after, size); !part.empty();
         part = main_->page(part.place(part.size() - 1), View::after, size))
        for (std::size_t i = 0; i < part.size(); ++i) {
            main_->load(part, i);
            for (const auto& lookup : lookups_) lookup->follow();
            if (!std::ranges::all_of(only, same) || !std::ranges::all_of(expressions, holds)) continue;
            Row& row = rows_.emplace_back(Row{part.place(i).rid, {}});
            for (const View::Sort& sort : sorts) row.values.push_back(sort.field.read());
            if (!summands.empty()) row.values[0] = sum();
        }
    read(before);
}

/** Where a row stands; the end when it is not among them. */
std::size_t ApartRows::rowOf(const Position& place) const {
    return static_cast<std::size_t>(std::ranges::find(rows_, place.rid, &Row::rid) - rows_.begin());
}

View::Page ApartRows::page(const Position& place, View::Way way, int count) {
    open();
    const auto end = static_cast<std::int64_t>(place.empty() && way != View::before ? 0
                                               : place.empty()                      ? rows_.size()
                                                                                    : rowOf(place));
    if (way != View::before) return pageAt(end + (!place.empty() && way == View::after), count);
    return pageAt(std::max<std::int64_t>(end - count, 0), static_cast<int>(std::min<std::int64_t>(end, count)));
}

View::Page ApartRows::pageAt(std::int64_t row, int count) {
    open();
    View::Page page = PageAccess::start(PageAccess::bare());
    for (auto i = static_cast<std::size_t>(std::max<std::int64_t>(row, 0)); i < rows_.size() && count-- > 0; ++i)
        PageAccess::add(page, rows_[i].rid);
    return page;
}

bool ApartRows::read(const Position& place) {
    Position main;
    main.rid = place.rid;
    if (!main_->read(main)) return false;
    for (const auto& lookup : lookups_) lookup->follow();
    return true;
}

Position ApartRows::find(const Value& typed) {
    open();
    if (sorts.empty()) return main_->find(typed);
    const bool descending = sorts[0].descending;
    const Value wanted = descending && typed.isText ? Value(typed.text + lastText) : typed;
    const auto found = std::ranges::partition_point(rows_, [&](const Row& row) {
        const int order = compare(row.values[0], wanted);
        return descending ? order > 0 : order < 0;
    });
    Position place;
    if (found != rows_.end()) place.rid = found->rid;
    return place;
}

std::vector<Number> ApartRows::sums(const std::vector<std::string>& formulas) {
    open();
    const Position before = main_->here();
    Names all = formulaNames();
    std::vector<Expression> expressions;
    for (const std::string& formula : formulas) expressions.push_back(compiled(formula, all));
    std::vector<Number> result(formulas.size());
    for (const Row& row : rows_) {
        Position place;
        place.rid = row.rid;
        if (!read(place)) continue;
        for (std::size_t i = 0; i < formulas.size(); ++i) result[i] = result[i] + expressions[i].number(all);
    }
    read(before);
    return result;
}

}  // namespace

std::unique_ptr<ViewRows> apartRows(std::unique_ptr<ViewRows> main) {
    return std::make_unique<ApartRows>(std::move(main));
}

}  // namespace qv
