/*
 * Plays sign-ins with scripted keys and clicks, and checks the messages, the focus and what the
 * database holds afterwards. The fixture starts with ANA, whose password and secret answer are
 * still plain, so her first right sign-in also turns them into hashes. signIn runs Login under a
 * script and requires that a user is in the session exactly when Login succeeded. The last tests
 * go further: random input, sign-ins beside another thread that draws numbers, and a server that
 * stops halfway.
 */
#include "data/users/login.h"

#include <atomic>
#include <numeric>
#include <random>
#include <thread>

#include "data/company/numbers.h"
#include "data/tables/vwnomsec.h"
#include "data/tables/zqconusu.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "data/users/tests/shop.h"
#include "runtime/store/table_hooks.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop {

namespace {

class SigningIn : public Shop {
  protected:
    SigningIn() : Shop({&VwNomSec::description(), &ZQCONUSU::description()}) {
        SecUsuML sec = administrator("ANA");
        // Written straight into the fields and not through setPassword, as an older version would
        // have left them.
        sec.clave = "Secreta";
        sec.accpre = "¿Perro?";
        sec.accres = "Fido";
        qv::insert(sec);
    }
    static SecUsuML stored(const char* code = "ANA") {
        SecUsuML sec;
        EXPECT_TRUE(findUser(code, sec));
        return sec;
    }
    static bool signIn(Hook<void(User&)> script, SignIn how = {}) {
        bool in = false;
        SecUsuML sec;
        play([&] { in = Login(sec, how); }, std::move(script));
        EXPECT_EQ(in, !glo->coduser.empty()) << "rights are there only after the password";
        return in;
    }
};

}  // namespace

ON_EACH_DATABASE(SigningIn);

TEST_P(SigningIn, ByKeyboardAlone) {
    std::string typed;
    EXPECT_TRUE(signIn(
        [](User& u) {
            EXPECT_EQ(u.title(), "Comercial Andina, C.A.");
            u.shot("login-portal.png");
            // The first Enter leaves the code, the second checks the password, and the third
            // presses the button that then has the focus.
            u.type("ana\nsecreta\n\n");
        },
        {.portal = true, .password = &typed}));
    EXPECT_EQ(glo->coduser, "ANA") << "as it is stored, so that one user is not two";
    EXPECT_TRUE(dct->modifprecios);
    EXPECT_EQ(typed, "secreta");
    const SecUsuML sec = stored();
    EXPECT_TRUE(sec.clave.empty() && sec.accres.empty()) << "an old database no longer holds what was plain";
    forgetUser();
    // Only the hash is left by now, so this sign-in tests the comparison with it, where the one
    // before tested the plain text.
    EXPECT_TRUE(signIn([](User& u) { u.type("ANA\nSECRETA\n\n"); }));
}

TEST_P(SigningIn, SaysWhatIsWrong) {
    EXPECT_FALSE(signIn([](User& u) {
        const auto told = [&](const char* text, const char* focus) {
            EXPECT_EQ(u.message(), text);
            u.answer("Aceptar");
            EXPECT_EQ(u.focus(), focus);
        };
        u.type("OTRA\n");
        told(" Ud. no está registrado como usuario.", "Usuario:");
        u.type("ANA\n\n");
        told("No ha indicado la clave.", "Clave:");
        EXPECT_TRUE(u.shows("¿ Olvidó su clave ?"));
        // Four wrong passwords here and one more below make the five that end the sign-in. The
        // empty one before them does not count, and going back to the code does not start the
        // count again.
        for (int i = 0; i < 4; ++i) {
            u.type("nada\n");
            told("Clave desconocida", "Clave:");
        }
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Usuario:");
        u.type("ANA\nnada\n");
        EXPECT_EQ(u.message(), "Clave desconocida");
        u.answer("Aceptar");
        EXPECT_EQ(u.message(), " Número de intentos excedido. Cancelando programa....");
        u.answer("Aceptar");
    }));
}

