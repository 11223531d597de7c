/*
 * Shows a list as a widget: lays out its columns, scrolls, and turns keys and the mouse into
 * moves, searches, sorting and typing into cells. refresh() brings the rows on the screen into
 * memory, and painting takes them from there. top_ is the first row shown, and row_ the highlight
 * that reveal() last saw, so setting it to -1 makes refresh() scroll to the highlight again. One
 * editor serves whichever cell is open, with editing_ as its column or -1. What was typed is
 * stored by accept() or dropped by end() before the user's keys and clicks move the highlight.
 */
#include "runtime/windows/lists/widget.h"

#include <algorithm>
#include <QApplication>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QToolTip>

#include "runtime/values/typed_value.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/layout.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

constexpr int fewRows = 5;
constexpr int least = 40, widest = 420;  // pixels of a column, unless the user drags it
constexpr int pause = 400;               // milliseconds before the rows are counted

QString text(const std::string& utf8) { return QString::fromStdString(utf8); }

// Ticks and columns with words are left out, because their cells do not show the figure whose
// width would matter.
bool showsNumbers(const ListColumn& column) {
    return column.field && column.picture.number() && !column.tick && column.words.empty();
}

/** The width includes the arrow that tells the order, except beside the tiles of a window for fingers. */
int headingWidth(const ListColumn& column, const WindowState& window) {
    const int arrow = window.fingers ? 1 : 14;
    return look::width(text(column.heading), look::font(look::captionSize, look::medium)) + 2 * look::cellEdge + arrow;
}

/**
 * Beside the tiles of a till the amounts matter most, then the description. It is narrowed while it stays readable, then
 * columns that give way are left out, and only then is it narrowed further. Answers the pixels that were won.
 */
int makeRoom(const std::vector<ListColumn>& columns, std::vector<int>& widths, int missing) {
    // With a description of 200 pixels and 80 missing, it first gives 50; columns that give way
    // are then dropped until 30 more are won, and failing that it gives up to 50 again.
    constexpr int readable = 150, narrowest = 100;
    // The description is the first text column that neither gives way nor lies beyond the edge;
    // without one nothing is won.
    const auto description = std::ranges::find_if(
        columns, [](const ListColumn& c) { return c.field.isText() && !c.givesWay && !c.beyondEdge; });
    if (description == columns.end()) return 0;
    int won = 0;
    const auto narrowTo = [&, &width = widths[description - columns.begin()]](int keeps) {
        // A column already narrower than what it may keep gives nothing, and no more is taken than
        // is still missing.
        const int given = std::max(0, std::min(width - keeps, missing - won));
        width -= given;
        won += given;
    };
    narrowTo(readable);
    // Texts go first, then amounts without a heading, and those with one last.
    const auto turnOf = [](const ListColumn& c) { return c.field.isText() ? 0 : c.heading.empty() ? 1 : 2; };
    for (int turn = 0; turn < 3; ++turn)  // an amount without a heading would be read as the one that it outlives
        for (std::size_t i = 0; i < columns.size() && won < missing; ++i)
            if (columns[i].givesWay && turnOf(columns[i]) == turn) won += std::exchange(widths[i], 0);
    narrowTo(narrowest);
    // Whole columns may win more than was missing; layColumns() hands the surplus out again.
    return won;
}

}  // namespace

Widget* makeList(ControlState& control, QWidget* parent) { return new ListWidget(control, parent); }

ListWidget::ListWidget(ControlState& state, QWidget* parent)
    : Widget(state, parent), list_(*state.list), editor_(this) {
    setMouseTracking(true);
    editor_.setFrame(false);
    // Neither a click nor Tab gives the editor the focus; open() does so itself.
    editor_.setFocusPolicy(Qt::NoFocus);
    editor_.hide();
    // A new start() replaces the one still pending, so repeated painting keeps putting the count
    // off.
    counter_.setSingleShot(true);
    counter_.callOnTimeout(this, [this] { count(); });
}

