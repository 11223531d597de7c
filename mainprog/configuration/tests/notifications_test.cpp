/*
 * Tests the registration of the shop, its users and their subscriptions with a notification
 * service that runs inside the test. That service records each request and answers with whatever
 * status the test has set, so refusals and silence can be played. Requests arrive on another
 * thread; the recorded text is therefore shared under a mutex, and tests wait for it with
 * received(). The tests look at the windows, the stored rows and the requests together.
 */
#include <atomic>
#include <mutex>
#include <thread>

#include "data/notify/notify.h"
#include "data/notify/session.h"
#include "mainprog/configuration/tests/configured_shop.h"
#include "mainprog/notifications/recipients.h"
#include "runtime/print/preview/paint.h"
#include "runtime/print/report.h"
#include "tests/system/service.h"

using namespace ui;

namespace shop::mainprog {

namespace {

class Recipients : public ConfiguredShop {
  protected:
    // Provides one user, who has a password of her own, and two events that can be subscribed to.
    // Nobody is a recipient yet.
    Recipients() {
        SecUsuML sec;
        sec.prime();
        sec.coduser = "ANA", sec.descrip = "Ana Quintero", sec.clave = "SUYA";
        sec.zommrptdefault = 100;
        qv::insert(sec);
        for (const auto& [module, number, text] :
             {std::tuple("TABLAS", 2, "Límite de crédito"), {"VENTAS", 60, "Venta grande"}}) {
            SecUsuBNotify secb;
            secb.tipomodulo = module, secb.nrosuscripcion = number, secb.eventosuscripcion = text;
            qv::insert(secb);
        }
    }
    // The session is held outside the fixture and would otherwise reach into the next test.
    ~Recipients() override { notifications::endSession(); }

    void registerShop() {
        setCompany([&](ParameML& par) {
            par.activarveltovigral = true;
            par.hostnotify = "http://127.0.0.1", par.puertonotify = service.port(), par.idveltovigral = 7;
        });
        loadCompany();
        // The same token that the service gives in its answers.
        dct->tokenveltovigral = "T-1";
    }
    static SecUsuNotify recipient(const char* code = "ANA") {
        SecUsuNotify secn;
        secn.coduser = code;
        qv::get(secn);
        return secn;
    }
    /** A recipient with number 33 at the service, subscribed to the events from 1 to `events`. */
    static void addRegistered(const char* code, int events) {
        SecUsuNotify secn;
        secn.coduser = code, secn.nroregistro = 33;
        qv::insert(secn);
        for (int number = 1; number <= events; ++number) {
            SecUsuDNotify secd;
            secd.coduser = code, secd.tipomodulo = "TABLAS", secd.nrosuscripcion = number;
            secd.eventosuscripcion = "Evento de " + std::string(code);
            qv::insert(secd);
        }
    }
    /** All requests so far, once one of them holds the text. */
    testing::AssertionResult received(const std::string& text) {
        // Tries for about five seconds, 500 times 10 ms. The guard belongs to the loop's body and
        // is released before the pause, so the service can take the lock and add its request
        // meanwhile.
        for (int i = 0;; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
            const std::lock_guard guard(lock);
            if (has(requests, text) || i == 500) return has(requests, text);
        }
    }

