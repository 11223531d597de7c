#include <gtest/gtest.h>

#include "runtime/values/decimal.h"

#include "runtime/values/variable.h"

using namespace qv;

TEST(Decimal, CalculatesExactlyAndRoundsHalvesAwayFromZeroWhenStored) {
    const Decimal<2> price = 294.15, tax = 0.16;
    EXPECT_EQ((price * 12 * tax).text(), "564.7680");
    EXPECT_EQ(Decimal<2>(price * 12 * tax).text(), "564.77");
    EXPECT_EQ(Decimal<2>(Number::of("2.345")).text(), "2.35");
    EXPECT_EQ(Decimal<2>(Number::of("-2.345")).text(), "-2.35");
    EXPECT_EQ(Decimal<2>(Number(10) / 3).text(), "3.33");
    EXPECT_EQ((Number(7) / 0).text(), "0");
    EXPECT_EQ((Number::of("12345678901234.567") - 0.001).text(), "12345678901234.566");
}
