/*
 * Relays TCP connections between clients and a local server while delaying and counting the
 * answers. One thread accepts clients and starts a relay thread for each, which opens its own
 * connection to the server and passes bytes both ways until a side hangs up or the proxy stops.
 * The threads share only the atomic delay, counter and flags with the test.
 */
#include "tests/system/delaying_proxy.h"

#include <array>
#include <utility>
#include <vector>

#include "tests/system/sockets.h"

namespace tests {
namespace {

// Also the longest that a waiting thread takes to notice the stop flag.
constexpr int pollMilliseconds = 20;

// Without this the system may hold small packets back to join them, which would add to the delay
// set by the test.
void sendAtOnce(Socket socket) {
    const int yes = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, reinterpret_cast<const char*>(&yes), sizeof yes);
}

/** Passes on what has arrived. False: one side has hung up. */
bool forward(Socket from, Socket to) {
    std::array<char, 65536> buffer;
    const int size = static_cast<int>(recv(from, buffer.data(), static_cast<int>(buffer.size()), 0));
    // send may take only a part, so the rest is offered again. When recv gives 0 or an error the
    // loop does not run and the result is false.
    for (int done = 0; done < size;) {
        const int sent = static_cast<int>(send(to, buffer.data() + done, size - done, quietly));
        if (sent <= 0) return false;
        done += sent;
    }
    return size > 0;
}

}  // namespace

DelayingProxy::DelayingProxy(int serverPort, std::chrono::milliseconds delay) : delay_(delay) {
    // This also sets the port, so port() is valid once the constructor returns. The listener must
    // exist before the thread that polls it.
    listener_ = static_cast<std::intptr_t>(listenOnLoopback(port_));
    thread_ = std::thread([this, serverPort] { acceptClients(serverPort); });
}

DelayingProxy::~DelayingProxy() {
    // The flag comes first, or the join would never end. The listener is closed only when no
    // thread polls it any more.
    stop_ = true;
    thread_.join();
    closesocket(static_cast<Socket>(listener_));
}

void DelayingProxy::acceptClients(int serverPort) {
    std::vector<std::thread> relays;
    while (!stop_) {
        pollfd waiting{static_cast<Socket>(listener_), POLLIN, 0};
        if (poll(&waiting, 1, pollMilliseconds) <= 0) continue;
        const auto client = static_cast<std::intptr_t>(accept(waiting.fd, nullptr, nullptr));
        relays.emplace_back([this, client, serverPort] { relay(client, serverPort); });
    }
    // The relays use this object, so they must end before the accepting thread does, which the
    // destructor waits for.
    for (std::thread& one : relays) one.join();
}

void DelayingProxy::relay(std::intptr_t accepted, int serverPort) {
    const Socket client = static_cast<Socket>(accepted), server = newSocket();
    const sockaddr_in address = loopback(serverPort);
    // If the server cannot be reached the loop is skipped and the client finds its connection
    // closed.
    bool open = connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    sendAtOnce(client);
    sendAtOnce(server);
    bool asked = true;  // the server's greeting answers the connecting
    while (open && !stop_) {
        pollfd sides[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
        if (poll(sides, 2, pollMilliseconds) <= 0) continue;
        if (sides[0].revents) {
            open = forward(client, server);
            asked = true;
            continue;
        }
        // Only the first piece of an answer is counted and held back. A question answered in three
        // pieces makes one trip and one delay, and the next trip needs new bytes from the client.
        if (std::exchange(asked, false)) {
            ++trips_;
            holdBack();
        }
        open = forward(server, client);
    }
    closesocket(client);
    closesocket(server);
}

// Sleeps in the relay's own thread, so other connections go on. The delay is read anew for each
// answer, and while silent the loop still watches the stop flag, so that the destructor can
// finish.
void DelayingProxy::holdBack() const {
    std::this_thread::sleep_for(delay_.load());
    while (silent_ && !stop_) std::this_thread::sleep_for(std::chrono::milliseconds(pollMilliseconds));
}

}  // namespace tests
