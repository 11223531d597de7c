/*
 * Plays bar code scans into windows and checks that each code ends up whole, once and in order
 * where it belongs, whatever is on top when it arrives. ScanningWindow serves as a till for long
 * runs of codes; Document takes scans as lines and can open a question or stacked forms above
 * itself. In each test the first function given to play runs the window and the second acts as the
 * user. What was collected is compared after play returns.
 */
#include <gtest/gtest.h>

#include "runtime/testing/fingers.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/tests/scanning_window.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace {

// The range excludes "to", and equal bounds give no keys. For example scans(0, 2, "\n") is
// "7591000000000\n7591000000007\n".
std::string scans(int from, int to, const char* enter) {
    std::string keys;
    for (int i = from; i < to; ++i) keys += code(i) + enter;
    return keys;
}

void expectAll(const ScanningWindow& till) {
    // Leaves this function before a short vector is indexed past its end. More than sixty is
    // allowed, since one test sells a code again at the end.
    ASSERT_GE(till.sold.size(), 60u);
    for (int i = 0; i < 60; ++i) EXPECT_EQ(till.sold[static_cast<std::size_t>(i)], code(i));
}

}  // namespace

TEST(Scanner, LosesNothingWhileEachEnterOpensAWindow) {
    for (const int pace : {2, 0}) {
        ScanningWindow till;
        play([&] { till.run(true); },
             [&](User& u) {
                 u.burst(scans(0, 60, "\n\n"), pace);  // the second Enter confirms the quantity
                 // Venta on top means that each quantity window was confirmed and closed by its
                 // own Enter.
                 EXPECT_EQ(u.title(), "Venta");
                 u.press(key::Esc);
             });
        expectAll(till);
    }
}

TEST(Scanner, AnUnknownCodeLeavesItsBoxUpAndKeepsTheRest) {
    for (const int pace : {2, 0}) {
        ScanningWindow till;
        play([&] { till.run(false); },
             [&](User& u) {
                 u.burst(scans(0, 20, "\n") + "9999999999999\n" + scans(20, 60, "\n"), pace);
                 EXPECT_EQ(u.message(), "Producto no encontrado: 9999999999999");
                 // The forty codes behind the unknown one are held while the box is up, so only
                 // the twenty before it are sold.
                 EXPECT_EQ(till.sold.size(), 20u);
                 u.burst(code(3) + "\n");  // another scan, long after: no answer either
                 EXPECT_NE(u.message(), "");
                 u.press(key::Enter);
                 EXPECT_EQ(u.message(), "");
                 u.press(key::Esc);
             });
        expectAll(till);
        EXPECT_EQ(till.sold.back(), code(3));
    }
}

TEST(Scanner, WhatIsTypedAtARefusalIsDroppedButScansAreKept) {
    ScanningWindow till;
    play([&] { till.run(false); },
         [&](User& u) {
             u.burst("999\n25");  // the price was typed ahead
             // Neither this key nor the scan and the 7 after it may answer the box, which is still
             // expected below.
             u.press(key::Alt + 'S');
             u.burst(code(1) + "\n");
             u.type("7");
             EXPECT_EQ(u.message(), "Producto no encontrado: 999");
             u.press(key::Enter);
             EXPECT_EQ(u.title(), "Venta");
             EXPECT_EQ(u.value("Producto:"), "");
             u.press(key::Esc);
         });
    EXPECT_EQ(till.sold, std::vector{code(1)});
}

namespace {

// The lookup in Document knows only the first. The second is plain text, which a text field may
// take.
constexpr auto coffee = "CAF-01", cards = "J-30405";  // a product and a customer

/** A document with a header and lines, and the windows that open above it. */
struct Document {
    std::vector<std::string> lines;
    qv::Text<20> name, taxId;
    // Bound to both Monto and Límite, so a digit of a scan that leaked into either would show
    // here.
    qv::Decimal<2> amount;
    Window w{"Documento"};
    Control *nameField, *amountField;

