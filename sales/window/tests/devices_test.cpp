/*
 * Plays whole sales in the window while shell scripts stand in for the customer display, the cash
 * drawer and the calculator. Each script appends its name, its number of arguments and the first
 * of them to one shared log. The tests search that log during the sale, so they check what was
 * sent and also at which step.
 */
#include <thread>

#include "runtime/host/files.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::sales::window {

namespace {

/** A station whose display, drawer and calculator are scripts that note how they were called. */
class Devices : public Till {
  protected:
    void SetUp() override {
        tests::onlyOnLinux("the stand-ins are scripts for the shell");
        std::ofstream station(host::programFolder() / "Quorvis.ini", std::ios::app);
        station << "[Programas]\n";
        for (const char* name : {"Vistrel", "Loketa", "VlmCalcBC"}) {
            const std::filesystem::path program = folder.path / name;
            // The count and the brackets prove that the text arrived as a single argument: split
            // at a blank, it would log a number above 1 and a shorter text.
            std::ofstream(program) << "#!/bin/sh\necho \"" << name << " $# [$1]\" >>" << log << '\n';
            std::filesystem::permissions(program, std::filesystem::perms::owner_all);
            station << name << '=' << host::fromPath(program) << '\n';
        }
        add(product("P1", 1000, 50));
        glo->visor = 1;
        glo->puertovisor = "COM3";
    }

    /** Nobody waits for these programs, so they come in any order. */
    testing::AssertionResult called(const std::string& call) const {
        // At most 500 waits of 10 ms, about five seconds, pass before the failure prints the log.
        for (int tries = 0; tries < 500; ++tries) {
            if (calls().find(call + '\n') != std::string::npos) return testing::AssertionSuccess();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return testing::AssertionFailure() << call << " is not among\n" << calls();
    }
    std::string calls() const { return host::readFile(log).value_or(""); }

    static void leave(User& u) {
        u.click("Salir");
        u.answer("Sí");
    }

    const tests::Folder folder;
    const std::filesystem::path log = folder.path / "calls";
};
INSTANTIATE_TEST_SUITE_P(, Devices, testing::Values(qv::Dialect::sqlite));

}  // namespace

TEST_P(Devices, TheShortWindowShowsTotalAndChangeAndTheDrawerOpensOnceTheSaleIsSaved) {
    glo->gaveta = true;
    glo->puertogaveta = "LPT1";
    // The $(x) has to reach the log unchanged, which it would not if a shell expanded the text on
    // its way.
    dct->stringaveta = "27;1 $(x)";
    play(FacturacionconINFO_EIP, [&](User& u) {
        u.type("C1\nP1\n2\n");
        u.press(key::Esc);
        // Two at 1,000 make 2,000, and 16% tax brings them to 2,320.
        EXPECT_TRUE(called("Vistrel 1 [Muestra/    2,320.00/COM3/ *** T O T A L ***]"));
        EXPECT_TRUE(called("Vistrel 1 [Muestra/        0.00/COM3/]"));
        u.press(key::Ctrl + 'F');
        EXPECT_TRUE(called("VlmCalcBC 0 []"));
        EXPECT_EQ(calls().find("Loketa"), std::string::npos);
        u.type("2400\n");
        payCash(u);
        EXPECT_TRUE(called("Vistrel 1 [Muestra/       80.00/COM3/ ***   CAMBIO   ***]"));
        EXPECT_TRUE(called("Loketa 1 [LPT1/27;1 $(x)]"));
        leave(u);
    });
    // The log still holds the calls of the first sale, so a different text is needed to tell the
    // second opening from the first.
    dct->stringaveta = "again";
    play([] { FacturacionconINFO_Form(3, 0); },
         [&](User& u) {
             u.type("C1\nP1\n1\n");
             u.press(key::Esc);
             u.type("\n");
             u.click("Aceptar");
             u.click("Aceptar");
             EXPECT_TRUE(called("Loketa 1 [LPT1/again]")) << "cash goes back to the customer";
             leave(u);
         });
}

TEST_P(Devices, TheFullWindowFollowsTheDiscountWithADecimalComma) {
    dct->visorcomapunto = 1;
    dct->acc_totalcorto_fac = false;
    dct->actdesctoglobal = true;
    ProCliML pro;
    pro.tipreg = 1;
    pro.codigo = "C1";
    ASSERT_TRUE(qv::get(pro));
    pro.pormaxdesglo = 50;
    qv::update(pro);
    play(FacturacionconINFO_EIP, [&](User& u) {
        u.type("C1\nP1\n2\n");
        u.press(key::Esc);
        u.type("10%\n2100\n");
        u.click("Aceptar");
        // 2,000 less 10% is 1,800, with 16% tax 2,088; the 2,100 paid then leave 12 in change.
        EXPECT_TRUE(called("Vistrel 1 [Muestra/    2.088,00/COM3/ *** T O T A L ***]"));
        EXPECT_TRUE(called("Vistrel 1 [Muestra/       12,00/COM3/ ***   CAMBIO   ***]"));
        u.click("Aceptar");
        leave(u);
    });
    EXPECT_EQ(calls().find("/COM3/]"), std::string::npos) << "such a display needs no clearing";
}

}  // namespace shop::sales::window
