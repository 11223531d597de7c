/*
 * Draws document numbers and control keys from the counters in the company's record, and checks
 * how each counter ends, what a failed save gives back and what is left after stations are killed.
 * The fixture makes the tables and the one company row that the counters live in. Tests then set a
 * counter, draw from it and read the stored value again. The last test stores collections and the
 * register they belong to.
 */
#include "data/company/numbers.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>
#include <set>
#include <thread>

#include "data/cash/register_movements.h"
#include "data/company/session.h"
#include "data/tables/atributos.h"
#include "data/tables/cajah.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"
#include "tests/system/system.h"

namespace shop {

namespace {

/** A company with its documents, on both databases. */
class Numbers : public testing::TestWithParam<qv::Dialect> {
  protected:
    Numbers() {
        mine.business = connection.get();
        // The stores must be in use before the company's row is inserted, since insert is given no
        // connection.
        qv::useStores(&mine);
        for (const qv::Table* table : {&ParameML::description(), &CpdocuML::description(), &Atributos::description(),
                                       &CajaH::description(), &CajaM::description()})
            qv::createTable(*connection, *table);
        par.prime();
        par.control = 1;
        for (int i = 1; i <= 10; ++i) {  // as a new company has them
            par.field("DESAMP" + std::string(i < 10 ? "0" : "") + std::to_string(i)).write(80);
            par.field("LNGOBS" + std::string(i < 10 ? "0" : "") + std::to_string(i)).write(60);
        }
        qv::insert(par);
        dct->estacion = "01";
    }
    // Runs before the members are destroyed, so the stores are out of use by the time that mine
    // and its connection go.
    ~Numbers() override { qv::useStores(nullptr); }

    template <class N>
    void set(N ParameML::* counter, N value) {
        // Drawing a number changes the stored row behind par. Without reading it again, the update
        // would put old values back into the other counters.
        qv::reread(par);
        par.*counter = value;
        qv::update(par);
    }
    template <class N>
    N now(N ParameML::* counter) {
        qv::reread(par);
        return par.*counter;
    }
    // Gives the message of the refusal, or an empty text when a number was drawn after all.
    std::string refusal(std::int32_t ParameML::* counter) {
        try {
            nextNumber(counter);
        } catch (const qv::DbError& error) { return error.what(); }
        return "";
    }