    Document() {
        // The first function tells whether a scan is a known product, the second adds a line. An
        // unknown code can become a line too: the tests expect SAL-01 and J-30405 there when no
        // text field took them.
        addsScans(
            w,
            [this](const std::string& scan) {
                // Reading the flag also resets it, so exactly one lookup fails and the next one
                // works.
                if (std::exchange(away, false)) throw std::runtime_error("Sin conexión.");
                return scan == coffee;
            },
            [this](const std::string& scan) { lines.push_back(scan); });
        nameField = &w.entry("Nombre:", name);
        amountField = &w.entry("Monto:", amount);
        w.command("Pregunta", [this] { yes = ask("¿Desea salir?"); });
        w.command("Cliente", [this] { addCustomer(); });
        w.cancel("Cerrar");
    }
    // The form offers the same command again, so forms can be stacked. All of them share taxId,
    // and opening another one empties the number entered in the one below.
    void addCustomer() {
        taxId.clear();
        Window form("Incluyendo cliente");
        form.entry("R.U.C.:", taxId);
        form.entry("Límite:", amount);
        form.command("Cliente", [this] { addCustomer(); });
        form.cancel("Listo");
        form.run();
    }
    bool yes = false, away = false;  // the database, for one question
};

using Scan = void (*)(User&, const std::string&);
// The same code in one go, with a pause after four characters ("CAF-", then "01\n"), and with only
// its Enter late. The outcome must not depend on the way.
const Scan ways[] = {
    [](User& u, const std::string& code) { u.burst(code + "\n", 2); },
    [](User& u, const std::string& code) { stalledScan(u, code.substr(0, 4), code.substr(4) + "\n", 500); },
    [](User& u, const std::string& code) { stalledScan(u, code, "\n", 500); },
};

}  // namespace

TEST(Scanner, AScanArrivesWholeAtTheOnePlaceThatIsMeant) {
    for (const Scan scan : ways) {
        Document d;
        play([&] { d.w.run(); },
             [&](User& u) {
                 // Counted beforehand because the screen may already show other facts; only the
                 // difference matters.
                 const std::size_t facts = Screen::get().facts().size();
                 scan(u, cards);  // words belong in the name
                 EXPECT_EQ(u.value("Nombre:"), cards);
                 EXPECT_EQ(u.focus(), "Monto:");
                 scan(u, coffee);
                 u.click("Nombre:");
                 // A known product becomes a line even while a text field has the focus, so the
                 // name stays J-30405.
                 scan(u, coffee);
                 EXPECT_EQ(u.value("Nombre:"), cards);
                 u.click("Cliente");
                 scan(u, coffee);
                 scan(u, cards);
                 EXPECT_EQ(u.value("R.U.C.:"), cards);
                 scan(u, cards);  // no limit: the document may find out what it is
                 // CAF-01 and the second J-30405 were read above the form and wait there; the two
                 // lines are those read on the document itself.
                 EXPECT_EQ(d.lines.size(), 2u);
                 ASSERT_EQ(Screen::get().facts().size(), facts + 1);
                 EXPECT_EQ(Screen::get().facts()[0].text, "2 productos leídos esperan");
                 u.click("Cliente");
                 u.click("Límite:");
                 scan(u, cards);  // nor does the form below take it
                 u.click("Listo");
                 EXPECT_EQ(u.value("R.U.C.:"), "");
                 u.click("Listo");
                 EXPECT_EQ(Screen::get().facts().size(), facts);
                 u.click("Cerrar");
             });
        // Two products read directly, then the three that waited, in the order they were read:
        // CAF-01 from the first form and J-30405 from the limit of each form.
        EXPECT_EQ(d.lines, (std::vector<std::string>{coffee, coffee, coffee, cards, cards}));
        EXPECT_EQ(d.amount, 0);
    }
}

TEST(Scanner, NeitherALetterNorTheEnterOfAScanAnswersAQuestion) {
    for (const Scan scan : ways) {
        Document d;
        play([&] { d.w.run(); },
             [&](User& u) {
                 // Starts from the figure field, as Nombre would be entitled to a word such as
                 // SAL-01.
                 u.click("Monto:");
                 u.click("Pregunta");
                 scan(u, "SAL-01");
                 scan(u, coffee);
                 // The worst case: a lone S, which by hand means yes, and the rest of the code
                 // only after a pause.
                 stalledScan(u, "S", "AL-01\n", 60);
                 EXPECT_EQ(u.message(), "¿Desea salir?");
                 EXPECT_TRUE(d.lines.empty());
                 u.type("S");  // by hand
                 EXPECT_TRUE(d.yes);
                 // Here the first key really is an answer and a whole scan follows it closely. The
                 // key must count as no and must not be glued to the code, so CAF-01 is added once
                 // for each.
                 for (const auto& [answer, held] : {std::pair("n", int(key::Alt)), std::pair(" ", 0)}) {
                     u.click("Pregunta");
                     stalledScan(u, answer, coffee + std::string("\n"), 150, held);
                     EXPECT_FALSE(d.yes);
                 }
                 u.click("Cerrar");
             });
        EXPECT_EQ(d.lines, (std::vector<std::string>{"SAL-01", coffee, "SAL-01", coffee, coffee}));
    }
}

