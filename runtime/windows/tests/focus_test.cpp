/*
 * Checks how the focus travels through a window and which handlers run on the way, by keys, by
 * letters of labels and by clicks. Most tests build a Three, run its window as the program and let
 * a scripted user act on it. The handlers write to one shared log, and said() hands it over and
 * empties it, so an expectation covers what happened since the last call. Handlers are set before
 * the window runs, and a last Esc or button closes it.
 */
#include <gtest/gtest.h>

#include "runtime/testing/scripted_user.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace {

/** Three fields and what happened to them, as a line of words. */
struct Three {
    qv::Text<10> a = "1", b = "2", c = "3";
    qv::Decimal<2> amount = 5;
    std::string log;
    Window w{"Prueba"};
    Control &first = w.entry("&Uno:", a), &second = w.entry("&Dos:", b), &third = w.entry("&Tres:", c),
            &sum = w.entry("&Monto:", amount);

    Three() {
        Control* const fields[] = {&first, &second, &third};
        const char* const names[] = {"a", "b", "c"};
        for (int i = 0; i < 3; ++i) {
            // A changed field that is left writes "a! ", a field that is entered "a ". A test that
            // calls accepted or selected again on a field replaces the handler set here, so its
            // word is then missing from the log.
            fields[i]->accepted([this, name = names[i]] { log += std::string(name) + "! "; });
            fields[i]->selected([this, name = names[i]] { log += std::string(name) + " "; });
        }
    }
    std::string said() { return std::exchange(log, ""); }
};

}  // namespace

TEST(Focus, OnlyWhatChangedIsAcceptedOnTheWay) {
    Three t;
    play([&] { t.w.run(); },
         [&](User& u) {
             EXPECT_EQ(t.said(), "a ");
             u.type("x\t");
             // The typed letter replaces the selected 1, the field is accepted, and then the next
             // one is entered. The moves that follow change nothing and so log no acceptance.
             EXPECT_EQ(t.said(), "a! b ");
             EXPECT_EQ(t.a, "x");
             u.press(key::Enter);
             EXPECT_EQ(t.said(), "c ");
             u.press(key::BackTab);
             EXPECT_EQ(t.said(), "b ");
             u.press(key::Alt + 'U');
             EXPECT_EQ(t.said(), "a ");
             u.click("Tres:");
             EXPECT_EQ(t.said(), "c ");
             u.press(key::Esc);
         });
}

TEST(Focus, AHandlersWishWinsOverTheUsers) {
    Three t;
    // The handler runs while the Tab is under way, and its choice counts for more than the next
    // field in order: "stay" holds the focus in the first, other text sends it past the second.
    t.first.accepted([&] { t.w.focus(t.a == "stay" ? t.first : t.third); });
    t.second.selected([&] { t.w.refuse(t.third, "Primero tres"); });
    play([&] { t.w.run(); },
         [&](User& u) {
             u.type("stay\t");
             EXPECT_EQ(u.focus(), "Uno:");
             u.type("x\t");
             EXPECT_EQ(u.focus(), "Tres:");
             u.click("Dos:");
             EXPECT_EQ(u.message(), "Primero tres");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Tres:");
             // A refusal also empties the field that it leads to, which held a 3.
             EXPECT_EQ(u.value("Tres:"), "");
             u.press(key::Esc);
         });
}

TEST(Focus, AComplaintLeadsToTheFieldThatItIsAbout) {
    qv::Text<10> name = "x", code, nowhere;
    bool twin = false;
    Window w("Prueba");
    w.text("Código:", code);  // only shows it
    w.check("Dos claves", twin);
    w.tab("&Nombre");
    w.entry("Nombre:", name);
    w.tab("&Código");
    // Two entries share one variable. A complaint about it has to pick the one that can be seen,
    // and the first of them when both can.
    w.entry("Clave vieja:", code).showIf([&] { return twin; });
    w.entry("Clave:", code);
    w.tab("");
    w.on(key::F5, [&] {
        // The first condition that is true wins. The last one is true in each case and names a
        // variable that has no entry here.
        EXPECT_FALSE(w.passes(qv::firstFailed({
            {name.empty(), "Falta el nombre", name},
            {code.empty(), "Falta la clave", code},
            {true, "Falta algo", nowhere},
        })));
    });
    w.command("&Salir", [&] { w.close(w.passes({})); });
    play([&] { EXPECT_TRUE(w.run()); },
         [&](User& u) {
             const auto complains = [&u](const char* why, const char* field) {
                 u.press(key::F5);
                 EXPECT_EQ(u.message(), why);
                 u.answer("Aceptar");
                 EXPECT_EQ(u.focus(), field);
             };
             complains("Falta la clave", "Clave:");
             twin = true;
             complains("Falta la clave", "Clave vieja:");
             name = "";
             complains("Falta el nombre", "Nombre:");
             name = code = "x";
             // No field belongs to this complaint, so the focus stays where the one before had put
             // it.
             complains("Falta algo", "Nombre:");
             u.click("Salir");
         });
}