TEST_P(SigningIn, AnExpiredPasswordIsPostponedOrChanged) {
    SecUsuML sec = stored();
    sec.vence = true;
    sec.diasvence = 30;
    // Exactly as many days ago as the password is good for: with 30 days it has expired on the
    // thirtieth day, not the day after.
    sec.fecclave.day = qv::Date::today().day - 30;
    // The answer "No" below brings this to five, which is the last postponement there is.
    sec.contadorvence = 4;
    qv::update(sec);
    EXPECT_TRUE(signIn([](User& u) {
        u.type("ANA\nSECRETA\n\n");
        EXPECT_EQ(u.message(), "Su clave de acceso al sistema ha expirado.|Desea Ud. cambiarla ahora.");
        u.answer("No");
    }));
    EXPECT_EQ(stored().contadorvence, 5);
    forgetUser();
    EXPECT_TRUE(signIn([](User& u) {
        u.type("ANA\nSECRETA\n\n");
        u.answer("No");
        EXPECT_EQ(u.focus(), "Aceptar") << "nobody is let in for the sixth time";
        // Refusing left the window open with the user still typed in, so one key brings the
        // question back.
        u.press(key::Enter);
        u.answer("Sí");
        EXPECT_EQ(u.title(), "Cambio de Clave de Acceso");
        // Three letters are below the least of four, the next try has fourteen where eight are
        // allowed, and the third differs from its repetition. Each refusal leaves the window open
        // for another try.
        u.type("abc\n");
        EXPECT_EQ(u.message(), "La clave debe contener mínimo (4) caracteres.");
        u.answer("Aceptar");
        u.type("demasiadolarga\n");
        EXPECT_EQ(u.message(), "La clave debe contener máximo (8) caracteres.");
        u.answer("Aceptar");
        u.type("nueva\notra\n");
        EXPECT_EQ(u.message(), "Diferencia entre las claves.|Intentelo de nuevo.");
        u.answer("Aceptar");
        u.type("nueva\nnueva\n");
        u.click("Aceptar");
    }));
    sec = stored();
    // Typed in small letters and compared in capitals: letter case does not count in a password.
    EXPECT_TRUE(passwordIs(sec, "NUEVA"));
    EXPECT_EQ(sec.contadorvence, 0);
    EXPECT_EQ(sec.fecclave, qv::Date::today());
}

TEST_P(SigningIn, AForgottenPasswordIsReplacedByTheRightAnswer) {
    EXPECT_TRUE(signIn([](User& u) {
        u.type("ANA\n");
        u.click("¿ Olvidó su clave ?");
        EXPECT_EQ(u.title(), "Recordatorio clave de acceso");
        // Unlike the password, the answer is compared with its letter case, so "fido" is wrong
        // where "Fido" is stored.
        u.type("fido");
        u.click("Aceptar");
        EXPECT_EQ(u.message(), "Su respuesta no es correcta.");
        u.answer("Aceptar");
        u.type("Fido");
        u.click("Aceptar");
        EXPECT_EQ(u.title(), "Cambio de Clave de Acceso") << "the old one is shown to nobody";
        u.type("1234\n1234\n");
        u.click("Aceptar");
    }));
    EXPECT_TRUE(passwordIs(stored(), "1234"));
    forgetUser();
    EXPECT_FALSE(signIn([](User& u) {
        u.type("ANA\n");
        u.click("¿ Olvidó su clave ?");
        // Wrong answers have the same limit as wrong passwords: the fifth ends the sign-in with
        // the same message.
        for (int i = 0; i < 5; ++i) {
            u.type("Rex");
            u.click("Aceptar");
            u.answer("Aceptar");
        }
        EXPECT_EQ(u.message(), " Número de intentos excedido. Cancelando programa....");
        u.answer("Aceptar");
    }));
}

TEST_P(SigningIn, TheFirstPasswordIsAskedToGo) {
    SecUsuML first = administrator("KOVA");
    first.clave = "KOVA";
    qv::insert(first);
    EXPECT_TRUE(signIn([](User& u) {
        u.type("ANA\nSECRETA\n\n");
        EXPECT_EQ(u.message(),
                  "La clave del usuario KOVA es todavía la inicial, que todos conocen.|Indique una nueva.");
        u.answer("Aceptar");
        // Cancelling leaves the password of KOVA as it is, and ANA gets in all the same: for her
        // it is only a request.
        u.click("Cancelar");
    }));
    forgetUser();
    EXPECT_TRUE(signIn([](User& u) {
        u.type("KOVA\nKOVA\n\n");
        u.answer("Aceptar");
        u.type("otra\notra\n");
        u.click("Aceptar");
    }));
    EXPECT_EQ(glo->coduser, "KOVA");
    EXPECT_TRUE(passwordIs(stored("KOVA"), "OTRA"));
    forgetUser();
    // The script answers no message this time, so the sign-in succeeds only if the question about
    // KOVA no longer comes up.
    EXPECT_TRUE(signIn([](User& u) { u.type("ANA\nSECRETA\n\n"); }));
}

