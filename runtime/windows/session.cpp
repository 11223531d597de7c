/*
 * Gives each thread its present session and runs reports on threads of their own. runInBackground
 * copies the caller's session; work makes the copy present through a Scope, connects it, lists it
 * as connected and runs the report. The list and the count of running threads share one lock, and
 * endBackgroundWork cancels connections until the count is 0. A thread without a Scope falls back
 * on the one main session.
 */
#include "runtime/session.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <thread>

#include "runtime/windows/screen.h"

namespace qv {
namespace {

thread_local Session* present = nullptr;

Session& main() {
    static Session session;
    return session;
}

/** The stores of the whole process. Those of the present thread may end before the session does. */
Stores& storesOfTheProcess() {
    Stores* const mine = useStores(nullptr);
    Stores& shared = stores();
    useStores(mine);
    return shared;
}

/** The state of the worker threads. */
struct Beside {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<Session*> connected;
    int running = 0;
};

Beside& reports() {
    static Beside* beside = new Beside;  // a thread may still tell its end while the program goes
    return *beside;
}

void work(Session& session, const std::function<void()>& run) {
    Beside& all = reports();
    const Session::Scope scope(session);
    try {
        if (session.connect) session.connect(session);
        {
            const std::lock_guard guard(all.lock);
            all.connected.push_back(&session);
        }
        run();
    } catch (const std::exception& error) { ui::showError(error); }
    const std::lock_guard guard(all.lock);
    // Off the list before the session is destroyed, or endBackgroundWork would reach for
    // connections that are gone. If connect threw, there is nothing to erase.
    std::erase(all.connected, &session);
}

}  // namespace

Session::Session() : stores(storesOfTheProcess()) {}

Session::Session(const Session& from)
    : user(from.user), stores(ownStores_), connect(from.connect), shared_(from.shared_) {
    // The copied entries still point to the original's values, so each is replaced by one that
    // make builds from the original. Connections are not taken over; work calls connect for the
    // copy.
    for (Shared& shared : shared_) shared.value = shared.make(shared.value.get());
}

Session::~Session() = default;

Session& Session::current() { return present ? *present : main(); }

Connection* Session::own(std::unique_ptr<Connection> connection) {
    return connections_.emplace_back(std::move(connection)).get();
}

void* Session::place(const char* type, Make make) {
    const auto found = std::find_if(shared_.begin(), shared_.end(), [&](const Shared& s) {
        return s.type == type || !std::strcmp(s.type, type);  // each library has its own copy of the name
    });
    if (found != shared_.end()) return found->value.get();
    return shared_.emplace_back(Shared{type, make, make(nullptr)}).value.get();
}

Session::Scope::Scope(Session& session)
    : before_(std::exchange(present, &session)), storesBefore_(useStores(&session.stores)) {}

Session::Scope::~Scope() {
    useStores(storesBefore_);
    present = before_;
}

void runInBackground(std::function<void()> run) {
    if (qApp && ui::Screen::here()) ui::Screen::get().userWaits();
    Beside& all = reports();
    const std::lock_guard guard(all.lock);
    ++all.running;
    ++ui::atWork();
    std::thread([&all, session = std::make_unique<Session>(Session::current()), run = std::move(run)]() mutable {
        work(*session, run);
        // What the report captured and its session go before the count falls, so neither is left
        // when endBackgroundWork sees 0.
        run = {};
        session.reset();
        --ui::atWork();
        const std::lock_guard ending(all.lock);
        --all.running;
        all.changed.notify_all();
    }).detach();
}

void endBackgroundWork() {
    Beside& all = reports();
    for (std::unique_lock guard(all.lock); all.running;) {
        // Done anew each round, since a session may connect after the last one. The lock is then
        // let go, because workers need it to finish and may be waiting for the windows' thread.
        for (Session* session : all.connected)
            for (Connection* c : {session->stores.business, session->stores.invoices})
                if (c) c->cancel();
        guard.unlock();
        ui::giveTurn();
        guard.lock();
        all.changed.wait_for(guard, std::chrono::milliseconds(20), [&] { return !all.running; });
    }
}

}  // namespace qv