/** Brings the rows on the screen into memory, so that painting never reads. */
void ListWidget::refresh() {
    if (covered()) return;
    try {
        ListModel& rows = list_.rows();
        // A stale view starts again from the top, which also discards an old target before
        // recover() could take it up.
        if (list_.view.stale()) rows.restart();
        rows.recover();
        if (list_.follow()) found_ = true;
        if (rows.row() < 0 && list_.record && list_.record->rid) list_.record->clear();  // lists that hang on it too
        followNumbers();
        // row_ differs after a move, and also after it was set to -1 on purpose.
        if (rows.row() != row_) reveal();
        // Too few rows for the screen mean that the end was reached, so the count is due now and
        // replaces the provisional numbers.
        if (!readScreen() && !rows.numbered()) rows.count();  // the list has ended
        if (rows.now(top_) != top_) readScreen();
        // The bar moves only with real numbers; 0 rows hide it until they are counted.
        if (rows.numbered()) barTop_ = top_, barRows_ = rows.counted() ? rows.known() : 0;
        failed_.clear();
    } catch (const std::exception& error) {
        // The same failure may come back at the next refresh, so it is logged only when its text
        // changes.
        if (failed_ != text(error.what())) qv::logError(control.window.name, error);
        failed_ = text(error.what());
    }
    if (measureNumbers()) {
        layColumns();
        update();
    }
    // The marks lie outside the model, whose version does not cover them, so a copy is compared as
    // well.
    const std::vector<std::int64_t> marks = list_.marks ? *list_.marks : std::vector<std::int64_t>();
    if (list_.rows().version() == version_ && marks == marks_) return;
    version_ = list_.rows().version(), marks_ = marks;
    update();
}

/** Rows that got their real numbers since stay where they are on the screen, each on its own stripe. */
void ListWidget::followNumbers() {
    const ListModel& rows = list_.rows();
    const std::int64_t top = rows.now(top_);
    // From 1073807360 to 5001 the distance is odd, so the stripes change places in order to look
    // the same.
    if ((top - top_) % 2) swapped_ = !swapped_;
    row_ = rows.now(row_), top_ = top;
}

/** Reads the rows on the screen. False: there are fewer than it can show. */
bool ListWidget::readScreen() {
    ListModel& rows = list_.rows();
    followNumbers();
    top_ = std::max<std::int64_t>(0, top_);
    // With 100 rows and 10 on the page, top_ goes no further than 90.
    if (rows.counted()) top_ = std::clamp<std::int64_t>(top_, 0, std::max<std::int64_t>(0, rows.known() - page()));
    for (std::int64_t row = top_; row <= top_ + page(); ++row)
        if (!rows.line(row)) return false;
    return true;
}

/** Whether another window lies above. The record may then be in its hands, so nothing is read into it. */
bool ListWidget::covered() const {
    const auto& panels = Screen::get().panels();
    const auto own = std::ranges::find(panels, control.window.panel),
               above = std::ranges::find(panels, Screen::get().modal());
    return list_.record && own < above && above != panels.end();
}

/** Scrolls so that the highlighted row is on the screen; one that was searched comes to the top. */
void ListWidget::reveal() {
    row_ = std::max<std::int64_t>(list_.rows().row(), 0);
    if (found_ && (row_ < top_ || row_ >= top_ + page())) top_ = row_;
    found_ = false;
    // With 10 rows to a page, a highlight at 25 and top_ at 3, top_ becomes 16; a highlight at 2
    // makes it 2.
    top_ = std::clamp(top_, std::max<std::int64_t>(0, row_ - page() + 1), row_);
}

// Where things are

int ListWidget::rowHeight() const {
    if (!control.window.touch) return look::rowHeight;
    return control.window.cramped ? look::crampedRow : look::touchRow;
}
int ListWidget::markWidth() const { return list_.marks ? look::headerHeight + 6 : 0; }
QRect ListWidget::headings() const { return {1, 1, width() - 2, look::headerHeight}; }
// The strip at the right is kept free whether or not a bar shows, the one below only while columns
// are hidden.
QRect ListWidget::body() const {
    return rect().adjusted(1, look::headerHeight + 1, -1 - look::scrollWidth, hidden_ ? -1 - look::scrollWidth : -1);
}
// At least one row, even in a list too low for it, so that paging still moves.
int ListWidget::page() const { return std::max(1, body().height() / rowHeight()); }

/** Notes how wide the numbers on the screen are. True: a column needs another width than so far. */
bool ListWidget::measureNumbers() {
    numberWidths_.resize(list_.columns.size());
    bool changed = false;
    // Number widths otherwise only grow; here they start anew when the first row on the screen is
    // not in memory.
    if (control.window.fingers && !list_.rows().kept(top_))  // one large sale must not narrow the till for the day
        for (std::size_t i = 0; i < numberWidths_.size(); ++i)
            if (showsNumbers(list_.columns[i])) changed |= std::exchange(numberWidths_[i], 0) != 0;
    for (std::int64_t row = top_; row <= top_ + page(); ++row) {
        const Line* line = list_.rows().kept(row);
        if (!line) break;
        const QFont& font = look::font(look::textSize, line->style.bold ? look::semibold : look::regular);
        for (std::size_t i = 0; i < numberWidths_.size() && i < line->cells.size(); ++i) {
            const ListColumn& column = list_.columns[i];
            if (line->cells[i].empty() || !(showsNumbers(column) || column.givesWay)) continue;
            const int needed = look::width(text(line->cells[i]), font) + 2 * look::cellEdge + 1;
            changed |= needed > numberWidths_[i];
            numberWidths_[i] = std::max(numberWidths_[i], needed);
        }
    }
    return changed;
}

