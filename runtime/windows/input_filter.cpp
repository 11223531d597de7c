#include <algorithm>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QTimer>
#include <QWindow>

#include "runtime/windows/screen.h"
#include "runtime/windows/window_options.h"

namespace ui {
namespace {

constexpr qint64 reading = 80;   // milliseconds; nobody reads a message in less
constexpr qint64 patience = 40;  // then the screen gets its turn to paint

constexpr int scannersPace = 35;   // milliseconds from key to key; no hand keeps that up
constexpr int longestStall = 250;  // of a wireless scanner within a code; no hand gets from a key to a scan so fast
constexpr std::size_t shortestScan = 3;
constexpr std::size_t shortestStalled = 8;  // with a stall, fewer characters could have been typed in a hurry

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

/** Whether a key is to be ignored: a repeating Enter or Esc, or a digit of Alt+164, the system's way to type ñ. */
bool unmeant(const QKeyEvent& event) {
    const int key = event.key();
    if (event.modifiers().testFlags(Qt::KeypadModifier | Qt::AltModifier)) return key >= Qt::Key_0 && key <= Qt::Key_9;
    return event.isAutoRepeat() && (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape);
}

bool isCharacter(const QKeyEvent& event) { return !event.text().isEmpty() && event.text()[0].isPrint(); }
bool isShift(const QKeyEvent& event) { return event.key() == Qt::Key_Shift || event.key() == Qt::Key_CapsLock; }
bool isBox(const Panel& panel) { return panel.state().icon != Icon::none; }

bool isShortcut(const QKeyEvent& event) { return keyOf(event) & (key::Alt | key::Ctrl); }

/**
 * A warning, an error, or a list that opens by itself for an unknown code. Whoever goes on typing believes to be elsewhere,
 * so nothing that he typed before he could see it suits this window or the one below.
 */
bool refuses(const Panel& panel) {
    const WindowState& window = panel.state();
    return window.icon == Icon::warning || window.icon == Icon::error || !window.unknownCode.empty();
}

/** A window that keeps scans itself reads them itself. */
bool coversScanning(const Panel& panel) {
    if (panel.state().keepsScans) return false;
    const auto keeps = [&](const Panel* other) { return other != &panel && other->state().keepsScans; };
    return std::ranges::any_of(Screen::get().panels(), keeps);
}

bool isMouse(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
           type == QEvent::MouseButtonDblClick || type == QEvent::Wheel || type == QEvent::ContextMenu;
}

}  // namespace

InputFilter& InputFilter::get() {
    static InputFilter* entrance = new InputFilter;  // as long as the application
    return *entrance;
}

InputFilter::InputFilter() {
    time_.start();
    qApp->installEventFilter(this);
}

bool InputFilter::eventFilter(QObject* object, QEvent* event) {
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
        case QEvent::WindowActivate:
            if (object == &screen) screen.noteReturn();
            return false;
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

void InputFilter::add(int key, const QString& text) { add(typed(key, {}, text)); }

void InputFilter::putBack(const QKeyEvent& event) {
    keys_.push_front({std::unique_ptr<QKeyEvent>(event.clone()), timeOf(event)});
}

void InputFilter::add(std::unique_ptr<QKeyEvent> event) {
    const qint64 time = timeOf(*event);
    keys_.push_back({std::move(event), time});
    ++arrived_;
    pump();
}

/** When the key was pressed, which can be long before it arrives: the system's own time, set to our clock. */
qint64 InputFilter::timeOf(const QKeyEvent& event) {
    if (!event.timestamp()) return clock();
    const qint64 lag = clock() - static_cast<qint64>(event.timestamp());
    if (!lagKnown_ || lag < lag_ || lag > lag_ + 60'000) lag_ = lag;  // the smallest; a clock that was set starts anew
    lagKnown_ = true;
    return static_cast<qint64>(event.timestamp()) + lag_;
}

void InputFilter::pump() {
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
        Panel* const before = std::exchange(pumping_, panel);
        const bool given = giveNext(*panel);
        pumping_ = before;
        if (!given) return;
    }
}

/** Delivers one key or one whole scan. False: only the next key will tell which of them this is. */
bool InputFilter::giveNext(Panel& panel) {
    Held* const held = !held_.empty() && held_.back().panel == &panel ? &held_.back() : nullptr;
    if (held && keep(*held, keys_.front())) {
        held->keys.push_back(std::move(takeKeys(1).front()));
        return true;
    }
    const ControlState* const focus = panel.state().focus;
    // After a stall the field holds the beginning of a code. Its end, read as a scan, could be another product.
    const bool endsCode = inWord_ && keys_.front().time >= lastKey_ && keys_.front().time < lastKey_ + longestStall;
    const bool covers = held && !isBox(panel) && coversScanning(panel);
    if (covers || (focus && focus->scanned && !endsCode)) {
        const Ahead ahead = scanAhead(covers);
        if (ahead.wait) {
            awaitNextKey(ahead.wait);
            return false;
        }
        if (ahead.scan && giveScan(panel, covers ? held : nullptr, ahead.scan, endsCode)) return true;
    }
    panel.key(*takeKeys(1).front().event);
    return true;
}

std::deque<InputFilter::Typed> InputFilter::takeKeys(std::size_t count) {
    std::deque<Typed> taken;
    for (; count; --count) {
        const Typed& typed = taken.emplace_back(std::move(keys_.front()));
        keys_.pop_front();
        if (isShift(*typed.event)) continue;
        lastKey_ = typed.time;
        inWord_ = isCharacter(*typed.event);
    }
    return taken;
}

/**
 * Looks for a scan at the beginning of the waiting keys: characters and Enter, faster than any hand. One that is meant for
 * the window below may stall now and then, since nobody there would put its pieces together.
 */
InputFilter::Ahead InputFilter::scanAhead(bool forBelow) const {
    const Typed& first = keys_.front();
    const bool ofKeyboard = first.event->timestamp();  // the keypad on the screen has no times
    const bool goesOn = inWord_ && first.time >= lastKey_ && first.time < lastKey_ + scannersPace;
    if (!ofKeyboard || !isCharacter(*first.event) || goesOn) return {};
    std::size_t characters = 1, stalls = 0;
    const auto mayStall = [&] { return forBelow && stalls < characters / shortestScan; };
    for (std::size_t i = 1; i < keys_.size(); ++i) {
        const QKeyEvent& event = *keys_[i].event;
        const qint64 pause = keys_[i].time - keys_[i - 1].time;
        if (pause >= (mayStall() ? longestStall : scannersPace)) return {};
        stalls += pause >= scannersPace;
        if (keyOf(event) == key::Enter) return {characters >= (stalls ? shortestStalled : shortestScan) ? i + 1 : 0};
        if (isCharacter(event))
            ++characters;
        else if (!isShift(event))
            return {};
    }
    if (lastOfRun_ == arrived_) return {};
    return {0, mayStall() ? longestStall : scannersPace};
}

/** Waits for a scan's next key. The second turn lets in keys that the system kept while the program was at work. */
void InputFilter::awaitNextKey(int milliseconds) {
    if (std::exchange(awaited_, arrived_) == arrived_) return;
    QTimer::singleShot(milliseconds, this, [this, last = arrived_] {
        QTimer::singleShot(0, this, [this, last] {
            lastOfRun_ = last;
            pump();
        });
    });
}

/**
 * Gives a scan to the field that asked for scans, or keeps it for the window below. False: its keys are typed instead.
 * `endOnly`: the scanner stalled so early that the first figures were typed. What is left could name another product, so
 * the user hears that he has to read the code again.
 */
bool InputFilter::giveScan(Panel& panel, Held* held, std::size_t length, bool endOnly) {
    std::deque<Typed> scan = takeKeys(length);
    QString code;
    for (const Typed& typed : scan)
        if (isCharacter(*typed.event)) code += typed.event->text();
    if (!held && panel.scan(code.toStdString())) return true;
    if (held && !panel.wants(code.toStdString())) {
        if (endOnly) {
            beep();
            return true;
        }
        for (Typed& typed : scan) typed.time = scan.back().time;  // without its stall
        held->readable = scan.back().time + scannersPace;
        std::ranges::move(scan, std::back_inserter(held->keys));
        return true;
    }
    std::move(scan.rbegin(), scan.rend(), std::front_inserter(keys_));
    return false;
}

void InputFilter::hold(Panel& panel) {
    if (isBox(panel) || refuses(panel)) {
        held_.push_back({&panel, clock() + reading, refuses(panel), std::move(keys_)});
        keys_.clear();
    } else if (coversScanning(panel)) {
        const qint64 endOfBurst = lastKey_ + scannersPace;  // that opened it
        held_.push_back({&panel, panel.state().takesScan ? 0 : endOfBurst, false, {}});
    }
}

/** Scans that waited for a till go with it: their Enter would choose something in the menu below. */
void InputFilter::release(Panel& panel) {
    if (panel.state().fingers && panel.state().keepsScans)
        while (const std::size_t scan = scanAt(keys_, 0)) takeKeys(scan);
    if (held_.empty() || held_.back().panel != &panel) return;
    // After a box that refused nothing, only the shortcuts that were tried on it are dropped
    const auto suits = [&panel, refused = held_.back().refuses](const Typed& typed) {
        return !refused && !(isBox(panel) && isShortcut(*typed.event));
    };
    auto kept = std::move(held_.back().keys);
    held_.pop_back();
    const std::size_t meanwhile = kept.size();
    for (Typed& typed : keys_) kept.push_back(std::move(typed));
    keys_.clear();
    for (std::size_t i = 0; i < kept.size();) {
        const std::size_t scan = scanAt(kept, i);
        if (!scan && i < meanwhile && !suits(kept[i])) {
            ++i;
            continue;
        }
        for (const std::size_t end = i + std::max<std::size_t>(scan, 1); i < end; ++i)
            keys_.push_back(std::move(kept[i]));
    }
}

/** How many keys from this one on are a whole scan, with all the Enters that the scanner sends after it. */
std::size_t InputFilter::scanAt(const std::deque<Typed>& keys, std::size_t first) {
    std::size_t end = first, characters = 0;
    const auto follows = [&] {
        return end < keys.size() && keys[end].event->timestamp() &&
               (end == first || keys[end].time < keys[end - 1].time + scannersPace);
    };
    for (; follows() && !isShortcut(*keys[end].event); ++end) {
        if (isCharacter(*keys[end].event))
            ++characters;
        else if (!isShift(*keys[end].event))
            break;
    }
    const std::size_t endOfCode = end;
    while (follows() && keyOf(*keys[end].event) == key::Enter) ++end;
    return characters >= shortestScan && end > endOfCode ? end - first : 0;
}

/**
 * Each key of a burst prolongs the time in which no key counts as an answer. In a message box a figure or letter that
 * no button has is none either, and begins such a burst: the next scan, while nobody looks.
 */
bool InputFilter::keep(Held& held, const Typed& typed) {
    const bool box = isBox(*held.panel);
    const QString text = typed.event->text();
    const bool stray = box && !text.isEmpty() && text[0].isLetterOrNumber() && !held.panel->hasLetter(text[0]);
    if (typed.time >= held.readable && !stray) return false;
    held.readable = std::max(held.readable, typed.time + (box ? reading : scannersPace));
    return true;
}

/** The press goes on to the widget only when the focus could move there. */
bool InputFilter::press(QMouseEvent& event) {
    ++clicks_;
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
    return target.panel->pressAllowed(&target.widget->control);
}

}  // namespace ui
