/*
 * Stands between a database view, or rows held in memory, and the widget that shows them, and
 * looks after the order, search, totals, marks and typed cells of a list. The procedure of a
 * window describes the list through the List methods at the end, which fill a ListState; settings
 * of a column go to the one added last. The first call of rows() or show() opens the list, with
 * the order and widths remembered for it. Before that, again() and reload() do nothing, so orders
 * and conditions can be set in any sequence while the window is described.
 */
#include "runtime/windows/lists/list.h"

#include <algorithm>
#include <charconv>
#include <sstream>

#include "runtime/store/records.h"
#include "runtime/windows/list_orders.h"

namespace ui {

using namespace std::string_view_literals;

/** Capitals without their accents, which a hurried hand leaves out. */
static QString unaccented(std::string_view text) {
    QString letters = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).toUpper();
    // Form D splits an accented letter into the letter and a mark, and the marks are then dropped:
    // "García" and "garcia" both give GARCIA.
    letters = letters.normalized(QString::NormalizationForm_D);
    return letters.removeIf([](QChar letter) { return letter.isMark(); });
}

void ListState::format(Line& line) const {
    if (style) style(line.style);  // first: it may work out values that columns show
    line.cells.reserve(columns.size());
    // A column without a field still gets an empty cell, because fits() finds the cell of a column
    // by the same index.
    for (const auto& column : columns) line.cells.push_back(column.field ? cell(column) : std::string());
}

std::string ListState::cell(const ListColumn& column) {
    const qv::Value value = column.field.read();
    if (column.tick) return value.empty() ? "" : "Sí";
    // Values are compared as text. One that matches no choice falls through to the picture, which
    // words() has emptied.
    for (const Choice& choice : column.words)
        if (choice.value.asText() == value.asText()) return choice.text.text;
    return column.picture.show(value);
}

ListModel& ListState::rows() {
    if (!opened_) {
        // Set before anything is read, so that a hook that asks for the rows meanwhile gets the
        // model and does not open the list a second time.
        opened_ = true;
        recall();
        rows_.restart();
    }
    return rows_;
}

void ListState::show() {
    const bool opens = !std::exchange(opened_, true);
    if (opens) recall();
    // Noted before the view restarts, and handed to the model afterwards, so that the list can
    // come up at the record the view stood on.
    const qv::Position place = view.here();
    view.restart();  // a searched or sorted list has numbered its rows
    rows_.goAnew(place, opens);
}

/** In another order a list begins at its top, but the lines of a document keep their highlight. */
void ListState::again() {
    // Nothing has been read yet; the opening takes the order and conditions as they are by then.
    if (!opened_) return;
    if (sortsForNow)
        rows_.reload();
    else
        rows_.restart();
}

// Forgets which heading sorts but leaves the order of the view alone, since sort() with a key has
// just set it.
void ListState::restart() {
    sorted_ = -1;
    again();
}

void ListState::reload() {
    if (!opened_) return;
    rows_.reload();
    // A row below 0 means the list is empty, and the order of a heading ends there. sort() comes
    // back to rows_.reload() through again(), not to this method, so it does not go round in
    // circles.
    if (sortsForNow && sorted_ >= 0 && rows_.row() < 0) sort(-1, false);
}

/** A row in memory is meant by its place there, wherever the order has put it. */
void ListState::go(int row) {
    ListModel& rows = this->rows();
    // Without a store a negative row means the far end. With one, rid counts the rows in memory
    // from 1: row 0 is rid 1, and a negative row becomes rid count(), the one put there last.
    if (!store) return rows.go(row < 0 ? INT64_MAX : row);
    qv::Position place;
    place.rid = row < 0 ? rows.count() : row + 1;
    rows.go(place);
}

void ListState::search(const std::string& text) {
    // Kept so that follow(), which compares the locator with it, does not search for the same text
    // again.
    typed_ = text;
    if (locator) locator.write(text);
    if (!text.empty()) locate(text);
    if (servesField && !control_.window.unknownCode) control_.window.unknownCode.emplace();
}

void ListState::locate(const std::string& typed) {
    ListModel& rows = this->rows();
    const void* const leading = view.leading().data;
    const auto column = std::ranges::find(columns, leading, [](const ListColumn& c) { return c.field.data; });
    // Spellings count only while the field that leads the order is shown in a column that has
    // them; otherwise the text is searched as typed.
    if (!leading || column == columns.end() || !column->spellings) return rows.locate(typed);
    const std::vector<std::string> spellings = column->spellings(typed);
    // Stops at the first spelling that some row begins with, so their order matters. When none is
    // found, the usual one is located instead, so the hook must return at least one.
    if (std::ranges::none_of(spellings, [&](const std::string& one) { return rows.goToBeginning(one); }))
        rows.locate(spellings.front());
}