TEST_P(SigningIn, WritesNothingOfTheCompanyButWhatIsMissing) {
    ParameML par;
    par.control = 1;
    qv::get(par);
    // Zero counts as missing, so the sign-in has something to write: it must put 3 in its place.
    par.precioventad = 0;
    qv::update(par);
    EXPECT_TRUE(signIn(
        [&](User& u) {
            par.nombre = "Otro nombre";  // meanwhile, at another station
            // Login is already running at this point. If it stored a whole row that it had read at
            // its start, the old name would come back.
            qv::reread(par);
            par.nombre = "Otro nombre";
            qv::update(par);
            u.type("ANA\nSECRETA\n\n");
        },
        {.portal = true}));
    qv::reread(par);
    EXPECT_EQ(par.nombre, "Otro nombre");
    EXPECT_EQ(par.precioventad, 3);
}

TEST_P(SigningIn, PutsTheOutsideProgramsRight) {
    // With both paths set, the sign-in also writes the rows of the outside programs, which do not
    // exist yet.
    settings("RutaDatosNomina=C:\\Nomina\r\nRutaDatosContabilidad=C:\\Contab\r\n");
    EXPECT_TRUE(signIn([](User& u) { u.type("ANA\nSecreta\n\n"); }));
    VwNomSec sec1;
    sec1.coduser = "ANA";
    ASSERT_TRUE(qv::get(sec1));
    // The outside row holds the password in capitals, however it was typed.
    EXPECT_EQ(sec1.clave, "SECRETA");
    ZQCONUSU pwd;
    pwd.codusu = "ANA";
    ASSERT_TRUE(qv::get(pwd));
    EXPECT_EQ(pwd.nivelusu, 9);
}

TEST_P(SigningIn, AnotherUserConsents) {
    SecUsuML luis = administrator("LUIS");
    // He lacks just the right that is asked for below, so he is turned away after his code, before
    // any password.
    luis.accgaveta = false;
    luis.clave = "LUIS";
    qv::insert(luis);
    const auto consent = [](Hook<void(User&)> script) {
        std::string by;
        play([&] { Autorizacion(&SecUsuML::accgaveta, " Ud. no está autorizado", &by); }, std::move(script));
        return by;
    };
    EXPECT_EQ(consent([](User& u) {
                  u.type("LUIS\n");
                  EXPECT_EQ(u.message(), " Ud. no está autorizado");
                  u.answer("Aceptar");
                  u.type("ana\nnada\n");
                  EXPECT_EQ(u.message(), " Clave errónea...");
                  u.answer("Aceptar");
                  u.type("secreta\n");
              }),
              "ANA");
    EXPECT_TRUE(glo->coduser.empty()) << "nobody is signed in by it";
    EXPECT_TRUE(stored().clave.empty()) << "a plain password is accepted once, here too";
    EXPECT_EQ(consent([](User& u) {
                  u.type("ANA\n");
                  // Three wrong passwords end this window, where the sign-in allows five.
                  for (int i = 0; i < 3; ++i) u.type("nada\n"), u.answer("Aceptar");
                  EXPECT_EQ(u.message(), " Número de intentos excedido. Cancelando programa....");
                  u.answer("Aceptar");
              }),
              "");
}

TEST_P(SigningIn, ByTheKeyboardOnTheScreen) {
    settings("pais=507\r\n");
    EXPECT_TRUE(signIn([](User& u) {
        u.shot("login.png");
        u.click("Teclado");
        // The X has to be gone after "Limpiar", or the code would read XANA and nobody would be
        // found.
        for (const char* key : {"X", "Limpiar", "A", "N", "A", "Entrar"}) u.tap(key);
        EXPECT_EQ(u.focus(), "Clave:");
        for (const char* key : {"S", "E", "C", "R", "E", "T", "A"}) u.tap(key);
        u.shot("login-teclado.png");
        u.tap("Entrar");
        EXPECT_EQ(u.focus(), "Aceptar");
        u.click("Aceptar");
    }));
}

