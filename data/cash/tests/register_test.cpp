/*
 * Tests the opening and closing of registers on both kinds of database, through the functions that
 * windows call and by reading the tables afterwards. The fixture creates four tables and two
 * users; events, newest, count and rows are the helpers that look at or prepare the data. The
 * cases cover the normal cycle, the source of the time, a closing that fails, an answer lost after
 * the commit, and two stations that open at the same moment.
 */
#include "data/cash/register_events.h"

#include <future>
#include <thread>

#include "data/tables/hcmdiagnosticos.h"
#include "data/tables/hcmdirectorio.h"
#include "data/tables/hcmfactores.h"
#include "data/tables/secusuml.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/moment.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop {

namespace {

class TillOn : public tests::OnBoth {
  protected:
    TillOn() {
        create({"SecUsuML", "HCMDiagnosticos", "HCMFactores", "HCMDirectorio"});
        // The second code holds a double quote, an apostrophe and an SQL comment mark, which would
        // break a statement that had the code pasted into its text instead of bound as a value.
        for (const char* code : {"ANA", "O\"X' --"}) {
            SecUsuML sec;
            sec.prime();
            sec.coduser = code, sec.zommrptdefault = 100;
            qv::insert(sec);
        }
    }

    static std::string events(const char* user) {
        HCMDiagnosticos event;
        qv::View all(event, HCMDiagnosticos::keydiag01);
        all.only(event.coduser, user);
        std::string text;
        while (all.next()) {
            text += event.operacion.str() + " ";
            // Nineteen characters are a date and time to the second: ten for the day, one between,
            // eight for the time.
            EXPECT_EQ(event.fechahora.str().size(), 19U) << event.fechahora.str();
        }
        return text;
    }
    static int newest(const char* user) {
        HCMDiagnosticos event;
        event.coduser = user;
        EXPECT_TRUE(qv::last(event, HCMDiagnosticos::keydiag02, 1));
        return event.control;
    }
    static void count(int opening, const char* denomination, int pieces) {
        HCMFactores running;
        running.controlcaja = opening, running.denominacion = denomination;
        running.valor = 20, running.cantidad = pieces;
        qv::insert(running);
    }
    template <class Row>
    static std::int64_t rows() {
        Row row;
        return qv::View(row).count();
    }
};
ON_BOTH_DATABASES(TillOn);

}  // namespace

TEST_P(TillOn, OpensOnceAndFilesItsCountWhenItCloses) {
    const char* odd = "O\"X' --";
    EXPECT_TRUE(AperturarCerrarCaja(odd, "APE"));
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    play([] { EXPECT_FALSE(AperturarCerrarCaja("ANA", "APE")); },
         [](User& u) {
             EXPECT_EQ(u.message(), "La caja se encuentra abierta.");
             u.answer("Aceptar");
         });
    const int opening = newest("ANA");
    // The denomination with 0 pieces must not be filed, the other two must.
    count(opening, "Billete de 20", 5), count(opening, "Billete de 50", 0), count(opening, "Moneda de 1", 2);
    // Belongs to the other user's opening and has to survive ANA's closing.
    count(newest(odd), "Billete de 20", 7);

    EXPECT_TRUE(AperturarCerrarCaja("ANA", "CIE"));
    HCMDirectorio filed;
    qv::View all(filed, HCMDirectorio::keysicli01);
    std::string text;
    while (all.next()) {
        EXPECT_EQ(filed.controlcaja, newest("ANA"));
        EXPECT_EQ(filed.valor, qv::Number(20));
        text += filed.denominacion.str() + "=" + std::to_string(filed.cantidad) + " ";
    }
    EXPECT_EQ(text, "Billete de 20=5 Moneda de 1=2 ");
    EXPECT_EQ(rows<HCMFactores>(), 1) << "the other register goes on";

    // A second closing in a row is accepted and stored, yet files nothing: HCMDirectorio still has
    // its 2 rows at the end.
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "CIE"));
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    EXPECT_EQ(events("ANA"), "APE CIE CIE APE ");
    EXPECT_EQ(events(odd), "APE ");
    EXPECT_EQ(rows<HCMDirectorio>(), 2);
}

