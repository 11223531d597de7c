/*
 * Tests fields, choices, tips, the calendar, the keypad and the file window by playing a user. A
 * test builds a form over local variables and hands it to play together with a script that types,
 * clicks and reads back what the window shows. Because controls are bound to the variables, a
 * script can check them while the window is open, and what is checked after play is what remains
 * once it has closed. Where the script's own clicks cannot make the case, a test sends or posts Qt
 * events to the native window itself.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <QCoreApplication>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QToolTip>
#include <QWindow>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/input_filter.h"
#include "runtime/windows/internals.h"
#include "runtime/windows/screen.h"

using namespace ui;
using qv::Date;
using Amount = qv::Decimal<2>;

// Pictures of the window paint everything anew, so they would not show this.
TEST(Controls, AFieldWithoutTheFocusIsPaintedWhenItsVariableChanges) {
    struct Paints : QObject {
        int count = 0;
        bool eventFilter(QObject*, QEvent* event) override {
            count += event->type() == QEvent::Paint;
            return false;
        }
    };
    Amount total;
    Paints paints;
    int painted = 0;
    const auto form = [&] {
        Window w("Campos");
        // The count restarts just before the change, so only paintings after it are counted. The
        // focus stays on the button, since a field that has it may be painted for other reasons,
        // such as its cursor.
        auto& add = w.button("Sumar", [&] { paints.count = 0, total = total + 1; });
        auto& field = w.entry("Total:", total);
        w.opened([&] {
            field.state().widget->window()->setUpdatesEnabled(true);
            field.state().widget->window()->repaint();  // Qt still waits for a painting that was switched off
            field.state().widget->installEventFilter(&paints);
        });
        w.closing([&] { painted = paints.count; });
        w.focus(add);
        w.run();
    };
    play(form, [&](User& u) {
        const auto untilPainted = [&] {
            // Ends at the first painting, or after about two seconds (100 times 20 ms), so a
            // missing one fails the test and does not hang it.
            for (int i = 0; i < 100 && !paints.count; ++i) u.wait(20);
        };
        untilPainted(), u.press(key::Space), untilPainted();
        u.press(key::Esc);
    });
    EXPECT_GT(painted, 0);
}

TEST(Controls, ATipShowsWhileTheMouseRestsAndGoesWithTheFirstKeyOrClick) {
    qv::Text<20> code;
    Window w("Factura");
    // The bar in the text is shown as a line break.
    Control& field = w.entry("Cliente:", code).tip("Código del cliente.|[F2] para buscar");
    std::int32_t rate = 7;
    Control& drop = w.drop("ITBMS:", rate, {{"7 %", 7}, {"10 %", 10}}).tip("Indique el porcentaje de impuesto");
    w.button("Totalizar", [] {});
    // Plays a mouse that comes to rest on a control and gives the text of the tip, or an empty one
    // when none shows. With moved false no movement goes before the rest, as after typing or a
    // tap.
    const auto tipAfterRest = [&](User& u, bool moved, const Control* over = nullptr) {
        QString tip;
        onScreen([&] {
            Widget& widget = *(over ? *over : field).state().widget;
            const QPoint inside = widget.rect().center(), at = widget.mapTo(&Screen::get(), inside);
            QWindow* const window = Screen::get().windowHandle();
            QMouseEvent move(QEvent::MouseMove, at, window->mapToGlobal(at), Qt::NoButton, {}, {});
            if (moved) QCoreApplication::sendEvent(window, &move);
            QHelpEvent rest(QEvent::ToolTip, inside, window->mapToGlobal(at));
            QCoreApplication::sendEvent(&widget, &rest);
            if (QToolTip::isVisible()) tip = QToolTip::text();
        });
        // On another thread onScreen only queues the work, which writes to the local tip; the wait
        // gives it time before tip is read.
        u.wait(1);
        return tip.toStdString();
    };
    play([&] { w.run(); },
         [&](User& u) {
             constexpr const char* tip = "Código del cliente.\n[F2] para buscar";
             EXPECT_EQ(tipAfterRest(u, true), tip);
             u.type("7");
             EXPECT_FALSE(QToolTip::isVisible());
             EXPECT_EQ(tipAfterRest(u, false), "") << "a mouse at rest is no question";
             u.click("Totalizar");
             EXPECT_EQ(tipAfterRest(u, true), tip);
             u.click("Cliente:");
             EXPECT_EQ(tipAfterRest(u, false), "") << "nor is a tap";
             EXPECT_EQ(tipAfterRest(u, true, &drop), "Indique el porcentaje de impuesto");
             u.press(key::Esc);
         });
}

TEST(Controls, FieldsTakeWhatTheirPictureAllows) {
    Amount price;
    Date since;
    qv::Text<5> code;
    qv::Text<20> plain;
    std::string notes = "un texto más largo";
    // Its picture below shows one decimal, so 1.25 would come back changed if OK wrote the shown
    // text.
    Amount rate = qv::Number::of("1.25");
    std::uint8_t days = 7;
    const auto form = [&] {
        Window w("Campos");
        w.entry("Precio:", price, "n12.2");
        w.entry("Desde:", since);
        w.entry("Código:", code).upper();
        w.entry("Nombre:", plain);
        w.entry("Notas:", notes, "s8");
        w.entry("Tasa:", rate, "n6.1");
        w.entry("Días:", days);
        w.ok();
        w.cancel();
        w.run();
    };
    play(form, [](User& u) {
        // The letter is dropped and 1250.5 remains, shown with a separator and two decimals.
        u.type("12a50.5\t");  // letters do nothing
        EXPECT_EQ(u.value("Precio:"), "1,250.50");
        u.type("31/2/24\t");
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Desde:");  // no such day: it stays, as it was typed
        EXPECT_EQ(u.value("Desde:"), "31/2/24");
        u.type("5/6/24\t");
        EXPECT_EQ(u.value("Desde:"), "05/06/2024");
        // Upper case, cut at five characters; Ñ counts as one.
        u.type("añb1234\t");
        EXPECT_EQ(u.value("Código:"), "AÑB12");
        u.type("uno");
        u.press(key::Ctrl + 'A');
        u.type("dos");  // what is selected goes
        u.press(key::Home);
        u.type("x");
        u.click("Días:");
        u.type("300\t");
        u.answer("Aceptar");
        EXPECT_EQ(u.focus(), "Días:");  // more than the field can hold: told, not cut to 255
        u.type("30");
        u.click("Aceptar");
    });
    EXPECT_EQ(days, 30);
    EXPECT_EQ(price, qv::Number::of("1250.50"));
    EXPECT_EQ(since, Date(2024, 6, 5));
    EXPECT_EQ(plain, "xdos");
    EXPECT_EQ(notes, "un texto más largo");  // what a picture leaves out is not lost by OK
    EXPECT_EQ(rate, qv::Number::of("1.25"));
}

TEST(Controls, ChoicesByKeysAndMouse) {
    std::int32_t kind = 1, route = 1;
    bool special = false;
    int told = 0;
    const auto form = [&] {
        Window w("Opciones");
        w.option("Tipo:", kind, {{"Libre", 1}, {"&Mayor", 2}, {"Detal", 3}}).accepted([&] { ++told; });
        w.check("Especial", special);
        w.drop("Ruta:", route, {{"Ninguna", 1}, {"Interior", 2}, {"Ciudad", 3}});
        w.ok();
        w.run();
    };
    play(form, [&](User& u) {
        // From 1 to 2 to 3; the third press changes nothing and so tells nothing, hence 2 calls.
        u.press(key::Right);
        u.press(key::Right);
        u.press(key::Right);  // the last one stays
        EXPECT_EQ(u.value("Tipo:"), "Detal");
        EXPECT_EQ(told, 2);
        u.press(key::Alt + 'M');
        EXPECT_EQ(kind, 2);
        u.click("Libre");
        EXPECT_EQ(kind, 1);
        u.press(key::Tab);
        u.press(key::Space);
        EXPECT_TRUE(special);
        u.click("Especial");
        EXPECT_FALSE(special);
        u.press(key::Tab);
        // Both letters together lead to Interior. Taken singly, the n would have gone on to
        // Ninguna, which is 1.
        u.burst("in");
        EXPECT_EQ(route, 2) << "letters in a row spell one choice";
        u.type("c");
        EXPECT_EQ(route, 3);
        // In the open list Up goes from Ciudad to Interior, and Enter takes it.
        u.press(key::F2);
        u.press(key::Up);
        u.press(key::Enter);
        EXPECT_EQ(u.value("Ruta:"), "Interior");
        u.pick("Ruta:");
        u.click("Ninguna");
        EXPECT_EQ(route, 1);
        u.press(key::Down);  // opens the list
        u.press(key::Down);
        u.press(key::Esc);  // as it was
        EXPECT_EQ(route, 1);
        u.click("Aceptar");
    });
}

TEST(Controls, CalendarAndMemo) {
    Date day(2024, 1, 31);
    std::string notes = "uno\r\ndos";
    const auto form = [&] {
        Window w("Visita");
        w.entry("Día:", day);
        w.memo("Notas:", notes);
        w.ok();
        w.run();
    };
    play(form, [&](User& u) {
        u.press(key::F2);
        // The 31st of January a month on gives the 29th, as 2024 is a leap year.
        u.press(key::PageDown);  // a shorter month: its last day
        u.press(key::Enter);
        EXPECT_EQ(day, Date(2024, 2, 29));
        u.click("Notas:");
        u.press(key::Tab);
        EXPECT_EQ(notes, "uno\r\ndos");  // only looked at
        u.click("Notas:");
        u.press(key::Ctrl + key::End);
        u.type("\ntres\t");
        u.click("Aceptar");
    });
    // Leaving the memo untouched kept CR LF; once edited, the whole text comes back with LF alone.
    EXPECT_EQ(notes, "uno\ndos\ntres");
}

/** A hurried finger taps twice, and the first tap opens a window that has a button at the same place. */
TEST(Controls, ADoubleTapPressesNothingInTheWindowThatItOpens) {
    int opened = 0;
    // A std::function, so that the button's action can open the same window again by this name.
    const std::function<void()> open = [&] {
        Window w("Igual");
        w.command("Abrir", [&] {
            // Stops the chain should the posted taps count after all, for each would open a window
            // that posts more.
            if (++opened > 2) return;
            QWindow* const screen = Screen::get().windowHandle();
            const QPointF at = InputFilter::get().pointer();
            // Posted, not sent: they wait in the queue until the window opened below handles its
            // events, and so reach its button at the same place. Qt deletes them.
            for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease})
                QCoreApplication::postEvent(screen, new QMouseEvent(type, at, screen->mapToGlobal(at), Qt::LeftButton,
                                                                    Qt::LeftButton, Qt::NoModifier));
            open();
        });
        w.cancel();
        w.run();
    };
    play(open, [&](User& u) {
        u.click("Abrir");
        EXPECT_EQ(opened, 1);
        u.click("Abrir");  // later it is meant
        EXPECT_EQ(opened, 2);
        // One Esc for the first window and one for each that was opened: with opened at 2 that
        // makes three.
        for (int window = 0; window <= opened; ++window) u.press(key::Esc);
    });
}

