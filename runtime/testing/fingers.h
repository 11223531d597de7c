#pragma once
#include "runtime/testing/scripted_user.h"

/** What a scripted user does and sees at a touch screen. */
namespace ui {

/** Taps a tile twice in a moment, with so many milliseconds between the halves. */
void doubleTap(User& user, std::string_view caption, int pause = 0);
void callKeyboard(User& user);     // by the button beside the title of a touch window
void swipe(User& user, int rows);  // pushes the window's first list up by so many rows
bool scrolls(User& user);          // the window is too high for the screen
/**
 * A wireless scanner, which stops for so many milliseconds between the parts of a code. With `held`, which is Alt or Ctrl, a
 * hand presses the first part as shortcuts.
 */
void stalledScan(User& user, std::string_view before, std::string_view after, int stall = 100, int held = 0);

}  // namespace ui
