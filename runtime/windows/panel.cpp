/*
 * Shows a window's state as a panel on the screen: makes the widgets of its controls, finds its
 * size and place, paints its frame and handles the mouse. open() makes the widgets, then calls
 * place() and showNow(). showNow() runs the window's hooks through follow() and places again only
 * if something changed. place() sets body_, the visible window in the parent's coordinates, and
 * arrangeAll() divides it among commands and the scrolling page. The panel itself is usually
 * larger than body_, so painting and mouse code first shifts body_ by -pos().
 */
#include "runtime/windows/panel.h"

#include <algorithm>
#include <QCoreApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QWindow>

#include "runtime/windows/home.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/layout.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/window_options.h"

/** A running window on the screen: what it shows, and where. */
namespace ui {
namespace {

constexpr int header = 52, crampedHeader = 40, commandGap = 8, sideCommands = 168, sideGap = 16;
constexpr int popupEdge = 5, toolsEdge = 10, leastTitle = 190, toolsWidth = 850;
constexpr int lowDesk = 600;                    // below this height touch windows are cramped
constexpr int iconWidth = 56, iconHeight = 44;  // of a message box
constexpr int leastPanel = 280, leastAlone = 330, aloneHeader = 92, aloneEdge = 36, aloneTitleSize = 22;

// Commands in a row that stand at the right end: the main one, those marked so, and those with a
// role.
bool right(const ControlState& c) { return c.main || c.atRight || c.role != ControlState::plain; }

int titleWidth(const WindowState& window) {
    const int size = window.alone ? aloneTitleSize : look::titleSize;
    return look::width(QString::fromStdString(window.title), look::font(size, look::semibold));
}

// These are children of the panel itself and stay in place, while the other controls lie on the
// page that scrolls.
bool ofPanel(const ControlState& c) { return c.part == Part::command || c.part == Part::bar || c.part == Part::status; }

/** The menu bar and the status line behind this window, as far as it would cut their letters. */
std::vector<QRect> linesCutBy(const Panel& panel) {
    std::vector<QRect> lines;
    for (const Panel* below : Screen::get().panels()) {
        // Panels are listed from the lowest to the highest, so what follows this one lies above it
        // and is not behind it.
        if (below == &panel) break;
        const QRect body = below->body();
        std::erase_if(lines, [&](const QRect& line) { return line.intersects(body); });  // hidden there already
        for (const auto& c : below->state().controls) {
            if (!c->visible || (c->part != Part::bar && c->part != Part::status)) continue;
            const bool top = c->part == Part::bar;
            // A status line has 11 pixels above and below its letters. A window that reaches only
            // into that margin cuts nothing, and the line stays as it is.
            const QRect letters = c->widget->rect().adjusted(0, top ? 0 : 11, 0, top ? 0 : -11);
            const QPoint place(body.left(), top ? body.top() : body.bottom() + 1 - c->widget->height());
            if (letters.translated(place).intersects(panel.body()))
                lines.push_back(c->widget->rect().adjusted(0, top ? 0 : 1, 0, 0).translated(place));
        }
    }
    return lines;
}

/** A docked window has hidden the lower commands at the right. The main one takes the last place that is in sight. */
void keepMainCommandInSight(const WindowState& window) {
    Widget *main = nullptr, *lowest = nullptr;
    for (const auto& c : window.controls) {
        if (c->part != Part::command || !c->visible) continue;
        if (c->main) main = c->widget;
        if (!c->widget->isHidden() && (!lowest || c->widget->y() > lowest->y())) lowest = c->widget;
    }
    // Nothing to do if the main command is still shown, or if no command is left whose place it
    // could take.
    if (!main || !main->isHidden() || !lowest) return;
    main->move(lowest->pos());
    main->show();
    lowest->hide();
}

/** How far the pressed control has moved from under the finger, since what has closed left the window below more room. */
QPoint movedAway(const PressBeside& press) {
    const QWidget* const control = press.control;
    // No shift if the control still lies under the pressed point. Otherwise the shift is from the
    // old point to the same spot within the control: a button that went down by 60 gives (0, 60).
    if (!control || control->rect().contains(control->mapFrom(&Screen::get(), press.at))) return {};
    return control->mapTo(&Screen::get(), press.within) - press.at;
}

/** Repeats a click, with its time, as soon as the window below takes clicks again. */
void clickAgain(const QPointer<Panel>& below, const PressBeside& press, const QPoint& released) {
    // The panel below is the timer's context, so the click is dropped if that panel is destroyed
    // before the timer fires.
    QTimer::singleShot(1, below.data(), [below, press, released] {
        // While the panel below is busy this tries again every millisecond as long as done()
        // holds; otherwise the click is given up.
        if (below->busy()) return Screen::get().keyboard()->done() ? clickAgain(below, press, released) : void();
        QWindow* const window = Screen::get().windowHandle();
        const QPoint moved = movedAway(press);
        InputFilter::get().repeatsPress(moved);
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            const bool down = type == QEvent::MouseButtonPress;
            const QPoint at = (down ? press.at : released) + moved;
            QMouseEvent click(type, at, window->mapToGlobal(at), press.button, down ? press.button : Qt::NoButton,
                              Qt::NoModifier);
            click.setTimestamp(press.time);
            // Sent to the native window rather than to a widget, so Qt finds the widget under the
            // point as it does for a real click.
            QCoreApplication::sendEvent(window, &click);
        }
    });
}

}  // namespace

