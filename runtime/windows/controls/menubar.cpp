// The menu bar, and the menus that open from it: all of them are one widget over the window.
#include <algorithm>
#include <QBasicTimer>
#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"
#include "runtime/windows/home.h"

namespace ui {
namespace {

constexpr int titleEdge = 12, itemHeight = 28, lineHeight = 9, edge = 5, textLeft = 12, besideText = 44;

QString textOf(const MenuItem& item) { return words(item.text); }

/** The titles stand at the same place in the bar and in the widget that lies over it. */
QRect titlePlace(const std::vector<MenuItem>& items, int n) {
    // The index must be that of an existing title, since the loop ends only there. With texts 40
    // and 60 wide, the first title starts at 8 and is 64 wide, the second starts at 72.
    int x = 8;
    for (int i = 0;; ++i) {
        const int wide =
            look::width(look::plain(textOf(items[static_cast<std::size_t>(i)])), look::font()) + 2 * titleEdge;
        if (i == n) return {x, 5, wide, look::menuBarHeight - 11};
        x += wide;
    }
}

void paintTitle(QPainter& p, const std::vector<MenuItem>& items, int n, bool open) {
    const QRect r = titlePlace(items, n);
    if (open) look::box(p, r, look::chosen, QColor(), 5);
    look::label(p, r, textOf(items[static_cast<std::size_t>(n)]), look::ink, look::font(), Qt::AlignHCenter);
}

/** Adds a menu item as a choice, which the scripted user and screen readers can find. */
void addChoice(ControlState& c, const MenuItem& item, std::size_t number) {
    c.choices.push_back({item.text, static_cast<int>(number)});
}

// Runs the menus in a window of their own and hands the chosen number to the bar only after run()
// has returned. The number stays 0 when nothing is chosen, so an item with number 0 has no effect.
void openMenus(ControlState& bar) {
    std::int32_t number = 0;
    Window w("Menú", "");
    ControlState& menus = add(w, Part::cascade, "", number);
    menus.items = bar.items;
    // Counts from 1 and names the title to open at once; 0 opens none.
    menus.page = bar.page;
    menus.accepted = [&w] { w.close(true); };
    w.state().popup = w.state().full = true;
    if (w.run() && number) bar.menu(number);
}

class Bar : public Widget {
  public:
    Bar(ControlState& control, QWidget* parent) : Widget(control, parent) {
        setMouseTracking(true);
        // Captures the control and not the widget, so it depends only on the control's life.
        control.pressed = [&control] { openMenus(control); };
    }

    void refresh() override {
        // The bar paints and finds titles in its own copy, which changes only here, together with
        // the choices.
        if (items_ == *control.items) return;
        items_ = *control.items;
        control.choices.clear();
        // The size before adding makes the numbers run from 1, as page does.
        for (const MenuItem& item : items_) addChoice(control, item, control.choices.size() + 1);
        update();
    }
    QSize wished() const override { return {0, look::menuBarHeight}; }
    QRect place(int n) const override { return titlePlace(items_, n); }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        p.fillRect(rect(), look::paper);
        p.fillRect(0, height() - 1, width(), 1, look::line);
        for (int i = 0; i < static_cast<int>(items_.size()); ++i) paintTitle(p, items_, i, i == under_);
    }
    void mouseMoveEvent(QMouseEvent* event) override { hover(at(event->position().toPoint())); }
    void leaveEvent(QEvent*) override { hover(-1); }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const int n = at(event->position().toPoint());
        if (n < 0) return;
        hover(-1);
        // Set before pressed(), because openMenus() passes it on: the third title has n = 2 and
        // page 3.
        control.page = n + 1;
        pressed(control);
    }

  private:
    int at(const QPoint& point) const {
        for (int i = 0; i < static_cast<int>(items_.size()); ++i)
            if (place(i).contains(point)) return i;
        return -1;
    }
    void hover(int n) {
        if (std::exchange(under_, n) != n) update();
    }
    std::vector<MenuItem> items_;
    int under_ = -1;
};

// Shows the open menus as a stack: levels_[0] hangs from the title title_, and each further level
// from the highlighted item of the one before. Keys work on the last level, while the mouse may
// point into any of them and closes those beyond it when it moves to another item. What is chosen
// goes into the control's variable, which openMenus() reads.
class Cascade : public Widget {
  public:
    Cascade(ControlState& control, QWidget* parent)
        : Widget(control, parent), titles_(*control.items), title_(std::max(0, control.page - 1)) {
        setMouseTracking(true);
    }

    void refresh() override {
        // Only the first refresh opens the title that page names. Resetting page keeps later ones
        // from opening it again.
        if (control.page && levels_.empty()) openTitle(title_);
        control.page = 0;
    }
    QSize wished() const override { return {0, 0}; }
    bool tall() const override { return true; }

