/*
 * Runs the windows that list a table's rows and the forms that edit one of them, working on a
 * record that the caller lends. A list's buttons go through edit, which rereads the highlighted
 * row, calls the form and then refreshes the list. A form keeps the values it began with, compares
 * against them when it merges or closes, and puts the record back if nothing was stored. Code
 * fields load the row behind a typed code into such a record, unless an open list or form has it
 * in use.
 */
#include "runtime/windows/browse.h"

#include <algorithm>
#include <cctype>
#include <mutex>
#include <set>

#include "runtime/store/lost_answer.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/list_orders.h"
#include "runtime/windows/list_rights.h"
#include "runtime/windows/lists/list.h"
#include "runtime/windows/panel.h"

namespace ui {
namespace {

/** The two fields that people know a row by: its code, and the first text after it that is no other code. */
struct Names {
    // Column numbers within the table; name stays -1 when no column qualifies.
    int code = 0, name = -1;
};

// The code is the last part of the primary key, because the parts before it only say within what
// the code counts; without a primary key it is column 0. The search for the name starts behind the
// code and passes over numbers, memos and columns whose name begins with "COD".
Names namesOf(const qv::Table& table) {
    const qv::Key* key = table.primary();
    Names names{key ? key->parts.back().column : 0, -1};
    for (int i = names.code + 1; i < static_cast<int>(table.columns.size()) && names.name < 0; ++i)
        if (const qv::Column& column = table.columns[static_cast<std::size_t>(i)];
            column.kind == qv::Kind::text && !std::string_view(column.name).starts_with("COD"))
            names.name = i;
    return names;
}

qv::Variable codeOf(const qv::Record& row) { return row.field(namesOf(row.table()).code); }

/**
 * Marks a record as in use by a list or form, so that a code field of a window below does not load its own row into
 * it.
 */
class Lent {
  public:
    // The record is known by its address, so it must stay where it is while this object lives.
    explicit Lent(const qv::Record& row) : row_(&row) {
        const std::lock_guard guard(lock_);
        all_.insert(row_);
    }
    ~Lent() {
        const std::lock_guard guard(lock_);
        // Erases one entry through its iterator. Erasing by value would drop all entries of this
        // record, also that of a list still open below its form.
        all_.erase(all_.find(row_));
    }
    // A copy would erase in its destructor an entry that it never inserted.
    Lent(const Lent&) = delete;
    static bool is(const qv::Record& row) {
        const std::lock_guard guard(lock_);
        return all_.contains(&row);
    }

