/*
 * Runs a small server on one thread, which handles one connection at a time from reading the
 * request to hanging up. Waits on a socket last about 10 milliseconds at most, so `stop_` is soon
 * looked at again even when the other side is silent. The destructor relies on this: it sets the
 * flag, joins the thread, and then closes the listener that the thread was polling.
 */
#include "tests/system/service.h"

#include <algorithm>
#include <string_view>

#include "tests/system/sockets.h"

namespace tests {
namespace {

bool ready(Socket socket, short event) {
    pollfd asked{socket, event, 0};
    return poll(&asked, 1, 10) > 0;
}
bool readable(Socket socket) { return ready(socket, POLLIN); }

// The body counts from behind the blank line: with the head's end at 60 and a length of 5, the
// request is whole at 69 bytes. A length found after the head belongs to the body and is ignored;
// npos, when there is none, is larger than `head` too.
bool whole(const std::string& request) {
    const std::size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
    return head != request.npos &&
           request.size() >= head + 4 + (length < head ? std::stoul(request.substr(length + 16, 12)) : 0);
}

/** Empty: the other side left before it had asked. */
std::string requestFrom(Socket client, const std::atomic<bool>& stop) {
    std::string request;
    while (!whole(request)) {
        if (stop) return {};
        if (!readable(client)) continue;
        char buffer[4096];
        const auto got = recv(client, buffer, sizeof buffer, 0);
        if (got <= 0) return {};
        request.append(buffer, static_cast<std::size_t>(got));
    }
    return request;
}

/** In small parts: whoever stops reading, but does not hang up, cannot hold the service. */
void answerTo(Socket client, std::string_view text, const std::atomic<bool>& stop) {
    while (!text.empty() && !stop) {
        if (!ready(client, POLLOUT)) continue;
        const auto sent =
            send(client, text.data(), static_cast<int>(std::min<std::size_t>(text.size(), 4096)), quietly);
        if (sent <= 0) return;
        text.remove_prefix(static_cast<std::size_t>(sent));
    }
}

}  // namespace

Service::Service(Answer answer, std::chrono::milliseconds linger) {
    const Socket listener = listenOnLoopback(port_);
    listener_ = static_cast<std::intptr_t>(listener);
    thread_ = std::thread([this, listener, answer = std::move(answer), linger] {
        while (!stop_) {
            if (!readable(listener)) continue;
            const Socket client = accept(listener, nullptr, nullptr);
            if (const std::string request = requestFrom(client, stop_); !request.empty()) {
                answerTo(client, answer(request), stop_);
                std::this_thread::sleep_for(linger);
            }
            closesocket(client);
        }
    });
}

Service::~Service() {
    stop_ = true;
    thread_.join();
    closesocket(static_cast<Socket>(listener_));
}

std::string httpAnswer(const std::string& body, const std::string& status) {
    return "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
}

// The temporary service gives the port back at the end of this statement, after the number has
// been read. Its empty function is not called as long as nobody connects.
int freePort() { return Service({}).port(); }

}  // namespace tests