    bool key(QKeyEvent& event) override {
        const QString text = event.text();
        // Valid only until a level is added or removed, so the cases below use it before they
        // change the stack.
        Level* const level = levels_.empty() ? nullptr : &levels_.back();
        switch (event.key()) {
            case Qt::Key_Escape:
            case Qt::Key_Alt:
                if (levels_.size() > 1)
                    close(levels_.size() - 1);
                else
                    control.window.window.close();
                return true;
            case Qt::Key_Up:
                // The comma binds loosest: the chosen call runs, and the result is true whatever
                // it returned.
                return level ? step(-1) : openTitle(title_), true;
            case Qt::Key_Down:
                return level ? step(1) : openTitle(title_), true;
            case Qt::Key_Home:
                // From -1 a step forward lands on the first item; for End, a step back from 0
                // wraps to the last. Either way step() passes over lines.
                return level && (level->at = -1, step(1)), true;
            case Qt::Key_End:
                return level && (level->at = 0, step(-1)), true;
            case Qt::Key_Left:
                // Inside a submenu Left goes back to its parent, and in the first menu to the
                // title before.
                return levels_.size() > 1 ? close(levels_.size() - 1) : turn(-1), true;
            case Qt::Key_Right:
                return level && level->opens() ? open(true) : turn(1), true;
            case Qt::Key_Return:
            case Qt::Key_Enter:
            case Qt::Key_Space:
                return level ? choose() : openTitle(title_), true;
            default:
                // With Alt, or with no menu open, the letter is looked for among the titles. Alt
                // can leave the text empty, and then the key's code serves as the letter.
                if (!text.isEmpty() || event.modifiers() & Qt::AltModifier)
                    letter(text.isEmpty() ? QChar(event.key()).toLower() : text[0].toLower(),
                           !level || event.modifiers() & Qt::AltModifier);
                return true;
        }
    }

    // Numbers the titles first and then the items level by level, in the order in which changed()
    // lists the choices; the two must agree. With 4 titles and 6 items in the first menu, n = 5 is
    // its second item and n = 11 the second item of its submenu.
    QRect place(int n) const override {
        if (n < static_cast<int>(titles_.size())) return titlePlace(titles_, n);
        n -= static_cast<int>(titles_.size());
        for (const Level& level : levels_) {
            if (n < static_cast<int>(level.items->size())) return level.row(n);
            n -= static_cast<int>(level.items->size());
        }
        return {};
    }
    QStringList lines() const override {
        QStringList list;
        if (!levels_.empty())
            for (const MenuItem& item : *levels_.back().items) list << look::plain(textOf(item));
        return list;
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        paintTitle(p, titles_, title_, true);
        for (const Level& level : levels_) {
            look::shadow(p, level.box);
            look::box(p, level.box, look::paper, look::line, look::cardRadius);
            p.save();
            // Keeps the rows that are scrolled out from being painted over the frame.
            p.setClipRect(level.box.adjusted(1, edge, -1, -edge));
            for (int i = 0; i < static_cast<int>(level.items->size()); ++i) paintItem(p, level, i);
            paintThumb(p, level);
            p.restore();
        }
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        const QPoint at = event->position().toPoint(), from = std::exchange(mouse_, at);
        // On its way into an open menu the mouse crosses other items: they wait until it rests
        const bool towards = levels_.size() > 1 && at.x() > from.x() && at.x() < levels_.back().box.left();
        // Every such move starts the 200 milliseconds anew, and timerEvent() then uses the last
        // position.
        if (towards) return rest_.start(200, this);
        rest_.stop();
        hover();
    }
    void timerEvent(QTimerEvent*) override {
        rest_.stop();
        hover();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        mouse_ = event->position().toPoint();
        // From the innermost outwards, because a submenu may lie over its parent.
        for (std::size_t i = levels_.size(); i--;)
            if (levels_[i].box.contains(mouse_)) {
                // Brings the highlight up to date even if the timer is still waiting. Over an item
                // without a submenu it also closes the deeper levels, so that choose(), which
                // works on the last level, meets this one.
                hover();
                if (levels_[i].at >= 0 && !levels_[i].opens()) choose();
                return;
            }
        const int title = titleAt(mouse_);
        // A click on the title whose menu is open closes the menus, just as one beside them does.
        if (title < 0 || (title == title_ && !levels_.empty()))
            return handle(control, [this] { control.window.window.close(); });
        openTitle(title);
    }
    void wheelEvent(QWheelEvent* event) override {
        // A usual wheel step of 120 scrolls 60 pixels, and only in the innermost menu.
        if (!levels_.empty()) levels_.back().scroll(event->angleDelta().y() / 2), update();
    }

  private:
    struct Level {
        // Points into titles_ or into the items nested there. That copy is const, so the pointers
        // hold as long as the widget does.
        const std::vector<MenuItem>* items;
        QRect box;
        int at = -1, top = 0;  // highlighted; scrolled

