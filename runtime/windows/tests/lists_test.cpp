/*
 * Tests lists at two levels: ListModel alone, which fetches and numbers rows, and whole windows
 * worked by a scripted user. Rows come from a vector in memory or from a table of 3000 records. In
 * both cases a row is read into one bound variable, which has to hold the highlighted row again
 * once other rows have been fetched. After a search in the table the rows carry provisional
 * numbers until they are counted, and many checks make sure that a user sees nothing of that
 * change. Row contents are derived from the row number, so an expected value can be computed.
 */
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QWheelEvent>
#include <QWindow>

#include <cstddef>
#include <random>

#include "runtime/session.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/lists/model.h"
#include "runtime/windows/panel.h"
#include "runtime/windows/screen.h"

#pragma GCC diagnostic ignored "-Winvalid-offsetof"

using namespace ui;

namespace {

// The codes come from items(); level is 1 unless a test builds a tree.
struct Item {
    qv::Text<10> code;
    std::int32_t amount = 0;
    std::int32_t level = 1;
};

// Pads the number to four digits, so 37 becomes 0037 and the order of the text is the order of the
// numbers. count may be 10000 at most: with five digits the subtraction would wrap around and ask
// for a huge string.
std::vector<Item> items(int count) {
    std::vector<Item> all(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        const std::string number = std::to_string(i);
        all[static_cast<std::size_t>(i)].code = std::string(4 - number.size(), '0') + number;
        all[static_cast<std::size_t>(i)].amount = i;
    }
    return all;
}

// A ListModel without a window. The view loads a row into item, and the function given to the
// model turns item into cells, counting how often it does so. The members are in order of need:
// item before the view on it, and both before rows. The function captures this, so the object must
// stay where it is.
struct Shown {
    explicit Shown(std::vector<Item>& all) : view(item, all) {}
    Item item;
    qv::View view;
    int formatted = 0;
    ListModel rows{view, [this](Line& line) { line.cells.push_back(item.code.str()), ++formatted; }};
    std::string at(std::int64_t row) {
        // line() gives null for a row that does not exist, which comes out here as the word none.
        const Line* line = rows.line(row);
        return line ? line->cells[0] : "none";
    }
};

/** A row of a large table. */
struct Entry : qv::Record {
    qv::Text<10> code;
    Entry();
};
// offsetof needs the complete Entry, and the constructor of Entry needs the table. That is why the
// constructor is only declared in the struct and defined after the table.
constexpr qv::Column entryColumns[] = {{"CODE", qv::Kind::text, 10, 0, offsetof(Entry, code)}};
constexpr qv::KeyPart entryCode[] = {{0}};
constexpr qv::Key entryKeys[] = {{"KEYENT01", entryCode, true, true}};
constinit const qv::Table entryTable = {"Entry",      "ENT",     "ENTRIES", qv::Place::work,
                                        entryColumns, entryKeys, {},        nullptr};
Entry::Entry() : Record(entryTable) {}

// Gives each test its own table of 3000 records in memory. The session is pointed at the store
// before the first insert, because the table lives in the work place of the session.
class LongList : public testing::Test {
  protected:
    static constexpr int size = 3000;
    LongList() {
        qv::Session::current().stores.work = store.get();
        qv::createTable(*store, entryTable);
        // One transaction for the whole loop, so that the 3000 inserts are not committed one by
        // one.
        qv::inTransaction(*store, [&] {
            for (int i = 0; i < size; ++i) {
                Entry one;
                one.code = codeOf(i);
                qv::insert(one);
            }
        });
    }
    // The session outlives the fixture. This body runs before the members are destroyed, so the
    // session lets go of the store while it still exists.
    ~LongList() override { qv::Session::current().stores.work = nullptr; }
    // Rows 0 to 2999 give 100000 to 129990. With six digits throughout, text order is row order,
    // and the steps of ten leave codes in between that no row has.
    static std::string codeOf(int row) { return std::to_string(100'000 + row * 10); }

    const std::unique_ptr<qv::Connection> store = qv::openFile(":memory:");
    Entry entry;
};

}  // namespace

/** Whatever number the rows have for the moment, each follows the one before it, from the first to the last. */
TEST_F(LongList, KeepsItsRowsInOrderWhileTheirNumbersWait) {
    qv::View view(entry);
    ListModel rows(view, [this](Line& line) { line.cells.push_back(entry.code.str()); });
    rows.restart();
    // Jumps to the middle by code, which must not cost a count of the 1500 rows before it. From
    // here on row() is a provisional number.
    rows.locate(codeOf(size / 2));
    EXPECT_FALSE(rows.numbered()) << "the rows before it were counted";
    rows.go(0);
    // A fixed seed makes a failure come back at the same step. The remainder is used because the
    // standard fixes the output of mt19937 but not that of its distributions.
    std::mt19937 chance(1);
    const auto any = [&](int below) { return static_cast<int>(chance() % static_cast<unsigned>(below)); };
    int at = 0;  // the highlighted row
    for (int step = 0; step < 4000; ++step) {
        // Of 40 equal chances one is a search, one a count and one a reload; the other 37 move the
        // highlight.
        const int what = any(40);
        if (what == 0) {
            // Two searches in three go to any row, and the rest are shared between the first
            // hundred and the last hundred, where the ends of the list come into play.
            at = any(3) ? any(size) : any(2) ? any(100) : size - 1 - any(100);
            rows.locate(codeOf(at));
        } else if (what == 1) {
            // count() settles the real numbers, so row() can be compared with at right after it
            // and not at other steps.
            ASSERT_EQ(rows.count(), size);
            ASSERT_EQ(rows.row(), at);
        } else if (what == 2) {
            rows.reload();
        } else {
            // An odd number moves forward, an even one back: by 0 to 29 rows three times in four,
            // otherwise by 60. The step is added to row(), so it works with provisional numbers
            // too.
            const int by = (what % 2 ? 1 : -1) * (any(4) ? any(30) : 60);
            rows.go(rows.row() + by);
            // The model has to stop at the first and last row; the expected position is held to
            // the same limits.
            at = std::clamp(at + by, 0, size - 1);
        }
        ASSERT_EQ(entry.code.str(), codeOf(at)) << "step " << step;
        // Looks up to 20 rows to either side of the highlight. Past the ends line() has to give
        // null, which both sides write as an empty text.
        const int beside = any(41) - 20;
        const Line* const line = rows.line(rows.row() + beside);
        const bool exists = at + beside >= 0 && at + beside < size;
        ASSERT_EQ(line ? line->cells[0] : "", exists ? codeOf(at + beside) : "") << "step " << step;
    }
}

TEST_F(LongList, IsScrolledToItsEndsAfterASearch) {
    // A negative count turns the wheel up. One notch, 120 in Qt, is taken as three rows, so 150
    // rows are 50 events.
    const auto turnWheel = [](int rows) {  // in the middle of the screen, where the window is
        // The count is captured by value because this function may run after turnWheel has
        // returned.
        onScreen([rows] {
            const QPointF middle = Screen::get().rect().center();
            for (int i = 0; i < std::abs(rows); i += 3) {
                QWheelEvent event(middle, middle, {}, {0, rows < 0 ? 120 : -120}, {}, {}, Qt::NoScrollPhase, false);
                QCoreApplication::sendEvent(Screen::get().windowHandle(), &event);
            }
        });
    };
    play(
        [&] {
            Window w("Lista");
            w.list(entry).rows(10).column("Código", entry.code);
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.type(codeOf(70));
            EXPECT_EQ(entry.code, codeOf(70));
            // Twelve pages of a list of ten rows are more than the 70 rows above, so the list has
            // to stop at its first row.
            for (int i = 0; i < 12; ++i) u.press(key::PageUp);
            EXPECT_EQ(entry.code, codeOf(0));
            u.type(codeOf(size - 70));
            for (int i = 0; i < 12; ++i) u.press(key::PageDown);
            EXPECT_EQ(entry.code, codeOf(size - 1));
            u.type(codeOf(300));
            // The search left row 300 at the top, and 150 rows up from there is row 150. The next
            // turn asks for twice what is left and has to stop at row 0.
            turnWheel(-150);
            EXPECT_EQ(u.lines()[0], codeOf(150));
            turnWheel(-300);
            EXPECT_EQ(u.lines()[0], codeOf(0));
            u.press(key::Home);  // another search begins
            u.type(codeOf(size - 300));
            // Again more than there is: 600 rows down with fewer than 300 below.
            turnWheel(600);
            EXPECT_EQ(u.lines().back(), codeOf(size - 1));
            u.press(key::Home);
            u.type(codeOf(1500));
            u.press(key::Down);
            EXPECT_EQ(u.row(), codeOf(1501));
            // Kept to compare after the wait: when real numbers replace the provisional ones, the
            // rows in view must not move.
            const std::vector<std::string> lines = u.lines();
            u.shot("");
            u.wait(600);  // meanwhile the rows of a painted list are counted, for the scroll bar
            EXPECT_EQ(u.lines(), lines);
            u.press(key::Down);
            EXPECT_EQ(u.row(), codeOf(1502));
            u.press(key::Home);
            EXPECT_EQ(entry.code, codeOf(0));
            u.press(key::Esc);
        });
}

// The same steps are run with a hidden search field, with one that shows what is sought, and with
// one that receives the letters. In the three cases the text of a finished search must not be
// joined to the next one.
TEST_F(LongList, BeginsANewSearchAfterEnterAButtonOrItsKey) {
    enum Field { none, shows, takesLetters };  // what the search field does
    for (const Field kind : {none, shows, takesLetters}) {
        std::string sought;
        play(
            [&] {
                Window w("Lista");
                Control& field = w.entry("Buscar:", sought).hidden(kind == none);
                List& list = w.list(entry).rows(10).column("Código", entry.code);
                list.accepted([] {});
                if (kind != none) list.locate(sought);
                if (kind == takesLetters) list.typesInto(field);
                // With the field taking the letters, Enter is pressed there and not in the list,
                // so the field hands the focus back.
                field.on(key::Enter, [&] { w.focus(list); });
                // Shared by the button and F9: both give the focus back to the list without moving
                // the highlight.
                const auto look = [&] { w.focus(list); };
                w.command("&Ver", look);
                w.on(key::F9, look);
                w.cancel();
                w.focus(list);
                w.run();
            },
            [&](User& u) {
                int row = 40;
                // Each search aims 30 rows past the last: 70, 100 and so on to 190. If the old
                // text stayed, 101000 would be added to 100700 and the row would not be found.
                const auto find = [&](const Hook<void()>& end) {
                    row += 30;
                    u.burst(codeOf(row), 20);
                    EXPECT_EQ(u.row(), codeOf(row)) << "search field: " << kind;
                    end();
                    EXPECT_EQ(u.row(), codeOf(row)) << "the highlight stays until the next character";
                    // A hidden field shows nothing to read, so in that case the code is compared
                    // with itself.
                    EXPECT_EQ(kind == none ? codeOf(row) : u.value("Buscar:"), codeOf(row));
                };
                find([&] { u.press(key::Enter); });
                find([&] { u.click("Ver"); });
                find([&] { u.press(key::Alt + 'V'); });
                find([&] { u.press(key::F9); });
                find([&] { u.press(key::Enter), u.press(key::Enter); });
                // The last search was for row 190, code 101900. Backspace leaves 10190 and the 1
                // makes 101901, a code that no row has, so the highlight goes to the next one,
                // 101910, row 191.
                u.press(key::Backspace);
                u.type("1");
                EXPECT_EQ(u.row(), codeOf(row + 1)) << "only the last character was taken back";
                u.press(key::Esc);
            });
    }
}

/** The rows are counted in a pause, but not while a form above has their record. */
TEST_F(LongList, StaysAsItIsBehindAFormThatOpensRightAfterASearch) {
    Entry first;
    first.code = "0";
    // The code 0 sorts before the others and pushes row 1500 to number 1501.
    qv::insert(first);  // so that the row that is searched has an odd number
    std::vector<std::string> before, behind;
    // Reads a given window directly, since the one wanted here lies behind the form. The list is
    // the first control of its window.
    const auto linesOf = [](const Panel& panel) {
        std::vector<std::string> lines;
        for (const QString& line : panel.state().controls.front()->widget->lines()) lines.push_back(line.toStdString());
        return lines;
    };
    // Paints the list into an image and takes one pixel near the lower left corner of the row,
    // away from its text. Updates are switched on just for the grab. color is captured by
    // reference, so the function must not return before the wait.
    const auto stripe = [](User& u) {  // of the second row on the screen
        QColor color;
        onScreen([&] {
            Screen::get().setUpdatesEnabled(true);
            Widget& list = *Screen::get().panels().front()->state().controls.front()->widget;
            const QRect row = list.place(1);
            color = list.grab().toImage().pixelColor(row.left() + 1, row.bottom() - 1);
            Screen::get().setUpdatesEnabled(false);
        });
        u.wait(0);  // until that is done
        return color.name().toStdString();
    };
    play(
        [&] {
            Window w("Lista");
            List& list = w.list(entry).rows(10);
            list.column("Código", entry.code);
            // The form edits the very record that the list reads its rows into. Fetching a row
            // while it is open would overwrite what the form shows.
            list.accepted([&] {
                Window form("Ficha");
                form.entry("Código:", entry.code);
                form.cancel();
                form.run();
            });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.type(codeOf(1500));
            u.shot("");  // a painted list soon wants to count its rows
            before = u.lines();
            const std::string color = stripe(u);
            // Enter comes before the pause in which the rows would be counted, so the count falls
            // due while the form is open. The wait is long enough for it to happen if nothing held
            // it back.
            u.press(key::Enter);
            u.wait(600);
            onScreen([&] { behind = linesOf(*Screen::get().panels().front()); });
            u.wait(0);  // until that is done
            EXPECT_EQ(behind, before);
            u.press(key::Esc);
            u.wait(600);
            EXPECT_EQ(u.lines(), before);
            // The stripes follow the row numbers, so a change from an even provisional number to
            // the real odd one would swap the colors under the user's eyes.
            EXPECT_EQ(stripe(u), color) << "the rows have their real numbers now";
            EXPECT_EQ(u.row(), codeOf(1500));
            u.press(key::Esc);
        });
}

TEST(Lists, EveryRowIsFoundByItsNumberWhateverWayOneComes) {
    auto all = items(5000);
    Shown s(all);
    s.rows.restart();
    EXPECT_EQ(s.formatted, ListModel::pageRows) << "a list opens with one page";
    EXPECT_FALSE(s.rows.counted());
    // The jumps include neighbours, both ends, and steps of 70 to either side of 2500, so that
    // rows are asked for from before and after what was fetched last.
    for (const int row : {63, 64, 4999, 4900, 2500, 2430, 2570, 0, 1000}) EXPECT_EQ(s.at(row), all[row].code) << row;
    EXPECT_EQ(s.at(5000), "none");
    EXPECT_EQ(s.rows.count(), 5000);
    // Walks back from the last row in steps of seven, down to row 1.
    for (int row = 4999; row >= 0; row -= 7) ASSERT_EQ(s.at(row), all[row].code);
    EXPECT_EQ(s.item.code, "0000") << "the variable holds the highlighted row again";
}

TEST(Lists, TheHighlightStaysOnItsRow) {
    auto all = items(300);
    Shown s(all);
    // locate() looks a code up in the sorted order, so the view is sorted by code first.
    s.view.sort({{s.item.code}});
    s.rows.restart();
    s.rows.locate("0150");
    EXPECT_EQ(s.rows.row(), 150);
    EXPECT_EQ(s.item.amount, 150);
    // Takes out codes 0010 to 0019, ahead of the highlight, which leaves 290 rows.
    all.erase(all.begin() + 10, all.begin() + 20);
    s.rows.reload();
    EXPECT_EQ(s.at(0), "0000");
    EXPECT_EQ(s.rows.count(), 290);
    // 02995 sorts after 0299, the last code there is.
    s.rows.locate("02995");
    EXPECT_EQ(s.item.code, "0299") << "nothing follows: the last row";
    all.clear();
    s.rows.reload();
    // An empty list has no highlighted row, given as -1; when rows come back, the first one gets
    // the highlight.
    EXPECT_EQ(s.rows.row(), -1);
    all = items(3);
    s.rows.reload();
    EXPECT_EQ(s.rows.row(), 0);
}

TEST(Lists, BranchesOpenAndClose) {
    auto all = items(6);  // 0 (1 (2, 3), 4), 5
    const int levels[] = {1, 2, 3, 3, 2, 1};
    for (int i = 0; i < 6; ++i) all[static_cast<std::size_t>(i)].level = levels[i];
    Shown s(all);
    s.rows.levels(s.item.level);
    s.rows.restart();
    EXPECT_EQ(s.rows.count(), 6);
    // Row 3 has nothing inside it, so closing there climbs to 0001. The second call closes 0001
    // and hides 0002 and 0003, which leaves 0, 1, 4 and 5.
    s.rows.go(3);
    s.rows.branch(false);  // from a leaf up to its parent
    EXPECT_EQ(s.item.code, "0001");
    s.rows.branch(false);
    EXPECT_EQ(s.rows.count(), 4);
    EXPECT_EQ(s.at(2), "0004");
    s.rows.go(0);
    // Closing the first branch leaves 0000 and 0005. Opening it again brings back 0001 and 0004,
    // but not what 0001 holds.
    s.rows.branch(false);
    EXPECT_EQ(s.rows.count(), 2);
    s.rows.branch(true);
    EXPECT_EQ(s.rows.count(), 4) << "the branch inside is still closed";
}

TEST(Lists, AUserMovesSearchesMarksAndTypesIntoRows) {
    auto all = items(500);
    std::vector<std::int64_t> marked;
    Item item;
    int moves = 0, opened = 0;
    play(
        [&] {
            Window w("Etiquetas");
            auto& list = w.list(item, all);
            list.marks(marked).moved([&] { ++moves; }).accepted([&] { ++opened; });
            list.column("Código", item.code);
            list.column("Etiquetas", item.amount, "n6").inPlace();
            w.cancel();
            EXPECT_FALSE(w.run());
        },
        [&](User& u) {
            EXPECT_EQ(u.rows(), 500);
            EXPECT_EQ(u.row(), "0000\t0");
            u.press(key::Down);
            u.press(key::Space);
            // Marks are kept as row numbers counted from 1 here, so the second row, code 0001, is
            // a 2.
            EXPECT_EQ(marked, std::vector<std::int64_t>{2});
            u.press(key::End);
            EXPECT_EQ(item.code, "0499");
            u.press(key::Home);
            u.type("12\n");
            EXPECT_EQ(all[0].amount, 12);
            EXPECT_EQ(item.code, "0001") << "Enter goes on to the next row";
            u.type("7");
            u.press(key::Esc);
            EXPECT_EQ(all[1].amount, 1);
            EXPECT_EQ(u.title(), "Etiquetas") << "Esc left the cell, not the window";
            // The first click sorts upwards and the second downwards, which puts amount 499 on
            // top.
            u.heading("Etiquetas");
            u.heading("Etiquetas");
            EXPECT_EQ(u.row(), "0499\t499");
            u.doubleClick("0495");
            EXPECT_EQ(opened, 1);
            u.press(key::Esc);
        });
    EXPECT_GE(moves, 4);
}

TEST(Lists, AltAndALetterGoToTheButtonAndAreNeverTyped) {
    auto all = items(5);
    Item item;
    std::string note;
    int presses = 0;
    play(
        [&] {
            Window w("Productos");
            w.list(item, all).column("Código", item.code);
            w.entry("&Nota:", note);
            w.command("&Modificar", [&] { ++presses; });
            w.run();
        },
        [&](User& u) {
            u.press(key::Alt + 'M');
            EXPECT_EQ(presses, 1);
            // N belongs to the field and X to nothing; neither may leave a letter in the note.
            u.press(key::Alt + 'N'), u.press(key::Alt + 'X');
            EXPECT_EQ(u.value("Nota:"), "");
            u.press(key::Esc);
        });
}

TEST(Lists, RowsAreDraggedToAnotherList) {
    auto free = items(5);
    std::vector<Item> chosen;
    Item item, taken;
    play(
        [&] {
            Window w("Campos");
            w.column();
            auto& from = w.list(item, free);
            // The word has to match the one given to drop() below. This list has no drop of its
            // own, so nothing can be left on it.
            from.drag("field").column("Libres", item.code);
            w.column();
            auto& to = w.list(taken, chosen);
            // item still holds the dragged row when the hook runs. The list does not see the new
            // element until it is reloaded.
            to.column("Elegidos", taken.code).drop("field", [&] {
                chosen.push_back(item);
                to.reload();
            });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            // The numbers are the lists dragged from and to, counted from 1.
            u.drag("0003", 1, 2);
            EXPECT_EQ(u.lines(2), std::vector<std::string>{"0003"});
            u.drag("0003", 2, 1);
            EXPECT_EQ(u.rows(1), 5) << "this list takes none";
            u.press(key::Esc);
        });
}

TEST(Lists, ComeBackSortedAsTheirUserLeftThem) {
    auto all = items(9);
    Item item;
    const auto show = [&] {
        // The second text identifies the window from one opening to the next, so the sort order
        // can be found again. show() runs three times for that.
        Window w("Productos", "Productos_Brw");
        w.list(item, all).column("Código", item.code).column("Cantidad", item.amount);
        w.cancel();
        w.run();
    };
    play([&] { show(), show(), show(); },
         [&](User& u) {
             u.heading("Cantidad");
             u.heading("Cantidad");
             u.press(key::Esc);
             EXPECT_EQ(u.row(), "0008\t8");
             u.heading("Cantidad");  // the third click gives the list its own order again
             u.press(key::Esc);
             EXPECT_EQ(u.row(), "0000\t0");
             u.press(key::Esc);
         });
}

TEST(Lists, WhatIsTypedIntoARowIsStoredThereWhenTheMouseLeavesIt) {
    auto all = items(5);
    Item item;
    play(
        [&] {
            Window w("Etiquetas");
            w.list(item, all).column("Código", item.code).column("Etiquetas", item.amount, "n6").inPlace();
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.type("12");
            // The click on another row is what stores the 12; no Enter is pressed.
            u.row("0003");
            u.type("34");
            u.row("0004");
            u.type("1-2");  // this is no value, and a click goes elsewhere all the same
            u.row("0001");
            // The click has moved to row 0001 although 1-2 was refused. Row 4 keeps its 4, and the
            // message has to be answered before typing goes on.
            EXPECT_NE(u.message(), "");
            u.answer("Aceptar");
            u.type("56\n");
            u.click("Salir");
        });
    EXPECT_EQ(all[0].amount, 12);
    EXPECT_EQ(all[3].amount, 34);
    EXPECT_EQ(all[4].amount, 4);
    EXPECT_EQ(all[1].amount, 56);
}

TEST(Lists, ADocumentsLinesHighlightTheLastOneTypedWhateverTheOrder) {
    // Declared outside sell(), so the lines are still there when the window is opened a second
    // time.
    std::vector<Item> all;
    Item item;
    const auto sell = [&] {
        Window w("Venta", "Venta_Frm");
        List& list = sortsForNow(w.list(item, all)).column("Código", item.code).column("Cantidad", item.amount);
        w.on(key::Insert, [&] {
            // Both arguments are worked out before the element is added, so the rows are 9 with 0,
            // 8 with 1, 7 with 2 and 6 with 3. Codes fall as amounts rise, so sorting by code puts
            // the newest line first.
            all.push_back({std::to_string(9 - all.size()), static_cast<std::int32_t>(all.size())});
            list.reload();
            // Has to find the line typed last, even where the sort has put it at the top.
            list.go(-1);
        });
        // Emptying the list also ends the sort chosen by the user, which the script checks with
        // two new lines.
        w.on(key::Delete, [&] { all.clear(), list.reload(); });
        w.cancel();
        w.run();
    };
    play([&] { sell(), sell(); },
         [&](User& u) {
             for (int i = 0; i < 3; ++i) u.press(key::Insert);
             u.heading("Código");
             u.press(key::Insert);
             EXPECT_EQ(u.row(), "6\t3");
             EXPECT_EQ(u.lines()[0], "6\t3");
             u.press(key::Delete);
             for (int i = 0; i < 2; ++i) u.press(key::Insert);
             EXPECT_EQ(u.lines()[0], "9\t0") << "the next document begins in the order of entry";
             u.heading("Código");
             u.press(key::Esc);
             // Although the window has a name, the sort made before Esc is gone: by code, 8 would
             // come before 9.
             EXPECT_EQ(u.lines()[0], "9\t0");
             u.press(key::Esc);
         });
}
