#pragma once
#include <memory>

#include "runtime/windows/window.h"

class QTimer;

/** Nothing of a user stays on the screen for the next one. */
namespace ui {

/** Empties what Ctrl+H recalls in the fields of all windows. */
void forgetFieldHistory();

/** Stops the reports and queries that run, and closes every window, the present one when its handler is through. */
void closeAllWindows();

/**
 * Asks something above whatever is open, where the user would go on now; what he typed there stays. False: the program
 * is at work, so nothing was asked.
 */
bool interrupt(const Hook<void()>& question);

/** While it lives, all windows close unasked as soon as the condition holds, however deep they are nested. */
class CloseWindowsWhen {
  public:
    explicit CloseWindowsWhen(Hook<bool()> condition);
    ~CloseWindowsWhen();

  private:
    Hook<bool()> condition_;
    std::unique_ptr<QTimer> timer_;
    bool closed_ = false;
};

}  // namespace ui