/** The part of a panel that scrolls: cards, captions and the controls. */
class Page : public QWidget {
  public:
    explicit Page(WindowState& state) : state_(state) { setFocusPolicy(Qt::NoFocus); }

  protected:
    // Cards come first, because the captions lie on them. The controls paint themselves as
    // children on top.
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        cards(p, state_.layout->top);
        // isVisibleTo() leaves out captions whose widget is hidden, such as those of a page that
        // is not open.
        for (const auto& c : state_.controls)
            if (c->visible && c->widget && c->widget->isVisibleTo(this) && captionAtLeft(c->part)) caption(p, *c);
    }

  private:
    static void cards(QPainter& p, const Box& box) {
        // An empty box ends its whole branch: the parts inside it are not painted either.
        if (box.place.isEmpty()) return;
        if (box.card) {
            look::card(p, box.place);
            const QRect title = box.place.adjusted(look::cardEdge, 10, -look::cardEdge, 0);
            if (!box.title.empty())
                look::text(p, {title.topLeft(), QSize(title.width(), 22)}, QString::fromStdString(box.title), look::ink,
                           look::font(look::captionSize, look::semibold));
        }
        for (const auto& part : box.parts) cards(p, *part);
    }

    static void caption(QPainter& p, const ControlState& c) {
        const QString text = QString::fromStdString(c.caption);
        const bool total = c.part == Part::total;
        const QFont& font = total ? look::font(16, look::semibold) : look::font(look::captionSize);
        // Lines are 16 apart. Two lines start at -8 and +8, and three at -16, 0 and 16.
        int down = -8 * static_cast<int>(text.count('\n'));  // two lines stand around the middle
        for (const QString& line : text.split('\n')) {
            look::label(p, c.captionPlace.translated(0, down), line, total ? look::ink : look::caption, font);
            down += 16;
        }
        if (!c.required || c.locked) return;
        const QRect star = c.captionPlace.adjusted(look::width(look::plain(text), font) + 4, 0, 4, 0);
        look::text(p, star, "*", look::danger, font);
    }

    WindowState& state_;
};

Panel::Panel(WindowState& state, qv::Session& session, bool beside, QWidget* screen)
    : QWidget(screen), state_(state), session_(session), beside_(beside) {
    setFocusPolicy(Qt::NoFocus);
    state_.panel = this;
}

Panel::~Panel() {
    state_.panel = nullptr;
    // The state outlives the panel, while the widgets are its children and are deleted with it.
    // Their pointers are cleared here so that nobody reaches them through the state.
    for (auto& c : state_.controls) c->widget = nullptr;
    if (below_ && state_.docked) below_->endListsAt(0);
}

void Panel::open() {
    const auto& open = Screen::get().panels();
    // Finds the panel right below, whether or not this one has been entered in the list: if it is
    // missing, find() answers the end, and the one before that is the topmost so far.
    if (const auto own = std::ranges::find(open, this); own != open.begin()) below_ = *(own - 1);
    makeWidgets();
    // Full windows, popups and message boxes have no place of their own to remember. The text has
    // the form that mouseReleaseEvent() writes: the shift from the centre, then the size. Unless
    // all four numbers can be read, the window is centred at its natural size.
    if (!state_.full && !state_.popup && state_.icon == Icon::none) {
        int w = 0, h = 0, x = 0, y = 0;
        if (std::sscanf(remembered(state_, "Ventana").c_str(), "%d,%d,%d,%d", &x, &y, &w, &h) == 4) {
            moved_ = {x, y};
            asked_ = {w, h};
        }
    }
    // Each other report moves this one by 34 in both directions, so the third opens 68 to the
    // right of and below the centre.
    if (beside_)  // several reports: each title stays in sight
        for (const Panel* other : Screen::get().panels())
            if (other != this && other->beside_) moved_ += QPoint(34, 34);
    place();
    showNow();
    // The opacity may have been set while there was no panel that could show it.
    if (state_.opacity < 100) applyOpacity();
    show();
    // timers_ runs parallel to the timers of the state: timerEvent() finds the function to run by
    // the same index.
    for (std::size_t i = 0; i < state_.timers.size(); ++i) {
        timers_.emplace_back();
        timers_.back().start(state_.timers[i].milliseconds, this);
    }
}

