#include "runtime/windows/input_filter.h"

#include <algorithm>
#include <QApplication>
#include <QHelpEvent>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QStyleHints>
#include <QTextDocument>
#include <QTimer>
#include <QToolTip>
#include <QWindow>

#include "runtime/windows/screen.h"
#include "runtime/windows/window_options.h"

namespace ui {
namespace {

constexpr qint64 patience = 40;  // milliseconds; then the screen gets its turn to paint
constexpr int trembling = 8;     // pixels by which a mouse moves that nobody moved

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

/**
 * Whether a key is to be ignored: a digit of Alt+164, the system's way to type ñ, or the repetition of a key that is held down,
 * unless it moves or writes. A held Alt+A would accept one window after the other, unseen.
 */
bool unmeant(const QKeyEvent& event) {
    const int key = event.key();
    const Qt::KeyboardModifiers held = event.modifiers();
    if (held.testFlags(Qt::KeypadModifier | Qt::AltModifier)) return key >= Qt::Key_0 && key <= Qt::Key_9;
    if (!event.isAutoRepeat()) return false;
    const bool acts = key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape || key == Qt::Key_Insert ||
                      (key >= Qt::Key_F1 && key <= Qt::Key_F35);
    const bool letter = key < Qt::Key_Escape, undoes = key == Qt::Key_Z || key == Qt::Key_Y;
    return acts || held & Qt::AltModifier || (letter && !undoes && held & Qt::ControlModifier);
}

/**
 * A warning, an error, or a list that opens by itself for an unknown code. Whoever goes on typing believes to be elsewhere,
 * so nothing that he typed before he could see it suits this window or the one below.
 */
bool refuses(const Panel& panel) {
    const WindowState& window = panel.state();
    return window.icon == Icon::warning || window.icon == Icon::error || !window.unknownCode.value_or("").empty();
}

/** How many keys from this one on are a scan, with all the Enters that the scanner sends after it. 0 = it is none. */
std::size_t scanWithEnters(const TypedKeys& keys, std::size_t first) {
    const ScanAhead scan = scanIn(keys, first);
    std::size_t end = first + scan.keys;
    const bool goesOn = end == keys.size() && scan.surely();  // its end is still to come
    if (!scan.whole && !goesOn) return 0;
    while (end < keys.size() && keyOf(*keys[end].event) == key::Enter &&
           keys[end].time < keys[end - 1].time + scannersPace)
        ++end;
    return end - first;
}

/** A sign-in stands alone: reports that were open before it wait for the user too. */
bool somebodySignsIn() {
    const auto alone = [](const Panel* panel) { return panel->state().alone && !panel->state().fleeting; };
    return std::ranges::any_of(Screen::get().panels(), alone);
}

bool isMouse(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
           type == QEvent::MouseButtonDblClick || type == QEvent::Wheel || type == QEvent::ContextMenu;
}

/** The tip of a control, or of the icon in a field that opens its list. */
QString tipAt(const Widget& widget, const QPoint& mouse) {
    const ControlState& control = widget.control;
    if (control.part == Part::entry && control.pick && widget.place(0).contains(widget.mapFromGlobal(mouse)))
        return "[F2] para buscar";
    const QString tip = QString::fromStdString(control.tip);
    return Qt::mightBeRichText(tip) ? Qt::convertFromPlainText(tip) : tip;  // it can be a product's name
}

/** Takes the tip away at once. Qt's own call leaves it for a third of a second. */
void closeTip() {
    if (!QToolTip::isVisible()) return;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->inherits("QTipLabel")) window->hide();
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
            released_ = {static_cast<QKeyEvent*>(event)->key(), static_cast<QKeyEvent*>(event)->timestamp()};
            if (native && std::exchange(alone_, false) && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt)
                add(Qt::Key_Alt, {});
            return native;
        case QEvent::KeyPress: {
            if (!native) return false;  // sent by us to an editor
            alone_ = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt;
            if (alone_) return true;  // means something when nothing else is pressed with it
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && paused() && onlyScansWait() &&
                escapeWhileWaiting())
                return true;
            std::unique_ptr<QKeyEvent> pressed = marked(*static_cast<QKeyEvent*>(event));
            if (!unmeant(*pressed)) add(std::move(pressed));
            return true;
        }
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
        case QEvent::MouseMove:
            if (const auto* move = static_cast<QMouseEvent*>(event); native && !move->buttons())
                mouse_ = move->position().toPoint();  // a finger that scrolls a list asks for no tip
            return false;
        case QEvent::ToolTip:  // Qt asks for one also when a window opens or closes under a mouse that nobody moved
            event->setAccepted((mouse_ - left_).manhattanLength() > trembling);
            if (const Hit at = hit(object); at.widget)
                at.widget->setToolTip(tipAt(*at.widget, static_cast<QHelpEvent*>(event)->globalPos()));
            return !event->isAccepted();
        default:
            return false;
    }
}

/**
 * A copy that tells whether its key is held down. X11 releases and presses such a key in the same millisecond, and Qt misses
 * that now and then. Windows tells it by itself, and its clock is so coarse that a scanner's two Enters have one time.
 */
