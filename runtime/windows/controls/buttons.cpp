#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

/** Follows the mouse for everything that is pressed. */
class Pressable : public Widget {
  public:
    using Widget::Widget;

  protected:
    virtual void press(const QPoint& at) = 0;
    look::Face face() const {
        return {.focus = control.focused,
                .down = down_,
                .hover = underMouse(),
                .enabled = control.enabled,
                .main = control.main,
                .quiet = quiet()};
    }
    bool quiet() const { return control.tone == Tone::muted && control.part != Part::tile; }
    void enterEvent(QEnterEvent*) override { update(); }
    void leaveEvent(QEvent*) override { update(); }
    void mousePressEvent(QMouseEvent* event) override {
        down_ = event->button() == Qt::LeftButton && control.enabled;
        at_ = event->position().toPoint();
        update();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const bool pressed = std::exchange(down_, false) && rect().contains(event->position().toPoint());
        update();
        if (pressed) press(event->position().toPoint());
    }

    bool down_ = false;
    QPoint at_;
};

class Button : public Pressable {
  public:
    using Pressable::Pressable;

    void refresh() override {
        const auto now = std::tie(control.caption, control.icon, control.detail, control.enabled, control.main);
        if (now == shown_) return;
        shown_ = now;
        update();
    }
    bool key(QKeyEvent& event) override {
        const int key = event.key();
        if (key != Qt::Key_Space && key != Qt::Key_Return && key != Qt::Key_Enter) return false;
        pressed(control);
        return true;
    }
    QSize wished() const override {
        return {look::buttonWidth(words(control.caption), words(control.icon)),
                control.window.touch                                   ? look::touchButton
                : control.window.alone && control.main && control.wide ? 44
                                                                       : look::buttonHeight};
    }
    QString shown() const override { return look::plain(words(control.caption)); }

  protected:
    void press(const QPoint&) override { pressed(control); }
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        if (quiet() && control.caption.empty() && control.icon.empty()) return;  // its place stays
        const bool column = control.part == Part::command && control.window.commandsRight;
        look::button(p, rect(), face(), words(control.caption), words(control.icon), column);
    }

  private:
    std::tuple<std::string, std::string, std::string, bool, bool> shown_;
};

/** A large button: icon and detail above, caption below; a key after a tab in the caption gets its cap. */
class Tile : public Button {
  public:
    using Button::Button;

    QSize wished() const override {
        return {0, control.icon.empty() && control.detail.empty() ? look::touchTile : look::touchTile + 26};
    }
    bool tall() const override { return control.window.full; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const look::Face face = this->face();
        look::tile(p, rect(), face);
        const QColor strong = !face.enabled ? look::hint : face.main ? look::paper : look::accent;
        const QRect inner = rect().adjusted(10, 10, -10, -10);
        const QString key = words(control.caption).section('\t', 1);
        int top = inner.y();
        if (!control.icon.empty()) look::icon(p, {inner.x(), top, 23, 23}, words(control.icon), strong, 23);
        if (!control.detail.empty())
            look::text(p, {inner.x() + 28, top, inner.width() - 28, 22}, words(control.detail), strong,
                       look::font(look::textSize, look::semibold), Qt::AlignRight);
        if (!key.isEmpty()) {
            const int wide = look::width(key, look::font(11, look::medium)) + 12;
            look::keyCap(p, {inner.right() + 1 - wide, inner.bottom() + 1 - 19, wide, 19}, key);
        }
        const bool alone = control.icon.empty() && control.detail.empty();
        p.setFont(look::font(look::captionSize, look::medium));
        p.setPen(!face.enabled ? look::hint : face.main ? look::paper : look::ink);
        const QRect below = alone ? inner : inner.adjusted(0, 26, 0, 0);
        p.drawText(below, Qt::TextWordWrap | (alone ? Qt::AlignCenter : Qt::AlignVCenter | Qt::AlignLeft), caption());
    }

  private:
    QString caption() const { return look::plain(words(control.caption)); }
};

