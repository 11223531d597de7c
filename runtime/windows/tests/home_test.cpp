// The main window of a program, and the keyboard on the screen.
#include <gtest/gtest.h>

#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace {

// An item has a title, a number and the items inside it; the hook of the menu receives the number.
// Bancos has a number and items too, and a click on it opens them instead of sending its 2. The
// scripts count on letters that clash: E begins two titles, and C both Cuentas and Caja. The item
// with no title sits between Zonas and Bancos.
const std::vector<MenuItem> menus = {
    {"&Datos generales", 0, {{"&Zonas", 1, {}}, {"", 0, {}}, {"&Bancos", 2, {{"&Cuentas", 3, {}}, {"&Caja", 4, {}}}}}},
    {"Operaciones &especiales", 0, {{"Productos", 5, {}}, {"C&lientes\tF2", 6, {}}}},
    {"&Editar", 0, {{"&Copiar", 7, {}}}},
};

}  // namespace

// said gathers what was run, in order: a letter for a card and the number of a menu item.
// Comparing the whole string also catches an action that runs twice or one that should not have
// run.
TEST(Home, CardsAndMenusByKeyboardAndMouse) {
    std::string said;
    std::string status = "Estación: 01";
    play(
        [&] {
            Home w("Quorvis");
            w.menu(menus, [&](int number) { said += std::to_string(number); });
            w.card("Facturación\tF5", "Emitir facturas", [&] { said += "F"; }).icon("receipt-text").main();
            w.card("Clientes\tF2", "Mantenimiento de Clientes", [&] { said += "C"; }).icon("users");
            w.card("Salir", "", [&] { w.close(); }).icon("log-out");
            w.status(status);
            w.run();
        },
        [&](User& u) {
            EXPECT_EQ(u.focus(), "Facturación");
            u.type("\n");
            // Enter runs the card that has the focus, and Right takes the focus from Facturación
            // to Clientes. It is still there when the scan comes, so an Enter let through would
            // add another C.
            u.press(key::Right), u.type("\n");
            EXPECT_EQ(said, "FC");
            u.burst("7591001000017\n", 5);  // a scan opens nothing
            EXPECT_EQ(said, "FC");
            EXPECT_EQ(u.value("Estado"), "Estación: 01");

            said.clear();
            u.click("Datos generales");
            u.shot("home-menu.png");
            u.click("Bancos");  // opens what is in it
            u.shot("home-menu2.png");
            u.click("Caja");
            EXPECT_EQ(said, "4");
            // Alt by itself goes to the menu bar, and the letters that follow need no Alt. Zonas
            // is number 1.
            u.press(key::Alt), u.press('D'), u.press('Z');
            EXPECT_EQ(said, "41");
            // The first Alt+E stops at Operaciones especiales, the second goes on to Editar. Had
            // it stayed at the first, C would be Clientes and add 6 instead of 7.
            u.press(key::Alt + 'E'), u.press(key::Alt + 'E'), u.press('C');  // two titles share the letter
            EXPECT_EQ(said, "417");
            // Down goes from Zonas over the untitled item to Bancos, and Right opens it at
            // Cuentas. C therefore moves on to Caja, number 4.
            u.press(key::Alt + 'D'), u.press(key::Down), u.press(key::Right);
            u.press('C'), u.press(key::Enter);  // two items share it: it goes from one to the other
            EXPECT_EQ(said, "4174");
            u.press(key::Alt + 'D'), u.press(key::Esc);
            EXPECT_EQ(u.title(), "Quorvis");
            u.press('D');  // no menu without Alt
            EXPECT_EQ(u.title(), "Quorvis");
            u.press(key::Esc);  // does not end the program
            u.click("Salir");
        });
}

TEST(Home, AltReachesTheMenuFromTheWindowOfAReport) {
    std::string said;
    // Points to a local of the program's function, so the script may use it only until F9 closes
    // that window.
    const Home* home = nullptr;
    play(
        [&] {
            Home w("Quorvis");
            home = &w;
            w.menu(menus, [&](int number) { said += std::to_string(number); });
            w.card("Reporte", "", [&] {
                // Lets the hook of the card return while the report is still open, so the main
                // window goes on working beside it.
                qv::runInBackground([&] {
                    Window preview("Ventas");
                    preview.command("&Exportar", [&] { said += "X"; });
                    preview.cancel();
                    preview.run();
                });
            });
            w.on(key::F9, [&] { w.close(); });
            w.run();
        },
        [&](User& u) {
            u.type("\n");
            EXPECT_EQ(u.title(), "Ventas");
            u.press(key::Alt + 'E');  // its own letter goes first
            EXPECT_EQ(said, "X");
            // Exportar does not use D, so this letter passes from the report to the menu of the
            // main window.
            u.press(key::Alt + 'D'), u.press('Z');
            EXPECT_EQ(said, "X1");
            // other() names the window that the next steps act on. The menu opened by Alt is a
            // window of its own here, Menú.
            u.other("Ventas");
            u.press(key::Alt);
            u.other("Menú");
            u.press('D'), u.press('Z');
            EXPECT_EQ(said, "X11");
            u.other("Quorvis");
            u.rightClick("");  // the menu bar, beside its titles
            EXPECT_FALSE(home->inUse()) << "the report lost the keyboard";
            u.other("Ventas");
            u.press(key::Esc);
            u.press(key::F9);
        });
}

TEST(Keyboard, OnTheScreenComesWithTheFocusOfAField) {
    qv::Text<10> user;
    bool on = true;
    // This setting outlives the window, so the last line of the test turns it off again for the
    // tests that follow.
    keyboardFollowsFocus(true);
    play(
        [&] {
            Window w("Empresa para Demostración");
            w.alone();
            w.entry("Usuario:", user);
            w.check("Recordar", on);
            w.ok("&Aceptar");
            w.run();
        },
        [&](User& u) {
            EXPECT_TRUE(keyboardShown());
            u.shot("keyboard.png");
            // The focus goes from the text field to the check box, which takes no typing, and the
            // keyboard has to go away.
            u.press(key::Tab);
            EXPECT_FALSE(keyboardShown());
            u.click("Aceptar");
        });
    keyboardFollowsFocus(false);
}
