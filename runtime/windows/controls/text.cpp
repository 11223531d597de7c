/*
 * Paints read-only text in one of three forms: a large total, the value of a variable, or a
 * caption that wraps. Refreshing stores the text and tone and asks for a repaint only if one of
 * them differs. The size wished for and the painting must choose the form by the same tests in the
 * same order, total first, or the text would not match its place.
 */
#include <QPainter>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

/** A value to read, an amount in large figures, or words that go on in the next line. */
class Text : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        const QString now = control.variable ? shownIn(control) : look::plain(words(control.caption));
        if (now == text_ && control.tone == tone_) return;
        text_ = now;
        tone_ = control.tone;
        update();
    }

    QSize wished() const override {
        // A third is added for space around the figures: 24 gives a height of 32, and 56 gives 74.
        if (control.part == Part::total) return {0, figures() + figures() / 3};
        // Ten characters at the right ask for a width of 97.
        if (control.variable) return {atRight(control) ? 7 + 9 * characters(control) : 0, lineHeight};
        const int icon = control.icon.empty() ? 0 : iconWidth;
        return {icon + look::width(look::plain(words(control.caption)), look::font()) + 2, lineHeight};
    }

    // Only a caption grows with its lines. If its wrapped text needs 34 pixels it gets 38; one
    // that needs 17 or less gets the 21 of a single line.
    int heightFor(int width) const override {
        if (control.variable || !width) return wished().height();
        const QRect needed =
            QFontMetrics(look::font())
                .boundingRect(0, 0, width, 9999, Qt::TextWordWrap, look::plain(words(control.caption)));
        return std::max(lineHeight, needed.height() + 4);
    }

    QString shown() const override { return text_; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const QColor colour = control.enabled ? colourOf(tone_) : look::hint;
        if (control.part == Part::total) {
            const QColor strong = tone_ == Tone::normal ? look::accent : colour;
            return look::text(p, rect(), text_, strong, fitting(figures(), look::semibold), Qt::AlignRight);
        }
        if (control.variable)
            return look::text(p, rect(), text_, colour, fitting(look::textSize, look::medium),
                              atRight(control) ? Qt::AlignRight : Qt::AlignLeft);
        const int left = control.icon.empty() ? 0 : iconWidth;
        if (left) look::icon(p, {0, 0, 18, height()}, words(control.icon), colour, 18);
        p.setFont(look::font());
        p.setPen(colour);
        // A caption that needs 38 in a height of 21 starts at the top; centred, it would lose its
        // first line as well as its last.
        const auto side = heightFor(width()) > height() + 4 ? Qt::AlignTop : Qt::AlignVCenter;  // its beginning is seen
        p.drawText(rect().adjusted(left, 0, 0, 0), Qt::TextWordWrap | side, text_);
    }

  private:
    static constexpr int lineHeight = 21, iconWidth = 26;

    /** The total of a window that stands before a customer is read from across the counter. */
    int figures() const {
        // The order counts: fingers is tested before touch, and full matters only when neither is
        // set.
        const WindowState& window = control.window;
        if (window.fingers) return window.cramped ? 42 : 56;
        if (window.touch) return window.cramped ? 28 : 42;
        return window.full ? 30 : 24;
    }
    const QFont& fitting(int size, look::Weight weight) const {
        const bool amount = control.part == Part::total || control.picture.number();
        return amount ? look::fitting(text_, width(), size, weight) : look::font(size, weight);
    }

    QString text_;
    Tone tone_ = Tone::normal;
};

}  // namespace

Widget* newText(ControlState& control, QWidget* parent) { return new Text(control, parent); }

}  // namespace ui
