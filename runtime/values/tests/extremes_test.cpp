/*
 * Checks that extreme widths, numbers and names get a quick answer or an error.
 */
#include <gtest/gtest.h>

#include "runtime/values/expression.h"
#include "runtime/values/picture.h"

using namespace qv;

TEST(Extremes, AreAnsweredOrRefusedAtOnce) {
    EXPECT_EQ(show("abc", "s32768"), "abc");
    // The width stops at 32767, the most that the picture's short can hold.
    EXPECT_EQ(padded("abc", "s32768").size(), 32767u);
    EXPECT_TRUE(show(Number(1), "n9.65535").starts_with("1.000"));

    // Divided by -1 this would be one more than the highest number, so zero is expected.
    const Number lowest = -Number::of("170141183460469231731687303715884105727") - Number(1);
    EXPECT_TRUE((lowest / Number(-1)).zero());
    EXPECT_TRUE((lowest % Number(-1)).zero());

    Names names;
    bool compared = false;
    names.suggestions = [&] {
        compared = true;
        return std::vector<std::string>{"PRO:NOMBRE"};
    };
    // A name this long must be refused without comparing it with the suggestions.
    EXPECT_NE(Expression(std::string(49'000, 'x'), names).error(), "");
    EXPECT_FALSE(compared);
}