int ListWidget::natural(const ListColumn& column) const {
    if (column.width) return column.width;
    if (column.givesWay) return column.heading.empty() ? 0 : headingWidth(column, control.window);
    if (!column.field) return control.window.fingers ? 28 : look::headerHeight;
    const int letters = column.characters ? column.characters : column.picture.width();
    const int cells = look::width("0", look::font()) * letters + 2 * look::cellEdge;
    const int title = headingWidth(column, control.window);
    // With a heading of 60 pixels, cells of 500 are cut to 420 and cells of 30 raised to 60.
    return std::max(std::min(cells, std::max(widest, title)), title);
}

/**
 * Columns get the widths they wish, and never less than their numbers need. What is left goes to the widest text. What is
 * missing is taken from the widest texts, and then from the room that numbers do not use.
 */
void ListWidget::layColumns() {
    widths_.clear();
    numberWidths_.resize(list_.columns.size());
    for (std::size_t i = 0; i < list_.columns.size(); ++i)
        widths_.push_back(std::max(natural(list_.columns[i]), numberWidths_[i]));
    int left = body().width() - markWidth();
    // The loops below take the first inSight columns as those that share the width, so columns
    // beyond the edge have to stand last.
    int inSight = 0, beyond = 0;  // columns that share the width; pixels of the others
    for (std::size_t i = 0; i < widths_.size(); ++i) {
        const int width = widths_[i];
        // Once one column lies beyond the edge, the later ones of its kind follow it, even if they
        // would fit.
        if (list_.columns[i].beyondEdge && (beyond || width > left)) {
            beyond += width;
            continue;
        }
        left -= width;
        ++inSight;
    }
    const int letter = look::width("0", look::font());
    // Picks the widest text that the user has not sized. While pixels are missing, one already at
    // its least is passed over.
    const auto most = [&] {
        int found = -1;
        for (int i = 0; i < inSight; ++i)
            if (list_.columns[i].field.isText() && !list_.columns[i].width && !list_.columns[i].givesWay &&
                (left >= 0 || widths_[i] > letter * list_.columns[i].least) &&
                (found < 0 || widths_[i] > widths_[found]))
                found = i;
        return found;
    };
    // Going pixel by pixel evens the widest texts out: 300 and 260 with 60 missing both end at
    // 250.
    while (left < 0 && !control.window.fingers) {
        const int column = most();
        // Narrowing ends here once the widest text is down to 120 pixels.
        if (column < 0 || widths_[column] <= 3 * least) break;
        --widths_[column], ++left;
    }
    for (int i = 0; i < inSight && left < 0; ++i) {
        const ListColumn& column = list_.columns[i];
        if (!showsNumbers(column) || column.width || column.givesWay) continue;
        // A figure column keeps the larger of its widest number and its heading; only the rest is
        // given.
        const int given =
            std::clamp(widths_[i] - std::max(numberWidths_[i], headingWidth(column, control.window)), 0, -left);
        widths_[i] -= given;
        left += given;
    }
    if (left < 0 && control.window.fingers) left += makeRoom(list_.columns, widths_, -left);
    if (left > 0 && inSight) widths_[static_cast<std::size_t>(most() < 0 ? inSight - 1 : most())] += left;
    // What is still missing, and the columns beyond the edge, can be reached by scrolling
    // sideways.
    hidden_ = std::max(0, -left) + beyond;
    left_ = std::clamp(left_, 0, hidden_);
}

QRect ListWidget::cell(std::int64_t row, int column) const {
    int x = body().left() + markWidth() - left_;
    for (int i = 0; i < column; ++i) x += widths_[i];
    const int y = body().top() + static_cast<int>(row - top_) * rowHeight();
    return {x, y, widths_[column], rowHeight()};
}

QRect ListWidget::bar() const {
    if (barRows_ <= page()) return {};
    const int height = body().height() - 6;
    // In 300 pixels a page of 10 out of 100 rows gives 30; out of 1000 it would be 3 and becomes
    // 28.
    const int handle = std::max<int>(28, static_cast<int>(height * page() / barRows_));
    const auto travel = barRows_ - page();
    const int y = body().top() + 3 + static_cast<int>((height - handle) * std::min(barTop_, travel) / travel);
    return {width() - 1 - look::scrollWidth + 3, y, look::scrollWidth - 6, handle};
}

