/*
 * Runs statements that take seconds on a real MariaDB server from within window handlers, and
 * checks that timers, messages and typed keys are still served meanwhile. The sleep on the server
 * must outlast the timer, or nothing would happen during the wait.
 */
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QTimer>

#include "runtime/store/waiting.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/server_wait.h"
#include "tests/support/mariadb.h"
#include "tests/system/system.h"

using namespace ui;

TEST(SlowServer, LeavesTheProgramAliveAndLosesNoKey) {
    tests::onlyOnLinux("no server there");
    const auto connection = qv::openServer(tests::sharedServer());
    tellSlowServers();
    qv::Text<20> a, b;
    bool alive = false;
    Window w("Factura");
    auto& first = w.entry("Uno:", a);
    w.entry("Dos:", b);
    // Runs on the first Tab, so "def" and the second Tab arrive while the server is busy and must
    // end up in the next field.
    first.accepted([&] {
        // Fires at 2.3 seconds, well within the 4 of the statement, and only if events are still
        // handled.
        QTimer::singleShot(2300, QCoreApplication::instance(), [&] {
            alive = true;
            // Whoever asks meanwhile, as a list that is painted, disturbs nothing.
            EXPECT_THROW(connection->execute("SET @a=1"), qv::DbError);
        });
        EXPECT_NO_THROW(connection->execute("SET @a=SLEEP(4)"));  // far longer, since a busy computer is late
    });
    play([&] { w.run(); },
         [&](User& u) {
             u.burst("abc\tdef\t", 10);
             EXPECT_EQ(a, "abc");
             EXPECT_EQ(b, "def");
             u.press(key::Esc);
         });
    EXPECT_TRUE(alive);
    // The refused call has not spoilt the connection for later statements.
    EXPECT_NO_THROW(connection->execute("SET @a=1"));
    qv::makeServerCallsBy(nullptr);
}

TEST(SlowServer, AMessageThatOpensMeanwhileCanBeAnswered) {
    tests::onlyOnLinux("no server there");
    const auto connection = qv::openServer(tests::sharedServer());
    tellSlowServers();
    Window w("Factura");
    w.command("&Guardar", [&] {
        // Opens the message after 2.1 seconds, while the statement still has 0.4 to run.
        QTimer::singleShot(2100, QCoreApplication::instance(), [] { message("El reporte está listo."); });
        connection->execute("SET @a=SLEEP(2.5)");
    });
    play([&] { w.run(); },
         [&](User& u) {
             u.click("Guardar");
             EXPECT_EQ(u.message(), "El reporte está listo.");
             u.answer("Aceptar");
             EXPECT_EQ(u.title(), "Factura");
             u.press(key::Esc);
         });
    qv::makeServerCallsBy(nullptr);
}
