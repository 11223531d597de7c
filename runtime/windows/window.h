#pragma once
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "runtime/complaint.h"
#include "runtime/store/view.h"

class QPainter;

/**
 * Windows. A window is a procedure: it lists its controls in the order of Tab, says how they behave, and runs:
 *
 *     Window w("Datos zona");
 *     w.entry("&Código:", zon.codzon).required();
 *     w.ok("&Aceptar");
 *     w.cancel("&Salir");
 *     return w.run();                          // true = completed
 *
 * The screen follows the variables: after every event, and before another window opens, what is shown is compared with
 * them. Conditions (showIf, enableIf) hold whatever changed the variable. "&" stands before the letter that Alt reaches.
 */
namespace ui {

struct ControlState;
struct WindowState;
class List;

/** A handler: any lambda. Where a bool is expected, a lambda that answers nothing means true. */
template <class Signature>
class Hook;

template <class R, class... A>
class Hook<R(A...)> {
  public:
    Hook() = default;
    template <class F>
        requires(!std::is_same_v<std::decay_t<F>, Hook>)
    Hook(F f) : object_(new F(std::move(f))) {
        call_ = [](void* object, A... a) -> R {
            F& run = *static_cast<F*>(object);
            if constexpr (std::is_void_v<decltype(run(a...))> && !std::is_void_v<R>)
                return run(a...), R(true);
            else
                return static_cast<R>(run(a...));
        };
        free_ = [](void* object) { delete static_cast<F*>(object); };
    }
    Hook(Hook&& other) noexcept { swap(other); }
    Hook& operator=(Hook&& other) noexcept {
        swap(other);
        return *this;
    }
    ~Hook() {
        if (object_) free_(object_);
    }
    explicit operator bool() const { return object_ != nullptr; }
    R operator()(A... a) const { return call_(object_, a...); }

  private:
    void swap(Hook& other) {
        std::swap(object_, other.object_), std::swap(call_, other.call_), std::swap(free_, other.free_);
    }
    void* object_ = nullptr;
    R (*call_)(void*, A...) = nullptr;
    void (*free_)(void*) = nullptr;
};

/** A text for the screen, given as a literal, a string or a field. */
struct Label : std::string_view {
    Label(const char* text) : std::string_view(text) {}
    Label(const std::string& text) : std::string_view(text) {}
    Label(std::string_view text) : std::string_view(text) {}
    Label(const qv::TextField& text) : std::string_view(text.str()) {}
};

/** Makes a caption of a text from the shop's data, whose "&" must not mark a letter for Alt. */
std::string withoutMnemonic(std::string_view text);

enum class Request { Insert, Change, Delete, Select, View };

/** Keys: a letter in capitals or one of these, plus Shift, Ctrl or Alt: on(key::Ctrl + 'P', …). */
namespace key {
enum : int {
    Esc = 0x01000000,
    Tab,
    BackTab,
    Backspace,
    Enter,
    Insert = 0x01000006,
    Delete,
    Pause,
    Print,
    Home = 0x01000010,
    End,
    Left,
    Up,
    Right,
    Down,
    PageUp,
    PageDown,
    F1 = 0x01000030,
    F2,
    F3,
    F4,
    F5,
    F6,
    F7,
    F8,
    F9,
    F10,
    F11,
    F12,
    Space = 0x20,
    Plus = '+',
    Minus = '-',
    Shift = 0x02000000,
    Ctrl = 0x04000000,
    Alt = 0x08000000,
};
}

enum class Icon { none, info, question, warning, error, done };
enum class Tone { normal, accent, muted, good, warning, danger };

/** One of the values that an option or a drop list offers: {"Mayor", 1}. */
struct Choice {
    qv::Value text, value;
};

/** What a canvas control draws, and what it gets. Positions are pixels of the canvas. */
struct Mouse {
    enum Kind { press, release, move, doubleClick, wheel } kind = move;
    int x = 0, y = 0;
    int button = 0;     // 1 left, 2 right, 4 middle; while moving those held down
    int modifiers = 0;  // key::Shift, key::Ctrl, key::Alt
    int notches = 0;    // of the wheel, up is positive
};
struct Drawing {
    virtual ~Drawing() = default;
    virtual void paint(QPainter& painter, int width, int height) = 0;
    virtual bool mouse(const Mouse&) { return false; }  // true: it used the event, paint again
    virtual bool key(int /*key*/, const std::string& /*text*/) { return false; }  // false: the window gets the key
    virtual int height() { return 0; }  // the whole drawing; 0 = fills what there is
};

/** A control. All calls answer the control, so that they can be chained. */
class Control {
  public:
    explicit Control(ControlState& state) : state_(&state) {}
    Control(const Control&) = delete;