QRect ListWidget::sideBar() const {
    if (!hidden_) return {};
    // With 400 pixels in sight and 100 hidden, room is 394 and the handle 315.
    const int room = body().width() - 6, handle = std::max(28, room * body().width() / (body().width() + hidden_));
    return {body().left() + 3 + (room - handle) * left_ / hidden_, body().bottom() + 4, handle, look::scrollWidth - 6};
}

ListWidget::Cell ListWidget::at(const QPoint& point) const {
    if (!body().contains(point)) return {};
    // The row is pure arithmetic and may lie past the last one, so callers ask kept() as well.
    Cell found{top_ + (point.y() - body().top()) / rowHeight(), -1};
    for (int i = 0; i < static_cast<int>(widths_.size()); ++i)
        if (const QRect r = cell(found.row, i); point.x() >= r.left() && point.x() <= r.right()) found.column = i;
    return found;
}

int ListWidget::borderAt(const QPoint& point) const {
    if (!headings().contains(point)) return -1;
    // A column without width shares its border with the one before it; searching from the right
    // finds it first.
    for (int i = static_cast<int>(widths_.size()) - 1; i >= 0; --i)
        if (std::abs(cell(top_, i).right() - point.x()) <= 4) return i;
    return -1;
}

QSize ListWidget::wished() const {
    int width = look::scrollWidth + 2 + markWidth();
    for (const auto& column : list_.columns) width += column.beyondEdge ? 0 : natural(column);
    const int asked = control.rows ? control.rows : fewRows;
    // Twelve rows asked for become 5 where lists are short, and 2 if the window is cramped as
    // well.
    const int rows = control.window.layout->shortLists ? std::min(asked, control.window.cramped ? 2 : fewRows) : asked;
    return {width, look::headerHeight + rows * rowHeight() + 2};
}

QRect ListWidget::place(int n) const {
    return QRect(body().left(), body().top() + n * rowHeight(), body().width(), rowHeight()) & body();
}

// The 5 pixels cut off at each side keep clear of the 4 in which borderAt() sees a column border.
QRect ListWidget::heading(const QString& title) const {
    for (int i = 0; i < static_cast<int>(widths_.size()); ++i)
        if (widths_[i] && text(list_.columns[static_cast<std::size_t>(i)].heading) == title)
            return QRect(cell(top_, i).left() + 5, headings().top(), widths_[i] - 10, headings().height()) & headings();
    return {};
}

QStringList ListWidget::lines() const {
    QStringList lines;
    for (std::int64_t row = top_; row < top_ + page(); ++row) {
        const Line* line = list_.rows().kept(row);
        if (!line) break;
        QStringList cells;
        for (const auto& cell : line->cells) cells << text(cell);
        lines << cells.join('\t');
    }
    return lines;
}

QString ListWidget::shown() const {
    const Line* line = list_.rows().kept(list_.rows().row());
    QStringList cells;
    if (line)
        for (const auto& cell : line->cells) cells << text(cell);
    return cells.join('\t');
}

// What the user does

void ListWidget::move(std::int64_t row) {
    handle(control, [&] {
        ListModel& rows = list_.rows();
        const std::int64_t before = rows.row();
        rows.go(row);
        list_.clearTyped();
        // The hook is called only if the number of the highlighted row changed.
        if (list_.moved && rows.row() != before) list_.moved();
    });
}

void ListWidget::scrollTo(std::int64_t row) {
    const std::int64_t before = top_;
    // The lower end needs no check here, since readScreen() holds top_ back once the count is
    // known.
    top_ = std::max<std::int64_t>(0, row);
    if (top_ == before) return;
    handle(control, [] {});
    update();
}

void ListWidget::search(const QString& typed) {
    handle(control, [&] {
        list_.searchEnded = false;
        list_.search(typed.toStdString());
        found_ = true;
        if (list_.moved) list_.moved();
    });
}

void ListWidget::mark(std::int64_t row) {
    handle(control, [&] { list_.mark(row); });
}

/** Handles a click on a heading: ascending, descending, then the list's own order again. */
void ListWidget::sortBy(int column) {
    const ListColumn& by = list_.columns[static_cast<std::size_t>(column)];
    if (!by.field || list_.rows().tree()) return;
    handle(control, [&] {
        const bool same = list_.sorted() == column;
        list_.clearTyped();
        // On the first click same is false, so the order is ascending. On the second it is true
        // and becomes descending. On the third the column is already descending, which gives -1.
        list_.sort(same && list_.descending() ? -1 : column, same);
        list_.remember();
        top_ = 0, row_ = -1;
    });
}

