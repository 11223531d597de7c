#pragma once
#include <atomic>
#include <string>
#include <vector>

namespace http {

struct Request {
    std::string url;  // http or https; the certificate of an https service is always checked
    std::string method = "GET";
    std::string body{};
    std::vector<std::string> headers{};  // "Content-Type: application/json"
    std::string user{}, password{};      // sent when there is a user
    int connectSeconds = 10, seconds = 60;
    const std::atomic<bool>* stop = nullptr;  // true: nobody waits for the answer any more
};

enum class Trouble { none, badRequest, noConnection, notTrusted, tooLate, broken };

struct Answer {
    Trouble trouble = Trouble::none;  // anything else: there was no whole answer, and nobody knows what the service did
    int status = 0;                   // 200 and its like, or what the service refuses with
    std::string body;
    std::vector<std::string> headers;
    std::string detail;  // of the trouble, for the log

    bool good() const { return trouble == Trouble::none && status >= 200 && status < 300; }
};

/** Asks once and waits for the answer; a redirection is an answer like any other. Any thread may call. */
Answer send(const Request& request);

}  // namespace http
