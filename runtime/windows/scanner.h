#pragma once
#include "runtime/windows/window.h"

/** How windows tell a barcode scanner from typing, and which window gets a scan. */
namespace ui {

/**
 * What comes before Enter is offered as a barcode first. True: it was one, and the field keeps what it held. `fast`: no
 * hand types like that, and it is offered whole, also with letters that the field would not take.
 */
void onScan(Control& field, Hook<bool(const std::string& text, bool fast)> handler);
/** What is scanned while a list or a question covers this window chooses nothing there: it waits for this one. */
void keepScans(Window& window, bool yes = true);
/** Lets a window above one with keepScans have the scans that `which` accepts typed into it. */
void takeScans(Window& window, Hook<bool(const std::string&)> which);
/** The same for one field, such as the number of a card, while it has the focus. */
Control& typesScans(Control& field);

}  // namespace ui
