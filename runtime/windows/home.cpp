/*
 * Fills a program's main window with its parts: the builder methods add a control, set its state
 * and return its handle, so that the caller can go on setting it. The special cards start from
 * card() and change the state it has filled. The rest is a repeating timer, a window that closes
 * itself after a time, and functions that place the windows beside the main one or pass editing
 * keys to them. Those functions ask the screen for its panels anew at each call.
 */
#include "runtime/windows/home.h"

#include <QTimer>
#include <utility>

#include "runtime/session.h"
#include "runtime/windows/layout.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/window_options.h"

namespace ui {

// Starts from the present count, so that cameBack() does not report a return from before this
// window.
Home::Home(Label title, const char* name) : Window(title, name), returns_(Screen::get().returns()) { home(); }

Control& Home::menu(const std::vector<MenuItem>& items, Hook<void(int)> chosen) {
    ControlState& c = add(*this, Part::bar);
    // Only the address is kept: the caller's vector must outlive the control's use of it.
    c.items = &items;
    c.menu = std::move(chosen);
    return c.handle;
}

Control& Home::card(Label caption, Label line, Hook<void()> pressed) {
    ControlState& c = add(*this, Part::card, caption);
    c.scanned = [](const std::string&, bool) {  // its Enter would open the card
        beep();
        return true;
    };
    c.detail = line;
    c.pressed = std::move(pressed);
    return c.handle;
}

Control& Home::cardTelling(Label caption, Hook<std::string()> line, Hook<void()> pressed) {
    Control& control = card(caption, "", std::move(pressed));
    control.state().detailFrom = std::move(line);
    return control;
}

Control& Home::program(Label caption, Label line, const std::vector<Choice>& parts, Hook<void()> pressed) {
    Control& control = card(caption, line, std::move(pressed));
    control.state().choices = parts;
    control.state().rows = 1;
    return control;
}

void Home::side(int width) {
    // The column is made once; a later call changes its width, and an existing panel is placed
    // again.
    if (!side_) side_ = &state_->layout->column(0, width);
    side_->fixed = width;
    if (state_->panel) state_->panel->place();
}

Control& Home::figure(qv::Variable text, int size) {
    ControlState& c = add(*this, Part::figure, "", text);
    c.rows = size;
    return c.handle;
}

Control& Home::calendar(qv::Variable day) {
    ControlState& c = add(*this, Part::calendar, "Calendario", day);
    c.wide = true;
    return c.handle;
}

Control& Home::status(qv::Variable text) { return add(*this, Part::status, "Estado", text).handle; }

bool Home::inUse() const { return state_->panel && Screen::get().keyboard() == state_->panel; }

bool Home::cameBack() {
    const int returns = Screen::get().returns();
    // With 3 stored and 5 now it answers true once, then false until the count changes again.
    return std::exchange(returns_, returns) != returns;
}

Repeated::Repeated(int milliseconds, Hook<void()> work) : timer_(std::make_unique<QTimer>()) {
    // The session is the one current at construction. It is held by reference, so it must outlive
    // the timer.
    timer_->callOnTimeout([work = std::move(work), &session = qv::Session::current()] {
        const qv::Session::Scope scope(session);  // not that of a report whose window is being used
        work();
    });
    timer_->start(milliseconds);
}

// Defined here because unique_ptr needs the complete QTimer to delete it, and the header only
// declares that class.
Repeated::~Repeated() = default;

Splash::Splash(Label title, int milliseconds) : Window(title, "") {
    alone();
    state_->fleeting = true;
    timer(milliseconds, [this] { close(); });
}

// ------------------------------------------------------------------------------------ windows beside the main one

namespace {

std::vector<Panel*> panelsBeside() {
    std::vector<Panel*> list;
    for (Panel* panel : Screen::get().panels())
        if (panel->beside()) list.push_back(panel);
    return list;
}

}  // namespace

int windowsBeside() { return static_cast<int>(panelsBeside().size()); }

void arrangeWindows(Arrange how) {
    const std::vector<Panel*> panels = panelsBeside();
    const QRect desk = Screen::get().deskBeside();
    const int count = static_cast<int>(panels.size());
    // Side by side means rows: two windows on a desk 808 high start 8 and 408 below its top, each
    // 392 high, with gaps of 8. Without windows the loop does not run, so nothing is divided by
    // zero.
    for (int i = 0; i < count; ++i) {
        Panel& panel = *panels[static_cast<std::size_t>(i)];
        if (how == Arrange::back)
            panel.putAt({});
        else if (how == Arrange::overlapping)
            panel.putAt(QRect(desk.topLeft() + QPoint(24 + 44 * i, 16 + 44 * i),
                              panel.state().full ? desk.size() * 0.8 : QSize()));
        else
            panel.putAt(QRect(desk.left() + 8, desk.top() + 8 + i * (desk.height() - 8) / count, desk.width() - 16,
                              (desk.height() - 8) / count - 8));
    }
}

bool editField(Edit what) {
    // Indexed by the value of Edit, so both must keep the same order.
    static constexpr int keys[] = {0, Qt::Key_X, Qt::Key_C, Qt::Key_V};
    const std::vector<Panel*> panels = panelsBeside();
    // Searches from the last panel of the list backwards; the first one with a usable field in
    // focus gets the key.
    for (auto panel = panels.rbegin(); panel != panels.rend(); ++panel) {
        ControlState* const field = (*panel)->state().focus;
        if (!field || !isField(*field) || !canFocus(*field)) continue;
        if (what == Edit::none) return true;
        QKeyEvent shortcut(QEvent::KeyPress, keys[static_cast<int>(what)], Qt::ControlModifier);
        Screen::get().give(**panel);
        return field->widget->key(shortcut);
    }
    return false;
}

}  // namespace ui
