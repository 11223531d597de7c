// Portal and main program as two processes.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <functional>
#include <map>
#include <thread>

#include "data/company/station.h"
#include "data/company/station_file.h"
#include "data/database/open.h"
#include "data/menu/registry.h"
#include "data/users/handoff.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "portal/modules.h"
#include "portal/tests/forget.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"
#include "runtime/host/system.h"
#include "runtime/session.h"
#include "runtime/store/known_servers.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"
#include "tests/system/system.h"

namespace shop::portal {

namespace {

// The programs are expected beside the test's own executable and take over its extension, which is
// ".exe" on Windows and empty elsewhere.
std::filesystem::path programFile(const char* name) {
    return host::executable().replace_filename(name) += host::executable().extension();
}
std::filesystem::path mainProgram() { return programFile("VeltoQuorvis"); }

// Looks for the number among the running processes, so it answers for this moment only.
bool runs(int process) { return std::ranges::count(host::processes(), process, &host::Process::id); }

// Runs the built programs against a real database, once per dialect. This process and the programs
// it starts meet only in the station's file and the database, so the tests look there, and at exit
// codes, for what happened.
class Programs : public testing::TestWithParam<qv::Dialect> {
  protected:
    void SetUp() override {
        host::Ini station(host::programFolder() / "Quorvis.ini");
        // Removes what the previous test left in the section, such as server settings or another
        // data folder.
        station.remove("Sistemas");
        if (GetParam() == qv::Dialect::mariadb) {
            server_ = std::make_unique<tests::Database>(GetParam());
            const qv::Server& server = server_->server();
            // The programs sign in as a user with a password, so that all six settings are filled
            // in. credentialsKnown takes none or all of them, and would make the portal ask
            // otherwise.
            server_->open()->execute("CREATE USER IF NOT EXISTS 'portal'@'%' IDENTIFIED BY 'secreto'");
            server_->open()->execute("GRANT ALL ON \"" + server.database + "\".* TO 'portal'@'%'");
            for (const auto& [key, value] : {std::pair{"server", server.server},
                                             {"database", server.database},
                                             {"user", std::string("portal")},
                                             {"password", std::string("secreto")},
                                             {"driver", server.driver},
                                             {"port", server.port},
                                             {"certificado", qv::knownFingerprint(server)}})
                station.set("Sistemas", key, value);
        } else {
            forgetData();
        }
        // With a country in place the portal has nothing to ask and can start with nobody at the
        // screen.
        station.set("Sistemas", "pais", "507");
        ASSERT_TRUE(station.save());
    }
    // Not part of SetUp, because some tests need a database that nobody has opened yet. The
    // settings are loaded first, since SetUp changed only the file.
    void openData() {
        loadStation();
        const Opened opened = openShop(qv::Session::current());
        ASSERT_TRUE(opened) << opened.message;
        mainprog::prepareWork();
        ASSERT_TRUE(findUser(firstUser().code, sec));
    }
    // Connections are closed before the fixture, and with it the MariaDB test database, is
    // destroyed.
    void TearDown() override { qv::Session::current().stores = {}; }