TEST(Scanner, AScanThatBeganUnderAQuestionLeavesTheAnswerToTheUser) {
    for (const int answer : {int('S'), int(key::Esc)}) {
        Document d;
        play([&] { d.w.run(); },
             [&](User& u) {
                 u.click("Pregunta");
                 u.burst("7591", 2);  // its end never comes
                 // This Enter comes late but still ends a code, so it must not press a button of
                 // the question.
                 stalledScan(u, "7591", "\n", 900);
                 u.burst("7591", 2);
                 u.press(answer);
                 EXPECT_EQ(u.message(), "");
                 u.click("Cerrar");
             });
        // Only S may give yes. With Esc, a true value would mean that part of a code had answered.
        EXPECT_EQ(d.yes, answer == 'S');
    }
}

TEST(Scanner, ACodeIsWholeAgainWhenTheScannerStalledAfterItsFirstCharacters) {
    for (const int stall : {100, 400, 900})
        for (const std::size_t begun : {1, 2}) {
            Document d;
            play([&] { d.w.run(); },
                 [&](User& u) {
                     // The 1 and 2 are typed by hand and must stay as the figure 12, while the
                     // code that follows the pause goes to the lines.
                     u.type("Ana\n1"), stalledScan(u, "2", std::string(coffee) + "\n", stall);
                     EXPECT_EQ(u.value("Monto:"), "12");
                     // Adding begun to the pointer skips the characters already sent: with 2, "CA"
                     // is followed by "F-01\n".
                     stalledScan(u, std::string(coffee).substr(0, begun), coffee + begun + std::string("\n"), stall);
                     EXPECT_EQ(u.value("Monto:"), "12");
                     u.click("Pregunta");
                     // The same split above a question: the code is held until n answers it and
                     // then becomes the third line.
                     stalledScan(u, std::string(coffee).substr(0, begun), coffee + begun + std::string("\n"), stall);
                     u.type("n");
                     u.click("Cerrar");
                 });
            EXPECT_EQ(d.lines, (std::vector<std::string>{coffee, coffee, coffee})) << stall << " " << begun;
        }
}

TEST(Scanner, TheEndOfACodeIsNoCode) {
    Document d;
    play([&] { d.w.run(); },
         [&](User& u) {
             u.click("Monto:");
             // Leaves 5.00 as the accepted value, which neither of the broken codes below may
             // change.
             u.type("5\n");
             u.click("Monto:");
             stalledScan(u, "7", "591000000017\n");  // so early that the figure looked typed, and nobody has it
             // The 7 was taken for a figure, so the rest lacks its first digit. The user is told
             // instead of a truncated code being added.
             EXPECT_TRUE(u.message().starts_with("El código leído se mezcló con «7»"));
             u.answer("Aceptar");
             stalledScan(u, "7591000", "000017\n", 1000);  // so long that nobody could wait for it
             EXPECT_EQ(u.value("Monto:"), "5.00");
             u.click("Cerrar");
         });
    EXPECT_TRUE(d.lines.empty());
}

TEST(Scanner, ACodeThatCannotBeToldFromAFigureIsReadAgain) {
    Document d;
    play([&] { d.w.run(); },
         [&](User& u) {
             u.click("Monto:");
             u.type("2");
             u.wait(400);
             // Makes the next lookup throw. Its error is shown first, then the request to read the
             // code again, and no line may be added by either.
             d.away = true;
             u.burst(coffee + std::string("\n"), 2);
             EXPECT_EQ(u.message(), "Sin conexión.") << "only the next message asks for the code, or it comes twice";
             u.answer("Aceptar");
             EXPECT_TRUE(u.message().starts_with("El código leído se mezcló con «2»")) << u.message();
             u.answer("Aceptar");
             EXPECT_TRUE(d.lines.empty());
             // The flag was reset by the failed lookup, so this reading succeeds and the code is
             // there once, not twice.
             u.burst(coffee + std::string("\n"), 2);
             u.click("Cerrar");
         });
    EXPECT_EQ(d.lines, std::vector<std::string>{coffee});
}