/**
 * Sums are worked out once the first rows are on the screen. The mere count, which only the scroll bar needs, waits for
 * a pause: in a large table it takes long enough to hold up who opens the list and types at once. Until then the bar stays
 * where it was.
 */
void ListWidget::countLater() {
    if (!failed_.isEmpty() || (list_.added() && list_.rows().numbered())) return;
    const bool sums = std::ranges::any_of(list_.columns, [](const ListColumn& column) { return bool(column.sum); });
    // Even a start with 0 waits for the event loop, so that what was just painted can appear
    // first.
    counter_.start(!list_.added() && (sums || list_.rows().counted()) ? 0 : pause);
}

void ListWidget::count() {
    // The server still owes another answer, or a form above has the record that counting may read into
    if (InputFilter::get().paused() || covered()) return counter_.start(pause);
    if (!list_.added()) handle(control, [this] { list_.add(); });
    if (!list_.rows().numbered()) handle(control, [this] { list_.rows().count(); });
    update();
}

bool ListWidget::moveKey(int key) {
    const ListModel& rows = list_.rows();
    const std::int64_t row = rows.row(), step = std::max(1, page() - 1);
    switch (key) {
        case Qt::Key_Up:
            return move(row - 1), true;
        case Qt::Key_Down:
            // At the known end the key is used up without a move, so a text being sought is not
            // cleared.
            return rows.counted() && row + 1 >= rows.known() ? true : (move(row + 1), true);
        case Qt::Key_PageUp:
            return move(row - step), true;
        case Qt::Key_PageDown:
            return move(row + step), true;
        case Qt::Key_Home:
            return move(0), true;
        case Qt::Key_End:
            return move(INT64_MAX), true;
        default:
            return false;
    }
}

bool ListWidget::branchKey(int key) {
    if (key != Qt::Key_Left && key != Qt::Key_Right) return false;
    if (list_.rows().tree()) {
        handle(control, [&] { list_.rows().branch(key == Qt::Key_Right); });
    } else {
        scrollSideways(key == Qt::Key_Right ? 60 : -60);
    }
    return true;
}

void ListWidget::scrollSideways(int pixels) {
    left_ = std::clamp(left_ + pixels, 0, hidden_);
    update();
}

bool ListWidget::key(QKeyEvent& event) {
    if (editing_ >= 0) return editKey(event);
    if (moveKey(event.key()) || branchKey(event.key())) return true;
    const QString sought = text(list_.typed()), typed = list_.searchEnded ? QString() : sought;
    // A space marks only while nothing is being sought, since otherwise it may belong to the text.
    if (event.key() == Qt::Key_Space && list_.marks && typed.isEmpty()) {
        mark(list_.rows().row());
        return true;
    }
    if (event.key() == Qt::Key_Backspace) {
        // Backspace shortens the old text even after the search has ended, so it uses sought and
        // not typed.
        search(sought.chopped(sought.isEmpty() ? 0 : 1));
        return true;
    }
    const QString more = event.text();
    if (more.isEmpty() || !more[0].isPrint()) return false;
    // Only the first character can open a cell; later ones lengthen the search.
    if (typed.isEmpty() && typeInto(more)) return true;
    search(typed + more);
    return true;
}

// Typing into a cell

int ListWidget::cellToType(int from, int step) const {
    // A start outside the columns gives -1 at once, which is how typeOn() learns that the row is
    // over.
    for (int i = from; i >= 0 && i < static_cast<int>(list_.columns.size()); i += step)
        if (list_.columns[static_cast<std::size_t>(i)].inPlace) return i;
    return -1;
}

bool ListWidget::typeInto(const QString& typed) {
    const int column = cellToType(0);
    if (column < 0 || list_.rows().row() < 0 || control.locked) return false;
    const bool figures = list_.columns[static_cast<std::size_t>(column)].picture.number();
    if (figures && !typed.isEmpty() && !typed[0].isDigit() && typed[0] != '-' && typed[0] != '.') return false;
    // True although no cell opens: the character is used up and must not start a search.
    if (const std::string why = list_.refusal ? list_.refusal() : ""; !why.empty()) {
        message(why);
        return true;
    }
    begin(column, typed);
    return true;
}

void ListWidget::begin(int column, const QString& typed) {
    // The same hindrances as in typeInto(), but without a message.
    if (list_.rows().row() < 0 || control.locked || (list_.refusal && !list_.refusal().empty())) return;
    open(column, typed);
}

