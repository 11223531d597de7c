#pragma once
#include <atomic>
#include <functional>
#include <QElapsedTimer>
#include <QWidget>
#include <string>
#include <vector>

#include "runtime/windows/panel.h"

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
