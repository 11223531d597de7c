#pragma once
#include "runtime/windows/window.h"

/** What a program can ask of its windows besides the usual: the icon beside the clock, see-through windows. */
namespace ui {

/** In the list, Enter goes to the next column that is typed into, as Tab does. */
void enterGoesAcross(List& list);

/**
 * How much of a window covers what lies below: 90 lets a tenth through. It can come and go in steps of a hundredth of a
 * second; without steps it does so at once.
 */
void setOpacity(Window& window, double percent);
void fadeIn(Window& window, int steps, double to = 100);
void fadeOut(Window& window, int steps, double to = 0);
double opacityOf(const Window& window);

/** The program's icon beside the clock. While it is there, the program's window can be hidden behind it. */
class TrayIcon {
  public:
    TrayIcon(Label icon, Label tip);
    ~TrayIcon();
    TrayIcon(const TrayIcon&) = delete;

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
