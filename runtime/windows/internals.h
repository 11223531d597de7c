#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <QKeyEvent>
#include <QPoint>
#include <QPointer>
#include <QWidget>

#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

/**
 * The inside of the window layer. A window is plain data (WindowState, ControlState) until it runs; then a panel in the
 * program's one native window holds a Widget for each control.
 *
 * Keys and focus go one way, ours: the core takes every key and mouse press first. A widget never takes Qt's focus by
 * itself, never opens a native window, and runs no handler directly: it calls the functions at the end of this file.
 *
 * To read on: window.cpp what a procedure says about its window, layout.cpp where its controls stand; panel.cpp,
 * focus.cpp and keys.cpp the running window; screen.cpp the native one, and the way in for keys and mouse; run.cpp loops,
 * boxes and menus; controls/ and lists/ what is seen. The scripted user of the tests is in runtime/testing/.
 */
namespace ui {

struct ListState;  // of lists/
class Panel;       // of the core
class Layout;
struct MenuItem;  // of home.h

enum class Part : std::uint8_t {
    entry,     // one line; with `pick` an icon at its right, with `beside` text the name of the row after it
    memo,      // several lines: `rows`
    text,      // a value, or words without one
    total,     // an amount in large figures
    check,     //
    option,    // segments, of `choices`
    drop,      // a drop list, of `choices`
    tabs,      // the bar above pages: `choices` and the number of the open one in `variable`
    button,    // among the controls
    command,   // at the bottom or the right
    tile,      // `caption`, `detail`, icon
    keypad,    // figures, 00, point, back, Enter: each calls type()
    image,     // the file named in `variable`
    canvas,    // `drawing`
    menu,      // the items of a menu or an open drop list: `choices`, the highlighted one in `variable`
    calendar,  // a month, the day in `variable`
    list,      //
    bar,       // the menu bar of the main window: `items`
    cascade,   // what opens from it; the number chosen in `variable`
    card,      // a large tile that takes the focus: `caption`, `detail`, icon; what is in it: `choices`
    figure,    // a text in large letters: `height`
    status,    // the line at the foot
};

/** What a tile shows: see touch.h for the last two. */
enum class TileKind : std::uint8_t { plain, picture, action };

struct KeyHandler {
    int key;
    Hook<void()> run;
};

class Widget;

struct ControlState {
    ControlState(WindowState& window, Part part) : window(window), part(part), handle(*this) {}
    ControlState(const ControlState&) = delete;
    bool enabledNow() const { return !disabled && (!enableIf || enableIf()); }

    WindowState& window;
    const Part part;
    List handle;  // what the window's procedure holds

    // What was said about it
    std::string caption, tip, icon, detail;  // caption with "&" before the letter for Alt
    std::string unknown;                     // of a code field: said of a code without a row, in place of its picker
    std::string complaint;                   // of a required field that is empty
    qv::Variable variable;
    qv::Picture picture;  // the variable's own unless one was given
    std::vector<Choice> choices;
    Drawing* drawing = nullptr;
    const std::vector<MenuItem>* items = nullptr;
    Tone tone = Tone::normal;
    int rows = 0, width = 0, height = 0;  // 0 = its own
    bool required = false, locked = false, touched = false, hidden = false, disabled = false;
    bool beside = false, wide = false, password = false, upper = false, main = false;
    Hook<bool()> showIf, enableIf;
    Hook<std::string()> captionFrom, detailFrom;
    Hook<void()> selected, accepted, pressed;
    enum Role : std::uint8_t { plain, ok, cancel } role = plain;  // of a command
    bool atRight = false;                                         // of the commands, besides those that end the window
    bool aside = false;                                           // of a button: it does not go on to what follows
    Hook<bool()> work;                                            // of ok, before the window closes
    std::vector<KeyHandler> keys;
    ControlState* before = nullptr;  // where the way back leads; none: to the control before it
    std::string menuItems;
    Hook<void(int)> menu;
    Hook<bool(const std::string&, bool sure)> scanned;
    bool amountAsText = false;  // such as "10%": no place for a scan
    Hook<void()> clicked;
    TileKind tileKind = TileKind::plain;
    std::string image;   // the file of a picture tile
    int foldsBelow = 0;  // the height of the desk that it needs to be there