void Panel::makeWidgets() {
    scroll_ = new QScrollArea(this);
    scroll_->setFrameShape(QFrame::NoFrame);
    scroll_->setFocusPolicy(Qt::NoFocus);
    scroll_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll_->viewport()->setAutoFillBackground(false);
    scroll_->verticalScrollBar()->setFocusPolicy(Qt::NoFocus);
    page_ = new Page(state_);
    for (auto& c : state_.controls) {
        QWidget* const parent = ofPanel(*c) ? static_cast<QWidget*>(this) : page_;
        c->widget = makeWidget(*c, parent);
    }
    scroll_->setWidget(page_);
    // setWidget() turns the filling of the page's background on, so it has to be turned off
    // afterwards.
    page_->setAutoFillBackground(false);
}

bool Panel::isThere(const ControlState& c) const {
    // foldsBelow is the least height of the desk for this control: with 600 it is gone at 599, and
    // with 0 the height does not matter.
    return !c.hidden && (!c.showIf || c.showIf()) && Screen::get().desk().height() >= c.foldsBelow;
}

// Brings the controls up to date with the window's hooks and tells whether the window must be
// placed again. That is so for a new title or caption, or for a control or page that came or went;
// a new detail or enabled state does not count.
bool Panel::follow() {
    if (state_.computed) state_.computed();
    bool changed = title_ != state_.title;
    title_ = state_.title;
    // Holds the captions as last seen, in the order of the controls. The comparison needs them
    // because a caption can also be changed directly in the state.
    captions_.resize(state_.controls.size());
    std::string* shown = captions_.data();
    for (auto& control : state_.controls) {
        ControlState& c = *control;
        if (c.follow) c.follow();
        const bool visible = isThere(c);
        changed |= visible != std::exchange(c.visible, visible);
        c.enabled = c.enabledNow();
        if (c.captionFrom) c.caption = c.captionFrom();
        if (c.detailFrom) c.detail = c.detailFrom();
        if (*shown != c.caption) *shown = c.caption, changed = true;
        ++shown;
    }
    // followPages() stands first so that it runs in any case; the other way round, a change found
    // above would skip it.
    return followPages() || changed;
}

/** Shows and hides each page together with the controls on it. */
bool Panel::followPages() {
    bool changed = false;
    for (auto& tabs : state_.controls) {
        if (tabs->part != Part::tabs) continue;
        // Pages count from 1, so entry 0 is unused. A page is first marked absent if it has
        // controls at all, and the second pass takes the mark away if one of them is visible. A
        // page without controls therefore stays.
        std::vector<bool> absent(tabs->choices.size() + 1);  // by the page's number
        for (auto& c : state_.controls)
            if (c->tabs == tabs.get()) absent[static_cast<std::size_t>(c->tabPage)] = true;
        for (auto& c : state_.controls)
            if (c->tabs == tabs.get() && c->visible) absent[static_cast<std::size_t>(c->tabPage)] = false;
        // When the open page has vanished, the first one that is there opens instead: with pages 1
        // and 3 absent, page 3 gives way to page 2.
        if (absent[static_cast<std::size_t>(tabs->page)])
            tabs->page = static_cast<std::int32_t>(std::find(absent.begin() + 1, absent.end(), false) - absent.begin());
        changed |= absent != tabs->absent;
        tabs->absent = std::move(absent);
        if (changed) tabs->widget->update();
    }
    return changed;
}

/** What fails here, such as a name that the database does not give, is told once when the event is over. */
void Panel::showNow() {
    const qv::Session::Scope scope(session_);
    try {
        // Widgets are refreshed after placing, when they have their new size.
        if (follow()) place(), update();
        for (auto& c : state_.controls)
            if (c->visible) c->widget->refresh();
        // A pass without trouble forgets the last complaint, so the same trouble is told again if
        // it returns later.
        complained_.clear();
    } catch (const std::exception& error) {
        // The trouble may recur at each pass; it is logged when it is new and then waits in
        // trouble_ for complain().
        if (trouble_ != error.what() && complained_ != error.what()) qv::logError(state_.name, error);
        trouble_ = error.what();
    }
    // The focused control may just have been hidden or disabled. The focus then moves to one near
    // it, except while the window is being sent or left.
    if (state_.focus && !canFocus(*state_.focus) && !sent_ && !leaving_) setFocus(near(state_.focus, 1));
}

void Panel::complain() {
    const std::string trouble = std::exchange(trouble_, {});
    if (trouble.empty() || trouble == complained_) return;
    // Noted before the message is shown, so that a further pass with the same trouble in the
    // meantime does not tell it again.
    complained_ = trouble;
    message(trouble, Icon::error);
}

void Panel::activated() {
    if (state_.focus) state_.focus->widget->focusChanged();
    update();
}

void Panel::reveal(ControlState& c) {
    // A control on another page has to be arranged before it can be scrolled to, so its page is
    // opened and placed first. Commands lie outside the scrolling page and are left out below.
    if (c.tabs && c.tabs->page != c.tabPage) {
        c.tabs->page = c.tabPage;
        c.tabs->widget->refresh();
        place();
    }
    if (c.part != Part::command) scroll_->ensureWidgetVisible(c.widget, 0, 40);
}

