#pragma once
#include "runtime/windows/window.h"

namespace ui {

/*
 * The way back through a form with pages needs no call. In the first field of a later page ↑ and Esc lead to the form's
 * first field. Only from the first page do they leave it, and ↑ asks before it drops what was typed.
 */

/** For a form that holds more than its fields show, or has no pages: tells ↑ whether something would be lost. */
void asksWhenEdited(Window& window, Hook<bool()> edited);

/**
 * For a window whose pages are separate tasks rather than parts of one form. Call it while the pages are being described.
 *
 * `opened` runs when the user has chosen another page, and puts the focus where that task begins. A needed field holds
 * up its own page only, and the letter of the open page is free for the controls on it. The answer is the bar of tabs: it
 * can be disabled, and its variable holds the number of the open page, from 1 on.
 */
Control& separatePages(Window& window, Hook<void()> opened);

}  // namespace ui
