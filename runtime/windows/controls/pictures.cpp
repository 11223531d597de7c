/*
 * Shows a picture file and a hand-painted drawing as widgets. The picture is decoded only when it
 * has to be painted: a new name or a new size just drops the pixmap, and the next paint reads the
 * file again to fit. The drawing keeps its own content and gets painting, keys and mouse events
 * through the control. Its scroll position shifts both what is painted and where the mouse is
 * reported, so the two must stay in step.
 */
#include <QImageReader>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QTextEdit>

#include "runtime/host/chosen_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

/** A picture file, as large as its place allows. */
class Image : public Widget {
  public:
    using Widget::Widget;

    void refresh() override {
        const std::string file(qv::clip(control.variable.read().asText()));
        if (file == file_) return;
        file_ = file;
        picture_ = {};
        update();
    }
    QSize wished() const override { return {0, 120}; }
    bool tall() const override { return true; }
    QString shown() const override { return words(file_); }

  protected:
    // The pixmap was scaled for the old size, so it is dropped and the next paint loads one that
    // fits.
    void resizeEvent(QResizeEvent*) override { picture_ = {}; }
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        look::card(p, rect());
        if (control.focused) look::ring(p, rect(), look::cardRadius);
        if (picture_.isNull() && !file_.empty()) load();
        if (picture_.isNull()) return look::icon(p, rect(), "image", look::edge, 32);
        const QSizeF size = picture_.deviceIndependentSize();
        p.drawPixmap(QPointF((width() - size.width()) / 2, (height() - size.height()) / 2), picture_);
    }

  private:
    // Decodes at the size needed, counted in device pixels. A place of 208 by 108 at ratio 1.5
    // leaves 200 by 100 after the margin, which is 300 by 150 device pixels. A picture of 3000 by
    // 2000 is read as 225 by 150 and drawn as 150 by 100. A smaller one is not enlarged, and one
    // that fails to load stays null, so the icon is painted instead.
    void load() {
        QImageReader reader(words(host::fromPath(host::findChosen(file_, host::pictureFolder()))));
        reader.setAutoTransform(true);
        reader.setDecideFormatFromContent(true);
        const qreal ratio = devicePixelRatio();
        const QSize room = (QSizeF(size() - QSize(8, 8)) * ratio).toSize();
        const QSize own = reader.size();
        if (own.width() > room.width() || own.height() > room.height())
            reader.setScaledSize(own.scaled(room, Qt::KeepAspectRatio));
        picture_ = QPixmap::fromImage(reader.read());
        picture_.setDevicePixelRatio(ratio);
    }
    std::string file_;
    QPixmap picture_;
};

/** Hands painting, mouse and keys on to a drawing; one that is higher than its place scrolls. */
class Canvas : public Widget {
  public:
    Canvas(ControlState& control, QWidget* parent) : Widget(control, parent), bar_(*new QScrollBar(this)) {
        // Without tracking, Qt reports moves only while a button is down, and the drawing would
        // not learn that the pointer passes over it.
        setMouseTracking(true);
        bar_.setFocusPolicy(Qt::NoFocus);
        QObject::connect(&bar_, &QScrollBar::valueChanged, this, [this] { update(); });
    }

    void refresh() override {
        arrange();
        update();
    }
    bool key(QKeyEvent& event) override { return used(control.drawing->key(keyOf(event), event.text().toStdString())); }
    /** A text that is written on the drawing has the keys for itself. */
    bool takesAllKeys() const override { return findChild<QTextEdit*>(); }
    QSize wished() const override { return {0, 200}; }
    bool tall() const override { return true; }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        // The clip is set before the shift, so it stays fixed to the widget and keeps the drawing
        // off the strip of the scroll bar.
        p.setClipRect(0, 0, room(), height());
        p.translate(0, -bar_.value());
        control.drawing->paint(p, room(), std::max(height(), control.drawing->height()));
    }
    void resizeEvent(QResizeEvent*) override { arrange(); }
    void mousePressEvent(QMouseEvent* e) override { hand(*e, Mouse::press, e->button()); }
    void mouseReleaseEvent(QMouseEvent* e) override { hand(*e, Mouse::release, e->button()); }
    void mouseDoubleClickEvent(QMouseEvent* e) override { hand(*e, Mouse::doubleClick, e->button()); }
    // A move has no button of its own, so the buttons held down are passed; for a release it is
    // the other way round.
    void mouseMoveEvent(QMouseEvent* e) override { hand(*e, Mouse::move, e->buttons()); }
    void wheelEvent(QWheelEvent* e) override {
        Mouse m{.kind = Mouse::wheel, .notches = e->angleDelta().y() / 120};
        // A turn that the drawing does not use scrolls instead: one notch of 120 moves by 60
        // pixels, within the range of the bar.
        if (!give(m, *e, Qt::NoButton)) bar_.setValue(bar_.value() - e->angleDelta().y() / 2);
    }

  private:
    // isHidden() tells what arrange() asked for, even while the window itself is not on the screen
    // yet.
    int room() const { return width() - (bar_.isHidden() ? 0 : look::scrollWidth); }
    // A drawing of 500 in a place of 200 gives a range of 0 to 300. One that fits has the range 0
    // to 0, which also takes the scroll position back to the top.
    void arrange() {
        const int all = control.drawing->height();
        bar_.setVisible(all > height());
        bar_.setGeometry(width() - look::scrollWidth, 0, look::scrollWidth, height());
        bar_.setRange(0, std::max(0, all - height()));
        bar_.setPageStep(height());
    }
    bool used(bool yes) {
        if (yes) update();
        return yes;
    }
    void hand(QMouseEvent& event, Mouse::Kind kind, Qt::MouseButtons buttons) {
        Mouse m{.kind = kind};
        give(m, event, buttons);
    }
    // Adds the scroll position, so that a press at 30 with the bar at 200 reaches the drawing at
    // 230. When several buttons are down, left goes before right and right before middle.
    bool give(Mouse& m, const QSinglePointEvent& event, Qt::MouseButtons buttons) {
        const QPoint at = event.position().toPoint();
        m.x = at.x(), m.y = at.y() + bar_.value();
        m.button = buttons & Qt::LeftButton ? 1 : buttons & Qt::RightButton ? 2 : buttons & Qt::MiddleButton ? 4 : 0;
        m.modifiers =
            static_cast<int>(event.modifiers().toInt() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier));
        bool used = false;
        if (m.kind == Mouse::move && !m.button)
            used = control.drawing->mouse(m);  // passing over it changes nothing in the window
        else
            handle(control, [&] { used = control.drawing->mouse(m); });
        if (used) update();
        return used;
    }
    QScrollBar& bar_;
};

}  // namespace

Widget* newImage(ControlState& control, QWidget* parent) { return new Image(control, parent); }
Widget* newCanvas(ControlState& control, QWidget* parent) { return new Canvas(control, parent); }

}  // namespace ui
