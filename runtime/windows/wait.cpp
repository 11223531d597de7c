/*
 * Shows notices while work goes on. A Wait shares its Content with a Notice, so that a worker
 * thread can change the words while the windows' thread paints them. On the windows' thread the
 * notice holds the program, and say() and progress() paint it and give the system a short turn;
 * from another thread it stands in the corner and is changed through onScreen(). Server calls made
 * on the windows' thread are handed to a Caller, and a SlowServer covers the screen when one takes
 * more than two seconds.
 */
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <QPainter>
#include <QScreen>
#include <QStringList>
#include <thread>

#include "runtime/host/desktop.h"
#include "runtime/store/waiting.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/server_wait.h"

/** Notices while something takes its time: in the middle over a program that is at work, in the corner for a report. */
namespace ui {
namespace {

// In pixels, except for turn: the milliseconds between two paintings, and between two looks at a
// slow call.
constexpr int leastWidth = 440, edge = 20, lineHeight = 22, barHeight = 6, cancelHeight = 36, turn = 100;
constexpr std::chrono::seconds longWork(5);
constexpr int noticed = 500;       // milliseconds; an Esc before that was typed ahead, for the window that comes next
constexpr int aboveCommands = 76;  // those of the window below stay in reach

// Shared by a Wait and its Notice, which may be on two threads. The lock guards the lines, the
// percentage and cancellable; cancelled is atomic because progress() reads it without the lock.
struct Content {
    std::mutex lock;
    QStringList lines;
    // Below zero there is no bar; 0 shows an empty one.
    int percent = -1;
    bool cancellable = false;
    std::atomic<bool> cancelled = false;
};

class Notice : public QWidget {
  public:
    Notice(std::shared_ptr<Content> content, bool corner)
        : QWidget(&Screen::get()), content_(std::move(content)), corner_(corner) {
        shown_.start();
        follow();
        show();
        raise();
    }

    // Fits the notice to its words. Two lines with a bar and a button need 40 + 44 + 20 + 50 = 154
    // pixels of height. It takes the lock, so the caller must not hold it.
    void follow() {
        const std::lock_guard guard(content_->lock);
        const QRect desk = Screen::get().desk();
        int height = 2 * edge + lineHeight * static_cast<int>(content_->lines.size());
        if (content_->percent >= 0) height += 14 + barHeight;
        if (content_->cancellable) height += 14 + cancelHeight;
        int width = leastWidth;
        for (const QString& line : content_->lines)
            width = std::max(width, look::width(line, look::font()) + 2 * edge + 4);
        QRect body(0, 0, width, height);
        if (corner_)
            body.moveBottomRight(desk.bottomRight() - QPoint(24, aboveCommands + below()));
        else
            body.moveCenter(desk.center());
        const int s = look::shadowWidth;
        // A corner notice covers just itself and its shadow, so the windows stay in reach. The one
        // in the middle covers the whole desk, which paintEvent() dims.
        setGeometry(corner_ ? body.adjusted(-s, -s, s, s) : desk);
        // Kept in the widget's own coordinates, which painting and clicks use.
        body_ = body.translated(-pos());
    }

    QRect place() const { return body_.translated(pos()); }

    void press(const QPoint& place) {
        const std::lock_guard guard(content_->lock);
        if (content_->cancellable && cancel().contains(place)) content_->cancelled = true;
    }

    // True when the key was used up. Like press(), it only sets a mark, which the work learns of
    // from its next progress().
    bool escape() {
        const std::lock_guard guard(content_->lock);
        if (!content_->cancellable || !shown_.hasExpired(noticed)) return false;
        content_->cancelled = true;
        return true;
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        const std::lock_guard guard(content_->lock);
        QPainter p(this);
        if (!corner_) look::dim(p, rect());
        look::shadow(p, body_);
        look::panel(p, body_);
        QRect line(body_.left() + edge, body_.top() + edge, body_.width() - 2 * edge, lineHeight);
        for (const QString& text : content_->lines) {
            look::text(p, line, text, look::ink);
            line.translate(0, lineHeight);
        }
        if (content_->percent >= 0) {
            const QRect bar(line.left(), line.top() + 10, line.width(), barHeight);
            look::box(p, bar, look::soft, {}, barHeight / 2);
            // At least as wide as it is high, to leave room for the round ends: on a bar of 400
            // pixels, 1 % gives 4, which becomes 6, and 50 % gives 200.
            if (content_->percent)
                look::box(p,
                          {bar.topLeft(), QSize(std::max(barHeight, bar.width() * content_->percent / 100), barHeight)},
                          look::accent, {}, barHeight / 2);
        }
        if (content_->cancellable) look::button(p, cancel(), {}, content_->cancelled ? "Cancelando…" : "Cancelar", "");
    }
    void mousePressEvent(QMouseEvent* event) override { press(event->position().toPoint()), update(); }

