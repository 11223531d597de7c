#include "runtime/http/client.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

namespace {

using http::Trouble;

/** A service that takes one request and does what it is told with it. */
class Peer {
  public:
    explicit Peer(std::string answer, int closeAfter = 0) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        listener_ = socket(AF_INET, SOCK_STREAM, 0);
        bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
        listen(listener_, 1);
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        thread_ = std::thread([this, answer, closeAfter] {
            const int client = accept(listener_, nullptr, nullptr);
            char buffer[4096];
            for (pollfd ready{client, POLLIN, 0}; poll(&ready, 1, 100) > 0;) {
                const ssize_t got = read(client, buffer, sizeof buffer);
                if (got <= 0) break;
                request.append(buffer, std::size_t(got));
            }
            if (write(client, answer.data(), answer.size()) < 0) request += "(gone)";
            sleep(unsigned(closeAfter));
            close(client);
        });
    }
    ~Peer() {
        shutdown(listener_, SHUT_RD);  // ends a wait for nobody
        wait();
        close(listener_);
    }
    void wait() {
        if (thread_.joinable()) thread_.join();
    }
    std::string url(const std::string& path = "/") const { return "http://127.0.0.1:" + std::to_string(port) + path; }

    int port = 0;
    std::string request;

  private:
    int listener_;
    std::thread thread_;
};

TEST(Http, SendsAndReadsWholeAnswers) {
    Peer peer("HTTP/1.1 201 Created\r\nContent-Length: 9\r\nX-Folio: 7\r\n\r\n{\"a\":\"ñ\"}");
    const http::Answer answer =
        http::send({peer.url("/doc?n=1"), "POST", std::string("a\0b", 3), {"Content-Type: text/x"}, "tienda", "clave"});
    peer.wait();
    EXPECT_TRUE(answer.good()) << answer.detail;
    EXPECT_EQ(answer.status, 201);
    EXPECT_EQ(answer.headers.back(), "X-Folio: 7");
    EXPECT_EQ(peer.request.substr(0, 24), "POST /doc?n=1 HTTP/1.1\r\n");
    EXPECT_NE(peer.request.find("Content-Type: text/x\r\n"), std::string::npos);
    EXPECT_NE(peer.request.find("Authorization: Basic dGllbmRhOmNsYXZl\r\n"), std::string::npos);
    EXPECT_TRUE(peer.request.ends_with(std::string("\r\n\r\na\0b", 7)));
}

TEST(Http, AFailureIsNeverAnAnswer) {
    EXPECT_FALSE(http::send({Peer("HTTP/1.1 500 No\r\nContent-Length: 0\r\n\r\n").url()}).good());
    EXPECT_EQ(http::send({Peer("HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhalf").url()}).trouble, Trouble::broken);
    EXPECT_EQ(http::send({Peer("").url()}).trouble, Trouble::broken);
    const int gone = Peer("").port;
    EXPECT_EQ(http::send({"http://127.0.0.1:" + std::to_string(gone)}).trouble, Trouble::noConnection);
    EXPECT_EQ(http::send({"file:///etc/hostname"}).trouble, Trouble::badRequest);
    EXPECT_EQ(http::send({"http://127.0.0.1/", "GET", "", {"A: b\r\nC: d"}}).trouble, Trouble::badRequest);
}

TEST(Http, AServiceThatHangsIsLeft) {
    Peer peer("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n", 2);
    http::Request request{peer.url()};
    request.seconds = 1;
    EXPECT_EQ(http::send(request).trouble, Trouble::tooLate);
}

TEST(Http, AStrangersCertificateIsRefused) {
    const auto folder = std::filesystem::temp_directory_path() / ("http-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    const std::string key = (folder / "key").string(), certificate = (folder / "certificate").string();
    const std::string port = std::to_string(Peer("").port);
    ASSERT_EQ(
        system(
            ("openssl req -x509 -newkey rsa:2048 -nodes -days 1 -subj /CN=127.0.0.1 -addext subjectAltName=IP:127.0.0.1"
             " -keyout " +
             key + " -out " + certificate + " 2>/dev/null")
                .c_str()),
        0);
    const pid_t server = fork();
    if (!server) {
        const int nowhere = open("/dev/null", O_RDWR);
        for (int i = 0; i < 3; ++i) dup2(nowhere, i);
        execlp("openssl", "openssl", "s_server", "-www", "-accept", port.c_str(), "-key", key.c_str(), "-cert",
               certificate.c_str(), nullptr);
        _exit(1);
    }
    http::Answer answer;
    for (int i = 0; i < 200 && (i == 0 || answer.trouble == Trouble::noConnection); ++i) {
        usleep(20'000);
        answer = http::send({"https://127.0.0.1:" + port});
    }
    EXPECT_EQ(answer.trouble, Trouble::notTrusted) << answer.detail;
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
    std::filesystem::remove_all(folder);
}

}  // namespace
