// What the main window of a program is made of, besides its menu bar: cards, large texts, the line at the foot.
#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

constexpr int cardEdge = 16, programEdge = 36, flatHeight = 64;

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
    QSize wished() const override { return {0, program() ? 280 : control.wide ? flatHeight : 104}; }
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
        const int edge = program() ? 20 : 12;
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

    /** One that fills its row: everything beside each other. */
    void paintFlat(QPainter& p, const Colours& colours, int key) const {
        look::icon(p, {cardEdge - 2, 0, 22, height()}, words(control.icon), colours.icon, 22);
        const int left = cardEdge + 34, wide = width() - left - key - 20;
        const bool alone = control.detail.empty();
        look::text(p, {left, height() / 2 - (alone ? 10 : 21), wide, 20}, shown(), colours.title,
                   look::font(look::textSize, look::semibold));
        look::text(p, {left, height() / 2, wide, 18}, words(control.detail), colours.line,
                   look::font(look::captionSize));
    }

    void paintCard(QPainter& p, const Colours& colours) const {
        const QRect inner = rect().adjusted(cardEdge, cardEdge - 2, -cardEdge, -cardEdge + 2);
        look::icon(p, {inner.x(), inner.y(), 26, 26}, words(control.icon), colours.icon, 26);
        const QRect line(inner.x(), inner.bottom() + 1 - 18, inner.width(), 18);
        look::text(p, line.translated(0, -22).adjusted(0, -2, 0, 0), shown(), colours.title,
                   look::font(15, look::semibold));
        look::text(p, line, words(control.detail), colours.line, look::font(look::captionSize));
    }

    /** A program: its icon and name, and at the foot what is in it. */
    void paintProgram(QPainter& p, const Colours& colours) const {
        const QRect inner = rect().adjusted(programEdge, programEdge, -programEdge, -programEdge);
        const QRect ground(inner.x(), inner.y(), 88, 88);
        look::box(p, ground, control.tone == Tone::muted ? look::line : look::accent, QColor(), 20);
        look::icon(p, ground, words(control.icon), look::paper, 44);
        look::text(p, {inner.x(), inner.y() + 112, inner.width(), 40}, shown(), colours.title,
                   look::font(30, look::semibold));
        look::text(p, {inner.x(), inner.y() + 154, inner.width(), 24}, words(control.detail), colours.line,
                   look::font(15));
        int x = inner.x(), rows = 0;
        std::vector<std::pair<QPoint, const Choice*>> places;
        for (const Choice& part : control.choices) {
            const int wide = partIcon + look::width(words(part.text.text), look::font());
            if (x + wide > inner.right() && x > inner.x()) x = inner.x(), ++rows;
            places.push_back({{x, rows * partHeight}, &part});
            x += wide + partGap;
        }
        const int top = inner.bottom() + 1 - (rows + 1) * partHeight;
        for (const auto& [place, part] : places) {
            look::icon(p, {place.x(), top + place.y(), 18, partHeight}, words(part->value.text), colours.line, 18);
            look::text(p, {place.x() + partIcon, top + place.y(), inner.width(), partHeight}, words(part->text.text),
                       colours.line, look::font());
        }
    }
    static constexpr int partIcon = 26, partGap = 28, partHeight = 32;

    /** To the nearest card in that direction. */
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
            return look::text(p, rect().adjusted(look::panelEdge, 0, -look::panelEdge, 0), text_, look::caption,
                              look::font(12));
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
