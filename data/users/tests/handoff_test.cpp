/*
 * Tests how a signed-in user is handed to the main program through its arguments, either with a
 * ticket or with a password in a shortcut. The fixture stores two administrators and keeps CARLOS
 * in sec, which the tests change and store again. Each attempt fills a new record, so nothing but
 * the arguments and the database decides.
 */
#include "data/users/handoff.h"

#include "data/tables/pases.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "data/users/tests/shop.h"

namespace shop {

namespace {

class HandOff : public Shop {
  protected:
    HandOff() : Shop({&Pases::description()}) {
        // Both have the same password, so a refusal under the other name can only come from the
        // ticket.
        for (const char* code : {"CARLOS", "MARTA"}) {
            SecUsuML sec = administrator(code);
            setPassword(sec, "Se creta");
            qv::insert(sec);
        }
        findUser("CARLOS", sec);
    }
    static bool enters(const std::vector<std::string>& arguments) {
        SecUsuML in;
        return acceptArguments(arguments, in).ok();
    }
    SecUsuML sec;
};

}  // namespace

ON_EACH_DATABASE(HandOff);

TEST_P(HandOff, ATicketOpensOnceForItsUserWithinAMinute) {
    const auto given = mainArguments(sec);
    ASSERT_EQ(given.size(), 3);
    EXPECT_TRUE(given[2].ends_with(",0,1"));
    // The wrong attempts come first: they must not use up the ticket, which still has to open
    // afterwards.
    EXPECT_FALSE(enters({given[0], "MARTA", given[2]}));
    EXPECT_FALSE(enters({"QvOtro00", given[1], given[2]}));
    EXPECT_TRUE(enters(given));
    EXPECT_FALSE(enters(given)) << "used";

    const auto late = mainArguments(sec);
    // Moves the deadline back by 61 seconds, just past the minute, so that the test need not wait.
    connection->execute("UPDATE QVPASES SET VENCE=VENCE-61");
    EXPECT_FALSE(enters(late));

    const auto denied = mainArguments(sec);
    sec.accvlmulk = false;
    qv::update(sec);
    EXPECT_FALSE(enters(denied)) << "no access to the program";
    sec.accvlmulk = true;
    qv::update(sec);
    EXPECT_TRUE(enters(denied)) << "the refusal wrote nothing";
}

TEST_P(HandOff, ShortcutsOfTheShopBringThePassword) {
    const std::string token = launcherToken(), quotes = R"(' OR 1=1 --" \)";
    EXPECT_TRUE(enters({token, "carlos", "SE CRETA,0,1"}));
    EXPECT_FALSE(enters({token, "CARLOS", ",0,1"}));
    EXPECT_FALSE(enters({token, "CARLOS"}));
    EXPECT_FALSE(enters({token, "CARLOS", quotes}));
    EXPECT_FALSE(enters({token, quotes, "SE CRETA"}));
    EXPECT_FALSE(enters({token, std::string(9000, 'x'), std::string(90000, 'y')}));
    EXPECT_FALSE(enters({}));
    setPassword(sec, "ÑANDÚ12345");
    qv::update(sec);
    EXPECT_TRUE(enters({token, "CARLOS", "ñandú12345  ,0,1"})) << "ten letters in more than ten bytes are no ticket";
}

TEST_P(HandOff, AnEmptyTokenInTheSettingsLocksNobodyOut) {
    settings("Lanzador=\r\n");
    EXPECT_TRUE(enters(mainArguments(sec)));
}

TEST_P(HandOff, AnExpiredPasswordUsesUpItsPostponementsAsAtTheSignIn) {
    sec.vence = true;
    sec.fecclave = qv::Date::today() - 400;
    // One postponement is left: the first entry brings the count to five, and the second is
    // refused.
    sec.contadorvence = 4;
    qv::update(sec);
    const std::vector<std::string> shortcut{launcherToken(), "CARLOS", "SE CRETA,0,1"};
    EXPECT_TRUE(enters(shortcut));
    EXPECT_FALSE(enters(shortcut));
    EXPECT_FALSE(vouchesFor(*connection, shortcut));
}

}  // namespace shop