void ListWidget::open(int column, const QString& typed) {
    const ListColumn& by = list_.columns[static_cast<std::size_t>(column)];
    // Scrolling comes first because the editor is placed by cell(), which depends on top_.
    reveal();
    editing_ = column;
    editor_.setFont(look::font());
    editor_.setAlignment(by.picture.number() ? Qt::AlignRight : Qt::AlignLeft);
    editor_.setMaxLength(by.field.isText() && by.field.width ? by.field.width : 32767);  // a figure is never cut
    // The records hold the highlighted row, so the field gives its present value; selected as a
    // whole, it is replaced by the first character.
    editor_.setText(typed.isEmpty() ? text(by.picture.show(by.field.read())) : typed);
    if (typed.isEmpty()) editor_.selectWhole();
    editor_.setGeometry(cell(list_.rows().row(), column).adjusted(7, 3, -7, -3));
    editor_.show();
    editor_.setFocus(Qt::OtherFocusReason);
    update();
}

// Closes the cell without storing; accept() takes the value out before it calls this.
void ListWidget::end() {
    editing_ = -1;
    editor_.hide();
    update();
}

bool ListWidget::typed() const { return editing_ >= 0; }

void ListWidget::revert() {
    if (editing_ >= 0) end();
}

// Without a text the cell closes; a text is put back only into a cell that is still open.
void ListWidget::goBackTo(const std::optional<QString>& typing) {
    if (!typing) return revert();
    if (editing_ >= 0) editor_.setText(*typing);
}

/** False: what was typed is refused, and the highlight stays, so that the right value reaches the same row. */
bool ListWidget::accept() {
    if (editing_ < 0) return true;
    const ListColumn& column = list_.columns[static_cast<std::size_t>(editing_)];
    qv::Value value;
    if (const std::string typed = editor_.text().toStdString();
        !qv::readTyped(typed, column.picture, column.field, value)) {
        handle(control, [&] { message(qv::whyRefused(typed, column.picture, column.field)); });
        editor_.selectWhole();  // what is typed next replaces it
        return false;
    }
    // Text and column are kept aside, because end() clears editing_ and the cell may have to open
    // again.
    const QString typed = editor_.text();
    const int place = editing_;
    bool stays = false, again = false;
    end();
    handle(control, [&] {
        try {
            stays = list_.put(column, value);
        } catch (const qv::DbError& error) {
            // The cell opens again, also where the list would search for what is typed next
            again = error.kind == qv::Fail::lost || (control.typesInto && error.kind != qv::Fail::gone);
            // Rethrown for handle(); stays is still false, as put() did not return.
            throw;
        }
    });
    if (!stays) control.window.refusalRead = InputFilter::get().clock();
    // If put() merely refuses, the cell stays closed, and the false answer tells the caller to
    // stay on the row.
    if (!again) return stays;
    open(place, typed);
    editor_.selectWhole();
    return false;
}

/** Enter, Tab and the arrows do what the list was told; Esc leaves the row as it was. */
bool ListWidget::editKey(QKeyEvent& event) {
    const int column = editing_, key = keyOf(event) & ~(ui::key::Shift | ui::key::Ctrl);
    // Qt's special keys begin at Key_Escape, so smaller codes are characters.
    if (key & ui::key::Alt && event.key() < Qt::Key_Escape) return !accept();  // stored, and the letter is the window's
    const bool enter = key == Qt::Key_Return, tab = key == Qt::Key_Tab || key == Qt::Key_Backtab;
    const bool arrow = key == Qt::Key_Up || key == Qt::Key_Down, back = key == Qt::Key_Up || key == Qt::Key_Backtab;
    if (key == Qt::Key_Escape) {
        end();
        return true;
    }
    if (!enter && !tab && !arrow) {
        editor_.event(&event);
        return true;
    }
    const CellKey meaning = enter ? list_.keys.enter : tab ? list_.keys.tab : list_.keys.arrows;
    if (meaning == CellKey::drops) {
        end();
        return true;
    }
    if (!accept()) return true;
    if (meaning == CellKey::stores) return true;
    if (meaning == CellKey::typesOn && !arrow) {
        typeOn(column, back);
        return true;
    }
    // Reached by the keys that change the row; arrows that type on then open the same column in
    // the new one.
    moveKey(back ? Qt::Key_Up : Qt::Key_Down);
    if (meaning == CellKey::typesOn) begin(column, {});
    return true;
}