    tests::Database database{GetParam()};
    // Declared after the database it is opened from, so it is closed first.
    std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores mine;
    ParameML par;
};

/** Another station: stores documents until it is killed or has stored enough. */
void sell(const tests::Database& database, int documents) {
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores own;
    own.business = connection.get();
    // The stores used before are put back at the end, because the test also calls sell in its own
    // process, where the fixture's must stay in use.
    qv::Stores* const before = qv::useStores(&own);
    while (documents-- > 0) {
        CpdocuML cpd;
        cpd.prime();
        cpd.control = GETNUMCONTROL();
        // The number and its document are stored in one transaction: a station killed between the
        // two leaves neither, so no number is lost.
        qv::inTransaction([&] {
            cpd.numref = std::to_string(nextNumber(&ParameML::nroinifac));
            qv::insert(cpd);
        });
    }
    qv::useStores(before);
}

}  // namespace

// Some counters hold the coming number and refuse to go past 999998; others hold the last one
// given and start again or go on. A counter that is changed must keep its own way, since the
// numbers already stored follow from it.
TEST_P(Numbers, EachCounterEndsInItsOwnWay) {
    EXPECT_EQ(comingNumber(&ParameML::nroinifac2), 1);
    EXPECT_EQ(nextNumber(&ParameML::nroinifac2), 1);  // 0 counts as 1
    EXPECT_EQ(nextNumber(&ParameML::nroinifac2), 2);
    set(&ParameML::nroinifac, 999998);
    EXPECT_EQ(nextNumber(&ParameML::nroinifac), 999998);
    // 999998 was the last number given. The counter now stands at 999999, which is refused, and
    // the refusal leaves it there.
    EXPECT_EQ(refusal(&ParameML::nroinifac), "Se ha excedido el contador de facturas");
    EXPECT_THROW(comingNumber(&ParameML::nroinifac), qv::DbError);
    EXPECT_EQ(now(&ParameML::nroinifac), 999999);
    set(&ParameML::nro_nc_dev_ventas, 999999);
    EXPECT_EQ(refusal(&ParameML::nro_nc_dev_ventas), "Se ha excedido el contador único de N/C devoluciones facturas");

    set(&ParameML::nrofacesp, 5);
    // This counter holds the last number given: 5 gives 6, and 999999 starts again at 1.
    EXPECT_EQ(nextNumber(&ParameML::nrofacesp), 6);
    set(&ParameML::nrofacesp, 999999);
    EXPECT_EQ(nextNumber(&ParameML::nrofacesp), 1);
    set(&ParameML::contadorser, 999999);
    EXPECT_EQ(nextNumber(&ParameML::contadorser), 1000000);
    set(&ParameML::preauto, std::uint8_t(255));
    // The field is a single byte: 256 is given but can't be kept in it, so the next number is 1.
    EXPECT_EQ(nextNumber(&ParameML::preauto), 256);
    EXPECT_EQ(nextNumber(&ParameML::preauto), 1);

    Atributos atr;
    atr.id = 1;
    atr.codigo = "01";
    atr.tipo = "A";
    qv::insert(atr);
    set(&ParameML::nroiniatributos, 999999);
    EXPECT_EQ(nextNumber(&ParameML::nroiniatributos), 2);  // 1 is in use
}

// The exception rolls the transaction back and the counter with it, so the next draw gets 1 again
// instead of 2.
TEST_P(Numbers, ASaveThatFailsGivesTheNumberBack) {
    const auto save = [] {
        qv::inTransaction([] {
            nextNumber(&ParameML::nroinifac);
            throw std::runtime_error("no paper");
        });
    };
    EXPECT_THROW(save(), std::runtime_error);
    EXPECT_EQ(nextNumber(&ParameML::nroinifac), 1);
}

// From 99998 three keys get 99999, 00001 and 00002: the counter part has five digits and skips 0.
// A stored 123456, too great for five digits, starts again at 00001 as well.
TEST_P(Numbers, ControlKeysComeInOneGo) {
    set(&ParameML::contadorcontrol, 99998);
    const std::vector<std::string> keys = GETNUMCONTROL(3);
    const std::string day = std::to_string(qv::Date::today().day);
    ASSERT_EQ(keys.size(), 3u);
    for (const std::string& key : keys) {
        EXPECT_TRUE(key.starts_with(day)) << key;
        EXPECT_LE(key.size(), 19u);
    }
    EXPECT_NE(keys[0].find("99999"), std::string::npos);
    EXPECT_NE(keys[1].find("00001"), std::string::npos);
    EXPECT_NE(keys[2].find("00002"), std::string::npos);
    EXPECT_EQ(now(&ParameML::contadorcontrol), 2);
    set(&ParameML::contadorcontrol, 123456);
    EXPECT_NE(GETNUMCONTROL().find("00001"), std::string::npos);
}

// A key is the day (82543), the clock in seven digits (7740223), the counter in five (00001) and
// the station in two (02), 19 characters in all. The first key has 17 and ends with its counter,
// so its last two digits are no station.
TEST_P(Numbers, AControlKeyTellsItsStation) {
    EXPECT_EQ(stationOf("82543774022300001"), "") << "this is the counter";
    EXPECT_EQ(stationOf("8254377402230000102"), "02");
    EXPECT_EQ(stationOf("825437402230000102"), "02") << "an older key, whose clock was shorter after midnight";
    EXPECT_EQ(controlKey(82543, 1, 1, "02"), "8254300000010000102") << "drawn at midnight";
    // The clock counts hundredths of a second, so 99999 is 16 minutes and 40 seconds. Without its
    // leading zeros the key would have 17 characters, like one that has no station.
    EXPECT_EQ(stationOf(controlKey(82543, 99999, 1, "02")), "02") << "drawn 16 minutes later";
}

TEST_P(Numbers, NoneIsGivenTwiceWhateverHappensToTheStations) {
    std::deque<tests::Child> stations;
    // The first two stations have far more to store than they can finish, so that they are killed
    // at work; the other three store 40 documents each.
    for (int i = 0; i < 5; ++i) stations.emplace_back([&] { sell(database, i < 2 ? 1000000 : 40); });
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    for (int i = 0; i < 2; ++i) stations[i].kill();
    for (int i = 2; i < 5; ++i) EXPECT_TRUE(stations[i].finishes());
    // The killed stations must leave nothing locked: this process can still sell.
    sell(database, 3);
    std::set<std::string> numbers;
    int documents = 0;
    CpdocuML cpd;
    for (bool more = qv::first(cpd, CpdocuML::keycpd01); more; more = qv::next(cpd, CpdocuML::keycpd01)) {
        numbers.insert(cpd.numref);
        ++documents;
    }
    // Three times 40 and the 3 from here make 123. What the killed stations had stored comes on
    // top, and how much that is differs from run to run.
    EXPECT_GE(documents, 123);
    EXPECT_EQ(static_cast<int>(numbers.size()), documents);
    EXPECT_EQ(now(&ParameML::nroinifac), documents + 1);  // each number belongs to a stored document
}

TEST_P(Numbers, ACollectionMakesItsRegister) {
    CajaM cam;
    cam.control = GETNUMCONTROL();
    cam.codcaja = "ANA";
    cam.codigo = "J-123456789012345678901";
    cam.montocobrado = 150.25;
    // A collection in cash has no bank, so this must be gone from the stored row.
    cam.codbanco = "left over";
    addToRegister(cam);
    CajaM card = cam;
    card.control = GETNUMCONTROL();
    card.tipocobro = 2;
    card.codtar = "01";
    // The second collection finds the register that the first one made.
    addToRegister(card);
    CajaH cah;
    cah.codcaja = "ANA";
    ASSERT_TRUE(qv::get(cah));
    // The register starts at zero: the 150.25 collected is not added to it here.
    EXPECT_TRUE(qv::Number(cah.montoefe).zero());
    CajaM stored;
    stored.control = cam.control;
    ASSERT_TRUE(qv::get(stored));
    EXPECT_EQ(stored.codigo, "J-123456789012345678901");
    EXPECT_TRUE(stored.codbanco.empty());
    EXPECT_TRUE(stored.hora);
    EXPECT_THROW(addToRegister(cam), qv::DbError);  // the key is taken: nothing is lost in silence
}

INSTANTIATE_TEST_SUITE_P(Databases, Numbers, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb));

}  // namespace shop