  private:
    const qv::Record* row_;
    static inline std::mutex lock_;  // reports open lists from their own threads
    // A multiset, because a list and the form it opens can lend the same record at once.
    static inline std::multiset<const qv::Record*> all_;
};

// Empty until setListRights is called, and then no list is restricted. As a local static it is
// built on first use, so it can be set during the start of the program too.
std::function<bool(const std::string&)>& listRights() {
    static std::function<bool(const std::string&)> mayMaintain;
    return mayMaintain;
}

constexpr const char* gone = "Otra estación borró este registro.";

std::string rowName(const qv::Record& row) {
    const Names names = namesOf(row.table());
    std::string text = show(row.field(names.code));
    if (names.name >= 0 && !row.field(names.name).empty()) text += ' ' + show(row.field(names.name));
    return text;
}

/** Reads the highlighted row as it is now. */
bool stillThere(List& rows, qv::Record& row) {
    if (qv::reread(row)) return true;
    message(gone);
    // The list would go on showing the deleted row until it is loaded again.
    rows.reload();
    return false;
}

/** Presses a button, unless it is hidden. */
void press(Control& button) {
    // Keys and the menu of a list lead here too, so a button that the window hides must also be
    // dead for them.
    if (button.state().visible) button.state().window.window.post(button);
}

/** Offers those of the buttons that are in sight, and presses the chosen one. */
void offer(std::initializer_list<Control*> buttons) {
    // Hidden buttons get no item, so the chosen number counts within this vector and not within
    // the arguments.
    std::vector<Control*> offered;
    std::string items;
    for (Control* button : buttons) {
        const ControlState& state = button->state();
        if (!state.visible) continue;
        // A tilde marks an item that cannot be chosen. An empty list may give
        // "&Agregar|~&Modificar|~&Borrar".
        items += (offered.empty() ? "" : "|") + std::string(state.enabled ? "" : "~") + state.caption;
        offered.push_back(button);
    }
    if (offered.empty()) return;
    // Items count from 1; 0 means that the menu was left without a choice.
    if (const int item = menu(items)) press(*offered[static_cast<std::size_t>(item - 1)]);
}

/** Alt reaches only the first of two captions with the same letter: the other one gets a letter that is free. */
void giveOwnLetter(std::string& caption, std::string& taken) {
    const auto letter = [](char c) { return static_cast<char>(std::tolower(static_cast<unsigned char>(c))); };
    // Only a to z qualify, which passes over spaces, digits and accented letters.
    const auto free = [&](char c) {
        return letter(c) >= 'a' && letter(c) <= 'z' && taken.find(letter(c)) == std::string::npos;
    };
    std::size_t at = caption.find('&');
    if (at == std::string::npos) return;
    // The mark is taken out first so that positions count letters only. With "a" taken, "&Agregar"
    // becomes "Agregar", whose first free letter is g: the result is "A&gregar", and g is taken
    // from then on.
    caption.erase(at, 1);
    if (taken.find(letter(caption[at])) != std::string::npos)
        at = static_cast<std::size_t>(std::ranges::find_if(caption, free) - caption.begin());
    // No letter is free: the caption stays without a mark.
    if (at == caption.size()) return;
    taken += letter(caption[at]);
    caption.insert(at, "&");
}

}  // namespace

// Each list asks at the start of its run, so a change affects the lists that run afterwards.
void setListRights(std::function<bool(const std::string&)> mayMaintain) { listRights() = std::move(mayMaintain); }

// Lists

Browse::Browse(Label title, Request request, qv::Record& row, qv::KeyNo order, const char* name)
    : Window(title, name),
      request_(request),
      row_(row),
      selects_(request == Request::Select),
      tabs_(option("Orden:", order_, {})),
      locator_(entry("", typed_, "s40")),
      wantedField_(entry("Buscar:", wanted_)),
      narrowed_(text("")),
      rows(list(row, order)),
      viewButton(command("&Consulta", [this] { edit(rows, row_, Request::View, form_); })),
      insertButton(command("&Agregar", [this] { edit(rows, row_, Request::Insert, form_); })),
      changeButton(command("&Modificar", [this] { edit(rows, row_, Request::Change, form_); })),
      deleteButton(command("&Borrar", [this] { edit(rows, row_, Request::Delete, form_); })),
      searchButton(command("Buscar", [this] { asking_ = true, refresh(), focus(wantedField_); })),
      selectButton(command("S&eleccionar",
                           [this] {
                               // Closes only with a row that still exists, read afresh, so the
                               // caller gets its current fields.
                               if (stillThere(rows, row_)) close(true);
                           })),
      exitButton(cancel("&Salir")) {
    // Several controls start hidden and are brought out by the call that gives them a purpose: the
    // tabs by order, the locator by its caption, the search by its field, the view button by
    // consults.
    tabs_.hidden();
    locator_.wide().size(160).hidden().showIf([this] { return !asking_; });  // the other one takes its place
    locator_.tip("Indique el valor a buscar.");
    wantedField_.wide().size(160).showIf([this] { return asking_; });
    // Reminds the user that rows are missing from the list; the pattern "*" keeps them all and
    // needs no reminder.
    narrowed_.tone(Tone::accent)
        .captionFrom([this] { return "Solo los que coinciden con «" + pattern_ + "». F2 busca otros."; })
        .showIf([this] { return !asking_ && !pattern_.empty() && pattern_ != "*"; });
    searchButton.icon("search").tip("Permite buscar por descripción.|[F2]").hidden();
    viewButton.icon("eye").tip("Ver registro").hidden();
    insertButton.icon("plus").tip("Agregar un registro");
    changeButton.icon("pencil").tip("Modificar el registro");
    deleteButton.icon("trash-2").tip("Eliminar un registro");
    selectButton.tip("Seleccionar un registro");
    exitButton.tip("Cierra la ventana");
    rows.rows(13);
}

// Ties the typed text to the list and brings the entry into sight. Enter and Down lead back to the
// rows.
Control& Browse::locator(Label caption) {
    rows.locate(typed_);
    for (const int key : {key::Enter, key::Down}) locator_.on(key, [this] { focus(rows); });
    return locator_.caption(caption).hidden(false);
}

Browse& Browse::order(Label tab, qv::KeyNo key, Label caption, Label condition) {
    // The number is taken before the order is added, so the first tab is 1; reorder subtracts 1
    // again.
    tabs_.state().choices.push_back({std::string(tab), static_cast<int>(orders_.size()) + 1});
    orders_.push_back({std::string(caption), std::string(condition), key});
    // The first order is the one the list opens with. Later ones only wait behind their tabs.
    if (orders_.size() == 1) {
        locator(caption);
        rows.where("orden", condition);
        tabs_.accepted([this] { reorder(); });
        if (condition.empty()) orderedBy(rows, tabs_);  // else they tell which rows there are
    }
    // One tab alone would offer no choice.
    tabs_.hidden(orders_.size() < 2);
    return *this;
}

// Needs order_ between 1 and the number of orders. The condition goes under its own name, apart
// from the "busqueda" of a search, so changing tabs keeps the search.
void Browse::reorder() {
    const Order& order = orders_[static_cast<std::size_t>(order_ - 1)];
    locator_.caption(order.caption);
    rows.view().where("orden", order.condition);
    // What was typed was meant for the former order and would point nowhere sensible in the new
    // one.
    rows.state().list->clearTyped();
    rows.state().list->sort(order.key);
    focus(rows);
}

Browse& Browse::search(qv::Variable field, Label tip) {
    searched_ = field;
    // The filter that match builds refers to the pattern by this name, so the text itself never
    // becomes part of the expression.
    rows.view().name("GLO:CAMPOINFO", pattern_);
    searchButton.hidden(false);
    rows.on(key::F2, [this] { post(searchButton); });
    wantedField_.tip(tip).on(key::Enter, [this] { searchFor(true); });
    // Leaving with these keys keeps the former pattern in force; only Enter applies a new one.
    for (const int leave : {key::Up, key::Down, key::Esc}) wantedField_.on(leave, [this] { searchFor(false); });
    return *this;
}

// Opens the list already narrowed to the text; a blank text leaves it whole. Orders must be
// declared before this call, as match looks through them for a fitting tab.
Browse& Browse::search(qv::Variable field, Label tip, std::string_view text) {
    search(field, tip);
    wanted_ = text;
    if (!wanted_.empty()) match();
    return *this;
}

/** Keeps the rows whose text matches, in the order of that text. A text alone finds what begins with it. */
void Browse::match() {
    // "perno" becomes "perno*", "*perno" becomes "*perno*", and a blank becomes "*", which stands
    // for all rows.
    std::string pattern(qv::clip(wanted_.str()));
    if (pattern.empty() || pattern.back() != '*') pattern += '*';
    if (pattern == "**") pattern = "*";
    // Written back so that the entry shows the pattern really used.
    wanted_ = pattern;
    pattern_ = pattern;
    explainNoRows();
    // The column is found by the address of the field, so the searched field must belong to this
    // list's record.
    const int column = row_.columnOf(searched_.data);
    const char* field = row_.table().columns[static_cast<std::size_t>(column)].name;
    rows.where("busqueda", pattern_ == "*" ? "" : "MATCH(" + std::string(field) + ",glo:campoinfo,17)");
    // A tab whose key ends in the searched column is preferred, because the tabs then show the
    // true order. Without one the list is sorted by the field itself.
    for (std::size_t i = 0; i < orders_.size(); ++i)
        if (const qv::KeyNo key = orders_[i].key;
            key.index >= 0 && row_.table().keys[key.index].parts.back().column == column)
            return order_ = static_cast<int>(i) + 1, reorder();  // the tabs tell the order
    rows.state().list->sort(searched_);
}

void Browse::searchFor(bool apply) {
    if (apply) match();
    rows.state().list->clearTyped();
    // Swaps the search entry for the locator again, whether or not a pattern was applied.
    asking_ = false;
    focus(rows);
}

// Empties the entry each time it is entered; otherwise the last pattern stands there for changing.
Browse& Browse::searchesAnew() {
    wantedField_.selected([this] { wanted_.clear(); });
    return *this;
}

// Offers the choice of a row also in a list not opened for selecting. Such a list still answers
// true however it is closed.
Browse& Browse::alwaysSelects() {
    selects_ = true;
    return *this;
}
Browse& Browse::consults() {
    viewButton.hidden(false);
    return *this;
}

void edit(List& rows, qv::Record& row, Request request, const Hook<bool(Request)>& form) {
    rows.state().window.window.focus(rows);
    // A new row needs none below it, so this works in an empty list. Every other request first
    // reads the row again, so that the form starts from what is stored.
    if (request == Request::Insert) {
        row.clear();
        rows.view().adopt();
    } else if (!stillThere(rows, row)) {
        return;
    }
    // After a stored row the record still holds it, and the list can go there. After a deletion or
    // an abandoned form there is no such row, so the list is just loaded again.
    if (form(request) && request != Request::Delete)
        rows.show();
    else
        rows.reload();
}

// Keys, menu and Enter all press the buttons instead of calling edit themselves, so hiding or
// disabling a button counts for each way in. The handlers keep references: the buttons must live
// as long as the list.
void maintain(List& rows, Control& add, Control& change, Control& remove) {
    rows.accepted([&change] { press(change); });
    rows.on(key::Insert, [&add] { press(add); }).on(key::Delete, [&remove] { press(remove); });
    for (Control* button : {&change, &remove}) button->enableIf([&rows] { return rows.any(); });
    rows.menu("", [&](int) { offer({&add, &change, &remove}); });
}

/** A list without rows tells how to add the first one, unless its window says something of its own. */
void Browse::tellHowToBegin() {
    // Comparing with the standard text shows whether the window set its own, which then stays.
    if (insertButton.state().hidden || rows.state().list->nothing != noRows) return;
    std::string caption = insertButton.state().caption;
    std::erase(caption, '&');
    whenEmpty_ = "«" + caption + "» pone el primero";
    explainNoRows();
}

// Does nothing before whenEmpty_ is set. A search with a given text calls match before run, so
// tellHowToBegin calls this once more.
void Browse::explainNoRows() {
    const bool narrowed = !pattern_.empty() && pattern_ != "*";
    if (!whenEmpty_.empty()) rows.empty(narrowed ? "Ninguno coincide" : whenEmpty_);
}

bool Browse::run() {
    const Lent lent(row_);
    const bool selecting = request_ == Request::Select, changes = form_ && request_ != Request::View;
    const auto some = [this] { return rows.any(); };
    // Without a form, or when only viewing, there is nothing to maintain.
    for (Control* button : {&insertButton, &changeButton, &deleteButton})
        if (!changes) button->hidden();
    // The rights are asked for only while a code is being selected. They take away changing and
    // deleting, while adding a missing row stays possible.
    if (changes && selecting && listRights() && !listRights()(state().name))
        for (Control* button : {&changeButton, &deleteButton}) button->hidden();
    maintain(rows, insertButton, changeButton, deleteButton);
    viewButton.enableIf(some);
    selectButton.enableIf(some).hidden(!selects_);
    // Must come after maintain, which made Enter change the row: here selecting, or else viewing,
    // takes that over.
    if (selects_) {
        selectButton.icon("check").main();
        rows.accepted([this] { press(selectButton); });
    } else if (changeButton.state().hidden) {
        rows.accepted([this] { press(viewButton); });
    }
    // Needs the buttons already hidden or shown, since it names the insert button only where there
    // is one.
    tellHowToBegin();

    auto& controls = state().controls;  // commands of the window's own stand before these two
    std::ranges::stable_partition(
        controls, [&](const auto& c) { return c.get() != &selectButton.state() && c.get() != &exitButton.state(); });
    std::string letters;
    giveOwnLetter(exitButton.state().caption, letters);  // the way out is the same everywhere
    // Hidden controls are passed over so that they use up no letters.
    for (const auto& control : controls)
        if (!control->hidden && control.get() != &exitButton.state()) giveOwnLetter(control->caption, letters);

    rows.on(key::BackTab, [this] { close(); });
    rows.state().list->servesField = selecting;
    // The record already holds the code that was typed in the field, so the list opens there.
    if (selecting) rows.show();
    focus(rows);

    const bool chosen = Window::run();
    // Left without a choice, the caller's record must not keep whichever row was highlighted last.
    if (!chosen) restore_();
    return selecting ? chosen : true;
}

// Forms

Form::Form(Label title, Request request, qv::Record& row, const char* name)
    : Window(title, name), request_(request), row_(row) {
    arrowsMove();
    alias(key::Ctrl + '\'', key::Ctrl + 'H');
}

// In the order of the columns, on which write and the comparisons rely.
std::vector<qv::Value> Form::values() const {
    std::vector<qv::Value> all;
    for (int i = 0; i < static_cast<int>(row_.table().columns.size()); ++i) all.push_back(row_.field(i).read());
    return all;
}

// An empty vector changes nothing; store uses this when it had no reason to keep a copy.
void Form::write(const std::vector<qv::Value>& values) {
    for (std::size_t i = 0; i < values.size(); ++i) row_.field(static_cast<int>(i)).write(values[i]);
}

/** A new row has its table's defaults, except where the caller gave something. */
void Form::begin() {
    if (request_ == Request::Insert) {
        // Copied first because prime overwrites the record. Only filled values return: with a
        // default of 1, a caller's 0 yields 1 and a caller's 3 stays 3.
        const std::vector<qv::Value> given = values();
        row_.prime();
        for (std::size_t i = 0; i < given.size(); ++i)
            if (!given[i].empty()) row_.field(static_cast<int>(i)).write(given[i]);
    }
    // Taken after the defaults, so a new row that nobody touched counts as unchanged.
    before_ = values();
}

namespace {

constexpr const char* changedAfterwards =
    "Este registro ya se había guardado cuando se perdió la conexión.|Lo que cambió después no está en él: ábralo de "
    "nuevo para cambiarlo.";

/** What all fields of a window hold, also those that are not of its row. */
std::vector<qv::Value> shownValues(const WindowState& state) {
    std::vector<qv::Value> all;
    for (const auto& control : state.controls)
        if (control->variable) all.push_back(control->variable.read());
    return all;
}

}  // namespace

/** Whatever the work is, a try that arrived although its answer got lost is not repeated. */
Control& Form::save(Label caption, Hook<bool()> work, Hook<void()> settle) {
    // Tells run not to add its own button for storing.
    saves_ = true;
    // The handler is mutable and its captures live between presses: one press notes a lost answer,
    // and the next finds out what became of it.
    auto accept = [this, work = std::move(work), settle = std::move(settle), lost = qv::LostAnswer(),
                   sent = std::vector<qv::Value>(), row = std::vector<qv::Value>()]() mutable {
        if (lost.arrived()) {
            const bool same = std::ranges::equal(shownValues(state()), sent, qv::rows::sameValue);
            // Back to the row as it was sent, because the user may since have changed the key by
            // which it is looked up.
            write(row);
            if (!lost.read(row_)) qv::get(row_);
            if (!same) message(changedAfterwards);
            answerLost_ = false;
            return stored_ = true;
        }
        try {
            return store(work, settle);
        } catch (const qv::DbError& error) {
            lost.note(error);
            // Taken after store has put the typed values back, so both copies hold the state that
            // the next press starts from.
            sent = shownValues(state()), row = values();
            throw;
        }
    };
    return Window::save(caption, std::move(accept)).tip("Acepta datos y cierra ventana");
}

Control& Form::cancel(Label caption) {
    cancels_ = true;
    return Window::cancel(caption).tip("Cancela operación");
}

Form& Form::titles(Label insert, Label change, Label view) {
    // Every request other than insert and change gets the title for viewing.
    title(request_ == Request::Insert ? insert : request_ == Request::Change ? change : view);
    return *this;
}

Form& Form::keyMayChange() {
    keyMayChange_ = true;
    return *this;
}
// The complaint appears as soon as the code is entered, and again if storing meets a duplicate.
// With empties the field refuses the value; otherwise the user is told and led back to it.
Form& Form::taken(Label complaint, bool empties) {
    taken_ = complaint;
    empties_ = empties;
    return *this;
}
// Only for the button that run adds; a window that calls cancel itself names its own.
Form& Form::leaves(Label caption) {
    leave_ = caption;
    return *this;
}
// The form then neither stores nor deletes: a true answer from run leaves that to the caller, with
// the record filled in.
Form& Form::waits() {
    waits_ = true;
    return *this;
}
Form& Form::asks(Label question) {
    question_ = question;
    return *this;
}
Form& Form::inUse(Label complaint) {
    inUse_ = complaint;
    return *this;
}
// Has an effect only when inserting: each stored row makes way for a new one until the user
// cancels.
Form& Form::stays() {
    stays_ = true;
    return *this;
}
Form& Form::asksToLeave() {
    asks_ = true;
    return *this;
}
// Takes the place of the plain removal; its database errors are reported in the same way.
Form& Form::deletes(Hook<bool()> work) {
    deletes_ = std::move(work);
    return *this;
}
Form& Form::keeps(Hook<std::string()> reason) {
    keeps_ = std::move(reason);
    return *this;
}

/** Stores the row and says what hinders it. False: the window stays open with what was typed. */
bool Form::store(const Hook<bool()>& work, const Hook<void()>& settle) {
    if (request_ == Request::View) return true;
    // Only settle makes a copy necessary, as it may change fields behind the user's back. On
    // failure they get back what was typed.
    const std::vector<qv::Value> typed = settle ? values() : std::vector<qv::Value>();
    if (settle) settle();
    // Checked after settle, so computed values must pass as well.
    if (const qv::Complaint complaint = qv::checkRecord(row_); complaint.refused()) {
        write(typed);
        return passes(complaint);
    }
    try {
        if (work) {
            if (!work()) return write(typed), false;
        } else if (!waits_) {
            if (request_ == Request::Insert)
                qv::insert(row_);
            else
                qv::update(row_);
        }
    } catch (const qv::DbError& error) {
        // Stays set over later tries until the row proves to be stored, since any of them may meet
        // the result of the lost one.
        answerLost_ |= error.kind == qv::Fail::lost;
        const bool known = error.kind == qv::Fail::changed || error.kind == qv::Fail::duplicate;
        // A repeated insert finds its own row as a duplicate, and a repeated update finds its own
        // change. If the stored row equals this one, the earlier try had succeeded.
        if (known && answerLost_ && isStored()) return stored_ = true;
        write(typed);
        // Other failures go on to the handler in save, which remembers a lost answer.
        if (!known) throw;
        if (error.kind == qv::Fail::changed) {
            merge();
            return false;
        }
        return passes({taken_.empty() ? error.what() : taken_, codeOf(row_)});
    }
    answerLost_ = false;
    return stored_ = true;
}

/** Whether an earlier try stored the row, and only its answer was lost. Then the row is the stored one. */
bool Form::isStored() {
    // Compared in a separate record, so that what was typed survives if the stored row is another.
    const auto stored = row_.table().make();
    qv::copyFields(row_, *stored);
    if (!qv::get(*stored)) return false;
    for (std::size_t i = 0; i < row_.table().columns.size(); ++i) {
        const qv::Value mine = row_.field(static_cast<int>(i)).read();
        // An inserted row may have gained values on the way: a column that is empty here and 57
        // there is no difference.
        const bool filledIn = request_ == Request::Insert && mine.empty();  // by the database
        if (!filledIn && !qv::rows::sameValue(mine, stored->field(static_cast<int>(i)).read())) return false;
    }
    answerLost_ = false;
    // Brings in those values that the database added.
    return qv::get(row_);
}

/** Refuses a value outside its range as soon as it is typed. */
bool Form::withinRange(const qv::Variable& field) const {
    // The whole row is checked, but a complaint about another field lets this one pass, as that
    // field may not be filled in yet. store checks everything again.
    const qv::Complaint complaint = qv::checkRecord(row_);
    return !complaint.isAbout(field) || ui::passes(complaint);
}

/** Makes the form ready for the next row after one was stored. */
bool Form::again() {
    // Must be kept before restore_ changes the record; run uses it to end on the last row stored.
    last_ = row_.rid;
    restore_();
    begin();
    focus(codeOf(row_));
    // As the answer to closing, false keeps the window open.
    return false;
}

/** Another station stored the row meanwhile: its values come in, except where this user typed others. */
void Form::merge() {
    // Saved before the record is read again, which overwrites it.
    const std::vector<qv::Value> mine = values();
    if (!qv::reread(row_)) return message(gone);
    std::string text = "Otra estación modificó este registro mientras tanto:";
    for (std::size_t i = 0; i < before_.size(); ++i) {
        const qv::Variable field = row_.field(static_cast<int>(i));
        const qv::Value stored = field.read();
        // Begun with 10: if the user left it, a stored 15 comes in. If the user typed 12, the 12
        // stays and the message names the 15.
        if (!qv::rows::sameValue(mine[i], before_[i])) {
            if (!qv::rows::sameValue(stored, before_[i]))
                text += "|" + std::string(row_.table().columns[i].caption) + ": " + show(field);
            // Only after the message took the stored value out of this same field.
            field.write(mine[i]);
        }
        // From now on the stored row is the one to compare with, so the next merge reports only
        // newer changes.
        before_[i] = stored;
    }
    message(text + "|Lo que usted escribió se conserva, y «Aceptar» lo guarda.", Icon::warning);
}

/** Whether another row has the key that was typed. */
bool Form::exists() const {
    // Looks in a separate record to leave the form's row alone. The table must have a primary key.
    const auto other = row_.table().make();
    for (const qv::KeyPart& part : row_.table().primary()->parts)
        other->field(part.column).write(row_.field(part.column).read());
    // A row found under its own key is no conflict, which matters when changing.
    return qv::get(*other) && other->rid != row_.rid;
}

bool Form::mayLeave() {
    if (stored_) return true;
    // The field being edited may hold text that has not reached its variable; without this step it
    // would be lost unasked.
    for (const auto& control : state().controls)
        if (control->widget && control->widget->typed()) control->widget->accept();
    return std::ranges::equal(values(), before_, qv::rows::sameValue) ||
           ask("Hay datos sin guardar.|¿Desea salir sin guardarlos?");
}

bool Form::erase() {
    // The reason comes before the question, so nobody confirms a deletion that cannot take place.
    if (const std::string reason = keeps_ ? keeps_() : ""; !reason.empty()) {
        message(reason);
        return false;
    }
    if (!ask(question_.empty() ? "¿Desea borrar " + rowName(row_) + "?" : question_)) return false;
    if (waits_) return true;
    try {
        if (deletes_) return deletes_();
        qv::remove(row_);
        return true;
    } catch (const qv::DbError& error) {
        // A refusal by the database gets the form's own words if there are any; other errors are
        // shown as they are.
        if (error.kind == qv::Fail::refused && !inUse_.empty())
            message(inUse_);
        else
            showError(error);
        return false;
    }
}

/** Locks or requires a control, as the request and the table demand. */
void Form::prepare(ControlState& control) {
    // -1 for controls without a variable or with one outside this record; they are in no key and
    // get no range.
    const int column = control.variable ? row_.columnOf(control.variable.data) : -1;
    const qv::Key* key = row_.table().primary();
    const bool inKey =
        key && std::ranges::any_of(key->parts, [&](const qv::KeyPart& part) { return part.column == column; });
    const bool leadsOn = control.part == Part::tabs || control.part == Part::command || control.part == Part::list;
    // Viewing locks everything but tabs, commands and lists, which only lead to more to see.
    // Changing locks just the key, unless keyMayChange allows it.
    if (request_ == Request::View ? !leadsOn : request_ == Request::Change && inKey && !keyMayChange_)
        control.locked = true;
    if (request_ == Request::View && control.part == Part::button) control.disabled = true;
    const qv::Check* check = column < 0 ? nullptr : row_.table().columns[static_cast<std::size_t>(column)].check;
    // A range counts only if low is below high; equal limits mean none. A check that the window
    // set itself takes precedence.
    if (check && check->low < check->high && !control.check)
        control.check = [this, field = control.variable] { return withinRange(field); };
}

bool Form::run() {
    const Lent lent(row_);
    // Deleting opens no window: the question is all the user sees.
    if (request_ == Request::Delete) return erase();
    if (!saves_) save("&Aceptar", {});
    if (!cancels_) cancel(leave_);
    // Enter after the last field must reach the button that stores, whichever was named first.
    std::ranges::stable_partition(state().controls, [](const auto& c) { return c->role != ControlState::cancel; });
    // After the two standard buttons were added, so that they are prepared too.
    for (const auto& control : state().controls) prepare(*control);
    if (request_ == Request::View) on(key::Esc, [this] { close(); });
    // The field's own handler is moved into the new one and runs only if the code is free.
    if (ControlState* const code = taken_.empty() ? nullptr : fieldFor(state(), codeOf(row_)))
        code->handle.accepted([this, code, own = std::move(code->accepted)] {
            if (!exists()) return own ? own() : void();
            if (empties_ && !accepting()) return refuse(code->handle, taken_);
            message(taken_);
            focus(code->handle);
        });
    if (asks_) closing([this, own = std::move(state().closing)] { return mayLeave() && (!own || own()); });
    // Wraps the question about unsaved data, so a stored row leads straight to the next one
    // without asking. The flag is cleared first, or the next row would count as stored.
    if (stays_ && request_ == Request::Insert)
        closing(
            [this, own = std::move(state().closing)] { return stored_ ? stored_ = false, again() : !own || own(); });
    const bool stored = Window::run();
    if (!stored) restore_();
    // A form that stays is left by cancelling even after it stored rows. The last of them is then
    // loaded and counts as success.
    if (!last_) return stored;
    row_.rid = last_;
    return qv::reread(row_);
}

// Code fields

namespace {

/** The row behind a code field. */
struct Code {
    qv::Record& row;
    qv::Variable typed, code;
    // A reference, so fixed fields and messages that are set after lookup still count.
    const ControlState& field;
    Hook<bool()> picker;

