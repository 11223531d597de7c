#pragma once
#include <QLineEdit>

namespace ui {

/**
 * Where one line of text is typed: in a field, and in a list's cell.
 *
 * A press on a text that is selected as a whole leaves it selected, since who touches a highlighted amount means to type
 * another one in its place. The next press puts the caret.
 */
class LineEditor : public QLineEdit {
  public:
    using QLineEdit::QLineEdit;

    enum InSight : bool { beginning, end };  // of a text that is longer than its place
    void selectWhole(InSight part = end);
    /** Handles a press that its parent got. */
    void pressedOnParent(const QMouseEvent& event);

  protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

  private:
    bool touched_ = false;  // since the text was selected
    bool keeps_ = false;    // the selection, until the present press ends: a finger never lies still
};

}  // namespace ui
