#include "runtime/testing/scripted_user.h"

#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QMouseEvent>
#include <QThreadPool>
#include <QTimer>
#include <QWindow>
#include <thread>

#include "runtime/error.h"
#include "runtime/testing/fingers.h"
#include "runtime/testing/mouse.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

constexpr auto longest = std::chrono::seconds(60);  // for one turn of the program
constexpr int thinking = 1000;                      // a user's, by the program's clock

struct Stopped : qv::Error {
    using Error::Error;
};

QString words(std::string_view text) { return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())); }
QString plain(const std::string& caption) { return look::plain(words(caption)); }

}  // namespace

/** Script and program take turns: the script hands over an act and sleeps until the program waits for input again. */
struct Stage {
    static Stage& of(User& user) { return user.stage_; }

    QObject here;  // of the windows' thread; what was left for later goes with it
    std::mutex lock;
    std::condition_variable changed;
    bool scriptsTurn = false, ended = false;
    bool performed = false;   // the act of this turn
    std::string problem;      // of an act or a question
    Panel* chosen = nullptr;  // another window than the one with the keyboard

    struct PacedKey {
        int key;
        QString text;
        qint64 time;
    };
    std::deque<PacedKey> paced;  // of a burst, still to be sent

    void turn(const std::function<void()>& act);
    bool turnUnlessEnded(const std::function<void()>& act);
    void perform(const std::function<void()>& act);
    void watch(int delay = 0);
    bool idle() const;
    bool over();
    User user() { return User(*this); }
    Panel& panel();
    ControlState& control(std::string_view caption);
    ControlState& list(int number);
    int line(ControlState& list, std::string_view text);
    void clickOn(ControlState& control, const QRect& place, Qt::MouseButton button = Qt::LeftButton,
                 bool twice = false);
    void send(int key, const QString& text, qint64 time = 0);  // 0: now, after a user's time to think
    void schedulePaced();
};

void Stage::turn(const std::function<void()>& act) {
    if (!turnUnlessEnded(act)) throw Stopped("the program has ended, but the script goes on");
}

/** Runs the act on the thread of the windows, in whatever event loop runs there. False: the program ended before it. */
bool Stage::turnUnlessEnded(const std::function<void()>& act) {
    std::unique_lock guard(lock);
    if (ended) return false;
    scriptsTurn = performed = false;
    problem.clear();
    QMetaObject::invokeMethod(&here, [this, &act] { perform(act); }, Qt::QueuedConnection);
    if (!changed.wait_for(guard, longest, [&] { return scriptsTurn || ended; })) {
        std::fprintf(stderr, "The program does not come back to wait for input.\n");
        std::_Exit(3);
    }
    if (!problem.empty()) throw Stopped(problem);
    return performed;
}

void Stage::perform(const std::function<void()>& act) {
    if (over()) return;  // nobody waits for it any more
    if (!idle()) return QTimer::singleShot(1, &here, [this, &act] { perform(act); });
    performed = true;
    watch();
    try {
        act();
    } catch (const Stopped& stop) { problem = stop.what(); }
}

/** The program waits for input: nothing calculates, no key is under way, no window is closing. */
bool Stage::idle() const {
    const Panel* const keyboard = Screen::get().keyboard();
    if (InputFilter::get().paused() || atWork() || !paced.empty()) return false;
    return !keyboard || (!keyboard->busy() && !keyboard->done() && InputFilter::get().empty());
}

/** Ends the program's turn once an event loop has nothing left to do: this comes after all that waits. */
void Stage::watch(int delay) {
    QTimer::singleShot(delay, &here, [this] {
        if (!idle()) return watch(1);
        const std::lock_guard guard(lock);
        scriptsTurn = true;
        changed.notify_all();
    });
}

bool Stage::over() {
    const std::lock_guard guard(lock);
    return ended;
}

Panel& Stage::panel() {
    const auto& open = Screen::get().panels();
    if (chosen && std::find(open.begin(), open.end(), chosen) != open.end()) return *chosen;
    chosen = nullptr;
    if (!Screen::get().keyboard()) throw Stopped("no window is open");
    return *Screen::get().keyboard();
}

