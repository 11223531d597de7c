/*
 * Scripted users drive real windows to check how amounts are typed and shown. One test types
 * numbers that an entry refuses, tries to go on with two different keys, and then corrects the
 * value. The other measures a list column while its window is open, since the widget is reached
 * from the user's side of play.
 */
#include <gtest/gtest.h>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/internals.h"
#include "runtime/windows/look.h"

using namespace ui;

TEST(Numbers, ARefusedOneSaysHowToWriteItAndNoKeyGoesOnWithTheOldValue) {
    const struct {
        const char *picture, *typed, *told;
    } cases[] = {{"n12.2", "18.500", "hasta 2 decimales: 18500 o 19900.50"},
                 {"n12.2", "19900,50", "tras el punto"},
                 {"n12.`2", "18,500", "tras la coma"},
                 {"n9", "18.000", "número entero"},
                 {"n5.2", "1234567", "fuera de lo que admite"}};
    for (const auto& c : cases) {
        // Neither the initial 1 nor any refused number equals 185, so the last check can only pass
        // with the corrected value.
        qv::Decimal<2> price = 1;
        bool saved = false;
        play(
            [&] {
                Window w("Precio");
                w.entry("Precio:", price, c.picture);
                w.on(key::F5, [&] { saved = true; });
                w.ok();
                EXPECT_TRUE(w.run());
            },
            [&](User& u) {
                u.type(c.typed);
                // The refused text stays in the entry, so both keys meet it: each must raise the
                // message again, and F5 must not reach its handler.
                for (const int key : {key::Enter, key::F5}) {
                    u.press(key);
                    EXPECT_NE(u.message().find(c.told), std::string::npos) << u.message();
                    u.answer("Aceptar");
                }
                u.type("185\n\n");
            });
        EXPECT_FALSE(saved) << c.typed;
        EXPECT_EQ(price, 185) << c.typed;
    }
}

TEST(Numbers, AListCutsItsTextsButNoAmount) {
    struct Row {
        qv::Text<80> name;
        qv::Decimal<2> amount;
    } row;
    std::vector<Row> rows{{"Nevera", 1250000000}};
    Window w("Líneas");
    List& list = w.list(row, rows);
    list.column("Descripción", row.name);
    // A width of 6 is far too small for the sixteen characters of 1,250,000,000.00, so the column
    // has to grow past what was asked.
    list.column("Total", row.amount, "n16.2").width(6);
    play([&] { w.run(); },
         [&](User& u) {
             // The heading is measured 10 narrower than its column, so this is added back before
             // comparing with the text plus its two cell edges.
             const int inset = 10;  // of the place of a heading
             EXPECT_GE(list.state().widget->heading("Total").width() + inset,
                       look::width("1,250,000,000.00", look::font()) + 2 * look::cellEdge);
             u.press(key::Esc);
         });
}
