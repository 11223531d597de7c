/*
 * Runs a blocking read on a second thread while the caller waits in steps of 100 ms and asks
 * whether to go on. The read is always joined before the function returns.
 */
#include "runtime/print/cancellable_read.h"

#include <chrono>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>

#include "runtime/session.h"

namespace print {

bool readCancellably(qv::Connection& connection, const std::function<void()>& read, const std::function<bool()>& goOn) {
    std::mutex lock;
    std::condition_variable changed;
    bool done = false, cancelled = false;
    std::exception_ptr failure;
    // The captures are evaluated in the calling thread, so its session and stores are what the
    // reader takes over.
    std::thread reader([&, &session = qv::Session::current(), &stores = qv::stores()] {
        const qv::Session::Scope scope(session);
        qv::useStores(&stores);
        try {
            read();
        } catch (...) { failure = std::current_exception(); }
        const std::lock_guard guard(lock);
        done = true;
        changed.notify_all();
    });
    const auto ended = [&] {
        std::unique_lock guard(lock);
        return changed.wait_for(guard, std::chrono::milliseconds(100), [&] { return done; });
    };
    while (!ended()) {
        cancelled = cancelled || !goOn();
        if (cancelled) connection.cancel();  // again and again, since it may have come between two statements
    }
    reader.join();
    // After a cancellation the exception is taken as its result and dropped.
    if (failure && !cancelled) std::rethrow_exception(failure);
    return !cancelled;
}

}  // namespace print
