/*
 * Drives windows through a scripted user and, where timing or position matters, through Qt events
 * sent straight to the screen. The tests cover errors in handlers, recall of saved values,
 * closing, aliases, menus, dragging, held keys and the notice shown during long work. In most of
 * them the window runs in the first function of play while the second acts on it, so checks in the
 * second see a window that is still open.
 */
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QMouseEvent>
#include <QWindow>

#include <atomic>
#include <thread>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/screen.h"

using namespace ui;

TEST(Window, TellsTroubleOnceAndStaysOpen) {
    bool gone = true;
    qv::Text<10> code;
    // Serves both as the condition of the field and as the save action. Trouble in the condition
    // is told once, not at each key, whereas trouble in saving is told at each attempt.
    const auto fail = [&] {
        if (gone) throw std::runtime_error("No hay conexión con la base de datos");
        return true;
    };
    Window w("Zona");
    w.entry("Código:", code).showIf(fail);
    w.save("&Aceptar", fail);
    w.cancel();
    play([&] { EXPECT_TRUE(w.run()); },
         [&](User& u) {
             EXPECT_EQ(u.message(), "No hay conexión con la base de datos");
             u.answer("Aceptar");
             u.type("07");  // goes on, and is not told at every key
             EXPECT_EQ(u.title(), "Zona");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No hay conexión con la base de datos");
             u.answer("Aceptar");
             // From here on fail returns true, so the next click saves and run() gives true.
             gone = false;
             u.click("Aceptar");
         });
    EXPECT_EQ(code, "07");
}

TEST(Window, CtrlHRecallsWhatWasSavedLast) {
    qv::Text<10> code, name;
    const auto form = [&] {
        // Emptied before each opening, so "Centro" can only come from what was recalled.
        code = name = "";
        Window w("Zona", "Update_Zonas");
        w.entry("Código:", code);
        w.entry("Nombre:", name);
        w.ok();
        w.cancel();
        return w.run();
    };
    // Opens the form up to three times; Esc in the third gives false and ends the chain.
    play([&] { form() && form() && form(); },
         [&](User& u) {
             u.type("01\tCentro");
             u.click("Aceptar");
             u.type("02\t");
             u.press(key::Ctrl + 'H');
             EXPECT_EQ(u.value("Nombre:"), "Centro");
             u.click("Aceptar");
             u.press(key::Esc);
         });
}

TEST(Window, MayRefuseToCloseHoweverItIsAsked) {
    int asked = 0;
    bool may = false;
    Window w("Factura");
    // Asked for each attempt, whether by key, button or the closing of the screen, which makes
    // four refusals. The fifth attempt is let through.
    w.closing([&] {
        ++asked;
        return may;
    });
    w.ok();
    w.cancel();
    play([&] { EXPECT_FALSE(w.run()); },
         [&](User& u) {
             u.press(key::Esc);
             u.click("Salir");
             u.click("Aceptar");
             onScreen([] { Screen::get().close(); });
             EXPECT_EQ(u.title(), "Factura");
             EXPECT_EQ(asked, 4);
             may = true;
             u.press(key::Esc);
         });
}

TEST(Window, AliasesBelongToTheirWindow) {
    qv::Text<10> a, b;
    std::string log;
    Window w("Factura");
    // F8 acts as Tab in this window only. The nested one has its own handler for F8, which the
    // alias must not reach.
    w.alias(key::F8, key::Tab);
    w.entry("Uno:", a);
    auto& second = w.entry("Dos:", b);
    second.on(key::Insert, [&] {
        log += "typed " + b.str();  // what was typed so far is in the variable
        Window nested("Cliente");
        nested.entry("Tres:", a);
        nested.on(key::F8, [&] { log += ", nested"; });
        nested.run();
    });
    play([&] { w.run(); },
         [&](User& u) {
             u.press(key::F8);
             EXPECT_EQ(u.focus(), "Dos:");
             u.type("xy");
             u.press(key::Insert);
             u.press(key::F8);
             EXPECT_EQ(log, "typed xy, nested");
             u.press(key::Esc);
             EXPECT_EQ(u.focus(), "Dos:");
             u.press(key::Esc);
         });
}

