/*
 * Most of these functions only store a flag, number, text or handler in the state of a window or
 * control, and act no further themselves. The others answer from that state, from the control's
 * widget or from the window's panel. A handler passed in is moved into the state, which then owns
 * it.
 */
#include "runtime/windows/window_options.h"

#include <QApplication>

#include "runtime/windows/controls/common.h"
#include "runtime/windows/screen.h"

namespace ui {

int pageOf(const Window& window) {
    // The page is read from the first control that is a set of tabs; a window without tabs counts
    // as page 1.
    for (const auto& control : window.state().controls)
        if (control->part == Part::tabs) return control->page;
    return 1;
}

void closesWhenLeft(Window& window) { window.state().closesWhenLeft = true; }

Control& payingKeypad(Window& window) {
    Control& keypad = window.keypad();
    keypad.state().page = 2;  // its second set of keys
    return keypad;
}

Control& refuseUnknown(Control& code, Label complaint) {
    code.state().unknown = complaint;
    return code;
}

Control& leadsAside(Control& button) {
    button.state().aside = true;
    return button;
}

Control& pickInside(Control& field, Label icon) {
    field.state().pickIcon = icon;
    return field;
}

void beep() { QApplication::beep(); }

void noEnterAtFirst(Window& window, int milliseconds) { window.state().noEnter = milliseconds; }

void dock(Window& window) { window.state().docked = true; }

void onMainBelow(Window& docked, Hook<void()> handler) { docked.state().mainBelow = std::move(handler); }

void onButtonBelow(Window& form, Hook<void()> handler) { form.state().buttonBelow = std::move(handler); }

void onClick(Control& field, Hook<void()> handler) { field.state().clicked = std::move(handler); }

bool leadsOn(const Window& window) {
    // A click gives key 0, so it never counts as leading on.
    const int key = window.key();
    return key == key::Enter || key == key::Tab || key == key::Down;
}

// Compares addresses, so it is true for this very control and not for one with equal content.
bool leavesFor(const Control& target) { return target.state().window.panel->now.aim == &target.state(); }

// A field without a widget yields an empty text.
std::string typedIn(Control& field) { return field.state().widget ? field.state().widget->shown().toStdString() : ""; }

// The widget is asked only when the value did not change, to catch the same value typed over
// itself.
bool wasTyped(const Control& field) { return hasChanged(field) || field.state().widget->typedOver(); }
bool hasChanged(const Control& field) { return field.state().entered; }

bool acceptField(Window& window) { return window.state().panel->acceptFocus(); }

void dropTyped(Control& field) { field.state().widget->revert(); }

}  // namespace ui