std::unique_ptr<QKeyEvent> InputFilter::marked(const QKeyEvent& event) const {
    static const bool told = QGuiApplication::platformName() == "windows";
    const bool held = !told && event.timestamp() && released_ == std::pair(event.key(), event.timestamp());
    if (!held || event.isAutoRepeat()) return std::unique_ptr<QKeyEvent>(event.clone());
    auto again = std::make_unique<QKeyEvent>(event.type(), event.key(), event.modifiers(), event.nativeScanCode(),
                                             event.nativeVirtualKey(), event.nativeModifiers(), event.text(), true);
    again->setTimestamp(event.timestamp());
    return again;
}

void InputFilter::add(int key, const QString& text) { add(typed(key, {}, text)); }

void InputFilter::putBack(const QKeyEvent& event) {
    keys_.push_front({std::unique_ptr<QKeyEvent>(event.clone()), timeOf(event, keyLag_)});
}

void InputFilter::add(std::unique_ptr<QKeyEvent> event) {
    closeTip();
    left_ = mouse_;
    const qint64 time = timeOf(*event, keyLag_);
    keys_.push_back({std::move(event), time});
    ++arrived_;
    pump();
}

/** When a key or button was pressed, which can be long before it arrives: the system's own time, set to our clock. */
qint64 InputFilter::timeOf(const QInputEvent& event, Lag& lag) const {
    if (!event.timestamp()) return clock();
    const auto stamp = static_cast<qint64>(event.timestamp());
    const qint64 now = clock() - stamp;
    if (!lag.known || now < lag.least || now > lag.least + 60'000) lag.least = now;  // a clock that was set starts anew
    lag.known = true;
    return stamp + lag.least;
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

/**
 * Delivers one key or one whole scan. False: only the next key will tell which of them this is. In a message box a figure or
 * letter that no button has is no answer, and waits for the window below.
 */
bool InputFilter::giveNext(Panel& panel) {
    Held* const held = heldOver(panel);
    if (held && wasMeantBefore(*held)) return keep(*held, 1);
    const bool last = lastOfRun_ == arrived_;
    const ScanAhead ahead = keys_.front().refused ? ScanAhead() : scans_.scanAhead(panel, keys_, last);
    if (ahead.wait) {
        awaitNextKey(ahead.wait);
        return false;
    }
    if (ahead.keys && giveScan(panel, held, ahead)) return true;
    const QString text = keys_.front().event->text();
    if (held && isMessage(panel) && !text.isEmpty() && text[0].isLetterOrNumber() && !panel.hasLetter(text[0]))
        return keep(*held, 1);
    scans_.type(panel, std::move(takeKeys(1).front()));
    return true;
}

TypedKeys InputFilter::takeKeys(std::size_t count) {
    const auto end = keys_.begin() + static_cast<std::ptrdiff_t>(count);
    TypedKeys taken(std::make_move_iterator(keys_.begin()), std::make_move_iterator(end));
    keys_.erase(keys_.begin(), end);
    return taken;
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

/** Brings a scan to its place. False: its keys are typed where the cursor is. */
bool InputFilter::giveScan(Panel& panel, Held* held, const ScanAhead& ahead) {
    if (isMessage(panel)) return held && keep(*held, ahead.keys);
    TypedKeys scan = takeKeys(ahead.keys);
    switch (scans_.bring(panel, scan, ahead, held)) {
        case ScanSorter::Place::taken:
            return true;
        case ScanSorter::Place::below:
            held->readable = scan.back().time + scannersPace;
            std::ranges::move(scan, std::back_inserter(held->keys));
            beep();  // it is kept, and the bar at the top tells so
            Screen::get().showBar();
            return true;
        case ScanSorter::Place::cursor:
            break;
    }
    std::move(scan.rbegin(), scan.rend(), std::front_inserter(keys_));
    return false;
}

int InputFilter::waitingScans() const {
    int scans = 0;
    for (const Held& held : held_)
        for (std::size_t i = 1; i < held.keys.size() && !isMessage(*held.panel); ++i)
            scans += keyOf(*held.keys[i].event) == key::Enter && isCharacter(*held.keys[i - 1].event);
    return scans;
}

/** What a hand has typed ahead has an Esc of its own. After scans it is meant for what the user sees. */
bool InputFilter::onlyScansWait() const {
    std::size_t first = 0;
    while (first < keys_.size()) {
        const std::size_t scan = scanWithEnters(keys_, first);
        if (!scan) return false;
        first += scan;
    }
    return true;
}

InputFilter::Held* InputFilter::heldOver(const Panel& panel) {
    const auto found = std::ranges::find(held_, &panel, &Held::panel);
    return found == held_.end() ? nullptr : &*found;
}

void InputFilter::hold(Panel& panel) {
    if (Screen::get().keyboard() != &panel) {  // of a report: nothing was typed at it yet
        held_.push_back({&panel, 0, refuses(panel), {}});
    } else if (isMessage(panel) || refuses(panel)) {
        held_.push_back({&panel, clock() + reading, refuses(panel), std::move(keys_)});
        keys_.clear();
    } else if (const Panel* reader = readerUnder(panel); reader && reader != &panel) {
        held_.push_back({&panel, panel.state().takesScan ? 0 : scans_.endOfBurst(), false, {}});
    }
}

/** Scans that wait for a document under a report's window go there as soon as the user does. */
void InputFilter::leave(Panel& panel) {
    Held* const held = heldOver(panel);
    if (!held || !panel.beside() || isMessage(panel)) return;
    std::move(held->keys.rbegin(), held->keys.rend(), std::front_inserter(keys_));
    held->keys.clear();
}

/**
 * Whether the next key was typed before the window could be seen. Each key of a burst prolongs that time. In a message box
 * the Enter that a scan still lacks is no answer either, unless it comes longer after the code than any scanner stalls.
 */
bool InputFilter::wasMeantBefore(const Held& held) const {
    const qint64 time = keys_.front().time;
    return time < held.readable || (isMessage(*held.panel) && keyOf(*keys_.front().event) == key::Enter &&
                                    unfinishedScan(held.keys) > 1 && time < held.keys.back().time + longestGap);
}

/** Keeps keys for the window below. A scan that goes on after a stall is put together again. */
bool InputFilter::keep(Held& held, std::size_t count) {
    TypedKeys keys = takeKeys(count);
    const std::size_t begun = unfinishedScan(held.keys);
    const int longest = begun > 1 ? longestGap : count > 1 ? handsPause : scannersPace;
    const bool goesOn = begun && keys.front().time < held.keys.back().time + longest;
    const qint64 pause = isMessage(*held.panel) || held.refuses ? reading : scannersPace;
    held.readable = std::max(held.readable, keys.back().time + pause);
    std::ranges::move(keys, std::back_inserter(held.keys));
    closeUp(held.keys, count + (goesOn ? begun : 0));
    return true;
}

/** Scans that waited for a document go with it: their Enter would choose something in the menu below. */
void InputFilter::release(Panel& panel) {
    slips_.closed(panel);
    Screen::get().showBar();
    if (panel.state().addsLine) {
        std::erase_if(keys_, [](const TypedKey& typed) { return typed.refused; });
        for (ScanAhead scan; !keys_.empty() && (scan = scanIn(keys_)).whole; beep()) takeKeys(scan.keys);
    }
    const auto own = std::ranges::find(held_, &panel, &Held::panel);
    if (own == held_.end()) return;
    TypedKeys kept = std::move(own->keys);
    const Panel* const next = Screen::get().keyboard();
    if (Held* const above = next && !isMessage(panel) && !own->refuses ? heldOver(*next) : nullptr;
        above && !isMessage(*next)) {  // what waits for the document goes past the windows between
        std::ranges::move(kept, std::back_inserter(above->keys));
        held_.erase(own);
        return;
    }
    // After a box that refused nothing, only the shortcuts that were tried on it are dropped
    const auto suits = [&panel, refused = own->refuses](const TypedKey& typed) {
        return !refused && !(isMessage(panel) && isShortcut(*typed.event));
    };
    held_.erase(own);
    const std::size_t meanwhile = kept.size();
    std::ranges::move(keys_, std::back_inserter(kept));
    keys_.clear();
    for (std::size_t i = 0; i < kept.size();) {
        const std::size_t scan = scanWithEnters(kept, i);
        if (!scan && i < meanwhile && !suits(kept[i])) {
            kept[i].refused = true;
            if (isCharacter(*kept[i].event)) keys_.push_back(std::move(kept[i]));
            ++i;
            continue;
        }
        for (const std::size_t end = i + std::max<std::size_t>(scan, 1); i < end; ++i)
            keys_.push_back(std::move(kept[i]));
    }
}

/** The press goes on to the widget only when the focus could move there. */
bool InputFilter::press(QMouseEvent& event) {
    ++clicks_;
    pump();
    Screen& screen = Screen::get();
    const QPoint at = pointer_ = mouse_ = left_ = event.position().toPoint();
    const Hit target = hit(screen.childAt(at));
    if (!target.panel) return true;  // the notice of a report
    if (target.panel->busy() || target.panel->done()) return false;
    if (target.panel->beside() && somebodySignsIn()) return false;
    if (slips_.isSlip(event, *target.panel, clock())) return false;
    // A press beside the titles of the menu bar opens nothing, and the window over the main one goes on with the keyboard
    if (!target.widget || target.widget->control.part != Part::bar) screen.give(*target.panel);
    const WindowState& window = target.panel->state();
    if (window.fleeting || ((window.popup || window.closesWhenLeft) && !target.panel->body().contains(at))) {
        target.panel->event({}, [&] { target.panel->leave(false); });
        repeatsPress();  // what lies beside it was in sight, and may be pressed at once
        return false;
    }
    if (!target.widget) return target.panel->pressAllowed(nullptr);
    return target.panel->pressAllowed(&target.widget->control);
}

}  // namespace ui
