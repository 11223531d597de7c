/*
 * Checks what must not survive a change of user: the field values that Ctrl+H recalls and the
 * windows that reports have open. It also checks that a new window can open right after all were
 * closed.
 */
#include "runtime/windows/user_change.h"

#include <gtest/gtest.h>

#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/home.h"

using namespace ui;

TEST(UserChange, WhatWasTypedIsNotRecalledAfterIt) {
    // Opens the window once, compares what Ctrl+H recalls, then replaces it with "privado" and
    // accepts. Each call thus prepares the next.
    const auto note = [](const char* recalled) {
        qv::Text<20> text;
        Window w("Nota", "NotaPrivada");
        w.entry("Texto:", text);
        w.ok();
        play([&] { w.run(); },
             [&](User& u) {
                 u.press(key::Ctrl + 'H');
                 EXPECT_EQ(u.value("Texto:"), recalled);
                 u.press(key::Ctrl + 'A');
                 u.type("privado\n\n");
             });
    };
    note("");
    note("privado");
    // Without this the third call would recall "privado", as the second did.
    forgetFieldHistory();
    note("");
}

TEST(UserChange, TheWindowsOfReportsCloseAndNewOnesOpen) {
    play(
        [] {
            Window w("Menú");
            w.command("Reporte", [] { qv::runInBackground([] { message("Ventas del dueño"); }); });
            w.on(key::F5, [] {
                // The report's message is still open here, so the count of 0 below shows that it
                // was closed.
                closeAllWindows();
                message("Reportes abiertos: " + std::to_string(windowsBeside()));
            });
            w.run();
        },
        [](User& u) {
            u.click("Reporte");
            u.other("Menú");
            u.press(key::F5);
            u.other("Mensaje de Advertencia");
            EXPECT_EQ(u.message(), "Reportes abiertos: 0");
            u.answer("Aceptar");
        });
}