struct Key {
    int key;
    const char *text, *icon;  // with an icon the text is its name
    QRect cell;               // columns and rows
};
constexpr int keyGap = 8, keyHeight = 52;
const Key figureKeys[] = {
    {Qt::Key_7, "7", "", {0, 0, 1, 1}},
    {Qt::Key_8, "8", "", {1, 0, 1, 1}},
    {Qt::Key_9, "9", "", {2, 0, 1, 1}},
    {Qt::Key_Backspace, "Borrar", "delete", {3, 0, 1, 2}},
    {Qt::Key_4, "4", "", {0, 1, 1, 1}},
    {Qt::Key_5, "5", "", {1, 1, 1, 1}},
    {Qt::Key_6, "6", "", {2, 1, 1, 1}},
    {Qt::Key_1, "1", "", {0, 2, 1, 1}},
    {Qt::Key_2, "2", "", {1, 2, 1, 1}},
    {Qt::Key_3, "3", "", {2, 2, 1, 1}},
    {Qt::Key_Return, "Entrar", "corner-down-left", {3, 2, 1, 2}},
    {Qt::Key_0, "0", "", {0, 3, 1, 1}},
    {Qt::Key_0, "00", "", {1, 3, 1, 1}},
    {Qt::Key_Period, ".", "", {2, 3, 1, 1}},
};
const Key payingKeys[] = {
    {Qt::Key_7, "7", "", {0, 0, 1, 1}},       {Qt::Key_8, "8", "", {1, 0, 1, 1}},
    {Qt::Key_9, "9", "", {2, 0, 1, 1}},       {Qt::Key_Clear, "Borrar", "delete", {3, 0, 1, 1}},
    {Qt::Key_4, "4", "", {0, 1, 1, 1}},       {Qt::Key_5, "5", "", {1, 1, 1, 1}},
    {Qt::Key_6, "6", "", {2, 1, 1, 1}},       {Qt::Key_Up, "Anterior", "arrow-up", {3, 1, 1, 1}},
    {Qt::Key_1, "1", "", {0, 2, 1, 1}},       {Qt::Key_2, "2", "", {1, 2, 1, 1}},
    {Qt::Key_3, "3", "", {2, 2, 1, 1}},       {Qt::Key_Return, "Próximo", "corner-down-left", {3, 2, 1, 2}},
    {Qt::Key_Percent, "%", "", {0, 3, 1, 1}}, {Qt::Key_0, "0", "", {1, 3, 1, 1}},
    {Qt::Key_Period, ".", "", {2, 3, 1, 1}},
};

class Keypad : public Pressable {
  public:
    Keypad(ControlState& control, QWidget* parent)
        : Pressable(control, parent), keys_(control.page == 2 ? std::span<const Key>(payingKeys) : figureKeys) {
        if (control.choices.empty())  // their names, for who cannot see them
            for (const Key& k : keys_) control.choices.push_back({k.text, k.key});
    }

    void refresh() override {}
    QSize wished() const override { return {0, 4 * keyHeight + 3 * keyGap}; }
    QRect place(int n) const override {
        const QRect c = keys_[static_cast<std::size_t>(n)].cell;
        auto x = [&](int column) { return column * (width() + keyGap) / 4; };
        auto y = [&](int row) { return row * (height() + keyGap) / 4; };
        return {x(c.left()), y(c.top()), x(c.right() + 1) - x(c.left()) - keyGap,
                y(c.bottom() + 1) - y(c.top()) - keyGap};
    }

  protected:
    void press(const QPoint& at) override {
        for (int n = 0; const Key& k : keys_)
            if (place(n++).contains(at) && place(n - 1).contains(at_)) {
                if (*k.icon)
                    type(k.key, {});
                else
                    for (const char* c = k.text; *c; ++c) type(k.key, QString(QLatin1Char(*c)));
            }
    }
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        for (int n = 0; const Key& k : keys_) {
            const QRect r = place(n++);
            look::tile(p, r, {.down = down_ && r.contains(at_)});
            if (*k.icon)
                look::icon(p, r, k.icon, look::accent, 28);
            else
                look::text(p, r, k.text, look::ink, look::font(22), Qt::AlignHCenter);
        }
    }

  private:
    const std::span<const Key> keys_;
};

}  // namespace

Widget* newButton(ControlState& control, QWidget* parent) {
    return control.part == Part::tile ? new Tile(control, parent) : new Button(control, parent);
}
Widget* newKeypad(ControlState& control, QWidget* parent) { return new Keypad(control, parent); }

}  // namespace ui