        const MenuItem& item(int i) const { return (*items)[static_cast<std::size_t>(i)]; }
        bool opens() const { return at >= 0 && !item(at).items.empty(); }
        static int high(const MenuItem& item) { return item.text.empty() ? lineHeight : itemHeight; }
        int height() const {
            int all = 2 * edge;
            for (const MenuItem& item : *items) all += high(item);
            return all;
        }
        QRect row(int n) const {
            // With nothing scrolled, an item after one item and one line starts 5 + 28 + 9 = 42
            // pixels below the box's top.
            int y = box.top() + edge - top;
            for (int i = 0; i < n; ++i) y += high(item(i));
            return {box.left() + edge, y, box.width() - 2 * edge, high(item(n))};
        }
        // A positive step goes towards the beginning. With 600 pixels of items in a box of 400,
        // top stays between 0 and 200.
        void scroll(int up) { top = std::clamp(top - up, 0, std::max(0, height() - box.height())); }
        void reveal() {
            // Needs a highlighted item. Scrolls by just the part that sticks out: back if the row
            // begins above the inner box, forward if it ends below it.
            const QRect r = row(at), inner = box.adjusted(0, edge, 0, -edge);
            scroll(std::max(0, inner.top() - r.top()) - std::max(0, r.bottom() - inner.bottom()));
        }
    };

    /** A menu that is taller than the window shows that it scrolls. */
    static void paintThumb(QPainter& p, const Level& level) {
        const int all = level.height(), shown = level.box.height(), track = shown - 2 * edge;
        if (all <= shown) return;
        // With 600 pixels of items, a box of 400 and a track of 390, the thumb is 260 long. At the
        // last top, 200, it starts at 130 and so ends exactly with the track.
        const int top = level.box.top() + edge + level.top * track / all;
        look::box(p, {level.box.right() - 7, top, 5, shown * track / all}, look::edge, {}, 2);
    }

    static void paintItem(QPainter& p, const Level& level, int i) {
        const MenuItem& item = level.item(i);
        const QRect r = level.row(i);
        // An item without text is a line between groups.
        if (item.text.empty()) return p.fillRect(r.x() + 7, r.center().y(), r.width() - 14, 1, look::line);
        if (i == level.at) look::box(p, r, look::chosen, QColor(), 5);
        const QRect inner = r.adjusted(textLeft, 0, -10, 0);
        look::label(p, inner, textOf(item), look::ink, look::font());
        if (!item.items.empty())
            look::icon(p, {inner.right() - 14, r.y(), 16, r.height()}, "chevron-right", look::caption, 16);
        else
            look::text(p, inner, textOf(item).section('\t', 1), look::hint, look::font(12), Qt::AlignRight);
    }

    int titleAt(const QPoint& point) const {
        for (int i = 0; i < static_cast<int>(titles_.size()); ++i)
            if (titlePlace(titles_, i).contains(point)) return i;
        return -1;
    }
    bool openTitle(int title) {
        title_ = title;
        // Cleared first, since the menu of a title must be the lowest level.
        levels_.clear();
        push(titles_[static_cast<std::size_t>(title)].items, titlePlace(titles_, title).translated(0, 4), false);
        return step(1);
    }
    bool turn(int by) {
        const int count = static_cast<int>(titles_.size());
        // Adding the count keeps the sum from going below zero: from title 0 of 5, a step of -1
        // gives 4.
        title_ = (title_ + by + count) % count;
        // With no menu open only the highlight moves along the titles.
        if (!levels_.empty()) return openTitle(title_);
        changed();
        return true;
    }

    /** Opens a submenu below its title or beside its item, wherever there is room. */
    void push(const std::vector<MenuItem>& items, const QRect& from, bool beside) {
        // Adding a level may move the others in memory, so a reference to a level from before this
        // line must not be used after it.
        Level& level = levels_.emplace_back();
        level.items = &items;
        int width = 180;
        for (const MenuItem& item : items) {
            const QString key = textOf(item).section('\t', 1);
            // Leaves room at the right for the key's text and a gap, or for the arrow of a
            // submenu.
            const int after = !key.isEmpty() ? look::width(key, look::font(12)) + 16 : item.items.empty() ? 0 : 16;
            width = std::max(width, look::width(look::plain(textOf(item)), look::font()) + besideText + after);
        }
        // A menu under a title may use only the height below it, but gets at least three items'
        // height if it has that much. In a window 700 high with the title's bottom at 30, a menu
        // of 900 becomes 662 high and scrolls.
        const int most = this->height() - 8 - (beside ? 0 : from.bottom());
        level.box =
            QRect(from.left(), from.bottom() + 1, width, std::min(level.height(), std::max(most, 3 * itemHeight)));
        if (beside) {
            // Goes to the left of its parent when the right side lacks room.
            const bool fits = from.right() + width < this->width() - 4;
            level.box.moveTopLeft({fits ? from.right() + 2 : std::max(4, from.left() - width - 2), from.top() - edge});
        }
        // These move the box without resizing it, and come last to correct the places chosen
        // above.
        level.box.moveRight(std::min(level.box.right(), this->width() - 4));
        level.box.moveBottom(std::min(level.box.bottom(), this->height() - 4));
        changed();
    }
    bool open(bool first) {
        const Level& level = levels_.back();
        // The items lie in titles_ and row() returns a copy, so both arguments outlast the level's
        // move in push().
        push(level.item(level.at).items, level.row(level.at), true);
        // Keys get the first item highlighted, while the mouse opens the submenu with none.
        return !first || step(1);
    }
    bool close(std::size_t keep) {
        levels_.resize(keep);
        changed();
        return true;
    }