bool Panel::scrolls() const { return page_->height() > scroll_->height(); }

void Panel::timerEvent(QTimerEvent* event) {
    // A tick that comes while the panel is busy, done or paused is dropped, not kept; the timer
    // repeats, so the next one gets its chance. Only one function runs for each tick.
    for (std::size_t i = 0; i < timers_.size(); ++i)
        if (timers_[i].timerId() == event->timerId() && !busy() && !done_ && !InputFilter::get().paused()) {
            this->event({}, [&] { state_.timers[i].run(); });
            return;
        }
}

// ---------------------------------------------------------------------------------------------------------- its place

/** The size of the commands, in one row if they fit. Those that end the window stand at the right. */
QSize Panel::commandSize() const {
    // The gap is counted after the last command too: two commands 100 wide give 216. In a column
    // the width is fixed and the heights add up.
    QSize size(0, 0);
    for (auto& c : state_.controls) {
        if (c->part != Part::command || !c->visible) continue;
        const QSize wished = c->widget->wished();
        if (state_.commandsRight) {
            size = {sideCommands, size.height() + wished.height() + commandGap};
        } else {
            size = {size.width() + wished.width() + commandGap, std::max(size.height(), wished.height())};
        }
    }
    return size;
}

QSize Panel::wishedSize() const {
    const QSize commands = commandSize();
    // The most the window may take: the desk less a margin, which is small in cramped windows.
    const QSize most =
        static_cast<Screen*>(parentWidget())->desk().size() - (state_.cramped ? QSize(8, 0) : QSize(24, 24));
    const int edge = this->edge();
    const int side = state_.commandsRight ? sideCommands + sideGap : state_.icon != Icon::none ? iconWidth : 0;
    int width = wishedWidth(state_.layout->top) + side;
    if (!state_.popup) {
        width =
            std::max({width, state_.alone ? leastAlone : leastPanel, state_.commandsRight ? 0 : commands.width() + 20,
                      titleWidth(state_) + (state_.touch ? 100 : 50)});
    }
    // A size the user asked for can enlarge the window but not make it smaller than its contents
    // need, and the desk limits both. Contents of 400 with edges of 18 need 436; asked for 500
    // they get 500, asked for 300 they keep 436.
    width = std::min(std::max(width + 2 * edge, asked_.width()), most.width());
    // The height depends on the width, since contents may wrap, so the width has to be settled
    // first.
    int height = heightFor(state_.layout->top, width - 2 * edge - side);
    if (state_.icon != Icon::none) height = std::max(height, iconHeight + 6);
    if (state_.popup) return {width, std::min(height + 2 * edge, most.height())};
    height += headerHeight() + (state_.alone ? 24 : belowCommands());
    // Commands at the right stand beside the contents, so the taller of the two counts. Below the
    // contents they add their height.
    if (state_.commandsRight)
        height = std::max(height, headerHeight() + commands.height() + belowCommands());
    else if (commands.height())
        height += aboveCommands() + commands.height();
    if (state_.full) height = 0;  // put among others, it does with the height it gets
    return {width, std::min(std::max(height, asked_.height()), most.height())};
}

void Panel::place() {
    const QRect desk = static_cast<Screen*>(parentWidget())->desk();
    // Settled before anything is measured, because the edges, the header and the space around the
    // commands depend on it.
    state_.cramped = state_.touch && desk.height() < lowDesk;
    cramp(state_.layout->top, state_.cramped);
    // The height of the desk may have changed without a call of follow(), so the controls that
    // depend on it are looked at again here.
    for (auto& c : state_.controls)
        if (c->foldsBelow) c->visible = isThere(*c);
    if (fills()) {
        body_ = beside_ ? Screen::get().deskBeside() : desk;
    } else if (state_.docked) {
        placeDocked(desk);
    } else if (state_.popup) {
        body_ = QRect(state_.at, wishedSize());
        body_.moveRight(std::min(body_.right(), desk.right() - 4));
        // On a desk from 0 to 599, a list 200 high that should open at 500 would end below the
        // screen. If its field has above = 470, the list fits there and ends at 470; if there is
        // no room above either, it ends 4 above the desk's end.
        if (body_.bottom() > desk.bottom() - 4)  // above its field rather than over it
            body_.moveBottom(
                std::min(state_.above - body_.height() > desk.top() ? state_.above : desk.bottom(), desk.bottom() - 4));
        // Comes last, so that for a popup too large for the desk the upper left corner stays in
        // sight.
        body_.moveTopLeft({std::max(4, body_.left()), std::max(desk.top() + 4, body_.top())});
    } else {
        const QSize size = wishedSize();
        body_ = QRect(
            QPoint(desk.left() + (desk.width() - size.width()) / 2, desk.top() + (desk.height() - size.height()) / 2),
            size);
        // Only body_ is kept within the desk. moved_ keeps the full shift, so on a larger desk the
        // window goes where it was wanted. The inner max() keeps the upper limit from falling
        // below the lower one, which std::clamp() does not allow.
        body_.translate(moved_);
        body_.moveLeft(std::clamp(body_.left(), 0, std::max(0, desk.right() + 1 - size.width())));
        body_.moveTop(std::clamp(body_.top(), desk.top(), std::max(desk.top(), desk.bottom() + 1 - size.height())));
    }
    const int shadow = look::shadowWidth;
    // An ordinary panel covers the whole desk, so it can dim what lies behind and receives presses
    // beside its window. A report beside others takes just its body and shadow, which leaves the
    // rest to them.
    setGeometry(!beside_ ? desk : fills() ? body_ : body_.adjusted(-shadow, -shadow, shadow, shadow));
    arrangeAll();
}