ControlState& Stage::control(std::string_view caption) {
    ControlState* found = nullptr;  // the one on the open page, where several pages have it
    for (auto& c : panel().state().controls)
        if (c->visible && plain(c->caption) == words(caption) && (!found || !found->widget->isVisible()))
            found = c.get();
    if (found) return *found;
    throw Stopped("\"" + panel().state().title + "\" has no control \"" + std::string(caption) + "\"");
}

ControlState& Stage::list(int number) {
    for (auto& c : panel().state().controls)
        if (c->part == Part::list && c->visible && !--number) return *c;
    throw Stopped("\"" + panel().state().title + "\" has no such list");
}

int Stage::line(ControlState& list, std::string_view text) {
    const QStringList lines = list.widget->lines();
    for (int i = 0; i < lines.size(); ++i)
        if (lines[i].contains(words(text))) return i;
    throw Stopped("no row on the screen holds \"" + std::string(text) + "\"");
}

void clickAt(const QPoint& at, Qt::MouseButton button, bool twice) {
    InputFilter::get().skip(thinking);
    QWindow* const window = Screen::get().windowHandle();
    const auto send = [&](QEvent::Type type, Qt::MouseButtons held) {
        QMouseEvent event(type, at, window->mapToGlobal(at), button, held, Qt::NoModifier);
        QCoreApplication::sendEvent(window, &event);
    };
    send(QEvent::MouseButtonPress, button);
    if (twice) {
        send(QEvent::MouseButtonRelease, {});
        send(QEvent::MouseButtonDblClick, button);
    }
    send(QEvent::MouseButtonRelease, {});
}

void Stage::clickOn(ControlState& c, const QRect& place, Qt::MouseButton button, bool twice) {
    if (!c.widget->isVisible()) throw Stopped("\"" + c.caption + "\" is not on the open page");
    panel().reveal(c);
    clickAt(c.widget->mapTo(&Screen::get(), place.center()), button, twice);
}

