/*
 * Changes Fusion in palette, sizes, tips and scroll bars and leaves the rest to it. Qt asks the
 * style for measures and hints, then has it draw. The scroll bar's thumb comes from
 * subControlRect, which serves both the painting here and Qt's own handling of the mouse, so
 * picture and reaction agree. A tip gets its round corners from a mask and its colour from
 * drawPrimitive. The class keeps no state of its own.
 */
#include "runtime/windows/style.h"

#include <QPainter>
#include <QPainterPath>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleFactory>
#include <QStyleOption>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "runtime/windows/look.h"

namespace ui::look {
namespace {

/** Gives a tip the round corners of buttons. */
int roundTip(const QRect& tip, QStyleHintReturn* back) {
    // Qt hands over a return object of the matching kind when it wants a region. With another kind
    // or none the cast gives null, and 0 says that no mask was set.
    auto* const shape = qstyleoption_cast<QStyleHintReturnMask*>(back);
    if (!shape) return 0;
    QPainterPath corners;
    corners.addRoundedRect(tip, controlRadius, controlRadius);
    shape->region = QRegion(corners.toFillPolygon().toPolygon());
    return 1;
}

class Style : public QProxyStyle {
  public:
    Style() : QProxyStyle(QStyleFactory::create("fusion")) {}

    QPalette standardPalette() const override {
        // The order is window text, button, light, dark, mid, text, bright text, base, window.
        // This fills all colour groups, so the greyed texts must be set afterwards.
        QPalette colours(ink, paper, paper, edge, line, ink, paper, paper, ground);
        colours.setColor(QPalette::Highlight, accent);
        colours.setColor(QPalette::HighlightedText, paper);
        colours.setColor(QPalette::PlaceholderText, hint);
        colours.setColor(QPalette::ToolTipBase, ink);
        colours.setColor(QPalette::ToolTipText, paper);
        for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
            colours.setColor(QPalette::Disabled, role, hint);
        return colours;
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        switch (metric) {
            case PM_ScrollBarExtent:
                return scrollWidth;
            case PM_ScrollBarSliderMin:
                return 30;
            case PM_ToolTipLabelFrameWidth:
                return 6;
            default:
                return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint which, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* back) const override {
        switch (which) {
            case SH_ToolTip_WakeUpDelay:
                return 500;
            case SH_ToolTip_Mask:
                return roundTip(option->rect, back);
            case SH_LineEdit_PasswordCharacter:
                return 0x2022;
            case SH_ScrollBar_LeftClickAbsolutePosition:
                // A click beside the thumb moves by a page and does not jump to that place.
                return 0;
            default:
                return QProxyStyle::styleHint(which, option, widget, back);
        }
    }

    using QProxyStyle::polish;
    /** Lets presses on a tip go to what lies under it. X11 takes that in only when the tip is there. */
    void polish(QWidget* widget) override {
        // Qt keeps this class private, so it can only be known by name. The timer is bound to the
        // widget and does nothing if the tip is deleted first.
        if (widget->inherits("QTipLabel"))
            QTimer::singleShot(0, widget, [widget] {
                if (QWindow* const tip = widget->windowHandle()) tip->setFlag(Qt::WindowTransparentForInput);
            });
        QProxyStyle::polish(widget);
    }

    void drawPrimitive(PrimitiveElement what, const QStyleOption* option, QPainter* p,
                       const QWidget* widget) const override {
        switch (what) {
            case PE_PanelLineEdit:  // our widgets paint the box around an editor
            case PE_FrameFocusRect:
                return;
            case PE_PanelTipLabel:
                // No frame is drawn; the corners are cut by the mask of roundTip.
                return p->fillRect(option->rect, ink);
            default:
                QProxyStyle::drawPrimitive(what, option, p, widget);
        }
    }

    void drawComplexControl(ComplexControl what, const QStyleOptionComplex* option, QPainter* p,
                            const QWidget* widget) const override {
        if (what != CC_ScrollBar) return QProxyStyle::drawComplexControl(what, option, p, widget);
        // Only the thumb is painted, in another colour under the mouse, and a disabled bar shows
        // none.
        const QRect thumb = subControlRect(what, option, SC_ScrollBarSlider, widget);
        const bool upright = thumb.height() >= thumb.width() || option->rect.height() > option->rect.width();
        const bool used = option->state & (State_MouseOver | State_Sunken);
        if (option->state & State_Enabled)
            box(*p, upright ? thumb.adjusted(3, 3, -3, -3) : thumb.adjusted(3, 3, -3, -3), used ? hint : edge, QColor(),
                3);
    }

    QRect subControlRect(ComplexControl what, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override {
        auto bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (what != CC_ScrollBar || !bar) return QProxyStyle::subControlRect(what, option, part, widget);
        const bool upright = bar->orientation == Qt::Vertical;
        const int length = upright ? bar->rect.height() : bar->rect.width();
        // As double, since the difference of two ints may overflow.
        const double range = static_cast<double>(bar->maximum) - bar->minimum;
        // The thumb has the share of the page in the whole content. With a length of 400, values 0
        // to 600 and a page of 200 it is 400 times 200 / 800 = 100 long; at value 300 it starts at
        // 150, the middle of the 300 left. Without a range it fills the bar.
        const int size =
            range > 0 ? std::max(30, static_cast<int>(length * (bar->pageStep / (range + bar->pageStep)))) : length;
        const int start =
            sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - size, bar->upsideDown);
        auto piece = [&](int from, int to) {
            return upright ? QRect(0, from, bar->rect.width(), to - from)
                           : QRect(from, 0, to - from, bar->rect.height());
        };
        switch (part) {
            case SC_ScrollBarSlider:
                return piece(start, start + size);
            case SC_ScrollBarGroove:
                return piece(0, length);
            case SC_ScrollBarSubPage:
                return piece(0, start);
            case SC_ScrollBarAddPage:
                return piece(start + size, length);
            default:
                // The arrow buttons get no room, so the groove is the whole bar.
                return {};
        }
    }
};

}  // namespace

QStyle* newStyle() { return new Style; }

}  // namespace ui::look
