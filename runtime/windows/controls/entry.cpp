/*
 * Lets the user type a variable's value in one line and keeps that typing apart from the variable
 * until it is accepted. taken_ is the value as last read, and text() is what stands in the field,
 * from the editor while that is shown and from text_ otherwise; where the two differ, typing is
 * pending. Keys come through key(), which gives them to the editor or returns false to leave them
 * to its caller. accept() parses the text and writes the variable, while refresh() brings changes
 * of the variable back without overwriting pending typing.
 */
#include "runtime/windows/controls/entry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QValidator>

#include "runtime/values/typed_value.h"
#include "runtime/windows/controls/line_editor.h"
#include "runtime/windows/window_options.h"

namespace ui {
namespace {

constexpr int textEdge = 10, iconPlaceWidth = 40;

/** Refuses letters in figures and makes capitals, for typed and pasted text alike. */
class Rules : public QValidator {
  public:
    Rules(const ControlState& control, QObject* parent) : QValidator(parent), control_(control) {}
    State validate(QString& text, int&) const override {
        // The text is changed in place, so the line edit goes on with the capitals.
        if (control_.upper) text = text.toUpper();
        // Each character is judged alone, so "1-,(" passes here and is left to accept(). An empty
        // text passes too, or a figure could not be erased.
        const bool fits = !control_.picture.number() || std::all_of(text.begin(), text.end(), [](QChar c) {
            return c.isDigit() || QStringView(u".,-()").contains(c);
        });
        return fits ? Acceptable : Invalid;
    }

