// A till that stays on overnight: the sale that has waited since the evening takes the date of the new day.
#include "data/company/processing_date.h"
#include "pos/tests/counter.h"
#include "runtime/values/picture.h"

namespace shop::pos {

namespace {

qv::Date today, yesterday;

class NewDay : public Counter {
  protected:
    NewDay() {
        today = qv::Date::today(), yesterday = today - 1;  // not before the test program has set its time zone
        chooseProcessingDate(yesterday);
        glo->feccierre = glo->fecprodes = glo->fecprohas = {};
    }

    /** What the clock does while the till waits for its next sale. */
    static void midnight(qv::Date before = yesterday) { takeTodaysDate(before); }
    /** Scans two products without looking, and answers what the till asks first. */
    static void scanInTheMorning(User& u, const std::string& told, const char* answer) {
        u.burst(std::string(coffee) + "\n" + bread + "\n");
        EXPECT_TRUE(has(u.message(), told));
        scan(u, coffee);
        u.answer(answer);
        EXPECT_EQ(u.rows(), 3);
        pay(u);
    }
    static std::string datesSold() {
        std::string days;
        for (const CpdocuML& cpd : invoices()) {
            days += cpd.fecemis == yesterday ? "yesterday " : cpd.fecemis == today ? "today " : "another day ";
            EXPECT_EQ(cpd.fecvenc, cpd.fecemis);
        }
        return days;
    }
};
INSTANTIATE_TEST_SUITE_P(, NewDay, testing::Values(qv::Dialect::sqlite));

}  // namespace

TEST_P(NewDay, IsOfferedOnceBeforeTheNextSaleAndNoScanIsLost) {
    dct->modiffec = true;
    for (const char* answer : {"Sí", "No"}) {
        chooseProcessingDate(yesterday);
        wide([&](User& u) {
            scan(u, coffee);
            midnight();
            pay(u);  // a sale that began before midnight keeps its date
            scanInTheMorning(u, "¿Desea tomar la fecha de hoy?", answer);
            scan(u, bread);
            pay(u);
        });
    }
    EXPECT_EQ(datesSold(), "yesterday today today yesterday yesterday yesterday ");
}

TEST_P(NewDay, IsTakenByACashierWhoMayNotChangeDates) {
    wide([](User& u) {
        midnight();
        scanInTheMorning(u, "Los documentos llevan desde ahora esta fecha.", "Aceptar");
        scan(u, coffee);
        pay(u);
    });
    EXPECT_EQ(datesSold(), "today today ");
}

TEST_P(NewDay, IsNotOfferedToWhoHasChosenHisDate) {
    dct->modiffec = true;
    wide([](User& u) {
        scan(u, coffee);
        pay(u);
    });
    EXPECT_EQ(datesSold(), "yesterday ");
}

TEST_P(NewDay, IsTakenByASaleWhoseMonthWasClosedMeanwhile) {
    const qv::Date lastMonth = qv::Date(today.year(), today.month(), 1) - 1;
    chooseProcessingDate(lastMonth);
    wide([&](User& u) {
        scan(u, coffee);
        midnight(lastMonth);
        setCompany([&](ParameML& par) { par.feccierre = lastMonth; });
        u.press(key::Esc);
        for (int field = 0; field < 8 && u.message().empty(); ++field) u.type("\n");
        told(u, "Hoy es " + qv::show(today, "d06") + ". Los documentos llevan desde ahora esta fecha.");
    });
    EXPECT_EQ(datesSold(), "today ");
}

}  // namespace shop::pos
