/*
 * Checks that sums added to rows and the drawing of a document number succeed or fail together. A
 * save opens a transaction, runs the writes, then raises the counter kept in row N, and the tests
 * read the rows back as price and count. The prices start at 1.50 and the counts at 0, so each
 * expected text is the sum of the saves that went through. Failed saves must leave neither a sum
 * nor a used number behind.
 */
#include "runtime/store/counters.h"

#include "runtime/store/tests/fixture.h"
#include "runtime/store/unread_writes.h"
#include "tests/support/server_kind.h"
#include "tests/system/delaying_proxy.h"

using namespace qv;

namespace {

/** Two articles with sums, and one that holds the last number. */
class Drawing : public OnEachDatabase {
  protected:
    Drawing() {
        for (Articulo* art : {&one, &two, &last}) insert(*art);
    }

    // Adds one to VECES of row N and answers the new value, so the first draw gives 1. It goes
    // through the current stores, which lets a test redirect it to another connection.
    std::optional<std::int64_t> draw() {
        return changeCounter(*stores().business, {"\"PRARTICULO\"", "\"VECES\"", "\"VECES\"+1", "\"CODIGO\"='N'", ""});
    }
    /** Saves a document: what `write` does, and then its number. */
    void save(const std::function<void()>& write) {
        // The number is drawn inside the same transaction as the writes, so a failure takes both
        // back.
        inTransaction([&] { writeAndDraw(*stores().business, write, [&] { number = draw(); }); });
    }
    static void add(Articulo& art, const Number& amount) { adjustUnread({{&art, {{art.precio, amount}}}}); }
    // Reads into a copy, so the fixture's own record keeps its fields. A missing row gives an
    // empty text.
    std::string stored(const Articulo& art) {
        Articulo now = art;
        return get(now, Articulo::porCodigo) ? now.precio.text() + " " + std::to_string(now.veces) : "";
    }

    Articulo one = articulo("1"), two = articulo("2"), last = articulo("N");
    std::optional<std::int64_t> number;
};
ON_EACH_DATABASE(Drawing);

}  // namespace

TEST_P(Drawing, StoresWhatWasWrittenBefore) {
    for (int expected = 1; expected <= 3; ++expected) {
        save([&] { add(one, 10), add(two, Number::of("-0.25")); });
        EXPECT_EQ(number, expected);
    }
    // 1.50 + 3 × 10 = 31.50, and below 1.50 − 3 × 0.25 = 0.75.
    EXPECT_EQ(stored(one), "31.50 0");
    EXPECT_EQ(stored(two), "0.75 0");
    save([&] {
        add(one, 1);
        EXPECT_EQ(stored(one), "32.50 0");  // what is read in between knows it already
        add(two, 1);
    });
    // Two texts without a blank between them: "1.75 0" and "1.50 4", the latter after the fourth
    // draw.
    EXPECT_EQ(stored(two) + stored(last), "1.75 01.50 4");
    for (int i = 0; i < 2; ++i) {  // each statement runs both alone and with others
        inTransaction([&] { add(two, 1); });
        save([&] { add(two, 1), stored(one), add(two, 1); });
    }
    // Each round adds 1 three times, so 1.75 + 2 × 3 = 7.75.
    EXPECT_EQ(stored(two), "7.75 0");
}

TEST_P(Drawing, TellsErrorsAsThoseOfSingleStatements) {
    // PRECIO has 17 digits, two of them decimals; this amount fits alone, but not once 1.50 is
    // added.
    const Number tooMuch = Number::of("999999999999999");
    EXPECT_EQ(failureOf([&] { save([&] { add(one, 1), add(two, tooMuch); }); }), Fail::tooLong);
    Articulo wide = articulo("2");
    wide.precio.units = Wide(1'000'000'000) * 1'000'000'000;
    bool skipped = false;
    // The error is caught within the save, so the 2 for the first article and the number must
    // still be stored.
    save([&] {
        add(one, 2);
        const Record* const rows[] = {&wide};
        try {
            accumulate(rows);
        } catch (const DbError& error) { skipped = error.kind == Fail::tooLong; }  // as a gap in the statistics
    });
    EXPECT_TRUE(skipped);
    {
        const Station other(database);
        Articulo gone = two;
        ASSERT_TRUE(get(gone, Articulo::porCodigo));
        remove(gone);
    }
    EXPECT_EQ(failureOf([&] { save([&] { add(one, 4), add(two, 1); }); }), Fail::gone);
    save([&] { add(one, 8); });
    // Only the saves with 2 and 8 count: 1.50 + 2 + 8 = 11.50, with two numbers drawn.
    EXPECT_EQ(stored(one) + " " + stored(last), "11.50 0 1.50 2");
}

TEST_P(Drawing, NothingRunsOnAfterARowWasAwaitedInVain) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "a file is locked as a whole";
    connection->execute("SET innodb_lock_wait_timeout=1");
    const auto other = database.open();
    other->begin();
    other->execute("UPDATE \"PRARTICULO\" SET \"VECES\"=7 WHERE \"CODIGO\"='2'");
    const auto goOn = [&] {
        // The expectation swallows the error, so the transaction's work goes on to its end. The
        // transaction must nevertheless fail with the same lock error, and the later 100 must not
        // be stored.
        EXPECT_EQ(failureOf([&] { writeAndDraw(*connection, [&] { add(one, 1), add(two, 1); }, [&] { draw(); }); }),
                  Fail::lockWait);
        add(one, 100);
    };
    EXPECT_EQ(failureOf([&] { inTransaction(goOn); }), Fail::lockWait);
    other->rollback();
    EXPECT_EQ(stored(one) + " " + stored(last), "1.50 0 1.50 0");
}

/** Also at the first save of a till, when none of its statements is prepared. */
TEST_P(Drawing, TakesOneRoundTripOnMariaDb) {
    if (GetParam() == Dialect::sqlite || tests::onMysql()) GTEST_SKIP() << "only MariaDB runs blocks of statements";
    Server server = database.server();
    const tests::DelayingProxy proxy(std::stoi(server.port));
    server.port = std::to_string(proxy.port());
    const auto far = openServer(server);
    mine.business = far.get();
    const int before = proxy.trips();
    save([&] { add(one, 1), add(two, 1); });
    EXPECT_EQ(proxy.trips() - before, 3);  // with the transaction's beginning and end
    // The distant connection ends with this test, so the stores go back to the fixture's own.
    mine.business = connection.get();
    EXPECT_EQ(number, 1);
}
