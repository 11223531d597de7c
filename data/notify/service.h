#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

#include "runtime/extras/json.h"

/**
 * The notification service: one request for each operation, JSON both ways. What it takes and answers is told in
 * docs/notificaciones.md.
 */
struct NotifyServer {
    std::string host;  // https unless it begins with "http://"
    int port = 0;
    int installation = 0;  // its number at the service

    std::string url(const std::string& operation) const;
    /** The status of the answer, 0 = good; below 0 there was none. */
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
    bool begin(std::unique_lock<std::mutex>& guard);
    bool send(std::unique_lock<std::mutex>& guard);

    std::mutex lock_;
    std::condition_variable changed_;
    std::thread thread_;
    std::atomic<bool> stop_ = false;
    bool wanted_ = false, closing_ = false;  // there is something to try now; nothing more is tried twice
    bool busy_ = false, sending_ = false;    // the thread is at work; a notification is on its way
    bool told_ = false;                      // the user knows that the session fails
    NotifyServer server_;
    std::deque<Waiting> waiting_;
    std::string token_, trouble_;
};
