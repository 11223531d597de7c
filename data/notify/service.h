#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

#include "runtime/json/json.h"

namespace shop {

/** Puts "https://" before an address that names no scheme, because passwords are sent to it. */
std::string secureUnlessTold(std::string_view address);

/**
 * The notification service: one request for each operation, JSON both ways. What it takes and answers is told in
 * docs/notificaciones.md.
 */
struct NotifyServer {
    enum Failure : int { noConnection = -1, tooLate = -2, refused = -3, nonsense = -4 };

    std::string host;  // https unless it begins with "http://"
    int port = 0;
    int installation = 0;  // its number at the service

    std::string url(const std::string& operation) const;
    /** Calls the service and answers its status: 0 for success, or one of the failures. */
    int ask(const std::string& operation, const qv::JsonObject& request, qv::Json& answer,
            const std::atomic<bool>* stop = nullptr) const;
};

/** The notifications that wait, sent in order by a thread of their own. */
class NotifyQueue {
  public:
    static NotifyQueue& get();
    void open(const NotifyServer& server);
    void add(const std::string& operation, const qv::JsonObject& request);
    std::string trouble();  // why the session could not begin, told once
    std::string token();    // of the session; empty = there is none
    void close();

  private:
    struct Waiting {
        std::string operation;
        qv::JsonObject request;
    };
    void work();
    bool beginSession(std::unique_lock<std::mutex>& guard);
    bool sendFirst(std::unique_lock<std::mutex>& guard);

    std::mutex lock_;
    std::condition_variable changed_;
    std::thread thread_;
    std::atomic<bool> stop_ = false;
    bool wanted_ = false;   // there is something to try now
    bool closing_ = false;  // nothing is tried twice any more
    bool busy_ = false;     // the thread is at work
    bool sending_ = false;  // a notification is on its way
    bool told_ = false;     // the user knows that the session fails
    NotifyServer server_;
    std::deque<Waiting> waiting_;
    std::string token_, trouble_;
};

}  // namespace shop
