/*
 * Runs question windows and the second-currency text against a scripted user. In play the first
 * function opens the window under test and the second one supplies the clicks and keys that answer
 * it. The outcome is read from the returned value, from the messages shown on the way and from the
 * shared session data in glo and dct, which the tests fill beforehand.
 */
#include "data/documents/questions.h"

#include "data/company/session.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

TEST(TaxRegime, IsTheChoiceHoweverTheWindowCloses) {
    dct->nomregimen1 = "Simplificado", dct->nomregimen2 = "Agropecuario";
    std::uint8_t regime = 9;
    play([&] { regime = Pide_Regimen_Win(); }, [](User& u) { u.click("Aceptar"); });
    EXPECT_EQ(regime, 1) << "the first special one is proposed";
    play([&] { regime = Pide_Regimen_Win(); },
         [](User& u) {
             u.click("Agropecuario");
             u.press(key::Esc);
         });
    EXPECT_EQ(regime, 2);
}

TEST(Consent, IsForOneActionAndOfWhoHasItsRight) {
    const tests::EmptyShop shop;
    shop.create({"SecUsuML"});
    SecUsuML sec;
    sec.prime();
    // The script types the password in lower case, so the check must accept it although capitals
    // are stored.
    sec.coduser = "JEFA", sec.clave = "SECRETA", sec.zommrptdefault = 100;
    sec.accgaveta = true, sec.permitefacconvencidas = false;
    qv::insert(sec);
    glo->coduser = "CAJA1";
    std::string by;
    play([&] { EXPECT_TRUE(Clave(&by)); }, [](User& u) { u.type("JEFA\nsecreta\n"); });
    EXPECT_EQ(by, "JEFA");
    play([] { EXPECT_FALSE(Clave()); },
         [](User& u) {
             u.type("JEFA\n");
             u.press(key::Esc);
         });
    play([] { EXPECT_FALSE(ClaveFac()); },
         [](User& u) {
             u.type("JEFA\n");
             EXPECT_NE(u.message().find("facturas vencidas"), std::string::npos) << u.message();
             u.answer("Aceptar");
             u.press(key::Esc);
         });
    EXPECT_EQ(glo->coduser, "CAJA1");
}

TEST(SecondCurrency, IsATextForFormats) {
    const struct {
        const char *operation, *factor, *amount, *text;
    } cases[] = {
        {"*", "1", "1234.5", "1234.50"}, {"*", "1", "-1234.565", "-1234.57"},
        {"*", "0.5", "3.33", "1.67"},    {"/", "1000", "1,234,567", "1234.57"},
        {"", "2", "5", "2.50"},          {"*", "0", "5", "Error"},
        {"/", "0", "5", "Error"},        {"+", "1", "5", "Error"},
        {"*", "1", "abc", "Error"},
    };
    for (const auto& c : cases) {
        dct->multiplica_divide = c.operation;
        dct->factorconversion = qv::Number::of(c.factor);
        const std::string text = CONVBC(c.amount);
        // The text has a fixed width of 60 characters: the amount ends at column 19 and 41 blanks
        // follow. Halves are rounded away from zero, so 3.33 * 0.5 = 1.665 gives 1.67. An empty
        // operation divides, and a factor of 0 is an error even when multiplying.
        EXPECT_EQ(text, std::string(c.text) == "Error"
                            ? "Error"
                            : std::string(19 - std::string(c.text).size(), ' ') + c.text + std::string(41, ' '))
            << c.operation << c.factor << ' ' << c.amount;
    }
}

}  // namespace shop
