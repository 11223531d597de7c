// Returns of stored invoices, posted to accounting.
#include "tests/support/books.h"
#include "tests/support/returns.h"

using shop::posting::Group;
using tests::Lines;

namespace {

class PostedReturns : public ReturnsTill {
  protected:
    /** Takes back one piece of each line. */
    static void takeBack(const CpdocuML& source) {
        // The assignment through the base class replaces just the switches by those of the returns
        // window; the other rules of the till stay.
        SaleRules ofReturns = rules();
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        // The kind follows from the source document, so the same steps take back a sale or a
        // purchase.
        Draft draft(returnKind(source.tipreg, false), ofReturns);
        GoodsReturn back(draft);
        ASSERT_EQ(back.open(source).why(), "");
        for (std::size_t line = 0; line < back.lines().size(); ++line) back.setQuantity(line, 1);
        draft.cpd.coddev = "MD";
        back.proposeRefund();
        ASSERT_EQ(saveSale(draft).refused, "");
    }
};

}  // namespace

TEST_P(PostedReturns, BalanceAndLeaveTheirNotesOut) {
    create({"DepartML"});
    const tests::Books books;
    for (const int cash : {0, 90, 500}) takeBack(sold({{"P1", 7, "7%"}, {"P2", 3, "1"}, {"K", 3}}, cash, "13.33"));
    takeBack(soldWithBills());
    takeBack(bought("FAC", 50));
    // The same documents are posted anew under both settings of the books.
    for (const bool permanent : {false, true}) {
        books.setUp(permanent, permanent);
        for (const Group group : {Group::sales, Group::purchases}) {
            const auto posted = books.post(group);
            ASSERT_FALSE(posted.headers.empty());
            // The returns have a header of their own, which comes last.
            EXPECT_NE(posted.headers.back().find("Devolucion"), std::string::npos);
            EXPECT_EQ(posted.problems, Lines{});
            EXPECT_EQ(posted.unbalanced(), Lines{});
        }
    }
    // The returns are posted with sales and purchases. If their notes were posted here as well,
    // the accounts would count them twice.
    EXPECT_EQ(books.post(Group::receivables).headers, Lines{});
    EXPECT_EQ(books.post(Group::payables).headers, Lines{});
}

ON_BOTH_DATABASES(PostedReturns);
