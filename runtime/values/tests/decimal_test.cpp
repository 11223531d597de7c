/*
 * Checks that decimals keep exact digits while calculating and round when stored in a field, and
 * that fits() judges a number by the range of the field it is meant for.
 */
#include <gtest/gtest.h>

#include "runtime/values/fits.h"

using namespace qv;

TEST(Decimal, CalculatesExactlyAndRoundsHalvesAwayFromZeroWhenStored) {
    const Decimal<2> price = 294.15, tax = 0.16;
    // The product keeps the two places of the price and the two of the tax: 3529.80 * 0.16 is
    // 564.7680.
    EXPECT_EQ((price * 12 * tax).text(), "564.7680");
    EXPECT_EQ(Decimal<2>(price * 12 * tax).text(), "564.77");
    EXPECT_EQ(Decimal<2>(Number::of("2.345")).text(), "2.35");
    EXPECT_EQ(Decimal<2>(Number::of("-2.345")).text(), "-2.35");
    EXPECT_EQ(Decimal<2>(Number(10) / 3).text(), "3.33");
    EXPECT_EQ((Number(7) / 0).text(), "0");
    EXPECT_EQ((Number::of("12345678901234.567") - 0.001).text(), "12345678901234.566");
}

TEST(Decimal, FieldsSayWhatTheyHaveRoomFor) {
    std::uint8_t days = 0;
    std::int16_t count = 0;
    // Five digits in total, two of them after the point. 999.995 would round to 1000.00 and is
    // refused, while 0.004 rounds to zero and fits.
    Decimal<2, 5> percent;
    const struct {
        Variable place;
        const char* number;
        bool fits;
    } cases[] = {{days, "255", true},         {days, "256", false},      {days, "-1", false},
                 {count, "-32768", true},     {count, "32768", false},   {percent, "999.99", true},
                 {percent, "999.995", false}, {percent, "-1000", false}, {percent, "0.004", true}};
    for (const auto& c : cases) EXPECT_EQ(fits(c.place, Number::of(c.number)), c.fits) << c.number;
}
