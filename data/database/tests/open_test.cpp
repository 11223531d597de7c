/*
 * Opens shops in the states in which a station may find them: new, older, half made, of another
 * program, damaged or out of reach. The fixture keeps the settings, the progress texts and the
 * questions, and its open() goes through openShop as a station does, while run() plays another
 * program on the same database. Most tests run on SQLite and on MariaDB; a test skips the kind for
 * which its case cannot arise. Operations on records need a Session::Scope, which says whose
 * stores they use.
 */
#include <gtest/gtest.h>

#include <sstream>
#include <thread>

#include "data/database/open.h"
#include "data/database/work_tables.h"
#include "data/tables/cfesquema.h"
#include "data/tables/detmovml.h"
#include "data/tables/encabezadocr.h"
#include "data/tables/secusuml.h"
#include "data/tables/tempgiros.h"
#include "data/tables/tempresop.h"
#include "data/tables/tempultdocumento.h"
#include "data/tables/zonas.h"
#include "runtime/host/files.h"
#include "runtime/sheets/archive.h"
#include "runtime/store/schema.h"
#include "runtime/store/view.h"
#include "tests/support/mariadb.h"
#include "tests/support/server_kind.h"
#include "tests/system/system.h"

using namespace qv;

namespace shop {

namespace {

/** A shop's database, and a folder for the station that opens it. */
class Open : public testing::TestWithParam<Dialect> {
  protected:
    void SetUp() override {
        data.station = folder;
        if (GetParam() == Dialect::sqlite)
            data.folder = folder.string();
        else
            useServer("CREATE, ALTER, DROP, INDEX, SELECT, INSERT, UPDATE, DELETE");
    }
    void TearDown() override { session.reset(); }

    /** An account of the shop's own, since one without password is no complete setting. */
    void useServer(const std::string& rights) {
        // A database made earlier is kept, so a test can come back to it with an account of fewer
        // rights.
        if (!database) database = std::make_unique<tests::Database>(Dialect::mariadb);
        data.server = database->server();
        // GRANT adds to what an account already has, so the limited rights need a name of their
        // own: with ALTER it is «tienda», without it «cajero».
        data.server.user = rights.find("ALTER") == rights.npos ? "cajero" : "tienda";
        // Braces and a semicolon are in the password so that every opening with this account also
        // shows that they reach the server intact.
        data.server.password = "cl{a}ve;";
        const auto root = database->open();
        const std::string account = "'" + data.server.user + "'@'%'";
        root->execute("CREATE USER IF NOT EXISTS " + account + " IDENTIFIED BY 'cl{a}ve;'");
        root->execute("GRANT " + rights + " ON \"" + data.server.database + "\".* TO " + account);
    }

    Opened open() {
        // The previous session ends here, before openShop runs. A test that needs it to stay open
        // has to move it away first.
        session = std::make_unique<Session>(Session::current());
        // Only the progress starts afresh; the questions add up over all openings of a test, and
        // the tests count them so.
        told.clear();
        return openShop(*session, data,
                        {[this](const std::string& what, int, int) { told.insert(what); },
                         [this](const std::string& question) {
                             questions.push_back(question);
                             return answer;
                         }});
    }
    /** Statements of somebody else. */
    void run(std::initializer_list<const char*> statements) {
        // This is a connection apart from the session's, so it meets the database as another
        // program would.
        const auto other = database ? database->open() : openFile((folder / "Quorvis.db").string());
        for (const char* statement : statements) other->execute(statement);
    }
    /** As the server's own client reads a dump. */
    void restore(const std::string& dump) {
        const auto client = database->open();
        // Without this mode the server would replace a 0 stored in an AUTO_INCREMENT column by a
        // new number.
        client->execute("SET sql_mode='NO_AUTO_VALUE_ON_ZERO'");
        std::istringstream lines(dump);
        for (std::string line, statement; std::getline(lines, line);) {
            statement += line + "\n";
            // Lines are gathered until one ends in a semicolon; the exchange runs the whole
            // statement and leaves an empty one for the next.
            if (line.ends_with(';')) client->execute(std::exchange(statement, {}));
        }
    }
    // The text goes right after FROM, so it may be a table alone or a table with its WHERE.
    int count(const std::string& rows) {
        std::int32_t number = 0;
        Statement& statement = session->stores.business->prepared("SELECT COUNT(*) FROM " + rows);
        statement.run();
        statement.next({number});
        statement.close();
        return number;
    }

