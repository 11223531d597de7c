
/*
 * Provokes failures such as killed programs, lost servers, bad settings and a full disk, and
 * checks which error is told, what stays stored and whether work goes on. The Trouble tests run on
 * each database through the fixture's connection; others start a server or file of their own,
 * because they kill it, change its settings or fill it. failureOf turns what a block throws into a
 * Fail value and, where asked, the message for the user.
 */
#include <chrono>
#include <fstream>
#include <thread>

#include "runtime/store/tests/fixture.h"
#include "tests/support/server_kind.h"
#include "tests/system/system.h"

using namespace qv;

namespace {

class Trouble : public OnEachDatabase {
  protected:
    std::int64_t number(const char* sql) {
        Statement& statement = connection->prepared(sql);
        Count count;
        statement.run();
        statement.next({count});
        statement.close();
        return static_cast<std::int64_t>(count.units);
    }
};
ON_EACH_DATABASE(Trouble);

std::string refusal(Server server) {
    std::string text;
    failureOf([&] { openServer(server); }, &text);
    return text;
}

}  // namespace

TEST_P(Trouble, KillingAProgramLeavesARowBeforeOrAfter) {
    Articulo art = articulo("A");
    insert(art);
    int saved = 0;
    // At least five rounds run, and up to a hundred while no save has got through. Nothing is
    // emptied in between, so the numbers grow from round to round.
    for (int round = 0; round < 5 || (!saved && round < 100); ++round) {
        connection.reset();  // no connection lives in two programs
        tests::Child program([&] {
            // Number and row belong together, as counter and document do.
            const Station station(database);
            Articulo counter = articulo("A");
            get(counter, Articulo::porCodigo);
            while (true)
                inTransaction([&] {
                    adjust(counter, {{counter.veces, 1}});
                    Movimiento mov;
                    mov.codigo = "A";
                    insert(mov);
                });
        });
        // Each round waits 7 ms longer, 60 in the first and 88 in the fifth, so the kill meets the
        // child at different points of its endless work.
        std::this_thread::sleep_for(std::chrono::milliseconds(60 + round * 7));
        program.kill();
        connection = database.open();
        mine.business = connection.get();
        Articulo now = articulo("A");
        inTransaction([&] {  // waits for what the killed one still held
            ASSERT_TRUE(get(now, Articulo::porCodigo));
            adjust(now, {{now.orden, 0}});
        });
        ASSERT_TRUE(reread(now));
        // A kill between adjust and insert must have undone the adjust as well, or veces would be
        // one ahead of the rows.
        EXPECT_EQ(now.veces, number("SELECT COUNT(*) FROM \"PRMOVIMIENTO\""));
        saved = now.veces;
    }
    // Without this the test would also pass if no child ever reached a commit, as 0 equals 0.
    EXPECT_GT(saved, 0);
}

TEST_P(Trouble, AQueryStopsWhenItIsCancelled) {
    std::thread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        connection->cancel();
    });
    const auto started = std::chrono::steady_clock::now();
    // Four times 900 numbers joined without a condition make about 656 thousand million rows, so
    // only the cancel from the other thread can end this within five seconds.
    const char* const endless =
        "WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM n WHERE x<900) SELECT COUNT(*) FROM n a, n b, n c, "
        "n d";
    EXPECT_EQ(failureOf([&] { number(endless); }), Fail::cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - started, std::chrono::seconds(5));
    other.join();
    EXPECT_EQ(number("SELECT 5"), 5);
}

TEST_P(Trouble, ReadingOnlyWritesNothing) {
    const auto reader = database.open(Access::readOnly);
    EXPECT_EQ(failureOf([&] { reader->execute("DELETE FROM \"PRARTICULO\""); }), Fail::denied);
}

TEST_P(Trouble, AfterAnUnknownErrorNothingMoreIsStored) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "a file says itself whether its transaction has ended";
    const auto save = [&] {
        Articulo one = articulo("1"), two = articulo("2");
        insert(one);
        // The block swallows this failure and goes on to insert(two). The transaction must fail
        // all the same, or the second article could be stored without the first.
        EXPECT_EQ(failureOf([&] { connection->execute("SIGNAL SQLSTATE '45000'"); }), Fail::other);
        insert(two);
    };
    EXPECT_EQ(failureOf([&] { inTransaction(save); }), Fail::other);
    EXPECT_EQ(number("SELECT COUNT(*) FROM \"PRARTICULO\""), 0);
    Articulo three = articulo("3");
    insert(three);
}

TEST_P(Trouble, AStationThatRestedWorksOnAtOnce) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "nobody cuts off a file";
    // The sleep outlasts the one second after which the server closes an idle session. The setting
    // belongs to the session, so it is sent again for the second rest, when the connection is a
    // new one.
    const auto rest = [&] {
        connection->execute("SET wait_timeout=1");
        std::this_thread::sleep_for(std::chrono::milliseconds(2500));
    };
    Articulo art = articulo("A");
    rest();
    insert(art);
    rest();
    EXPECT_TRUE(reread(art));
}

/** MariaDB has this switched on since 11.6, unless a connection switches it off. Older ones leave it to their owner. */
TEST(ServerThatRefusesChangedRows, SavesWhatAnotherStationHasJustChanged) {
    if (tests::onMysql()) GTEST_SKIP() << "MySQL has no such check";
    const tests::MariaDb server;
    // A global setting counts only for sessions opened later, so it comes before the Database and
    // its stations are made.
    openServer(server.settings())->execute("SET GLOBAL innodb_snapshot_isolation=ON");
    const tests::Database database(server.settings());
    const Station station(database);
    createTable(*stores().business, Articulo().table());
    Articulo art = articulo("A");
    insert(art);
    int tries = 0;
    inTransaction([&] {
        Articulo seen = articulo("A");
        ASSERT_TRUE(get(seen, Articulo::porCodigo));
        // The block may run more than once. Only its first run lets the other station change the
        // row, between reading seen and adjusting it; both changes must count, 0 + 1 + 1 = 2.
        if (!tries++) {
            const Station other(database);
            adjust(art, {{art.veces, 1}});
        }
        adjust(seen, {{seen.veces, 1}});
    });
    EXPECT_TRUE(reread(art));
    EXPECT_EQ(art.veces, 2);
}