/** After seven weeks the system counts its milliseconds from 0 again, and some taps come without a time. */
TEST(Controls, ATapCountsAlthoughItsClockBeganAnew) {
    int opened = 0;
    const std::function<void()> open = [&] {
        Window w("Igual");
        w.command("Abrir", [&] { ++opened, open(); });
        w.cancel();
        w.run();
    };
    const auto tap = [](quint64 time) {
        // The time is copied, because the work may run after tap has returned.
        onScreen([time] {
            QWindow* const screen = Screen::get().windowHandle();
            const QPointF at = InputFilter::get().pointer();
            for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
                QMouseEvent event(type, at, screen->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
                event.setTimestamp(time);
                QCoreApplication::sendEvent(screen, &event);
            }
        });
    };
    play(open, [&](User& u) {
        u.click("Abrir");
        // Just 296 milliseconds before 32 bits run out. The next tap bears 5,000, a number smaller
        // by 4,294,962,000, which must count as far apart and not as soon.
        tap(4'294'967'000);
        u.wait(0);
        EXPECT_EQ(opened, 2);
        tap(5'000);
        u.wait(0);
        EXPECT_EQ(opened, 3);
        for (int window = 0; window <= opened; ++window) u.press(key::Esc);
    });
}

TEST(Controls, KeypadTypesIntoTheFocusedField) {
    Amount paid;
    int entered = 0;
    const auto form = [&] {
        Window w("Pago");
        w.entry("Recibido:", paid, "n12.2").touched().accepted([&] { ++entered; });
        w.keypad();
        w.ok();
        w.run();
    };
    play(form, [&](User& u) {
        // Goes through 1, 100, 1005, back to 100, then on to 100.5. Only Entrar is to be told as
        // accepted.
        for (const char* key : {"1", "00", "5", "Borrar", ".", "5", "Entrar"}) u.click(key);
        EXPECT_EQ(u.value("Recibido:"), "100.50");
        EXPECT_EQ(entered, 1);
        u.click("Aceptar");
    });
    EXPECT_EQ(paid, qv::Number::of("100.50"));
}

TEST(Controls, FilesAreChosenAndNotReplacedUnasked) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::temp_directory_path() / ("qv-files-" + std::to_string(::getpid()));
    fs::create_directories(folder / "logos");
    for (const char* name : {"nota.txt", "logos/tienda.png", "logos/nota.txt"}) std::ofstream(folder / name) << "x";

    std::string path = folder.string();
    play([&] { EXPECT_TRUE(chooseFile(path, "Elegir logo", "Imágenes (*.png *.jpg)")); },
         [&](User& u) {
             EXPECT_EQ(u.rows(), 1);  // the folder; the text is no picture
             u.press(key::Enter);
             // Now within logos, where the filter leaves tienda.png and hides nota.txt.
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Backspace);
             EXPECT_EQ(u.value("Carpeta:"), folder.string());
             u.press(key::Enter);
             u.click("");        // the button that leads up
             u.type("logos\n");  // "s" by itself closes
             u.doubleClick("tienda.png");
         });
    EXPECT_EQ(path, (folder / "logos" / "tienda.png").string());

    path = (folder / "nota.txt").string();
    play([&] { EXPECT_TRUE(chooseFile(path, "Guardar", "", true)); },
         [&](User& u) {
             // The file exists, so the name must be confirmed. No leaves the window open for
             // another one.
             u.click("Guardar");
             EXPECT_EQ(u.message(), "El archivo nota.txt ya existe. ¿Desea reemplazarlo?");
             u.answer("No");
             u.click("Archivo:");
             u.press(key::Ctrl + 'A');
             u.type("nueva.txt");
             u.click("Guardar");
         });
    EXPECT_EQ(path, (folder / "nueva.txt").string());

    path = (folder / "Factura 7.pdf").string();
    // No such file was made above, so the preset name is taken without a question.
    play([&] { EXPECT_TRUE(chooseFile(path, "Guardar", "PDF (*.pdf)", true)); }, [](User& u) { u.press(key::Enter); });
    EXPECT_EQ(path, (folder / "Factura 7.pdf").string());

    play([&] { EXPECT_TRUE(chooseFile(path, "Guardar", "PDF (*.pdf)", true)); },
         [&](User& u) {
             // A refused name leaves the window open, so the loop can go on to the next one and at
             // last to copia, which gets the ending of the filter.
             for (const char* own : {"Quorvis.db", "Quorvis.db-wal", "Quorvis.ini"}) {
                 u.type(std::string(own) + "\n");
                 EXPECT_TRUE(u.message().ends_with("Elija otro nombre.")) << own;
                 u.answer("Aceptar");
             }
             u.type("copia\n");
         });
    EXPECT_EQ(path, (folder / "copia.pdf").string());

    path.clear();
    // An absolute path typed as the name is taken whole, though path was empty at the start.
    play([&] { EXPECT_TRUE(chooseFile(path, "Elegir")); },
         [&](User& u) { u.type((folder / "nota.txt").string() + "\n"); });
    EXPECT_EQ(path, (folder / "nota.txt").string());
    // EXPECT goes on after a failure, so the folder is removed then too.
    fs::remove_all(folder);
}