/** The field above the list searches while it is being typed into. */
bool ListState::follow() {
    if (!locator) return false;
    for (const auto& control : control_.window.controls)
        if (control->variable.data == locator.data && control->widget && control->widget->typed())
            locator.write(control->widget->shown().toStdString());  // the field keeps a blank before the next word
    const std::string now = locator.read().asText();
    if (now == typed_) return false;
    // An emptied field passes through here too, so that typed_ follows it, but the result is true
    // only when there was text to search for.
    search(now);
    return !now.empty();
}

void ListState::clearTyped() {
    // Both go together: text left in the locator would look newly typed to follow().
    typed_.clear();
    if (locator) locator.clear();
}

// Tells whether the highlighted row is the one meant by the text typed on the list or, when there
// is none, by the code. It fits when a cell, or the field leading the order, begins with what is
// wanted in one of its spellings.
bool ListState::fits(const std::string& code) {
    const bool sought = !typed_.empty();
    if (!sought && control_.typesInto && !control_.typesInto->variable.empty()) return true;  // only such rows are left
    const std::string wanted(qv::clip(sought ? typed_ : code));
    const Line* const line = rows().line(rows().row());
    // Without a row, a text or with a * in it there is nothing to compare, and that counts as
    // fitting.
    if (!line || wanted.empty() || wanted.find('*') != std::string::npos) return true;
    std::vector<std::string> spellings{wanted};
    for (const ListColumn& column : columns)
        if (column.spellings) std::ranges::copy(column.spellings(wanted), std::back_inserter(spellings));
    const auto begins = [&](const std::string& text) {
        const auto with = [&](const std::string& one) { return unaccented(text).startsWith(unaccented(one)); };
        return std::ranges::any_of(spellings, with);
    };
    // The order matters only for what was typed on the list. For a code it stays empty, and the
    // cells alone decide.
    const qv::Variable leading = sought ? view.leading() : qv::Variable();
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const qv::Variable& field = columns[i].field;  // no amount is meant by a code
        // The first column, text columns and the one leading the order are compared. So 12 does
        // not fit a row merely because its price, further right, is 12.50.
        if ((i == 0 || field.isText() || field.data == leading.data) && begins(line->cells[i])) return true;
    }
    if (!leading) return false;
    qv::Value value;  // a date can be typed in other ways than it is shown
    if (!leading.isText() && qv::Picture(leading.picture()).read(wanted, value) &&
        value.asText() == leading.read().asText())
        return true;
    return begins(leading.read().asText());  // some orders have no column
}

void ListState::sort(int column, bool descending) {
    sorted_ = column, descending_ = descending;
    if (column < 0) {
        view.order(std::string());
    } else if (std::string order = columns[static_cast<std::size_t>(column)].order; order.empty()) {
        // A column without an order of its own is sorted by its field.
        view.sort({{columns[static_cast<std::size_t>(column)].field, descending}});
    } else {
        // Turns each sign round, so "+NAME-DAY" becomes "-NAME+DAY". A field without a sign would
        // keep its direction.
        if (descending)
            for (char& c : order) c = c == '+' ? '-' : c == '-' ? '+' : c;
        view.order(order);
    }
    again();
}

void ListState::sort(qv::KeyNo own) {
    view.order(own);
    restart();
}

void ListState::sort(qv::Variable field) {
    const auto column = std::ranges::find(columns, field.data, [](const ListColumn& c) { return c.field.data; });
    // Goes through the column where there is one, so that its own order is used and its heading
    // counts as the sorting one.
    if (column != columns.end()) return sort(static_cast<int>(column - columns.begin()), false);
    sorted_ = -1;
    view.sort({{field, false}});
    again();
}

/** Stores the sorting column and the dragged widths, as in "2- 120 0 80". "-" means descending, and 0 none. */
void ListState::remember() const {
    // Columns are stored from 1, so that 0 can mean none. An order that is only for now is never
    // stored.
    std::string text = sortsForNow ? "0" : std::to_string(sorted_ + 1) + (descending_ ? "-" : "");
    for (const auto& column : columns) text += ' ' + std::to_string(column.width);
    ui::remember(control_.window, name(), text);
}

