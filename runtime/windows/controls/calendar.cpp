#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/controls/widgets.h"

namespace ui {
namespace {

/**
 * A month from Monday on; the day in the variable is filled, today has an edge. A wide one fills its place, begins the
 * week on Sunday and leaves month and year to the window around it.
 */
class Calendar : public Widget {
  public:
    using Widget::Widget;

    void refresh() override { update(); }
    bool key(QKeyEvent& event) override {
        const qv::Date now = day();
        switch (event.key()) {
            case Qt::Key_Left:
                return go(now - 1);
            case Qt::Key_Right:
                return go(now + 1);
            case Qt::Key_Up:
                return go(now - 7);
            case Qt::Key_Down:
                return go(now + 7);
            case Qt::Key_PageUp:
                return go(now.addMonths(-1));
            case Qt::Key_PageDown:
                return go(now.addMonths(1));
            case Qt::Key_Home:
                return go(qv::Date::today());
            case Qt::Key_Return:
            case Qt::Key_Enter:
            case Qt::Key_Space:
                go(now);
                chosen(control);
                return true;
            default:
                return false;
        }
    }
    QSize wished() const override {
        if (control.wide) return {0, dayNames + 6 * cell + 2 * edge};
        return {7 * cell + 2 * edge, headHeight + dayNames + 6 * cell + 2 * edge - 6};
    }
    QRect place(int n) const override {  // a day of the month from 1 on; 0 and 32: the month before and after
        if (n == 0) return control.wide ? QRect() : QRect(edge, edge, cell, headHeight - 6);
        if (n == 32) return control.wide ? QRect() : QRect(edge + 6 * cell, edge, cell, headHeight - 6);
        const int at = n - 1 + (firstDay().weekday() + (control.wide ? 0 : 6)) % 7;
        return {left(at % 7), head() + dayNames + at / 7 * cell, left(at % 7 + 1) - left(at % 7), cell - 1};
    }
    QString shown() const override { return words(qv::show(day(), "d06")); }

  protected:
    void paintEvent(QPaintEvent*) override {
        static constexpr const char* months[] = {"Enero", "Febrero", "Marzo",      "Abril",   "Mayo",      "Junio",
                                                 "Julio", "Agosto",  "Septiembre", "Octubre", "Noviembre", "Diciembre"};
        static constexpr const char* weekdays[] = {"Lu", "Ma", "Mi", "Ju", "Vi", "Sá", "Do"};
        static constexpr const char* longer[] = {"Dom", "Lun", "Mar", "Mie", "Jue", "Vie", "Sáb"};
        QPainter p(this);
        const qv::Date now = day(), today = qv::Date::today(), first = firstDay();
        if (!control.wide) {
            look::icon(p, place(0), "chevron-left", look::caption, 18);
            look::icon(p, place(32), "chevron-right", look::caption, 18);
            look::text(p, {edge, edge, 7 * cell, headHeight - 6},
                       QString("%1 %2").arg(months[now.month() - 1]).arg(now.year()), look::ink,
                       look::font(look::textSize, look::semibold), Qt::AlignHCenter);
        }
        for (int i = 0; i < 7; ++i)
            look::text(p, {left(i), head(), left(i + 1) - left(i), dayNames}, control.wide ? longer[i] : weekdays[i],
                       look::hint, look::font(12), Qt::AlignHCenter);
        for (int n = 1; n <= first.addMonths(1) - first; ++n) {
            const bool chosen = n == now.dayOfMonth();
            const QRect r = place(n).adjusted(2, 1, -2, -1);
            if (chosen)
                look::box(p, r, look::accent, QColor());
            else if (first + (n - 1) == today)
                look::box(p, r, QColor(), look::accent);
            look::text(p, r, QString::number(n), chosen ? look::paper : look::ink, look::font(), Qt::AlignHCenter);
        }
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        const QPoint at = event->position().toPoint();
        if (place(0).contains(at)) return void(go(day().addMonths(-1)));
        if (place(32).contains(at)) return void(go(day().addMonths(1)));
        const qv::Date first = firstDay();
        for (int n = 1; n <= first.addMonths(1) - first; ++n)
            if (place(n).contains(at)) {
                go(first + (n - 1));
                return chosen(control);
            }
    }
    void wheelEvent(QWheelEvent* event) override { go(day().addMonths(event->angleDelta().y() > 0 ? -1 : 1)); }

  private:
    static constexpr int cell = 34, edge = 5, headHeight = 36, dayNames = 22;

    int left(int column) const { return edge + column * (control.wide ? width() - 2 * edge : 7 * cell) / 7; }
    int head() const { return control.wide ? edge : edge + headHeight; }
    qv::Date day() const {
        const qv::Date date(static_cast<std::int32_t>(control.variable.read().asNumber().whole()));
        return date.day > 0 ? date : qv::Date::today();
    }
    qv::Date firstDay() const { return day() - (day().dayOfMonth() - 1); }
    bool go(qv::Date date) {
        if (date.day > 0) control.variable.write(date);
        update();
        return true;
    }
};

}  // namespace

Widget* newCalendar(ControlState& control, QWidget* parent) { return new Calendar(control, parent); }

}  // namespace ui
