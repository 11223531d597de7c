/*
 * Edits text of several lines in a plain text edit that fills the widget and stays in place with
 * or without the focus. taken_ holds the variable's text with its line ends made "\n", which is
 * how the edit returns them, so a plain comparison tells whether something was typed. refresh()
 * takes over a changed variable unless there is such typing, and accept() writes the typing back.
 */
#include <QPainter>
#include <QPlainTextEdit>
#include <QTextBlock>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

class Memo : public Widget {
  public:
    Memo(ControlState& control, QWidget* parent) : Widget(control, parent), edit_(*new Editor(this)) {
        edit_.setFrameShape(QFrame::NoFrame);
        edit_.setFocusPolicy(Qt::NoFocus);
        edit_.viewport()->setFocusPolicy(Qt::NoFocus);
        edit_.viewport()->setAutoFillBackground(false);
        edit_.setContextMenuPolicy(Qt::NoContextMenu);
        edit_.setFont(look::font());
        edit_.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        edit_.document()->setDocumentMargin(0);
        show(shownIn(control));
    }

    void refresh() override {
        const QString now = lines(shownIn(control));
        if (now != taken_) {
            // Asked while taken_ still holds the old text; afterwards the comparison would take an
            // untouched text for typing.
            const bool own = typed();
            taken_ = now;
            if (!own) edit_.setPlainText(now);
        }
        edit_.setReadOnly(control.locked || !control.enabled);
        update();
    }

    bool typed() const override { return edit_.toPlainText() != taken_; }

    bool accept() override {
        if (!typed()) return true;  // line ends stay as they are stored
        control.variable.write(edit_.toPlainText().toStdString());
        // Read back, so that the edit shows what the variable really holds now.
        show(shownIn(control));
        return true;
    }

    bool key(QKeyEvent& event) override {
        const int key = event.key();
        if (key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Escape) return false;
        const int before = edit_.textCursor().position();
        // A width of 0 means no limit. At the limit a printable character is swallowed, unless it
        // replaces a selection; keys such as Backspace still pass.
        const bool full = control.variable.width && edit_.toPlainText().size() >= control.variable.width;
        if (full && !event.text().isEmpty() && event.text()[0].isPrint() && !edit_.textCursor().hasSelection())
            return true;
        event.accept();
        edit_.keyPressEvent(&event);
        const bool moves = key == Qt::Key_Up || key == Qt::Key_Down;
        // Up in the first line or Down in the last leaves the caret where it was, and the false
        // lets the caller use the key.
        return event.isAccepted() &&
               !(moves && edit_.textCursor().position() == before);  // past its first or last line
    }

    void focusChanged() override {
        if (control.focused) edit_.setFocus(Qt::OtherFocusReason);
        update();
    }

    QSize wished() const override {
        // At a line spacing of 17, three rows wish 3 * 17 + 2 * 8 = 67 pixels.
        return {0, std::max(1, control.rows) * QFontMetrics(look::font()).lineSpacing() + 2 * edge};
    }
    bool tall() const override { return true; }
    QString shown() const override { return edit_.toPlainText(); }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        look::field(
            p, rect(),
            {.focus = control.focused, .enabled = control.enabled && !control.locked, .refused = control.refused});
    }
    void resizeEvent(QResizeEvent*) override { edit_.setGeometry(rect().adjusted(10, edge, -4, -edge)); }

  private:
    struct Editor : QPlainTextEdit {
        using QPlainTextEdit::keyPressEvent;
        using QPlainTextEdit::QPlainTextEdit;
    };
    static constexpr int edge = 8;

    // The pair goes first, or "\r\n" would become two line ends.
    static QString lines(QString text) { return text.replace("\r\n", "\n").replace('\r', '\n'); }
    void show(const QString& text) {
        taken_ = lines(text);
        // Setting an equal text would only throw away the caret's place and the undo steps.
        if (edit_.toPlainText() != taken_) edit_.setPlainText(taken_);
    }

    Editor& edit_;
    QString taken_;
};

}  // namespace

Widget* newMemo(ControlState& control, QWidget* parent) { return new Memo(control, parent); }

}  // namespace ui
