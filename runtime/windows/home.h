#pragma once
#include <string>
#include <vector>

#include "runtime/windows/window.h"

/** What stands around the day's work: the main window of a program, windows beside it, the keyboard on the screen. */
namespace ui {

struct MenuItem {
    std::string text;             // "&Facturación\tF5"; empty = a line between items
    int number = 0;               // told when it is chosen
    std::vector<MenuItem> items;  // opened by it
    bool operator==(const MenuItem&) const = default;
};

/**
 * The main window of a program: a menu bar, cards for the day's work, a narrow column at the right, a line at the foot.
 *
 *     Home w("Quorvis");
 *     w.menu(items, [&](int number) { … });
 *     w.card("Facturación\tF5", "Emitir facturas", [&] { … }).icon("receipt-text").main();
 *     w.side();
 *     w.status(text);
 *     w.run();
 */
class Home : public Window {
  public:
    explicit Home(Label title, const char* name = __builtin_FUNCTION());

    /** The bar follows the items when they change. */
    Control& menu(const std::vector<MenuItem>& items, Hook<void(int)> chosen);
    /** Its key gets a cap. main(): filled, twice as wide; wide(): a low one that fills its row. Arrows move on. */
    Control& card(Label caption, Label line, Hook<void()> pressed);
    /** The large card of a program, with what is in it: {"Clientes", "users"} is a word and its icon. */
    Control& program(Label caption, Label line, const std::vector<Choice>& parts, Hook<void()> pressed);
    void side(int width = 250);                    // again while it is open: changes its width
    Control& figure(qv::Variable text, int size);  // large, for reading from afar
    Control& calendar(qv::Variable day);           // the month of the day, which a click changes
    Control& status(qv::Variable text);            // what follows a tab stands at the right
    bool inUse() const;                            // it has the keyboard

  private:
    struct Box* side_ = nullptr;
};

/** A white panel that is only looked at: it goes at any click, when another program is used, and after its time. */
class Splash : public Window {
  public:
    Splash(Label title, int milliseconds);
};

/** The file in which this program keeps what its users chose: places of windows, widths and order of columns. */
void rememberIn(Label file);

/** The keyboard on the screen, for stations without one. It types into the field that has the focus. */
void showKeyboard(bool shown = true);
bool keyboardShown();
/** From now on it opens by itself when a field takes the focus, and goes when there is none. */
void keyboardFollowsFocus(bool yes);

/** Windows of reports and queries that stand beside the main one. */
int windowsBeside();
enum class Arrange { sideBySide, overlapping, back };
void arrangeWindows(Arrange how);

/** Cut, copy and paste for the field of such a window; false = there is none. */
enum class Edit { none, cut, copy, paste };
bool editField(Edit what = Edit::none);

}  // namespace ui