    // Lookups, dates and files. F2 or the icon runs `pick`: true = a value was chosen and is in the variable. `check`
    // runs before the accepted handler: false = the value is refused and the focus stays. `name` stands after the field.
    std::string pickIcon;
    Hook<bool()> pick;
    Hook<bool()> check;
    qv::Variable name;
    std::vector<std::pair<qv::Variable, std::function<qv::Value()>>> within;  // what the rows must hold
    Hook<void()> follow;  // before each refresh: the row behind `name` follows the variable

    // How it is now; the core keeps it right before each refresh()
    Widget* widget = nullptr;  // while the window runs
    bool visible = true;       // hidden, showIf; not whether its page is open
    bool enabled = true;       // disabled, enableIf
    bool focused = false;      // has the keyboard's focus in its window
    bool entered = false;      // its present value was typed, for its check
    bool due = false;      // its text went into the variable for a key of the window; its own handlers have not run yet
    bool refused = false;  // red: its text is no value, or it is required and empty
    std::int32_t page = 1;     // of tabs: the open page; their `variable`
    std::vector<bool> absent;  // of tabs: pages on which nothing shows now have no tab
    bool upright = false;      // of tabs: below each other, at the left
    int widened = 0;           // of an entry: pixels added so that it ends where its neighbours do
    QRect captionPlace;        // where the core paints the caption, in the same parent as the widget

    ControlState* tabs = nullptr;  // it stands on a page of these tabs:
    int tabPage = 0;

    std::shared_ptr<ListState> list;    // of a list
    ControlState* typesInto = nullptr;  // the field that gets the letters typed on it
};

/** What the core expects of a control on the screen. Widgets paint themselves with look.h. */
class Widget : public QWidget {
  public:
    explicit Widget(ControlState& control, QWidget* parent) : QWidget(parent), control(control) {
        setFocusPolicy(Qt::NoFocus);
    }

    /** Shows the variable, choices, caption and state as they are now. Called after every event: compare first, and
     *  repaint only what differs. Text that the user is typing stays. */
    virtual void refresh() = 0;

    /** Whether the user typed something that is not in the variable yet. */
    virtual bool typed() const { return false; }
    /** Whether the text was typed over, be it the same again. */
    virtual bool typedOver() const { return false; }
    /** Stores what was typed in the variable. False: it is no valid value, and the text stays to be corrected. */
    virtual bool accept() { return true; }
    /** Drops what was typed, and shows the variable again. */
    virtual void revert() {}
    /** The text that is being typed, and a way back to it. Nothing: no typing has begun. */
    virtual std::optional<QString> typing() const { return {}; }
    virtual void goBackTo(const std::optional<QString>& /*typing*/) { revert(); }

    /** A key that no handler and no Alt letter took. True: used. Tab, Enter, Esc, F2 and the arrows that a field has no
     *  use for are answered with false, and the core moves on. Memos, lists, options take what is theirs. */
    virtual bool key(QKeyEvent&) { return false; }
    /** Whether keys come here before all handlers, as while a list's cell is typed into. */
    virtual bool takesAllKeys() const { return false; }
    /** The focus came or went (control.focused). An entry selects its text, and gives its inner editor Qt's focus. */
    virtual void focusChanged() { update(); }

    /** The widget's size in pixels without its caption. Width 0 takes all there is; the height is a minimum. */
    virtual QSize wished() const = 0;
    /** The height that the widget needs at this width, for texts that wrap. */
    virtual int heightFor(int /*width*/) const { return wished().height(); }
    /** Whether the widget takes spare height, as lists, memos, images and canvases do. */
    virtual bool tall() const { return false; }

    /** What a user reads in it, for the test driver and screen readers. */
    virtual QString shown() const { return {}; }
    /** The rows that a list shows at present, cells parted by tabs. */
    virtual QStringList lines() const { return {}; }
    /** The rectangle of the widget's n-th choice, key or visible row, or an empty one. A field's icon is number 0. */
    virtual QRect place(int /*n*/) const { return {}; }
    /** Where the heading of a list's column is. */
    virtual QRect heading(const QString& /*text*/) const { return {}; }

