#pragma once
#include <QMouseEvent>

#include "runtime/windows/panel.h"

namespace ui {

/**
 * Tells the second press of a double click whose first one has opened or closed a window. It was meant for that place as it
 * was, and not for what stands there now, such as the next customer's first product.
 */
class SecondPress {
  public:
    bool isSlip(const QMouseEvent& event, const Panel& panel, qint64 now);
    void closed(const Panel& panel);  // a window that may have had the first press
    /** The next press, however soon. What it presses has moved so far: its second half would fall on something else. */
    void allowNext(const QPoint& moved);

  private:
    static constexpr qint64 never = -10'000;
    const Panel* pressed_ = nullptr;  // where the last press went; null: that has closed or moved
    qint64 pressedAt_ = never;
    QPoint place_;
    QPoint moved_;          // for the next press
    bool slipped_ = false;  // the last press
};

}  // namespace ui