TEST_P(SigningIn, CanBeGivenUpWithHalfACode) {
    EXPECT_FALSE(signIn([](User& u) {
        // No user has this code. Leaving the field by the cancel button must not bring up a
        // message about it.
        u.type("AN");
        u.click("Cancelar");
    }));
}

TEST_P(SigningIn, TheMainProgramIsForThoseWithAccessToIt) {
    SecUsuML sec = stored();
    sec.accvlmulk = false;
    qv::update(sec);
    EXPECT_FALSE(signIn([](User& u) {
        // The password is right, but the access to the program is missing. The window stays open
        // after the message, so the script has to cancel it.
        u.type("ANA\nSECRETA\n\n");
        EXPECT_EQ(u.message(), "Ud. no tiene acceso al sistema velmondo.");
        u.answer("Aceptar");
        u.click("Cancelar");
    }));
}

TEST_P(SigningIn, ThePortalHasTheSameRulesInItsOwnWords) {
    const auto atPortal = [](Hook<void(User&)> script) { return signIn(std::move(script), {.portal = true}); };
    EXPECT_TRUE(atPortal([](User& u) {
        u.type("ANA\n");
        // Giving up the secret question leads back to the password, with the code still there.
        u.click("Olvidé la clave");
        u.click("Cancelar");
        u.type("SECRETA\n");
        u.click("Cambiar clave");
        u.type("otra\notra\n\n");
    }));
    SecUsuML sec = stored();
    // All five postponements are used up, so the only way in is a new password.
    sec.vence = true, sec.diasvence = 0, sec.contadorvence = 5;
    qv::update(sec);
    EXPECT_TRUE(atPortal([](User& u) {
        u.type("ANA\nOTRA\n\n");
        u.answer("Sí");
        u.type("tres\ntres\n\n");  // good for no day at all, but just made
    }));
    EXPECT_FALSE(atPortal([](User& u) {
        u.type("ANA\n");
        for (int i = 0; i < 5; ++i) u.type("OTRA\n"), u.answer("Aceptar");
        EXPECT_EQ(u.message(), " Número de intentos excedido. Cancelando programa....");
        u.answer("Aceptar");
    }));
}

TEST_P(SigningIn, ThePortalPostponesAndAsksTheQuestionToo) {
    SecUsuML sec = stored();
    sec.vence = true;
    qv::update(sec);
    EXPECT_TRUE(signIn(
        [](User& u) {
            u.type("ANA\nSECRETA\n\n");
            u.answer("No");
        },
        {.portal = true}));
    EXPECT_EQ(stored().contadorvence, 1);
    EXPECT_TRUE(signIn(
        [](User& u) {
            u.type("ANA\n");
            u.click("Olvidé la clave");
            // The sign-in above has already replaced the plain answer by its hash, so this one is
            // checked against the hash.
            u.type("Fido\n\n");
            // A new password starts its validity afresh, so no question about expiry follows,
            // although the old one had expired.
            u.type("1234\n1234\n\n");
        },
        {.portal = true}));
    EXPECT_TRUE(passwordIs(stored(), "1234"));
}