TEST(Window, MenusAnswerTheirNumberAndCloseByAClickBeside) {
    std::vector<int> chosen;
    qv::Text<10> a;
    Window w("Factura");
    // The separator takes no number: Agregar is 1, Borrar 2 and Ver 3.
    w.entry("Uno:", a).menu("&Agregar|-|&Borrar|&Ver", [&](int n) { chosen.push_back(n); });
    w.cancel();
    play([&] { w.run(); },
         [&](User& u) {
             u.rightClick("Uno:");
             u.click("Borrar");
             u.rightClick("Uno:");
             u.type("v");
             u.rightClick("Uno:");
             onScreen([] {
                 // A point away from the menu. The click closes it without a choice, so no third
                 // number is added.
                 const QPointF beside(30, 700);
                 QMouseEvent press(QEvent::MouseButtonPress, beside, beside, Qt::LeftButton, Qt::LeftButton, {});
                 QCoreApplication::sendEvent(Screen::get().windowHandle(), &press);
             });
             EXPECT_EQ(u.title(), "Factura");
             EXPECT_EQ(chosen, (std::vector<int>{2, 3}));
             u.press(key::Esc);
         });
}

TEST(Window, OpensWhereTheUserLeftIt) {
    QPoint before, after;
    const auto zones = [](QPoint& place) {
        Window w("Zonas", "Zonas_Brw");
        w.cancel();
        // Noted once the window is open, as its place is not known earlier.
        w.opened([&] { place = w.state().panel->body().topLeft(); });
        w.run();
    };
    const auto mouse = [](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(Screen::get().windowHandle(), &event);
    };
    // The second window opens only after the first Esc has closed the first, and has the same
    // name, under which the place is found again.
    play([&] { zones(before), zones(after); },
         [&](User& u) {
             onScreen([&] {
                 // Drags from (60, 20) to (160, 70) inside the window's corner, that is by 100 and
                 // 50, the difference expected at the end.
                 mouse(QEvent::MouseButtonPress, before + QPoint(60, 20));
                 mouse(QEvent::MouseMove, before + QPoint(160, 70));
                 mouse(QEvent::MouseButtonRelease, before + QPoint(160, 70));
             });
             u.press(key::Esc);
             u.press(key::Esc);
         });
    EXPECT_EQ(after - before, QPoint(100, 50));
}

/** Whoever keeps a key down for a second removes one line, and accepts one window. */
TEST(Window, AHeldKeyActsOnceButMovesAndWritesOn) {
    std::vector<std::string> lines{"Pan", "Queso", "Vino"};
    std::string line;
    qv::Text<20> name;
    int accepted = 0;
    Window w("Factura");
    w.entry("Nombre:", name);
    List& list = w.list(line, lines);
    list.column("Descripción", line);
    list.on(key::Delete, [&] {
        // The list shows the vector, so it must be reloaded after the vector has changed.
        lines.pop_back();
        list.reload();
    });
    w.command("&Aceptar", [&] { ++accepted; });
    w.cancel();
    const auto hold = [](int key, Qt::KeyboardModifiers modifiers, const QString& text) {
        onScreen([=] {
            // One real press and three repeats, as the keyboard sends them while a key is held.
            // Text is written four times, but a command or a deletion happens once.
            for (const bool repeated : {false, true, true, true}) {
                QKeyEvent event(QEvent::KeyPress, key, modifiers, text, repeated);
                QCoreApplication::sendEvent(Screen::get().windowHandle(), &event);
            }
        });
    };
    play([&] { w.run(); },
         [&](User& u) {
             hold(Qt::Key_X, {}, "x");
             EXPECT_EQ(u.value("Nombre:"), "xxxx");
             hold(Qt::Key_A, Qt::AltModifier, "a");
             // Moves to the list first, since Delete is handled there and not in the name field.
             u.row("Vino");
             EXPECT_EQ(accepted, 1);
             hold(Qt::Key_Delete, {}, "");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Esc);
         });
}

TEST(Window, KeysTypedWhileItWaitsComeAfterwards) {
    qv::Text<20> a, b;
    Window w("Factura");
    auto& first = w.entry("Uno:", a);
    w.entry("Dos:", b);
    // Keeps the program busy for at least 180 milliseconds after the first Tab. The keys that
    // arrive meanwhile must neither be lost nor cancel the wait, and go to Dos afterwards.
    first.accepted([&] {
        Wait wait("Un momento por favor");
        for (int i = 0; i < 6; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(30));
            EXPECT_TRUE(wait.progress(i, 6));
        }
    });
    play([&] { w.run(); },
         [&](User& u) {
             u.burst("abc\tdef\t", 10);
             EXPECT_EQ(a, "abc");
             EXPECT_EQ(b, "def");
             u.press(key::Esc);
         });
}