    ControlState& control;
};

/** Makes the widget of a control (controls/make.cpp). Lists come from makeList (lists/). */
Widget* makeWidget(ControlState& control, QWidget* parent);
Widget* makeList(ControlState& control, QWidget* parent);

/** Whether the window paints this control's caption at its left. Other controls paint their own. */
constexpr bool captionAtLeft(Part part) {
    return part == Part::entry || part == Part::memo || part == Part::text || part == Part::total ||
           part == Part::option || part == Part::drop;
}

struct Timer {
    int milliseconds;
    Hook<void()> run;
};

struct WindowState {
    WindowState(Window& window, Label title, const char* name);
    ~WindowState();

    Window& window;
    std::string title, name;                              // name: of its procedure, for what is remembered
    std::vector<std::unique_ptr<ControlState>> controls;  // in the order of Tab
    std::unique_ptr<Layout> layout;
    ControlState* tabs = nullptr;  // the open ones, while the window is described
    bool full = false, commandsRight = false, arrowsMove = false;
    bool dense = false;           // checks are lower than entries
    bool alone = false;           // nothing around it: no title bar, on an empty ground
    bool docked = false;          // at the foot of the window below, which stays in sight
    bool home = false;            // the main menu: windows of reports may take the keyboard from it
    bool touch = false;           // has a keypad, or is worked with fingers: everything is larger
    bool fingers = false;         // the windows above it get touch sizes too
    bool cramped = false;         // a touch window on a low desk: everything stands closer
    Icon icon = Icon::none;       // of a message box
    int noEnter = 0;              // milliseconds from its opening in which Enter only beeps
    bool closesWhenLeft = false;  // by a click beside it
    bool fleeting = false;        // by any click, and when another program is used
    bool popup = false;           // a menu, a calendar: no title, a click outside closes it
    QPoint at;                    // where a popup opens, in the program's window
    int above = 0;                // its lower end when there is no room below

    Hook<void()> opened, computed;
    Hook<bool()> closing;
    Hook<bool()> edited;                       // whether something would be lost; none: the fields tell
    Hook<void()> mainBelow;                    // of a docked window: the main button of the one below was pressed
    Hook<void()> buttonBelow;                  // any button of the one below is about to be pressed
    Hook<bool(const std::string&)> takesScan;  // although it covers a document
    Hook<bool(const std::string&)> isProduct;  // a window that reads scans: whether this one names a product
    Hook<void(const std::string&)> addsLine;   // of a document: takes a scan that no control asked for
    std::vector<KeyHandler> keys;
    std::vector<std::pair<int, int>> aliases;
    std::vector<Timer> timers;

    double opacity = 100, fadeTo = 0;  // percent
    int fadeSteps = 0;                 // before it is gone
    Panel* panel = nullptr;            // while it runs
    ControlState* focus = nullptr;     // the control with the focus, also while another window is in use
    bool completed = false;
    std::optional<std::string> unknownCode;  // because of which its list opened by itself; empty: none was typed
    std::string lostScan;                    // why the last scan led to no row, whose figure would be typed next
    qint64 refusalRead = 0;                  // when the user had read that a figure in its list is refused
};

ControlState& add(Window& window, Part part, Label caption = "", qv::Variable variable = {});

/* What widgets call. Handlers run inside, and other windows may open and close before these return; the widget itself
 * lives on until its own event is over. */
void pressed(ControlState& control);      // a button by mouse; a list's row by double click
void chosen(ControlState& control);       // a new value was chosen and is in the variable: option, check, drop, menu
void pick(ControlState& control);         // the icon in a field was clicked
void type(int key, const QString& text);  // from the keypad: as if the key had been pressed
/** Runs a window's callback outside a key or click: in its session, with its errors shown and the screen updated. */
void handle(ControlState& control, const Hook<void()>& work);
/** Shows a window without title at a place of a widget: an open drop list, a calendar. */
bool runPopup(Window& window, const QWidget& under);

/** Tells a window that opens whether its list does so because of an unknown code: see UnknownCode. */
void takeUnknownCode(WindowState& window);

/** Converts a key event into the key codes of window.h, with its modifiers. */
int keyOf(const QKeyEvent& event);

/** What a user chose stays for the next time: column widths, sorting, positions, by the window's name. Kept in a file of
 *  the user's; scripted tests start with nothing and leave nothing. */
std::string remembered(const WindowState& window, std::string_view what);
void remember(const WindowState& window, std::string_view what, std::string_view value);

}  // namespace ui