/** Goes on typing in the next or the previous cell, which may be in another row. */
void ListWidget::typeOn(int column, bool back) {
    const int step = back ? -1 : 1;
    // With columns 1 and 3 typed into, going on from 3 finds nothing, moves a row down and opens
    // 1; going back from 1 opens 3 of the row above.
    int next = cellToType(column + step, step);
    if (next < 0) {
        move(list_.rows().row() + step);
        next = cellToType(back ? static_cast<int>(list_.columns.size()) - 1 : 0, step);
    }
    begin(next, {});
}

// The mouse

bool ListWidget::onIcon(const Cell& cell) const {
    return list_.iconPressed && cell.column >= 0 && !list_.columns[static_cast<std::size_t>(cell.column)].field;
}

void ListWidget::mousePressEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (!accept()) {  // what was typed belongs to the row that is highlighted now
        const std::int64_t row = at(point).row;
        // A click that leads to no other row leaves things as accept() left them, with the
        // highlight in place.
        if (row == list_.rows().row() || !list_.rows().kept(row)) return;
        revert();  // who clicks on another row types there next
    }
    // from_ is the x that sideways movement is measured from. dragged_ holds a column, a place
    // within the handle or a y position, according to drag_.
    from_ = point.x();
    // Borders lie within the headings and are tested first, or the press would sort instead.
    if (const int border = borderAt(point); border >= 0) {
        drag_ = Drag::width, dragged_ = border;
    } else if (headings().contains(point)) {
        for (int i = 0; i < static_cast<int>(widths_.size()); ++i)
            if (cell(top_, i).left() <= point.x() && point.x() <= cell(top_, i).right()) return sortBy(i);
    } else if (point.y() > body().bottom()) {
        if (hidden_) drag_ = Drag::sideBar;
    } else if (point.x() > body().right()) {
        // Dragging the bar translates into row numbers, which have to be real ones.
        if (!list_.rows().numbered()) handle(control, [this] { list_.rows().count(); });
        if (const QRect handle = bar(); handle.isValid()) {
            if (point.y() < handle.top() || point.y() > handle.bottom())
                scrollTo(top_ + (point.y() < handle.top() ? -page() : page()));
            // scrollTo() may have moved the handle, so its top is asked again.
            drag_ = Drag::bar, dragged_ = point.y() - bar().top();
        }
    } else if (const Cell cell = at(point); cell.row >= 0 && list_.rows().kept(cell.row)) {
        // The row is highlighted first, since the icon, the branch and the cell to type into all
        // refer to the highlight.
        move(cell.row);
        if (list_.marks && (cell.column < 0 || list_.clickMarks)) return mark(cell.row);
        if (onIcon(cell)) return handle(control, list_.iconPressed);
        if (Tree* tree = list_.rows().tree(); tree && cell.column == 0 && tree->branches(list_.rows().place().rid)) {
            const QRect r = this->cell(cell.row, 0);
            const int x = r.left() + 20 * tree->level(list_.rows().place().rid);
            // At level 2 a press within the first 44 pixels of the cell counts as one on the
            // arrow.
            if (point.x() < x + 4) {
                branchKey(tree->isOpen(list_.rows().place().rid) ? Qt::Key_Left : Qt::Key_Right);
                return void();
            }
        }
        if (cell.column >= 0 && list_.columns[static_cast<std::size_t>(cell.column)].inPlace) {
            begin(cell.column, {});
            editor_.pressedOnParent(*event);
        }
        dragged_ = point.y();
        if (control.window.touch) drag_ = Drag::finger;
        if (!list_.drag.empty()) drag_ = Drag::row;
    } else if (control.window.touch) {
        dragged_ = point.y();
        drag_ = Drag::finger;
    }
}

void ListWidget::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (drag_ == Drag::width) {
        ListColumn& column = list_.columns[static_cast<std::size_t>(dragged_)];
        // Each event adds the step since the last: a width of 100 with the pointer going from 300
        // to 312 becomes 112, and 40 is the least.
        column.width = std::max(least, widths_[dragged_] + point.x() - from_);
        from_ = point.x();
        layColumns();
        update();
    } else if (drag_ == Drag::bar) {
        const int travel = body().height() - 6 - bar().height();
        // The grip within the handle is subtracted, and the divisor is at least 1 where the handle
        // fills its strip.
        const double part =
            std::clamp((point.y() - dragged_ - body().top() - 3) / std::max(1.0, double(travel)), 0.0, 1.0);
        scrollTo(static_cast<std::int64_t>(part * double(list_.rows().known() - page()) + 0.5));
    } else if (drag_ == Drag::sideBar) {
        // With 400 pixels in sight and 100 hidden, 10 pixels of the handle scroll the columns by
        // 12.
        scrollSideways((point.x() - from_) * (body().width() + hidden_) / std::max(1, body().width()));
        from_ = point.x();
    } else if (drag_ == Drag::finger) {
        followFinger(point);
    } else if (drag_ == Drag::row) {
        // Until the pointer has gone far enough, the press may still be a mere click.
        if (std::abs(point.y() - dragged_) + std::abs(point.x() - from_) < QApplication::startDragDistance()) return;
        // The old and the new target are both painted again, as the ring goes from one to the
        // other.
        if (target_) target_->update();
        target_ = target(point);
        setCursor(target_ ? Qt::DragCopyCursor : Qt::ForbiddenCursor);
        if (target_) target_->update();
    } else {
        setCursor(borderAt(point) >= 0 ? Qt::SplitHCursor : Qt::ArrowCursor);
    }
}

