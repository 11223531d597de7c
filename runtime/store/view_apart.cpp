/*
 * Joins in memory what no statement can join: when a main row is loaded, lookups find the matching
 * rows of the other sources and load them into their records. On opening, the main rows are either
 * passed on as they come, with their own order and conditions, or read through once, tested and
 * sorted here into a list of row ids with their sort values. Paging, counting and finding then
 * work on whichever of the two was chosen. Closing drops that choice, so changed conditions or
 * orders take effect at the next opening.
 */
#include <algorithm>
#include <deque>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "runtime/store/view_rows.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

/** Finds the row of another store that belongs to the current one. */
class Lookup {
  public:
    /** `fields`: those to read, for one pass over many rows. Without them every row is read whole and afresh. */
    Lookup(const ViewRows::From& from, std::vector<Variable> fields)
        : record_(*from.record), links_(from.links), view_(record_), fields_(std::move(fields)) {
        std::vector<View::Sort> order;
        // Each link becomes an equality and a part of the order. The joined field must be among
        // those read, since keys are later formed from the rows found. An empty list stays empty,
        // because it means whole rows.
        for (const View::Link& link : links_) {
            view_.only(link.joined, link.from);
            order.push_back({link.joined});
            if (!fields_.empty()) fields_.push_back(link.joined);
        }
        view_.sort(order).need(fields_);  // whatever key leads there
    }

    /** Reads at once what the rows of a page will look up, where one code leads to one row. */
    void prepare(const View::Page& page) {
        // A table read in full already has every answer, and without `fields` nothing is kept from
        // row to row.
        if (whole_ || fields_.empty() || !isByCode()) return;
        std::vector<std::string> unknown;
        std::unordered_set<std::string> asked;
        // Codes are compared by their sort key, so one that repeats in the page or was looked up
        // before is not asked for again.
        for (const std::string& code : textsOf(page, links_[0].from))
            if (const std::string key = keyOf(code); !places_.contains(key) && asked.insert(key).second)
                unknown.push_back(code);
        constexpr std::size_t atOnce = 250;
        // 600 unknown codes make three reads: 250, 250 and 100.
        for (std::size_t first = 0; first < unknown.size(); first += atOnce)
            readAmong(std::span(unknown).subspan(first, std::min(atOnce, unknown.size() - first)));
        // Codes just found keep their place. The others point to an empty page, so follow() clears
        // the record for them without asking the database.
        for (const std::string& key : asked) places_.try_emplace(key, Place{&none_, 0});  // there is no such row
    }

    // Works from what the linking fields hold now, so the row they belong to must be loaded first.
    // Afterwards the record holds the matching row or is cleared.
    void follow() {
        std::string key = keyOf(&View::Link::from);
        // The row id is compared as well as the key, since the record may have been moved or
        // cleared in between.
        if (record_.rid && record_.rid == found_ && key == key_) return;
        // Emptying the map also keeps its size below the limit further down, so without `fields`
        // the whole table is not read.
        if (fields_.empty()) {
            places_.clear();
            pages_.clear();
        }
        // Keys without a row count too: the first 50 are read singly, and the next unknown one
        // reads the table. Once that is whole, an absent key means that there is no such row.
        if (!whole_ && !places_.contains(key)) {
            if (places_.size() < singleReads)
                readOne(key);
            else
                readAll();
        }
        const auto place = places_.find(key);
        if (place == places_.end() || place->second.page->empty())
            record_.clear();
        else
            view_.load(*place->second.page, place->second.row);
        found_ = record_.rid;
        key_ = std::move(key);
    }

  private:
    /** After so many different rows, reading the whole table costs less than a round trip for each of the others. */
    static constexpr std::size_t singleReads = 50;

    // The closing zero keeps the parts of a key apart: linked numbers 1 and 23 give another key
    // than 12 and 3.
    static std::string keyOf(const std::string& code) { return sortKey(code) + '\0'; }

    std::string keyOf(Variable View::Link::* side) const {
        std::string key;
        for (const View::Link& link : links_) {
            const Value value = (link.*side).read();
            // The type of the joined field decides for both sides, so that equal values give equal
            // keys even where a text is linked to a number.
            key += link.joined.isText() ? keyOf(value.asText()) : value.asNumber().plain() + '\0';
        }
        return key;
    }

    void readOne(const std::string& key) {
        view_.restart();
        // An empty page is stored too, so a missing row is remembered like a found one.
        places_[key] = {&pages_.emplace_back(view_.page({}, View::after, 1)), 0};
    }

