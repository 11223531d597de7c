// What the main window of a program is made of, besides its menu bar: cards, large texts, the line at the foot.
#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

constexpr int cardEdge = 16, programEdge = 36, flatHeight = 64, largeGround = 56;

class Card : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        const auto now = std::tie(control.caption, control.detail, control.icon, control.tone, control.main);
        if (now == shown_) return;
        shown_ = now;
        update();
    }
    bool key(QKeyEvent& event) override {
        switch (event.key()) {
            case Qt::Key_Left:
                return go({-1, 0});
            case Qt::Key_Right:
                return go({1, 0});
            case Qt::Key_Up:
                return go({0, -1});
            case Qt::Key_Down:
                return go({0, 1});
            default:
                return false;
        }
    }
    QSize wished() const override { return {0, program() ? 440 : control.wide ? flatHeight : 104}; }
    bool tall() const override { return true; }
    QString shown() const override { return look::plain(words(control.caption)); }

  protected:
    void enterEvent(QEnterEvent*) override { update(); }
    void leaveEvent(QEvent*) override { update(); }
    void mousePressEvent(QMouseEvent* event) override {
        down_ = event->button() == Qt::LeftButton && control.enabled;
        update();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const bool on = std::exchange(down_, false) && rect().contains(event->position().toPoint());
        update();
        if (on) pressed(control);
    }
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const bool dimmed = control.tone == Tone::muted, filled = control.main && !dimmed;
        look::tile(
            p, rect(),
            {.focus = control.focused, .down = down_, .hover = underMouse(), .enabled = !dimmed, .main = filled});
        const Colours colours = filled    ? Colours{look::paper, look::paper, look::onAccent}
                                : !dimmed ? Colours{look::accent, look::ink, look::caption}
                                          : Colours{look::hint, look::hint, look::hint};
        const QString key = words(control.caption).section('\t', 1);
        const int wide = key.isEmpty() ? 0 : std::max(28, look::width(key, look::font(11, look::medium)) + 14);
        if (program())
            paintProgram(p, colours);
        else if (control.wide)
            paintFlat(p, colours, wide);
        else
            paintCard(p, colours);
        if (key.isEmpty()) return;
        const int edge = program() || large() ? 20 : 12;
        const QRect cap(width() - edge - wide, control.wide ? (height() - 21) / 2 : edge, wide, 21);
        if (!filled) return look::keyCap(p, cap, key);
        look::box(p, cap, look::pressed, QColor(), 4);
        look::text(p, cap, key, look::paper, look::font(11, look::medium), Qt::AlignHCenter);
    }

  private:
    struct Colours {
        QColor icon, title, line;
    };
    bool program() const { return control.rows; }

    bool large() const { return height() >= (control.wide ? 96 : 144); }

    /** Paints the icon, on a soft ground where the card is large, and answers its place. */
    QRect paintIcon(QPainter& p, const Colours& colours, const QPoint& at, int small) const {
        const QRect place(at, large() ? QSize(largeGround, largeGround) : QSize(small, small));
        if (large()) look::box(p, place, control.main ? look::pressed : look::soft, QColor(), 14);
        look::icon(p, place, words(control.icon), colours.icon, large() ? 30 : small);
        return place;
    }
    void paintTexts(QPainter& p, const Colours& colours, const QRect& title, int size) const {
        look::text(p, title, shown(), colours.title, look::font(size, look::semibold));
        look::text(p, {title.x(), title.bottom() + 1, title.width(), 18}, words(control.detail), colours.line,
                   look::font(look::captionSize));
    }

    /** Paints a card that fills its row, with everything side by side. */
    void paintFlat(QPainter& p, const Colours& colours, int key) const {
        const QPoint at = large() ? QPoint(20, (height() - largeGround) / 2) : QPoint(cardEdge - 2, height() / 2 - 11);
        const int left = paintIcon(p, colours, at, 22).right() + 15, high = large() ? 26 : 21;
        const int top = (height() - high - (control.detail.empty() ? 0 : 18)) / 2;
        paintTexts(p, colours, {left, top, width() - left - key - 16, high}, large() ? 18 : look::textSize);
    }

    void paintCard(QPainter& p, const Colours& colours) const {
        const int edge = large() ? 20 : cardEdge - 1, high = large() ? 28 : 22;
        const QRect inner = rect().adjusted(edge, edge, -edge, -edge);
        paintIcon(p, colours, inner.topLeft(), 26);
        const int size = !large() ? 15 : control.main ? 22 : 18;
        paintTexts(p, colours, {inner.x(), inner.bottom() + 1 - 18 - high, inner.width() + 8, high}, size);
    }

    /** Paints a program's card: its icon and name, and its modules at the foot. */
    void paintProgram(QPainter& p, const Colours& colours) const {
        const QRect inner = rect().adjusted(programEdge, programEdge, -programEdge, -programEdge);
        const QRect ground(rect().center().x() - 60, rect().center().y() - 150, 120, 120);
        look::box(p, ground, control.tone == Tone::muted ? look::line : look::accent, QColor(), 28);
        look::icon(p, ground, words(control.icon), look::paper, 60);
        look::text(p, {inner.x(), ground.bottom() + 28, inner.width(), 48}, shown(), colours.title,
                   look::font(36, look::semibold), Qt::AlignHCenter);
        look::text(p, {inner.x(), ground.bottom() + 78, inner.width(), 24}, words(control.detail), colours.line,
                   look::font(16), Qt::AlignHCenter);
        paintParts(p, colours, inner);
    }

    /** Paints a program's modules in centred rows at the foot. */
    void paintParts(QPainter& p, const Colours& colours, const QRect& inner) const {
        const auto widthOf = [](const Choice& part) {
            return partIcon + look::width(words(part.text.text), look::font()) + partGap;
        };
        struct Row {
            std::vector<const Choice*> parts;
            int width = -partGap;
        };
        std::vector<Row> rows;
        for (const Choice& part : control.choices) {
            if (rows.empty() || rows.back().width + widthOf(part) > inner.width()) rows.emplace_back();
            rows.back().parts.push_back(&part);
            rows.back().width += widthOf(part);
        }
        int y = inner.bottom() + 1 - static_cast<int>(rows.size()) * partHeight;
        for (const Row& row : rows) {
            int x = inner.center().x() - row.width / 2;
            for (const Choice* part : row.parts) {
                look::icon(p, {x, y, 18, partHeight}, words(part->value.text), colours.line, 18);
                look::text(p, {x + partIcon, y, inner.width(), partHeight}, words(part->text.text), colours.line);
                x += widthOf(*part);
            }
            y += partHeight;
        }
    }
    static constexpr int partIcon = 26, partGap = 28, partHeight = 32;

    /** Moves the focus to the nearest card in this direction. */
    bool go(const QPoint& way) {
        const QPoint from = mapTo(window(), rect().center());
        ControlState* best = nullptr;
        int least = 0;
        for (auto& c : control.window.controls) {
            if (c->part != Part::card || c.get() == &control || !c->widget->isVisible() || !c->enabled) continue;
            const QPoint by = c->widget->mapTo(window(), c->widget->rect().center()) - from;
            const int ahead = QPoint::dotProduct(by, way),
                      aside = std::abs(by.x() * way.y()) + std::abs(by.y() * way.x());
            if (ahead < 20) continue;
            if (const int far = ahead + 2 * aside; !best || far < least) best = c.get(), least = far;
        }
        if (best) control.window.window.focus(best->handle);
        return best;
    }

    std::tuple<std::string, std::string, std::string, Tone, bool> shown_;
    bool down_ = false;
};

