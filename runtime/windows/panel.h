#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <QBasicTimer>
#include <QEventLoop>

#include "runtime/session.h"
#include "runtime/windows/internals.h"

class QScrollArea;

namespace ui {

class Page;  // holds the controls; scrolls when the screen is small

/** What caused the present event of a window, for its handlers. */
struct Cause {
    int key = 0;
    bool back = false, accepting = false;
    const ControlState* aim = nullptr;  // where the user goes, while the field that he leaves is accepted
};

/** A press of the mouse beside a window that covers the others. */
struct PressBeside {
    QPoint at;  // in the program's window
    Qt::MouseButton button = Qt::NoButton;
    quint64 time = 0;             // by the mouse's own clock
    QPointer<QWidget> control{};  // of the window below; null: a free place
    QPoint within{};              // that control
};

/**
 * A running window: its controls on the screen, its focus, its keys. A modal one covers the program's window and takes
 * what is clicked beside it. One that a report opened on its own thread stands beside the others.
 */
class Panel : public QWidget {
  public:
    Panel(WindowState& state, qv::Session& session, bool beside, QWidget* screen);
    ~Panel() override;

    void open();   // shows it
    void start();  // the first events: opened, the first focus, keys typed ahead
    WindowState& state() const { return state_; }
    qv::Session& session() const { return session_; }
    bool beside() const { return beside_; }
    bool done() const { return done_; }
    bool busy() const { return busy_ > 0; }  // a handler is at work: keys wait
    std::function<void()> ended;             // told when it is done and no handler runs any more

    // For the window's procedure; focus, presses and the end come when the present handler is through
    Cause now;
    void send(ControlState& control) { sent_ = &control; }
    void post(ControlState& button) { posted_.push_back(&button); }
    bool acceptFocus() { return !state_.focus || accept(*state_.focus, false); }  // at once
    void leave(bool completed);
    void end();      // closes it unasked: the program ends
    void showNow();  // the screen follows the variables

    // Events, each with the window's session and its errors told
    void event(Cause cause, const std::function<void()>& work);
    void scanEvent(Cause cause, const std::string& scan, const std::function<void()>& work);
    void key(QKeyEvent& event);
    bool scan(const std::string& code);   // offers it to the focused control; false: it is to be typed
    bool wants(const std::string& scan);  // rather than the document below
    std::optional<bool> namesProduct(const std::string& scan);
    void addLine(const std::string& scan, qint64 time);
    bool pressAllowed(ControlState* control);  // moves the focus there; false: the press is swallowed
    void acceptTyped();
    void press(ControlState& button);
    void chosen(ControlState& control);
    void pick(ControlState& control);
    void openMenu(ControlState& control);
    void activated();  // got the keyboard back
    bool mayEnd();     // the program is asked to end
    void applyOpacity();
    void fadeAway();

    QRect body() const { return body_; }  // without cover and shadow, in the program's window
    void place();                         // the program's window changed its size
    void putAt(const QRect& wanted);      // as if the user had done it; empty = back to the middle, in its own size
    void reveal(ControlState& control);   // opens its page, scrolls to it
    QRect keyboardIcon() const;           // in the panel; empty = it has none
    bool scrolls() const;                 // it is higher than its place
    bool hasLetter(QChar letter) const;   // one of its buttons is reached by it

  protected:
    using QWidget::event;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void timerEvent(QTimerEvent*) override;

  private:
    // panel.cpp: the screen
    void makeWidgets();
    bool follow();  // conditions and captions; true: something appeared, went or changed its width
    bool followPages();
    void complain();
    QSize wishedSize() const;
    QSize commandSize() const;
    void arrangeAll();
    void arrangeCommands(QRect place);
    void placeDocked(const QRect& desk);
    void endListsAt(int y);
    const ControlState* controlAt(const QPoint& at) const;
    bool hasButtonAt(const QPoint& at) const;
    void clickBeside(PressBeside press, const QPoint& released);
    int headerHeight() const;
    int edge() const;
    QRect arrangeHome(const QRect& own);
    int aboveCommands() const;
    int belowCommands() const;
    bool isThere(const ControlState& control) const;
    QRect closeIcon() const;
    bool dims() const;
    bool fills() const { return state_.full && asked_.isEmpty(); }  // until it is put among others