    // Lock, text and status must stay declared before the service: members are destroyed in
    // reverse order, so the handler's thread ends before what it uses is gone.
    std::mutex lock;
    std::string requests;
    std::atomic<int> status = 0;
    tests::Service service{[this](const std::string& request) {
        const std::lock_guard guard(lock);
        requests += request;
        // One answer serves all requests: it holds the installation, the token and the user's
        // number together, and the status decides between success and refusal.
        return tests::httpAnswer(R"({"installation": 7, "token": "T-1", "user": 33, "status": )" +
                                 std::to_string(status) + "}");
    }};
};
ON_SQLITE(Recipients);

}  // namespace

// The service knows the shop as soon as it has registered it, so number and port must be stored
// even though the window is cancelled; the name typed beside them is dropped.
TEST_P(Recipients, ARegistrationOutlastsCancelling) {
    EXPECT_FALSE(use(UpdateParameML, [&](User& u) {
        u.type("Otra\n");
        openTab(u, 'V');
        u.press(key::Space);
        u.click("Registrar aplicación");
        told(u, "No indicó la información del host.");
        u.type("http://127.0.0.1\t" + std::to_string(service.port()) + "\t");
        // Any status but 0 is shown as an error and leaves the window ready for another try.
        status = 12;
        u.click("Registrar aplicación");
        told(u, "Ocurrió un error al intentar registrar la aplicación. Error: 12");
        status = 0;
        u.click("Registrar aplicación");
        u.answer("Sí");
        EXPECT_TRUE(u.shows("ID sesión: hay una abierta"));
        u.click("Cancelar");
    }));
    EXPECT_EQ(company().idveltovigral, 7);
    EXPECT_EQ(company().puertonotify, service.port());
    EXPECT_EQ(company().nombre, "Comercial Andina");

    EXPECT_TRUE(use(UpdateParameML, [&](User& u) {
        openTab(u, 'V');
        u.press(key::Space);
        u.click("Limpiar");
        // The session ends with the click itself, before the window is accepted.
        EXPECT_FALSE(notifications::hasSession());
        u.click("Aceptar");
    }));
    EXPECT_EQ(company().idveltovigral, 0);
}

// Follows one user from the list of users to a delivered event, through three windows opened one
// inside the other.
TEST_P(Recipients, AUserSubscribesIsRegisteredAndIsTold) {
    registerShop();
    notifications::endSession();
    EXPECT_TRUE(use(UpdateParameML, [](User& u) { u.click("Aceptar"); })) << "which opens the session";
    EXPECT_TRUE(received("/initSession"));
    // The service records the request before its answer has been taken in, so the session needs a
    // wait of its own.
    for (int i = 0; i < 500 && !notifications::hasSession(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    use(UpdateParameML, [&](User& u) {
        openTab(u, 'V');
        u.drag("Ana Quintero", 1, 2);
        u.press(key::Alt + 'U');
        EXPECT_EQ(u.rows(2), 1);
        // Her password "SUYA" must not be copied to the recipient; another one is entered below.
        EXPECT_EQ(recipient().clave, "");
        u.click("Modificar");
        u.click("Registrar Usuario");
        told(u, "El usuario no posee suscripciones a ningún tipo de notificación.|No se puede registrar");
        enter(u, "Clave:", "OTRA");
        u.drag("Límite de crédito", 1, 2);
        u.click("Ventas");
        u.press(key::Alt + 'S');
        // The second press must not subscribe her twice: the list holds two rows, one dragged and
        // one added by key.
        u.press(key::Alt + 'S');
        EXPECT_EQ(u.rows(2), 2);
        u.screen(1366, 768);
        u.shot("configuration-recipient.png");
        u.click("Modificar");
        u.click("Por más de");
        enter(u, "Cantidad o monto:", "1000");
        u.shot("configuration-subscription.png");
        u.click("Aceptar");
        u.click("Registrar Usuario");
        // Both windows are cancelled, yet the registration stays, as the number 33 below shows.
        u.click("Cancelar");
        u.click("Cancelar");
    });
    // The profile joins the numbers of the subscriptions with a bar, here 2 and 60, and carries
    // the password typed in the window.
    EXPECT_TRUE(received(R"("password": "OTRA", "mail": "", "phone": "", "profile": "2|60")"));
    EXPECT_EQ(recipient().nroregistro, 33);
    // Just above the limit of 1000 that was entered for this subscription, so it has to be sent.
    notifyAbove(Event::saleAboveMaximum, 1001, {{"document", "41"}});
    EXPECT_TRUE(received("/sendNotifyToUser"));
}

// A subscription needs its recipient's row. Adding the first one therefore stores the new
// recipient, after which his code can no longer be changed.
TEST_P(Recipients, ANewOneIsStoredBeforeHisFirstSubscription) {
    addRegistered("ANA", 1);
    SecUsuNotify secn;
    play([&] { Update_USU_NotiFy(Request::Insert, secn, company()); },
         [&](User& u) {
             u.press(key::Alt + 'S');
             told(u, "Indique primero el usuario.");
             u.type("ANA\t");
             told(u, "Ese usuario ya es destinatario.");
             EXPECT_EQ(u.rows(2), 0);
             u.type("LUIS");
             u.press(key::Alt + 'S');
             EXPECT_FALSE(u.enabled("Usuario:"));
             u.click("Registrar Usuario");
             // The shop was not registered in this test, so the refusal comes without a request to
             // the service.
             told(u, "Velto Vigral no activado");
             EXPECT_EQ(u.message(), "");
             u.click("Cancelar");
         });
    EXPECT_EQ(notifications::profileOf(recipient("LUIS")), "2");
    EXPECT_NE(recipient("LUIS").rid, 0);
    EXPECT_EQ(requests, "");
}

TEST_P(Recipients, AServiceThatHangsGivesOneMessageAndLosesNothing) {
    registerShop();
    addRegistered("ANA", 2);
    SecUsuNotify secn = recipient();
    // The handler needs this lock to answer, so the service stays silent until the test ends.
    // received() must not be called here, as it would wait for the same mutex.
    const std::lock_guard keepsTheServiceFromAnswering(lock);
    play([&] { Update_USU_NotiFy(Request::Change, secn, company()); },
         [&](User& u) {
             u.click("Actualizar notificaciones");
             EXPECT_TRUE(has(u.message(), "No se registraron"));
             u.answer("Aceptar");
             EXPECT_EQ(u.message(), "");
             u.click("Cancelar");
         });
    // The earlier registration and both subscriptions must outlive the failed update.
    EXPECT_EQ(recipient().nroregistro, 33);
    EXPECT_EQ(notifications::profileOf(recipient()), "1|2");
}

TEST_P(Recipients, ALongProfileIsSentWhole) {
    registerShop();
    addRegistered("ANA", 50);
    SecUsuNotify secn = recipient();
    play([&] { EXPECT_TRUE(Update_USU_NotiFy(Request::Change, secn, company())); },
         [&](User& u) {
             // A refusal first, then success in the same window: the user can try again without
             // opening it anew.
             status = 5;
             u.click("Actualizar notificaciones");
             EXPECT_TRUE(has(u.message(), "Error: 5|No se registraron"));
             u.answer("Aceptar");
             status = 0;
             u.click("Actualizar notificaciones");
             told(u, "Proceso de actualización de profile del usuario, culminado con exito.");
         });
    // The closing quote after 50 shows that the end of the list was not cut off.
    EXPECT_TRUE(received("|48|49|50\""));
}

TEST_P(Recipients, TheServiceIsAskedBeforeOneIsRemoved) {
    registerShop();
    addRegistered("ANA", 2);
    addRegistered("LUIS", 1);
    // Reads the recipient anew after the script; a rid of 0 means that the row is gone.
    const auto remove = [](Hook<void(User&)> script) {
        SecUsuNotify secn = recipient();
        play([&] { removeRecipient(secn, company()); }, std::move(script));
        return recipient().rid == 0;
    };
    // A token of "0" counts as no session, and the removal stops before any question.
    dct->tokenveltovigral = "0";
    EXPECT_FALSE(remove([](User& u) {
        told(u, "Velto Vigral sin inicio de sesión, no se puede proceder a eliminar el destinatario");
    }));
    dct->tokenveltovigral = "T-1";
    status = 9;
    EXPECT_FALSE(remove([](User& u) {
        EXPECT_TRUE(has(u.message(), "Error: 9"));
        EXPECT_EQ(u.focus(), "No");
        u.answer("No");
    }));
    // The service still answers with status 9. The user's "Sí" removes the recipient nevertheless,
    // while "No" above kept her.
    EXPECT_TRUE(remove([](User& u) { u.answer("Sí"); }));
    // Her subscriptions go with her; those of LUIS must stay.
    EXPECT_EQ(notifications::profileOf(recipient()), "");
    EXPECT_EQ(notifications::profileOf(recipient("LUIS")), "1");
}

TEST_P(Recipients, BothListsPrint) {
    // Takes the place of the printer: keeps the text of the first page for the checks and saves
    // its picture.
    struct Paper : print::Output {
        void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
            text = (*pages)[0].texts;
            std::ofstream(host::programFolder() / "lista.png", std::ios::binary) << print::png(*pages, 0, 90);
        }
        std::string text;
    };
    addRegistered("ANA", 2);
    addRegistered("LUIS", 1);
    const auto paper = std::make_shared<Paper>();
    // The usual output is shared by the whole program, so it is put back at the end for the tests
    // that follow.
    const auto usual = std::exchange(print::Output::usual, paper);
    Imp_Notificaciones_Base();
    EXPECT_TRUE(has(paper->text, "Venta grande"));
    Imp_Notificaciones_Usuario("ANA");
    EXPECT_TRUE(has(paper->text, "Evento de ANA"));
    EXPECT_FALSE(has(paper->text, "Evento de LUIS"));
    print::Output::usual = usual;
}

}  // namespace shop::mainprog