    // How it looks
    Control& tip(Label text);
    Control& icon(Label name);
    Control& beside();  // in the row of the control before it
    Control& picture(Label picture);
    Control& caption(Label text);
    Control& captionFrom(Hook<std::string()> text);
    Control& tone(Tone tone);                  // a muted button is only its words
    Control& wide();                           // takes the width that is left
    Control& size(int width, int height = 0);  // pixels; 0 = its own
    Control& password();
    Control& upper();  // letters become capitals
    Control& main();   // the filled button; one a window

    // What it demands
    Control& required(bool yes = true);  // OK refuses it when empty
    Control& needed(Label complaint);    // the same in words, and already when the user goes on to what follows
    Control& locked(bool yes = true);    // shown, not typed into
    Control& touched(bool yes = true);   // accepted also when its text did not change
    Control& hidden(bool yes = true);
    Control& enable(bool yes = true);
    Control& showIf(Hook<bool()> condition);
    Control& enableIf(Hook<bool()> condition);

    // What happens
    Control& selected(Hook<void()> handler);  // the focus arrives; a button: checks before its own work
    Control& accepted(Hook<void()> handler);  // a new value was typed or chosen; a button or list: pressed, Enter
    Control& on(int key, Hook<void()> handler);
    Control& backTo(Control& before);                     // where Up, Shift+Tab and Esc lead from a valid value
    Control& menu(Label items, Hook<void(int)> handler);  // of the right mouse button: "&Agregar|-|&Borrar"

    /**
     * A code field: the name of its row stands beside it, F2 and the icon open the picker, an unknown code opens it too,
     * cancel empties the field and stays. `code` and `name` are fields of the row; without them the last field of its
     * primary key and its first text after it.
     */
    template <class Row>
    Control& lookup(Row& row, bool (*picker)(Request, Row&), qv::Variable code = {}, qv::Variable name = {}) {
        return lookup(
            static_cast<qv::Record&>(row), [&row, picker] { return picker(Request::Select, row); }, code, name);
    }
    Control& lookup(qv::Record& row, Hook<bool()> picker, qv::Variable code, qv::Variable name);
    /**
     * Limits the lookup to rows with this value, a constant or a variable: lookup(pro,
     * SelecClientes).within(pro.tipreg, 1)
     */
    template <class Equal>
    Control& within(qv::Variable field, Equal&& equal) {
        if constexpr (std::is_lvalue_reference_v<Equal> && std::is_constructible_v<qv::Variable, Equal>)
            return within(field, qv::Variable(equal), {});
        else
            return within(field, {}, qv::Value(equal));
    }
    Control& within(qv::Variable field, qv::Variable from, const qv::Value& value);
    /** Makes F2 and an icon in the field call `open`, which answers true when it has filled the field. */
    Control& pick(Hook<bool()> open);

    qv::Variable variable() const;
    ControlState& state() const { return *state_; }

  protected:
    ControlState* state_;
};

/** How a row of a list looks; filled in by the row's hook, with the row in the record. */
struct Style {
    std::string icon;
    Tone colour = Tone::normal;
    bool bold = false;
};

/**
 * A list over a table, a view or a vector. The record, or the variable of a vector's rows, always holds the highlighted
 * row. What is said after column() concerns that column.
 */
class List : public Control {
  public:
    using Control::Control;