    // focus.cpp: from control to control
    void settle();
    bool mayLeave();
    bool arrowMayLeave();
    ControlState* startOfForm() const;
    bool isFormWithPages() const;
    bool edited() const;
    std::vector<qv::Value> fieldValues() const;
    bool moveTo(ControlState* target, bool check = true, bool toNext = false);
    ControlState* missingBefore(const ControlState& target) const;
    void setFocus(ControlState* control);
    bool accept(ControlState& field, bool all);
    bool explainRefused(ControlState& field);
    bool acceptAll();
    void finish(ControlState& ok);
    bool arrive(ControlState& control);
    ControlState* near(ControlState* from, int step) const;
    ControlState* firstFocus() const;
    void openPage(ControlState& tabs);

    // keys.cpp
    void take(QKeyEvent& event);
    // These say whether the key was used
    bool refuseUnseen(const QKeyEvent& typed, int key);
    bool offerToHandlers(ControlState* control, QKeyEvent& typed, int& key);
    bool searchFrom(ControlState* control, QKeyEvent& typed, int key);
    bool reachByAlt(const ControlState* control, const QKeyEvent& typed, int key);
    bool pressOrStep(ControlState* control, int key);
    void pressByEnter(ControlState* control);
    void moveAway(const ControlState* control, const QKeyEvent& typed, int key);
    bool takesUnseen(int key) const;
    bool belongsToLostScan(const QKeyEvent& typed);
    void endSearches();
    bool handled(ControlState* control, int key);
    bool reach(char16_t letter);
    bool goToBar();
    void passToMenu(const QKeyEvent& typed);
    void step(bool back, bool mayLeave);
    void recall(ControlState& field);
    void remember();

    WindowState& state_;
    qv::Session& session_;
    const bool beside_;
    bool done_ = false, leaving_ = false, completed_ = false, told_ = false;
    int busy_ = 0;
    qint64 opened_ = 0;                 // when, by the clock of the keys
    std::string trouble_, complained_;  // while the screen followed the variables
    ControlState* sent_ = nullptr;
    std::deque<ControlState*> posted_;
    ControlState* checked_ = nullptr;  // its selected handler has just run

    std::vector<qv::Value> begun_;  // what the fields held when the user began
    std::string title_;             // as shown
    std::vector<std::string> captions_;
    Page* page_ = nullptr;
    QScrollArea* scroll_ = nullptr;
    QRect body_;
    QPointer<Panel> below_;  // over which it was opened
    int listsEnd_ = 0;       // where a docked one begins; 0 = there is none
    QSize asked_;            // as the user made it
    QPoint moved_;           // from the middle
    QPoint grab_;            // while the mouse moves or resizes it
    enum { none, moving, sizing } drag_ = none;
    std::optional<PressBeside> pressedBeside_;  // while the mouse is held down
    std::vector<QBasicTimer> timers_;
};

inline bool isMessage(const Panel& panel) { return panel.state().icon != Icon::none; }
bool canFocus(const ControlState& control);
inline bool isButton(const ControlState& c) {
    return c.part == Part::button || c.part == Part::command || c.part == Part::tile || c.part == Part::card;
}
bool isTypedInto(const ControlState& control);  // a list with cells for that
inline bool isField(const ControlState& c) {
    return c.part == Part::entry || c.part == Part::memo || c.part == Part::drop;
}
/** Whether the user gives its variable a value there, rather than only read it. */
inline bool takesValue(const ControlState& c) {
    return c.variable && (isField(c) || c.part == Part::check || c.part == Part::option);
}
/** The control that gives this variable its value; of several one that takes the focus now. Null: none does. */
ControlState* fieldFor(const WindowState& window, const qv::Variable& variable);

}  // namespace ui
