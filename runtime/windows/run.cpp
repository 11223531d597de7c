/*
 * Opens windows and waits for their answers: on the thread of the windows in a nested event loop,
 * on another thread by handing the panel over and sleeping until it has ended. Boxes and menus are
 * built as ordinary windows and go through the same Window::run(). program() puts the application
 * and the screen around the work, and ends windows and background work after it. atWork() is
 * lowered while a report waits for its window and raised again when it is woken.
 */
#include <algorithm>
#include <condition_variable>
#include <iostream>
#include <mutex>
#include <QApplication>
#include <QCursor>
#include <QSessionManager>
#include <QTimer>

#include "runtime/host/desktop.h"
#include "runtime/windows/home.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/screen_size.h"
#include "runtime/windows/server_wait.h"
#include "runtime/windows/window_options.h"

/** How windows run: on the thread of the windows in a loop of their own, for a report while its thread sleeps. */
namespace ui {
namespace {

bool runHere(WindowState& state) {
    Screen& screen = Screen::get();
    if (screen.ending()) return false;
    screen.followAll();
    const auto forFingers = [](const Panel* below) { return below->state().fingers; };
    // One open panel with `fingers` set is enough to make this window one for touch.
    state.touch = state.touch || std::ranges::any_of(screen.panels(), forFingers);
    const bool hadKeyboard = keyboardShown();
    Panel panel(state, qv::Session::current(), false, &screen);
    QEventLoop loop;
    panel.ended = [&loop] { loop.quit(); };
    // The nested loop starts with 0 pauses; the former number is put back once it has ended.
    const int pauses = InputFilter::get().pauses(0);
    screen.add(panel);
    panel.open();
    InputFilter::get().hold(panel);
    panel.start();
    // start() may already end the window. A quit() before exec() has no effect, so the loop would
    // then run on with nothing to end it.
    if (!panel.done()) loop.exec();
    InputFilter::get().pauses(pauses);
    screen.remove(panel);
    if (state.touch && !hadKeyboard) showKeyboard(false);  // it was called for this window
    InputFilter::get().release(panel);
    return state.completed;
}

/** The thread of a report that waits for its answer. */
struct Sleeper {
    std::mutex lock;
    std::condition_variable changed;
    bool awake = false;

    void wake() {
        // Counted before the sleeper can go on, so that it does not run uncounted.
        ++atWork();
        const std::lock_guard guard(lock);
        awake = true;
        changed.notify_all();
    }
    void sleep() {
        std::unique_lock guard(lock);
        // The condition covers a wake() that came before the wait, and wakeups without a cause.
        changed.wait(guard, [this] { return awake; });
    }
};

/** Several reports can wait for their answers in any order, since no loop is nested for them. */
bool runBeside(WindowState& state) {
    // Shared, because the report may return while wake() is still letting go of the lock. On the
    // report's stack the lock could be gone by then.
    const auto sleeper = std::make_shared<Sleeper>();
    // `state` may be a reference, since its owner sleeps below until wake(). `session` is looked
    // up here, still on the report's thread.
    onScreen([&state, &session = qv::Session::current(), sleeper] {
        Screen& screen = Screen::get();
        --atWork();
        // No window opens, but the report must be woken all the same, or it would sleep for good.
        if (screen.ending()) return sleeper->wake();
        Panel* panel = new Panel(state, session, true, &screen);
        panel->ended = [&screen, panel, sleeper] {
            panel->hide();
            screen.remove(*panel);
            InputFilter::get().release(*panel);
            // Its last event is still on the way back through the widgets
            QTimer::singleShot(0, &InputFilter::get(), [panel, sleeper] {
                // By now `ended` has returned, so the delete does not destroy a function that is
                // still running. The panel goes before the sleeper wakes, because it was built on
                // the report's state, which may be gone soon after.
                delete panel;
                sleeper->wake();
                InputFilter::get().pump();
            });
        };
        screen.add(*panel);
        panel->open();
        InputFilter::get().hold(*panel);
        panel->start();
    });
    sleeper->sleep();
    return state.completed;
}

}  // namespace

bool Window::run() {
    takeUnknownCode(*state_);
    return Screen::here() ? runHere(*state_) : runBeside(*state_);
}

bool runPopup(Window& window, const QWidget& under) {
    window.state().popup = true;
    window.state().at = under.mapTo(&Screen::get(), QPoint(0, under.height() + 2));
    // For a widget 30 high whose top is at 100, `at` is 132 and `above` is 97: 2 below its lower
    // edge and 3 over its upper one.
    window.state().above = window.state().at.y() - under.height() - 5;
    return window.run();
}

std::atomic<int>& atWork() {
    static std::atomic<int> count = 0;
    return count;
}

void giveTurn() {
    if (Screen::here() && qApp) QCoreApplication::processEvents();
}

int program(int argc, char** argv, Hook<int()> work) {
    static int count = argc;  // Qt keeps the reference
    host::prepareDesktop();
    new QApplication(count, argv);
    if (QGuiApplication::platformName() == "offscreen")
        Screen::get().show();  // in the size of its pictures
    else
        Screen::get().showMaximized();
    Screen::get().listenForCalls();
    tellSlowServers();
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, [](QSessionManager& session) {
        // The end of the desktop's session is called off only if the user may still be asked and
        // mayEnd() refuses.
        if (session.allowsInteraction() && !Screen::get().mayEnd()) session.cancel();
    });
    // Stays 1 if the work throws, so that the caller learns of the failure.
    int result = 1;
    try {
        result = work();
    } catch (const std::exception& error) {
        if (QGuiApplication::platformName() == "offscreen") {
            qv::logError("(no window)", error);
            std::cerr << error.what() << '\n';  // nobody could answer a message
        } else {
            showError(error);
        }
    }
    // A report asleep in runBeside() goes on only after its window has ended, so the windows come
    // first and the background work second.
    Screen::get().endAll();
    qv::endBackgroundWork();
    Screen::get().hide();
    return result;
}

