/*
 * Decides whether a mouse press is the leftover half of a double click that began in another
 * window. isSlip compares a press with the last one it accepted, by time, place and panel; closed
 * and allowNext change that memory when the first window goes or its content moves.
 */
#include "runtime/windows/second_press.h"

#include <QApplication>
#include <QStyleHints>
#include <utility>

namespace ui {

bool SecondPress::isSlip(const QMouseEvent& event, const Panel& panel, qint64 now) {
    constexpr int fingertip = 24;  // pixels
    if (event.type() == QEvent::MouseButtonDblClick)
        return slipped_;                                        // follows the press of which it is the second half
    const auto stamp = static_cast<qint64>(event.timestamp());  // by another clock than that of the keys
    const qint64 time = stamp ? stamp : now;
    const QPoint at = event.position().toPoint();
    // Without abs a clock that began again at 0 would give a negative gap, which would pass as
    // soon.
    const bool again = std::abs(time - pressedAt_) < qApp->styleHints()->mouseDoubleClickInterval() &&
                       (at - place_).manhattanLength() < fingertip;
    slipped_ = again && pressed_ != &panel;
    const QPoint moved = std::exchange(moved_, {});
    if (!slipped_) pressed_ = moved.isNull() ? &panel : nullptr, pressedAt_ = time, place_ = at - moved;
    return slipped_;
}

void SecondPress::closed(const Panel& panel) {
    if (pressed_ == &panel) pressed_ = nullptr;
}

void SecondPress::allowNext(const QPoint& moved) {
    moved_ = moved;
    pressed_ = nullptr;
    pressedAt_ = never;
}

}  // namespace ui