TEST_P(TillOn, NotesTheTimeOfTheStationAndNotOfTheServer) {
    // Moves the time zone of the database session, so that a time taken from the server would fall
    // outside the two station times below, unless the station is in that zone itself.
    if (GetParam() == qv::Dialect::mariadb) connection->execute("SET time_zone = '+11:00'");
    const std::string before = qv::Moment::now().text();
    ASSERT_TRUE(storeRegisterEvent("ANA", "APE"));
    HCMDiagnosticos event;
    ASSERT_TRUE(qv::last(event, HCMDiagnosticos::keydiag01));
    EXPECT_GE(event.fechahora.str(), before);
    EXPECT_LE(event.fechahora.str(), qv::Moment::now().text());
}

TEST_P(TillOn, StaysOpenWithItsCountWhenClosingFails) {
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    count(newest("ANA"), "Billete de 20", 5);
    // The closing is stored by the time the helper returns: the APE that follows is accepted, and
    // the events at the end show a CIE between the two openings.
    tests::expectAllOrNothing(*this, [] { storeRegisterEvent("ANA", "CIE"); });
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    count(newest("ANA"), "Billete de 20", 5);
    // Without the table for filed counts the closing fails only after its event was inserted, so
    // the rollback has to take back that event as well.
    connection->execute("DROP TABLE " + std::string(HCMDirectorio::description().stored));
    play([] { EXPECT_FALSE(AperturarCerrarCaja("ANA", "CIE")); },
         [](User& u) {
             EXPECT_NE(u.message(), "");
             u.answer("Aceptar");
         });
    EXPECT_EQ(events("ANA"), "APE CIE APE ");
    // The first count left with the closing that succeeded; this one row is the count of the
    // second opening.
    EXPECT_EQ(rows<HCMFactores>(), 1);
}

TEST_P(TillOn, ClosesOnceWhenOnlyTheAnswerWasLost) {
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    // A reference to the pointer in the stores, so the assignment below sends the business traffic
    // through the flaky line until the last statement puts the real connection back.
    qv::Connection*& business = qv::stores().business;
    tests::Flaky line(*business);
    business = &line;
    // The closing is committed, but the caller gets an error instead of the answer and reports a
    // failure.
    line.cutAfterCommit = true;
    play([] { EXPECT_FALSE(AperturarCerrarCaja("ANA", "CIE")); }, [](User& u) { u.answer("Aceptar"); });
    line.down = false;
    // The repeat finds a noted failure and a closed register, so it reports success without a
    // second CIE.
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "CIE"));
    EXPECT_EQ(events("ANA"), "APE CIE ");
    // A fresh cycle must be stored as usual; the note about the earlier closing may not swallow
    // this one.
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
    EXPECT_TRUE(AperturarCerrarCaja("ANA", "CIE"));
    EXPECT_EQ(events("ANA"), "APE CIE APE CIE ");
    business = &line.real;
}

TEST_P(TillOn, OpensAtOneOfTwoStations) {
    std::promise<void> writing;
    std::thread other([&] {
        // The other station needs a connection of its own, because a lock holds back other
        // connections and not the one that owns it.
        const std::unique_ptr<qv::Connection> mine = database.open();
        qv::Stores stores;
        stores.business = mine.get();
        qv::Stores* before = qv::useStores(&stores);
        qv::inTransaction(*mine, [&] {
            EXPECT_TRUE(AperturarCerrarCaja("ANA", "APE"));
            // Signals while the outer transaction is still uncommitted. The pause gives the main
            // thread time to reach the lock and wait there, where it must then see this opening.
            writing.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        });
        qv::useStores(before);
    });
    writing.get_future().wait();
    play([] { EXPECT_FALSE(AperturarCerrarCaja("ANA", "APE")); },
         [](User& u) {
             EXPECT_EQ(u.message(), "La caja se encuentra abierta.");
             u.answer("Aceptar");
         });
    other.join();
    EXPECT_EQ(events("ANA"), "APE ");
}

}  // namespace shop