TEST(Focus, ATextThatIsNoValueStays) {
    Three t;
    play([&] { t.w.run(); },
         [&](User& u) {
             u.click("Monto:");
             // This is no number, so the variable keeps 5.00, and neither Tab nor a click on
             // another field gets out until the text is mended.
             u.type("1-2-\t");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Monto:");
             EXPECT_EQ(t.amount.text(), "5.00");
             u.click("Uno:");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Monto:");
             u.press(key::Ctrl + 'A');
             u.type("7.5\t");
             EXPECT_EQ(t.amount.text(), "7.50");
             EXPECT_NE(u.focus(), "Monto:");
             u.press(key::Esc);
         });
}

TEST(Focus, ARefusedMoveSwallowsThePress) {
    Three t;
    int presses = 0;
    t.w.command("&Pulsar", [&] { ++presses; });
    t.first.accepted([&] {
        if (t.a == "no") t.w.refuse(t.first, "No vale");
    });
    play([&] { t.w.run(); },
         [&](User& u) {
             // The press would reach the button by mouse or by letter. Both first have to leave
             // the field, and when that is refused the press is lost, not kept for later.
             for (const bool byLetter : {false, true}) {
                 u.type("no");
                 if (byLetter)
                     u.press(key::Alt + 'P');
                 else
                     u.click("Pulsar");
                 EXPECT_EQ(u.message(), "No vale");
                 u.press(key::Enter);
                 EXPECT_EQ(u.focus(), "Uno:");
                 EXPECT_EQ(presses, 0);
             }
             u.type("si");
             u.click("Pulsar");
             u.press(key::Alt + 'P');
             u.press(key::Enter);
             // One click, one letter and one Enter, which works because the focus is now on the
             // button.
             EXPECT_EQ(presses, 3);
             u.press(key::Esc);
         });
}

TEST(Focus, ArrowsAndEscGoBackAndLeaveFromTheFirst) {
    Three t;
    t.w.arrowsMove();
    bool back = false;
    // Tells whether the field was reached by going backwards, as it is here by Esc and then Up.
    t.first.selected([&] { back = t.w.back(); });
    play([&] { EXPECT_FALSE(t.w.run()); },
         [&](User& u) {
             u.press(key::Down);
             u.press(key::Down);
             EXPECT_EQ(u.focus(), "Tres:");
             u.press(key::Esc);
             u.press(key::Up);
             EXPECT_EQ(u.focus(), "Uno:");
             EXPECT_TRUE(back);
             u.press(key::Esc);
         });
}

TEST(Focus, EscGivesUpATextThatIsNoValue) {
    Three t;
    qv::Date day(2026, 3, 10);
    t.w.entry("Día:", day);
    t.w.arrowsMove();
    play([&] { EXPECT_FALSE(t.w.run()); },
         [&](User& u) {
             u.click("Día:");
             u.type("31/02/2020\t");
             EXPECT_EQ(u.message(), "Esa fecha no existe.|Escríbala así: 28/02/2026.");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Día:") << "it stays to be mended";
             u.press(key::Esc);
             // Esc drops the impossible date, puts the stored one back and goes to the field
             // before.
             EXPECT_EQ(u.focus() + u.value("Día:"), "Monto:10/03/2026");
             // Three steps lead from the amount to the first field, and the fourth leaves the
             // window.
             for (int field = 0; field < 4; ++field) u.press(key::Esc);
         });
}

TEST(Focus, OkAcceptsEveryEntryInOrder) {
    Three t;
    bool full = false, stored = false;
    t.w.tab("&Más");
    qv::Text<5> hidden;
    auto& late = t.w.entry("Tarde:", hidden).required();
    late.accepted([&] { t.log += t.w.accepting() ? "late! " : "?"; });
    // The button's own handler runs when the focus reaches it, before the entries are accepted in
    // turn. Its work returns false while full is false, and that keeps the window open.
    t.w.save("&Aceptar", [&] { return stored = full; }).selected([&] {
        if (t.b.empty()) return t.w.refuse(t.second, "Falta dos");
    });
    play([&] { EXPECT_TRUE(t.w.run()); },
         [&](User& u) {
             u.click("Dos:");
             u.press(key::Ctrl + 'A');
             u.press(key::Delete);
             t.said();
             u.click("Aceptar");
             EXPECT_EQ(t.said(), "b! ");
             EXPECT_EQ(u.message(), "Falta dos");
             u.press(key::Enter);
             u.type("2");
             t.said();
             u.click("Aceptar");  // the page with the empty field opens
             // The first b! comes from leaving the field; then the entries are accepted from the
             // top, changed or not, including the one on the closed page. That one is required and
             // empty, so the work is not started.
             EXPECT_EQ(t.said(), "b! a! b! c! late! ");
             EXPECT_EQ(u.focus(), "Tarde:");
             u.type("x");
             u.click("Aceptar");  // the work says no: it stays open
             EXPECT_EQ(u.title(), "Prueba");
             full = true;
             u.press(key::Enter);
         });
    EXPECT_TRUE(stored);
}

