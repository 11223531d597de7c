#pragma once
#include "runtime/windows/window.h"

/** What a program can ask of its windows besides the usual: the icon beside the clock, see-through windows. */
namespace ui {

/** A key for every window that has no use of its own for it; without a handler it is a key like others again. */
void onEveryWindow(int key, Hook<void()> handler);

/** The number of the page that is open, from 1 on. */
int pageOf(const Window& window);

/** A click beside the window closes it, as it closes a menu. */
void closesWhenLeft(Window& window);

/** Another heading for a column, numbered from 0 on. */
void setHeading(List& list, int column, Label heading);

/** The last column keeps so many characters in a narrow list; those after it are scrolled to instead. */
void keepWidth(List& list, int characters);

/** What a key does to the cell that is being typed into. */
enum class CellKey : std::uint8_t {
    moves,    // stores it and highlights the next row
    typesOn,  // stores it and goes on in the next cell; an arrow in that of the row above or below
    stores,   // and the highlight stays
    drops,    // what was typed, as Esc does
};
struct CellKeys {
    CellKey enter = CellKey::moves, tab = CellKey::typesOn, arrows = CellKey::moves;
};
void cellKeys(List& list, CellKeys keys);
/** In the list, Enter goes to the next column that is typed into, as Tab does. */
void enterGoesAcross(List& list);
/** Why nothing can be typed into the highlighted row; empty = it can. It is told to whoever tries. */
void cellRefusal(List& list, Hook<std::string()> why);
/** Begins to type into the highlighted row, as a figure typed on the list does. */
void typeIntoRow(List& list);

/** A click anywhere on a row of the list marks it or takes its mark away; a double click counts as one. */
void clickMarks(List& list);

/** A keypad for amounts and percentages, with keys that empty the field and lead back. */
Control& payingKeypad(Window& window);

/** In this code field an unknown code stays, with a complaint, and opens no picker. */
Control& refuseUnknown(Control& code, Label complaint);

void beep();

/**
 * A form that feeds the list of the window below: it stands at the foot of the screen and dims nothing, and that list
 * ends above it. Its first band and its commands stand beside the title. While its first field is empty, a click on the
 * window below closes it and goes there.
 */
void dock(Window& window);

/** A click on the field while it has the focus. What was typed is in its variable by then. */
void onClick(Control& field, Hook<void()> handler);

/**
 * What comes before Enter is offered as a barcode first. True: it was one, and the field keeps what it held. `fast`: no
 * hand types like that, and it is offered whole, also with letters that the field would not take.
 */
void onScan(Control& field, Hook<bool(const std::string& text, bool fast)> handler);
/** What is scanned while a list or a question covers this window chooses nothing there: it waits for this one. */
void keepScans(Window& window, bool yes = true);
/** A window above such a one has a use of its own for these scans, and gets them typed. */
void takeScans(Window& window, Hook<bool(const std::string&)> which);

/** What stands in a field now, accepted or not: in Window::computed it searches letter by letter. */
std::string typedIn(Control& field);

/**
 * How much of a window covers what lies below: 90 lets a tenth through. It can come and go in steps of a hundredth of a
 * second; without steps it does so at once.
 */
void setOpacity(Window& window, double percent);
void fadeIn(Window& window, int steps, double to = 100);
void fadeOut(Window& window, int steps, double to = 0);
double opacityOf(const Window& window);

/** The program's icon beside the clock. While this lives, the program's window goes behind it when minimised. */
class TrayIcon {
  public:
    TrayIcon(Label icon, Label tip);
    ~TrayIcon();
    TrayIcon(const TrayIcon&) = delete;

    void change(Label icon, Label tip);
    TrayIcon& clicked(Hook<void(bool right, bool twice)> handler);
    TrayIcon& hidesWhenLeft(bool yes = true);  // when another program is used
    bool hide();                               // false: this desktop has no such place, and the window stays
    void show();                               // the window again, before all others
    bool hidden() const;

  private:
    struct Icon;
    Icon* icon_;
};

/** Shows the window of another copy of this program that runs already. False: there is none. */
bool showRunningCopy();

}  // namespace ui