TEST(LostConnection, IsToldOnceAndWorkGoesOn) {
    tests::MariaDb server;
    Server settings = server.settings();
    settings.database = "tienda";
    createDatabase(settings);
    const auto connection = openServer(settings);
    Stores mine;
    mine.business = connection.get();
    useStores(&mine);
    createTable(*connection, Articulo().table());
    Articulo art = articulo("A", "antes");
    insert(art);

    server.kill();
    std::string text;
    art.nombre = "después";
    EXPECT_EQ(failureOf([&] { update(art); }, &text), Fail::lost);
    EXPECT_EQ(text,
              "El servidor «127.0.0.1» (puerto " + settings.port +
                  ") no responde. Revise que esté encendido, la red y «server» en la configuración de la estación.");
    server.start();
    update(art);  // what was typed is still there

    // The server is up again before anything is asked, but the old connection is dead. A read
    // changes nothing, so it can be repeated on a new one.
    server.kill();
    server.start();
    EXPECT_TRUE(reread(art));  // reading begins anew by itself
    EXPECT_EQ(art.nombre, "después");

    // In the middle of a save nothing is repeated: it is told that nothing was stored.
    int tries = 0;
    const auto save = [&] {
        ++tries;
        adjust(art, {{art.veces, 1}});
        // Only the first run loses the connection, between its two adjustments. If the second
        // simply went to a new connection, it would be stored alone and veces would be 1.
        if (tries == 1) server.kill(), server.start();
        adjust(art, {{art.veces, 1}});
    };
    EXPECT_EQ(failureOf([&] { inTransaction(save); }, &text), Fail::lost);
    EXPECT_EQ(
        text,
        "Se perdió la conexión con el servidor «127.0.0.1»: no se guardó nada. Revise la red e intente de nuevo.");
    EXPECT_EQ(tries, 1);
    EXPECT_TRUE(reread(art));
    EXPECT_EQ(art.veces, 0);
    // Now tries becomes 2, so nothing is killed and both adjustments count.
    inTransaction(save);
    EXPECT_EQ(art.veces, 2);
    useStores(nullptr);
}

TEST(BadSettings, SayWhatToDo) {
    Server server = tests::sharedServer();
    // Each attempt takes fresh settings and spoils one of them, so the message can only come from
    // that one.
    server.driver = "Nadie";
    EXPECT_NE(refusal(server).find("No está instalado el controlador de base de datos «Nadie»"), std::string::npos);
    server = tests::sharedServer();
    // Semicolon and braces must pass as part of the password: the answer has to be about the user.
    server.password = "pw;{x}";
    EXPECT_NE(refusal(server).find("no aceptó al usuario «root»"), std::string::npos);
    server = tests::sharedServer();
    server.database = "ninguna";
    EXPECT_NE(refusal(server).find("no existe la base de datos «ninguna»"), std::string::npos);
    server = tests::sharedServer();
    server.port = "1";
    EXPECT_NE(refusal(server).find("no responde"), std::string::npos);

    std::string text;
    EXPECT_EQ(failureOf([] { openFile("/no/hay/tal.db"); }, &text), Fail::other);
    EXPECT_NE(text.find("Revise que la carpeta exista"), text.npos);
    const tests::Database folder(Dialect::sqlite);
    std::ofstream(folder.file()) << std::string(5000, 'x');
    failureOf([&] { folder.open(); }, &text);
    EXPECT_NE(text.find("no es una base de datos"), text.npos) << text;
}

TEST(NewFile, IsClosedToOtherUsers) {
    tests::onlyOnLinux("there a file has the rights of its folder");
    const tests::Database database(Dialect::sqlite);
    const auto connection = database.open();
    // This write brings the -wal file into being. SQLite removes it when the last connection
    // closes, so the connection stays open during the check.
    connection->execute("CREATE TABLE a(b)");
    const std::string name = database.file().string();
    for (const std::string& file : {name, name + "-wal"})
        EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600)) << file;
}

TEST(FullDisk, IsToldAndNothingIsStored) {
    const tests::Database database(Dialect::sqlite);
    const Station station(database);
    Connection& connection = *stores().business;
    createTable(connection, Articulo().table());
    connection.execute("PRAGMA max_page_count=40");
    std::string text;
    int stored = 0;
    EXPECT_EQ(failureOf(
                  [&] {
                      // Only the failure ends this loop. stored goes up after a finished insert:
                      // if row "7" is refused, stored is 7 and "6" is the last one kept.
                      for (;; ++stored) {
                          Articulo art = articulo(std::to_string(stored).c_str());
                          art.nota = std::string(3000, 'x');
                          inTransaction([&] { insert(art); });
                      }
                  },
                  &text),
              Fail::full);
    EXPECT_EQ(text, "No queda espacio en el disco: no se guardó nada. Libere espacio e intente de nuevo.");
    Articulo art = articulo(std::to_string(stored - 1).c_str());
    EXPECT_TRUE(get(art, Articulo::porCodigo));
    connection.execute("PRAGMA max_page_count=4000");
    art.codigo = "otra";
    insert(art);
}