    const tests::Folder station;
    // This refers into `station` and so has to be declared after it. Both stand before `session`,
    // so they outlive its connections.
    const std::filesystem::path& folder = station.path;
    std::unique_ptr<tests::Database> database;
    ShopData data;
    std::unique_ptr<Session> session;
    std::set<std::string> told;
    std::vector<std::string> questions;
    bool answer = true;
};
INSTANTIATE_TEST_SUITE_P(, Open, testing::Values(Dialect::sqlite, Dialect::mariadb),
                         [](const auto& of) { return of.param == Dialect::sqlite ? "SQLite" : "MariaDB"; });

Zonas zone(const char* code, const char* name = "") {
    Zonas zon;
    zon.codzon = code;
    zon.nombre = name;
    return zon;
}

TEMPRESOP day(int number) {
    TEMPRESOP res;
    res.fecha = Date(number);
    return res;
}
bool holds(int number) {
    TEMPRESOP res = day(number);
    return get(res);
}
void add(int number) {
    TEMPRESOP res = day(number);
    insert(res);
}

}  // namespace

TEST_P(Open, MakesANewShopOnceAndWritesNothingAfterwards) {
    ASSERT_TRUE(open()) << open().message;
    // Texts are kept in a set, so one entry means that all the progress was reported under the
    // same words.
    EXPECT_EQ(told.size(), 1U);
    const auto stored = storedTables(*session->stores.business);
    // Tables for the station or for work must not turn up in the shop's database, while those for
    // invoices must, even if another server may take them.
    for (const Table* table : allTables())
        EXPECT_EQ(stored.contains(upper(table->stored)),
                  table->place == Place::business || table->place == Place::invoices)
            << table->name;
    // The session is closed before each of the two readings, so that neither sees a file still in
    // use. Only SQLite has this file.
    session.reset();
    const auto before = host::readFile(folder / "Quorvis.db");
    ASSERT_TRUE(open());
    EXPECT_TRUE(told.empty());
    EXPECT_TRUE(questions.empty());
    session.reset();
    EXPECT_EQ(host::readFile(folder / "Quorvis.db"), before);
}

TEST_P(Open, TwoStationsAtTheSameMoment) {
    std::vector<std::thread> stations;
    // The vector has its full size before the threads start, because each of them keeps a
    // reference to its element.
    std::vector<std::string> messages(3);
    for (std::string& message : messages)
        stations.emplace_back([this, &message] {
            Session own(Session::current());
            message = openShop(own, data).message;
        });
    for (std::thread& station : stations) station.join();
    // Three empty messages mean that all three openings succeeded, whichever of them made the
    // tables.
    EXPECT_EQ(messages, std::vector<std::string>(3));
    ASSERT_TRUE(open());
    EXPECT_TRUE(told.empty());
}

TEST_P(Open, GrowsWhileAnOlderProgramGoesOn) {
    ASSERT_TRUE(open());
    // As a program of last year left it
    run({"INSERT INTO CFZONA (CODZON,NOMBRE) VALUES ('01','Norte')",
         "INSERT INTO CFUSUARI (CODUSER) VALUES ('KAPI'),('OTRO')", "ALTER TABLE CFUSUARI DROP COLUMN MODIFCODIGOS"});
    {
        const Session::Scope scope(*session);
        CfEsquema esq;
        ASSERT_TRUE(first(esq, CfEsquema::keyesq01));
        // A different HUELLA together with step 0 makes the next opening treat the database as an
        // old one and run every migration step again.
        esq.huella = "vieja";
        esq.paso = 0;
        update(esq);
    }
    // With the key's index gone a second '01' can be stored, and then the unique index can no
    // longer be made.
    run({GetParam() == Dialect::sqlite ? "DROP INDEX \"CFZONA.KEYZON01\"" : "ALTER TABLE CFZONA DROP INDEX KEYZON01",
         "INSERT INTO CFZONA (CODZON,NOMBRE) VALUES ('01','Otra')"});  // what the key does not allow stays all the same
    // The older session stays connected through the upgrade, as a station would that was not
    // closed.
    const auto older = std::move(session);
    ASSERT_TRUE(open());
    EXPECT_TRUE(questions.empty());
    // Of the two users only KAPI gets the right, though the column is new for both.
    EXPECT_EQ(count("CFUSUARI WHERE MODIFCODIGOS=1"), 1);
    EXPECT_EQ(count("CFESQUEMA WHERE HUELLA='vieja'"), 1);
    EXPECT_EQ(count("CFZONA WHERE CODZON='01'"), 2);
    // Before it upgrades a file, the program leaves a copy of it beside the new one; a server gets
    // none.
    EXPECT_EQ(std::filesystem::exists(folder / "Quorvis-anterior.db"), GetParam() == Dialect::sqlite);
    const Session::Scope scope(*older);
    Zonas zon = zone("02");
    insert(zon);
    // The statement names only one column, as an older program would, so the columns added since
    // must do without a value.
    older->stores.business->execute("INSERT INTO CFUSUARI (CODUSER) VALUES ('MAS')");
}

TEST_P(Open, ReturnedQuantitiesKeepTheirValueWithAThirdDecimal) {
    ASSERT_TRUE(open());
    const bool file = GetParam() == Dialect::sqlite;
    // A server has to be taken back to two decimals by hand. In a file the column holds an integer
    // either way, so only the numbers below need to be old.
    if (!file) run({"ALTER TABLE DCDETALL MODIFY CANTIDADDEV DECIMAL(17,2), MODIFY CANTIDADFAC DECIMAL(17,2)"});
    {
        const Session::Scope scope(*session);
        DetMovML det;
        det.control = "1";
        det.fechora = "1";
        insert(det);
    }
    // In a file 125 stands for 1.25 at two decimals. With step 2 noted as done only the third one
    // is left, which makes it 1250, or 1.250 at three.
    run({file ? "UPDATE DCDETALL SET CANTIDADDEV=125,CANTIDADFAC=200"
              : "UPDATE DCDETALL SET CANTIDADDEV=1.25,CANTIDADFAC=2",
         "UPDATE CFESQUEMA SET PASO=2,HUELLA='vieja'"});
    for (int start = 0; start < 2; ++start) {
        ASSERT_TRUE(open());
        const Session::Scope scope(*session);
        DetMovML det;
        ASSERT_TRUE(View(det).next());
        // The first start shows the converted value, and the adjustment below adds 0.005. If the
        // step ran again at the second start, 1.255 would have become 12.550.
        EXPECT_EQ(det.cantidaddev.text() + " " + det.cantidadfac.text(), start ? "1.255 2.000" : "1.250 2.000");
        adjust(det, {{det.cantidaddev, Number::of("0.005")}});
    }
}

/**
 * releases/NAME.zip holds the shop that `two_months` leaves, as that release stored it: the database, and in "filas.txt" its
 * rows as that program read them, one in a line.
 */
TEST_P(Open, KeepsAllThatAnEarlierReleaseStored) {
    const bool file = GetParam() == Dialect::sqlite;
    if (!file && tests::onMysql()) GTEST_SKIP() << "that release could open no shop on MySQL";
    std::map<std::string, std::string, std::less<>> files;
    const std::string archive =
        host::readFile(RELEASES "/9.4.7.2-" + std::string(file ? "sqlite" : "mariadb") + ".zip").value();
    // A file may arrive in several pieces, so each is appended to what is there under its name.
    ASSERT_TRUE(sheets::unpack(
        archive, [&](std::string_view name, std::string_view piece) { files[std::string(name)] += piece; }));
    if (file)
        ASSERT_TRUE(host::replaceFile(folder / "Quorvis.db", files["Quorvis.db"]));
    else
        restore(files["quorvis.sql"]);
    ASSERT_TRUE(open());
    EXPECT_TRUE(questions.empty());
    const Session::Scope scope(*session);
    std::istringstream rows(files["filas.txt"]);
    int compared = 0;
    for (std::string line; std::getline(rows, line); ++compared) {
        std::istringstream fields(line);
        std::string name, text;
        // A line begins with the table's name and the row's number; after a tab follow the fields
        // as name=value, with tabs between them.
        fields >> name >> text;
        const std::unique_ptr<Record> row = findTable(name)->make();
        row->rid = std::stoll(text);
        ASSERT_TRUE(reread(*row)) << line;
        // This drops the tab after the number, which would otherwise make an empty first field.
        fields.get();
        while (std::getline(fields, text, '\t')) {
            // Only the first equals sign divides name from value, so a value may contain others.
            const auto equals = text.find('=');
            std::string value = row->field(text.substr(0, equals)).read().asText();
            // Tabs and line ends divide the list itself, so in its values they stand as spaces and
            // the stored text has to be made alike.
            std::ranges::replace_if(value, [](char c) { return c == '\n' || c == '\r' || c == '\t'; }, ' ');
            EXPECT_EQ(value, text.substr(equals + 1)) << line;
        }
    }
    // Without this an empty list would pass, since the loop would compare nothing.
    EXPECT_GT(compared, 300);
}

TEST_P(Open, FinishesWhatWasCutOff) {
    // Both rounds work on the same database: the second goes on from what the first left after 2
    // statements and is itself cut off at 60.
    for (const int statements : {2, 60}) {
        tests::Child cutOff([&] {
            Session own(Session::current());
            std::ignore = openShop(own, data,
                                   {[&](const std::string&, int done, int) {
                                        if (done == statements) tests::killSelf();
                                    },
                                    {}});
        });
        // A child that finishes never reached the statement at which it should die, and the test
        // would then prove nothing.
        ASSERT_FALSE(cutOff.finishes());
    }
    ASSERT_TRUE(open());
    // A half-made shop has to be known as the program's own, not taken for a database of somebody
    // else.
    EXPECT_TRUE(questions.empty());
    const auto stored = storedTables(*session->stores.business);
    for (const Table* table : allTables()) {
        if (table->place != Place::business) continue;
        EXPECT_EQ(missingStatements(*table, stored.at(upper(table->stored)), GetParam()), std::vector<std::string>());
    }
}

TEST_P(Open, TakesTheDatabaseOfAnotherProgram) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "files are always ours";
    const char* const itsInsert = "INSERT INTO cfzona VALUES (NULL,'Sur','02',7)";
    // The foreign tables differ in character set, in the case of their names and in the order of
    // their columns. They also hold NULLs, a column unknown here and a user entered twice.
    run({"ALTER DATABASE CHARACTER SET latin1 COLLATE latin1_spanish_ci",
         "CREATE TABLE cfzona (id INT AUTO_INCREMENT PRIMARY KEY, nombre VARCHAR(60), codzon CHAR(4), extra INT, "
         "UNIQUE (codzon))",
         "INSERT INTO cfzona VALUES (5,'Ñuñoa','01',1),(6,NULL,'1',2),(9,'Centro',NULL,3)",
         "CREATE TABLE CFUSUARI (CODUSER VARCHAR(10), CLAVE VARCHAR(10))",
         "INSERT INTO CFUSUARI VALUES ('KAPI','X'),('ANA',NULL),('ANA','Y')", "CREATE TABLE ajena (a INT)"});
    answer = false;
    EXPECT_EQ(open().result, Opened::refused);
    EXPECT_EQ(questions.size(), 1U);
    // The statement lists no columns, so it works only while the table still takes exactly four
    // values; the refusal must have left it so.
    run({itsInsert});
    answer = true;
    for (int start = 0; start < 2; ++start) {
        const Opened opened = open();
        ASSERT_TRUE(opened) << opened.message;
        // One question was refused and one accepted; the second start must not ask again.
        EXPECT_EQ(questions.size(), 2U);
        const Session::Scope scope(*session);
        Zonas zon = zone("01");
        ASSERT_TRUE(get(zon, Zonas::keyzon01));
        EXPECT_EQ(zon.nombre, "Ñuñoa");
        // The row keeps the number from the other program's own id column.
        EXPECT_EQ(zon.rid, 5);
        // At the second start the name is already this one, so the update changes nothing and
        // still has to succeed.
        zon.nombre = start ? "Ñuñoa" : "Ñ";
        update(zon);
        zon.nombre = "Ñuñoa";
        update(zon);
        zon = zone(start ? "20" : "10", "Nueva");
        insert(zon);
        EXPECT_TRUE(reread(zon));
        // The zone stored without a name has got an empty one from fillEmptyValues.
        EXPECT_EQ(count("cfzona WHERE nombre IS NULL"), 0);
        EXPECT_EQ(count("CFUSUARI WHERE MODIFCODIGOS=1"), 1);
    }
    // After the takeover the other program's statements without column lists must still work,
    // though CFUSUARI has gained MODIFCODIGOS.
    run({"INSERT INTO cfzona VALUES (NULL,'Este','03',7)", "INSERT INTO CFUSUARI VALUES ('LUIS','Z')",
         "INSERT INTO ajena VALUES (1)"});
}

