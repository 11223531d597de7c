// Controls that offer a few values: a check, segments, the bar above pages, a drop list and what opens from it.
#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/lists/list.h"

namespace ui {

static bool same(const qv::Value& a, const qv::Value& b) {
    return a.isText || b.isText ? qv::clip(a.asText()) == qv::clip(b.asText()) : a.number == b.number;
}

int chosenOf(const ControlState& c) {
    if (const ListState* const list = listOrderedBy(c); list && list->sorted() >= 0) return -1;  // a heading sorts it
    const qv::Value now = c.variable.read();
    for (std::size_t i = 0; i < c.choices.size(); ++i)
        if (same(c.choices[i].value, now)) return static_cast<int>(i);
    return -1;
}

void choose(ControlState& c, int place) {
    if (place < 0 || place >= static_cast<int>(c.choices.size()) || place == chosenOf(c) || c.locked || !c.enabled)
        return;
    c.variable.write(c.choices[static_cast<std::size_t>(place)].value);
    c.widget->update();
    chosen(c);
}

namespace {

QString textOf(const Choice& choice) { return words(choice.text.asText()); }
QString textOf(const ControlState& c, int place) {
    return place < 0 ? QString() : look::plain(textOf(c.choices[static_cast<std::size_t>(place)]));
}

class Check : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        const bool on = !control.variable.empty();
        if (on == on_ && control.enabled == enabled_ && control.caption == caption_) return;
        on_ = on, enabled_ = control.enabled, caption_ = control.caption;
        update();
    }
    bool key(QKeyEvent& event) override {
        if (event.key() != Qt::Key_Space) return false;
        toggle();
        return true;
    }
    QSize wished() const override {
        return {textLeft + look::width(look::plain(words(control.caption)), look::font()) + 2,
                control.window.dense ? 24 : int(look::entryHeight)};
    }
    QString shown() const override { return on_ ? "Sí" : "No"; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const bool usable = control.enabled && !control.locked;
        look::check(p, {1, 0, 18, height()}, on_, {.focus = control.focused, .enabled = usable});
        look::label(p, {textLeft, 0, width() - textLeft, height()}, words(control.caption),
                    control.enabled ? look::ink : look::hint, look::font());
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint())) toggle();
    }

  private:
    static constexpr int textLeft = 28;
    void toggle() {
        if (control.locked || !control.enabled) return;
        control.variable.write(on_ ? 0 : 1);
        refresh();
        chosen(control);
    }
    bool on_ = false, enabled_ = true;
    std::string caption_;
};

/** What options, tabs and menus share: numbered places, one of them chosen. */
class Places : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        if (chosenOf(control) == shown_ && control.enabled == enabled_) return;
        shown_ = chosenOf(control), enabled_ = control.enabled;
        update();
    }
    QString shown() const override { return textOf(control, chosenOf(control)); }

  protected:
    int count() const { return static_cast<int>(control.choices.size()); }
    int at(const QPoint& point) const {
        for (int i = 0; i < count(); ++i)
            if (place(i).contains(point)) return i;
        return -1;
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() == Qt::LeftButton) choose(control, at(event->position().toPoint()));
    }
    virtual bool usable(int) const { return true; }

    /** Left and right choose the neighbour. */
    bool step(const QKeyEvent& event) {
        const int now = chosenOf(control);
        if (event.key() != Qt::Key_Left && event.key() != Qt::Key_Right) return false;
        choose(control, event.key() == Qt::Key_Left ? std::max(0, now - 1) : std::min(count() - 1, now + 1));
        return true;
    }

    /** The choice that letters typed in a row spell. One letter, also repeated, finds the next that begins with it. */
    int spelled(const QString& letter) {
        constexpr int pause = 900;
        const qint64 time = InputFilter::get().clock();
        if (time - std::exchange(typedAt_, time) > pause || word_ == letter) word_.clear();
        word_ += letter;
        const int from = std::max(0, chosenOf(control)) + (word_ == letter);
        for (int k = 0; k < count(); ++k)
            if (const int i = (from + k) % count();
                usable(i) && textOf(control, i).startsWith(word_, Qt::CaseInsensitive))
                return i;
        return -1;
    }

  private:
    QString word_;
    qint64 typedAt_ = 0;
    int shown_ = -2;
    bool enabled_ = true;
};