    // Requires that the one linked column alone makes up a unique or primary key: a code then
    // leads to one row at most, on which the page size in readAmong relies.
    bool isByCode() const {
        const int column = record_.columnOf(links_[0].joined.data);
        return links_.size() == 1 && links_[0].joined.isText() &&
               std::ranges::any_of(record_.table().keys, [column](const Key& key) {
                   return (key.unique || key.primary) && key.parts.size() == 1 && key.parts[0].column == column;
               });
    }

    /** What the rows of a page have in a text field; nothing if it was not read. */
    static std::vector<std::string> textsOf(const View::Page& page, const Variable& field) {
        const auto& cells = PageAccess::layout(page).targets;
        const auto cell = std::ranges::find(cells, field.data, &Variable::data);
        // Without texts prepare() asks for nothing, and follow() reads the rows when they are
        // needed.
        if (cell == cells.end() || !cell->isText()) return {};
        std::vector<std::string> texts(page.size());
        for (std::size_t row = 0; row < page.size(); ++row)
            PageAccess::copy(page, row, static_cast<std::size_t>(cell - cells.begin()), texts[row]);
        return texts;
    }

    // Matches the codes through the names CODE0, CODE1 and so on, in lists of at most 50 joined by
    // `or`: 120 codes make lists of 50, 50 and 20.
    void readAmong(std::span<std::string> codes) {
        const Variable field = links_[0].joined;
        const char* const column = record_.table().columns[static_cast<std::size_t>(record_.columnOf(field.data))].name;
        const std::string isOneOf = std::string("INLIST(") + record_.prefix() + ":" + column;
        constexpr std::size_t mostInList = 50;
        std::string condition;
        View view(record_);
        for (std::size_t i = 0; i < codes.size(); ++i) {
            const std::string name = "CODE" + std::to_string(i);
            view.name(name, codes[i]);
            // Every 50th name closes the list before it and begins another; the last list is
            // closed after the loop.
            if (i % mostInList == 0) condition += (i ? ") or " : "") + isOneOf;
            condition += "," + name;
        }
        view.where("codes", condition + ")").sort({{field}}).need(fields_);
        const View::Page& page = pages_.emplace_back(view.page({}, View::after, static_cast<int>(codes.size())));
        const std::vector<std::string> found = textsOf(page, field);
        // Rows come in the order of the field and some codes have none, so each key is made from
        // the code that was read.
        for (std::size_t row = 0; row < found.size(); ++row) places_[keyOf(found[row])] = {&page, row};
    }

    // Lifts the equalities and loads each row into the record to form its key. The record ends up
    // on some other row, so follow() has to load or clear it afterwards.
    void readAll() {
        constexpr std::size_t size = 5000;
        for (const View::Link& link : links_) view_.any(link.joined);
        for (Position last; !whole_;) {
            const View::Page& page = pages_.emplace_back(view_.page(last, View::after, size));
            for (std::size_t row = 0; row < page.size(); ++row) {
                view_.load(page, row);
                // Of several rows with one key the first stays, and so do places that were read
                // singly before.
                places_.try_emplace(keyOf(&View::Link::joined), Place{&page, row});
            }
            // A page that is not full is the last. With exactly 5000 rows, a second and empty page
            // ends the loop.
            whole_ = page.size() < size;
            if (!whole_) last = page.place(size - 1);
        }
    }

    struct Place {
        const View::Page* page;
        std::size_t row;
    };
    Record& record_;
    const std::vector<View::Link> links_;
    View view_;
    std::vector<Variable> fields_;
    // A deque, because `places_` points to its pages and adding at the end does not move them.
    std::deque<View::Page> pages_;
    const View::Page none_;
    std::unordered_map<std::string, Place> places_;
    bool whole_ = false;
    std::string key_;  // of the row that the record holds
    std::int64_t found_ = 0;
};

/**
 * Rows beside which others stand that no statement can join: those of a vector, or of a store of their own. They are
 * looked up, chosen and ordered here, and afterwards the records hold the row again that they held before. Many rows
 * are fast where the view names the fields that it needs, and fastest where conditions and order read only the main
 * record: the main rows are then passed on as they come.
 */
