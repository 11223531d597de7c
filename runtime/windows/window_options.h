#pragma once
#include "runtime/windows/window.h"

/** Behaviour that only a few windows and fields ask for. */
namespace ui {

/** Sets a key for every window that has no use of its own for it. An empty handler removes it. */
void onEveryWindow(int key, Hook<void()> handler);

/** The number of the page that is open, from 1 on. */
int pageOf(const Window& window);

/** A click beside the window closes it, as it closes a menu. */
void closesWhenLeft(Window& window);

/** A keypad for amounts and percentages, with keys that empty the field and lead back. */
Control& payingKeypad(Window& window);

/** In this code field an unknown code stays, with a complaint, and opens no picker. */
Control& refuseUnknown(Control& code, Label complaint);

/** This button does not go on: what stands before it may still be empty. */
Control& leadsAside(Control& button);

/** The icon of a field that picks lies inside its box, as that of a file or a date does. */
Control& pickInside(Control& field, Label icon);

void beep();

/** Enter only beeps in this window's first milliseconds, since it was pressed for the window before. */
void noEnterAtFirst(Window& window, int milliseconds);

/** The numbers of the buttons that Enter and Esc stand for: 1 is "Sí", 2 is "No". */
struct Answers {
    int enter = 1, escape = 2;
};
/** Asks like ask(), where the user may be pressing keys for another window: in its first second it takes no Enter. */
bool askInHaste(Label question, Answers answers = {});

/**
 * A form that feeds the list of the window below: it stands at the foot of the screen and dims nothing, and that list
 * ends above it. Its first band and its commands stand beside the title. While its first field is empty, a click on the
 * window below closes it and goes there.
 */
void dock(Window& window);
/** Sets what a press on the main button of the window below does once the docked window's first field is filled. */
void onMainBelow(Window& docked, Hook<void()> handler);
/**
 * Lets presses through to the window below, whose buttons stay in sight beside this form. Once the form's first field is
 * filled, the handler completes the form, and only if it has closed does the button its work.
 */
void onButtonBelow(Window& form, Hook<void()> handler);

/** Sets a callback for a click on the field while it has the focus. What was typed is in its variable by then. */
void onClick(Control& field, Hook<void()> handler);

/** Whether Enter, Tab or Down leads on from a field. A click, or Alt and a letter, goes where it was aimed at. */
bool leadsOn(const Window& window);
/** Whether the user leaves the field that is being accepted for this control. */
bool leavesFor(const Control& target);

/** The text in a field now, accepted or not. With Window::computed it allows searching letter by letter. */
std::string typedIn(Control& field);
/** Whether the value of a field that is being accepted was typed, be it the same again. Else the cursor only passed. */
bool wasTyped(const Control& field);
bool hasChanged(const Control& field);  // to another value
/** Accepts the field with the focus, as whoever leaves it does. False: it is refused. */
bool acceptField(Window& window);
/** Gives up what was typed in a field and not accepted yet. */
void dropTyped(Control& field);

}  // namespace ui