void ListState::recall() {
    std::istringstream text(remembered(control_.window, name()));
    std::string order;
    if (!(text >> order)) return;
    int column = 0;
    // Reading stops at the "-", so "2-" gives 2, and the last character tells the direction
    // further down.
    std::from_chars(order.data(), order.data() + order.size(), column);
    std::vector<int> widths;
    for (int width = 0; text >> width;) widths.push_back(width);
    if (widths.size() != columns.size()) return;  // the list has changed since
    for (std::size_t i = 0; i < widths.size(); ++i) columns[i].width = std::clamp(widths[i], 0, 2000);
    if (!sortsForNow && column > 0 && column <= static_cast<int>(columns.size()) &&
        columns[static_cast<std::size_t>(column - 1)].field)
        sort(column - 1, order.back() == '-');
}

/** A window's lists are told apart by their number. */
std::string ListState::name() const {
    // Counts the lists added before this one, so the second is "Lista_2". Putting a new list in
    // front of others shifts their names, and with them what is remembered for each.
    int number = 1;
    for (const auto& control : control_.window.controls) {
        if (control.get() == &control_) break;
        number += control->list != nullptr;
    }
    return "Lista_" + std::to_string(number);
}

void ListState::add() {
    added_ = rows().reads();  // also when it fails: told once
    rows_.count();
    // Noted again, since counting may itself have read rows and the totals would then seem out of
    // date.
    added_ = rows_.reads();
    std::vector<std::string> fields;
    for (const auto& column : columns)
        if (column.sum) fields.push_back(column.summed);
    if (fields.empty()) return;
    // The sums come in the order of the fields, so the loop below must pick the same columns as
    // the one above.
    const auto sums = view.sums(fields);
    auto sum = sums.begin();
    for (const auto& column : columns)
        if (column.sum) column.sum.write(*sum++);
}

bool ListState::put(const ListColumn& column, const qv::Value& value) {
    // A copy of the record as it was before the typed value goes in, to put back if the database
    // is lost.
    const auto before = record ? record->table().make() : nullptr;
    if (record) qv::copyFields(*record, *before);
    column.field.write(value);
    bool stays = true;
    try {
        // Runs with the new value in the field but before it is stored. Returning false does not
        // prevent storing, it is only passed on to the caller; throwing does.
        if (column.accepted) stays = column.accepted();
        // The store takes rows from 0 while rid counts from 1, so rid 3 is stored as row 2.
        if (store)
            store(static_cast<int>(rows_.place().rid) - 1);
        else if (record)
            qv::update(*record);
    } catch (const qv::DbError& error) {
        if (record && error.kind == qv::Fail::lost)
            qv::copyFields(*before, *record);  // nothing can be read now, and what was read stays on the screen
        else
            rows_.reload();  // the row as it is stored
        throw;
    } catch (...) {
        rows_.reload();
        throw;
    }
    rows_.reload();
    return stays;
}

bool ListState::marked(std::int64_t row) const {
    // Marks hold the rid and not the place on the screen, so they stay with their rows when the
    // order changes.
    return marks && std::ranges::find(*marks, rows_.placeOf(row).rid) != marks->end();
}

void ListState::mark(std::int64_t row) {
    const std::int64_t id = rows_.placeOf(row).rid;
    if (!id || !marks) return;
    // Takes the mark away if there was one, and otherwise adds it. A rid of 0 is no row and was
    // turned away above.
    if (!std::erase(*marks, id)) marks->push_back(id);
}

// Gives null when no list in the window of these tabs is ordered by them.
ListState* listOrderedBy(const ControlState& tabs) {
    const auto& controls = tabs.window.controls;
    const auto ordered = [&](const auto& control) { return control->list && control->list->tabs == &tabs; };
    const auto found = std::ranges::find_if(controls, ordered);
    return found == controls.end() ? nullptr : (*found)->list.get();
}

// What the procedure of a window says

namespace {

ListColumn& last(ControlState& control) { return control.list->columns.back(); }

List& add(Window& window, qv::View& view) {
    ControlState& control = ui::add(window, Part::list);
    control.list = std::make_shared<ListState>(control, view);
    return control.handle;
}

}  // namespace

List& Window::list(qv::View& view) { return add(*this, view); }

List& Window::list(qv::Record& record, qv::KeyNo order) {
    auto view = std::make_unique<qv::View>(record, order);
    List& list = add(*this, *view);
    // Moving the pointer leaves the view itself where it is, so the state made from it above stays
    // valid, and the list now owns it.
    list.state().list->own = std::move(view);
    list.state().list->record = &record;
    return list;
}