/** Somebody who knows only his own password wanders through the windows by every key and button. */
TEST_P(SigningIn, NoOrderOfKeysAndClicksMakesOneUserAnother) {
    SecUsuML luis = administrator("LUIS");
    luis.accvlmulk = false;  // so that his own sign-in leaves the window open
    luis.clave = "LUIS";
    qv::insert(luis);
    const std::vector<std::string> texts = {"ANA", "LUIS", "ANA\n", "LUIS\n", "LUIS\nLUIS\n"};
    const std::vector<std::string> buttons = {"Usuario:", "Clave:", "Aceptar", "Cambiar", "¿ Olvidó su clave ?",
                                              "Teclado"};
    const std::vector<int> keys = {key::Enter,     key::Tab,        key::Shift + key::Tab, key::Up,
                                   key::Down,      key::Space,      key::Alt + 'A',        key::Alt + 'M',
                                   key::Alt + 'O', key::Ctrl + 'H', key::Ctrl + key::Enter};
    // Fixed seeds give the same steps at each run, so a failure can be repeated. The two kinds of
    // database get different ones.
    std::mt19937 random(GetParam() == qv::Dialect::sqlite ? 1 : 2);
    const auto any = [&](const auto& of) { return of[random() % of.size()]; };
    qv::TableHook quick(luis.table());  // his password stays the same, and needs no slow hash
    quick.after = [](qv::Operation what, qv::Record& row) {
        if (what == qv::Operation::read && row.field("CODUSER").read().asText() == "LUIS")
            row.field("CLAVE").write("LUIS");
    };
    bool enough = false;
    const auto overAndOver = [&] {
        // Each Login that ends is followed by another with an empty record, until the script has
        // had enough. None of them may succeed, since LUIS has no access and nobody types the
        // password of ANA.
        for (SecUsuML sec; !enough;) EXPECT_FALSE(Login(sec)) << sec.coduser.str();
    };
    play(overAndOver, [&](User& u) {
        for (int step = 0; step < 500; ++step) {
            const std::string button = any(buttons);
            const auto choice = random() % 3;
            // An open message is answered before anything else is tried.
            if (!u.message().empty())
                u.answer("Aceptar");
            else if (u.title() != "Comercial Andina, C.A." && random() % 4 == 0)
                u.click("Cancelar");
            else if (choice == 0)
                u.type(any(texts));
            else if (choice == 1 && u.shows(button) && u.enabled(button))
                u.click(button);
            else
                u.press(any(keys));
        }
        while (!u.message().empty() || u.title() != "Comercial Andina, C.A.") u.press(key::Esc);
        // Must come before the click that closes the window. Otherwise the loop would open another
        // sign-in, with no script left to close it.
        enough = true;
        u.click("Cancelar");
    });
    // Still the plain text from the fixture: a right sign-in would have hashed it, and a change
    // would have replaced it.
    EXPECT_EQ(stored().clave, "Secreta");
}

TEST_P(SigningIn, OverAndOverWhileOthersInvoice) {
    std::atomic<bool> enough = false;
    std::vector<int> drawn;
    std::thread till([&] {
        // The thread works on a connection of its own, so that its transactions do not mix with
        // those of the sign-ins.
        const auto own = database.open();
        qv::Stores stores;
        stores.business = own.get();
        qv::useStores(&stores);
        for (; !enough; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            int number = 0;
            qv::inTransaction([&] { number = nextNumber(&ParameML::nroinifac); });
            drawn.push_back(number);
        }
    });
    for (int i = 0; i < 8; ++i) {
        connection->execute("UPDATE CFPARAME SET PRECIOVENTAD=0");  // so that each one writes
        EXPECT_TRUE(signIn([](User& u) { u.type("ANA\nSECRETA\n\n"); }, {.portal = true}));
    }
    enough = true;
    // The list has no lock, so it may be read only after the thread has ended.
    till.join();
    std::vector<int> wanted(drawn.size());
    // The numbers must follow each other without gap or repetition, such as 41, 42, 43. A sign-in
    // that stored an old copy of the parameters would make a number come twice.
    std::iota(wanted.begin(), wanted.end(), drawn.at(0));
    EXPECT_EQ(drawn, wanted);
}

TEST(SigningInAtAServer, ThatGoesAwayAndComesBack) {
    tests::MariaDb server;
    const tests::Database database(server.settings());
    const auto connection = database.open();
    qv::Session::current().stores.business = connection.get();
    openShopOn(*connection, {});
    SecUsuML sec = administrator();
    sec.clave = "SECRETA";
    qv::insert(sec);
    play([&] { EXPECT_TRUE(Login(sec)); },
         [&](User& u) {
             u.type("ANA\nSECRETA");
             // The server goes away after the password is typed and before Enter, so the check
             // itself meets the broken connection.
             server.kill();
             u.type("\n");
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
             server.start();
             u.type("\n");  // the check broke off: it runs again
         });
    EXPECT_TRUE(dct->modifprecios) << "as the user who is stored";
    forgetUser();
    // The session still points to the connection of this test, which is destroyed at its end.
    qv::Session::current().stores = {};
}

}  // namespace shop
