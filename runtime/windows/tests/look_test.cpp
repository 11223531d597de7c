// Set SHOTS to a folder to get the picture.
#include "runtime/windows/look.h"

#include <gtest/gtest.h>
#include <QFontInfo>
#include <QPainter>
#include <QPixmap>

#include "runtime/windows/screen.h"

using namespace ui;

// The font lookups and the QPixmap in these tests need a running Qt GUI application, so the screen
// is fetched once, before the first test of the suite.
struct Look : testing::Test {
    static void SetUpTestSuite() { Screen::get(); }  // with the application
};

// Paints one of nearly every drawing helper at fixed places. Picture samples a pixel by its
// coordinates, so moving the first button of the bottom row moves what that test has to look at.
static QPixmap sheet(QSize size) {
    QPixmap picture(size);
    picture.fill(look::desktop);
    QPainter p(&picture);
    look::desktopBar(p, {0, 0, size.width(), look::topBarHeight}, "Empresa Demostración, S.A.",
                     {"Estación 01", "Usuario ANA", "05/06/2024"});
    look::dim(p, picture.rect());
    const QRect panel(40, 80, 700, 380);
    look::shadow(p, panel);
    look::panel(p, panel);
    look::text(p, {58, 98, 400, 20}, "Modificando cliente", look::ink, look::font(look::titleSize, look::semibold));
    look::icon(p, {700, 98, 20, 20}, "x", look::caption);
    look::card(p, {58, 132, 664, 250});
    int y = 146;
    for (const char* amount : {"111.11", "1,234.50", "0.00", "74.90"}) {
        look::label(p, {71, y, 120, 32}, "&Código:");
        look::box(p, {157, y, 156, 32}, look::paper, look::edge);
        look::text(p, {167, y, 136, 32}, "C-00012 Gárgola");
        look::box(p, {330, y, 120, 32}, look::paper, look::edge);
        // Rows stand at y 146, 184, 222 and 260, so only the last two get a ring and both looks
        // can be compared in one picture.
        if (y > 200) look::ring(p, {330, y, 120, 32});
        look::text(p, {340, y, 100, 32}, amount, look::ink, look::font(), Qt::AlignRight);
        y += 38;
    }
    look::check(p, {470, 146, 18, 32}, true);
    look::check(p, {500, 146, 18, 32}, false);
    look::mark(p, {530, 146, 18, 32}, true);
    look::mark(p, {560, 146, 18, 32}, false);
    look::keyCap(p, {600, 152, 28, 20}, "F5");
    int x = 470;
    // The comma keeps the step of x inside the loop body: eight icons start at 470 and the last at
    // 680, ending at 704, within the card's right edge at 722.
    for (const char* name : {"search", "trash-2", "printer", "receipt-text", "pencil", "croissant", "coffee", "pizza"})
        look::icon(p, {x, 190, 24, 24}, name, look::accent, 24), x += 30;
    look::text(p, {470, 220, 200, 60}, "5,256.58", look::accent, look::font(30, look::semibold));
    look::button(p, {494, 406, 106, 36}, {.main = true}, "&Aceptar", "check");
    look::button(p, {608, 406, 96, 36}, {}, "&Salir", "");
    look::button(p, {58, 406, 106, 36}, {.focus = true}, "&Modificar", "pencil");
    look::button(p, {172, 406, 96, 36}, {.focus = true, .main = true}, "&No", "");
    look::grip(p, panel);
    return picture;
}

TEST_F(Look, FiguresAlignAndLettersAreFound) {
    for (auto weight : {look::regular, look::medium, look::semibold}) {
        const QFont& font = look::font(look::textSize, weight);
        // QFontInfo tells which font was really found, so a silent fallback to another family or
        // weight fails here.
        EXPECT_EQ(QFontInfo(font).family(), "Quorvis");
        EXPECT_EQ(QFontInfo(font).weight(), static_cast<int>(weight));
        // Both texts have six digits and the same punctuation, so equal widths mean that narrow
        // and wide digits advance alike, which right-aligned amounts rely on.
        EXPECT_EQ(look::width("1,111.11", font), look::width("7,404.90", font));
    }
    EXPECT_EQ(look::plain("&Aceptar && seguir"), "Aceptar & seguir");
    EXPECT_EQ(look::letter("Se&ñas"), QChar(0xF1));
    EXPECT_TRUE(look::letter("A && B").isNull());
    EXPECT_TRUE(look::hasIcon("search"));
}

TEST_F(Look, Picture) {
    const QPixmap picture = sheet({800, 500});
    // The button with the focus begins at x 58 and spans y 406 to 441, so this dot is in its
    // second column, halfway down its left edge.
    EXPECT_EQ(picture.toImage().pixelColor(59, 420).rgb(), look::accent.rgb());  // the ring of a button
    if (const char* folder = getenv("SHOTS")) picture.save(QString(folder) + "/look.png");
}