TEST_P(Open, AnAdministratorMakesTheChanges) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "files have no accounts";
    // Without CREATE and ALTER the opening cannot change tables, so it writes the statements to a
    // script and names that in its message.
    useServer("SELECT, INSERT, UPDATE, DELETE");
    Opened opened = open();
    EXPECT_EQ(opened.result, Opened::refused);
    const std::filesystem::path script = folder / "Quorvis-cambios.sql";
    EXPECT_NE(opened.message.find(script.string()), std::string::npos) << opened.message;
    const auto administrator = database->open();
    std::string statements = host::readFile(script).value(), statement;
    // The script is cut at each semicolon that ends a line, and every piece is run with the
    // administrator's rights.
    for (std::size_t end = 0; (end = statements.find(";\n")) != statements.npos; statements.erase(0, end + 2))
        administrator->execute(statements.substr(0, end));
    opened = open();
    EXPECT_TRUE(opened) << opened.message;
    // No progress was told, so the script had left nothing to do.
    EXPECT_TRUE(told.empty());
}

TEST_P(Open, AnAdministratorMadeIt) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "files have no accounts";
    const auto administrator = database->open();
    // These are the tables that a new shop gets, made before any station opens it, so the limited
    // account needs no right to create them.
    for (const Table* table : allTables())
        if (table->place == Place::business || table->place == Place::invoices) createTable(*administrator, *table);
    useServer("SELECT, INSERT, UPDATE, DELETE");
    const Opened opened = open();
    EXPECT_TRUE(opened) << opened.message;
    EXPECT_TRUE(questions.empty());
}

