#include <chrono>
#include <thread>

#include "data/company/numbers.h"
#include "runtime/store/known_servers.h"
#include "runtime/store/lost_answer.h"
#include "runtime/store/view.h"
#include "tests/support/flaky.h"
#include "tests/support/shop.h"
#include "tests/system/delaying_proxy.h"
#include "tests/system/system.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace shop::sales {

namespace {

constexpr auto patience = 20s;  // nobody stands before a dead window for longer

/** The commit of a document, not of the keys that are drawn before. */
bool isDocument(const qv::Transaction& transaction) { return transaction.writes > 3; }

/** The connection of a till whose network falls silent during a save: when its lines are stored, or at the commit. */
struct BreaksOff : tests::Flaky {
    BreaksOff(qv::Connection& real, tests::DelayingProxy& line, bool atCommit)
        : Flaky(real), line(line), atCommit(atCommit) {}
    std::int64_t runMany(const std::string& sql, std::size_t columns, std::span<const qv::Variable> rows) override {
        if (!atCommit) line.fallSilent();
        return Flaky::runMany(sql, columns, rows);
    }
    void commit() override {
        if (isDocument(*transaction())) line.fallSilent();
        Flaky::commit();
    }
    tests::DelayingProxy& line;
    bool atCommit;
};

/** The connection of a till that stops at the end of a save, when it holds the rows that all others need. */
struct StopsBeforeCommit : tests::Flaky {
    using Flaky::Flaky;
    void commit() override {
        if (isDocument(*transaction())) {
            std::filesystem::create_directory(sign);
            std::this_thread::sleep_for(1h);
        }
        Flaky::commit();
    }
    std::filesystem::path sign;
};

/** Tills whose network fails, at one server. */
class Network : public Shop {
  protected:
    Network() { add(product("A", 10, 1000)); }

    /** A till with a line of its own to the server. */
    struct Station {
        explicit Station(qv::Server server) : line(std::stoi(server.port)) {
            const std::string fingerprint = qv::knownFingerprint(server);
            server.port = std::to_string(line.port());
            qv::knowServer(server, fingerprint);
            business = qv::openServer(server);
            stores.business = business.get();
            stores.station = own.get();
            qv::useStores(&stores);
            createTables(*own, qv::Place::station);
        }
        ~Station() { qv::useStores(nullptr); }

        tests::DelayingProxy line;
        std::unique_ptr<qv::Connection> business, own = qv::openFile(":memory:");
        qv::Stores stores;
    };

    static void fill(Draft& draft) {
        draft.begin();
        welcome(draft);
        draft.put(typed(draft, "A", 2));
        Payment payment(draft);
    }

    /** The network falls silent in the middle of a save, or before its commit is answered. Later the cashier saves again. */
    static void saveTwice(const qv::Server& server, bool arrives) {
        Station till(server);
        Draft draft(SaleKind::invoice, rules());
        fill(draft);
        const std::string control = draft.control();
        BreaksOff breaking(*till.business, till.line, arrives);
        till.stores.business = &breaking;
        auto begun = Clock::now();
        const SavedSale lost = saveSale(draft);
        till.stores.business = till.business.get();
        EXPECT_LT(Clock::now() - begun, patience);
        EXPECT_TRUE(lost.unanswered);
        EXPECT_NE(lost.refused.find("Revise"), std::string::npos) << lost.refused;

        begun = Clock::now();
        CpdocuML cpd;
        EXPECT_THROW(qv::View(cpd).page({}, qv::View::after, 100), qv::DbError);
        EXPECT_LT(Clock::now() - begun, patience);

        till.line.recover();
        std::this_thread::sleep_for(1s);
        cpd.control = control;
        EXPECT_EQ(qv::get(cpd), arrives);
        EXPECT_EQ(draft.lines().size(), 1u);
        EXPECT_EQ(saveSale(draft).refused, "");
        EXPECT_EQ(documentsOf(control).size(), 2u);  // with its payment
    }

    /** The same for a row that has no key of its own to be found by. */
    static void addTwice(const qv::Server& server) {
        Station till(server);
        InventML inv = product("NEW", 10, 0);
        qv::LostAnswer lost;
        const auto begun = Clock::now();
        try {
            qv::inTransaction(*till.business, [&] {
                qv::insert(inv);
                till.line.fallSilent();
            });
            ADD_FAILURE() << "nobody has answered";
        } catch (const qv::DbError& error) { lost.note(error); }
        EXPECT_THROW(lost.arrived(), qv::DbError);
        EXPECT_LT(Clock::now() - begun, patience);
        till.line.recover();
        std::this_thread::sleep_for(1s);
        EXPECT_TRUE(lost.arrived());
        EXPECT_TRUE(lost.read(inv));
        EXPECT_FALSE(lost.arrived()) << "it was asked for once more";
    }
};

}  // namespace

TEST_P(Network, ThatFallsSilentIsToldWithinSecondsAndNothingIsSavedTwice) {
    std::thread inTheMiddle([&] { saveTwice(database.server(), false); });
    std::thread atTheEnd([&] { saveTwice(database.server(), true); });
    std::thread ofARow([&] { addTwice(database.server()); });
    inTheMiddle.join();
    atTheEnd.join();
    ofARow.join();
    EXPECT_EQ(comingNumber(&ParameML::nroinifac), 102);
    EXPECT_EQ(stored("A").existencia, 1000 - 4);
}

TEST_P(Network, AStationThatStopsRightBeforeItsCommitHoldsUpNobodyForLong) {
    const tests::Folder folder;
    const std::filesystem::path sign = folder.path / "stopped";
    const tests::Child other([&] {
        Station till(database.server());
        Draft draft(SaleKind::invoice, rules());
        fill(draft);
        StopsBeforeCommit stops(*till.business);
        stops.sign = sign;
        till.stores.business = &stops;
        static_cast<void>(saveSale(draft));
    });
    while (!std::filesystem::exists(sign)) std::this_thread::sleep_for(10ms);
    Draft draft(SaleKind::invoice, rules());
    fill(draft);
    const auto begun = Clock::now();
    EXPECT_EQ(saveSale(draft).refused, "");
    EXPECT_LT(Clock::now() - begun, patience);
    EXPECT_EQ(comingNumber(&ParameML::nroinifac), 101);
    EXPECT_EQ(stored("A").existencia, 1000 - 2);
}

INSTANTIATE_TEST_SUITE_P(, Network, testing::Values(qv::Dialect::mariadb), [](const auto&) { return "Server"; });

}  // namespace shop::sales
