/*
 * Closes all windows, at once or when a polled condition holds, and lets a question appear above
 * the top one. Each endAll() here is paired with a later begin().
 */
#include "runtime/windows/user_change.h"

#include <QTimer>

#include "runtime/windows/input_filter.h"
#include "runtime/windows/screen.h"

namespace ui {

void closeAllWindows() {
    Screen& screen = Screen::get();
    // A closing that is under way is left to whoever started it.
    if (screen.ending()) return;
    screen.endAll();
    qv::endBackgroundWork();
    screen.begin();
}

bool interrupt(const Hook<void()>& question) {
    Screen& screen = Screen::get();
    Panel* const top = screen.modal();
    if (screen.ending() || InputFilter::get().paused() || !top || top->busy() || top->done()) return false;
    top->event({}, [&] { question(); });
    return true;
}

CloseWindowsWhen::CloseWindowsWhen(Hook<bool()> condition) : condition_(std::move(condition)) {
    constexpr int everyMilliseconds = 250;
    Screen& screen = Screen::get();
    timer_ = std::make_unique<QTimer>();
    timer_->callOnTimeout([this, &screen] {
        if (screen.ending() || !condition_()) return;
        // begin() waits for the destructor, so this object must outlive the windows it closes.
        closed_ = true;
        screen.endAll();
    });
    timer_->start(everyMilliseconds);
}

CloseWindowsWhen::~CloseWindowsWhen() {
    if (closed_) Screen::get().begin();
}

}  // namespace ui