  private:
    /** The height of the other reports' notices, since they are stacked. */
    int below() const {
        int height = 0;
        for (QObject* child : parent()->children()) {
            // Each new notice is raised and so is the last child. Stopping here counts just the
            // ones before it; otherwise two notices would each make room for the other.
            if (child == this) break;
            if (const auto* other = dynamic_cast<Notice*>(child); other && other->corner_)
                height += other->body_.height() + 12;
        }
        return height;
    }

    QRect cancel() const {
        return {body_.right() - edge - 120, body_.bottom() - edge - cancelHeight + 1, 120, cancelHeight};
    }

    std::shared_ptr<Content> content_;
    bool corner_;
    QRect body_;
    QElapsedTimer shown_;
};

Notice* inTheWay = nullptr;  // the one that holds the program

}  // namespace

// Closures sent to the windows' thread hold their own shares of content and notice, so the Box can
// be deleted without waiting for them.
struct Wait::Box {
    std::shared_ptr<Content> content = std::make_shared<Content>();
    std::shared_ptr<Notice*> notice = std::make_shared<Notice*>(nullptr);  // of the windows' thread alone
    // Invalid until the first show(), which is how say() knows that a notice has yet to be opened.
    QElapsedTimer since;
    std::chrono::steady_clock::time_point begun = std::chrono::steady_clock::now();
    std::optional<host::StayAwake> awake;
    // What held the program before. The destructor of Wait puts it back, so nested Waits must end
    // in reverse order.
    Notice* outer = nullptr;

    void show(bool now);
};

void pressWhileWaiting(const QPoint& place) {
    if (inTheWay) inTheWay->press(inTheWay->mapFromParent(place));
}

bool escapeWhileWaiting() { return inTheWay && inTheWay->escape(); }

/** Paints the notice at once and lets the system run. Meanwhile keys wait, and clicks and timers are dropped. */
void Wait::Box::show(bool now) {
    // Progress that comes faster is stored but not painted.
    if (!now && since.isValid() && since.elapsed() < turn) return;
    since.start();
    if (!awake && std::chrono::steady_clock::now() - begun > longWork) awake.emplace();
    // Widgets belong to the windows' thread, so a report only asks for the painting and goes on
    // with its work.
    if (!Screen::here()) {
        onScreen([notice = notice] {
            if (*notice) (*notice)->follow(), (*notice)->update();
        });
        return;
    }
    (*notice)->follow();
    (*notice)->repaint();
    InputFilter::get().pause(true);
    giveTurn();
    InputFilter::get().pause(false);
}

Wait::Wait(Label line1, Label line2, Label line3) : box_(new Box) { say(line1, line2, line3); }

Wait::~Wait() {
    if (Screen::here()) {
        if (*box_->notice) inTheWay = box_->outer;
        delete *box_->notice;
    } else {
        onScreen([notice = box_->notice] { delete *notice; });
    }
    delete box_;
}

void Wait::say(Label line1, Label line2, Label line3) {
    {
        // The braces release the lock before show(), since follow() takes it again and one thread
        // cannot lock a std::mutex twice.
        const std::lock_guard guard(box_->content->lock);
        box_->content->lines.clear();
        for (const Label& line : {line1, line2, line3})
            if (!line.empty())
                box_->content->lines << QString::fromUtf8(line.data(), static_cast<qsizetype>(line.size()));
    }
    if (!box_->since.isValid()) {
        const bool here = Screen::here();
        if (here) Screen::get().followAll();
        const auto open = [notice = box_->notice, content = box_->content, here] {
            *notice = new Notice(content, !here);
        };
        onScreen(open);
        // Relies on onScreen() having run open by now, as it reads the new notice.
        if (here) box_->outer = std::exchange(inTheWay, *box_->notice);
    }
    box_->show(true);
}

Wait& Wait::cancellable() {
    {
        const std::lock_guard guard(box_->content->lock);
        box_->content->cancellable = true;
    }
    box_->show(true);
    return *this;
}

namespace {

/**
 * The notice of a server that does not answer. Nothing below it is painted, since a list would ask that same server for
 * its rows: it stands on a picture of the screen.
 */
class SlowServer final : public QWidget {
  public:
    // The picture is taken before this widget is shown, so the notice is not in it. repaint()
    // draws at once, without waiting for the event loop.
    explicit SlowServer(const std::string& server)
        : QWidget(&Screen::get()),
          below_(Screen::get().screen()->grabWindow(Screen::get().winId())),
          words_("Esperando respuesta del servidor «" + QString::fromStdString(server) + "»…") {
        setAttribute(Qt::WA_OpaquePaintEvent);
        setGeometry(Screen::get().rect());
        show();
        raise();
        repaint();
    }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        p.fillRect(rect(), look::desktop);
        p.drawPixmap(rect(), below_);
        // A notice that is in the way has dimmed the picture already; the panel is then made large
        // enough to cover it.
        if (!inTheWay) look::dim(p, Screen::get().desk());
        const int width = std::max(leastWidth, look::width(words_, look::font()) + 2 * edge + 4);
        QRect body(0, 0, width, 2 * edge + 2 * lineHeight);
        body.moveCenter(Screen::get().desk().center());
        if (inTheWay) body = body.united(inTheWay->place());
        look::shadow(p, body);
        look::panel(p, body);
        const QRect line(body.left() + edge, body.top() + edge, body.width() - 2 * edge, lineHeight);
        look::text(p, line, "Un momento por favor…", look::ink);
        look::text(p, line.translated(0, lineHeight), words_, look::ink);
    }

