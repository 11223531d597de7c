/*
 * Checks the variables that the whole program shares through glo and dct: how a user and a company
 * are copied into them, how a report gets a set of its own, and how formulas reach them by name.
 */
#include "data/company/session.h"

#include <gtest/gtest.h>

#include <thread>

#include "runtime/session.h"
#include "runtime/values/expression.h"

namespace shop {

// facpre works the other way round from modifprecios: true forbids. So with nobody signed in it
// has to be true, and forgetUser must set it again instead of clearing it.
TEST(SharedVariables, NothingIsAllowedBeforeSignInAndAfterIt) {
    EXPECT_FALSE(dct->modifprecios);
    EXPECT_TRUE(dct->facpre);  // takes the button away
    SecUsuML sec;
    sec.coduser = "ANA";
    sec.modifprecios = true;
    useUser(sec);
    EXPECT_EQ(glo->coduser, "ANA");
    EXPECT_TRUE(dct->modifprecios);
    EXPECT_FALSE(dct->facpre);
    forgetUser();
    EXPECT_TRUE(glo->coduser.empty());
    EXPECT_FALSE(dct->modifprecios);
    EXPECT_TRUE(dct->facpre);
}

TEST(SharedVariables, ACopyIsAsWideAsItsField) {
    ParameML par;
    par.nombre = std::string(100, 'x');
    // 400 would not fit in one byte, so a narrower copy would change it.
    par.diasven = 400;
    par.moneda = "Bs.";
    useCompany(par);
    EXPECT_EQ(glo->nombre.str().size(), 100u);
    EXPECT_EQ(glo->diasven, 400);
    EXPECT_EQ(dct->signomoneda, "Bs.");
}

TEST(SharedVariables, AReportKeepsItsOwn) {
    glo->fechadesde = qv::Date(2026, 1, 1);
    qv::Session report(qv::Session::current());
    std::thread([&] {
        // Inside the scope this thread's glo is the report's. It starts with the values of the
        // session it was made from, and later changes stay in it.
        const qv::Session::Scope scope(report);
        EXPECT_EQ(glo->fechadesde, qv::Date(2026, 1, 1));
        glo->fechadesde = qv::Date(2025, 1, 1);
    }).join();
    EXPECT_EQ(glo->fechadesde, qv::Date(2026, 1, 1));
}

TEST(SharedVariables, FormulasFindThemButNoSecrets) {
    qv::Names names;
    names.more = sharedVariable;
    glo->obs1 = "Frágil";
    EXPECT_TRUE(qv::Expression("GLO:OBS1 = 'frágil' AND dct:factorcambio = 1", names).holds(names));
    // A prefix written twice is still understood; an unknown prefix or a password finds nothing.
    EXPECT_TRUE(sharedVariable("DCT:DCT:DESCRIP1"));
    EXPECT_FALSE(sharedVariable("DCT:PASSWORD_MYSQL"));
    EXPECT_FALSE(sharedVariable("PRO:NOMBRE"));
}

}  // namespace shop