  private:
    const ControlState& control_;
};

bool iconBeside(const ControlState& c) { return c.pick && (c.pickIcon.empty() || c.pickIcon == "search"); }

}  // namespace

// Without a width of its own, a field of ten characters gets 22 + 9 * 10 = 112 pixels, or 124 with
// the icon inside.
int boxWidth(const ControlState& c) {
    const int iconInside = c.pick && !iconBeside(c) ? 12 : 0;
    return (c.width ? c.width : fieldWidth(characters(c))) + iconInside;
}

/** The text being typed. It lies in the entry only while that has the focus. */
class Entry::Editor : public LineEditor {
  public:
    Editor(const ControlState& c, QWidget* parent) : LineEditor(parent) {
        setFrame(false);
        // Neither a click nor Tab moves the focus here by itself; focusChanged() gives it.
        setFocusPolicy(Qt::NoFocus);
        setContextMenuPolicy(Qt::NoContextMenu);
        setFont(look::font());
        setAlignment(atRight(c) && c.picture.number() ? Qt::AlignRight : Qt::AlignLeft);
        setValidator(new Rules(c, this));
        // Only text has a limit while it is typed; other kinds are judged in accept().
        if (c.variable.isText() && most(c)) setMaxLength(most(c));
        if (c.password) setEchoMode(Password);
    }
    using LineEditor::keyPressEvent;
};

Entry::Entry(ControlState& control, QWidget* parent) : Widget(control, parent) {
    setMouseTracking(true);
    taken_ = text_ = shownIn(control);
}

QString Entry::text() const { return editing() ? editor_->text() : text_; }
// isHidden() tells whether the editor itself was hidden, so the answer does not depend on the
// window being visible.
bool Entry::editing() const { return editor_ && !editor_->isHidden(); }

void Entry::show(const QString& text) {
    text_ = text;
    if (!editing()) return update();
    editor_->setText(text);
    select();
}

/** Selects the whole text, so that typing replaces it. Of a long text the beginning stays in sight. */
void Entry::select() { editor_->selectWhole(control.picture.number() ? LineEditor::end : LineEditor::beginning); }

void Entry::refresh() {
    const QString now = shownIn(control);
    if (now != taken_) {
        // Asked before taken_ changes, since typed() compares with it. If the variable goes from 5
        // to 7, a field showing 5 follows, but one where 6 was typed keeps the 6.
        const bool own = typed();
        taken_ = now;
        if (!own) show(now);
    }
    if (editing()) editor_->setReadOnly(control.locked || !control.enabled);
    // Holds what is painted besides the text, for which show() cares itself. An equal state spares
    // the repaint.
    const State state{control.locked, control.enabled, control.refused, control.focused, shownName()};
    if (state == painted_) return;
    painted_ = state;
    update();
}

QString Entry::shownName() const { return control.name ? words(qv::show(control.name)) : QString(); }

bool Entry::typed() const { return text() != taken_; }
// setText() resets the modified mark, so this is true even when the user typed the same value
// again, which typed() does not tell.
bool Entry::typedOver() const { return editing() && editor_->isModified(); }

void Entry::goBackTo(const std::optional<QString>& typing) {
    if (!typing) return revert();
    // taken_ stays as it is, so the restored text counts as typed again.
    if (editing()) editor_->setText(*typing);
}

bool Entry::accept() {
    if (!typed()) return true;  // what the picture leaves out stays in the variable
    const std::string typedText = text().toStdString();
    qv::Value value;
    // A text that cannot be read stays in the field, and the variable keeps its value.
    if (!qv::readTyped(typedText, control.picture, control.variable, value)) return false;
    control.variable.write(value);
    // Read back, because the picture may show the value otherwise than it was typed.
    taken_ = shownIn(control);
    if (text() != taken_) show(taken_);
    return true;
}

/** Whether the key is a letter for a figure. */
bool Entry::refuses(const QKeyEvent& event) const {
    // A copy, because the validator may change it. Keys such as Backspace yield no printable
    // character and are not refused.
    QString typed = event.text();
    int caret = 0;
    return !typed.isEmpty() && typed[0].isPrint() &&
           editor_->validator()->validate(typed, caret) == QValidator::Invalid;
}

bool Entry::key(QKeyEvent& event) {
    const int key = event.key();
    if (!editing() || key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return || key == Qt::Key_Enter ||
        key == Qt::Key_Escape || key == Qt::Key_Up || key == Qt::Key_Down)
        return false;
    if (event.modifiers() & Qt::KeypadModifier && event.text() == ",") {  // its point is a point on every keyboard
        QKeyEvent point(QEvent::KeyPress, Qt::Key_Period, Qt::KeypadModifier, ".");
        editor_->keyPressEvent(&point);
        return true;
    }
    // clear() would empty a read-only editor as well, hence the question about the lock.
    if (key == Qt::Key_Clear && !control.locked) {
        editor_->clear();
        return true;
    }  // of the keyboard on the screen
    if (refuses(event)) beep();  // the cashier looks at the goods, and nothing on the screen changes
    // Starts as accepted, so that afterwards isAccepted() gives the editor's own answer and a key
    // it ignores goes back to the caller.
    event.accept();
    editor_->keyPressEvent(&event);
    return event.isAccepted();
}

void Entry::focusChanged() {
    if (!control.focused) {
        // Must come before hide(): once the editor is hidden, text() reads text_ and the typing
        // would be lost.
        text_ = text();
        if (editor_) editor_->hide();
    } else {
        if (!editor_) editor_ = new Editor(control, this);
        // An editor already in sight keeps its text, which may be typing not yet accepted.
        if (!editing()) {
            editor_->setText(text_);
            editor_->show();
        }
        editor_->setReadOnly(control.locked || !control.enabled);
        placeEditor();
        select();
        editor_->setFocus(Qt::OtherFocusReason);
    }
    painted_.focused = control.focused;
    update();
}

/** Places the editor so that its letters stand exactly where the entry paints them itself. */
void Entry::placeEditor() {
    if (!editor_) return;
    const QFontMetrics m(look::font());
    const QRect r = textPlace();
    const int caret = control.picture.number() ? 2 : 0;  // stands after figures at the right
    editor_->setGeometry(r.x() - 2, look::baseline(r, look::font()) - m.ascent() - 1, r.width() + 4 + caret,
                         m.height() + 2);
}

void Entry::resizeEvent(QResizeEvent*) { placeEditor(); }

QRect Entry::box() const {
    if (!iconBeside(control)) return rect();
    // Leaves 30 pixels for the icon, as wished() does. A box of 130 in a widget 140 wide shrinks
    // to 110.
    const int room = width() - iconPlaceWidth + 10;
    return {0, 0, control.wide ? room : std::min(boxWidth(control) + control.widened, room), height()};
}

QRect Entry::place(int) const {
    // An empty rectangle contains no point, so the mouse handlers need not ask whether there is an
    // icon.
    if (!control.pick) return {};
    return iconBeside(control) ? QRect(box().right() + 1 + 6, 0, 28, height()) : QRect(width() - 30, 0, 28, height());
}

QRect Entry::textPlace() const {
    return box().adjusted(textEdge, 0, control.pick && !iconBeside(control) ? -30 : -textEdge, 0);
}

void Entry::paintEvent(QPaintEvent*) {
    QPainter p(this);
    const bool open = control.enabled && !control.locked;
    look::field(p, box(), {.focus = control.focused, .enabled = open, .refused = control.refused});
    if (!editing()) {
        const QString shown = control.password ? QString(text_.size(), QChar(0x2022)) : text_;
        const bool number = control.picture.number(), amount = number || control.amountAsText;
        // A number's place starts 3 pixels from the box's left side instead of 10.
        const QRect place =
            textPlace().adjusted(number ? 3 - textEdge : 0, 0, 0, 0);  // a long amount takes the edge too
        look::text(p, place, shown, control.enabled ? look::ink : look::caption,
                   amount ? look::fitting(shown, place.width()) : look::font(),
                   number ? Qt::AlignRight : Qt::AlignLeft);
    }
    if (!control.pick) return;
    if (iconBeside(control)) {
        look::icon(p, place(0), "search", open ? look::caption : look::edge, 18);
        const int left = box().right() + 1 + iconPlaceWidth;
        look::text(p, {left, 0, width() - left, height()}, painted_.name);
    } else {
        look::icon(p, place(0), words(control.pickIcon), open ? look::caption : look::edge, 16);
    }
}

/** The edge around the text belongs to it. */
void Entry::mousePressEvent(QMouseEvent* event) {
    if (editing() && !place(0).contains(event->position().toPoint())) editor_->pressedOnParent(*event);
}

void Entry::mouseMoveEvent(QMouseEvent* event) {
    const QPoint at = event->position().toPoint();
    setCursor(place(0).contains(at) ? Qt::PointingHandCursor : box().contains(at) ? Qt::IBeamCursor : Qt::ArrowCursor);
}

void Entry::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && place(0).contains(event->position().toPoint()) && control.enabled &&
        !control.locked)
        pick(control);
}

QSize Entry::wished() const {
    // The name gets 8 pixels a character between 60 and 190, plus a gap of 10: a width of 5 gives
    // 70, one of 30 gives 200.
    const int name = control.name ? 10 + std::clamp(8 * control.name.width, 60, 190) : 0;
    return {boxWidth(control) + (iconBeside(control) ? iconPlaceWidth - 10 + name : 0), look::entryHeight};
}

}  // namespace ui
