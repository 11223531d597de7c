/*
 * Keeps a whole selection through the first press after selectWhole(), and leaves later presses to
 * QLineEdit.
 */
#include "runtime/windows/controls/line_editor.h"

#include <QMouseEvent>
#include <utility>

namespace ui {

void LineEditor::selectWhole(InSight part) {
    touched_ = false;
    // Selecting backwards from the end leaves the caret at the beginning.
    const int length = static_cast<int>(text().size());
    if (part == end)
        selectAll();
    else
        setSelection(length, -length);
}

void LineEditor::pressedOnParent(const QMouseEvent& event) {
    QMouseEvent inside(event.type(), mapFromParent(event.position().toPoint()), event.globalPosition(), event.button(),
                       event.buttons(), event.modifiers());
    mousePressEvent(&inside);
}

void LineEditor::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    // The exchange stands first, so that every left press counts as a touch, whatever is selected.
    keeps_ = !std::exchange(touched_, true) && hasSelectedText() && selectedText() == text();
    if (!keeps_) QLineEdit::mousePressEvent(event);
}

void LineEditor::mouseMoveEvent(QMouseEvent* event) {
    if (!keeps_) QLineEdit::mouseMoveEvent(event);
}

}  // namespace ui