  private:
    const QPixmap below_;
    const QString words_;
};

/**
 * Waits for a moment without sleeping. A server nearby answers sooner than a thread wakes up, and a save asks it one thing
 * after the other.
 */
template <class Check>
bool soon(const Check& check) {
    using Clock = std::chrono::steady_clock;
    for (const Clock::time_point end = Clock::now() + std::chrono::microseconds(200); !check();) {
        if (Clock::now() > end) return false;
        std::this_thread::yield();
    }
    return true;
}

/** Makes one call after the other on a thread of its own. */
class Caller {
  public:
    static Caller& get() {
        static Caller* const caller = new Caller;  // its thread may outlive the program's last lines
        return *caller;
    }
    // Keeps only the address: the call must live until endsWithin() returns true, and the next one
    // may begin only then.
    void begin(const std::function<void()>& call) { set(&call); }
    bool endsWithin(std::chrono::milliseconds time) {
        const auto ended = [this] { return !call_.load(); };
        if (soon(ended)) return true;
        std::unique_lock guard(lock_);
        return changed_.wait_for(guard, time, ended);
    }

  private:
    Caller() {
        std::thread([this] {
            const auto called = [this] { return call_.load() != nullptr; };
            for (;;) {
                if (!soon(called)) {
                    std::unique_lock guard(lock_);
                    changed_.wait(guard, called);
                }
                (*call_.load())();
                set(nullptr);
            }
        }).detach();
    }

    void set(const std::function<void()>* call) {
        {
            const std::lock_guard guard(lock_);
            // Under the lock, although it is atomic: otherwise a waiter that has just looked and
            // is about to sleep would miss the notification.
            call_ = call;
        }
        changed_.notify_all();
    }

    std::mutex lock_;
    std::condition_variable changed_;
    std::atomic<const std::function<void()>*> call_ = nullptr;
};

void callWhileWindowsLive(const std::function<void()>& call, const std::string& server) {
    constexpr std::chrono::seconds unnoticed(2);
    static bool calling = false;  // of the windows' thread alone
    // Other threads may simply block. A call made while the windows have their turn during another
    // one runs right here, since the Caller holds one call at a time.
    if (!Screen::here() || calling) return call();
    calling = true;
    Caller& caller = Caller::get();
    caller.begin(call);
    // Whichever way this goes, the call has ended afterwards, so the address given to the Caller
    // stays valid long enough.
    if (!caller.endsWithin(unnoticed)) {
        const SlowServer notice(server);
        InputFilter::get().pause(true);
        while (!caller.endsWithin(std::chrono::milliseconds(turn))) giveTurn();
        InputFilter::get().pause(false);
    }
    calling = false;
}

}  // namespace

void tellSlowServers() { qv::makeServerCallsBy(callWhileWindowsLive); }

bool Wait::progress(std::int64_t done, std::int64_t all) {
    // 3 of 8 gives 37. More than all counts as 100, and a total of 0 gives an empty bar.
    const int percent = all > 0 ? static_cast<int>(std::clamp<std::int64_t>(done * 100 / all, 0, 100)) : 0;
    {
        const std::lock_guard guard(box_->content->lock);
        box_->content->percent = percent;
    }
    box_->show(false);
    // False asks the caller to stop; nothing here stops the work itself.
    return !box_->content->cancelled && !Screen::get().ending();
}

}  // namespace ui