class Segments : public Places {
  public:
    using Places::Places;

    bool key(QKeyEvent& event) override {
        if (event.key() != Qt::Key_Space) return step(event);
        choose(control, (chosenOf(control) + 1) % std::max(1, count()));
        return true;
    }
    QSize wished() const override {
        int width = 2 * edge - gap;
        for (const Choice& c : control.choices) width += cell(c) + gap;
        return {width, look::entryHeight};
    }
    int heightFor(int width) const override {
        const auto cells = arranged(width);
        return cells.empty() ? look::entryHeight : cells.back().bottom() + 1 + 3;
    }
    QRect place(int n) const override { return arranged(width()).value(n); }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const bool usable = control.enabled && !control.locked;
        const int used = wished().width();
        const QRect box(0, 0, std::min(used, width()), height());
        look::field(p, box, {.focus = control.focused, .enabled = usable, .refused = control.refused});
        const auto cells = arranged(width());
        const int now = chosenOf(control);
        for (int i = 0; i < count(); ++i) {
            const QRect r = cells[i];
            if (i == now)
                look::box(p, r, usable ? look::accent : look::hint, QColor(), 4);
            else if (i && i - 1 != now && cells[i - 1].y() == r.y())
                p.fillRect(r.x() - gap / 2 - 1, r.y() + 6, 1, r.height() - 12, look::line);
            look::label(p, r, textOf(control.choices[static_cast<std::size_t>(i)]),
                        i == now          ? look::paper
                        : control.enabled ? look::ink
                                          : look::hint,
                        look::font(), Qt::AlignHCenter);
        }
    }

  private:
    static constexpr int edge = 4, gap = 6;
    static int cell(const Choice& c) { return look::width(look::plain(textOf(c)), look::font()) + 16; }

    QList<QRect> arranged(int width) const {  // in as many lines as they need
        QList<QRect> cells;
        int x = edge, y = 3;
        for (const Choice& c : control.choices) {
            const int wide = cell(c);
            if (x > edge && x + wide + edge > width) x = edge, y += look::entryHeight - 6 + 2;
            cells.append({x, y, std::min(wide, width - 2 * edge), look::entryHeight - 6});
            x += wide + gap;
        }
        return cells;
    }
};

class Tabs : public Places {
  public:
    using Places::Places;

    QSize wished() const override {
        if (!control.upright) return {0, height_};
        int widest = 0;
        for (int i = 0; i < count(); ++i) widest = std::max(widest, cell(i));
        return {widest + 14, count() * (upright_ + 2)};
    }
    QRect place(int n) const override {
        int at = 0;
        for (int i = 0; i < count(); ++i) {
            if (absent(i)) continue;
            const int wide = cell(i);
            if (i == n) return control.upright ? QRect(0, at, width(), upright_) : QRect(at, 0, wide, height_);
            at += control.upright ? upright_ + 2 : wide + 23;
        }
        return {};
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        if (!control.upright) p.fillRect(0, height() - 1, width(), 1, look::line);
        for (int i = 0; i < count(); ++i) {
            const QRect r = place(i);
            const bool open = i == chosenOf(control);
            if (r.isEmpty()) continue;
            if (control.upright) {
                if (open) look::box(p, r, look::soft, QColor());
                look::label(p, r.adjusted(12, 0, -5, 0), textOf(control.choices[static_cast<std::size_t>(i)]),
                            open ? look::accent : look::caption, look::font(look::textSize, look::medium));
                continue;
            }
            const QColor closed = control.enabled ? look::caption : look::hint;
            look::label(p, r.adjusted(5, 0, -5, 0), textOf(control.choices[static_cast<std::size_t>(i)]),
                        open ? look::accent : closed, look::font(look::textSize, look::medium));
            if (open) p.fillRect(r.x(), height() - 3, r.width(), 3, look::accent);
            if (open && control.focused) look::ring(p, r.adjusted(0, 5, 0, -7));
        }
    }

