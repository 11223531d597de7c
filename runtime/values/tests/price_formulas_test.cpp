/*
 * Checks how formula lines are split, how SI chooses and reports errors, and that scrambling twice
 * with one key restores a text. The failing condition needs a scripted user, because SI opens a
 * message box.
 */
#include "runtime/values/price_formulas.h"

#include <gtest/gtest.h>

#include "runtime/testing/scripted_user.h"

using namespace qv;

TEST(Formulas, LinesAreSplitIntoTargetAndExpression) {
    // Targets are case-sensitive and have three characters. A line without a valid target comes
    // back whole as the expression.
    const struct {
        const char *line, *target, *expression;
    } cases[] = {
        {"T01=COSTO*1.3", "T01", "COSTO*1.3"},
        {"   REF   =   PRECIO1  ", "REF", "PRECIO1"},
        {"T01   = COSTO*2", "T01", "COSTO*2"},
        {"t01=5", "", "t01=5"},
        {"T1=5", "", "T1=5"},
        {"COSTO", "", "COSTO"},
        {"T11=5", "", "T11=5"},
        {"", "", ""},
    };
    for (const auto& each : cases) {
        const Assignment tokens = GETTOKENS(each.line);
        EXPECT_EQ(tokens.target, each.target) << each.line;
        EXPECT_EQ(tokens.expression, each.expression) << each.line;
    }
}

TEST(Formulas, AConditionChoosesItsValue) {
    Names names;
    Decimal<> cost = 12.5;
    names.add("COSTO", cost);
    EXPECT_EQ(SI("COSTO > 10", "[SI]", "[NO]", names), "SI");
    EXPECT_EQ(SI("2", "[SI]", "[NO]", names), "NO");
    // The last character is dropped even when it is no closing bracket.
    EXPECT_EQ(SI("1", "[abc", "", names), "ab");
    EXPECT_EQ(SI("1", "COSTO * 2", "", names), "25");
    // Starts as "?" so that an empty answer proves SI has returned after the message.
    std::string answer = "?";
    ui::play([&] { answer = SI("COSTO >", "[SI]", "[NO]", names); }, [](ui::User& u) { u.answer("Aceptar"); });
    EXPECT_EQ(answer, "");
}

TEST(Formulas, ScrambledTextsComeBack) {
    // 99 lies above the range and works as 32.
    for (const int key : {1, 5, 32, 64, 99}) EXPECT_EQ(FCRIPT(FCRIPT("Clave 123", key), key), "Clave 123") << key;
    EXPECT_EQ(FCRIPT("   "), "");
    EXPECT_EQ(FCRIPT("abcd", 0), FCRIPT("abcd", 1));
    EXPECT_EQ(FCRIPT("abcd", 65), FCRIPT("abcd", 32));
    EXPECT_LE(FCRIPT(std::string(300, 'x')).size(), 256u);
}
