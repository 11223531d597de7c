#pragma once

namespace ui {

/** The program's window is too narrow for the widest forms, as at 1024×768. They move a group to another page then. */
bool isScreenNarrow();

/** It is narrower still, as at 800×600: a list has no room for anything beside it. */
bool isScreenSmall();

}  // namespace ui