TEST(Wait, EndsByItsButtonButNotByAnEscThatWasTypedAhead) {
    const auto click = [](const QPointF& at) {
        QMouseEvent press(QEvent::MouseButtonPress, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(Screen::get().windowHandle(), &press);
    };
    play(
        [&] {
            {
                Wait wait("Buscando");
                // Queues the action, so that it runs while progress() handles events, and returns
                // whether the work may go on.
                const auto goesOnAfter = [&](const std::function<void()>& act) {
                    QMetaObject::invokeMethod(qApp, act, Qt::QueuedConnection);
                    return wait.cancellable().progress(0, 0);
                };
                const QPoint middle = Screen::get().desk().center();
                // This Esc comes as soon as the notice appears, so it counts as typed ahead and is
                // kept for the next window.
                EXPECT_TRUE(goesOnAfter([] { pressMeanwhile(key::Esc); }));
                EXPECT_TRUE(goesOnAfter([&] { click(middle); }));
                // The offset from the middle of the desk hits the button of the notice; the click
                // before it, right in the middle, did not.
                EXPECT_FALSE(goesOnAfter([&] { click(middle + QPoint(140, 28)); }));
            }
            Window("La que sigue").run();  // and takes the Esc
        },
        [](User&) {});
}

TEST(Wait, EndsByAnEscAlthoughAScanWaitsForTheNextWindow) {
    const auto scanAndEscape = [] {
        // The key times start 90 milliseconds in the past and are 10 apart, ending 50 before now,
        // so the keys look like a fast scan however long sending them takes.
        auto time = static_cast<quint64>(InputFilter::get().clock()) - 100;
        for (const int key : {Qt::Key_7, Qt::Key_5, Qt::Key_9, Qt::Key_1, Qt::Key_Return}) {
            // The key values of digits equal their characters, so they can be turned into text
            // directly; Return needs its own.
            QKeyEvent press(QEvent::KeyPress, key, {}, key == Qt::Key_Return ? "\r" : QString(QChar(key)));
            press.setTimestamp(time += 10);
            QCoreApplication::sendEvent(Screen::get().windowHandle(), &press);
        }
        pressMeanwhile(key::Esc);
    };
    play(
        [&] {
            {
                Wait wait("Enviando");
                wait.cancellable();
                // Without this pause the Esc would count as typed ahead, as in the test above.
                std::this_thread::sleep_for(std::chrono::milliseconds(600));  // the cashier reads the notice
                QMetaObject::invokeMethod(qApp, scanAndEscape, Qt::QueuedConnection);
                EXPECT_FALSE(wait.cancellable().progress(0, 0));
            }
            qv::Text<20> code;
            Window next("La que sigue");
            // The Enter of the scan accepts the field and closes the window, so no user has to
            // act.
            next.entry("Código:", code).accepted([&] { next.close(); });
            next.run();
            EXPECT_EQ(code, "7591");
        },
        [](User&) {});
}

TEST(ScriptedUser, KnowsWhetherTheProgramWasStillThere) {
    const auto asksNothing = [] {
        for (int i = 0; i < 3; ++i) giveTurn();
    };
    // Whether the user's side notices the end in time depends on how the threads interleave, hence
    // the many rounds.
    for (int i = 0; i < 300; ++i) EXPECT_NO_THROW(play(asksNothing, [](User&) {}));

    // Shared between the program's thread and the user's, which wait for each other through them.
    std::atomic<bool> begun = false, deaf = false;
    const auto endsUnasked = [&] {
        while (!begun) giveTurn();
        deaf = true;
        // Stays without giving a turn and then ends, so the question asked meanwhile can never be
        // answered and must throw.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    };
    const auto asksTooLate = [&](User& u) {
        begun = true;
        while (!deaf) std::this_thread::yield();
        u.message();  // an empty one would pass for "no message"
    };
    EXPECT_THROW(play(endsUnasked, asksTooLate), std::runtime_error);
}
