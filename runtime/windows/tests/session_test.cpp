/*
 * Checks that work started with runInBackground has a session of its own, starting with the values
 * of the one that launched it, and that its windows stand beside the others. Two reports change
 * the same shared value and finish in the opposite order, and a third one throws.
 */
#include <gtest/gtest.h>

#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace {

struct Dates {
    std::string from = "ninguna";
};
// Looks up the current session at each call, so the same expression gives a different string
// inside each report.
std::string& from() { return qv::Session::current().shared<Dates>().from; }

}  // namespace

TEST(Session, ReportsAskBesideEachOtherAndAreAnsweredInAnyOrder) {
    std::string answers[2], below;
    from() = "enero";
    const auto report = [&](int i, const char* title) {
        // The number and title are copied because they are parameters of report, which has
        // returned by the time the work runs.
        return [&, i, title] {
            qv::Text<20> typed;
            EXPECT_EQ(from(), "enero");
            Window w(title);
            auto& field = w.entry("Desde:", typed);
            field.accepted([&] { from() = typed; });  // runs on the windows' thread, in this report's session
            w.ok();
            // Read again after the window closes, to see that the other report has not overwritten
            // this session's value.
            if (w.run()) answers[i] = from();
        };
    };
    play(
        [&] {
            Window w("Venta");
            w.entry("Producto:", below);
            w.command("&Informes", [&] {
                qv::runInBackground(report(0, "Ventas"));
                qv::runInBackground(report(1, "Caja"));
            });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.press(key::Alt + 'I');
            EXPECT_EQ(u.title(), "Venta");  // who types keeps the keyboard
            u.click("Producto:");
            u.type("abc");
            u.other("Ventas");
            u.type("marzo\n");
            u.other("Caja");
            // The first Enter accepts the field and the second the window, so Caja ends while
            // Ventas is still open.
            u.type("abril\n\n");
            u.other("Ventas");
            u.press(key::Enter);
            u.press(key::Esc);
        });
    EXPECT_EQ(answers[0], "marzo");
    EXPECT_EQ(answers[1], "abril");
    // Both reports changed only their own copy.
    EXPECT_EQ(from(), "enero");
}

TEST(Session, WhatAReportThrowsIsTold) {
    play(
        [&] {
            Window w("Venta");
            // The exception leaves the background work, not the command, and still has to reach
            // the user as a message.
            w.command("&Informe", [] { qv::runInBackground([] { throw std::runtime_error("No hay papel"); }); });
            w.run();
        },
        [](User& u) {
            u.press(key::Enter);
            EXPECT_EQ(u.message(), "No hay papel");  // it has the keys, since the user did nothing else meanwhile
            u.press(key::Enter);
            EXPECT_EQ(u.title(), "Venta");
            u.press(key::Esc);
        });
}
