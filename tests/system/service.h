#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>

namespace tests {

/**
 * Stands in for a service on the network, on this machine. It reads each request whole and sends what the function makes
 * of it, head and body; then it waits for `linger` and hangs up. The function runs on a thread of the service's own.
 */
class Service {
  public:
    using Answer = std::function<std::string(const std::string& request)>;
    explicit Service(Answer answer, std::chrono::milliseconds linger = {});
    ~Service();
    Service(const Service&) = delete;
    Service& operator=(const Service&) = delete;

    int port() const { return port_; }
    std::string url(const std::string& path = "/") const { return "http://127.0.0.1:" + std::to_string(port_) + path; }

  private:
    std::intptr_t listener_;
    int port_ = 0;
    std::atomic<bool> stop_ = false;
    std::thread thread_;
};

std::string httpAnswer(const std::string& body, const std::string& status = "200 OK");

int freePort();  // nobody listens there

}  // namespace tests