void Panel::placeDocked(const QRect& desk) {
    const int height = headerHeight() + heightFor(state_.layout->top, desk.width() - 2 * edge()) + belowCommands();
    body_ = desk;
    // Grows upwards from the lower end of the desk as far as its contents need, but not beyond the
    // top.
    body_.setTop(std::max(desk.top(), desk.bottom() + 1 - height));
    if (below_) below_->endListsAt(body_.top() - look::cardGap);
}

/** Makes room for a docked window. */
void Panel::endListsAt(int y) {
    // Measured in the parent's coordinates; 0 lifts the limit. Without a change nothing is
    // arranged again.
    if (std::exchange(listsEnd_, y) == y) return;
    arrangeAll();
    for (auto& c : state_.controls)
        if (c->part == Part::list && c->visible) c->widget->refresh();
}

void Panel::putAt(const QRect& wanted) {
    asked_ = wanted.size().expandedTo({0, 0});
    // moved_ is a shift from the centred place, which depends on the size. The first place() finds
    // that place without a shift and the second applies the difference: centred at (300, 200) and
    // wanted at (100, 50) gives (-200, -150). A wanted corner of (0, 0) means centred.
    moved_ = {};
    place();
    if (!wanted.topLeft().isNull()) moved_ = wanted.topLeft() - body_.topLeft();
    place();
    update();
}

void Panel::arrangeAll() {
    // The panel's own coordinates, in which its children are placed.
    const QRect own = body_.translated(-pos());
    const int edge = this->edge();
    const QSize commands = commandSize();
    if (state_.layout->tools || state_.docked) {
        Box& band = *state_.layout->top.parts.front();
        const int keys = keyboardIcon().isEmpty() ? 0 : keyboardIcon().width() + 4;  // the title makes room for them
        // The first box shares its line with the title: before is the room for the title, after
        // the room at its end. Unless the window is docked, the title's share is limited so that
        // about 850 pixels stay for the tools, though the title keeps at least 190.
        band.before = std::max(leastTitle, titleWidth(state_) + 2 * look::panelEdge);
        if (!state_.docked) band.before = std::min(band.before, std::max(leastTitle, own.width() - toolsWidth) - keys);
        band.after = state_.docked ? commands.width() : 44 + keys;  // the icons at its end
    }
    QRect inner = own.adjusted(edge, state_.popup ? edge : headerHeight(), -edge,
                               state_.popup || state_.layout->tools ? -edge
                               : state_.alone                       ? -24
                                                                    : -belowCommands());
    if (state_.popup && state_.full) inner = own;  // open menus
    if (state_.home) inner = arrangeHome(own);
    if (state_.docked) {
        arrangeCommands(QRect(inner.left(), inner.top(), inner.width(), commands.height()));
    } else if (state_.commandsRight) {
        arrangeCommands(QRect(inner.right() + 1 - sideCommands, inner.top(), sideCommands, inner.height()));
        inner.setRight(inner.right() - sideCommands - sideGap);
    } else if (commands.height()) {
        arrangeCommands(QRect(inner.left(), inner.bottom() + 1 - commands.height(), inner.width(), commands.height()));
        inner.setBottom(inner.bottom() - commands.height() - aboveCommands());
    }
    if (state_.icon != Icon::none) inner.setLeft(inner.left() + iconWidth);
    // If the contents are too high, the height is measured again with both switches of the layout
    // set. Lists stay short only if everything then fits; otherwise they keep their height and the
    // page scrolls. The switches return to their old values when this method ends, so wishedSize()
    // does not see them, and arrange() has to run before that.
    const bool tooHigh = heightFor(state_.layout->top, inner.width()) > inner.height();
    const QScopedValueRollback meanwhile(state_.layout->openPageAlone, tooHigh);
    const QScopedValueRollback shortened(state_.layout->shortLists, tooHigh);
    if (tooHigh) state_.layout->shortLists = heightFor(state_.layout->top, inner.width()) <= inner.height();
    const int height = heightFor(state_.layout->top, inner.width());
    // A short message is centred beside its icon: a text 20 high moves down by (44 - 20) / 2 = 12.
    if (state_.icon != Icon::none && height < iconHeight) inner.setTop(inner.top() + (iconHeight - height) / 2);
    const bool scrolls = height > inner.height();
    // The scroll bar is added outside the width that was measured. The page keeps its width, so
    // the height found for it still holds.
    scroll_->setGeometry(inner.adjusted(0, 0, scrolls ? look::scrollWidth : 0, 0));
    page_->resize(inner.width(), std::max(height, inner.height()));
    arrange(state_.layout->top, page_->rect());
    // A docked window above limits this one. After the ordinary arranging, lists that cross the
    // limit are shortened and commands that cross it are hidden; arrangeCommands() shows those
    // again the next time.
    for (auto& c : state_.controls) {
        if (!listsEnd_ || (c->part != Part::list && c->part != Part::command)) continue;
        const int room = listsEnd_ - c->widget->mapTo(parentWidget(), QPoint()).y();
        if (room >= c->widget->height()) continue;
        if (c->part == Part::list)
            c->widget->resize(c->widget->width(), std::max(room, 0));
        else
            c->widget->hide();
    }
    if (listsEnd_ && state_.commandsRight) keepMainCommandInSight(state_);
    page_->update();
}