std::string withoutMnemonic(std::string_view text) {
    std::string caption;
    // A single & would mark the next letter as the mnemonic, so "A&B" becomes "A&&B".
    for (const char c : text) caption.append(c == '&' ? 2 : 1, c);
    return caption;
}

namespace {

// On other threads the answer is false, and the width is not read there.
bool isNarrowerThan(int width) { return Screen::here() && Screen::get().width() < width; }

}  // namespace

bool isScreenNarrow() { return isNarrowerThan(1200); }
bool isScreenSmall() { return isNarrowerThan(1000); }

void topBar(Label company, std::vector<Fact> right) {
    // The function owns its copies, so it does not depend on how long the caller's text lives.
    onScreen([company = std::string(company), right = std::move(right)] { Screen::get().bar(company, right); });
}

// ------------------------------------------------------------------------------------------------------------- boxes

namespace {

std::vector<std::string> parted(std::string_view text) {
    std::vector<std::string> parts;
    // With <= an empty text gives one empty part, and a | at the end gives an empty last one: "a|"
    // becomes "a" and "".
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t to = std::min(text.find('|', from), text.size());
        parts.emplace_back(text.substr(from, to - from));
        from = to + 1;
    }
    return parts;
}

const char* usualTitle(Icon icon) {
    switch (icon) {
        case Icon::error:
            return "Mensaje de Error";
        case Icon::question:
            return "Mensaje de Confirmación";
        default:
            return "Mensaje de Advertencia";
    }
}

}  // namespace

/** Adds the text and the buttons, and answers the number of the one pressed or, for Esc, `escape`. */
static int runBox(Window& w, Label text, Label buttons, int standard, int escape) {
    std::string lines(text);
    for (char& c : lines)
        if (c == '|') c = '\n';
    w.text(lines);
    // `answer` keeps `escape` unless a button is pressed.
    int answer = escape, number = 0;
    for (const std::string& caption : parted(buttons)) {
        ++number;
        // `number` is copied, as each button needs its own. `answer` can be a reference, because
        // run() returns before this frame ends.
        Control& button = w.command(caption, [&w, &answer, number] { answer = number, w.close(true); });
        button.state().atRight = true;
        if (number == standard) button.main(), w.focus(button);
    }
    w.run();
    return answer;
}

int choose(Label text, Label buttons, int standard, Icon icon, Label title) {
    Window w(title.empty() ? Label(usualTitle(icon)) : title, "");
    w.state().icon = icon == Icon::none ? Icon::info : icon;
    // Esc counts as the last button: with "&Sí|&No" it answers 2.
    return runBox(w, text, buttons, standard, static_cast<int>(parted(buttons).size()));
}

bool askInHaste(Label question, Answers answers) {
    constexpr int second = 1000;
    Window w(usualTitle(Icon::question), "");
    w.state().icon = Icon::question;
    noEnterAtFirst(w, second);
    return runBox(w, question, "&Sí|&No", answers.enter, answers.escape) == 1;
}

void message(Label text, Icon icon, Label title) { choose(text, "&Aceptar", 1, icon, title); }

bool passes(const qv::Verdict& verdict) {
    if (verdict.refused()) message(verdict.why());
    return verdict.ok();
}

void showError(const std::exception& error, Label text, Icon icon) {
    // The panel is looked up only on the thread of the windows and once there is an application;
    // errors from elsewhere are logged without a window.
    const Panel* const panel = qApp && Screen::here() ? Screen::get().keyboard() : nullptr;
    qv::logError(panel ? panel->state().name : "(no window)", error);
    message(text.empty() ? error.what() : text, icon);
}

bool ask(Label question, bool yes, Label title) {
    return choose(question, "&Sí|&No", yes ? 1 : 2, Icon::question, title) == 1;
}

int menu(Label items) {
    Screen& screen = Screen::get();
    Window w("", "");
    std::int32_t chosen = 0;
    ControlState& list = add(w, Part::menu, "", chosen);
    int number = 0;
    constexpr int separator = -1;  // with the value of `chosen`, the menu would open on it
    // Separators take no number: "a|-|b" gives 1, -1 and 2, so callers count only the real
    // entries.
    for (const std::string& item : parted(items)) list.choices.push_back({item, item == "-" ? separator : ++number});
    list.accepted = [&w] { w.close(true); };
    w.state().popup = true;
    w.state().at = InputFilter::get().pointer();
    if (const Panel* panel = screen.keyboard(); panel && panel->now.key && panel->state().focus) {
        const QWidget* widget = panel->state().focus->widget;
        // At the widget with the focus instead of the pointer, and at most 60 down: a field 24
        // high gives 24, a list 400 high gives 60.
        w.state().at = widget->mapTo(&screen, QPoint(12, std::min(widget->height(), 60)));
    }
    // Entries count from 1, so 0 can only mean that nothing was chosen.
    return w.run() ? chosen : 0;
}

}  // namespace ui