  private:
    static constexpr int height_ = 40, upright_ = 32;
    bool absent(int i) const {
        const auto page = static_cast<std::size_t>(i) + 1;
        return page < control.absent.size() && control.absent[page];
    }
    int cell(int i) const { return look::width(textOf(control, i), look::font(look::textSize, look::medium)) + 10; }
};

/** The items of a menu or an open drop list. "-" is a separator, "~" disables an item, and a key follows a tab. */
class Menu : public Places {
  public:
    Menu(ControlState& control, QWidget* parent) : Places(control, parent) { setMouseTracking(true); }

    void refresh() override {
        Places::refresh();
        reveal(chosenOf(control));
    }
    bool key(QKeyEvent& event) override {
        const int now = chosenOf(control);
        switch (event.key()) {
            case Qt::Key_Up:
                return go(now < 0 ? count() - 1 : now - 1, -1);
            case Qt::Key_Down:
                return go(now + 1, 1);
            case Qt::Key_PageUp:
                return go(std::max(0, now - 8), 1);
            case Qt::Key_PageDown:
                return go(std::min(count() - 1, now + 8), -1);
            case Qt::Key_Home:
                return go(0, 1);
            case Qt::Key_End:
                return go(count() - 1, -1);
            case Qt::Key_Space:
            case Qt::Key_Return:
            case Qt::Key_Enter:
                if (now >= 0) chosen(control);
                return true;
            default:
                return !event.text().isEmpty() && letter(event.text()[0].toLower());
        }
    }
    QSize wished() const override {
        int width = 120, all = 0;
        for (const Choice& c : control.choices) {
            const int key = textOf(c).contains('\t') ? keyWidth : 0;
            width = std::max(width, look::width(look::plain(textOf(c)), look::font()) + 24 + key);
            all += heightOf(c);
        }
        return {std::min(width, 640), std::min(all, 12 * itemHeight)};
    }
    QRect place(int n) const override {
        int y = -top_;
        for (int i = 0; i < n; ++i) y += heightOf(control.choices[static_cast<std::size_t>(i)]);
        const QRect r(0, y, width(), heightOf(control.choices[static_cast<std::size_t>(n)]));
        return rect().intersects(r) ? r : QRect();
    }
    QStringList lines() const override {
        QStringList list;
        for (int i = 0; i < count(); ++i) list += textOf(control, i);
        return list;
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        for (int i = 0; i < count(); ++i) {
            const QRect r = place(i);
            if (r.isEmpty()) continue;
            QString text = textOf(control.choices[static_cast<std::size_t>(i)]);
            if (text == "-") {
                p.fillRect(r.x() + 8, r.center().y(), r.width() - 16, 1, look::line);
                continue;
            }
            const bool usable = !text.startsWith('~');
            if (!usable) text.remove(0, 1);
            if (i == chosenOf(control)) look::box(p, r, look::chosen, QColor(), 5);
            const QRect inner = r.adjusted(12, 0, -12, 0);
            look::label(p, inner, text.section('\t', 0, 0), usable ? look::ink : look::hint, look::font());
            look::text(p, inner, text.section('\t', 1), look::hint, look::font(12), Qt::AlignRight);
        }
        if (const int all = wholeHeight(); all > height())
            look::box(p, {width() - 8, top_ * height() / all, 6, height() * height() / all}, look::edge, {}, 3);
    }
    void mousePressEvent(QMouseEvent* event) override {
        onBar_ = wholeHeight() > height() && event->position().x() >= width() - look::scrollWidth;
        if (onBar_) mouseMoveEvent(event);
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (onBar_) return scroll(event->position().toPoint().y() * wholeHeight() / height() - height() / 2);
        if (const int i = at(event->position().toPoint()); usable(i)) highlight(i);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const int i = at(event->position().toPoint());
        if (std::exchange(onBar_, false) || !usable(i)) return;
        highlight(i);
        chosen(control);
    }
    void wheelEvent(QWheelEvent* event) override { scroll(top_ - event->angleDelta().y() / 2); }

  private:
    static constexpr int keyWidth = 44;
    const int itemHeight = control.window.touch ? look::touchRow : look::rowHeight;
    int heightOf(const Choice& c) const { return textOf(c) == "-" ? 9 : itemHeight; }

