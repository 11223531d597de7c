#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <thread>

namespace tests {

/**
 * Stands between programs and a server of this machine, as a shop's network does. It holds each answer back for a while
 * and counts the round trips: one for every time that a program has sent something and the server answers.
 */
class DelayingProxy {
  public:
    explicit DelayingProxy(int serverPort, std::chrono::milliseconds delay = {});
    ~DelayingProxy();
    DelayingProxy(const DelayingProxy&) = delete;
    DelayingProxy& operator=(const DelayingProxy&) = delete;

    int port() const { return port_; }
    int trips() const { return trips_; }  // of all connections so far
    void setDelay(std::chrono::milliseconds delay) { delay_ = delay; }
    /** No answer comes back from now on, and nobody is told: somebody pulled a cable out. */
    void fallSilent() { silent_ = true; }
    void recover() { silent_ = false; }

  private:
    void acceptClients(int serverPort);
    void relay(std::intptr_t client, int serverPort);
    void holdBack() const;

    std::intptr_t listener_;
    int port_ = 0;
    std::atomic<int> trips_ = 0;
    std::atomic<std::chrono::milliseconds> delay_;
    std::atomic<bool> stop_ = false, silent_ = false;
    std::thread thread_;
};

}  // namespace tests
