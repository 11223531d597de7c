/*
 * Draws the controls that are pressed with the mouse, and turns a press into pressed() for buttons
 * and tiles or into type() for the keypad. Pressable holds the mouse state: the button going down
 * sets it, and a release inside the widget calls the virtual press(). Button adds the keyboard and
 * the repaint on change, and the three tiles inherit both and replace its size and its painting. A
 * picture tile asks for its image when it is first painted, shows its caption as text until the
 * image is there, and then repaints itself. Two factory functions at the end choose the class from
 * the control.
 */
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QStyle>

#include "runtime/windows/controls/thumbnails.h"
#include "runtime/windows/controls/widgets.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

/** The base of all widgets that are pressed. It follows the mouse. */
class Pressable : public Widget {
  public:
    using Widget::Widget;

  protected:
    // Called when the left button is released inside the widget after going down there; `at` is
    // the place of the release, in the widget's coordinates.
    virtual void press(const QPoint& at) = 0;
    look::Face face() const {
        // The focus is drawn only while the window of this control is the one that has the
        // keyboard, so a window behind it shows none.
        return {.focus = control.focused && control.window.panel == Screen::get().keyboard(),
                .down = down_,
                .hover = underMouse(),
                .enabled = control.enabled,
                .main = control.main,
                .quiet = quiet()};
    }
    // A muted Part::tile is excepted and keeps its normal face.
    bool quiet() const { return control.tone == Tone::muted && control.part != Part::tile; }
    void enterEvent(QEnterEvent*) override { update(); }
    void leaveEvent(QEvent*) override { update(); }
    void mousePressEvent(QMouseEvent* event) override {
        // Another mouse button, or a disabled control, leaves down_ false, and the release that
        // follows then does nothing.
        down_ = event->button() == Qt::LeftButton && control.enabled;
        at_ = event->position().toPoint();
        update();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        // The exchange stands first so that down_ is cleared even when the mouse was dragged
        // outside, which is how a press is called off.
        const bool pressed = std::exchange(down_, false) && rect().contains(event->position().toPoint());
        update();
        if (pressed) press(event->position().toPoint());
    }

    bool down_ = false;
    // Where the mouse went down. Keypad needs it to know on which of its keys that was.
    QPoint at_;
};

class Button : public Pressable {
  public:
    using Pressable::Pressable;

