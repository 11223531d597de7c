/*
 * Plays two small windows whose handlers throw database errors. The first checks both sides of a
 * failure, the sentence for the user and the line in the log; the second, that a failed check on a
 * field also stops the press that caused it.
 */
#include <gtest/gtest.h>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/store/connection.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

TEST(Errors, OfTheDatabaseAreShownInOneSentenceAndLoggedWithTheirCause) {
    // Removed first, so that the end of the log can come from this run alone.
    const std::filesystem::path log = host::configFolder() / "Quorvis.log";
    std::filesystem::remove(log);
    play(
        [] {
            Window w("Zonas", "Zonas_Brw");
            w.command("&Guardar",
                      [] { throw qv::DbError(qv::Fail::denied, "Acceso denegado.", "INSERT command denied", 1142); });
            w.cancel();
            w.run();
        },
        [](User& u) {
            u.click("Guardar");
            EXPECT_EQ(u.message(), "Acceso denegado.");
            u.answer("Aceptar");
            u.click("Salir");
        });
    EXPECT_TRUE(host::readFile(log).value_or("").ends_with(
        "Zonas_Brw [database: denied 1142] Acceso denegado. · INSERT command denied\n"));
}

TEST(Errors, AButtonIsNotPressedAfterACheckThatFailed) {
    bool away = true, saved = false;
    play(
        [&] {
            qv::Text<10> customer;
            Window w("Venta");
            w.entry("Cliente:", customer).accepted([&] {
                if (away) throw qv::DbError(qv::Fail::lost, "Sin conexión.");
            });
            w.command("&Guardar", [&] { saved = true; });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.type("C1");
            u.click("Guardar");
            // The connection is back before the message is closed, so a press that was merely
            // delayed would save now. It must be dropped instead, until the user clicks again.
            away = false;
            u.answer("Aceptar");
            EXPECT_FALSE(saved);
            u.click("Guardar");
            EXPECT_TRUE(saved);
            u.click("Salir");
        });
}
