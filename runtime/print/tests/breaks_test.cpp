/*
 * Lays out small sets of rows and checks where pages end and what moves along with a break. Most
 * tests compare one string, in which "/" parts the pages and "|" the texts on a page; those about
 * positions look at the items themselves, in hundredths of a millimetre. Bands are mostly ten
 * millimetres high on a page of fifty, so the expected breaks can be counted by hand.
 */
#include "runtime/print/tests/rows.h"

using namespace std::string_literals;

namespace {

/** Five rows of ten millimetres fit on a page. */
const std::string five = "page size=100x50 margin=0\n";

// Numbers run on through the groups: {{"A", 2}, {"B", 1}} gives A 1, A 2, B 3. Number and amount
// are equal, since a braced list is evaluated from left to right.
Lines lines(std::initializer_list<std::pair<const char*, int>> groups) {
    Lines lines;
    int number = 0;
    for (const auto& [zona, count] : groups)
        for (int i = 0; i < count; ++i) lines.rows.push_back({zona, ++number, number});
    return lines;
}

const std::string grouped = five + R"-(
group zona "ZONA" repeat
band group-header zona 10
  text 0 0 50 10 "[{ZONA}{IF(AGAIN, '+', '')}]"
band detail 10
  text 0 0 50 10 "{NUMERO}"
band group-footer zona 10
  text 0 0 50 10 "total {SUM(NUMERO)}")-";

// In the third case the heading and four rows fill the page, and the total would stand alone on
// the next. Row 4 therefore moves too, under a repeated heading, where AGAIN adds the "+".
TEST(Breaks, HeadingsAreRepeatedAndTotalsNeverAlone) {
    EXPECT_EQ(lines({{"A", 2}, {"B", 1}}).printed(grouped), "[A]|1|2|total 3/[B]|3|total 3");
    EXPECT_EQ(lines({{"A", 5}, {"B", 1}}).printed(grouped), "[A]|1|2|3|4/[A+]|5|total 15/[B]|6|total 6");
    EXPECT_EQ(lines({{"A", 4}}).printed(grouped), "[A]|1|2|3/[A+]|4|total 10") << "the total takes the last row along";
}

// Zone A takes 30 mm, and B with two rows needs 40, so B starts a new page. With six rows B needs
// 80, more than any page has, and is broken like a group without "together".
TEST(Breaks, GroupsStayTogetherWhenTheyFitOnAPage) {
    std::string format = grouped;
    format.replace(format.find("repeat"), 6, "repeat together");
    EXPECT_EQ(lines({{"A", 1}, {"B", 2}, {"C", 1}}).printed(format), "[A]|1|total 1/[B]|2|3|total 5/[C]|4|total 4");
    EXPECT_EQ(lines({{"A", 1}, {"B", 6}}).printed(format), "[A]|1|total 1/[B]|2|3|4|5/[B+]|6|7|total 27");
}

// Zone B does not fit below A's two rows and moves whole. The first footer must then say 3.00 (1 +
// 2) without B's amounts, and the next header sees the 3.00 so far but no row of its own page yet,
// hence the 0.
TEST(Breaks, PagesTellWhatGoesOverAndWhatCameOver) {
    const std::string format = five + R"-(
group zona "ZONA" together
band page-header 5
  text 0 0 50 5 "vienen {SUM(IMPORTE, report)}, {COUNT(page)}" if="PAGE > 1"
band detail 10
  text 0 0 50 10 "{NUMERO}"
band page-footer 5
  text 0 0 50 5 "{SUM(IMPORTE)} van {SUM(IMPORTE, report)}")-";
    EXPECT_EQ(lines({{"A", 6}}).printed(format), "1|2|3|4|10.00 van 10.00/vienen 10.00, 0|5|6|11.00 van 21.00");
    EXPECT_EQ(lines({{"A", 2}, {"B", 3}, {"C", 2}}).printed(format),
              "1|2|3.00 van 3.00/vienen 3.00, 0|3|4|5|12.00 van 15.00/vienen 15.00, 0|6|7|13.00 van 28.00")
        << "what moves to the next page takes its part of the totals along";
}

// ZONA is empty in this row. A label goes when all the data of its text are empty, but stays
// beside one that has a value, and a sentence around the data stays as well.
TEST(Lines, OnlyDataAndTheirLabelsDisappear) {
    const auto printed = [](const std::string& text, const char* note) {
        Lines one;
        one.rows.push_back({"", 1, 1, note});
        return one.printed("page size=200x50 margin=0\nband detail 10\n text 0 0 190 10 \"" + text + "\"");
    };
    const std::string thanks = "Gracias por su compra. ";
    for (const auto& [text, with, without] :
         {std::tuple{"Tel. {NOTA}"s, "Tel. 5"s, ""s},
          {"Centro de costo: {NOTA}", "Centro de costo: 5", ""},
          {"Teléfono: {NOTA}  ·  Dirección: {ZONA}", "Teléfono: 5  ·  Dirección:", ""},
          {thanks + "Tel. {NOTA}", thanks + "Tel. 5", thanks + "Tel."},
          {"¡Vuelva, {NOTA}!", "¡Vuelva, 5!", "¡Vuelva, !"}}) {
        EXPECT_EQ(printed(text, "5"), with);
        EXPECT_EQ(printed(text, ""), without);
    }
}