/** Places the menu bar and the status line from edge to edge, and answers the room between them. */
QRect Panel::arrangeHome(const QRect& own) {
    QRect inner = own;
    for (auto& c : state_.controls) {
        if (c->part != Part::bar && c->part != Part::status) continue;
        const int high = c->widget->wished().height();
        const bool top = c->part == Part::bar;
        // A hidden bar gets its place as well, but takes no room from the contents.
        c->widget->setGeometry(own.x(), top ? own.y() : own.bottom() + 1 - high, own.width(), high);
        c->widget->setVisible(c->visible);
        if (c->visible) {
            if (top)
                inner.setTop(own.y() + high);
            else
                inner.setBottom(own.bottom() - high);
        }
    }
    return inner.adjusted(look::panelEdge, look::panelEdge, -look::panelEdge, -look::panelEdge);
}

void Panel::arrangeCommands(QRect place) {
    int left = place.left(), rightEnd = place.right() + 1, top = place.top(), bottom = place.bottom() + 1;
    const auto count =
        std::ranges::count_if(state_.controls, [](auto& c) { return c->part == Part::command && c->visible; });
    const auto put = [&](ControlState& c) {
        c.widget->setVisible(c.visible);
        if (!c.visible) return;
        QSize size = c.widget->wished();
        if (state_.commandsRight) {
            // In touch windows a column too high for its place is squeezed: five commands in 400
            // pixels get (400 + 8) / 5 - 8 = 73 each. The count cannot be 0 here, since this
            // command is itself visible.
            const int share = (place.height() + commandGap) / static_cast<int>(count) - commandGap;
            if (state_.touch) size.setHeight(std::min(size.height(), share));
            // Commands with the cancel role are stacked upwards from the lower end, the others
            // downwards from the top.
            const bool last = c.role == ControlState::cancel;
            const int y = last ? bottom -= size.height() : top;
            if (last)
                bottom -= commandGap;
            else
                top += size.height() + commandGap;
            c.widget->setGeometry(place.left(), y, place.width(), size.height());
        } else if (right(c)) {
            rightEnd -= size.width();
            c.widget->setGeometry(rightEnd, place.top(), size.width(), size.height());
            rightEnd -= commandGap;
        } else {
            c.widget->setGeometry(left, place.top(), size.width(), size.height());
            left += size.width() + commandGap;
        }
    };
    // A row is filled from both ends. The commands at the left go in their order, those at the
    // right backwards, so that both groups read from left to right as they were described. A
    // column needs just this first pass.
    for (auto& c : state_.controls)
        if (c->part == Part::command && (state_.commandsRight || !right(*c))) put(*c);
    if (state_.commandsRight) return;
    for (auto c = state_.controls.rbegin(); c != state_.controls.rend(); ++c)
        if ((*c)->part == Part::command && right(**c)) put(**c);
}

// ------------------------------------------------------------------------------------------------ painting and mouse

int Panel::aboveCommands() const { return state_.cramped ? look::crampedGap : 14; }
int Panel::belowCommands() const { return state_.cramped ? look::crampedEdge : 16; }

int Panel::headerHeight() const {
    // Message boxes, lone windows and docked ones keep their usual header on a low desk as well.
    if (state_.cramped && state_.icon == Icon::none && !state_.alone && !state_.docked) return crampedHeader;
    return state_.alone ? aloneHeader : state_.layout->tools || state_.docked ? 8 : header;
}
int Panel::edge() const {
    if (state_.cramped && state_.icon == Icon::none && !state_.alone && !state_.popup) return look::crampedEdge;
    return state_.popup ? popupEdge : state_.alone ? aloneEdge : state_.layout->tools ? toolsEdge : look::panelEdge;
}

