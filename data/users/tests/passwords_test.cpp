/*
 * Checks the password rules on user records held in memory, without a database. The tests put a
 * plain or hashed secret into a fresh SecUsuML and ask the password functions what they accept.
 * Together they follow a password from being set, through a plain one that takes its place and is
 * hidden again, to its change and expiry.
 */
#include "data/users/passwords.h"

#include <gtest/gtest.h>

#include "runtime/values/date.h"

namespace shop {

TEST(Passwords, LetterCaseAndOuterBlanksDoNotCount) {
    SecUsuML sec;
    EXPECT_FALSE(hasPassword(sec));
    EXPECT_FALSE(passwordIs(sec, "")) << "an empty password never matches";
    setPassword(sec, "Caña7");
    EXPECT_TRUE(sec.clave.empty());
    EXPECT_EQ(sec.clavehash.str().find("CAÑA7"), std::string::npos);
    for (const char* typed : {"CAÑA7", "caña7", " Caña7  "}) EXPECT_TRUE(passwordIs(sec, typed)) << typed;
    for (const char* typed : {"", " ", "CAÑA", "CANA7"}) EXPECT_FALSE(passwordIs(sec, typed)) << typed;
}

TEST(Passwords, APlainOneCountsUntilItIsHidden) {
    SecUsuML sec;
    setPassword(sec, "NUEVA");
    // A filled clave wins over clavehash, so NUEVA stops working here although its hash is still
    // in the record.
    sec.clave = "vieja";  // an older till changed it
    sec.claveanterior = "ANTES";
    EXPECT_TRUE(passwordIs(sec, "VIEJA"));
    EXPECT_FALSE(passwordIs(sec, "NUEVA"));
    sec.accpre = "¿Perro?";
    sec.accres = "Fido";
    EXPECT_TRUE(answerIs(sec, "Fido "));
    EXPECT_TRUE(hidePlainTexts(sec));
    EXPECT_TRUE(sec.clave.empty() && sec.claveanterior.empty() && sec.accres.empty());
    EXPECT_TRUE(passwordIs(sec, "vieja"));
    EXPECT_TRUE(answerIs(sec, "Fido"));
    EXPECT_FALSE(answerIs(sec, "fido")) << "letter case counts in an answer";
    // A second call finds nothing left to hide and says so by returning false.
    EXPECT_FALSE(hidePlainTexts(sec));
}

TEST(Passwords, TheFirstOneIsKnownUntilItIsChanged) {
    SecUsuML sec;
    sec.coduser = "KOVA";
    sec.clave = "KOVA";
    hidePlainTexts(sec);
    EXPECT_TRUE(hasFirstPassword(sec) && passwordIs(sec, "kova"));
    // Differs from KOVA in letter case alone, which does not count, so the user still has the
    // first password.
    setPassword(sec, "kova");
    EXPECT_TRUE(hasFirstPassword(sec)) << "the same again is no change";
    setPassword(sec, "OTRA");
    EXPECT_FALSE(hasFirstPassword(sec));
    EXPECT_TRUE(sec.clave.empty());
}

TEST(Passwords, TheQuestionThatAllInstallationsShareIsNone) {
    SecUsuML sec;
    sec.accpre = sec.accres = "KOVA";
    EXPECT_FALSE(hasQuestion(sec));
    EXPECT_FALSE(answerIs(sec, "KOVA"));
    hidePlainTexts(sec);
    EXPECT_FALSE(hasQuestion(sec));
}

TEST(Passwords, ExpireAfterTheirDays) {
    const std::int32_t today = qv::Date::today().day;
    const struct {
        bool expires;
        int days, age, postponed;
        Expiry expiry;
    } cases[] = {
        {false, 30, 900, 0, Expiry::valid},   {true, 30, 29, 0, Expiry::valid}, {true, 30, 30, 4, Expiry::expired},
        {true, 30, 1, 5, Expiry::mustChange},  // five postponements, then none whatever the date
        {true, 0, 0, 0, Expiry::valid},       {true, 0, 1, 0, Expiry::expired},
    };
    // With 30 days, an age of 29 is valid and 30 is expired. With 0 days the password lasts
    // through the day it was set.
    for (const auto& one : cases) {
        SecUsuML sec;
        sec.vence = one.expires;
        sec.diasvence = static_cast<std::uint8_t>(one.days);
        sec.fecclave.day = today - one.age;
        sec.contadorvence = static_cast<std::uint8_t>(one.postponed);
        EXPECT_EQ(expiryOf(sec), one.expiry) << one.days << " days, " << one.age << " old, " << one.postponed;
        // This must also clear the case with five postponements, so renewing the date alone would
        // not be enough.
        setPassword(sec, "NUEVA");
        EXPECT_EQ(expiryOf(sec), Expiry::valid) << "a change just made signs in";
    }
}

}  // namespace shop