TEST(Focus, PostedPressesComeBeforeTheNextKey) {
    Three t;
    Control& hidden = t.w.command("Oculto", [&] { t.log += "pressed:" + t.b.str(); }).hidden();
    t.first.accepted([&] { t.w.post(hidden); });
    play([&] { t.w.run(); },
         [&](User& u) {
             t.said();
             u.burst("x\tzz\t");
             // The burst leaves no pause between keys. The posted press still sees the old 2, so
             // it ran before the first z arrived.
             EXPECT_EQ(t.said(), "b pressed:2b! c ");
             u.press(key::Esc);
         });
}

TEST(Focus, AKeyCannotPressAButtonThatIsOff) {
    Three t;
    bool allowed = false;
    int presses = 0;
    Control& remove = t.w.command("Borrar", [&] { ++presses; }).enableIf([&] { return allowed; });
    t.w.on(key::F8, [&] { t.w.post(remove); });
    // The condition is asked when the press is carried out, so switching it on in the same handler
    // is early enough.
    t.w.on(key::F9, [&] { allowed = true, t.w.post(remove); });
    play([&] { t.w.run(); },
         [&](User& u) {
             u.press(key::F8);
             EXPECT_EQ(presses, 0);
             u.press(key::F9);
             EXPECT_EQ(presses, 1) << "switched on in the same event";
             u.press(key::Esc);
         });
}

TEST(Focus, KeysOfTheWindowAndOfTheProgramLeaveAFieldItsHandlers) {
    Three t;
    onEveryWindow(key::Ctrl + key::Shift + 'C', [&] { t.log += "everywhere "; });
    t.w.on(key::F6, [&] { t.log += "F6=" + t.a + " "; });
    play([&] { t.w.run(); },
         [&](User& u) {
             t.said();
             u.type("7");
             u.press(key::Ctrl + key::Shift + 'C');
             u.type("8");
             u.press(key::F6);
             u.press(key::Tab);
             // F6 already finds 78 in the variable, but the field is accepted later, by the Tab.
             // Neither key counts as leaving it.
             EXPECT_EQ(t.said(), "everywhere F6=78 a! b ");
             u.press(key::Esc);
         });
    // The handler is kept outside the window and refers to the local t, so it has to be taken away
    // before t is gone.
    onEveryWindow(key::Ctrl + key::Shift + 'C', {});
}

TEST(Focus, TheFirstTouchOfASelectedTextLeavesItForTheNextKey) {
    Three t;
    t.w.focus(t.sum);
    t.first.accepted([&] {
        if (t.a == "no") message("No vale"), t.w.focus(t.first);
    });
    play([&] { t.w.run(); },
         [&](User& u) {
             u.click("Monto:");  // the window opened in it
             u.type("3");
             EXPECT_EQ(u.value("Monto:"), "3");
             u.click("Uno:");
             u.type("no\t");
             u.answer("Aceptar");  // leads back
             // The message led back here with the text selected, so the first click must not undo
             // that selection.
             u.click("Uno:");
             u.type("si\t");
             EXPECT_EQ(u.value("Uno:"), "si");
             u.click("Dos:");  // a key led there
             u.click("Dos:");
             u.type("x");
             EXPECT_EQ(u.value("Dos:").size(), 2u) << "the second touch puts the caret";
             u.press(key::Esc);
         });
}

TEST(Focus, TheWayBackFromALaterPageLeadsToTheFormsFirstField) {
    for (const int back : {key::Esc, key::Up}) {
        qv::Text<10> name, phone;
        Window w("Ficha");
        w.arrowsMove();
        w.tab("&1) Datos");
        w.entry("Nombre:", name);
        w.tab("&2) Otros");
        w.entry("Teléfono:", phone);
        w.tab("");
        w.save("&Aceptar", {});
        w.cancel();
        play([&] { EXPECT_FALSE(w.run()); },
             [&](User& u) {
                 u.click("2) Otros");
                 u.type("55");
                 u.press(back);
                 EXPECT_EQ(u.focus(), "Nombre:");
                 u.press(back);
                 // Esc in the first field gives up the form at once, so the window is already
                 // closed. Up asks first because of the 55 on the other page.
                 if (back == key::Esc) return;
                 EXPECT_EQ(u.message(), "Hay datos sin guardar.|¿Desea salir sin guardarlos?");
                 u.answer("No");
                 EXPECT_EQ(u.focus(), "Nombre:");
                 u.press(key::Esc);
             });
    }
}
