/*
 * The width in "n12.2" pads but never cuts here: 290.00 gets six blanks, while 27,254,320.83 keeps
 * its 13 characters.
 */
#include "data/company/amount_text.h"

#include <gtest/gtest.h>

using qv::Number;
using shop::amountText;

TEST(AmountText, ShowsAGreatAmountWhole) {
    EXPECT_EQ(amountText(290, "n12.2"), "      290.00");
    EXPECT_EQ(amountText(Number::of("9999999.99"), "n12.2"), "9,999,999.99");
    EXPECT_EQ(amountText(Number::of("27254320.83"), "n12.2"), "27,254,320.83");
    EXPECT_EQ(amountText(Number::of("27254320.83"), "n12.`2"), "27.254.320,83");
}