    /** Finds the key that identifies one row by the code together with the fixed fields. */
    qv::KeyNo key() const {
        const auto keys = row.table().keys;
        // With one fixed field the key must have two parts and end in the code; with none, the
        // code alone. No such key gives -1.
        const auto fits = [&](const qv::Key& key) {
            return (key.unique || key.primary) && key.parts.size() == field.within.size() + 1 &&
                   key.parts.back().column == row.columnOf(code.data);
        };
        const auto found = std::ranges::find_if(keys, fits);
        return {static_cast<short>(found == keys.end() ? -1 : found - keys.begin())};
    }

    void prepare() const {
        row.clear();
        for (const auto& [place, value] : field.within) place.write(value());
        code.write(typed.read());
    }

    /**
     * Loads the row of the typed code. False: there is none; the record then holds only the code, and the list begins
     * there.
     */
    bool load() const {
        prepare();
        // A blank code counts as found, with a cleared record, so a field may be left empty.
        return typed.empty() || qv::get(row, key());
    }

    /** Loads the row of what was entered, which may lack the zero of a number of two digits: "1" is "01". */
    bool find() const {
        if (load()) return true;
        // One digit gets a second try: "7" is looked up as "07". If that fails too, prepare puts
        // the "7" back for the list to begin at.
        const std::string entered = typed.read().asText();
        if (entered.size() != 1 || entered < "0" || entered > "9") return false;
        code.write(qv::Value("0" + entered));
        if (qv::get(row, key())) return true;
        prepare();
        return false;
    }