void Stage::send(int key, const QString& text, qint64 time) {
    if (!time) InputFilter::get().skip(thinking);
    if (chosen) Screen::get().give(panel());
    const auto post = [&](QEvent::Type type, int code, Qt::KeyboardModifiers modifiers) {
        QKeyEvent event(type, code, modifiers, text);
        event.setTimestamp(static_cast<quint64>(time));
        QCoreApplication::sendEvent(Screen::get().windowHandle(), &event);
    };
    if (key == key::Alt + key::F4) return void(Screen::get().close());  // as the desktop does
    if (key == key::Alt) {                                              // by itself
        post(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
        return post(QEvent::KeyRelease, Qt::Key_Alt, {});
    }
    Qt::KeyboardModifiers modifiers;
    if (key & key::Shift) modifiers |= Qt::ShiftModifier;
    if (key & key::Ctrl) modifiers |= Qt::ControlModifier;
    if (key & key::Alt) modifiers |= Qt::AltModifier;
    post(QEvent::KeyPress, key & ~(key::Shift | key::Ctrl | key::Alt), modifiers);
}

/** The next key is scheduled before this one is sent, since a key can open a window and not return for long. */
void Stage::schedulePaced() {
    if (paced.empty()) return;
    const auto wait = std::chrono::milliseconds(std::max<qint64>(0, paced.front().time - InputFilter::get().clock()));
    QTimer::singleShot(wait, Qt::PreciseTimer, &here, [this] {
        const PacedKey next = paced.front();
        paced.pop_front();
        schedulePaced();
        send(next.key, next.text, next.time);
    });
}

namespace {

std::vector<std::pair<int, QString>> keys(std::string_view text) {
    std::vector<std::pair<int, QString>> keys;
    for (const QChar c : words(text)) {
        if (c == '\n')
            keys.emplace_back(key::Enter, "\r");
        else if (c == '\t')
            keys.emplace_back(key::Tab, "\t");
        else if (c.isLowSurrogate())  // one key with the half before it
            keys.back() = {0, keys.back().second + c};
        else
            keys.emplace_back(c.toUpper().unicode(), QString(c));
    }
    return keys;
}

}  // namespace

void User::type(std::string_view text) {
    for (const auto& [key, typed] : keys(text)) stage_.turn([&, key = key, typed = typed] { stage_.send(key, typed); });
}

void User::press(int key) {
    stage_.turn([&] {
        const int plain = key & ~(key::Shift | key::Alt);  // as keyboards do
        stage_.send(key, plain < 128 && plain >= 32 ? QString(QChar(plain)).toLower() : QString());
    });
}

/**
 * Paced keys are sent by timers of the windows' own thread. So a busy machine delays them together with the timer that
 * waits for the next key of a scan, and never cuts a scan in two.
 */
void User::burst(std::string_view text, int milliseconds) {
    const auto all = keys(text);
    stage_.turn([&] {
        InputFilter::get().skip(thinking);
        const qint64 start = InputFilter::get().clock();
        if (milliseconds) {
            for (std::size_t i = 0; i < all.size(); ++i)
                stage_.paced.push_back({all[i].first, all[i].second, start + static_cast<qint64>(i) * milliseconds});
            return stage_.schedulePaced();
        }
        InputFilter::get().pause(true);
        for (const auto& [key, typed] : all) stage_.send(key, typed, start);
        InputFilter::get().pause(false);
        InputFilter::get().pump();
    });
}

void User::click(std::string_view caption) {
    stage_.turn([&] {
        for (auto& c : stage_.panel().state().controls) {  // pages, segments and open menus go by their choices
            if (!c->visible || c->part == Part::drop || !c->widget->isVisible()) continue;
            for (std::size_t i = 0; i < c->choices.size(); ++i)
                if (plain(c->choices[i].text.asText()) == words(caption))
                    return stage_.clickOn(*c, c->widget->place(static_cast<int>(i)));
        }
        ControlState& c = stage_.control(caption);
        stage_.clickOn(c, QRect(0, 0, std::min(c.widget->width(), 60), c.widget->height()));
    });
}

void User::rightClick(std::string_view what) {
    stage_.turn([&] {
        for (auto& c : stage_.panel().state().controls)
            if (c->part == Part::list && c->visible && !c->widget->lines().filter(words(what)).isEmpty())
                return stage_.clickOn(*c, c->widget->place(stage_.line(*c, what)), Qt::RightButton);
        ControlState& c = stage_.control(what);
        stage_.clickOn(c, c.widget->rect(), Qt::RightButton);
    });
}

/** The taps have the system's times, as those of a real mouse do. After a pause the second one falls a little lower. */
void doubleTap(User& user, std::string_view caption, int pause) {
    constexpr quint64 systemsClock = 1'000'000;  // is another one than the program's
    Stage& stage = Stage::of(user);
    QPoint at;
    quint64 time = 0;
    const auto send = [&](std::initializer_list<QEvent::Type> types) {
        QWindow* const window = Screen::get().windowHandle();
        for (const QEvent::Type type : types) {
            const Qt::MouseButton held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
            QMouseEvent event(type, at, window->mapToGlobal(at), Qt::LeftButton, held, Qt::NoModifier);
            event.setTimestamp(time);
            QCoreApplication::sendEvent(window, &event);
        }
    };
    const auto again = [&] {
        time += static_cast<quint64>(pause);
        send({QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease});
    };
    stage.turn([&] {
        const ControlState& c = stage.control(caption);
        at = c.widget->mapTo(&Screen::get(), c.widget->rect().center());
        InputFilter::get().skip(thinking);
        time = systemsClock + static_cast<quint64>(InputFilter::get().clock());
        send({QEvent::MouseButtonPress, QEvent::MouseButtonRelease});
        if (!pause) again();
    });
    if (!pause) return;
    std::this_thread::sleep_for(std::chrono::milliseconds(pause));
    stage.turn([] {});  // a busy computer may not have come to what follows the first tap
    at += QPoint(2, 8);
    stage.turn(again);
}

void callKeyboard(User& user) {
    Stage& stage = Stage::of(user);
    stage.turn([&] {
        const Panel& panel = stage.panel();
        if (panel.keyboardIcon().isEmpty()) throw Stopped("\"" + panel.state().title + "\" offers no keyboard");
        clickAt(panel.mapToParent(panel.keyboardIcon().center()));
    });
}

void swipe(User& user, int rows) {
    Stage& stage = Stage::of(user);
    stage.turn([&] {
        const Widget& widget = *stage.list(1).widget;
        const QPoint from = widget.mapTo(&Screen::get(), widget.place(1).center());
        const QPoint to = from - QPoint(0, rows * widget.place(0).height());
        QWindow* const window = Screen::get().windowHandle();
        const auto send = [&](QEvent::Type type, const QPoint& at, Qt::MouseButton button, Qt::MouseButtons held) {
            QMouseEvent event(type, at, window->mapToGlobal(at), button, held, Qt::NoModifier);
            QCoreApplication::sendEvent(window, &event);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
        send(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, to, Qt::LeftButton, {});
    });
}

void stalledScan(User& user, std::string_view before, std::string_view after, int stall, int held) {
    Stage& stage = Stage::of(user);
    stage.turn([&] {
        InputFilter::get().skip(thinking);
        qint64 time = InputFilter::get().clock();
        for (const std::string_view part : {before, after}) {
            for (const auto& [key, typed] : keys(part)) stage.paced.push_back({key | held, typed, time});
            time += stall;
            held = 0;
        }
        stage.schedulePaced();
    });
}

bool scrolls(User& user) {
    Stage& stage = Stage::of(user);
    bool tooHigh = false;
    stage.turn([&] { tooHigh = stage.panel().scrolls(); });
    return tooHigh;
}

void User::pick(std::string_view caption) {
    stage_.turn([&] {
        ControlState& c = stage_.control(caption);
        stage_.clickOn(c, c.widget->place(0));
    });
}

void User::answer(std::string_view button) {
    stage_.turn([&] {
        if (stage_.panel().state().icon == Icon::none)
            throw Stopped("no message is open to answer \"" + std::string(button) + "\"");
        ControlState& c = stage_.control(button);
        stage_.clickOn(c, c.widget->rect());
    });
}

void User::tap(std::string_view key) {
    stage_.turn([&] {
        const QRect place = keyOnScreen(words(key));
        if (place.isEmpty()) throw Stopped("the screen shows no key \"" + std::string(key) + "\"");
        clickAt(place.center());
    });
}

std::string User::title() {
    std::string title;
    stage_.turn([&] { title = stage_.panel().state().title; });
    return title;
}

std::string User::message() {
    std::string text;
    stage_.turn([&] {
        const WindowState& window = stage_.panel().state();
        if (window.icon != Icon::none) text = window.controls.front()->caption;
    });
    std::replace(text.begin(), text.end(), '\n', '|');
    return text;
}

std::string User::focus() {
    std::string caption;
    stage_.turn([&] {
        if (const ControlState* c = stage_.panel().state().focus) caption = plain(c->caption).toStdString();
    });
    return caption;
}

std::string User::value(std::string_view caption) {
    std::string value;
    stage_.turn([&] { value = stage_.control(caption).widget->shown().toStdString(); });
    return value;
}

bool User::shows(std::string_view caption) {
    bool shown = false;
    stage_.turn([&] {
        for (auto& c : stage_.panel().state().controls)
            shown |= c->visible && c->widget->isVisible() && plain(c->caption) == words(caption);
    });
    return shown;
}

bool User::enabled(std::string_view caption) {
    bool enabled = false;
    stage_.turn([&] {
        const ControlState& c = stage_.control(caption);
        enabled = c.enabled && !c.locked;
    });
    return enabled;
}

std::int64_t User::rows(int list) {
    std::int64_t count = 0;
    stage_.turn([&] { count = stage_.list(list).handle.count(); });
    return count;
}

std::vector<std::string> User::lines(int list) {
    std::vector<std::string> lines;
    stage_.turn([&] {
        for (const QString& line : stage_.list(list).widget->lines()) lines.push_back(line.toStdString());
    });
    return lines;
}

std::string User::row(int list) {
    std::string row;
    stage_.turn([&] { row = stage_.list(list).widget->shown().toStdString(); });
    return row;
}

void User::row(std::string_view text, int list) {
    stage_.turn([&] {
        ControlState& c = stage_.list(list);
        stage_.clickOn(c, c.widget->place(stage_.line(c, text)));
    });
}

void User::doubleClick(std::string_view text, int list) {
    stage_.turn([&] {
        ControlState& c = stage_.list(list);
        stage_.clickOn(c, c.widget->place(stage_.line(c, text)), Qt::LeftButton, true);
    });
}

void User::drag(std::string_view text, int from, int to) {
    stage_.turn([&] {
        ControlState& source = stage_.list(from);
        Screen& screen = Screen::get();
        const QPoint start = source.widget->mapTo(&screen, source.widget->place(stage_.line(source, text)).center());
        const QPoint end = stage_.list(to).widget->mapTo(&screen, stage_.list(to).widget->rect().center());
        QWindow* const window = screen.windowHandle();
        const auto send = [&](QEvent::Type type, const QPoint& at, Qt::MouseButton button, Qt::MouseButtons held) {
            QMouseEvent event(type, at, window->mapToGlobal(at), button, held, Qt::NoModifier);
            QCoreApplication::sendEvent(window, &event);
        };
        send(QEvent::MouseButtonPress, start, Qt::LeftButton, Qt::LeftButton);
        for (const QPoint& at : {(start + end) / 2, end}) send(QEvent::MouseMove, at, Qt::NoButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, end, Qt::LeftButton, {});
    });
}

void User::heading(std::string_view text, int list) {
    stage_.turn([&] {
        ControlState& c = stage_.list(list);
        const QRect place = c.widget->heading(words(text));
        if (place.isEmpty()) throw Stopped("the list has no column \"" + std::string(text) + "\"");
        stage_.clickOn(c, place);
    });
}

void User::other(std::string_view title) {
    for (int left = 100; true; --left) {
        bool open = false;
        stage_.turn([&] {
            for (Panel* panel : Screen::get().panels())
                if (!open && words(panel->state().title) == words(title)) open = (stage_.chosen = panel);
            if (!open && !left) throw Stopped("no window \"" + std::string(title) + "\" is open");
        });
        if (open) return;
        wait(20);  // a timer may open it
    }
}

void User::screen(int width, int height) {
    stage_.turn([&] { Screen::get().resize(width, height); });
}

void User::wait(int milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    stage_.turnUnlessEnded([] {});  // a timer may have ended it
}

void User::comeBack() {
    stage_.turn([] {
        QEvent back(QEvent::WindowActivate);
        QCoreApplication::sendEvent(&Screen::get(), &back);
    });
}

void User::shot(const std::string& file) {
    stage_.turn([&] {
        Screen& screen = Screen::get();
        const bool painted = screen.updatesEnabled();
        screen.setUpdatesEnabled(true);
        const QPixmap picture = screen.grab();
        screen.setUpdatesEnabled(painted);
        if (file.empty()) return;
        QString path = words(file);
        if (QFileInfo(path).isRelative()) path = QCoreApplication::applicationDirPath() + "/../shots/" + path;
        QDir().mkpath(QFileInfo(path).path());
        if (!picture.save(path)) throw Stopped("cannot write " + path.toStdString());
    });
}

void pressMeanwhile(int key) {
    onScreen([key] {
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        QCoreApplication::sendEvent(Screen::get().windowHandle(), &event);
    });
}

void play(Hook<void()> program, Hook<void(User&)> script) {
    Screen& screen = Screen::get();
    InputFilter::get();
    forgetAfterwards(true);
    screen.setUpdatesEnabled(QGuiApplication::platformName() != "offscreen");
    screen.show();
    Stage stage;
    // A busy Wine may lose the call that wakes the windows' thread, which then sleeps on until anything else wakes it.
    QTimer pulse;
    pulse.start(100);
    std::string failure;
    std::thread user([&] {
        User u = stage.user();
        try {
            stage.turnUnlessEnded([] {});  // a program that asks nothing may be through already
            script(u);
            std::string open;
            stage.turnUnlessEnded([&] { open = screen.keyboard() ? screen.keyboard()->state().title : ""; });
            if (!open.empty()) failure = "the script leaves \"" + open + "\" open";
        } catch (const std::exception& problem) { failure = problem.what(); }
        onScreen([&] { screen.endAll(); });
    });
    std::string thrown;
    try {
        program();
    } catch (const std::exception& error) { thrown = error.what(); }
    qv::endBackgroundWork();
    {
        const std::lock_guard guard(stage.lock);
        stage.ended = true;
        stage.changed.notify_all();
    }
    user.join();
    QCoreApplication::processEvents();
    screen.begin();
    forgetAfterwards(false);
    QThreadPool::globalInstance()->waitForDone();  // a test that forks next would copy the locks of threads that end
    if (!thrown.empty()) throw qv::Error(thrown);
    if (!failure.empty()) throw qv::Error("The scripted user: " + failure);
}

}  // namespace ui