TEST_P(Open, MakesTheDatabaseWhenAsked) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "a file is simply made";
    // On the server the account's rights on the database outlast its removal, so the account may
    // create it again.
    run({("DROP DATABASE " + data.server.database).c_str()});
    answer = false;
    EXPECT_NE(open().message.find("No existe la base de datos"), std::string::npos);
    answer = true;
    EXPECT_TRUE(open());
    // Each of the two openings asked once: the first was refused, the second created the database.
    EXPECT_EQ(questions.size(), 2U);
}

TEST_P(Open, InvoicesMayLiveInAnotherSystem) {
    const tests::Database other(Dialect::mariadb);
    // The other server has this one table and nothing else of the shop.
    createTable(*other.open(), EncabezadoCR::description());
    data.invoices = other.server();
    ASSERT_TRUE(open());
    EncabezadoCR enc;
    enc.clave = "50601";
    {
        const Session::Scope scope(*session);
        insert(enc);
    }
    EXPECT_EQ(enc.id, 1);
    // The shop's own table of the same name stays empty, so the row went to the other server
    // alone.
    EXPECT_EQ(count("encabezado"), 0);
    data.invoices->port = "1";  // nobody is there: the shop opens all the same
    ASSERT_TRUE(open());
    const Session::Scope scope(*session);
    try {
        // The connection is first needed here, so the dead server shows up now and not at the
        // opening.
        insert(enc);
        ADD_FAILURE();
    } catch (const DbError& error) { EXPECT_EQ(error.kind, Fail::lost); }
}

