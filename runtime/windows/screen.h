#pragma once
#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QWidget>
#include <string>
#include <vector>

#include "runtime/windows/panel.h"
#include "runtime/windows/scans.h"

namespace ui {

/**
 * The program's one native window: the bar at the top and the stack of panels. The keyboard never changes hands between
 * native windows, so no key falls between them.
 */
class Screen : public QWidget {
  public:
    static Screen& get();  // makes the application and the window when there are none
    static bool here();    // the present thread is the one of the windows

    void add(Panel& panel);
    void remove(Panel& panel);
    const std::vector<Panel*>& panels() const { return panels_; }  // from below
    Panel* keyboard() const { return keyboard_; }                  // who gets the keys
    void give(Panel& panel);                                       // the keyboard, after a click
    void userWaits();                                              // for a report that starts now
    Panel* modal() const;                                          // the highest that covers all below
    QRect desk() const;                                            // below the top bar
    QRect deskBeside() const;                                      // for reports: the menu bar stays in reach
    void placeAll();                                               // the desk changed its size
    void followAll();                                              // before another window opens
    void endAll();                                                 // every window closes unasked
    bool ending() const { return ending_; }
    bool mayEnd();                     // no open window objects
    void bringForward();               // before other programs
    void listenForCalls();             // of a second copy of the program
    void begin() { ending_ = false; }  // windows may open again
    void bar(std::string company, std::vector<Fact> facts);
    std::vector<Fact> facts() const;  // of the bar, with the scans that wait
    void showBar();                   // they have changed
    void noteReturn() { ++returns_; }
    int returns() const { return returns_; }  // how often the user came to this program from another one

  protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void closeEvent(QCloseEvent*) override;

  private:
    Screen();
    std::vector<Panel*> panels_;
    Panel* keyboard_ = nullptr;
    const qv::Session* answered_ = nullptr;  // whose window had the keyboard when it closed
    std::uint64_t pressedThen_ = 0;          // keys and clicks before the user began to wait
    QElapsedTimer sinceAnswer_;
    std::atomic<bool> ending_ = false;  // reports ask too
    int returns_ = 0;
    std::string company_ = "Quorvis";
    std::vector<Fact> facts_;
};

/**
 * The only entrance for keys and mouse presses. Keys wait in one queue and go to a window that is neither at work nor
 * closing, so that what is typed ahead reaches the window it was meant for.
 */
class InputFilter : public QObject {
  public:
    static InputFilter& get();

    void add(int key, const QString& text);  // the keypad
    void putBack(const QKeyEvent& event);    // another window is to have it first
    void pump();                             // gives the keys that can be given
    bool empty() const { return keys_.empty(); }
    int waitingScans() const;                    // until the windows above their document are closed
    bool endsScan() const { return endsScan_; }  // the key that was given last

    /**
     * A window opens, and is closed. What was typed before a message box could be read is kept for the window below, so
     * no scan closes it unseen; after a refusal only the scans are kept. Other windows keep back only scans.
     */
    void hold(Panel& panel);
    void release(Panel& panel);
    void leave(Panel& panel);  // the keyboard goes to another window

    /** While a wait window is up keys wait, clicks and timers are dropped. */
    void pause(bool on) { paused_ += on ? 1 : -1; }
    bool paused() const { return paused_ > 0; }
    /** A window that opens all the same has to hear its user. Answers the pauses before, which come back after it. */
    int pauses(int now) { return std::exchange(paused_, now); }

    QPoint pointer() const { return pointer_; }                      // of the last press
    void repeatsPress() { pressed_ = nullptr, pressedAt_ = never; }  // the next one is meant, however soon
    std::uint64_t pressed() const { return arrived_ + clicks_; }     // keys and clicks so far

    qint64 clock() const { return time_.elapsed() + skipped_; }
    void skip(qint64 milliseconds) { skipped_ += milliseconds; }  // scripted users take their time

  protected:
    bool eventFilter(QObject* object, QEvent* event) override;

