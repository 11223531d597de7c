/*
 * Shows the progress of an opening in one wait window, which is made at the first report and
 * closed before a question is asked.
 */
#include "data/database/opening_dialogs.h"

#include "runtime/windows/window.h"

namespace shop {

Opening openingOnScreen() {
    struct Notice {
        std::string text;
        std::unique_ptr<ui::Wait> window;
    };
    // Both callbacks share this state, so the question can close the window that progress opened.
    const auto notice = std::make_shared<Notice>();
    return {[notice](const std::string& what, int done, int all) {
                if (!notice->window)
                    notice->window = std::make_unique<ui::Wait>(what);
                else if (what != notice->text)
                    notice->window->say(what);
                notice->text = what;
                if (all) notice->window->progress(done, all);
            },
            [notice](const std::string& question) {
                notice->window.reset();
                return ui::ask(question);
            }};
}

}  // namespace shop
