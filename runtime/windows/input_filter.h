#pragma once
#include <deque>
#include <memory>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMouseEvent>

#include "runtime/windows/scan_sorter.h"
#include "runtime/windows/second_press.h"

namespace ui {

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
    int waitingScans() const;                            // until the windows above their document are closed
    bool endsScan() const { return scans_.endsScan(); }  // the key that was given last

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

    QPoint pointer() const { return pointer_; }  // of the last press
    /** The next press is meant, however soon. It goes so far from where the finger was, after what it had pressed. */
    void repeatsPress(const QPoint& moved = {}) { slips_.allowNext(moved); }
    std::uint64_t pressed() const { return arrived_ + clicks_; }  // keys and clicks so far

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
    /** Between the system's time and our clock. Keys and mouse may have different ones. */
    struct Lag {
        qint64 least = 0;
        bool known = false;
    };

    InputFilter();
    std::unique_ptr<QKeyEvent> marked(const QKeyEvent& event) const;
    void add(std::unique_ptr<QKeyEvent> event);
    bool giveNext(Panel& panel);
    bool onlyScansWait() const;
    TypedKeys takeKeys(std::size_t count);
    void awaitNextKey(int milliseconds);
    bool giveScan(Panel& panel, Held* held, const ScanAhead& ahead);
    Held* heldOver(const Panel& panel);
    bool wasMeantBefore(const Held& held) const;
    bool keep(Held& held, std::size_t count);
    bool press(QMouseEvent& event);
    qint64 timeOf(const QInputEvent& event, Lag& lag) const;

    TypedKeys keys_;
    std::deque<Held> held_;
    ScanSorter scans_;
    SecondPress slips_;
    Panel* pumping_ = nullptr;
    QPoint pointer_;
    QPoint mouse_;  // where it is
    QPoint left_;   // where it was at the last key or press; tips show once it was moved since
    int paused_ = 0;
    QElapsedTimer time_;
    qint64 skipped_ = 0;
    Lag keyLag_;
    bool later_ = false;
    std::uint64_t arrived_ = 0;         // how many keys came in
    std::uint64_t clicks_ = 0;          // how many presses of the mouse
    std::uint64_t awaited_ = 0;         // the key after which another one is waited for
    std::uint64_t lastOfRun_ = 0;       // none came after this one
    std::pair<int, quint64> released_;  // the last key, and when
    bool alone_ = false;                // Alt is down and nothing else was pressed since
};

}  // namespace ui
