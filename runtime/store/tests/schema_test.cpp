/*
 * Checks that an existing table can be brought to its description without losing rows, whether it
 * is new, older or made elsewhere. The stored shape is read from the database and compared with
 * the description, which gives the statements to run. After they have run, a fresh comparison must
 * find nothing more to do. The last test renews the sort keys of rows written by plain SQL.
 */
#include "runtime/store/sql.h"
#include "runtime/store/tests/fixture.h"

using namespace qv;

namespace {

class Schema : public OnEachDatabase {
  protected:
    // Reads the stored shape anew at each call, so the effect of statements just run is seen.
    std::vector<std::string> missing() {
        const auto stored = storedTables(*connection);
        return missingStatements(Articulo().table(), stored.at("PRARTICULO"), connection->dialect());
    }
    void bringUpToDate() {
        for (const std::string& statement : missing()) connection->execute(statement);
        EXPECT_EQ(missing(), std::vector<std::string>());
    }
    void run(std::initializer_list<const char*> statements) {
        for (const char* statement : statements) connection->execute(statement);
    }
};
ON_EACH_DATABASE(Schema);

}  // namespace

TEST_P(Schema, OfANewTableLacksNothing) {
    const auto stored = storedTables(*connection);
    const Table* const tables[] = {&Articulo().table(), &Movimiento().table(), &Reserva().table(), &Detalle().table()};
    for (const Table* table : tables)
        EXPECT_EQ(missingStatements(*table, stored.at(table->stored), connection->dialect()),
                  std::vector<std::string>());
}

TEST_P(Schema, GrowsWithItsDescription) {
    // The older table has one known column and one that the description lacks. On the server the
    // code is only 4 characters wide.
    run({"DROP TABLE PRARTICULO"});
    if (GetParam() == Dialect::sqlite)
        run(
            {"CREATE TABLE PRARTICULO (RID INTEGER PRIMARY KEY AUTOINCREMENT, CODIGO TEXT NOT NULL DEFAULT "
             "'', OTRA TEXT)"});
    else
        run(
            {"CREATE TABLE PRARTICULO (RID BIGINT UNSIGNED NOT NULL AUTO_INCREMENT INVISIBLE PRIMARY KEY, "
             "CODIGO VARCHAR(4) NOT NULL DEFAULT '', OTRA TEXT)"});
    run({"INSERT INTO PRARTICULO (CODIGO) VALUES ('ñ1'),('n2')"});
    bringUpToDate();
    // Ten characters, which fit only if the column has grown.
    Articulo art = articulo("largo12345");
    insert(art);
    art.codigo = "Ñ1";
    ASSERT_TRUE(get(art, Articulo::porCodigo));
    // The old row was written without these columns, so it shows the defaults of the description.
    EXPECT_EQ(art.precio.text(), "1.50");
    EXPECT_TRUE(art.activo);
}

TEST_P(Schema, TakesATableThatAnotherProgramMade) {
    if (GetParam() == Dialect::sqlite) GTEST_SKIP() << "files are always ours";
    // Differs in letter case, character set, types and primary key, and has nulls and a column of
    // its own.
    run({"DROP TABLE PRARTICULO",
         R"(CREATE TABLE PRARTICULO ("Nombre" CHAR(50) CHARACTER SET latin1, codigo VARCHAR(10) NOT NULL, TIPO TINYINT,
            VECES BIGINT, PRECIO DECIMAL(12,4), ACTIVO TINYINT, EXTRA INT, PRIMARY KEY (codigo), KEY vieja ("Nombre"))
            CHARACTER SET latin1)",
         "INSERT INTO PRARTICULO VALUES ('Ñandú','1',NULL,3000,12.3456,NULL,8),(NULL,'2',1,0,NULL,1,9)"});
    bringUpToDate();
    Articulo art;
    art.codigo = "1";
    ASSERT_TRUE(get(art, Articulo::porCodigo));
    EXPECT_EQ(art.nombre, "Ñandú");
    // 12.3456 is rounded to the two decimals of the field; below, a null name reads as empty.
    EXPECT_EQ(art.precio.text(), "12.35");
    art.codigo = "2";
    ASSERT_TRUE(get(art, Articulo::porCodigo));
    EXPECT_EQ(art.nombre, "");
    art.nombre = "Niño";
    art.precio = 5;
    update(art);
    // Empties the name, so the walk starts before all rows. Ñandú precedes Niño here, unlike in
    // the program's own tables on MariaDB, where Ñ follows N.
    art.clear();
    EXPECT_TRUE(first(art, Articulo::porNombre));
    EXPECT_EQ(art.nombre, "Ñandú");
    // Seven values without column names: this works only if the columns added above do not count
    // in such an insert.
    run({"INSERT INTO PRARTICULO VALUES ('otro','3',0,0,0,0,0)"});  // as that program does
}

TEST_P(Schema, GivesRowsOfOtherToolsTheirPlaceInTheOrder) {
    run({"INSERT INTO PRARTICULO (CODIGO,NOMBRE) VALUES ('x','Équis')"});
    renewSortKeys(*connection, Articulo().table());
    run({"UPDATE PRARTICULO SET CODIGO='y'"});
    // The row had its turn while its code was still x. With true it is renewed once more, and Y
    // finds it.
    renewSortKeys(*connection, Articulo().table(), true);
    Articulo art = articulo("Y");
    EXPECT_TRUE(get(art, Articulo::porCodigo));
}