    /** Everything that a refused program could have written. */
    std::string rows() const {
        // The counts follow the order of the table names, each with a space after it: "1 1 1 0 "
        // means one row in each of the first three tables and none in QVPASES.
        std::string all;
        for (const char* table : {"CFPARAME", "CFUSUARI", "CFZONA", "QVPASES"}) {
            std::int32_t count = 0;
            qv::Statement& statement =
                qv::Session::current().stores.business->prepared("SELECT COUNT(*) FROM " + std::string(table));
            statement.run();
            statement.next({count});
            statement.close();
            all += std::to_string(count) + " ";
        }
        return all;
    }
    /** Its tables, each with the number of its columns. */
    std::map<std::string, std::size_t> tables() const {
        std::map<std::string, std::size_t> all;
        for (const auto& [name, table] : qv::storedTables(*qv::Session::current().stores.business))
            all[name] = table.columns.size();
        return all;
    }
    /** The program has come as far as this, within half a minute. */
    static bool soon(const std::function<bool()>& reached) {
        // 600 waits of 50 ms make the half minute. The condition is asked once more at the end, so
        // a last-moment success still counts.
        for (int i = 0; i < 600 && !reached(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
        return reached();
    }
    // Empty for SQLite, and so also tells the tests which dialect they run on.
    std::unique_ptr<tests::Database> server_;
    // The shop's first user, filled in by openData.
    SecUsuML sec;
};

}  // namespace

// The second function gives the test names a readable ending in place of a number.
INSTANTIATE_TEST_SUITE_P(, Programs, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb),
                         [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; });

// An exit code of 2 means that the start was refused. The wrong attempts come first, so that they
// meet a ticket which is still unused.
TEST_P(Programs, TheMainOneOpensForATicketAndNobodyElse) {
    openData();
    const auto given = mainArguments(sec);
    // Counted after the ticket is made, so that what issuing it wrote does not look like a change
    // by the main program.
    const std::string before = rows();
    EXPECT_EQ(host::run(mainProgram(), {}), 2) << "by hand";
    EXPECT_EQ(host::run(mainProgram(), {given[0], given[1], "0123456789abcdef,0,1"}), 2);
    // The quotes in the name check that such a text is just an unknown user and does not upset the
    // query.
    EXPECT_EQ(host::run(mainProgram(), {given[0], "NADIE \"'", given[2]}), 2);
    EXPECT_EQ(rows(), before);
    const int main = host::start(mainProgram(), given);
    EXPECT_TRUE(soon([&] { return rows() != before; })) << "it took the ticket";
    // The same arguments that worked a moment ago are refused, because a ticket opens the program
    // once. The first copy must still be running after that.
    EXPECT_EQ(host::run(mainProgram(), given), 2) << "used";
    EXPECT_TRUE(runs(main)) << "its window is open";
    tests::kill(main);
}

// The test calls no openData before the starts, so a database found afterwards can only come from
// the refused program.
TEST_P(Programs, ARefusedStartMakesNoDatabase) {
    const std::filesystem::path own = host::programFolder() / "TPULTDOC.db";
    // A file from an earlier run would make the check below fail without reason.
    std::filesystem::remove(own);
    for (const char* proof : {"0123456789abcdef,0,1", "KOVA,0,1"})
        EXPECT_EQ(host::run(mainProgram(), {launcherToken(), "KOVA", proof}), 2);
    EXPECT_FALSE(std::filesystem::exists(own));
    if (server_)
        EXPECT_TRUE(qv::storedTables(*server_->open()).empty());
    else
        EXPECT_FALSE(std::filesystem::exists(host::dataFolder() / "Quorvis.db"));
}

// Ages the database twice and expects wrong credentials to leave its structure alone, and good
// ones to restore it. The first round signs in with a ticket, the second with the password.
TEST_P(Programs, OnlyAUserOfAnOlderDatabaseHasItBroughtUpToDate) {
    openData();
    sec.clave = "VIEJA";
    qv::update(sec);
    qv::Connection& database = *qv::Session::current().stores.business;
    // The structure that both rounds must come back to, taken before anything is dropped.
    const auto current = tables();
    for (const bool byTicket : {true, false}) {
        // Made while the structure is still complete, since the steps below take parts of it away.
        // The password is given in lower case although it is stored in capitals, so case must not
        // matter.
        const auto good = byTicket ? mainArguments(sec) : std::vector<std::string>{launcherToken(), "kova", "vieja"};
        database.execute("UPDATE CFESQUEMA SET HUELLA='antes'");
        database.execute("ALTER TABLE CFUSUARI DROP COLUMN CLAVEHASH");
        // Only the password round loses this whole table, so there the update has to bring back a
        // table as well as a column.
        if (!byTicket) database.execute("DROP TABLE QVPASES");
        const auto old = tables();
        // An unknown ticket, a wrong password and an empty one.
        for (const char* proof : {"0123456789abcdef,0,1", "OTRA,0,1", ",0,1"})
            EXPECT_EQ(host::run(mainProgram(), {good[0], good[1], proof}), 2) << proof;
        EXPECT_EQ(host::run(mainProgram(), {good[0], "NADIE", good[2]}), 2);
        // Stops the test here if a refused start changed the structure, since the good start below
        // would then prove nothing.
        ASSERT_EQ(tables(), old);

        host::Ini station(host::programFolder() / "Quorvis.ini");
        const auto signedIn = [] { return !stationSetting("MODFECCD").empty(); };
        // Without this, the value from the first round would make the second look signed in at
        // once.
        station.remove("Sistemas", "MODFECCD");
        ASSERT_TRUE(station.save());
        const int main = host::start(mainProgram(), good);
        EXPECT_TRUE(soon(signedIn));
        tests::kill(main);
        EXPECT_EQ(tables(), current);
        // The update above marked every row. Deleting those still marked leaves what the good
        // start wrote, ready for the next round.
        database.execute("DELETE FROM CFESQUEMA WHERE HUELLA='antes'");
    }
}

// Starts the program with typical mistakes in its arguments, then searches the station's files for
// the secrets that it was given.
TEST_P(Programs, NoFileOfTheStationHoldsAPassword) {
    openData();
    setPassword(sec, "ZAFIRO77");
    setAnswer(sec, "ESMERALDA");
    qv::update(sec);
    const std::string token = launcherToken(), ticket = newTicket(sec);
    // The mistakes are: password and user swapped, the token left out, one character too many in
    // the password, and one too many in the ticket. The last two still contain the real secret, so
    // the search finds them too if they are written down.
    const std::vector<std::string> slips[] = {{token, "ZAFIRO77", "KOVA"},
                                              {"ZAFIRO77", "KOVA", ticket},
                                              {token, "KOVA", "ZAFIRO777,0,1"},
                                              {token, "KOVA", ticket + "0"}};
    for (const auto& arguments : slips) EXPECT_EQ(host::run(mainProgram(), arguments), 2);
    bool logged = false;
    for (const auto& file : std::filesystem::recursive_directory_iterator(host::programFolder())) {
        // A folder or an unreadable file counts as an empty text, so the search goes on to the
        // next one.
        const std::string bytes = file.is_regular_file() ? host::readFile(file.path()).value_or("") : "";
        // Finding the log's own words shows that the log was written and searched. Without it, the
        // test would also pass if nothing were logged.
        logged |= bytes.find("not the password of KOVA") != bytes.npos;
        for (const std::string& secret : {std::string("ZAFIRO77"), std::string("ESMERALDA"), ticket})
            EXPECT_EQ(bytes.find(secret), bytes.npos) << secret << " in " << file.path();
    }
    EXPECT_TRUE(logged) << "the log is among them";
}

// Sets up a tour folder whose settings lead to a real shop, and expects the tour to be refused
// there.
TEST_P(Programs, TheTourIsNoWayIntoAShop) {
    openData();
    setPassword(sec, "SECRETA");
    qv::update(sec);
    const std::string before = rows();
    const tests::Folder tour;
    std::filesystem::create_directories(tour.path / "datos");
    std::filesystem::copy(host::programFolder() / "Quorvis.ini", tour.path / "datos");
    host::Ini station(tour.path / "datos" / "Quorvis.ini");
    // The tour takes "datos" below its folder as its own. This setting points from there to the
    // shop's data, which is the case to be refused.
    station.set("Sistemas", "RutaDatos", host::fromPath(host::dataFolder()));
    ASSERT_TRUE(station.save());
    EXPECT_EQ(host::run(programFile("tour"), {"shop", host::fromPath(tour.path)}), 2);
    // The shipped programs know no such option. The portal, for one, ends with 2 on any argument.
    for (const auto& shipped : {mainProgram(), programFile("Quorvis_Ulk")})
        EXPECT_EQ(host::run(shipped, {"--tour", host::fromPath(tour.path)}), 2) << shipped;
    EXPECT_EQ(rows(), before);
}

// Two portals prepare the same empty database at the same time. Both must get through, and the
// first rows must not be written twice.
TEST_P(Programs, TwoPortalsStartOnAnEmptyDatabaseAtOnce) {
    const tests::Folder stations[2];
    std::vector<int> portals;
    host::Ini shared(host::programFolder() / "Quorvis.ini");
    // Set before the file is copied, so that both stations get a settings file of their own but
    // share one data folder.
    shared.set("Sistemas", "RutaDatos", host::fromPath(host::dataFolder()));
    ASSERT_TRUE(shared.save());
    std::filesystem::create_directories(host::dataFolder());
    for (const tests::Folder& station : stations) {
        std::filesystem::copy(host::programFolder() / "Quorvis.ini", station.path);
        // A started program inherits the variable, so each portal sees its own station. It is set
        // back after the loop, because this process needs the shared folder again.
        tests::setVariable("QUORVIS_HOME", host::fromPath(station.path));
        portals.push_back(host::start(programFile("Quorvis_Ulk")));
    }
    tests::setVariable("QUORVIS_HOME", host::fromPath(host::programFolder()));
    for (const tests::Folder& station : stations) {
        const auto tax = [&] { return host::Ini(station.path / "Quorvis.ini").get("Sistemas", "IVAA"); };
        // Up to 1200 waits of 50 ms, one minute for each station. The value appears in a station's
        // own file, so each portal has to get that far itself.
        for (int i = 0; i < 1200 && tax().empty(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_EQ(tax(), "7.00");
    }
    for (const int portal : portals) {
        EXPECT_TRUE(runs(portal));
        tests::kill(portal);
    }
    openData();
    // One row in each of the first three tables. A 2 would mean that both portals had added the
    // same first row.
    EXPECT_EQ(rows(), "1 1 1 0 ");
}

/** The portal cannot ask the other program what it has. */
TEST(Modules, OfTheMainProgramsCard) {
    // Fills the registry in this process, so that the names built into the portal can be compared
    // with what the libraries really register. The test fails when the two lists disagree on a
    // module of the card.
    mainprog::startLibraries();
    for (const Module& module : modules()) EXPECT_EQ(module.here(), procedureExists(module.procedure)) << module.text;
}

}  // namespace shop::portal
