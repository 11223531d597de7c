#pragma once
#include "runtime/windows/window.h"

/** The program's icon beside the clock, and bringing a running copy to the front. */
namespace ui {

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
