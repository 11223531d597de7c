// Work in steps, see-through windows, hooks of tables.
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "runtime/store/connection.h"
#include "runtime/store/table_hooks.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/opacity.h"
#include "runtime/windows/progress.h"

using namespace ui;

// The counter is shared by the runs: 12 steps must take exactly 12 calls, and none for a length of
// zero. A step that answers false ends the work as cancelled, just like the user's button.
TEST(Steps, GoOnUntilTheEndOrTheUserSaysSo) {
    int taken = 0;
    const auto take = [&](std::int64_t) {
        ++taken;
        return true;
    };
    EXPECT_EQ(inSteps("Nada", 0, take), Steps::nothing);
    play([&] { EXPECT_EQ(inSteps("Procesando", 12, take, 5), Steps::completed); },
         [](User&) { std::this_thread::sleep_for(std::chrono::milliseconds(300)); });
    EXPECT_EQ(taken, 12);
    EXPECT_EQ(inSteps("Faltan", 12, [&](std::int64_t i) { return i < 7; }, 5), Steps::cancelled);
    taken = 0;
    // A million steps leave the user time to pause, go on and cancel before the work is done.
    play([&] { EXPECT_EQ(inSteps("Procesando", 1'000'000, take, 1), Steps::cancelled); },
         [&](User& u) {
             u.click("Pausa");
             // The count must stand still during the pause and grow again after it.
             const int now = taken;
             u.wait(50);
             EXPECT_EQ(taken, now);
             u.click("Seguir");
             u.wait(50);
             EXPECT_GT(taken, now);
             u.click("Cancelar");
         });
}

TEST(Opacity, StaysBetweenNothingAndAll) {
    Window w("Vendedores");
    // Values outside 0 to 100 are held at the nearest end: 150 gives 100 and -5 gives 0.
    for (const auto& [given, kept] : {std::pair{90.0, 90.0}, {150.0, 100.0}, {-5.0, 0.0}}) {
        setOpacity(w, given);
        EXPECT_EQ(opacityOf(w), kept);
    }
    fadeIn(w, 5);
    fadeOut(w, 5);
    w.cancel("&Salir");
    play([&] { w.run(); },
         [&](User& u) {
             u.wait(150);
             EXPECT_EQ(opacityOf(w), 100);
             u.click("Salir");
         });
    // Compared with a small tolerance, as a fade need not land on exactly zero.
    EXPECT_LE(opacityOf(w), 0.001);
}

TEST(List, EnterGoesAcrossWhileTyping) {
    struct Line {
        qv::Text<10> a, b;
    } line;
    std::vector<Line> lines = {{"1", "2"}};
    Window w("Líneas");
    List& list = w.list(line, lines);
    list.column("A", line.a).inPlace();
    list.column("B", line.b).inPlace();
    enterGoesAcross(list);
    w.cancel("&Salir");
    play([&] { w.run(); },
         [](User& u) {
             u.doubleClick("1");
             // The first Enter moves from A to B in the same row, so "y" lands in b; the second
             // finishes B.
             u.type("x\ny\n");
             u.press(key::Esc);
             u.click("Salir");
         });
    EXPECT_EQ(lines[0].a, "x");
    EXPECT_EQ(lines[0].b, "y");
}