TEST_P(Open, SaysWhatIsWrong) {
    const auto expect = [&](Opened::Result result, const char* words) {
        const Opened opened = open();
        EXPECT_EQ(opened.result, result);
        EXPECT_NE(opened.message.find(words), std::string::npos) << opened.message;
    };
    ASSERT_TRUE(open());
    // Step 999 lies beyond the last one known here, which marks a database that a newer program
    // has changed.
    run({"UPDATE CFESQUEMA SET PASO=999,VERSION='12.0'"});
    expect(Opened::refused, "más nueva de Quorvis (12.0)");
    const ShopData good = data;
    if (GetParam() == Dialect::sqlite) {
        data.folder = "\\\\servidor\\datos";
        expect(Opened::refused, "está en la red");
        data.folder = (folder / "ninguna").string();
        expect(Opened::refused, "Revise que la carpeta exista");
        data.folder = (folder / "otra").string();
        std::filesystem::create_directory(data.folder);
        // The file exists but its content is no database, so it must be refused and not taken for
        // a new shop.
        host::replaceFile(folder / "otra" / "Quorvis.db", std::string(5000, 'x'));
        expect(Opened::refused, "no es una base de datos");
        return;
    }
    data.server.driver = "Ninguno";
    expect(Opened::refused, "controlador de base de datos «Ninguno»");
    data = good;
    data.server.port.clear();
    data.server.password.clear();
    // The message follows the order of the settings table, not the order in which the two were
    // cleared.
    expect(Opened::incomplete, "«password», «port»");
    data = good;
    data.server.password = "otra";
    expect(Opened::refused, "no aceptó al usuario «tienda»");
}