    bool step(int by) {
        Level& level = levels_.back();
        const int count = static_cast<int>(level.items->size());
        // Without a highlight a step back starts from 0, so that 6 items give 5; from -1 it would
        // give 4.
        int at = level.at < 0 && by < 0 ? 0 : level.at;
        // Passes over lines, in at most one round, so that it ends even in a menu of nothing but
        // lines.
        for (int i = 0; i < count; ++i) {
            at = (at + by + count) % count;
            if (!level.item(at).text.empty()) break;
        }
        level.at = at;
        level.reveal();
        update();
        return true;
    }

    bool choose() {
        Level& level = levels_.back();
        if (level.at < 0) return true;
        if (level.opens()) return open(true);
        // The number must be in the variable before chosen() reports it, as openMenus() reads it
        // once the window is closed.
        control.variable.write(level.item(level.at).number);
        chosen(control);
        return true;
    }

    /** A letter that several items have goes from one to the next; one that a single item has chooses it. */
    void letter(QChar typed, bool titles) {
        const std::vector<MenuItem>& items = titles ? titles_ : *levels_.back().items;
        const int now = titles ? title_ : levels_.back().at, count = static_cast<int>(items.size());
        // Marked letters go first. Only when no item has the letter marked do those count whose
        // text begins with it, and these are highlighted but not chosen.
        for (const bool marked : {true, false}) {
            std::vector<int> found;
            // Starts after the present item and comes to it last: from 2 among 5 the order is 3,
            // 4, 0, 1, 2. That makes the same letter go round.
            for (int k = 1; k <= count; ++k) {
                const int i = (now + k + count) % count;
                const QString text = textOf(items[static_cast<std::size_t>(i)]);
                if (marked ? look::letter(text) == typed : look::plain(text).startsWith(typed, Qt::CaseInsensitive))
                    found.push_back(i);
            }
            if (found.empty()) continue;
            if (titles) return void(openTitle(found.front() == now && !levels_.empty() ? found.back() : found.front()));
            levels_.back().at = found.front();
            levels_.back().reveal();
            update();
            if (marked && found.size() == 1) choose();
            return;
        }
    }

    void hover() {
        // The innermost menu under the mouse decides, and what lies beneath it gets nothing.
        for (std::size_t i = levels_.size(); i--;) {
            if (!levels_[i].box.contains(mouse_)) continue;
            for (int n = 0; n < static_cast<int>(levels_[i].items->size()); ++n) {
                if (!levels_[i].row(n).contains(mouse_) || levels_[i].item(n).text.empty()) continue;
                // Nothing to do when the item is highlighted already and its submenu, if it has
                // one, is open.
                if (levels_[i].at == n && (levels_.size() > i + 1 || !levels_[i].opens())) return update();
                // Deeper levels close before open() runs, because that opens from the last level.
                if (levels_.size() > i + 1) close(i + 1);
                levels_[i].at = n;
                if (levels_[i].opens()) open(false);
                return update();
            }
            return;
        }
        const int title = titleAt(mouse_);
        if (title < 0 || title == title_) return;
        title_ = title;
        // Moving along the titles opens their menus only if one was open before.
        if (levels_.empty())
            update();
        else
            openTitle(title);
    }

    void changed() {
        // Rebuilt after every change of the open menus, in the order that place() counts in.
        control.choices.clear();
        for (const MenuItem& item : titles_) addChoice(control, item, 0);
        for (const Level& level : levels_)
            for (const MenuItem& item : *level.items) addChoice(control, item, 0);
        update();
    }

    const std::vector<MenuItem> titles_;  // as they were when it opened
    int title_;
    std::vector<Level> levels_;
    QPoint mouse_;
    QBasicTimer rest_;
};

}  // namespace

Widget* newMenuBar(ControlState& control, QWidget* parent) {
    if (control.part == Part::bar) return new Bar(control, parent);
    return new Cascade(control, parent);
}

}  // namespace ui