// Joining the pages must give back the note exactly, so no line is lost or printed twice at a cut.
// The limit of 5000 is the page height of 50 mm.
TEST(Breaks, TextsLongerThanAPageAreCutBetweenLines) {
    Lines one;
    one.rows.push_back({"A", 1, 1});
    for (int i = 1; i <= 30; ++i) one.rows[0].nota += "linea" + std::to_string(i) + "\n";
    const auto pages = one.pages(five + "band detail 5\n text 0 0 50 5 \"{NOTA}\" grow size=10");
    ASSERT_EQ(pages->size(), 3u);
    std::string all;
    for (std::size_t i = 0; i < pages->size(); ++i) all += pages->lines(i) + "\n";
    EXPECT_EQ(all, one.rows[0].nota);
    for (std::size_t i = 0; i < pages->size(); ++i)
        for (const print::Item& item : (*pages)[i].items) EXPECT_LE(item.y, 5000);
}

// Two rows of three columns make six labels a page, filled across before down. A column is (100 -
// 2 * 2) / 3 = 32 mm wide, and the third starts two columns and two gaps after the first.
TEST(Breaks, LabelsStandSideBySide) {
    const std::string labels =
        "page size=100x20 margin=0 columns=3 gap=2\nband detail 10\n text 0 0 30 10 \"{NUMERO}\"";
    const auto pages = lines({{"A", 8}}).pages(labels);
    ASSERT_EQ(pages->size(), 2u);
    EXPECT_EQ(pages->lines(0), "1\t2\t3\n4\t5\t6");
    EXPECT_EQ(pages->lines(1), "7\t8");
    EXPECT_EQ((*pages)[0].items[2].x - (*pages)[0].items[0].x, 2 * (3200 + 200));
}

// Both footers need 15 mm, so the first starts at 50 - 15 = 35 mm. Four rows leave 10 mm, enough
// for "total" but not for "firma" after it; both move and take row 4 along.
TEST(Breaks, TotalsStandAtTheFootOfTheLastSheet) {
    const std::string format = five + R"-(
band detail 10
  text 0 0 50 10 "{NUMERO}"
band report-footer 10 bottom
  text 0 0 50 10 "total"
band report-footer 5 bottom
  text 0 0 50 5 "firma")-";
    const auto one = lines({{"A", 1}}).pages(format);
    ASSERT_EQ(one->size(), 1u);
    EXPECT_EQ((*one)[0].items[1].y - (*one)[0].items[0].y, 3500);
    EXPECT_EQ(lines({{"A", 4}}).printed(format), "1|2|3/4|total|firma");
    const auto two = lines({{"A", 4}}).pages(format);
    EXPECT_EQ((*two)[1].items[1].y - (*two)[1].items[0].y, 3500) << "together, although the second one broke the page";
}

// The footer leaves room for four rows a page. F2 starts a page of its own, and both PAGE and
// PAGES begin anew with it.
TEST(Breaks, DocumentsPrintedInOneGoCountTheirOwnPages) {
    const std::string format = five + R"-(
group doc "ZONA" document
band detail 10
  text 0 0 50 10 "{NUMERO}"
band page-footer 10
  text 0 0 50 10 "{ZONA} {PAGE} de {PAGES}")-";
    EXPECT_EQ(lines({{"F1", 5}, {"F2", 1}}).printed(format), "1|2|3|4|F1 1 de 2/5|F1 2 de 2/6|F2 1 de 1");
}

// A hundred rows of 10 mm and two margins of 3 mm: a roll has no page end to break at.
TEST(Breaks, RollsAreAsLongAsNeeded) {
    const auto pages = lines({{"A", 100}}).pages("page roll=80 margin=3\nband detail 10\n text 0 0 50 10 \"{NUMERO}\"");
    ASSERT_EQ(pages->size(), 1u);
    EXPECT_EQ((*pages)[0].height, 100 * 1000 + 600);
}

}  // namespace

// Each of the refused heads leaves less than the 6 mm a row needs, in width or in height: a margin
// of 5 and a footer of 39 leave 1 mm of 50. A title that fills the first page is different, since
// the rows still fit on the next.
TEST(FullSheet, IsRefusedWithOneMessage) {
    Lines lines{{{"A", 1, 1}, {"A", 2, 1}}};
    const std::string detail = "band detail 6\ntext 0 0 40 5 \"{NUMERO}\"\n";
    for (const char* head : {"page size=100x50 margin=15\nband page-header 25\ntext 0 0 40 5 \"T\"\n",
                             "page size=100x50 margin=5\nband page-footer 39\n", "page letter margin=150\n",
                             "page letter left=120 right=120\n", "page letter top=136 bottom=138\n"})
        EXPECT_THROW(lines.printed(head + detail), print::Trouble) << head;
    EXPECT_EQ(lines.printed("page size=100x50 margin=5\nband report-header 40\ntext 0 0 40 5 \"T\"\n" + detail),
              "T/1|2")
        << "a title page is no fault";
    EXPECT_EQ(lines.printed("page size=100x50 margin=5\nband report-header 35\ntext 0 0 40 5 \"T\"\n"
                            "band page-header 8\ntext 0 0 40 5 \"H\"\n"
                            "band page-footer 6\ntext 0 0 40 5 \"{ZONA}\"\n" +
                            detail),
              "T|A/H|1|2|A")
        << "nor does it bring empty pages";
}