TEST_P(Open, ReportsHaveConnectionsAndWorkTablesOfTheirOwn) {
    ASSERT_TRUE(open());
    Session report(*session);
    // openShop left this callback in the session, and the copy made for the report carries it
    // along.
    report.connect(report);
    EXPECT_NE(report.stores.business, session->stores.business);
    {
        const Session::Scope scope(report);
        const WorkTables mine{TEMPRESOP::description()};
        add(1);
        // This table is not among the report's work tables, so its row has to be there for the
        // session as well.
        TEMPULTDOCUMENTO last;
        last.coddoc = 1;
        insert(last);
        EXPECT_TRUE(holds(1));
    }
    const Session::Scope scope(*session);
    const WorkTables mine{TEMPRESOP::description()};
    // Both have a work table of the same name, but the report's row stays in its own.
    EXPECT_FALSE(holds(1));
    TEMPULTDOCUMENTO last;
    last.coddoc = 1;
    EXPECT_TRUE(get(last));
}

TEST(WorkTables, BelongToAWindowAndThoseItOpens) {
    Session session(Session::current());
    const Session::Scope scope(session);
    const WorkTables outer{TEMPRESOP::description(), TEMPGIROS::description()};
    add(1);
    {
        const WorkTables inner{TEMPGIROS::description()};
        // The inner window has a TEMPGIROS of its own but no TEMPRESOP, so it sees the one of the
        // window that opened it.
        EXPECT_TRUE(holds(1));
        const WorkTables innermost{TEMPRESOP::description()};
        // Now the innermost set hides the outer TEMPRESOP with an empty one, and row 2 goes there.
        EXPECT_FALSE(holds(1));
        add(2);
    }
    // With the inner sets gone the outer table is back as it was, with row 1 and without row 2.
    EXPECT_TRUE(holds(1));
    EXPECT_FALSE(holds(2));
}

}  // namespace shop
