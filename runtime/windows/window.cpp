/*
 * Turns the calls that describe a window into data: add() makes a ControlState for each control,
 * owned by the WindowState, and the Layout notes where it goes. The order of the calls matters,
 * since a control belongs to the page that was opened before it. The chained Control calls then
 * fill in that state. Once the window runs it has a Panel, and focus(), close() and refresh() act
 * on it; before that, a focus is remembered and the other two do nothing.
 */
#include "runtime/windows/window.h"

#include <algorithm>

#include "runtime/windows/layout.h"
#include "runtime/windows/panel.h"

/** The calls that describe a window. They are kept as data until the window runs. */
namespace ui {

WindowState::WindowState(Window& window, Label title, const char* name)
    : window(window), title(title), name(name), layout(std::make_unique<Layout>()) {}
// Defaulted here, where Layout is a complete type, as its unique_ptr needs in order to delete it.
WindowState::~WindowState() = default;

Window::Window(Label title, const char* name) : state_(new WindowState(*this, title, name)) {}
Window::~Window() { delete state_; }

// Makes a control of any kind. The states are held by pointer, so references to them, such as
// those that handlers capture, stay valid while the list grows.
ControlState& add(Window& window, Part part, Label caption, qv::Variable variable) {
    WindowState& w = window.state();
    ControlState& c = *w.controls.emplace_back(std::make_unique<ControlState>(w, part));
    c.caption = caption;
    c.variable = variable;
    // A bound variable brings its own picture, which field() or Control::picture() may replace.
    if (variable) c.picture = qv::Picture(variable.picture());
    // Commands belong to no page. Pages count from 1: after the second tab() there are two
    // choices, so what follows gets page 2, the number that tab() gave to that choice.
    if (w.tabs && part != Part::command && part != Part::tabs) {
        c.tabs = w.tabs;
        c.tabPage = static_cast<int>(w.tabs->choices.size());
    }
    // These are kept out of the layout, though a bar or a status may still belong to a page.
    const bool besides = part == Part::command || part == Part::tabs || part == Part::bar || part == Part::status;
    if (!besides) w.layout->add(c);
    return c;
}

namespace {

Control& field(Window& window, Part part, Label caption, qv::Variable variable, Label picture) {
    ControlState& c = add(window, part, caption, variable);
    if (!picture.empty()) c.picture = qv::Picture(picture);
    return c.handle;
}

Control& choices(Window& window, Part part, Label caption, qv::Variable variable, std::vector<Choice> choices) {
    ControlState& c = add(window, part, caption, variable);
    c.choices = std::move(choices);
    return c.handle;
}

ControlState& button(Window& window, Part part, Label caption, Hook<void()> pressed) {
    ControlState& c = add(window, part, caption);
    c.pressed = std::move(pressed);
    return c;
}

// The calendar works on a copy of the day, so the field keeps its value when the popup is left
// without a choice. It needs the field's widget, and so a window that runs.
bool chooseDay(ControlState& field) {
    std::int32_t day = static_cast<std::int32_t>(field.variable.read().asNumber().whole());
    Window w("");
    ControlState& calendar = add(w, Part::calendar, "", day);
    calendar.accepted = [&] { w.close(true); };
    if (!runPopup(w, *field.widget)) return false;
    field.variable.write(day);
    return true;
}

}  // namespace

// These four go to the Layout at once, in between the controls that add() puts there, so their
// place in the description counts. The flags after them just mark the window.
void Window::band() { state_->layout->band(); }
void Window::column(int share) { state_->layout->column(share); }
void Window::group(Label title) { state_->layout->group(title); }
void Window::grid(int columns) { state_->layout->grid(columns); }
void Window::dense() { state_->dense = true; }
void Window::alone() { state_->alone = true; }
void Window::full() { state_->full = true; }
void Window::home() { state_->home = state_->full = true; }
void Window::commandsRight() { state_->commandsRight = true; }
void Window::arrowsMove() { state_->arrowsMove = true; }

// An empty caption ends the set: later controls belong to no page, and the next tab() starts a new
// set.
void Window::tab(Label caption) {
    WindowState& w = *state_;
    if (caption.empty()) {
        w.layout->endPages();
        w.tabs = nullptr;
        return;
    }
    if (!w.tabs) {
        w.tabs = &add(*this, Part::tabs);
        // The tabs are bound to their own page number, so choosing a tab is choosing a value, as
        // in any list of choices.
        w.tabs->variable = w.tabs->page;
        w.layout->pages(*w.tabs);
    }
    // The size is read before the choice is added: the first page gets 1, the second 2.
    w.tabs->choices.push_back({std::string(caption), static_cast<int>(w.tabs->choices.size() + 1)});
    w.layout->page();
}

// Call it after a tab() and before the set is ended, since there are no tabs to mark otherwise.
void Window::tabsLeft() { state_->tabs->upright = true; }

Control& Window::entry(Label caption, qv::Variable variable, Label picture) {
    ControlState& c = field(*this, Part::entry, caption, variable, picture).state();
    if (variable.kind == qv::Kind::date) {
        c.pickIcon = "calendar";
        // The handler is stored in c itself, so the reference lasts as long as the handler does.
        c.pick = [&c] { return chooseDay(c); };
    }
    return c.handle;
}

Control& Window::memo(Label caption, qv::Variable variable, int rows) {
    ControlState& c = add(*this, Part::memo, caption, variable);
    c.rows = rows;
    return c.handle;
}

Control& Window::check(Label caption, qv::Variable variable) {
    return add(*this, Part::check, caption, variable).handle;
}

Control& Window::option(Label caption, qv::Variable variable, std::vector<Choice> list) {
    return choices(*this, Part::option, caption, variable, std::move(list));
}

Control& Window::drop(Label caption, qv::Variable variable, std::vector<Choice> list) {
    return choices(*this, Part::drop, caption, variable, std::move(list));
}

Control& Window::file(Label caption, qv::Variable path, Label kinds) {
    ControlState& c = add(*this, Part::entry, caption, path);
    c.pickIcon = "folder-open";
    // kinds is copied because the handler runs after this call, when the caller's text may be
    // gone. Without a choice the variable stays as it was.
    c.pick = [&c, kinds = std::string(kinds)] {
        std::string file = c.variable.read().text;
        if (!chooseFile(file, "Elegir archivo", kinds)) return false;
        c.variable.write(file);
        return true;
    };
    return c.handle;
}

Control& Window::folder(Label caption, qv::Variable path) {
    ControlState& c = add(*this, Part::entry, caption, path);
    c.pickIcon = "folder-open";
    c.pick = [&c] {
        std::string folder = c.variable.read().text;
        if (!chooseFolder(folder, "Elegir carpeta")) return false;
        c.variable.write(folder);
        return true;
    };
    return c.handle;
}

Control& Window::text(Label caption, qv::Variable variable, Label picture) {
    return field(*this, Part::text, caption, variable, picture);
}
Control& Window::text(Label words) { return add(*this, Part::text, words).handle; }
Control& Window::total(Label caption, qv::Variable variable, Label picture) {
    return field(*this, Part::total, caption, variable, picture);
}
Control& Window::image(qv::Variable file) { return add(*this, Part::image, "", file).handle; }

Control& Window::canvas(Drawing& drawing) {
    ControlState& c = add(*this, Part::canvas);
    // Only the address is kept, so the drawing must outlive the window.
    c.drawing = &drawing;
    return c.handle;
}

Control& Window::button(Label caption, Hook<void()> pressed) {
    // Qualified, since the member of the same name hides the helper.
    return ui::button(*this, Part::button, caption, std::move(pressed)).handle;
}

Control& Window::tile(Label caption, Label detail, Hook<void()> pressed) {
    ControlState& c = ui::button(*this, Part::tile, caption, std::move(pressed));
    c.detail = detail;
    return c.handle;
}

Control& Window::keypad() {
    // The flag is for the whole window, not just for the keypad.
    state_->touch = true;
    return add(*this, Part::keypad).handle;
}

Control& Window::command(Label caption, Hook<void()> pressed) {
    return ui::button(*this, Part::command, caption, std::move(pressed)).handle;
}

Control& Window::ok(Label caption) { return save(caption, {}); }

Control& Window::save(Label caption, Hook<bool()> work) {
    ControlState& c = add(*this, Part::command, caption);
    c.role = ControlState::ok;
    c.work = std::move(work);
    c.icon = "check";
    // The first save becomes the main control, unless main() has chosen another before. c is in
    // the list already, but its own flag is not set yet.
    c.main =
        std::none_of(state_->controls.begin(), state_->controls.end(), [](const auto& other) { return other->main; });
    return c.handle;
}

Control& Window::cancel(Label caption) {
    ControlState& c = add(*this, Part::command, caption);
    c.role = ControlState::cancel;
    return c.handle;
}

// Setting one of these three again replaces the handler, while keys, aliases and timers add up.
void Window::opened(Hook<void()> handler) { state_->opened = std::move(handler); }
void Window::computed(Hook<void()> work) { state_->computed = std::move(work); }
void Window::closing(Hook<bool()> mayClose) { state_->closing = std::move(mayClose); }
void Window::on(int key, Hook<void()> handler) { state_->keys.push_back({key, std::move(handler)}); }
void Window::alias(int key, int meaning) { state_->aliases.emplace_back(key, meaning); }
void Window::timer(int milliseconds, Hook<void()> handler) {
    state_->timers.push_back({milliseconds, std::move(handler)});
}
void Window::title(Label title) { state_->title = title; }

// Before the window runs, the wish is kept, and a later one replaces it. In a running window it
// goes to the panel.
void Window::focus(Control& control) {
    if (state_->panel)
        state_->panel->send(control.state());
    else
        state_->focus = &control.state();
}
void Window::focus(const qv::Variable& variable) {
    // A variable without a field in this window moves nothing.
    if (ControlState* const field = fieldFor(*state_, variable)) focus(field->handle);
}
// True lets the caller go on. Otherwise the reason is shown first, and then the focus goes to the
// field that the complaint names, if this window has it.
bool Window::passes(const qv::Complaint& complaint, Label title) {
    if (complaint.ok()) return true;
    message(complaint.why(), Icon::warning, title);
    focus(complaint.field());
    return false;
}
// For a window that runs, since it needs the panel.
void Window::post(Control& button) { state_->panel->post(button.state()); }
void Window::close(bool completed) {
    if (state_->panel) state_->panel->leave(completed);
}
// Unlike passes(), this also empties the variable before the focus goes back to its field.
void Window::refuse(Control& control, Label text) {
    message(text);
    control.state().variable.clear();
    focus(control);
}
void Window::refresh() {
    if (!state_->panel) return;
    // Before repaint(), so that the painting includes what this brings up to date.
    state_->panel->showNow();
    state_->panel->repaint();
}
// Without a panel these four answer 0 or false, so they may be asked before the window runs.
int Window::key() const { return state_->panel ? state_->panel->now.key : 0; }
bool Window::back() const { return state_->panel && state_->panel->now.back; }
bool Window::accepting() const { return state_->panel && state_->panel->now.accepting; }
bool Window::open() const { return state_->panel && !state_->panel->done(); }

/** Shows while the mouse rests on the control; "|" begins a new line. */
Control& Control::tip(Label text) {
    state_->tip = text;
    std::ranges::replace(state_->tip, '|', '\n');
    return *this;
}
Control& Control::icon(Label name) {
    state_->icon = name;
    return *this;
}
Control& Control::beside() {
    state_->beside = true;
    return *this;
}
Control& Control::picture(Label picture) {
    state_->picture = qv::Picture(picture);
    return *this;
}
Control& Control::caption(Label text) {
    state_->caption = text;
    return *this;
}
Control& Control::captionFrom(Hook<std::string()> text) {
    state_->captionFrom = std::move(text);
    return *this;
}
Control& Control::tone(Tone tone) {
    state_->tone = tone;
    return *this;
}
Control& Control::wide() {
    state_->wide = true;
    return *this;
}
Control& Control::size(int width, int height) {
    state_->width = width;
    state_->height = height;
    return *this;
}
Control& Control::password() {
    state_->password = true;
    return *this;
}
Control& Control::upper() {
    state_->upper = true;
    return *this;
}
Control& Control::required(bool yes) {
    state_->required = yes;
    return *this;
}
Control& Control::locked(bool yes) {
    state_->locked = yes;
    return *this;
}
// Makes the field required, with its own complaint. A later required(false) lifts the duty but
// keeps the text.
Control& Control::needed(Label complaint) {
    state_->complaint = complaint;
    return required();
}
Control& Control::touched(bool yes) {
    state_->touched = yes;
    return *this;
}
Control& Control::hidden(bool yes) {
    state_->hidden = yes;
    return *this;
}
Control& Control::enable(bool yes) {
    // Stored as its opposite. The condition of enableIf() is kept apart and does not change it.
    state_->disabled = !yes;
    return *this;
}
Control& Control::showIf(Hook<bool()> condition) {
    state_->showIf = std::move(condition);
    return *this;
}
Control& Control::enableIf(Hook<bool()> condition) {
    state_->enableIf = std::move(condition);
    return *this;
}
Control& Control::selected(Hook<void()> handler) {
    state_->selected = std::move(handler);
    return *this;
}
Control& Control::accepted(Hook<void()> handler) {
    state_->accepted = std::move(handler);
    return *this;
}
Control& Control::on(int key, Hook<void()> handler) {
    state_->keys.push_back({key, std::move(handler)});
    return *this;
}
Control& Control::backTo(Control& before) {
    // The address of the other control's state, which lasts as long as its window.
    state_->before = before.state_;
    return *this;
}

qv::Variable Control::variable() const { return state_->variable; }

Control& Control::main() {
    // One control at most is the main one, so the others lose the mark first. A save() added
    // afterwards finds this one and does not take over.
    for (auto& c : state_->window.controls) c->main = false;
    state_->main = true;
    return *this;
}

Control& Control::menu(Label items, Hook<void(int)> handler) {
    state_->menuItems = items;
    state_->menu = std::move(handler);
    return *this;
}

}  // namespace ui