  private:
    struct Held {
        Panel* panel;
        qint64 readable;  // from then on a key is meant for it
        bool refuses;     // what was typed before that suits nothing
        TypedKeys keys;
    };
    /** A character, and what was being typed in its field before it. */
    struct Typed {
        TypedKey key;
        std::optional<QString> before;
    };
    /** The characters that were given last, one by one. */
    struct Word {
        int paced = 0;    // how many of them at a scanner's pace; 0: another key has ended it
        qint64 last = 0;  // when its last key was pressed
        const ControlState* in = nullptr;
        bool byHand = false;            // some of its characters came slower
        std::deque<Typed> latest = {};  // that a scan may go on from
    };
    /** Between the system's time and our clock. Keys and mouse may have different ones. */
    struct Lag {
        qint64 least = 0;
        bool known = false;
    };
    enum class ScansPlace : std::uint8_t { taken, cursor, below };

    InputFilter();
    std::unique_ptr<QKeyEvent> marked(const QKeyEvent& event) const;
    void add(std::unique_ptr<QKeyEvent> event);
    bool giveNext(Panel& panel);
    void giveKey(Panel& panel);
    TypedKeys takeKeys(std::size_t count);
    bool endsWord() const;
    bool followsTyped(Panel& panel) const;
    ScanAhead scanAhead(Panel& panel) const;
    void awaitNextKey(int milliseconds);
    bool giveScan(Panel& panel, Held* held, const ScanAhead& ahead);
    static ScansPlace placeOf(Panel& panel, const std::string& code);
    static ScansPlace placeOfPart(Panel& panel, bool endOnly);
    static std::optional<std::size_t> typedOfScan(Panel& panel, const TypedKeys& scan, bool whole, const Word& before);
    static void takeBack(const Panel& panel, TypedKeys& scan, Word& before, std::size_t count);
    Held* heldOver(const Panel& panel);
    bool wasMeantBefore(const Held& held) const;
    bool keep(Held& held, std::size_t count);
    bool press(QMouseEvent& event);
    bool isStray(const QMouseEvent& event, const Panel& panel);
    qint64 timeOf(const QInputEvent& event, Lag& lag) const;

    TypedKeys keys_;
    std::deque<Held> held_;
    Panel* pumping_ = nullptr;
    QPoint pointer_;
    const Panel* pressed_ = nullptr;  // where the last press went; null: it has closed
    static constexpr qint64 never = -10'000;
    qint64 pressedAt_ = never;
    QPoint pressedPlace_;
    bool stray_ = false;  // the last press was one
    int paused_ = 0;
    QElapsedTimer time_;
    qint64 skipped_ = 0;
    Lag keyLag_;
    bool later_ = false;
    Word word_;
    bool endsScan_ = false;
    std::uint64_t given_ = 0;           // keys so far
    std::uint64_t arrived_ = 0;         // keys so far
    std::uint64_t clicks_ = 0;          // presses of the mouse so far
    std::uint64_t awaited_ = 0;         // the key after which another one is waited for
    std::uint64_t lastOfRun_ = 0;       // none came after this one
    std::pair<int, quint64> released_;  // the last key, and when
    bool alone_ = false;                // Alt is down and nothing else was pressed since
};

/** Runs work on the thread of the windows, after what it is doing; at once when that is the present one. */
void onScreen(std::function<void()> work);
/** Lets waiting events run once: painting, work of other threads, the system's own. */
void giveTurn();
/** Handles a mouse press while a wait window is up. Only its cancel button responds. */
void pressWhileWaiting(const QPoint& place);
/** Lets Esc press the wait window's cancel button. False: there is none, or it appeared too recently to be meant. */
bool escapeWhileWaiting();
/** Makes windows remember their positions in memory only, starting empty. The scripted user needs that. */
void forgetAfterwards(bool scripted);

// The keyboard on the screen
void placeKeyboard(const QRect& window);
int keyboardHeight();                         // 0 = it is not there
QRect keyOnScreen(const QString& name);       // "A", "Entrar"; in the program's window
void keyboardFor(const ControlState* focus);  // opens and closes it, where the program wants that

/** How many threads of reports are calculating, not waiting for an answer in a window. */
std::atomic<int>& atWork();

}  // namespace ui