List& Window::list(std::unique_ptr<qv::View> view, Hook<void(int)> store) {
    // The view has to be used before it is moved into the list, as the pointer is empty
    // afterwards.
    List& list = add(*this, *view);
    list.state().list->own = std::move(view);
    list.state().list->store = std::move(store);
    return list;
}

void orderedBy(List& list, const Control& tabs) { list.state().list->tabs = &tabs.state(); }

List& List::column(Label heading, qv::Variable field, Label picture) {
    ListColumn column;
    column.heading = heading;
    column.field = field;
    column.picture = picture.empty() ? field.picture() : std::string(picture);
    // The comparison gives 0 or 1, so the letter looked at is the first one, or the one after a
    // leading @.
    if (field.isText() && "sS"sv.find(column.picture.text()[column.picture.text()[0] == '@']) != std::string::npos) {
        column.characters = column.picture.width();  // the whole text, cut off by the width on the screen
        column.picture = {};
    }
    state_->list->columns.push_back(std::move(column));
    return *this;
}

List& List::width(int characters) {
    last(*state_).characters = characters;
    return *this;
}
List& List::orderBy(Label fields) {
    last(*state_).order = fields;
    return *this;
}

List& List::inPlace(Hook<bool()> accepted) {
    last(*state_).inPlace = true;
    last(*state_).accepted = std::move(accepted);
    return *this;
}

List& List::total(qv::Variable sum, Label field) {
    ListState& list = *state_->list;
    ListColumn& column = list.columns.back();
    column.sum = sum;
    column.summed = field;
    // Without a field to add up, the value of the column gets a name in the view, such as
    // "COLUMNA3" for the third, and is summed under that. Its field must be set by then.
    if (field.empty()) {
        column.summed = "COLUMNA" + std::to_string(list.columns.size());
        list.view.name(column.summed, column.field);
    }
    return *this;
}

List& List::tick() {
    last(*state_).tick = true;
    last(*state_).picture = {};
    // Wide enough for the "Sí" that cell() returns.
    return width(2);
}

List& List::words(std::vector<Choice> choices) {
    ListColumn& column = last(*state_);
    column.picture = {};
    // Only widens the column for its longest word; a greater width set before stays.
    for (const Choice& choice : choices)
        column.characters = std::max(column.characters, static_cast<int>(choice.text.text.size()));
    column.words = std::move(choices);
    return *this;
}

List& List::marks(std::vector<std::int64_t>& chosen) {
    // Only the address is kept, so the vector must live as long as the list.
    state_->list->marks = &chosen;
    return *this;
}
List& List::row(Hook<void(Style&)> style) {
    state_->list->style = std::move(style);
    return *this;
}
List& List::moved(Hook<void()> handler) {
    state_->list->moved = std::move(handler);
    return *this;
}
List& List::locate(qv::Variable typed) {
    state_->list->locator = typed;
    return *this;
}
List& List::typesInto(Control& field) {
    // When this field is filled and nothing was typed on the list, fits() accepts the row without
    // comparing.
    state_->typesInto = &field.state();
    return *this;
}
List& List::levels(qv::Variable level) {
    state_->list->levels(level);
    return *this;
}
List& List::rows(int least) {
    state_->rows = least;
    return *this;
}
List& List::empty(Label text) {
    state_->list->nothing = text;
    return *this;
}
List& List::drag(Label kind) {
    state_->list->drag = kind;
    return *this;
}

List& List::drop(Label kind, Hook<void()> dropped) {
    state_->list->drops.emplace_back(std::string(kind), std::move(dropped));
    return *this;
}

List& List::where(Label slot, Label condition) {
    state_->list->view.where(std::string(slot), std::string(condition));
    // An open list is read anew at once, from the top unless it keeps its highlight; one not yet
    // opened just keeps the condition.
    state_->list->again();
    return *this;
}

void List::reload() { state_->list->reload(); }

void List::restart() { state_->list->restart(); }

void List::go(int row) { state_->list->go(row); }

void List::show() { state_->list->show(); }

int List::row() const {
    const ListState& list = *state_->list;
    const ListModel& rows = state_->list->rows();
    // For the rows of a record this is the place on the screen, otherwise the place behind the
    // rid: rid 5 gives 4, however the list is sorted. It is negative when no row is highlighted.
    return static_cast<int>(list.record || rows.row() < 0 ? rows.row() : rows.place().rid - 1);
}

// Asking opens the list, so it already reads rows.
bool List::any() const { return state_->list->rows().row() >= 0; }
std::int64_t List::count() { return state_->list->rows().count(); }
qv::View& List::view() { return state_->list->view; }

}  // namespace ui