class ApartRows final : public ViewRows {
  public:
    // Takes order and conditions away from the main rows and leaves them the first source. open()
    // hands back what they can do themselves.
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
    void load(const View::Page& page, std::size_t row) override;
    bool read(const Position& place) override;
    Position find(const Value& typed) override;
    Position here() override { return main_->here(); }
    std::int64_t count() override;
    std::int64_t countBefore(const Position& place) override;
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
    void prepareMain(std::vector<Variable> deciding);
    void openLookups(std::vector<Variable>& fields);
    void choose(const std::vector<Expression>& expressions, const Names& all);
    bool beside(const Variable& variable) const;  // a field of a joined record
    std::size_t rowOf(const Position& place) const;

    std::unique_ptr<ViewRows> main_;
    std::vector<std::unique_ptr<Lookup>> lookups_;
    std::vector<Row> rows_;
    bool opened_ = false;
    bool passedOn_ = false;  // the main rows choose and order themselves
    bool summing_ = false;   // formulas read the rows, and may name any field
};

bool ApartRows::beside(const Variable& variable) const {
    return std::any_of(sources.begin() + 1, sources.end(),
                       [&](const From& from) { return from.record->columnOf(variable.data) >= 0; });
}

bool ApartRows::owns(const Variable& variable) const { return main_->owns(variable) || beside(variable); }

/** With `fields`, only the records that have one of them are looked up; what their links read is added. */
void ApartRows::openLookups(std::vector<Variable>& fields) {
    lookups_.clear();
    // From the last source to the first: if the third links from a field of the second, that field
    // is in the list before the second picks its own.
    for (std::size_t i = sources.size(); i-- > 1;) {
        std::vector<Variable> own = fields;
        std::erase_if(own, [&](const Variable& field) { return sources[i].record->columnOf(field.data) < 0; });
        // An empty list would make the lookup read whole rows, so a record without a needed field
        // gets no lookup.
        if (!fields.empty() && own.empty()) continue;
        for (const View::Link& link : sources[i].links)
            if (!fields.empty()) fields.push_back(link.from);
        // Put in front, so that lookups run in the order of the sources and a link can read a
        // record that was looked up just before.
        lookups_.insert(lookups_.begin(), std::make_unique<Lookup>(sources[i], std::move(own)));
    }
}

/**
 * Decides whether the main rows are passed on as they come, and tells them and the lookups what to read. `deciding`: what
 * the conditions read.
 */
void ApartRows::prepareMain(std::vector<Variable> deciding) {
    constexpr std::int64_t few = 1000;
    deciding.insert(deciding.end(), summands.begin(), summands.end());
    for (const View::Sort& sort : sorts) deciding.push_back(sort.field);
    for (const Only& o : only) deciding.push_back(o.field);
    main_->names = names;
    main_->known = known;
    // Cleared and closed before the count below, which is to be that of the main rows without
    // conditions.
    main_->sorts.clear();
    main_->conditions.clear();
    main_->close();
    // With named fields the number of rows does not matter. Without them, 1000 rows are still
    // chosen here and 1001 are passed on. The count stands last, so that it is asked for just when
    // the rest allows passing on.
    passedOn_ = !summing_ && summands.empty() &&
                std::ranges::none_of(deciding, [this](const Variable& field) { return beside(field); }) &&
                (!needed.empty() || main_->count() > few);
    main_->needed = summing_ ? std::vector<Variable>() : needed;
    // An empty list means all fields, so nothing is added to it.
    if (!main_->needed.empty()) main_->needed.insert(main_->needed.end(), deciding.begin(), deciding.end());
    // Hands over the list itself, since the linking fields added there must be read by the main
    // rows too.
    openLookups(main_->needed);
    if (passedOn_) {
        main_->sorts = sorts;
        main_->conditions = conditions;
    }
    main_->close();
}

void ApartRows::open() {
    if (opened_) return;
    Names all = formulaNames();
    std::vector<Expression> expressions;
    std::vector<Variable> read;
    for (const auto& [slot, condition] : conditions)
        addRead(expressions.emplace_back(compiled(condition, all)), all, read);
    seen_.clear();
    for (const Variable& variable : read)
        if (!owns(variable)) see(variable);
    main_->key = key;
    main_->only.clear();
    // Equalities on a joined record are left to choose(), which can check them once the lookups
    // have run.
    for (const Only& o : only) {
        if (o.from && !owns(o.from)) see(o.from);
        if (!beside(o.field)) main_->only.push_back(o);
    }
    prepareMain(std::move(read));
    rows_.clear();
    if (!passedOn_) choose(expressions, all);
    // Stable, so rows with equal values stay as the main rows delivered them.
    std::ranges::stable_sort(rows_, [this](const Row& a, const Row& b) {
        for (std::size_t i = 0; i < sorts.size(); ++i)
            if (const int order = compare(a.values[i], b.values[i])) return (order < 0) != sorts[i].descending;
        return false;
    });
    opened_ = true;
}

