/*
 * Checks what can be done with laid out pages: searching them, choosing some by number, reading
 * them from another thread while they grow, and turning them into a PDF. The PDF tests unpack the
 * compressed parts of the file and look for the plain drawing commands and character tables
 * inside.
 */
#include "runtime/print/pages.h"

#include <zlib.h>

#include <thread>

#include "runtime/print/font.h"
#include "runtime/print/tests/rows.h"

using namespace print;

namespace {

// The footer leaves room for four rows a page, so six rows make two pages.
const std::string list = R"(page size=100x50 margin=0
title "Lista"
style base size=9
band detail 10
  text 0 0 40 10 "{ZONA}" color=#112233
  text 40 0 20 10 "{NUMERO}" semibold right
band page-footer 10
  text 0 0 90 10 "Página {PAGE} de {PAGES}" right)";

// Odd rows are Ana's and even rows José's.
Lines lines(int count) {
    Lines lines;
    for (int i = 1; i <= count; ++i) lines.rows.push_back({i % 2 ? "Ana Quintero" : "José Ñandú", i, i});
    return lines;
}

// José has rows 2, 4 and 6; the last of them lies on the second page, whose index is 1.
TEST(Pages, FindIgnoresCaseAndAccents) {
    const auto pages = lines(6).pages(list);
    const std::vector<Hit> hits = pages->find("JOSE Ñ");
    ASSERT_EQ(hits.size(), 3u);
    EXPECT_EQ(hits[2].page, 1u);
    EXPECT_GT(hits[0].box.width, 500);
    EXPECT_TRUE(pages->find("jose n").empty()) << "Ñ is a letter of its own";
    EXPECT_EQ(pages->find("quintero", 1).size(), 1u);
}

// Users count from 1 and the result from 0. An open end runs to the last page: "12-" of 14 gives
// 11, 12 and 13.
TEST(Pages, RangesAsUsersWriteThem) {
    using Numbers = std::vector<std::size_t>;
    EXPECT_EQ(pageRange("", 3), (Numbers{0, 1, 2}));
    EXPECT_EQ(pageRange("1-3, 7, 12-", 14), (Numbers{0, 1, 2, 6, 11, 12, 13}));
    for (const char* const bad : {"a", "3-1", "0", "1,,2", "-"}) EXPECT_THROW(pageRange(bad, 9), Trouble) << bad;
}

// A page must be whole as soon as size() counts it.
TEST(Pages, CanBeReadWhileTheReportRuns) {
    Pages pages;
    std::thread reader([&] {
        std::size_t seen = 0;
        while (!pages.complete()) {
            for (; seen < pages.size(); ++seen) EXPECT_EQ(pages[seen].texts, "x");
            pages.find("x");
        }
    });
    for (int i = 0; i < 2000; ++i) {
        Page page;
        page.texts = "x";
        pages.add(std::move(page));
    }
    // Ends the reader's loop; without it join() would wait forever.
    pages.finish();
    reader.join();
}

/** What a reader of the file gets to see: all packed parts, unpacked. */
std::string unpacked(const std::string& pdf) {
    std::string all;
    for (std::size_t at = 0; (at = pdf.find(">>stream\n", at)) != pdf.npos;) {
        at += 9;
        // Room for 1 MiB; a larger part makes uncompress fail, and the check below tells.
        std::string part(1 << 20, '\0');
        uLongf size = part.size();
        // The length given is all the rest of the file, as zlib finds the end of its stream by
        // itself.
        const int result = uncompress(reinterpret_cast<Bytef*>(part.data()), &size,
                                      reinterpret_cast<const Bytef*>(pdf.data() + at), pdf.size() - at);
        EXPECT_EQ(result, Z_OK);
        all.append(part, 0, size);
    }
    return all;
}

TEST(Pdf, TextsCanBeFoundAndCopied) {
    const std::string file = pdf(*lines(6).pages(list), {1});
    EXPECT_TRUE(file.starts_with("%PDF-1."));
    EXPECT_NE(file.find("/Count 1"), file.npos);
    const std::string content = unpacked(file);
    const auto code = [](unsigned value) {
        char text[8];
        std::snprintf(text, sizeof text, "%04x", value);
        return std::string(text);
    };
    const unsigned glyph = Font::of(Face::regular).glyph(U'Ñ');
    EXPECT_NE(content.find("<" + code(glyph) + "><00d1>"), content.npos) << "readers learn which letter it is";
    // #112233 as fractions of 255: 17 gives 0.067, 34 gives 0.133 and 51 gives 0.2.
    EXPECT_NE(content.find("0.067 0.133 0.2 rg"), content.npos);
}

// At 180 dots the grey letters turn black and the pale grey line white, while the reddish line
// keeps its color. At 300 dots all three stay as they are.
TEST(Pdf, GreysBecomeBlackOrWhiteForAPrinterOfFewDots) {
    const auto pages = lines(2).pages(
        "page letter\nband detail 8\ntext 0 0 40 8 \"{ZONA}\" color=#66748A\n"
        "line 0 7 40 0 color=#EDF1F5\nline 0 6 40 0 color=#F3D9D6");
    host::Paper paper{21590, 27940};
    for (const auto& [dots, letters, lines] :
         {std::tuple{180, "0 0 0 rg", "1 1 1 rg"}, {300, "0.4 0.455 0.541 rg", "0.929 0.945 0.961 rg"}}) {
        paper.dots = dots;
        const std::string content = unpacked(pdf(*pages, {}, paper));
        for (const char* const color : {letters, lines, "0.953 0.851 0.839 rg"})  // the last is that of "MUESTRA"
            EXPECT_NE(content.find(color), content.npos) << dots;
        EXPECT_EQ(content.find("0.4 0.455") == content.npos, dots < 300);
    }
}

// The upper limit fails when whole fonts are put in, the lower one when they are left out.
TEST(Pdf, FontsBringOnlyTheLettersInUse) {
    const std::string file = pdf(*lines(2).pages(list));
    EXPECT_LT(file.size(), 20'000u);
    EXPECT_GT(file.size(), 2'000u);
}

}  // namespace