    List& column(Label heading, qv::Variable field, Label picture = "");  // no field: the icon of the row
    List& width(int characters);
    List& orderBy(Label fields);                      // what a click on its heading sorts by: "+PRO:NOMBRE"
    List& inPlace(Hook<bool()> accepted = {});        // typed into the row, which is stored then; false: typed again
    List& tick();                                     // a mark where it is not 0
    List& words(std::vector<Choice> choices);         // a text for each value
    List& total(qv::Variable sum, Label field = "");  // the sum over all rows, of another field or formula if given

    List& marks(std::vector<std::int64_t>& chosen);  // rows marked with Space: identities; of a vector, numbers from 1
    List& row(Hook<void(Style&)> style);
    List& moved(Hook<void()> handler);         // another row is highlighted
    List& where(Label slot, Label condition);  // an empty condition takes it away
    template <class Equal>
    List& only(qv::Variable field, Equal&& equal) {  // rows with this value; a variable may change
        view().only(field, std::forward<Equal>(equal));
        return *this;
    }
    List& locate(qv::Variable typed);              // goes to the first row at or after it
    List& typesInto(Control& field);               // letters typed on the list go on in this field
    List& rows(int least);                         // on the screen
    List& levels(qv::Variable level);              // a tree, of a vector: 1 = top
    List& empty(Label text);                       // said in place of the rows when there are none
    List& drag(Label kind);                        // its row, or the marked ones, can be dragged to another list
    List& drop(Label kind, Hook<void()> dropped);  // takes rows of that kind

    void reload();     // rows were changed: the highlight stays on its row
    void restart();    // its view was told other rows or another order: from the top
    void go(int row);  // from 0 on; -1 = last
    void show();       // rows were changed: highlights the one that the record holds now
    int row() const;   // highlighted, of a vector its place there; -1 = none
    bool any() const;  // a row is highlighted
    std::int64_t count();
    qv::View& view();
};

class Window {
  public:
    /** Position and size are remembered under `name`, which is the calling function's unless another is given. */
    explicit Window(Label title, const char* name = __builtin_FUNCTION());
    ~Window();
    Window(const Window&) = delete;

    // Layout: controls stand below each other; bands below each other hold columns beside each other
    void band();
    void column(int share = 0);    // of the width; 0 = by what it holds
    void group(Label title = "");  // a card
    void tab(Label caption);       // a page, there while something on it shows; "" ends the pages
    void tabsLeft();               // of many pages: the open tabs stand below each other
    void grid(int columns);        // for tiles
    void full();                   // fills the program's window
    void alone();                  // a first question: a white panel with nothing around it
    void home();                   // the main menu: windows that reports open may take the keyboard from it
    void commandsRight();
    void dense();       // many boxes to tick: they stand closer
    void arrowsMove();  // Down = Tab, Up and Esc = Shift+Tab

    // Controls
    Control& entry(Label caption, qv::Variable variable, Label picture = "");
    Control& memo(Label caption, qv::Variable variable, int rows = 4);
    Control& check(Label caption, qv::Variable variable);
    Control& option(Label caption, qv::Variable variable, std::vector<Choice> choices);
    Control& drop(Label caption, qv::Variable variable, std::vector<Choice> choices);
    Control& file(Label caption, qv::Variable path, Label kinds = "");  // "Imágenes (*.png *.jpg)"
    Control& folder(Label caption, qv::Variable path);
    Control& text(Label caption, qv::Variable variable, Label picture = "");
    Control& text(Label words);
    Control& total(Label caption, qv::Variable variable, Label picture = "");
    Control& image(qv::Variable file);
    Control& canvas(Drawing& drawing);
    Control& button(Label caption, Hook<void()> pressed);              // among the other controls
    Control& tile(Label caption, Label detail, Hook<void()> pressed);  // "Efectivo\tF5" shows the key too
    Control& keypad();                                                 // types into the focused entry

