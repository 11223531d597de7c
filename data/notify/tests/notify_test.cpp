/*
 * Tests the notifications and text messages against small HTTP services that run inside the test
 * program. Service records each request and answers through a function given by the test, which
 * can thus play a healthy, broken, slow or silent server. The fixture sets up a user and the
 * service's parameters, and use() points them at the port of the running service. As requests
 * arrive on other threads, the tests wait for a number of them before they look at the contents.
 */
#include "data/notify/notify.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <functional>

#include "data/company/session.h"
#include "data/notify/messages.h"
#include "data/notify/service.h"
#include "data/tables/secusudnotify.h"
#include "data/users/tests/shop.h"
#include "tests/system/service.h"

namespace shop {

namespace {

using Clock = std::chrono::steady_clock;

/** A service that answers each request as it is told, and keeps what came. */
class Service {
  public:
    using Answer = std::function<std::string(const std::string& operation)>;  // "" = none at all
    explicit Service(Answer answer) : answer_(std::move(answer)) {}
    /** "operation body" of each request, once there are so many. */
    std::vector<std::string> requests(std::size_t count) {
        // At most 500 waits of 10 ms, about five seconds. Then it returns what there is, so that a
        // missing request fails the test's own check instead of hanging it.
        for (int i = 0; i < 500; ++i) {
            {
                const std::lock_guard guard(lock_);
                if (came_.size() >= count) return came_;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return came_;
    }
    std::int32_t port() const { return network_.port(); }

  private:
    std::string serve(const std::string& text) {
        // The text begins with "POST /", six characters, so "POST /initSession HTTP/1.1" gives
        // "initSession".
        const std::string operation = text.substr(6, text.find(' ', 6) - 6);
        {
            const std::lock_guard guard(lock_);
            came_.push_back(operation + " " + text.substr(text.find("\r\n\r\n") + 4));
        }
        // Called after the lock is released: an answer may take long, and requests() must be able
        // to read meanwhile.
        const std::string body = answer_(operation);
        return body.empty() ? body : tests::httpAnswer(body);
    }

    Answer answer_;
    std::mutex lock_;
    std::vector<std::string> came_;
    // Declared last, so that it starts after the members that serve() uses and ends before them.
    tests::Service network_{[this](const std::string& text) { return serve(text); }};
};

std::string good(const std::string& operation) {
    return operation == "initSession" ? R"({"status": 0, "token": "T-1"})" : R"({"status": 0})";
}

class Notifications : public Shop {
  protected:
    Notifications() : Shop({&SecUsuNotify::description(), &SecUsuDNotify::description()}) {
        glo->coduser = "ANA";
        dct->activarveltovigral = true;
        par.activarveltovigral = true;
        par.idveltovigral = 7;
        par.hostnotify = "http://127.0.0.1";
    }
    ~Notifications() override {
        closeNotifications();
        dct->activarveltovigral = false;
    }
    void use(const Service& service) {
        par.puertonotify = service.port();
        openNotifications(par);
    }
    ParameML par;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, Notifications, testing::Values(qv::Dialect::sqlite));

TEST_P(Notifications, GoInOrderToWhomTheyConcern) {
    // The limit also serves as the user's number at the service, so "user": 100 in a request means
    // ANA. A sale of 500 exceeds her 100 but not the 500 of LUIS, which leaves three requests: the
    // session, the credit limit and one sale.
    for (const auto& [code, maximum] : {std::pair{"ANA", 100}, {"LUIS", 500}}) {
        SecUsuNotify secn;
        secn.coduser = code;
        secn.nroregistro = maximum;
        qv::insert(secn);
        SecUsuDNotify secd;
        secd.coduser = code;
        secd.tipomodulo = "VENTAS";
        secd.nrosuscripcion = 60;
        secd.por_mas_menos = 1;
        secd.montoavalidar = qv::Decimal<2, 17>(maximum);
        qv::insert(secd);
    }
    Service service(good);
    use(service);
    // The name looks like a placeholder on purpose: a value that was filled in must not be
    // replaced in its turn.
    notify(Event::creditLimit, {{"code", "C-1"}, {"name", "{code}"}, {"old", "0"}, {"new", "50.5"}});
    notifyAbove(Event::saleAboveMaximum, qv::Number::of("500"), {{"document", "41"}, {"code", "C-1"}});
    const auto came = service.requests(3);
    ASSERT_EQ(came.size(), 3);
    EXPECT_EQ(came[0], R"(initSession {"installation": 7})");
    EXPECT_TRUE(
        came[1].starts_with(R"(sendNotifyToSubscribers {"event": 2, "media": "1|2|3", "title": "Notificación)"));
    EXPECT_NE(came[1].find("código C-1, nombre {code}, límite anterior 0nuevo límite 50.5. Usuario: ANA Fecha: "),
              std::string::npos);
    EXPECT_NE(came[2].find("monto de la venta 500, monto máximo 100."), std::string::npos) << "500 is not above 500";
    EXPECT_NE(came[2].find(R"("user": 100, "token": "T-1")"), std::string::npos);
    closeNotifications();
    EXPECT_EQ(notificationTrouble(), "");
}

TEST_P(Notifications, AServiceInTroubleIsNotNoticedButOnce) {
    // Atomic, because the service reads it on its own thread while the test changes it.
    std::atomic<bool> well = false;
    Service service([&](const std::string& operation) { return well ? good(operation) : "<html>"; });
    use(service);
    const auto start = Clock::now();
    for (int i = 0; i < 99; ++i) notify(Event::payee, {{"document", std::to_string(i)}});
    // Adding must not wait for the network, whatever state the service is in.
    EXPECT_LT(Clock::now() - start, std::chrono::milliseconds(200));
    std::string trouble;
    for (int i = 0; i < 500 && (trouble = notificationTrouble()).empty(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // "<html>" is no JSON, so the session fails with nonsense, -4.
    EXPECT_EQ(trouble, "-4");
    // One request has come already, so this returns at once with the number so far.
    const std::size_t tried = service.requests(1).size();
    notify(Event::payee, {{"document", "99"}});
    service.requests(tried + 1);
    // The request has arrived, but the queue still has to receive the answer and deal with the
    // failure.
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_EQ(notificationTrouble(), "") << "it tried again, and said no more";
    const std::size_t before = service.requests(1).size();
    well = true;
    notify(Event::payee, {{"document", "100"}});
    // Numbers 0 to 100 make 101 notifications, and the session is one more: 102. All fit in the
    // queue, which holds 200, so none was dropped.
    const auto came = service.requests(before + 102);  // the session, and all that waited
    ASSERT_GE(came.size(), before + 102);
    // The last 101 requests are the notifications, and number 0 must still be the first of them.
    EXPECT_NE(came[came.size() - 101].find("número 0,"), std::string::npos);
    EXPECT_NE(came.back().find("número 100,"), std::string::npos);
}

TEST_P(Notifications, TheLastOnesGoBeforeTheProgramEnds) {
    Service service([](const std::string& operation) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        return good(operation);
    });
    use(service);
    for (int i = 0; i < 3; ++i) notify(Event::payee, {});
    // Makes sure that the thread is at work when the queue is closed.
    service.requests(1);
    closeNotifications();
    // The session and three notifications, at 50 ms each, need about 200 ms of the two seconds
    // that close() grants.
    EXPECT_EQ(service.requests(1).size(), 4);
}

TEST_P(Notifications, AServiceThatNeverAnswersDoesNotKeepTheProgramFromEnding) {
    std::atomic<bool> stop = false;
    Service service([&](const std::string&) {
        while (!stop) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return "";
    });
    use(service);
    notify(Event::payee, {});
    service.requests(1);
    const auto start = Clock::now();
    closeNotifications();
    // close() waits two seconds, then its stop flag has to break off the request, which could
    // otherwise last up to 15 seconds.
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(5));
    // Lets the handler leave its loop, so that the service can end.
    stop = true;
}

TEST_P(Notifications, TextMessagesTellWhetherTheyWereSent) {
    // The bar separates the fields, so one inside a value becomes a space: "cla|ve" arrives as
    // "cla ve". Spaces at the end of the message go, and prefix and number are joined.
    const std::string payload = smsPayload({"tienda", "cla|ve"}, "Hola, señora | Ana  ", "414", "5551234");
    EXPECT_EQ(payload, " | | |tienda|cla ve|Hola, señora   Ana|4145551234|");
    EXPECT_FALSE(canSendMessages());
    Service service([](const std::string&) { return "ok"; });
    settings(("ServidorSMS=http://127.0.0.1:" + std::to_string(service.port()) + "/sms\r\n").c_str());
    EXPECT_TRUE(canSendMessages());
    EXPECT_EQ(sendSMSTxt(payload).why(), "");
    // The ñ arrives as the single byte F1, not as the two bytes it has in UTF-8. The first space
    // stands between operation and body, the second begins the body.
    EXPECT_EQ(service.requests(1).at(0), "sms  | | |tienda|cla ve|Hola, se\xF1ora   Ana|4145551234|");
    settings("ServidorSMS=http://127.0.0.1:1/\r\n");
    EXPECT_NE(sendSMSTxt(payload).why(), "");
}

TEST_P(Notifications, AnAccountsPasswordTravelsInTheClearOnlyWhereTheAddressSaysSo) {
    std::atomic<bool> seen = false;
    tests::Service service([&](const std::string& request) {
        if (request.find("secreta") != std::string::npos) seen = true;
        return tests::httpAnswer("ok");
    });
    // No scheme is given, so the client speaks https to a service that knows only plain HTTP. The
    // sending has to fail, and the password must not have been readable on the way.
    settings(("ServidorSMS=127.0.0.1:" + std::to_string(service.port()) + "/sms\r\n").c_str());
    EXPECT_NE(sendSMSTxt(smsPayload({"tienda", "secreta"}, "Hola", "414", "5551234")).why(), "");
    EXPECT_FALSE(seen);
    EXPECT_EQ((NotifyServer{"avisos.test/quorvis/", 8443}.url("addUser")), "https://avisos.test:8443/quorvis/addUser");
}

TEST_P(Notifications, AnAnswerWithoutWhatWasAskedForIsNoSuccess) {
    std::atomic<bool> whole = false;
    Service service([&](const std::string&) {
        return whole ? R"({"status": 0, "installation": 9, "token": "T", "user": 3})" : R"({"status": 0})";
    });
    dct->hostnotify = par.hostnotify;
    dct->puertonotify = par.puertonotify = service.port();
    SecUsuNotify secn;
    // First the answer holds nothing but status 0, and each call must turn that into -4. Then it
    // is whole, and the numbers 9 and 3 are taken from it.
    for (const int status : {-4, 0}) {
        whole = status == 0;
        EXPECT_EQ(notifications::registerApp(par), status);
        EXPECT_EQ(notifications::addUser(secn, "1|5"), status);
        EXPECT_EQ(notifications::initSession(par), status);
    }
    EXPECT_EQ(par.idveltovigral, 9);
    EXPECT_EQ(secn.nroregistro, 3);
}

}  // namespace shop