QRect Panel::closeIcon() const {
    // The empty rectangle contains no point, so these windows have no icon to press, and
    // keyboardIcon(), which starts from this one, is empty for docked windows too.
    if (state_.alone || state_.docked) return {};
    const QRect own = body_.translated(-pos());
    const bool besideTools = state_.layout->tools && !state_.cramped;
    // Beside tools the icon is centred on the row of touch buttons: 8 + 8 + 48 = 64 gives a 40
    // pixel icon a distance of 12 from the top.
    const int line = headerHeight() + (besideTools ? headerHeight() + look::touchButton : 0);
    if (state_.touch) return {own.right() - edge() - 34, own.top() + (line - 40) / 2, 44, 40};
    return {own.right() - look::panelEdge - 24, own.top() + 10, 34, 32};
}

/** In a touch window that has something to type. */
QRect Panel::keyboardIcon() const {
    const auto typable = [](const auto& c) { return c->visible && (c->part == Part::entry || c->part == Part::memo); };
    if (!state_.touch || std::ranges::none_of(state_.controls, typable)) return {};
    return closeIcon().translated(-closeIcon().width() - 4, 0);
}

/** Only the window in use is undimmed; a menu that opens over it changes nothing. */
bool Panel::dims() const {
    const auto& open = Screen::get().panels();
    const auto top = std::find_if(open.rbegin(), open.rend(), [](Panel* p) { return !p->beside_ && !p->state_.popup; });
    return top != open.rend() && *top == this;
}

void Panel::paintEvent(QPaintEvent*) {
    // Indexed by the value of Icon, so the order has to follow that enumeration; the first entry
    // stands for no icon.
    static constexpr struct {
        const char* name;
        QColor colour;
    } icons[] = {{"", {}},
                 {"info", look::accent},
                 {"circle-help", look::accent},
                 {"triangle-alert", look::warning},
                 {"circle-x", look::danger},
                 {"circle-check", look::good}};
    QPainter p(this);
    const QRect own = body_.translated(-pos());
    if (state_.popup && state_.full) return;
    if (state_.home) return p.fillRect(own, look::ground);
    if (fills()) {
        p.fillRect(own, look::ground);
    } else if (state_.docked) {
        // Widened at both sides, so that the shadow's own ends fall outside the panel and an even
        // shadow runs along the upper edge.
        look::shadow(p, own.adjusted(-look::shadowWidth, 0, look::shadowWidth, 0));
        p.fillRect(own, look::soft);
        p.fillRect(own.left(), own.top(), own.width(), 2, look::accent);
    } else {
        // Cut lines are covered before the dimming is painted, so the covered places are dimmed
        // like their surroundings.
        if (!beside_)
            for (const QRect& line : linesCutBy(*this)) p.fillRect(line.translated(-pos()), look::paper);
        if (state_.alone && !state_.fleeting)
            p.fillRect(rect(), look::desktop);
        else if (dims())
            look::dim(p, rect());
        look::shadow(p, own);
        if (state_.popup || state_.alone)
            look::box(p, own, look::paper, look::line, look::cardRadius);
        else
            look::panel(p, own);
    }
    if (state_.popup) return;
    if (state_.alone)
        return look::text(p, {own.left() + edge(), own.top() + 32, own.width() - 2 * edge(), 36},
                          QString::fromStdString(state_.title), look::ink, look::font(aloneTitleSize, look::semibold));
    // The title ends before the first tool, or else before the icons at the right.
    const int room = state_.layout->tools ? state_.layout->top.parts.front()->before - 16
                                          : own.width() - 80 - keyboardIcon().width();
    const bool low = headerHeight() == crampedHeader;
    const QRect place(own.left() + (low ? 12 : look::panelEdge), own.top() + (low ? 4 : 10), room, 32);
    const QString title = QString::fromStdString(state_.title);
    const QFont& usual = look::font(look::titleSize, look::semibold);
    if (state_.layout->tools && look::width(title, usual) > room) {  // two small lines beside the tools
        p.setFont(look::font(look::captionSize, look::semibold));
        p.setPen(look::ink);
        p.drawText(place, Qt::AlignVCenter | Qt::TextWordWrap, title);
    } else {
        look::text(p, place, title, look::ink, usual);
    }
    if (state_.docked) return;
    if (const QRect keys = keyboardIcon(); !keys.isEmpty())
        look::icon(p, keys, "keyboard", keyboardShown() ? look::accent : look::caption, 22);
    look::icon(p, closeIcon(), "x", look::caption, 18);
    if (!fills()) look::grip(p, own);
    if (state_.icon != Icon::none) {
        const auto& icon = icons[static_cast<int>(state_.icon)];
        look::icon(p, {own.left() + look::panelEdge + 4, own.top() + header, 36, iconHeight}, icon.name, icon.colour,
                   34);
    }
}

