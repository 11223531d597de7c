#include <thread>

#include "runtime/store/known_servers.h"
#include "runtime/store/tests/fixture.h"
#include "tests/system/sockets.h"
#include "tests/system/system.h"

using namespace qv;

namespace {

const std::string password = "su clave larga";

/**
 * Answers at a server's address and asks for the password: in clear, or encrypted for a key of its own. It keeps what the
 * program sends after its login, in which the password is only proved. In place of a method, "#" and a state refuse the
 * login because it is not encrypted.
 */
class FalseServer {
  public:
    explicit FalseServer(std::string method) {
        const Socket listener = listenOnLoopback(port_);
        thread_ = std::thread([this, listener, method = std::move(method)] {
            const Socket client = accept(listener, nullptr, nullptr);
            talk(client, method);
            closesocket(client);
            closesocket(listener);
        });
    }
    ~FalseServer() { end(); }

    /** Lets a station connect that knows this server by a certificate, or by none. Answers what it is told. */
    std::string connect(const std::string& fingerprint) const {
        const Server server{"127.0.0.1", "", "tienda", password, "MariaDB Unicode", std::to_string(port_)};
        knowServer(server, fingerprint);
        std::string text;
        EXPECT_EQ(failureOf([&] { openServer(server); }, &text), Fail::denied);
        return text;
    }
    /** The password itself, or a block that only the owner of the key can read. */
    bool gotPassword() {
        end();
        return got_.find(password) != std::string::npos || got_.size() > 250;
    }

  private:
    void end() {
        if (thread_.joinable()) thread_.join();
    }

    static void send(Socket client, int number, const std::string& text) {
        std::string packet{static_cast<char>(text.size()), static_cast<char>(text.size() >> 8), 0,
                           static_cast<char>(number)};
        packet += text;
        ::send(client, packet.data(), static_cast<int>(packet.size()), quietly);
    }
    static std::string receive(Socket client) {
        char buffer[4096];
        const auto size = recv(client, buffer, sizeof buffer, 0);
        return size > 4 ? std::string(buffer + 4, static_cast<std::size_t>(size) - 4) : "";
    }

    void talk(Socket client, const std::string& method) {
        using namespace std::string_literals;
        send(client, 0,
             "\x0a"
             "10.11.6-MariaDB\0\x01\0\0\0"
             "abcdefgh\0\x0f\xa2\x2d\x02\0\x0a\0\x15\0\0\0\0\0\0\0\0\0\0"
             "abcdefghijkl\0mysql_native_password\0"s);
        if (receive(client).empty()) return;
        if (method.starts_with('#'))
            return send(client, 2, "\xff\x57\x0c" + method + "Insecure connections are refused");
        send(client, 2, "\xfe" + method + "\0abcdefghijklmnopqrst\0"s);
        got_ = receive(client);
        if (got_.empty() || method != "caching_sha2_password") return;
        send(client, 4, "\x01\x04");  // this account has to log in anew
        if (receive(client) != "\x02") return;
        send(client, 6, "\x01" + std::string(publicKey));
        got_ = receive(client);
    }

    static constexpr const char* publicKey = R"(-----BEGIN PUBLIC KEY-----
MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAo21cqMFbB6V11y5SkO46
jtV7NzWZePwnKcJhg2xy+OmSR5WNVDQlanV4jQGLnuRewFtpD+Eo4VKLbRsUQ7mU
unf89UkiiwBoi4rb+MD23MpQMYBtYd/s4KfzFL5Miqh7o2NOkzf/dM99J0F9XEEG
vgv1F4YnKxDp3tI4UDTyCtxTMiezX7Rd2Yo5d/efesk/RfUl1I9M0ffJ12Ed2ptr
55i5qckKJHhtUfw7yTRyQQMVnIJlLnqHTSB6s6nUaLW2DMmwtxoBZccljJAsqDtJ
DKxqWueyW/mFHIvCDmEk+veESVcgoAwTfdkKGfpSS+iVGGNtTINm/wP3TbtDBeDm
VwIDAQAB
-----END PUBLIC KEY-----
)";

    int port_ = 0;
    std::string got_;
    std::thread thread_;
};

}  // namespace

TEST(FalseServer, NeverGetsThePassword) {
    tests::onlyOnLinux("MariaDB's driver has all login methods built in there");
    for (const char* method : {"mysql_clear_password", "caching_sha2_password"}) {
        SCOPED_TRACE(method);
        FalseServer unknown(method), posing(method);
        EXPECT_NE(unknown.connect("").find("Escriba en «certificado»"), std::string::npos);
        EXPECT_FALSE(unknown.gotPassword());
        EXPECT_NE(posing.connect("f94fd31fbd98729458d7b6cf175a79c8859f9405").find("se hace pasar por él"),
                  std::string::npos);
        EXPECT_FALSE(posing.gotPassword());
    }
}

TEST(FalseServer, ThatWantsEncryptionMissesTheFingerprint) {
    for (const char* state : {"#08004", "#HY000"}) {  // as MariaDB and MySQL refuse
        const std::string told = FalseServer(state).connect("");
        EXPECT_NE(told.find("solo acepta conexiones cifradas. Escriba en «certificado»"), std::string::npos) << told;
    }
}