/** A text in large letters, or the small one at the foot of the window. */
class Line : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        const QString now = shownIn(control);
        if (now == text_ && control.tone == tone_) return;
        text_ = now, tone_ = control.tone;
        update();
    }
    QSize wished() const override { return {0, control.part == Part::status ? 30 : size() * 13 / 10}; }
    QString shown() const override { return text_; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        if (control.part == Part::status) {
            p.fillRect(rect(), look::paper);
            p.fillRect(0, 0, width(), 1, look::line);
            const QRect inner = rect().adjusted(look::panelEdge, 0, -look::panelEdge, 0);
            const QString right = text_.section('\t', 1);
            look::text(p, inner, right, look::caption, look::font(12), Qt::AlignRight);
            return look::text(p, inner.adjusted(0, 0, -look::width(right, look::font(12)) - look::panelEdge, 0),
                              text_.section('\t', 0, 0).trimmed(), look::caption, look::font(12));
        }
        int size = this->size();
        while (size > look::textSize && look::width(text_, look::font(size, look::semibold)) > width()) --size;
        look::text(p, rect(), text_, colourOf(control.tone), look::font(size, look::semibold));
    }

  private:
    int size() const { return control.rows; }
    QString text_;
    Tone tone_ = Tone::normal;
};

}  // namespace

Widget* newCard(ControlState& control, QWidget* parent) { return new Card(control, parent); }
Widget* newLine(ControlState& control, QWidget* parent) { return new Line(control, parent); }

}  // namespace ui