/** Up and down row by row. Sideways it moves in steps too, so that a finger that strays a little does not. */
void ListWidget::followFinger(const QPoint& point) {
    if (const int rows = (dragged_ - point.y()) / rowHeight()) {
        // At 48 pixels a row, 110 pixels upward scroll 2 rows and leave 14 for the next event.
        dragged_ -= rows * rowHeight();
        from_ = point.x();
        scrollTo(top_ + rows);
    } else if (std::abs(from_ - point.x()) >= rowHeight()) {
        scrollSideways(std::exchange(from_, point.x()) - point.x());
    }
}

void ListWidget::mouseReleaseEvent(QMouseEvent*) {
    const Drag drag = std::exchange(drag_, Drag::none);
    if (drag == Drag::width) list_.remember();
    if (drag != Drag::row) return;
    setCursor(Qt::ArrowCursor);
    if (ListWidget* to = std::exchange(target_, nullptr)) {
        to->update();
        for (const auto& [kind, dropped] : to->list_.drops)
            if (kind == list_.drag) return handle(to->control, dropped);
    }
}

ListWidget* ListWidget::target(const QPoint& point) const {
    // The innermost other list decides: if it does not take this kind, lists around it are not
    // asked.
    for (QWidget* under = window()->childAt(mapTo(window(), point)); under; under = under->parentWidget())
        if (auto* list = dynamic_cast<ListWidget*>(under); list && list != this)
            return std::ranges::any_of(list->list_.drops, [&](const auto& drop) { return drop.first == list_.drag; })
                       ? list
                       : nullptr;
    return nullptr;
}

void ListWidget::mouseDoubleClickEvent(QMouseEvent* event) {
    const Cell cell = at(event->position().toPoint());
    // Away from the rows a double click is just another press, so quick clicks on a bar or a
    // heading count.
    if (cell.row < 0 || !list_.rows().kept(cell.row)) return mousePressEvent(event);
    if (list_.clickMarks || onIcon(cell)) return;  // its first click has marked the row, or opened it
    if (list_.marks && cell.column < 0) return mark(cell.row);
    pressed(control);
}

void ListWidget::wheelEvent(QWheelEvent* event) {
    // Accepted in any case, or the event would go on to the parent widget.
    event->accept();
    if (!accept()) return;
    if (event->angleDelta().x()) return scrollSideways(-event->angleDelta().x() / 2);
    // A notch of 120 gives 3, and turning the wheel towards the user is negative.
    const int notches = event->angleDelta().y() / 40;  // three rows a notch
    if (notches < 0 && list_.rows().counted() && top_ + page() >= list_.rows().known()) return;
    scrollTo(top_ - notches);
}

void ListWidget::resizeEvent(QResizeEvent*) {
    layColumns();
    row_ = -1;  // the highlighted row stays in sight
    // The call waits for the event loop, and Qt drops it if the widget is gone by then.
    QTimer::singleShot(0, this, [this] { handle(control, [] {}); });
}

void ListWidget::focusChanged() {
    // Losing the focus drops what was typed; it is not stored here.
    if (!control.focused && editing_ >= 0) end();
    update();
}

/** Shows the whole text of a cut cell as a tip. */
bool ListWidget::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return Widget::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const Cell found = at(help->pos());
    const Line* line = found.row >= 0 && found.column >= 0 ? list_.rows().kept(found.row) : nullptr;
    const QString whole = line ? text(line->cells[static_cast<std::size_t>(found.column)]) : QString();
    // The font has to match the one in paintCell(), or bold rows would be measured too narrow.
    const QFont& font = look::font(look::textSize, line && line->style.bold ? look::semibold : look::regular);
    if (whole.isEmpty() || look::width(whole, font) <= widths_[std::max(0, found.column)] - 2 * look::cellEdge)
        return Widget::event(event);
    QToolTip::showText(help->globalPos(), whole, this);
    return true;
}

}  // namespace ui
