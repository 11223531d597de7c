/*
 * Stores the hooks of forms with pages; separatePages() needs the tabs to exist already.
 */
#include "runtime/windows/pages.h"

#include "runtime/windows/internals.h"

namespace ui {

void asksWhenEdited(Window& window, Hook<bool()> edited) { window.state().edited = std::move(edited); }

Control& separatePages(Window& window, Hook<void()> opened) {
    return window.state().tabs->handle.accepted(std::move(opened));
}

}  // namespace ui
