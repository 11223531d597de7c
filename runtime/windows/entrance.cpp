#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QTimer>
#include <QWindow>

#include "runtime/windows/screen.h"

namespace ui {
namespace {

constexpr qint64 reading = 80;   // milliseconds; nobody reads a message in less
constexpr qint64 patience = 40;  // then the screen gets its turn to paint

std::unique_ptr<QKeyEvent> typed(int key, Qt::KeyboardModifiers modifiers, const QString& text, quint64 time = 0) {
    auto event = std::make_unique<QKeyEvent>(QEvent::KeyPress, key, modifiers, text);
    event->setTimestamp(time);
    return event;
}

struct Hit {
    Panel* panel = nullptr;
    Widget* widget = nullptr;
};

Hit hit(QObject* object) {
    Hit hit;
    for (; object; object = object->parent()) {
        if (!hit.widget) hit.widget = dynamic_cast<Widget*>(object);
        if (!hit.panel) hit.panel = dynamic_cast<Panel*>(object);
    }
    return hit;
}

/** Enter or Esc held down would run through one window after the other; Alt+164 is the system's own way to type ñ. */
bool unmeant(const QKeyEvent& event) {
    const int key = event.key();
    if (event.modifiers().testFlags(Qt::KeypadModifier | Qt::AltModifier)) return key >= Qt::Key_0 && key <= Qt::Key_9;
    return event.isAutoRepeat() && (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape);
}

bool isMouse(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
           type == QEvent::MouseButtonDblClick || type == QEvent::Wheel || type == QEvent::ContextMenu;
}

}  // namespace

Entrance& Entrance::get() {
    static Entrance* entrance = new Entrance;  // as long as the application
    return *entrance;
}

Entrance::Entrance() {
    time_.start();
    qApp->installEventFilter(this);
}

bool Entrance::eventFilter(QObject* object, QEvent* event) {
    Screen& screen = Screen::get();
    const bool native = object == screen.windowHandle();
    if (!native && !(object->isWidgetType() && static_cast<QWidget*>(object)->window() == &screen)) return false;
    if (paused() && isMouse(event->type())) {
        if (native && event->type() == QEvent::MouseButtonPress)
            pressWhileWaiting(static_cast<QMouseEvent*>(event)->position().toPoint());
        return true;
    }
    switch (event->type()) {
        case QEvent::ShortcutOverride:
            event->accept();
            return true;
        case QEvent::KeyRelease:
            if (native && std::exchange(alone_, false) && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt)
                add(Qt::Key_Alt, {});
            return native;
        case QEvent::KeyPress:
            if (!native) return false;  // sent by us to an editor
            alone_ = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt;
            if (alone_) return true;  // means something when nothing else is pressed with it
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && paused() && empty() && escapeWhileWaiting())
                return true;
            if (!unmeant(*static_cast<QKeyEvent*>(event)))
                add(std::unique_ptr<QKeyEvent>(static_cast<QKeyEvent*>(event->clone())));
            return true;
        case QEvent::InputMethod: {  // accents by dead key
            const QString text = static_cast<QInputMethodEvent*>(event)->commitString();
            if (!text.isEmpty()) add(typed(0, {}, text));
            return true;
        }
        case QEvent::WindowDeactivate:
            alone_ = false;
            if (Panel* panel = screen.keyboard(); object == &screen && panel && panel->state().fleeting)
                panel->event({}, [panel] { panel->leave(false); });
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            alone_ = false;
            return native && !press(*static_cast<QMouseEvent*>(event));
        case QEvent::ContextMenu:
            if (native) return false;
            if (const Hit at = hit(object); at.panel && at.widget) at.panel->openMenu(at.widget->control);
            return true;
        default:
            return false;
    }
}

void Entrance::add(int key, const QString& text) { add(typed(key, {}, text)); }

void Entrance::add(std::unique_ptr<QKeyEvent> event) {
    const qint64 time = timeOf(*event);
    keys_.push_back({std::move(event), time});
    pump();
}

/** When the key was pressed, which can be long before it arrives: the system's own time, set to our clock. */
qint64 Entrance::timeOf(const QKeyEvent& event) {
    if (!event.timestamp()) return clock();
    const qint64 lag = clock() - static_cast<qint64>(event.timestamp());
    if (!lagKnown_ || lag < lag_ || lag > lag_ + 60'000) lag_ = lag;  // the smallest; a clock that was set starts anew
    lagKnown_ = true;
    return static_cast<qint64>(event.timestamp()) + lag_;
}

void Entrance::pump() {
    QElapsedTimer since;
    since.start();
    while (!keys_.empty() && !paused()) {
        Panel* panel = Screen::get().keyboard();
        if (!panel || panel->busy() || panel->done() || panel == pumping_) return;
        if (since.elapsed() > patience) {
            if (!later_) QTimer::singleShot(0, this, [this] { later_ = false, pump(); });
            later_ = true;
            return;
        }
        Typed typed = std::move(keys_.front());
        keys_.pop_front();
        if (keep(*panel, typed)) continue;
        Panel* const before = std::exchange(pumping_, panel);
        panel->key(*typed.event);
        pumping_ = before;
    }
}

void Entrance::hold(Panel& box) {
    held_.push_back({&box, clock() + reading, std::move(keys_)});
    keys_.clear();
}

void Entrance::release(Panel& box) {
    if (held_.empty() || held_.back().box != &box) return;
    auto kept = std::move(held_.back().keys);
    held_.pop_back();
    for (Typed& typed : keys_) kept.push_back(std::move(typed));
    keys_ = std::move(kept);
}

/**
 * Each key of a burst prolongs the time in which no key counts as an answer. A figure or letter that no button has is
 * none either, and begins such a burst: the next scan, while nobody looks.
 */
bool Entrance::keep(Panel& box, Typed& typed) {
    if (held_.empty() || held_.back().box != &box) return false;
    Held& held = held_.back();
    const QString text = typed.event->text();
    const bool stray = !text.isEmpty() && text[0].isLetterOrNumber() && !box.hasLetter(text[0]);
    if (typed.time >= held.readable && !stray) return false;
    held.readable = std::max(held.readable, typed.time + reading);
    held.keys.push_back(std::move(typed));
    return true;
}

/** The press goes on to the widget only when the focus could move there. */
bool Entrance::press(QMouseEvent& event) {
    pump();
    Screen& screen = Screen::get();
    const QPoint at = pointer_ = event.position().toPoint();
    const Hit target = hit(screen.childAt(at));
    if (!target.panel) return true;  // the notice of a report
    if (target.panel->busy() || target.panel->done()) return false;
    screen.give(*target.panel);
    const WindowState& window = target.panel->state();
    if (window.fleeting || ((window.popup || window.closesWhenLeft) && !target.panel->body().contains(at))) {
        target.panel->event({}, [&] { target.panel->leave(false); });
        return false;
    }
    if (!target.widget) return target.panel->pressAllowed(nullptr);
    ControlState& control = target.widget->control;
    const bool there = control.focused;
    if (!target.panel->pressAllowed(&control)) return false;
    // A field selects its text when it is reached; only the next press puts the caret
    const QPoint inside = target.widget->mapFrom(&screen, at);
    return there || control.part != Part::entry || !control.focused || event.button() != Qt::LeftButton ||
           target.widget->place(0).contains(inside);
}

}  // namespace ui
