#pragma once
#include "runtime/windows/window.h"

/**
 * Windows that are worked with fingers:
 *
 *     forFingers(w);
 *     w.grid(5);
 *     pictureTile(w, "Café", "cafe.jpg", price, [&] { … });
 *     strip(w);
 *     actionTile(w, "&Borrar", "trash-2", [&] { … });
 *
 * Neither kind of tile takes the focus or runs the checks of the field that has it.
 */
namespace ui {

/**
 * This window and every window above it get touch sizes, lists that follow a finger, and a button beside the title that
 * calls the keyboard on the screen. Where the screen is low, they stand closer together.
 */
void forFingers(Window& window);

/**
 * A tile of a grid that shows a picture file, found as an image control finds it, with a caption and an amount. Without
 * an amount the picture fills it, and the caption only stands in for a picture that cannot be read. A hidden one leaves
 * its place empty. Pictures are read beside the window's work and scaled once.
 */
Control& pictureTile(Window& window, Label caption, Label file, qv::Variable amount, Hook<void()> pressed);

/** A tile with its icon above its caption. A key after a tab in the caption is shown where there is room. */
Control& actionTile(Window& window, Label caption, Label icon, Hook<void()> pressed);

/** The tiles that follow share one row. The main one is wider than the others. */
void strip(Window& window);

/** The control is there only while the windows have at least this height, in pixels. */
Control& foldsBelow(Control& control, int height);

/** Below this height are only the windows of a small screen that shows its keyboard. */
inline constexpr int besideKeyboard = 500;

/**
 * The list's last column is as wide as its cells need, and is left out rather than cut where the list is narrow. Of
 * several such columns the first one goes first.
 */
List& givesWay(List& list);

/** The list's last column takes no room from those before it: where the list is narrow, it is reached by scrolling. */
List& beyondEdge(List& list);

}  // namespace ui
