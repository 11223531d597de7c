/*
 * Sends real requests with http::send and checks what comes of them. A tests::Service is given a
 * function that gets the request as raw text and returns the raw answer, so answers can be cut
 * short, empty or far too long. The tests look mostly at the Trouble, which must be the same
 * whichever system's client is built in. One test starts openssl instead, for a certificate that
 * nobody has vouched for.
 */
#include "runtime/http/client.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/system/service.h"
#include "tests/system/system.h"

namespace {

using http::Trouble;

/** What the client makes of this answer. */
http::Answer after(const std::string& answer) {
    // The Service is a temporary that lives to the end of the whole expression, so until send has
    // its answer.
    return http::send({tests::Service([&](const std::string&) { return answer; }).url()});
}

TEST(Http, SendsAndReadsWholeAnswers) {
    // Declared before the service, whose function writes to it, so that it outlives the service.
    std::string request;
    // Longer than the 16384 bytes that the Windows client reads at once, so the parts must be
    // joined properly.
    const std::string body = "{\"a\":\"ñ\"}" + std::string(100'000, ' ');
    const tests::Service service([&](const std::string& came) {
        request = came;
        return "HTTP/1.1 201 Created\r\nContent-Length: " + std::to_string(body.size()) + "\r\nX-Folio: 7\r\n\r\n" +
               body;
    });
    const http::Answer answer = http::send({service.url("/doc?n=1&a=%C3%B1"),
                                            "POST",
                                            std::string("a\0b", 3),
                                            {"Content-Type: text/x"},
                                            "tienda",
                                            "clave"});
    // Compared as a truth value, so a failure does not print 100,000 blanks.
    EXPECT_TRUE(answer.body == body);
    EXPECT_TRUE(answer.good()) << answer.detail;
    EXPECT_EQ(answer.status, 201);
    EXPECT_EQ(answer.headers.back(), "X-Folio: 7");
    EXPECT_EQ(request.substr(0, request.find('\r')), "POST /doc?n=1&a=%C3%B1 HTTP/1.1");
    EXPECT_NE(request.find("Content-Type: text/x\r\n"), std::string::npos);
    EXPECT_NE(request.find("Authorization: Basic dGllbmRhOmNsYXZl\r\n"), std::string::npos);
    // The 7 counts four bytes of line ends and three of the body. Without it the text would stop
    // at the zero byte, which must arrive like any other.
    EXPECT_TRUE(request.ends_with(std::string("\r\n\r\na\0b", 7)));
}

TEST(Http, AFailureIsNeverAnAnswer) {
    // A 500 is a whole answer without trouble; only its status keeps it from being good.
    EXPECT_FALSE(after("HTTP/1.1 500 No\r\nContent-Length: 0\r\n\r\n").good());
    EXPECT_EQ(after("HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhalf").trouble, Trouble::broken);
    EXPECT_EQ(after("").trouble, Trouble::broken);
    EXPECT_EQ(http::send({"http://127.0.0.1:" + std::to_string(tests::freePort())}).trouble, Trouble::noConnection);
    EXPECT_EQ(http::send({"file:///etc/hostname"}).trouble, Trouble::badRequest);
    // send refuses the line end itself, before anything is connected.
    EXPECT_EQ(http::send({"http://127.0.0.1/", "GET", "", {"A: b\r\nC: d"}}).trouble, Trouble::badRequest);
}

TEST(Http, AnAnswerWithoutEndIsGivenUp) {
    // 40 MiB against a longestAnswer of 32, with no length announced. What was read before giving
    // up stays in the body, so its size is checked as well.
    const http::Answer answer = after("HTTP/1.1 200 OK\r\n\r\n" + std::string(40 << 20, 'x'));
    EXPECT_EQ(answer.trouble, Trouble::broken);
    EXPECT_LT(answer.body.size(), 50u << 20);
    std::string headers;
    // 5000 headers, where mostHeaders allows 200.
    for (int i = 0; i < 5000; ++i) headers += "X-More: and more\r\n";
    EXPECT_EQ(after("HTTP/1.1 200 OK\r\n" + headers + "Content-Length: 0\r\n\r\n").trouble, Trouble::broken);
}

TEST(Http, ARedirectionIsNotFollowed) {
    EXPECT_EQ(after("HTTP/1.1 302 Found\r\nLocation: http://127.0.0.1:1/\r\nContent-Length: 0\r\n\r\n").status, 302);
}

TEST(Http, AServiceThatHangsIsLeft) {
    std::atomic<bool> stop = false;
    const tests::Service service(
        [&](const std::string& request) {
            // The flag is raised by the service itself, so the stop comes when the request is
            // already under way.
            stop = request.starts_with("GET /stop");
            return "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n";
        },
        std::chrono::seconds(2));
    http::Request request{service.url()};
    request.seconds = 1;
    EXPECT_EQ(http::send(request).trouble, Trouble::tooLate);
    // A new request has its 60 seconds again, so the time limit plays no part in this one.
    request = {.url = service.url("/stop"), .stop = &stop};
    EXPECT_FALSE(http::send(request).good());
}

TEST(Http, AStrangersCertificateIsRefused) {
    const tests::Folder folder;
    const std::string port = std::to_string(tests::freePort());
    // The certificate is signed with its own key but names the right address, so only the unknown
    // signer is left as a reason to refuse it.
    ASSERT_TRUE(tests::startScript(
        folder.path,
        "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 1 -subj /CN=127.0.0.1"
        " -addext subjectAltName=IP:127.0.0.1 -keyout key -out certificate\n"
        "timeout 30 openssl s_server -www -naccept 1 -key key -cert certificate -accept 127.0.0.1:" +
            port));
    http::Answer answer;
    // Making the key and starting the server take a while, so noConnection means to try again,
    // with pauses of 20 seconds in all. The answer starts without trouble, hence the i == 0 for
    // the first round.
    for (int i = 0; i < 400 && (i == 0 || answer.trouble == Trouble::noConnection); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        answer = http::send({"https://127.0.0.1:" + port});
    }
    EXPECT_EQ(answer.trouble, Trouble::notTrusted) << answer.detail;
}

}  // namespace