void Panel::mousePressEvent(QMouseEvent* event) {
    const QPoint at = event->position().toPoint();
    const QRect own = body_.translated(-pos());
    // A press that begins inside must not be joined with an older one beside the window.
    pressedBeside_.reset();
    if (state_.popup || state_.home) return;
    // Nothing happens yet: the press is only kept, and mouseReleaseEvent() decides once it is
    // known where the button was released.
    if (!own.contains(at)) return void(pressedBeside_ = {mapToParent(at), event->button(), event->timestamp()});
    if (closeIcon().contains(at)) return this->event({}, [this] { leave(false); });
    if (keyboardIcon().contains(at)) return showKeyboard(!keyboardShown());
    if (fills() || state_.docked) return;
    // The corner is tested first; the rest of the header moves the window.
    drag_ = QRect(own.bottomRight() - QPoint(18, 18), QSize(20, 20)).contains(at) ? sizing
            : at.y() < own.top() + header                                         ? moving
                                                                                  : none;
    grab_ = event->globalPosition().toPoint();
    // The size asked for so far may be 0 or smaller than the one shown. Starting from it, the
    // first movements would have no effect.
    if (drag_ == sizing) asked_ = body_.size();
}

void Panel::mouseMoveEvent(QMouseEvent* event) {
    if (drag_ == none) return;
    const QPoint at = event->globalPosition().toPoint(), by = at - std::exchange(grab_, at);
    if (drag_ == moving) {
        moved_ += by;
    } else {
        asked_ += QSize(by.x(), by.y());
        // The window is placed from its centre, so 10 more pixels of width would move its left
        // side by -5. Half of the movement is added to the shift to make up for that.
        moved_ += by / 2;  // the corner at the upper left stays
    }
    place();
    update();
}

/** The control at this place of the program's window, as if no other window lay above this one. */
const ControlState* Panel::controlAt(const QPoint& at) const {
    // childAt() looks among this panel's own children, so windows above do not matter. It may find
    // an inner part of a control, hence the climb to the enclosing Widget.
    const QWidget* found = childAt(mapFromParent(at));
    while (found && !dynamic_cast<const Widget*>(found)) found = found->parentWidget();
    return found ? &static_cast<const Widget*>(found)->control : nullptr;
}

/** Whether a press at this place of the program's window does something, rather than choose where to type. */
bool Panel::hasButtonAt(const QPoint& at) const {
    if (closeIcon().contains(mapFromParent(at)) || keyboardIcon().contains(mapFromParent(at))) return true;
    const ControlState* const c = controlAt(at);
    return c && c->enabled && (isButton(*c) || c->part == Part::tabs);
}

/** A press beside a form that lets it through goes to the window below, once this one is closed. */
void Panel::clickBeside(PressBeside press, const QPoint& released) {
    const auto first = std::ranges::find_if(state_.controls, [](const auto& c) { return isField(*c); });
    if (!below_ || busy()) return;
    // A form counts as begun if its first field holds something, or if it has no field at all. One
    // not yet begun can simply be left.
    const bool begun = first == state_.controls.end() || !(*first)->widget->shown().isEmpty();
    const ControlState* const pressed = below_->controlAt(press.at);
    // Recorded before this window closes, because closing it may rearrange the window below;
    // movedAway() then finds the control again.
    if (pressed) press.control = pressed->widget, press.within = pressed->widget->mapFrom(&Screen::get(), press.at);
    // The main command of the window below has a hook of its own here, which runs instead of the
    // click.
    if (begun && state_.mainBelow && pressed && pressed->main && pressed->enabled)
        return event({}, [this] {
            acceptTyped();
            state_.mainBelow();
        });
    const bool completes =
        begun && state_.buttonBelow && press.button == Qt::LeftButton && below_->hasButtonAt(press.at);
    // What has been typed is neither dropped nor finished by a press that leads nowhere; the
    // window stays open.
    if (begun && !completes) return beep();
    event({}, [this, completes] {
        if (!completes) return leave(false);
        acceptTyped();
        state_.buttonBelow();
    });
    // The click goes on only if the window really ended. If it stayed open, the press has no
    // further effect.
    if (done_) clickAgain(below_, press, released);
}

void Panel::mouseReleaseEvent(QMouseEvent* event) {
    const auto beside = std::exchange(pressedBeside_, {});
    const QPoint at = mapToParent(event->position().toPoint());
    // Press and release must both lie beside the window, and only docked windows or those with
    // buttonBelow let the click through.
    if (beside && !body_.contains(at) && (state_.docked || state_.buttonBelow)) return clickBeside(*beside, at);
    // Clears the drag in any case, but remembers a place only after a real one, and not for
    // message boxes.
    if (std::exchange(drag_, none) == none || state_.icon != Icon::none) return;
    char text[60];
    // The same order that open() reads. Four numbers of up to 11 characters with three commas and
    // the final zero need 48, so they fit.
    std::snprintf(text, sizeof text, "%d,%d,%d,%d", moved_.x(), moved_.y(), asked_.width(), asked_.height());
    ui::remember(state_, "Ventana", text);
}

}  // namespace ui
