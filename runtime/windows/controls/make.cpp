/*
 * Turns a control's part into the widget that shows it and is the one place where the two are
 * matched. Some parts share a maker, which gets the whole control and can tell them apart by its
 * part, as the menu bar's does for bar and cascade.
 */
#include "runtime/windows/controls/entry.h"
#include "runtime/windows/controls/widgets.h"

namespace ui {

Widget* makeWidget(ControlState& control, QWidget* parent) {
    // A static is initialised once, so beReadable() runs at the first call, before any widget is
    // made here. The comma makes the value true.
    static const bool readable = (beReadable(), true);
    Widget* widget = nullptr;
    // There is no default: a part without a case would leave the widget null, so a new part needs
    // its line here.
    switch (control.part) {
        case Part::entry:
            widget = new Entry(control, parent);
            break;
        case Part::memo:
            widget = newMemo(control, parent);
            break;
        case Part::text:
        case Part::total:
            widget = newText(control, parent);
            break;
        case Part::check:
            widget = newCheck(control, parent);
            break;
        case Part::option:
            widget = newSegments(control, parent);
            break;
        case Part::drop:
            widget = newDrop(control, parent);
            break;
        case Part::tabs:
            widget = newTabs(control, parent);
            break;
        case Part::button:
        case Part::command:
        case Part::tile:
            widget = newButton(control, parent);
            break;
        case Part::keypad:
            widget = newKeypad(control, parent);
            break;
        case Part::image:
            widget = newImage(control, parent);
            break;
        case Part::canvas:
            widget = newCanvas(control, parent);
            break;
        case Part::menu:
            widget = newMenu(control, parent);
            break;
        case Part::calendar:
            widget = newCalendar(control, parent);
            break;
        case Part::bar:
        case Part::cascade:
            widget = newMenuBar(control, parent);
            break;
        case Part::card:
            widget = newCard(control, parent);
            break;
        case Part::figure:
        case Part::status:
            widget = newLine(control, parent);
            break;
        case Part::list:
            return makeList(control, parent);
    }
    return readable ? widget : nullptr;
}

}  // namespace ui
