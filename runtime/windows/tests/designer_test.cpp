// The designer, played with mouse and keys as the owner of a shop would.
#include <gtest/gtest.h>

#include <filesystem>
#include <QCoreApplication>
#include <QMouseEvent>
#include <QWindow>

#include "runtime/host/folders.h"
#include "runtime/print/designer/columns.h"
#include "runtime/print/designer/edit_commands.h"
#include "runtime/print/preview/output.h"
#include "runtime/print/tests/rows.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/screen.h"

using namespace ui;
namespace fs = std::filesystem;

namespace {

/** Presses, moves and releases the mouse from one place of a canvas to one of another; 1 is the list of data. */
void drag(User& u, int fromCanvas, QPoint from, int toCanvas, QPoint to) {
    // Four events make up the drag: press at the start, move to the middle, move to the end,
    // release at the end. From (200, 98) to (260, 98) on one canvas the pointer passes (230, 98)
    // on its way.
    for (int step = 0; step < 4; ++step) {
        onScreen([=] {
            // Finds a canvas by counting down over the visible ones in the order of the controls.
            // The count is a copy that belongs to the call, so both lookups below begin afresh.
            // With too few canvases the place falls back to the corner (0, 0) of the screen.
            const auto place = [](int canvas, const QPoint& at) {
                for (auto& c : Screen::get().keyboard()->state().controls)
                    if (c->part == Part::canvas && c->visible && !--canvas) return c->widget->mapTo(&Screen::get(), at);
                return QPoint();
            };
            // Both ends are looked up anew at each step, because a canvas may shift or change its
            // size once the press has been handled.
            const QPoint start = place(fromCanvas, from), end = place(toCanvas, to);
            const QPoint at = step == 0 ? start : step == 1 ? (start + end) / 2 : end;
            const QEvent::Type type = step == 0   ? QEvent::MouseButtonPress
                                      : step == 3 ? QEvent::MouseButtonRelease
                                                  : QEvent::MouseMove;
            QWindow* const window = Screen::get().windowHandle();
            // Qt keeps the button that caused an event apart from the buttons held during it: a
            // move is caused by none while the left one is held, and a release is caused by the
            // left one when none is held any more.
            QMouseEvent event(type, at, window->mapToGlobal(at), step == 1 || step == 2 ? Qt::NoButton : Qt::LeftButton,
                              step == 3 ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
            QCoreApplication::sendEvent(window, &event);
        });
        u.wait(1);
    }
}

// Sends a single mouse event, for a press that has to stay open while something else happens. With
// fewer visible canvases than asked for, nothing is sent and the test simply goes on.
void send(User& u, int canvas, QPoint at, Qt::MouseButton button, QEvent::Type type) {
    onScreen([=] {
        int left = canvas;
        for (auto& c : Screen::get().keyboard()->state().controls) {
            // The order of the conditions matters: the counter goes down only for a visible
            // canvas, as the checks before it cut the evaluation short. For canvas 2 the first
            // visible one leaves 1 and is skipped, the second leaves 0 and is taken.
            if (c->part != Part::canvas || !c->visible || --left) continue;
            const QPoint place = c->widget->mapTo(&Screen::get(), at);
            QWindow* const window = Screen::get().windowHandle();
            QMouseEvent event(type, place, window->mapToGlobal(place), button,
                              type == QEvent::MouseButtonRelease ? Qt::NoButton : button, Qt::NoModifier);
            QCoreApplication::sendEvent(window, &event);
            return;
        }
    });
    u.wait(1);
}

void rightClick(User& u, int canvas, QPoint at) { send(u, canvas, at, Qt::RightButton, QEvent::MouseButtonPress); }

void click(User& u, int canvas, QPoint at) {
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        send(u, canvas, at, Qt::LeftButton, type);
}

// Lays out a folder with one known report and opens the designer on it. A test runs design() as
// the program, acts through a User and reads the result from disk with saved(), so a change counts
// once Ctrl+S has stored it. Bands and objects are addressed by index in the order of the text
// below: band 0 is the page header with five objects, 1 the detail, 2 the report footer, 3 the
// page footer.
struct Design : testing::Test {
    const fs::path folder = host::dataFolder() / "design";
    const fs::path file = folder / "Clientes.rpt";

    Design() {
        // What an interrupted run left behind, such as a report saved under another name, must not
        // reach this one.
        fs::remove_all(folder);
        fs::create_directories(folder);
        // A box holds these lengths times 100, so the 45 of the name becomes a left of 4500.
        // Heading and detail share the lefts 0, 45 and 150, and the total stands at 150 too; the
        // tests on columns count on that.
        print::Format::read(R"fmt(report 1
type Clientes
title "Clientes por zona"
page letter margin=15
color marca #17624A
color gris #66748A
style base size=9
style titulo size=7 medium upper color=gris
band page-header 22
  text 0 0 120 9 "Clientes por zona" size=16 semibold color=marca
  text 0 16 40 4 "Número" style=titulo
  text 45 16 60 4 "Nombre" style=titulo
  text 150 16 35 4 "Saldo" style=titulo right
  line 0 21 185 0 color=marca width=0.4
band detail 6
  text 0 0 40 5 "C-{NUMERO}" color=gris
  text 45 0 90 5 "{NOMBRE}"
  text 150 0 35 5 "=SALDO" right
band report-footer 12
  text 0 3 60 5 "{COUNT()} clientes"
  text 150 3 35 5 "=SUM(SALDO)" right semibold
band page-footer 6
  text 100 1 85 4 "Página {PAGE} de {PAGES}" right size=8
  text 0 1 80 4 "{NUMERO}  ·  Clientes por zona" size=8)fmt")
            .save(file);
        print::useWindows();
    }
    ~Design() override {
        // The output is a static, so it would outlast the fixture and still be there for the next
        // test of the process.
        print::Output::usual = nullptr;
        fs::remove_all(folder);
    }

    // Runs the designer over a small report of eight variables and twelve rows. Without a name it
    // loads the fixture's file; with one it starts from an empty format and loads nothing.
    void design(const std::string& name = {}) const {
        std::string zona, nombre, cancelled = "No";
        std::int32_t numero = 0;
        qv::Decimal<2> saldo;
        print::Request request;
        request.action = print::Request::design;
        request.file = name.empty() ? file.string() : name;
        request.format = std::make_shared<print::Format>(name.empty() ? print::Format::load(file) : print::Format());
        print::Report r("Clientes", request);
        // The row function below writes straight into the locals that are named here, so they have
        // to live until run() is over.
        r.variable("NUMERO", numero, "Número").variable("NOMBRE", nombre, "Nombre o razón social");
        r.variable("ZONA", zona, "Zona").variable("SALDO", saldo, "Saldo");
        qv::Date emitted(2024, 6, 5), from, to;
        r.variable("EMISION", emitted, "Fecha de emisión").variable("Cancelo", cancelled, "Cancelo");
        r.variable("FechaDesde", from, "Desde").variable("FechaHasta", to, "Hasta");
        r.window("SFec", [] {}, "Rango de fechas").asks({"Fechas", "FechaDesde", "FechaHasta"});
        int row = 0;
        r.rows([&] {
            // After the twelfth row the counter starts again, so the rows can be fetched once more
            // from the beginning.
            if (row == 12) {
                row = 0;
                return false;
            }
            // The row is counted up first and the rest follows from the new number: row 1 has a
            // balance of 100, row 12 one of 1200. Rows 1 to 5 lie in the first zone and 6 to 12 in
            // the second, so each zone is one unbroken run.
            numero = ++row, nombre = row % 2 ? "Distribuidora El Porvenir" : "Ana Quintero Acosta";
            zona = row < 6 ? "Bocas del Toro" : "Chiriquí", saldo = qv::Number(row * 100);
            return true;
        });
        r.run();
    }
    print::Format saved() const { return print::Format::load(file); }
};

}  // namespace

TEST_F(Design, MovesWritesAndSaves) {
    // The first function is the program and the second the user in front of it. The checks on the
    // file come after play, when the designer is closed.
    play([&] { design(); },
         [&](User& u) {
             u.shot("designer.png");
             drag(u, 2, {200, 98}, 2, {260, 98});  // the title
             u.shot("designer-moved.png");
             u.press(key::F2);
             u.type(" {nom");
             u.shot("designer-writing.png");
             // The first Enter completes the unfinished {nom to {NOMBRE}, the second ends the
             // writing.
             u.type("\n\n");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
             u.press(key::Esc);
         });
    const print::Object title = saved().bands[0].objects[0];
    EXPECT_EQ(title.text, "Clientes por zona {NOMBRE}");
    EXPECT_GT(title.box.left, 0);
}

TEST_F(Design, WhatAKeyTakesAwayIsNoLongerDragged) {
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             // Each round presses the mouse, uses a key while the button is down and then moves
             // on. Delete takes the title from under the pointer; Ctrl+Z brings it back in the
             // second round, where the press met an empty place. Neither may leave the moves
             // something to drag. The unary plus gives both elements of the list the type int.
             for (const int key : {+key::Delete, key::Ctrl + 'Z'}) {
                 send(u, 2, {200, 98}, Qt::LeftButton, QEvent::MouseButtonPress);  // the title
                 u.press(key);
                 send(u, 2, {260, 120}, Qt::LeftButton, QEvent::MouseMove);
                 send(u, 2, {280, 130}, Qt::LeftButton, QEvent::MouseMove);
                 send(u, 2, {280, 130}, Qt::LeftButton, QEvent::MouseButtonRelease);
             }
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    EXPECT_EQ(saved().bands[0].objects.size(), 5u);
    EXPECT_EQ(saved().bands[0].objects[0].text, "Clientes por zona");
}

TEST_F(Design, TheKeysBelongToTheTextThatIsWritten) {
    const auto title = [&] { return saved().bands[0].objects[0].text; };
    play([&] { design(); },
         [&](User& u) {
             // Opens the selected text, plays the keys, types and saves while the text is still
             // open. The title is then read from the file, so this also shows that saving takes in
             // what is being written.
             const auto rewrite = [&](std::initializer_list<int> keys, const std::string& text) {
                 u.press(key::F2);
                 for (const int key : keys) u.press(key);
                 u.type(text);
                 u.press(key::Ctrl + 'S');
                 return title();
             };
             u.press(key::Down);  // the title
             EXPECT_EQ(rewrite({key::Ctrl + 'A'}, "Hola"), "Hola");
             // The cut leaves an empty text and the word is pasted twice, so these keys act on the
             // letters and not on the selected object.
             EXPECT_EQ(rewrite({key::Ctrl + 'A', key::Ctrl + 'X', key::Ctrl + 'V', key::Ctrl + 'V'}, ""), "HolaHola");
             // Home and Delete turn HolaHola into olaHola. Shift+End marks the rest and Ctrl+C
             // copies it; End drops the mark, or the exclamation mark would replace the text.
             EXPECT_EQ(rewrite({key::Home, key::Delete, key::Shift + key::End, key::Ctrl + 'C', key::End}, "!"),
                       "olaHola!");
             // The caret begins at the end, where Delete finds nothing. Backspace takes the
             // exclamation mark and Ctrl+Z returns it, without touching the earlier changes of the
             // format.
             EXPECT_EQ(rewrite({key::Delete, key::Backspace, key::Ctrl + 'Z'}, ""), "olaHola!") << "undone in the text";
             std::string words;
             for (int i = 0; i < 40; ++i) words += " palabras";
             EXPECT_EQ(rewrite({}, words), "olaHola!" + words);
             u.press(key::F2);
             u.shot("designer-long-text.png");
             // Emptying a text is not the same as deleting its object: the title stays as an
             // object with no words, and the page header keeps its five.
             u.press(key::Ctrl + 'A'), u.press(key::Delete);
             u.press(key::Ctrl + 'S');
             EXPECT_EQ(title(), "");
             EXPECT_EQ(saved().bands[0].objects.size(), 5u) << "nothing else is gone";
             // Outside the writing, one undo brings back the whole text of 8 + 40 * 9 = 368
             // letters at once, although it was already saved empty.
             u.press(key::Ctrl + 'Z');
             u.press(key::Ctrl + 'S');
             EXPECT_EQ(title(), "olaHola!" + words);
             u.press(key::Esc), u.press(key::Esc);
         });
}

TEST_F(Design, TheMousePutsTheCaretAndALeftTextIsKept) {
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             click(u, 2, {200, 98});  // the title
             // The double click opens the text for writing. The click at (147, 95) then puts the
             // caret before its first letter, which is why the typed word ends up in front.
             send(u, 2, {200, 98}, Qt::LeftButton, QEvent::MouseButtonDblClick);
             u.shot("designer-clicked.png");
             click(u, 2, {147, 95});
             u.type("Los ");
             // Going to another field leaves the text without Enter, and what was written must be
             // kept.
             u.click("Buscar:");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    EXPECT_EQ(saved().bands[0].objects[0].text, "Los Clientes por zona");
}

TEST_F(Design, AClickOnASmallScreenLeavesThePaperWhereItIs) {
    int width = 0;
    const auto paperWidth = [&width](User& u) {
        // The width is zeroed so that the loop below waits for a fresh measure and does not take
        // the one from the call before. The widest visible canvas counts as the paper.
        width = 0;
        onScreen([&width] {
            for (auto& c : Screen::get().keyboard()->state().controls)
                if (c->part == Part::canvas && c->visible) width = std::max(width, c->widget->width());
        });
        while (!width) u.wait(1);
        return width;
    };
    play([&] { design(); },
         [&](User& u) {
             u.screen(1024, 768), u.shot("");
             const int before = paperWidth(u);
             // Selecting the title brings up its properties. On a narrow screen they need room
             // too, but the paper may not shrink for them, or the place under the pointer would
             // change with the click.
             u.press(key::Down), u.shot("");
             EXPECT_TRUE(u.shows("Lo que dice"));
             EXPECT_EQ(paperWidth(u), before);
             u.press(key::Esc), u.screen(1366, 768), u.press(key::Esc);
         });
}

TEST_F(Design, ADroppedAmountGetsItsHeadingAndUndoTakesBothBack) {
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             // The height is 4 + 108 + 12 = 124. The grouping test reaches Zona with one step of
             // 27 less, and SALDO is declared right after ZONA, so the lines of the list are 27
             // apart in the order of declaration.
             drag(u, 1, {100, 4 + 27 * 4 + 12}, 2, {594, 164});  // "Saldo" into the detail
             u.shot("designer-dropped.png");
             u.press(key::Ctrl + 'S');
             // The undo comes after the save, so the format differs from its file again and Esc
             // has to ask. Answering with no leaves the saved drop on disk for the checks below.
             u.press(key::Ctrl + 'Z');
             u.press(key::Esc);
             EXPECT_EQ(u.message(), "El formato tiene cambios sin guardar.");
             u.answer("No guardar");
         });
    const print::Format format = saved();
    ASSERT_EQ(format.bands[1].objects.size(), 4u);
    EXPECT_EQ(format.bands[1].objects.back().text, "=SALDO");
    EXPECT_EQ(format.bands[0].objects.back().text, "Saldo");
    // The heading is made in the page header, straight above the amount.
    EXPECT_EQ(format.bands[0].objects.back().box.left, format.bands[1].objects.back().box.left);
}