    bool choose() const {
        prepare();
        // While the list is open it moves through this record, and a code field below must not
        // load its own row over it.
        const Lent lent(row);
        if (!picker()) return false;
        typed.write(code.read());
        return true;
    }
};

}  // namespace

Control& Control::lookup(qv::Record& row, Hook<bool()> picker, qv::Variable code, qv::Variable name) {
    const Names names = namesOf(row.table());
    if (!code) code = row.field(names.code);
    if (!name && names.name >= 0) name = row.field(names.name);
    // Shared, because the button, the check and the follower all keep it and outlive this call.
    const auto found = std::make_shared<Code>(Code{row, state_->variable, code, *state_, std::move(picker)});
    state_->name = name;
    // Without a choice the record holds whatever the list left there, so the row of the typed code
    // is loaded again. The answer stays false.
    pick([found] { return found->choose() || (found->load(), false); });
    state_->check = [found] {
        if (found->find()) {
            // Writes back the form that was found, so "1" turns into "01" in the field.
            found->typed.write(found->code.read());
            return true;
        }
        if (!found->field.unknown.empty()) {
            message(found->field.unknown, Icon::error);
            return false;
        }
        // Must live while the list is open, since that list is the answer to an unknown code.
        const UnknownCode refusal(found->field.entered ? found->typed.read().asText() : "");
        if (found->choose()) return true;
        // Nothing was chosen: the field and its record are emptied together, so no name stays
        // beside a wrong code.
        found->typed.clear();
        found->prepare();
        return false;
    };
    state_->follow = [found] {
        // Loads only when the codes differ, which spares a query each time, and not while a list
        // or form is using the record.
        if (!Lent::is(found->row) && found->typed.read().asText() != found->code.read().asText()) found->load();
    };
    return *this;
}

Control& Control::pick(Hook<bool()> open) {
    state_->pickIcon = "search";
    state_->pick = [open = std::move(open)] {
        const UnknownCode noneTyped;
        return open();
    };
    return *this;
}

Control& Control::within(qv::Variable field, qv::Variable from, const qv::Value& value) {
    // A place is read at each lookup and follows its changes, so it must outlive the control; a
    // plain value is copied once.
    state_->within.emplace_back(field, [from, value] { return from ? from.read() : value; });
    return *this;
}

}  // namespace ui