    void refresh() override {
        // These are references, so comparing copies no strings; only a difference is copied into
        // shown_ and repainted. A further field that the drawing depends on must be added here and
        // to shown_, in the same order.
        const auto now = std::tie(control.caption, control.icon, control.detail, control.enabled, control.main);
        if (now == shown_) return;
        shown_ = now;
        update();
    }
    // False tells the caller that the key was not used here.
    bool key(QKeyEvent& event) override {
        const int key = event.key();
        if (key != Qt::Key_Space && key != Qt::Key_Return && key != Qt::Key_Enter) return false;
        pressed(control);
        return true;
    }
    QSize wished() const override {
        const WindowState& window = control.window;
        // The height of 44 needs all three conditions, and a window for touch overrides it in the
        // next step.
        int height = window.alone && control.main && control.wide ? 44 : look::buttonHeight;
        if (window.touch) height = window.cramped ? look::crampedButton : look::touchButton;
        return {look::buttonWidth(words(control.caption), words(control.icon)), height};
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
        // The extra 26 pixels are the row of icon and detail; paintEvent moves the caption down by
        // the same 26, so the two numbers must change together.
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
        // What follows the first tab, as "F5" in "Cobrar\tF5"; without a tab it is empty and no
        // cap is drawn.
        const QString key = words(control.caption).section('\t', 1);
        int top = inner.y();
        if (!control.icon.empty()) look::icon(p, {inner.x(), top, 23, 23}, words(control.icon), strong, 23);
        if (!control.detail.empty())
            look::text(p, {inner.x() + 28, top, inner.width() - 28, 22}, words(control.detail), strong,
                       look::font(look::textSize, look::semibold), Qt::AlignRight);
        if (!key.isEmpty()) {
            const int wide = look::width(key, look::font(11, look::medium)) + 12;
            // QRect::right() and bottom() lie one pixel inside the edge, hence the + 1. With inner
            // from x = 10 and 80 wide, right() is 89, and a cap 30 wide starts at 60 and ends
            // flush at 90.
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

/** An icon above a caption of one or two lines; without icon, only the caption. */
class ActionTile : public Button {
  public:
    using Button::Button;

    QSize wished() const override {
        if (control.icon.empty()) return {28, look::crampedButton};
        return {44, control.window.cramped ? 56 : 64};
    }
    bool tall() const override { return control.window.full; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        const look::Face face = this->face();
        look::tile(p, rect(), face);
        QColor ink = face.main ? look::paper : look::ink, strong = face.main ? look::paper : look::accent;
        if (!face.enabled) ink = strong = look::hint;
        const bool large = height() >= 80;
        const look::Weight weight = face.main ? look::semibold : look::medium;
        int size = large || width() >= 104 ? 13 : 12;
        if (face.main) size = 16;
        // The lines are split at the starting size. The loop below hands the size reached for one
        // line on to the next, so that both are drawn in one common size.
        const QStringList lines = captionLines(look::font(size, weight));
        for (const QString& line : lines)
            size = look::fitting(look::plain(line), width() - 6, size, weight).pixelSize();
        const QFont& font = look::font(size, weight);
        const int icon = control.icon.empty() ? 0 : large ? 28 : 20, pitch = font.pixelSize() + 2;
        const int gap = !icon ? 0 : large ? 4 : 1;
        const int room = icon ? 2 * (look::captionSize + 1) : pitch;  // icons stand in line, however long the captions
        int y = (height() - icon - gap - room) / 2 + (icon ? 1 : 0);
        if (icon) look::icon(p, {0, y, width(), icon}, words(control.icon), strong, icon);
        // Centres the lines in their room, also when they need more than it has. Without icon, at
        // size 12 and height 44, pitch and room are 14 and y is 15; two lines need 28, so y moves
        // by -7 to 8 and they fill 8 to 36.
        y += icon + gap + (room - static_cast<int>(lines.size()) * pitch) / 2;
        for (const QString& line : lines) {
            look::label(p, {2, y, width() - 4, pitch}, line, ink, font, Qt::AlignHCenter);
            y += pitch;
        }
        if (large) paintKey(p);
    }

  private:
    // Cuts off the key after the tab, then splits once, at the last blank, and only if the caption
    // is too wide: "Cobrar con tarjeta" becomes "Cobrar con" and "tarjeta". A single long word
    // stays one line and has to shrink.
    QStringList captionLines(const QFont& font) const {
        const QString caption = words(control.caption).section('\t', 0, 0);
        const qsizetype blank = caption.lastIndexOf(' ');
        if (blank < 0 || look::width(look::plain(caption), font) <= width() - 14) return {caption};
        return {caption.left(blank), caption.mid(blank + 1)};
    }
    void paintKey(QPainter& p) const {
        const QString key = words(control.caption).section('\t', 1);
        const int wide = look::width(key, look::font(11, look::medium)) + 10;
        if (!key.isEmpty()) look::keyCap(p, {width() - 5 - wide, 5, wide, 17}, key);
    }
};

/** A picture with its amount in the corner and its caption below. */
class PictureTile : public Button {
  public:
    using Button::Button;

    void refresh() override {
        Button::refresh();
        // The amount is not among the values that Button::refresh compares, so it is compared
        // here. The exchange stores the new text and yields the old one.
        if (const QString now = shownIn(control).trimmed(); std::exchange(amount_, now) != now) update();
    }
    QSize wished() const override { return {56, 44}; }
    bool tall() const override { return true; }
    // The amount, not the caption as in Button, so a screen reader gets the caption as name and
    // the amount as value.
    QString shown() const override { return amount_; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        look::tile(p, rect(), face());
        askForPicture();
        // Only a control with a variable has the strip for the caption; otherwise the picture
        // takes the full height and painting ends after it.
        const int captionHeight = !control.variable ? 0 : height() >= 120 ? 32 : 24;
        const QPixmap& picture = fitted({width() - 2, height() - 2 - captionHeight});
        if (picture.isNull()) return paintWords(p);
        p.setOpacity(down_ ? 0.6 : 1);
        p.drawPixmap(1, 1, picture);
        p.setOpacity(1);
        if (!captionHeight) return;
        look::text(p, {5, height() - 1 - captionHeight, width() - 10, captionHeight}, caption(), look::ink,
                   look::fitting(caption(), width() - 10, letters(), look::medium), Qt::AlignHCenter);
        paintAmount(p);
    }

  private:
    QString caption() const { return look::plain(words(control.caption)); }
    int letters() const { return width() >= 140 ? 15 : width() >= 100 ? 13 : 12; }

    /** An amount that lost its first figures would read as another, so it shrinks further than any caption. */
    void paintAmount(QPainter& p) const {
        constexpr int smallest = 7;
        if (amount_.isEmpty()) return;
        // First the usual fitting, then further down to `smallest`. In a tile 56 wide the text may
        // take 48; with its margin that would be 60, which is cut to 52, and the box runs from 2
        // to 54.
        int size = look::fitting(amount_, width() - 22, letters() + 1, look::semibold).pixelSize();
        while (size > smallest && look::width(amount_, look::font(size, look::semibold)) > width() - 8) --size;
        const QFont& font = look::font(size, look::semibold);
        const int wide = std::min(look::width(amount_, font) + 12, width() - 4);
        const QRect place(std::max(2, width() - 4 - wide), 4, wide, size + 8);
        if (!picture_.isNull()) look::box(p, place, look::paper, QColor(), 5);
        look::text(p, place, amount_, look::accent, font, Qt::AlignHCenter);
    }

    /** The letters shrink until the whole caption fits. */
    void paintWords(QPainter& p) const {
        paintAmount(p);
        // With a variable the upper 24 pixels are kept free of the caption, because the amount
        // stands there.
        const QRect room = control.variable ? rect().adjusted(8, 24, -6, -7) : rect().adjusted(4, 4, -4, -4);
        const int flags = Qt::TextWordWrap | (control.variable ? Qt::AlignLeft | Qt::AlignBottom : Qt::AlignCenter);
        int size = letters();
        // Measures with the present value of `size`, so it must be called anew after each change
        // of it.
        const auto needed = [&] {
            return QFontMetrics(look::font(size, look::medium)).boundingRect(room, flags, caption());
        };
        while (size > 10 && !room.contains(needed())) --size;
        p.setFont(look::font(size, look::medium));
        p.setPen(look::ink);
        // If the caption is too high even at size 10, the alignment is dropped: it then starts at
        // the top and loses its end, not its first words.
        p.drawText(room, needed().height() > room.height() ? Qt::TextWordWrap : flags, caption());
    }

    /** Only a tile that is seen reads its file. */
    void askForPicture() {
        // A set thumbnails_ also means that the picture was asked for, so later paintings do not
        // ask again.
        if (thumbnails_ || control.image.empty()) return;
        thumbnails_ = Thumbnails::shared();
        // The tile may be gone when the file has been read, hence the QPointer. Clearing fittedTo_
        // is what makes fitted() look again; with the same size it would go on returning the empty
        // picture.
        thumbnails_->read(control.image, [tile = QPointer<PictureTile>(this)] {
            if (!tile) return;
            tile->fittedTo_ = {};
            tile->update();
        });
    }

    /** A photo fills its place and loses its edges; a drawing without a ground is shown whole. */
    const QPixmap& fitted(const QSize& room) {
        // The picture is made once per size. An empty result is kept in the same way, until
        // askForPicture's callback clears fittedTo_.
        if (std::exchange(fittedTo_, room) == room) return picture_;
        const QImage image = control.image.empty() ? QImage() : Thumbnails::known(control.image);
        if (image.isNull() || room.isEmpty()) return picture_ = {};
        // Scaling is done in device pixels to stay sharp: a room 100 wide at ratio 1.5 gives a
        // pixmap of 150, which the ratio set at the end shows as 100 again.
        const qreal ratio = devicePixelRatio();
        const bool whole = image.hasAlphaChannel();
        const QImage scaled =
            image.scaled((whole ? room - QSize(12, 10) : room) * ratio,
                         whole ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        picture_ = QPixmap(room * ratio);
        picture_.fill(Qt::transparent);
        QPainter p(&picture_);
        const qreal radius = (look::cardRadius - 1) * ratio;
        QPainterPath corners;  // the lower ones lie outside when a caption follows
        corners.addRoundedRect(QRectF(picture_.rect()).adjusted(0, 0, 0, control.variable ? radius : 0), radius,
                               radius);
        // Centres the image, so that a photo loses as much on either side: one of 400 x 300 in a
        // room of 100 x 100 is scaled to 133 x 100 and loses about 16 at the left and at the
        // right.
        const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, scaled.size(), picture_.rect());
        p.setRenderHint(QPainter::Antialiasing);
        // fillPath uses the photo as a brush, which would otherwise start at the corner of the
        // pixmap and show the photo's left and upper part instead of its middle.
        p.setBrushOrigin(place.topLeft());
        if (whole)
            p.drawImage(place, scaled);
        else
            p.fillPath(corners, scaled);
        // The painter must be finished before picture_ gets its ratio and is drawn by the caller.
        p.end();
        picture_.setDevicePixelRatio(ratio);
        return picture_;
    }

    std::shared_ptr<Thumbnails> thumbnails_;
    QString amount_;
    QPixmap picture_;
    QSize fittedTo_;
};

struct Key {
    int key;
    const char *text, *icon;  // with an icon the text is its name
    QRect cell;               // columns and rows
};
constexpr int keyGap = 8, keyHeight = 52;
// "00" has the code of a single 0, because Keypad::press sends its text one character at a time.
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
    // Page 2 of the control selects the keys for paying. The names are added only when there are
    // none, so a second widget for the same control does not double them; they follow the order of
    // keys_, whose index place() takes.
    Keypad(ControlState& control, QWidget* parent)
        : Pressable(control, parent), keys_(control.page == 2 ? std::span<const Key>(payingKeys) : figureKeys) {
        if (control.choices.empty())  // their names, for who cannot see them
            for (const Key& k : keys_) control.choices.push_back({k.text, k.key});
    }

    void refresh() override {}
    QSize wished() const override {
        // Four rows and the three gaps between them: 4 * 52 + 3 * 8 = 232 when the window is not
        // cramped.
        return {0, 4 * (control.window.cramped ? look::crampedButton : keyHeight) + 3 * keyGap};
    }
    bool tall() const override { return !control.window.full; }
    // One gap is added to the full size before dividing and taken off every key, so the last
    // column ends at the edge. With a width of 392 a column is 400 / 4 = 100, and column 3 runs
    // from 300 to 392. At height 232 a key over rows 2 and 3 starts at 120 and is 240 - 120 - 8 =
    // 112 high.
    QRect place(int n) const override {
        const QRect c = keys_[static_cast<std::size_t>(n)].cell;
        auto x = [&](int column) { return column * (width() + keyGap) / 4; };
        auto y = [&](int row) { return row * (height() + keyGap) / 4; };
        return {x(c.left()), y(c.top()), x(c.right() + 1) - x(c.left()) - keyGap,
                y(c.bottom() + 1) - y(c.top()) - keyGap};
    }

  protected:
    // Mouse down and release must fall on the same key; a slide to another key or into a gap types
    // nothing. The first place() advances n, so the second one uses n - 1 for the same key.
    void press(const QPoint& at) override {
        for (int n = 0; const Key& k : keys_)
            if (place(n++).contains(at) && place(n - 1).contains(at_)) {
                // A key with an icon is sent without text, since its text is only a name. The
                // others send their characters singly, so "00" arrives as two zeros.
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
            // Only the key where the mouse went down looks pressed, not the whole pad.
            look::tile(p, r, {.down = down_ && r.contains(at_)});
            if (*k.icon)
                look::icon(p, r, k.icon, look::accent, 28);
            else
                look::text(p, r, k.text, look::ink, look::font(22), Qt::AlignHCenter);
        }
    }

  private:
    // Only a view: the key tables are constants that outlive every widget.
    const std::span<const Key> keys_;
};

}  // namespace

// tileKind is asked before the part, so a picture or action tile is made whatever part the control
// has.
Widget* newButton(ControlState& control, QWidget* parent) {
    if (control.tileKind == TileKind::picture) return new PictureTile(control, parent);
    if (control.tileKind == TileKind::action) return new ActionTile(control, parent);
    return control.part == Part::tile ? new Tile(control, parent) : new Button(control, parent);
}
Widget* newKeypad(ControlState& control, QWidget* parent) { return new Keypad(control, parent); }

}  // namespace ui