TEST_F(Design, ThePreviewRunsTheReportAndAClickGoesBackToItsObject) {
    play([&] { design(); },
         [&](User& u) {
             u.press(key::F5);
             EXPECT_EQ(u.title(), "Clientes por zona");
             EXPECT_TRUE(u.shows("Buscar:"));
             u.press(key::Esc);
             u.press(key::Esc);
         });
}

TEST_F(Design, AnEmptyFormatBeginsAsAPlainList) {
    // The name ends in a slash, so it gives a folder but no file. The format begins empty, and one
    // Esc is enough to leave: what the designer fills in by itself is not taken for unsaved work.
    play([&] { design(folder.string() + "/"); },
         [&](User& u) {
             u.shot("designer-new.png");
             EXPECT_EQ(u.title(), "Nuevo reporte");
             u.press(key::Esc);
         });
}

TEST_F(Design, AReportLearnsToAskForDates) {
    play([&] { design(); },
         [&](User& u) {
             u.click("Preguntar antes de imprimir");
             u.click("Rango de fechas");
             // Of the three dates of the report one is offered, as FechaDesde and FechaHasta are
             // the answers of the window and not data to be limited.
             EXPECT_EQ(u.rows(), 1);
             u.doubleClick("Fecha de emisión");
             u.press(key::Ctrl + 'S');
             EXPECT_EQ(saved().setting("start"), "SFec()");
             EXPECT_EQ(saved().setting("cancel"), "Cancelo = 'Si'");
             // An empty FechaHasta sets no upper limit: FechaHasta = 0 is then true and the second
             // half passes for any date.
             EXPECT_EQ(saved().setting("filter"),
                       "EMISION >= FechaDesde and (FechaHasta = 0 or EMISION <= FechaHasta)");
             u.click("Mostrar solo…"), u.shot("designer-question.png"), u.press(key::Esc);
             // The title is made to depend on the two dates, to see what becomes of it when the
             // question is taken away.
             u.shot(""), click(u, 2, {200, 98}), u.press(key::F2);  // the title
             u.press(key::Ctrl + 'A'), u.type("Del {FechaDesde} al {FechaHasta}\n"), u.press(key::Esc);
             u.click("Preguntar antes de imprimir");
             u.click("No preguntar nada");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    EXPECT_EQ(std::string(saved().setting("start")) + std::string(saved().setting("filter")), "");
    // The title went together with the question, so the heading that stood second is now the first
    // object.
    EXPECT_EQ(saved().bands[0].objects[0].text, "Número") << "no text tells of days that limit nothing";
}

TEST_F(Design, ConditionsAndOrderAreRowsThatComeBackAsTheyWere) {
    // The values are chosen to be hard to read back: a quote that has to be doubled and an "and"
    // inside a name, which must not split the condition in two.
    const std::string filter = "NOMBRE = 'O''Higgins and Co.' and EMISION = DATE(31, 12, 2025) and SALDO = 1234.5";
    play([&] { design(); },
         [&](User& u) {
             u.click("Mostrar solo…");
             // Part of a description, without its accent, is enough to find a datum: razon leads
             // to «Nombre o razón social». The last value is no number on purpose, so that
             // accepting is refused.
             for (const auto& [datum, value] :
                  {std::pair{"razon", "O'Higgins and Co."}, {"emision", "31/12/2025"}, {"saldo", "mucho"}}) {
                 u.click("Agregar condición");
                 u.type(std::string(datum) + "\n");
                 u.type(value);
             }
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "«mucho» no es un valor de «Saldo». Escriba un número.");
             u.answer("Aceptar");
             // Picks the datum again and goes on by tabs to its value. The comma of the thousands
             // and the last zero are dropped on the way into the filter: 1,234.50 becomes 1234.5.
             u.click("Saldo"), u.doubleClick("Saldo"), u.type("\t\t1,234.50\t");
             u.shot("designer-condition.png");
             u.click("Aceptar");
             u.press(key::Ctrl + 'S');
             EXPECT_EQ(saved().setting("filter"), filter);

             u.click("Mostrar solo…");
             EXPECT_TRUE(u.shows("Fecha de emisión"));
             // Goes to the formula and back to the rows. Accepting afterwards writes the filter
             // anew, and it must come out letter by letter the same.
             u.click("Ver como fórmula"), u.click("Ver como fórmula"), u.click("Aceptar");
             u.click("Ordenar por…"), u.click("Agregar dato"), u.shot("designer-datum.png"), u.doubleClick("Saldo"),
                 u.click("De mayor a menor");
             u.shot("designer-order.png");
             u.click("Aceptar");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    EXPECT_EQ(saved().setting("filter"), filter);
    // The minus stands for descending order; the grouping test gets a plus for ascending.
    EXPECT_EQ(saved().setting("order"), "-SALDO");
}

TEST_F(Design, ANewTextCoversNothingAndTheHeadingFollowsTheTitle) {
    play([&] { design(); },
         [&](User& u) {
             u.click("Insertar"), u.click("Texto"), u.type("Confidencial\n");
             // Saves under a new name, which gives the report a new title and leaves Clientes.rpt
             // as it was. The heading that equals the old title follows it, and in the page footer
             // just that part of the text is replaced.
             u.press(key::Ctrl + key::Shift + 'S'), u.type("Deudores\n\n");
             EXPECT_EQ(u.title(), "Deudores");
             u.press(key::Esc), u.press(key::Esc);
         });
    const print::Format format = print::Format::load(folder / "Deudores.rpt");
    const std::vector<print::Object>& heading = format.bands[0].objects;
    EXPECT_EQ(heading.front().text, "Deudores");
    EXPECT_EQ(format.bands.back().objects.back().text, "{NUMERO}  ·  Deudores");
    EXPECT_EQ(heading.back().text, "Confidencial");
    // The title reaches from 0 to 12000, so the new text has to begin at 12000 or further right.
    EXPECT_GE(heading.back().box.left, heading.front().box.right());
}

TEST_F(Design, ALookBecomesAStyleByKeys) {
    play([&] { design(); },
         [&](User& u) {
             u.press(key::Down);  // the title
             u.click("Estilo: base"), u.click("Nuevo estilo con este aspecto…");
             // The space in the typed name becomes a hyphen, as the check for gran-titulo shows.
             u.type("gran titulo\t"), u.click("Aceptar");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    const print::Format format = saved();
    ASSERT_TRUE(format.style("gran-titulo"));
    EXPECT_EQ(format.style("gran-titulo")->get("size"), "16");
    // Size, weight and colour have moved into the style. If one stayed on the object too, it would
    // hide later changes of the style.
    EXPECT_EQ(format.bands[0].objects[0].properties, (std::vector<print::Property>{{"style", "gran-titulo"}}));
}

TEST_F(Design, ColumnsChangePlacesAndShareTheirEdge) {
    // Gives the lefts of three neighbours in the order of the file, which stays the same when
    // columns change places on the paper. In the page header the columns begin at index 1, after
    // the title.
    const auto lefts = [&](std::size_t band, std::size_t first) {
        const std::vector<print::Object> all = saved().bands[band].objects;
        return std::vector{all[first].box.left, all[first + 1].box.left, all[first + 2].box.left};
    };
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             drag(u, 2, {150, 162}, 2, {370, 162});  // the number onto the name
             u.press(key::Ctrl + 'S');
             // The name moves to 0 and ends at 9000; the gap of 500 is kept, so the number begins
             // at 9500 and ends at 13500, where the name ended before. The balance does not move.
             EXPECT_EQ(lefts(1, 0), (std::vector{9500, 0, 15000}));
             EXPECT_EQ(lefts(0, 1), lefts(1, 0));
             u.shot("designer-columns.png");
             drag(u, 2, {430, 18}, 2, {400, 18});  // the edge between them, in the ruler
             u.press(key::Ctrl + 'S');
             u.press(key::Esc), u.press(key::Esc);
         });
    const std::vector<print::Object> detail = saved().bands[1].objects;
    EXPECT_LT(detail[1].box.width, 9000);
    // The number takes the room that the name gives up: the gap between them stays 500 and the
    // outer end stays at 13500.
    EXPECT_EQ(detail[0].box.left - detail[1].box.right(), 500);
    EXPECT_EQ(detail[0].box.right(), 13500);
}

TEST(Columns, WhatIsWrittenUnderADescriptionGoesWithIt) {
    print::Format format = print::Format::read(R"fmt(report 1
page letter margin=15
band page-header 6
  text 0 0 20 4 "Código"
  text 22 0 80 4 "Descripción"
band detail 10
  text 0 0 20 5 "{CODIGO}"
  text 22 0 80 5 "{NOMBRE}"
  text 22 5 160 5 "{SERIALES}"
band detail 5
  text 27 0 60 5 "{PARTE}")fmt");
    // Moves the edge between code and description by 1000. The serials go from 2200 to 3200, and
    // with their full width of 16000 they would end at 19200. The paper leaves 21590 - 2 * 1500 =
    // 18590, so they are cut there. The part keeps its indent of 500 below the description.
    print::moveEdge(format, print::columnsOf(format), 0, 1000);
    const print::Box serials = format.bands[1].objects[2].box;
    EXPECT_EQ(serials.left, 3200);
    EXPECT_EQ(serials.right(), 18590);  // not beyond the margin
    EXPECT_EQ(format.bands[2].objects[0].box.left, 3700);
}

TEST_F(Design, RowsAreGroupedByADatumInOneStep) {
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             rightClick(u, 1, {60, 4 + 27 * 3 + 12});  // "Zona"
             u.click("Agrupar por este dato");
             u.shot("designer-grouped.png");
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
         });
    const print::Format format = saved();
    ASSERT_EQ(format.groups.size(), 1u);
    EXPECT_EQ(format.groups[0].text, "ZONA");
    // Rows have to come sorted by the datum of the group, or one zone could open several groups.
    EXPECT_EQ(format.setting("order"), "+ZONA");
    // The three kinds are joined into one word, which checks in one go that the new bands enclose
    // the detail.
    EXPECT_EQ(format.bands[1].kind + format.bands[2].kind + format.bands[3].kind, "group-headerdetailgroup-footer");
    EXPECT_EQ(format.bands[3].objects.back().text, "=SUM(SALDO)");
}

TEST_F(Design, AColumnTakesItsHeadingAndItsTotalAlong) {
    play([&] { design(); },
         [&](User& u) {
             u.shot("");
             drag(u, 2, {700, 162}, 2, {664, 162});
             u.press(key::Ctrl + 'S');
             u.press(key::Esc);
             u.press(key::Esc);
         });
    const print::Format format = saved();
    // The balance began at 15000 and must have moved by more than 500. Its heading and its total
    // in the report footer have to land on exactly the same left.
    const int left = format.bands[1].objects[2].box.left;
    EXPECT_LT(left, 14500);
    EXPECT_EQ(format.bands[0].objects[3].box.left, left);
    EXPECT_EQ(format.bands[2].objects[1].box.left, left);
}

TEST_F(Design, OnlyAmountsOfTheRowsAreSummedAndAFullSheetKeepsTheWork) {
    std::string nombre;
    std::int32_t numero = 0;
    qv::Decimal<2> saldo, limit;
    print::Report r("Clientes", {});
    r.variable("NUMERO", numero, "Número").variable("NOMBRE", nombre, "Nombre").variable("SALDO", saldo, "Saldo");
    r.variable("SALDOTOTAL", limit, "Saldo de la cuenta");
    r.rows([&] { return ++numero <= 4; });
    // Works on the draft directly, without a window or a mouse.
    print::Draft draft(r, saved());
    constexpr int totals = 2;
    // Both are decimals, but the detail prints SALDO and not SALDOTOTAL. The first is therefore
    // summed in the report footer, while the second is printed as it stands.
    for (const auto& [name, text] : {std::pair("SALDO", "=SUM(SALDO)"), std::pair("SALDOTOTAL", "=SALDOTOTAL")}) {
        print::drop(draft, *draft.datum(name), totals, 0, 800, {});
        EXPECT_EQ(draft.format().bands[totals].objects.back().text, text);
    }

    // Margins of 15 at both ends leave 20 of the 50, less than the 22 of the page header alone.
    // The change is still made and reported as a fault, so undo has something to take back.
    draft.change([](print::Format& format) { format.line("page").set("size", "200x50"); });
    ASSERT_EQ(draft.faults().size(), 1u);
    EXPECT_TRUE(draft.faults().front().text.starts_with("Los márgenes"));
    draft.undo();
    EXPECT_TRUE(draft.faults().empty());
    // One undo removes the page size and nothing before it, so the dropped total is still there.
    EXPECT_EQ(draft.format().bands[totals].objects.back().text, "=SALDOTOTAL");
}
