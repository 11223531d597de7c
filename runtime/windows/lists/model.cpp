/*
 * Serves the rows of a view by number from a limited store of pages, so that a long list is read
 * piece by piece. line() finds or reads the page that holds a row, and go() puts the highlight
 * there and loads that row into the view's records. Filling a page runs other rows through those
 * same records, so pageOf() reads place_ back afterwards. A target noted in sought_ survives a
 * failed read, and recover() goes on from it. Provisional numbers last until renumber(), after
 * which now() translates them.
 */
#include "runtime/windows/lists/model.h"

#include <algorithm>

#include "runtime/values/picture.h"

namespace ui {

using qv::Position;
using qv::View;

// Takes the row through the parts in turn: with parts of 10 and 54 rows, row 12 is row 2 of the
// second. Past the last part the position is empty.
Position ListModel::Page::place(std::size_t row) const {
    for (const auto& part : parts) {
        if (row < part.size()) return part.place(row);
        row -= part.size();
    }
    return {};
}

// The callback fills the cells from the records, so a row has to be loaded first; part is moved
// away only once its rows are done.
void ListModel::show(Page& page, View::Page part) {
    for (std::size_t i = 0; i < part.size(); ++i) {
        view_.load(part, i);
        format_(page.lines.emplace_back());
    }
    page.parts.push_back(std::move(part));
}

void ListModel::showBranches(Page& page, std::int64_t first) {
    const std::int64_t end = std::min<std::int64_t>(first + pageRows, tree_->size());
    for (std::int64_t row = first; row < end; ++row) {
        view_.read(tree_->place(static_cast<int>(row)));
        format_(page.lines.emplace_back());
    }
}

/** Reads a page from the nearest key that is known: the page before or after it, a located row, the start or the end. */
void ListModel::read(Page& page, std::int64_t first) {
    const auto before = pages_.find(first - pageRows), after = pages_.find(first + pageRows);
    if (tree_) {
        showBranches(page, first);
    } else if (first == 0) {
        show(page, view_.page({}, View::from, pageRows));
    } else if (before != pages_.end()) {
        show(page, view_.page(before->second.place(pageRows - 1), View::after, pageRows));
    } else if (after != pages_.end()) {
        show(page, view_.page(after->second.place(0), View::before, pageRows));
    } else if (anchorRow_ >= first && anchorRow_ < first + pageRows) {
        // With the anchor at row 70 and a page from 64, six rows are read before the anchor and 58
        // from it on.
        const int above = static_cast<int>(anchorRow_ - first);
        if (above > 0) show(page, view_.page(anchor_, View::before, above));
        show(page, view_.page(anchor_, View::from, pageRows - above));
    } else if (counted_ && first + pageRows >= known_) {
        // With 130 rows known and a page from 128, the last two rows are read backwards from the
        // end.
        show(page, view_.page({}, View::before, static_cast<int>(known_ - first)));
    } else {
        show(page, view_.pageAt(first, pageRows));
    }
}

const ListModel::Page& ListModel::pageOf(std::int64_t row) {
    static const Page nothing;
    const std::int64_t first = row - row % pageRows;
    if (const auto kept = pages_.find(first); kept != pages_.end()) {
        kept->second.used = ++clock_;
        return kept->second;
    }
    Page page;
    page.used = ++clock_, ++version_;
    read(page, first);
    if (!place_.empty()) view_.read(place_);
    const std::int64_t end = first + static_cast<std::int64_t>(page.lines.size());
    const bool full = end == first + pageRows, numbered = !isProvisional(first);
    // A full page that ends beyond the count, or a short one that ends before rows already seen,
    // contradicts what was known.
    if (numbered && (full ? counted_ && known_ < end : known_ > end)) {  // other stations added or deleted rows
        forget();
        // The highlight keeps its key while its number is counted afresh.
        if (row_ >= 0) row_ = view_.countBefore(place_);
        return pageOf(std::min(row, std::max<std::int64_t>(count() - 1, 0)));
    }
    // An empty page past row 0 shows only that the end lies at its start or somewhere before, so
    // it settles no count.
    if (numbered && (first == 0 || end > first)) seen(end, !full);
    if (end == first) return nothing;
    // Room is made before the insertion, so the page whose reference is returned cannot be the one
    // that is thrown out.
    if (pages_.size() >= pagesKept)
        pages_.erase(std::ranges::min_element(pages_, {}, [](const auto& kept) { return kept.second.used; }));
    return pages_.emplace(first, std::move(page)).first->second;
}

void ListModel::seen(std::int64_t rows, bool all) {
    if (all)
        known_ = rows, counted_ = true;
    else
        known_ = std::max(known_, rows);
}

// shift_ applies only once the highlight has a real number: if 1073807360 became 5000, the row
// after it becomes 5001.
std::int64_t ListModel::now(std::int64_t row) const { return numbered() && isProvisional(row) ? row + shift_ : row; }

/** Gives the highlighted row its real number, and with it the others. */
void ListModel::renumber(std::int64_t row) {
    std::erase_if(pages_, [](const auto& page) { return isProvisional(page.first); });
    // The difference has to be taken while row_ still holds the provisional number.
    shift_ = row - row_, ++version_;
    row_ = anchorRow_ = row, anchor_ = place_;
}

/** Reads the page that ends above a place. Answers the real number of the place if the list begins there, else -1. */
std::int64_t ListModel::readAbove(const Position& place, std::int64_t row) {
    View::Page part = view_.page(place, View::before, pageRows);
    // Ten rows above mean that the place itself is row 10, counted from 0.
    if (part.size() < pageRows) return static_cast<std::int64_t>(part.size());
    Page page;
    page.used = ++clock_, ++version_;
    show(page, std::move(part));
    pages_.insert_or_assign(row - pageRows, std::move(page));
    return -1;
}

/**
 * Prepares the reading of a row with a provisional number: a page beside it has to be known. Otherwise, and where the list
 * begins, the rows get their real numbers. False: the list has ended before.
 */
bool ListModel::approach(std::int64_t row) {
    const std::int64_t first = row - row % pageRows;
    const auto above = pages_.find(first - pageRows), below = pages_.find(first + pageRows);
    // After a full page above, reading can go on from its last key; a short one means that the
    // list ended there.
    if (above != pages_.end()) return above->second.lines.size() == pageRows;
    if (anchorRow_ >= first && anchorRow_ < first + pageRows) return true;
    if (numbered()) return false;
    // Without a page below, the rows are counted. With one, the page above it is read: if
    // below->first turns out to be row 10 and the highlight is 6 rows further, the highlight
    // becomes row 16.
    if (below == pages_.end())
        renumber(view_.countBefore(place_));
    else if (const std::int64_t real = readAbove(below->second.place(0), below->first); real >= 0)
        renumber(real + row_ - below->first);
    else
        view_.read(place_);
    return true;
}

const Line* ListModel::line(std::int64_t row) {
    row = now(row);
    if (isProvisional(row) && !kept(row)) {
        if (!approach(row)) return nullptr;
        row = now(row);
    }
    if (row < 0 || (counted_ && row >= known_ && !isProvisional(row))) return nullptr;
    const Lines& lines = pageOf(row).lines;
    const auto i = static_cast<std::size_t>(row % pageRows);
    return i < lines.size() ? &lines[i] : nullptr;
}

const Line* ListModel::kept(std::int64_t row) const {
    const auto page = row < 0 ? pages_.end() : pages_.find(row - row % pageRows);
    const auto i = static_cast<std::size_t>(row % pageRows);
    return page != pages_.end() && i < page->second.lines.size() ? &page->second.lines[i] : nullptr;
}

Position ListModel::placeOf(std::int64_t row) const {
    if (!kept(row)) return {};
    if (tree_) return tree_->place(static_cast<int>(row));
    return pages_.at(row - row % pageRows).place(static_cast<std::size_t>(row % pageRows));
}

std::int64_t ListModel::count() {
    if (!counted_) seen(tree_ ? tree_->size() : view_.count(), true);
    if (!numbered()) renumber(view_.countBefore(place_));
    return known_;
}

void ListModel::none() { row_ = -1, place_ = {}, ++version_; }

void ListModel::go(std::int64_t row) {
    row = std::max<std::int64_t>(row, 0);
    const Line* line = this->line(row);
    if (row = now(row); row < 0) line = this->line(row = 0);  // above the first one
    // A row past the end leads to the last one, for which the rows have to be counted.
    if (!line && count() > 0) line = this->line(row = known_ - 1);
    if (!line) return sought_.reset(), none();
    row_ = row, place_ = placeOf(row), ++version_;
    // Noted before the read, so that an exception there leaves recover() a target.
    sought_ = {place_, row_};
    if (view_.read(place_)) return sought_.reset();
    forget();  // another station deleted it
    go(place_);
}

/** Finds a position among the rows that were read, or answers -1. */
std::int64_t ListModel::rowOf(const Position& place) const {
    for (const auto& [first, page] : pages_)
        for (std::size_t i = 0; place.rid && i < page.lines.size(); ++i)
            if (page.place(i) == place) return first + static_cast<std::int64_t>(i);
    return -1;
}

std::int64_t ListModel::numberOf(const Position& place, bool search) {
    constexpr std::int64_t few = 1000;
    const bool inMemory = place.values.empty();
    // Rows in memory, a counted list of up to 1000 rows and calls without search get their exact
    // number at once.
    if (!search || inMemory || (counted_ && known_ <= few)) return view_.countBefore(place);
    std::erase_if(pages_, [](const auto& page) { return isProvisional(page.first); });
    constexpr std::int64_t apart = 1 << 16, most = 1 << 12;  // so that no row has the number of one found before
    // The first search gets 1073741824 + 65536. With at most 4095 steps the number stays below
    // twice provisional, and as a multiple of 64 it begins a page.
    const std::int64_t row = provisional + ++searches_ % most * apart, real = readAbove(place, row);
    if (real >= 0) return real;
    shift_ = 0;
    return row;
}

/** Goes to a row. A count only tells roughly where it is, since other stations add and delete rows at any moment. */
void ListModel::go(Position place, bool search) {
    if (tree_) return go(tree_->row(place.rid));
    if (const std::int64_t row = rowOf(place); row >= 0) return go(row);
    const std::int64_t row = numberOf(place, search);
    if (place.rid && kept(row)) forget();  // they were read before it came
    // The anchor lets read() start at this key, even if the counted number is a little off.
    anchorRow_ = row, anchor_ = place;
    go(row);
    // If the count was one too low, the place is found a row further down and the highlight
    // follows it.
    if (const std::int64_t found = rowOf(place); found >= 0 && found != row_) go(found);
}

/** Goes to the first row in which a cell begins with the text, for lists without an order. */
void ListModel::look(const std::string& typed) {
    // Rows are read from 0 on until a cell fits, so a text that is nowhere costs a pass through
    // the whole list and leaves the highlight where it was.
    const std::string wanted = qv::upper(typed);
    const auto begins = [&](const std::string& cell) { return qv::upper(cell).starts_with(wanted); };
    for (std::int64_t row = 0; const Line* line = this->line(row); ++row)
        if (std::ranges::any_of(line->cells, begins)) return go(row);
}

void ListModel::locate(const std::string& typed) {
    if (!view_.leading()) return look(typed);
    qv::Value value(typed);
    if (!view_.leading().isText() && !qv::Picture(view_.leading().picture()).read(typed, value)) return;
    const Position found = view_.find(value);
    if (found.empty())
        go(count() - 1);
    else
        go(found, true);
}

bool ListModel::goToBeginning(const std::string& text) {
    const Position found = view_.find(text);
    if (found.values.empty() || !qv::upper(found.values[0].text).starts_with(qv::upper(text))) return false;
    go(found, true);
    return true;
}

void ListModel::forget() {
    ++reads_, ++version_;
    pages_.clear();
    known_ = 0, counted_ = false, anchorRow_ = -1;
    if (tree_) tree_->reload();
}

void ListModel::goAnew(const Position& place, bool search) {
    sought_ = {place, row_};
    forget();
    go(place, search);
}

void ListModel::reload() {
    // An unfinished target goes before the present place, since the last attempt may have left no
    // highlight.
    const Sought to = sought_.value_or(Sought{place_, row_});
    none();
    sought_ = to;
    forget();
    view_.restart();
    if (to.place.empty())
        go(0);
    else
        go(to.place);
    // Through this shift the rows still on the screen keep their distance to the highlight.
    if (isProvisional(to.row)) shift_ = row_ - to.row;
}

void ListModel::recover() {
    if (sought_) reload();
}

void ListModel::restart() {
    none();
    sought_.reset();
    reload();
}

void ListModel::branch(bool open) {
    const std::int64_t item = place_.rid;
    if (tree_->branches(item) && tree_->isOpen(item) != open) {
        tree_->open(item, open);
        // Rows below the branch get other numbers, so the pages go, while row_ itself stays valid.
        pages_.clear();
        counted_ = false, known_ = 0, ++version_;
        go(row_);
    } else if (open && tree_->branches(item)) {
        go(row_ + 1);
    } else if (!open && tree_->parent(item)) {
        go(tree_->row(tree_->parent(item)));
    }
}

}  // namespace ui
