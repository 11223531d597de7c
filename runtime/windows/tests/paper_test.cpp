// Pages as pictures: what the preview, printers and word processors get.
#include <gtest/gtest.h>

#include <filesystem>

#include <QImage>
#include <QPainter>

#include "runtime/print/preview/paint.h"
#include "runtime/print/tests/rows.h"
#include "runtime/windows/screen.h"

namespace {

struct Paper : testing::Test {
    static void SetUpTestSuite() { ui::Screen::get(); }  // with the application

    const std::string logo = (std::filesystem::temp_directory_path() / "quorvis_logo.png").string();
    Paper() {
        QImage picture(200, 100, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.save(QString::fromStdString(logo));
    }
    ~Paper() override { std::filesystem::remove(logo); }

    /** Ten dots to the millimetre. */
    static QImage first(const std::string& objects, const std::string& note) {
        Lines lines;
        lines.rows.push_back({"Norte", 1, 1, note});
        const auto pages = lines.pages("page size=100x30 margin=0\nband detail 30 close\n" + objects);
        return print::image(*pages, 0, 254);
    }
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
    EXPECT_GT(ink(image, {700, 0, 200, 80}), 2000);
    EXPECT_EQ(ink(image, {0, 0, 600, 300}) + ink(image, {902, 0, 98, 300}), 0);
}

TEST_F(Paper, PicturesKeepTheirShapeAndMissingOnesGiveUpTheirRoom) {
    const std::string objects = R"(image 0 0 20 20 "{NOTA}" close
                                   text 25 0 40 8 "{ZONA}" size=20)";
    const QImage with = first(objects, logo), without = first(objects, "/no/such.png");
    EXPECT_EQ(with.pixel(100, 50), qRgb(255, 0, 0));
    EXPECT_EQ(with.pixel(100, 150), qRgb(255, 255, 255));
    EXPECT_GT(ink(with, {250, 0, 200, 80}), 1000);
    EXPECT_EQ(ink(without, {250, 0, 200, 80}), 0);
    EXPECT_GT(ink(without, {0, 0, 200, 80}), 1000);
}

TEST_F(Paper, DocumentsHaveAPictureOfEachPage) {
    Lines lines;
    lines.rows = {{"A", 1, 1}, {"B", 2, 2}};
    const auto pages = lines.pages("page size=50x20 margin=0\nband detail 20\ntext 0 0 40 8 \"{ZONA}\"");
    const std::string file = print::document(*pages);
    EXPECT_EQ(file.substr(30, 47), "mimetypeapplication/vnd.oasis.opendocument.text");
    EXPECT_NE(file.find("Pictures/2.png"), file.npos);
    EXPECT_EQ(file.find("Pictures/3.png"), file.npos);
}

}  // namespace