    List& list(qv::Record& record, qv::KeyNo order = {});
    List& list(qv::View& view);
    template <class Row>
    List& list(Row& row, std::vector<Row>& rows) {
        return list(std::make_unique<qv::View>(row, rows),
                    [&row, &rows](int i) { rows[static_cast<std::size_t>(i)] = row; });
    }
    List& list(std::unique_ptr<qv::View> view, Hook<void(int)> store);

    // Commands: at the bottom, or at the right
    Control& command(Label caption, Hook<void()> pressed);
    Control& ok(Label caption = "&Aceptar");  // accepts every entry, then ends the window as completed
    /** Like ok, with work to do: when it answers false or the database refuses, the window stays open. */
    Control& save(Label caption, Hook<bool()> work);
    Control& cancel(Label caption = "&Salir");

    // What happens
    void opened(Hook<void()> handler);
    void computed(Hook<void()> work);  // values that follow from others: worked out before what is shown is compared
    void closing(Hook<bool()> mayClose);
    void on(int key, Hook<void()> handler);
    void alias(int key, int meaning);  // alias(key::F8, key::Enter)
    void timer(int milliseconds, Hook<void()> handler);

    /** Shows the window until it is closed, and answers true when it was completed. Any thread may call it. */
    bool run();

    // For handlers
    void focus(Control& control);              // the present one: stay
    void focus(const qv::Variable& variable);  // where it is typed, on whatever page
    /** Shows the refusal of a check, if it is one, and leads to the field that has to be corrected. */
    bool passes(const qv::Complaint& complaint, Label title = "");
    void post(Control& button);  // pressed after this event, hidden ones too
    void close(bool completed = false);
    void refuse(Control& control, Label text);  // message, field emptied, focus on it
    void refresh();                             // shows the present values now, in the middle of long work
    void title(Label title);
    int key() const;         // that caused the event; 0 = mouse
    bool back() const;       // Up, Esc or Shift+Tab did it
    bool accepting() const;  // OK is accepting every entry
    bool open() const;

    WindowState& state() const { return *state_; }

  protected:
    WindowState* state_;
};

/** Shows a message; "|" breaks the line. Without a title it gets that of its icon, such as "Mensaje de Error". */
void message(Label text, Icon icon = Icon::warning, Label title = "");
/** Shows the refusal of a check that names no field, if it is one. */
bool passes(const qv::Verdict& verdict);
/** Shows an error that was caught, and logs it with the window's name. `text` is shown in place of its own sentence. */
void showError(const std::exception& error, Label text = "", Icon icon = Icon::error);
bool ask(Label question, bool yes = false, Label title = "");  // yes: the default answer
/** A box with buttons "&Imprimir|&Ver|&Salir"; answers the number of the one pressed, the last one for Esc. */
int choose(Label text, Label buttons, int standard = 1, Icon icon = Icon::question, Label title = "");
/** A menu at the mouse or the focus: "&Agregar|-|~Borrar" ("~" = not now); 0 = none. */
int menu(Label items);

/** Lets the user choose a file or a folder; false = none, and `path` stays. */
bool chooseFile(std::string& path, Label title, Label kinds = "", bool toSave = false);
bool chooseFolder(std::string& path, Label title);

/** A notice while something takes its time. It goes with its scope. */
class Wait {
  public:
    Wait(Label line1, Label line2 = "", Label line3 = "");
    ~Wait();
    Wait(const Wait&) = delete;
    void say(Label line1, Label line2 = "", Label line3 = "");
    Wait& cancellable();
    bool progress(std::int64_t done, std::int64_t all);  // false: the user wants it to end

  private:
    struct Box;
    Box* box_;
};

/** Starts the window system, runs the work, and closes whatever is open after it. For main(). */
int program(int argc, char** argv, Hook<int()> work);

/** What the bar above all windows shows: the company at the left, station, user and date at the right. */
struct Fact {
    Fact(std::string text, Tone tone = Tone::normal) : text(std::move(text)), tone(tone) {}
    Fact(const char* text) : text(text) {}
    std::string text;
    Tone tone = Tone::normal;  // warning: it is not as usual
    bool operator==(const Fact&) const = default;
};
void topBar(Label company, std::vector<Fact> right);

}  // namespace ui
