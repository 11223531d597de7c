// Pages as pictures: what the preview, printers and word processors get.
#include <gtest/gtest.h>

#include <filesystem>

#include <QImage>
#include <QPainter>

#include "runtime/print/preview/paint.h"
#include "runtime/print/tests/rows.h"
#include "runtime/windows/screen.h"
#include "tests/system/system.h"

namespace {

struct Paper : testing::Test {
    // Painting text needs the Qt application, so it is made once before the first test.
    static void SetUpTestSuite() { ui::Screen::get(); }  // with the application

    const std::string logo = (std::filesystem::temp_directory_path() / "quorvis_logo.png").string();
    Paper() {
        // Twice as wide as high, so that stretching it into a square would be noticed.
        QImage picture(200, 100, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.save(QString::fromStdString(logo));
    }
    ~Paper() override { std::filesystem::remove(logo); }

    /** Ten dots to the millimetre. */
    static QImage first(const std::string& objects, const std::string& note) {
        Lines lines;
        // The objects reach these values by name: Norte is {ZONA} and the note is {NOTA}.
        lines.rows.push_back({"Norte", 1, 1, note});
        const auto pages = lines.pages("page size=100x30 margin=0\nband detail 30 close\n" + objects);
        // 254 dots per inch over 25.4 mm make the ten, so this page of 100x30 becomes 1000 by 300
        // dots.
        return print::image(*pages, 0, 254);
    }
    // Counts the dark dots. The loops include the last row and column because QRect's bottom and
    // right are the last ones inside, and the area must lie within the image. Pure red has a gray
    // of 87, so it counts as ink too.
    static int ink(const QImage& image, const QRect& area) {
        int dots = 0;
        for (int y = area.top(); y <= area.bottom(); ++y)
            for (int x = area.left(); x <= area.right(); ++x) dots += qGray(image.pixel(x, y)) < 128;
        return dots;
    }
};

TEST_F(Paper, LettersStandWhereTheyWereLaidOut) {
    const QImage image = first(R"(text 50 0 40 8 "{ZONA}" size=20 bold right)", "");
    ASSERT_EQ(image.size(), QSize(1000, 300));
    // The text box runs from 50 to 90 mm, so right-aligned letters end at dot 900. The empty areas
    // stop at 600 and resume at 902, leaving two dots for soft edges.
    EXPECT_GT(ink(image, {700, 0, 200, 80}), 2000);
    EXPECT_EQ(ink(image, {0, 0, 600, 300}) + ink(image, {902, 0, 98, 300}), 0);
}

TEST_F(Paper, PicturesKeepTheirShapeAndMissingOnesGiveUpTheirRoom) {
    const std::string objects = R"(image 0 0 20 20 "{NOTA}" close
                                   text 25 0 40 8 "{ZONA}" size=20)";
    const QImage with = first(objects, logo), without = first(objects, "/no/such.png");
    EXPECT_EQ(with.pixel(100, 50), qRgb(255, 0, 0));
    // The 2:1 picture fills only 200 by 100 dots of its square of 200, so the lower half stays
    // white.
    EXPECT_EQ(with.pixel(100, 150), qRgb(255, 255, 255));
    EXPECT_GT(ink(with, {250, 0, 200, 80}), 1000);
    // Without the picture, close gives its 25 mm to the text, which moves from dot 250 to the left
    // edge.
    EXPECT_EQ(ink(without, {250, 0, 200, 80}), 0);
    EXPECT_GT(ink(without, {0, 0, 200, 80}), 1000);
}

TEST_F(Paper, DocumentsHaveAPictureOfEachPage) {
    Lines lines;
    // Each band is as high as the page, so two rows make two pages.
    lines.rows = {{"A", 1, 1}, {"B", 2, 2}};
    const auto pages = lines.pages("page size=50x20 margin=0\nband detail 20\ntext 0 0 40 8 \"{ZONA}\"");
    const std::string file = print::document(*pages);
    // A ZIP entry's local header takes 30 bytes. The name mimetype (8) and its uncompressed
    // content (39) must follow at once, 47 characters in all, for the file type to be recognized.
    EXPECT_EQ(file.substr(30, 47), "mimetypeapplication/vnd.oasis.opendocument.text");
    EXPECT_NE(file.find("Pictures/2.png"), file.npos);
    EXPECT_EQ(file.find("Pictures/3.png"), file.npos);
    // The callback refuses once a page is done, and giving up yields an empty document, not a
    // partial one.
    EXPECT_EQ(print::document(*pages, {}, [](std::size_t done, std::size_t) { return done < 1; }), "") << "given up";
}

TEST_F(Paper, SmallPicturesKeepTheColorsOfThePageAndOfPhotos) {
    Lines lines;
    lines.rows.assign(40, {"Distribuidora Buena Vista", 1, 1});
    const std::string text =
        "page letter margin=10\nband detail 6\nbox 0 0 190 6 fill=#F7F9FC\n"
        "text 0 0 90 6 \"{ZONA}\" color=#B3261E\ntext 90 0 90 6 \"{ZONA}\"";
    const auto pages = lines.pages(text);
    const std::string full = print::png(*pages, 0, 200), small = print::smallPng(*pages, 0, 200);
    EXPECT_LT(small.size(), full.size() / 2);
    const auto read = [](const std::string& file) {
        return QImage::fromData(QByteArray::fromStdString(file)).convertToFormat(QImage::Format_RGB32);
    };
    const QImage before = read(full), after = read(small);
    int farthest = 0;
    for (int y = 0; y < before.height(); ++y)
        for (int x = 0; x < before.width(); ++x)
            farthest = std::max(farthest, std::abs(qGreen(before.pixel(x, y)) - qGreen(after.pixel(x, y))));
    // Fewer colors may shift a dot slightly; the largest difference in green bounds that for every
    // dot of the page.
    EXPECT_LE(farthest, 8);
    // At 200 dots per inch this is 190.5 mm across, just past the text that ends at 190 but still
    // on the box that ends at 200. The fill must come through exactly.
    EXPECT_EQ(after.pixel(1500, 100), qRgb(0xF7, 0xF9, 0xFC));

    const tests::Folder folder;
    QImage photo(300, 300, QImage::Format_RGB32);
    // The two gradients give up to 65536 colors, far more than a palette of 256 holds, so the
    // small version must be the full one byte for byte.
    for (int y = 0; y < 300; ++y)
        for (int x = 0; x < 300; ++x) photo.setPixel(x, y, qRgb(x * 255 / 299, y * 255 / 299, 128));
    photo.save(QString::fromStdString((folder.path / "photo.png").string()));
    lines.rows = {{"A", 1, 1, (folder.path / "photo.png").string()}};
    const auto withPhoto = lines.pages("page size=50x50 margin=0\nband detail 50\nimage 0 0 40 40 \"{NOTA}\"");
    EXPECT_EQ(print::smallPng(*withPhoto, 0, 200), print::png(*withPhoto, 0, 200));
}

}  // namespace
