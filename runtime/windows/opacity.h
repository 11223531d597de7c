#pragma once
#include "runtime/windows/window.h"

/** See-through windows. */
namespace ui {

/**
 * How much of a window covers what lies below: 90 lets a tenth through. It can come and go in steps of a hundredth of a
 * second; without steps it does so at once.
 */
void setOpacity(Window& window, double percent);
void fadeIn(Window& window, int steps, double to = 100);
void fadeOut(Window& window, int steps, double to = 0);
double opacityOf(const Window& window);

}  // namespace ui
