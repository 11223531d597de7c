// What screen readers learn of controls that paint themselves.
#include <QAccessibleWidget>

#include "runtime/windows/controls/common.h"

namespace ui {
namespace {

// Parts without a case of their own are told as static text, so a new part that the user can
// operate needs its case here.
QAccessible::Role roleOf(Part part) {
    switch (part) {
        case Part::entry:
        case Part::memo:
            return QAccessible::EditableText;
        case Part::check:
            return QAccessible::CheckBox;
        case Part::option:
        case Part::drop:
            return QAccessible::ComboBox;
        case Part::tabs:
            return QAccessible::PageTabList;
        case Part::button:
        case Part::command:
        case Part::tile:
        case Part::card:
            return QAccessible::Button;
        case Part::bar:
            return QAccessible::MenuBar;
        case Part::image:
        case Part::canvas:
            return QAccessible::Graphic;
        case Part::menu:
        case Part::cascade:
            return QAccessible::PopupMenu;
        case Part::list:
            return QAccessible::List;
        default:
            return QAccessible::StaticText;
    }
}

class Spoken : public QAccessibleWidget {
  public:
    explicit Spoken(Widget& widget) : QAccessibleWidget(&widget, roleOf(widget.control.part)), widget_(widget) {}

    // The name is the caption as look::plain gives it, and the value is what the widget itself
    // says it shows. For a password the value stays empty, so that what was typed is not read
    // aloud.
    QString text(QAccessible::Text what) const override {
        const ControlState& c = widget_.control;
        if (what == QAccessible::Name) return look::plain(words(c.caption));
        if (what == QAccessible::Value) return c.password ? QString() : widget_.shown();
        if (what == QAccessible::Description) return words(c.tip);
        return QAccessibleWidget::text(what);
    }

    QAccessible::State state() const override {
        const ControlState& c = widget_.control;
        // Starts from what Qt knows of the widget and then overwrites the flags that ControlState
        // decides.
        QAccessible::State state = QAccessibleWidget::state();
        state.focused = c.focused;
        state.focusable = true;
        state.disabled = !c.enabled;
        state.readOnly = c.locked;
        state.passwordEdit = c.password;
        state.invalid = c.refused;
        // A check counts as checked when its variable is not empty; other parts never report it.
        state.checked = c.part == Part::check && !c.variable.empty();
        return state;
    }

  private:
    Widget& widget_;
};

// Qt offers its objects to this factory. A null answer for what is no Widget leaves the object to
// Qt's other factories.
QAccessibleInterface* make(const QString&, QObject* object) {
    auto widget = dynamic_cast<Widget*>(object);
    return widget ? new Spoken(*widget) : nullptr;
}

}  // namespace

void beReadable() { QAccessible::installFactory(make); }

void tellFocus(Widget& widget) {
    // Without an assistive program listening, no event is built.
    if (!QAccessible::isActive()) return;
    QAccessibleEvent focus(&widget, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}

}  // namespace ui