    bool usable(int i) const override {
        if (i < 0 || i >= count()) return false;
        const QString text = textOf(control.choices[static_cast<std::size_t>(i)]);
        return text != "-" && !text.startsWith('~');
    }
    void highlight(int i) {
        control.variable.write(control.choices[static_cast<std::size_t>(i)].value);
        refresh();
    }
    bool go(int i, int step) {
        while (i >= 0 && i < count() && !usable(i)) i += step;
        if (usable(i)) highlight(i);
        return true;
    }
    bool letter(QChar typed) {  // after "&" it chooses at once, else it goes to the item that is being spelled
        for (int i = 0; i < count(); ++i)
            if (usable(i) && look::letter(textOf(control.choices[static_cast<std::size_t>(i)])) == typed) {
                highlight(i);
                chosen(control);
                return true;
            }
        const int found = spelled(typed);
        if (found >= 0) highlight(found);
        return found >= 0;
    }
    int wholeHeight() const {
        int all = 0;
        for (const Choice& c : control.choices) all += heightOf(c);
        return all;
    }
    void scroll(int top) {
        top_ = std::clamp(top, 0, std::max(0, wholeHeight() - height()));
        update();
    }
    void reveal(int i) {
        if (i < 0 || !height()) return;
        int y = 0;
        for (int k = 0; k < i; ++k) y += heightOf(control.choices[static_cast<std::size_t>(k)]);
        if (y < top_) scroll(y);
        if (y + itemHeight > top_ + height()) scroll(y + itemHeight - height());
    }
    int top_ = 0;
    bool onBar_ = false;  // the mouse drags the scroll bar
};

bool openDrop(ControlState& control) {
    std::int32_t place = chosenOf(control) + 1;
    Window w("");
    ControlState& menu = add(w, Part::menu, "", place);
    for (const Choice& c : control.choices) menu.choices.push_back({c.text, static_cast<int>(menu.choices.size() + 1)});
    menu.width = control.widget->width() - 10;
    menu.accepted = [&] { w.close(true); };
    if (!runPopup(w, *control.widget) || place < 1) return false;
    control.variable.write(control.choices[static_cast<std::size_t>(place - 1)].value);
    return true;
}

class Drop : public Places {
  public:
    Drop(ControlState& control, QWidget* parent) : Places(control, parent) {
        control.pick = [&control] { return openDrop(control); };
    }
    bool key(QKeyEvent& event) override {
        if (step(event)) return true;
        switch (event.key()) {
            case Qt::Key_Down:  // where it goes to the next field, Alt opens the list
                if (control.window.arrowsMove && !event.modifiers().testFlag(Qt::AltModifier)) return false;
                [[fallthrough]];
            case Qt::Key_Space:
            case Qt::Key_F4:
                if (control.enabled && !control.locked) pick(control);
                return true;
            default:
                if (event.text().isEmpty() || !event.text()[0].isPrint()) return false;
                if (const int found = spelled(event.text()); found >= 0) choose(control, found);
                return true;
        }
    }
    QSize wished() const override {
        int width = 0;
        for (int i = 0; i < count(); ++i) width = std::max(width, look::width(textOf(control, i), look::font()));
        return {std::max(112, width + 44), look::entryHeight};
    }
    QRect place(int) const override { return rect(); }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const bool usable = control.enabled && !control.locked;
        look::field(p, rect(), {.focus = control.focused, .enabled = usable, .refused = control.refused});
        look::text(p, rect().adjusted(10, 0, -32, 0), shown(), control.enabled ? look::ink : look::caption);
        look::icon(p, {width() - 30, 0, 24, height()}, "chevron-down", usable ? look::caption : look::edge, 16);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() == Qt::LeftButton && control.enabled && !control.locked) pick(control);
    }
};

}  // namespace

Widget* newCheck(ControlState& control, QWidget* parent) { return new Check(control, parent); }
Widget* newSegments(ControlState& control, QWidget* parent) { return new Segments(control, parent); }
Widget* newTabs(ControlState& control, QWidget* parent) { return new Tabs(control, parent); }
Widget* newMenu(ControlState& control, QWidget* parent) { return new Menu(control, parent); }
Widget* newDrop(ControlState& control, QWidget* parent) { return new Drop(control, parent); }

}  // namespace ui
