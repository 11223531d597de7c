/*
 * Delivers notifications to a remote service over HTTP from one background thread, so that callers
 * only append to a queue and go on. Opening the queue starts the thread or gives it another
 * server; each addition wakes it. The thread begins a session when it holds no token, then sends
 * what waits, oldest first, until the queue is empty or a request fails. One mutex guards the
 * shared state and is released while a request is on the network. Closing grants the rest a short
 * time before it stops and joins the thread.
 */
#include "data/notify/service.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "runtime/host/log.h"
#include "runtime/http/client.h"
#include "runtime/values/text.h"

namespace shop {

namespace {

constexpr std::size_t mostWaiting = 200;  // of a service that is away for long
constexpr auto lastMoment = std::chrono::seconds(2);

}  // namespace

std::string secureUnlessTold(std::string_view address) {
    return (address.find("://") == address.npos ? "https://" : "") + std::string(qv::clip(address));
}

std::string NotifyServer::url(const std::string& operation) const {
    std::string address = secureUnlessTold(host);
    while (address.ends_with('/')) address.pop_back();
    const std::size_t path = std::min(address.find('/', address.find("://") + 3), address.size());
    if (port) address.insert(path, ":" + std::to_string(port));
    return address + "/" + operation;
}

int NotifyServer::ask(const std::string& operation, const qv::JsonObject& request, qv::Json& answer,
                      const std::atomic<bool>* stop) const {
    http::Request question;
    question.url = url(operation);
    question.method = "POST";
    question.headers = {"Content-Type: application/json"};
    question.body = request.text();
    question.connectSeconds = 5;
    question.seconds = 15;
    question.stop = stop;
    const http::Answer came = http::send(question);
    // This stays when a good answer arrives whose body is not JSON.
    int status = nonsense;
    if (came.trouble == http::Trouble::tooLate)
        status = tooLate;
    else if (came.trouble != http::Trouble::none)
        status = noConnection;
    else if (!came.good())
        status = refused;
    else if (qv::Json::parse(came.body, answer))
        status = answer["status"].asNumber(nonsense);
    if (status) host::log("Notifications, " + operation + ": " + std::to_string(status) + " " + came.detail);
    return status;
}

NotifyQueue& NotifyQueue::get() {
    static NotifyQueue* queue = new NotifyQueue;  // its thread may outlive the end of the program by a moment
    return *queue;
}

void NotifyQueue::open(const NotifyServer& server) {
    const std::lock_guard guard(lock_);
    server_ = server;
    // The token belongs to the former server. Without it, and with wanted_ set, the thread begins
    // a session at once, even if no notification waits.
    token_.clear();
    wanted_ = true;
    // close() leaves stop_ set, and a new thread would return at once if it stayed so.
    closing_ = stop_ = told_ = false;
    if (!thread_.joinable()) thread_ = std::thread([this] { work(); });
    changed_.notify_all();
}

void NotifyQueue::add(const std::string& operation, const qv::JsonObject& request) {
    const std::lock_guard guard(lock_);
    if (!thread_.joinable()) return;
    // The oldest gives way: with 200 waiting, the next addition drops the first.
    if (waiting_.size() >= mostWaiting) waiting_.pop_front();
    waiting_.push_back({operation, request});
    wanted_ = true;
    changed_.notify_all();
}

std::string NotifyQueue::trouble() {
    const std::lock_guard guard(lock_);
    return std::exchange(trouble_, {});
}

std::string NotifyQueue::token() {
    const std::lock_guard guard(lock_);
    return token_;
}

void NotifyQueue::close() {
    std::unique_lock guard(lock_);
    if (!thread_.joinable()) return;
    closing_ = true;
    changed_.notify_all();
    // sendFirst() takes a notification out before it is sent, so an empty queue alone does not
    // mean that the last one has gone. If some wait but the thread is neither busy nor asked to
    // try, it has given up, and waiting longer would gain nothing.
    changed_.wait_for(guard, lastMoment, [this] { return !sending_ && (waiting_.empty() || !(wanted_ || busy_)); });
    stop_ = true;
    changed_.notify_all();
    // The thread needs the lock to finish, so joining it with the lock held would block both.
    guard.unlock();
    thread_.join();
    waiting_.clear();
    trouble_.clear();
    token_.clear();
}

/** A failure ends the attempts until there is something new to send: then the session is tried again first. */
void NotifyQueue::work() {
    std::unique_lock guard(lock_);
    while (!stop_) {
        changed_.wait(guard, [this] { return stop_ || wanted_; });
        if (stop_) return;
        // Cleared before the attempts, so that an add() during a request sets it again and brings
        // another round.
        wanted_ = false;
        busy_ = true;
        if (!token_.empty() || beginSession(guard))
            while (!stop_ && !waiting_.empty() && sendFirst(guard)) {}
        busy_ = false;
        changed_.notify_all();
    }
}

bool NotifyQueue::beginSession(std::unique_lock<std::mutex>& guard) {
    // A copy, because open() may replace server_ while the lock is released.
    const NotifyServer server = server_;
    guard.unlock();
    qv::Json answer;
    const int status =
        server.ask("initSession", qv::JsonObject().add("installation", server.installation), answer, &stop_);
    const std::string token = answer["token"].asText();
    guard.lock();
    if (!status && !token.empty()) {
        token_ = token;
        return true;
    }
    // A status of 0 without a token counts as nonsense, "-4". told_ keeps later failures silent
    // until open() resets it.
    if (!std::exchange(told_, true)) trouble_ = std::to_string(status ? status : NotifyServer::nonsense);
    return false;
}

/** Sends the oldest notification. False: the service does not answer, and it stays first. A refused one is dropped. */
bool NotifyQueue::sendFirst(std::unique_lock<std::mutex>& guard) {
    const NotifyServer server = server_;
    // Taken out before the lock is released, since add() may drop the front of a full queue
    // meanwhile.
    Waiting next = std::move(waiting_.front());
    waiting_.pop_front();
    const qv::JsonObject request = qv::JsonObject(next.request).add("token", token_);
    sending_ = true;
    guard.unlock();
    qv::Json answer;
    const int status = server.ask(next.operation, request, answer, &stop_);
    guard.lock();
    sending_ = false;
    if (!status) return true;
    token_.clear();  // perhaps the session has ended there
    // An unreachable or late service says nothing against the notification, so it goes back to the
    // front and keeps its place. After other failures the rest is tried in a new session, except
    // while closing.
    if (status == NotifyServer::noConnection || status == NotifyServer::tooLate)
        waiting_.push_front(std::move(next));
    else
        wanted_ = !waiting_.empty() && !closing_;
    return false;
}

}  // namespace shop
