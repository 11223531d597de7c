#pragma once
#include <Qt>

class QPoint;

namespace ui {

/** Clicks at a place of the program's screen. Only the thread of the windows may call it. */
void clickAt(const QPoint& at, Qt::MouseButton button = Qt::LeftButton, bool twice = false);

}  // namespace ui