void ApartRows::choose(const std::vector<Expression>& expressions, const Names& all) {
    // The loop overwrites the records with row after row, so the place is kept and read again at
    // the end.
    const Position before = main_->here();
    const auto same = [this](const Only& o) { return !beside(o.field) || compare(o.field.read(), o.now()) == 0; };
    const auto holds = [&](const Expression& expression) { return expression.holds(all); };
    constexpr int size = 1000;
    rows_.clear();
    for (View::Page part = main_->page({}, View::after, size); !part.empty();
         part = main_->page(part.place(part.size() - 1), View::after, size))
        for (std::size_t i = 0; i < part.size(); ++i) {
            main_->load(part, i);
            // Comes before the tests, because equalities, conditions and sort fields may read the
            // joined records.
            for (const auto& lookup : lookups_) lookup->follow();
            if (!std::ranges::all_of(only, same) || !std::ranges::all_of(expressions, holds)) continue;
            Row& row = rows_.emplace_back(Row{part.place(i).rid, {}});
            for (const View::Sort& sort : sorts) row.values.push_back(sort.field.read());
            // The sum replaces the value of the first sort, so summands need at least one sort.
            if (!summands.empty()) row.values[0] = sum();
        }
    read(before);
}

/** The index of a row, or the end when it is not among the rows. */
std::size_t ApartRows::rowOf(const Position& place) const {
    return static_cast<std::size_t>(std::ranges::find(rows_, place.rid, &Row::rid) - rows_.begin());
}

View::Page ApartRows::page(const Position& place, View::Way way, int count) {
    open();
    if (passedOn_) {
        View::Page page = main_->page(place, way, count);
        for (const auto& lookup : lookups_) lookup->prepare(page);
        return page;
    }
    // Without a place, reading starts at the first row, or behind the last when going back. With 3
    // rows before the place and a count of 5, going back yields those 3 from row 0.
    const auto end = static_cast<std::int64_t>(place.empty() && way != View::before ? 0
                                               : place.empty()                      ? rows_.size()
                                                                                    : rowOf(place));
    if (way != View::before) return pageAt(end + (!place.empty() && way == View::after), count);
    return pageAt(std::max<std::int64_t>(end - count, 0), static_cast<int>(std::min<std::int64_t>(end, count)));
}

View::Page ApartRows::pageAt(std::int64_t row, int count) {
    open();
    if (passedOn_) return main_->pageAt(row, count);
    View::Page page = PageAccess::start(PageAccess::bare());
    // These pages carry row ids alone; load() then reads each row through its id.
    for (auto i = static_cast<std::size_t>(std::max<std::int64_t>(row, 0)); i < rows_.size() && count-- > 0; ++i)
        PageAccess::add(page, rows_[i].rid);
    return page;
}

void ApartRows::load(const View::Page& page, std::size_t row) {
    if (!passedOn_) {
        read(page.place(row));
        return;
    }
    main_->load(page, row);
    for (const auto& lookup : lookups_) lookup->follow();
}

std::int64_t ApartRows::count() {
    open();
    return passedOn_ ? main_->count() : static_cast<std::int64_t>(rows_.size());
}

std::int64_t ApartRows::countBefore(const Position& place) {
    open();
    return passedOn_ ? main_->countBefore(place) : static_cast<std::int64_t>(rowOf(place));
}

// Uses just the row id. If the main row cannot be read, the joined records stay as they are.
bool ApartRows::read(const Position& place) {
    Position main;
    main.rid = place.rid;
    if (!main_->read(main)) return false;
    for (const auto& lookup : lookups_) lookup->follow();
    return true;
}

Position ApartRows::find(const Value& typed) {
    open();
    if (sorts.empty() || passedOn_) return main_->find(typed);
    const bool descending = sorts[0].descending;
    // In descending order the longer texts come first: for "ma" among "mu", "mas", "ma", the
    // search should stop at "mas". The appended text makes the wanted value greater than those
    // that begin with the typed one.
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
    // Formulas need the list of rows and may read fields outside `needed`. So the rows are opened
    // again in summing mode, which neither passes on nor limits the fields; the inner call skips
    // this branch. Closing afterwards brings the usual mode back at the next use.
    if (!summing_ && (passedOn_ || !needed.empty())) {
        summing_ = true;
        close();
        std::vector<Number> result = sums(formulas);
        summing_ = false;
        close();
        return result;
    }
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
