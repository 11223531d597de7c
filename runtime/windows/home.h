#pragma once
#include <memory>
#include <string>
#include <vector>

#include "runtime/windows/window.h"

class QTimer;

/** A program's main window, the windows beside it, and the keyboard on the screen. */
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

    /** Adds the menu bar, which follows the items when they change. */
    Control& menu(const std::vector<MenuItem>& items, Hook<void(int)> chosen);
    /**
     * Adds a card with its key. With main() it is filled and twice as wide; with wide() it is low and fills its row.
     */
    Control& card(Label caption, Label line, Hook<void()> pressed);
    Control& cardTelling(Label caption, Hook<std::string()> line, Hook<void()> pressed);  // a line that changes
    /** The large card of a program, with what is in it: {"Clientes", "users"} is a word and its icon. */
    Control& program(Label caption, Label line, const std::vector<Choice>& parts, Hook<void()> pressed);
    void side(int width = 250);                    // again while it is open: changes its width
    Control& figure(qv::Variable text, int size);  // large, for reading from afar
    Control& calendar(qv::Variable day);           // the month of the day, which a click changes
    Control& status(qv::Variable text);            // what follows a tab stands at the right
    bool inUse() const;                            // it has the keyboard
    /** Whether the user has returned from another program, which may have changed what is shown, since the last call. */
    bool cameBack();

  private:
    struct Box* side_ = nullptr;
    int returns_ = 0;
};

/** Does something again and again, also while other windows cover the main one. The work may open no window. */
class Repeated {
  public:
    Repeated(int milliseconds, Hook<void()> work);
    ~Repeated();

  private:
    std::unique_ptr<QTimer> timer_;
};

/** A panel that is only looked at. It closes at any click, when another program is used, or after its time. */
class Splash : public Window {
  public:
    Splash(Label title, int milliseconds);
};

/** Names the file in which the program keeps its users' window positions and column widths and orders. */
void rememberIn(Label file);

/** Shows or hides the keyboard on the screen, which types into the focused field. */
void showKeyboard(bool shown = true);
bool keyboardShown();
/** Makes the keyboard on the screen open when a field takes the focus, and close when none has it. */
void keyboardFollowsFocus(bool yes);

/** The number of report and query windows that are open beside the main one. */
int windowsBeside();
enum class Arrange { sideBySide, overlapping, back };
void arrangeWindows(Arrange how);

/** Cut, copy and paste for the focused field of a report's window. editField answers false when there is none. */
enum class Edit { none, cut, copy, paste };
bool editField(Edit what = Edit::none);

}  // namespace ui
