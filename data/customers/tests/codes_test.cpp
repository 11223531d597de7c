/*
 * Checks on both kinds of database that changing or deleting a customer's code reaches every
 * column listed by customerCodes(), and leaves suppliers with the same code alone. The fixture
 * writes a row for each listed column, plus the document that some of those rows refer to, and
 * counts rows by code before and after. Because the tests walk customerCodes() themselves, a
 * column added there is covered without a change here.
 */
#include "data/customers/codes.h"

#include "data/customers/tests/fixture.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/hisnotas.h"
#include "data/tables/procliml.h"
#include "runtime/store/sql.h"
#include "tests/support/interrupted.h"

namespace shop {

namespace {

class CustomerCodesOn : public CustomerTables {
  protected:
    static void party(int side, const std::string& code) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = static_cast<std::uint8_t>(side);
        pro.codigo = code;
        pro.nombre = "Nombre " + code;
        qv::insert(pro);
    }
    static bool exists(const std::string& code, int side = 1) {
        ProCliML pro;
        pro.tipreg = static_cast<std::uint8_t>(side);
        pro.codigo = code;
        return qv::get(pro);
    }

    /** A row in each table that names the party, on its own side where the table tells sides apart. */
    void nameEverywhere(const std::string& code, int side) {
        // Code and side together, as in "A1" and "A0", keep the documents of a customer and a
        // supplier with the same code apart.
        const std::string control = code + std::to_string(side);
        int number = 0;
        for (const CustomerColumn& column : customerCodes()) {
            // Such a column has nothing that tells the sides apart, so no supplier is written into
            // it.
            if (side == 0 && column.whose == CustomerColumn::always) continue;
            const qv::Table& table = *qv::findTable(column.table);
            const auto row = table.make();
            row->prime();
            const qv::Key* key = table.primary();
            // Gives each key part a number that no other party uses in that table. Customer A
            // starts at 100 + 65 = 165, customer KEPT at 175 and supplier A at 65; these differ by
            // less than the step of 300, so the series never meet. Counted columns are left to the
            // database.
            for (const qv::KeyPart& part : key->parts)
                if (!(table.columns[static_cast<std::size_t>(part.column)].flags & qv::Column::counted))
                    row->field(part.column).write(qv::Value(side * 100 + code[0] + ++number * 300));
            if (table.column("CONTROL") >= 0) row->field("CONTROL").write(qv::Value(control + std::to_string(number)));
            // Replaces the numbered CONTROL just written: a row that finds its party through the
            // document needs exactly the control of the CpdocuML stored at the end.
            if (column.whose == CustomerColumn::byDocument) row->field("CONTROL").write(qv::Value(control));
            // A payment finds its party through type and number of the document, so both must
            // equal the tiptran and numref given to the CpdocuML below.
            if (column.whose == CustomerColumn::byPayment) {
                row->field("TIPTRAN").write(qv::Value(side ? "FAC" : "COM"));
                row->field("NUMDOC").write(qv::Value("000001"));
            }
            if (table.column("TIPREG") >= 0) row->field("TIPREG").write(qv::Value(side));
            // Written after the key parts and TIPREG, since the column may itself be part of the
            // key and would otherwise hold a number instead of the code.
            row->field(column.field).write(qv::Value(code));
            store(*row);
        }
        CpdocuML cpd;
        cpd.control = control;
        cpd.tipreg = static_cast<std::uint8_t>(side);
        cpd.codigo = code;
        cpd.tiptran = side ? "FAC" : "COM";
        cpd.numref = "000001";
        qv::insert(cpd);
    }
    /** As another program may have left it: what the row refers to does not matter here. */
    void store(qv::Record& row) {
        // Builds the INSERT from the table's description. Counted columns are skipped, so a
        // placeholder's number follows the count of values gathered so far, not the column's
        // index.
        std::string names, places;
        std::vector<qv::Variable> values;
        for (std::size_t i = 0; i < row.table().columns.size(); ++i) {
            const qv::Column& column = row.table().columns[i];
            if (column.flags & qv::Column::counted) continue;
            const std::string number = "?" + std::to_string(values.size() + 1);
            const bool sqlite = GetParam() == qv::Dialect::sqlite;
            names += (names.empty() ? "\"" : ",\"") + std::string(column.name) + "\"";
            places += (places.empty() ? "" : ",") + (sqlite ? number : "?");
            // On SQLite a keyed column has a companion "_K" column holding its sort key. The
            // numbered placeholder lets SORTKEY read the same value again, so it is bound once.
            if (sqlite && qv::sql::keyed(row.table(), static_cast<int>(i)))
                names += ",\"" + std::string(column.name) + "_K\"", places += ",SORTKEY(" + number + ")";
            values.push_back(row.field(static_cast<int>(i)));
        }
        connection->prepared("INSERT INTO " + qv::sql::name(row.table()) + "(" + names + ") VALUES(" + places + ")")
            .run(values);
    }
    int rows(const CustomerColumn& column, const std::string& code) const {
        qv::Text<25> text(code);
        qv::Count count;
        qv::Statement& counting =
            connection->prepared("SELECT COUNT(*) FROM " + qv::sql::name(*qv::findTable(column.table)) + " WHERE \"" +
                                 column.field + "\"=?");
        counting.run({text});
        counting.next({count});
        counting.close();
        return static_cast<int>(count.units);
    }
};
ON_BOTH_DATABASES(CustomerCodesOn);

}  // namespace

TEST_P(CustomerCodesOn, AreChangedEverywhereButNotThoseOfSuppliers) {
    // KEPT is a second customer with the same rows as A; his counts tell what A's should become
    // under the new code, and that a bystander is untouched.
    for (const char* code : {"A", "KEPT"}) party(1, code), nameEverywhere(code, 1);
    party(0, "A"), nameEverywhere("A", 0);
    // Customer A has as many rows as KEPT, so what A has beyond that belongs to the supplier. With
    // 2 rows for A and 1 for KEPT, 1 row must stay under A.
    std::vector<int> before, suppliers;
    for (const CustomerColumn& column : customerCodes())
        before.push_back(rows(column, "KEPT")), suppliers.push_back(rows(column, "A") - rows(column, "KEPT"));
    // The lower-case letter must still find customer A.
    changeCustomerCode("a", "NEW");
    std::size_t i = 0;
    for (const CustomerColumn& column : customerCodes()) {
        EXPECT_EQ(rows(column, "NEW"), before[i]) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "KEPT"), before[i]) << column.table << '.' << column.field;
        EXPECT_EQ(rows(column, "A"), suppliers[i++]) << column.table << '.' << column.field;
    }
    EXPECT_TRUE(exists("NEW"));
    EXPECT_FALSE(exists("A"));
    EXPECT_TRUE(exists("A", 0)) << "a supplier with the same code";

    // In turn: no code, the code he already has, another customer's code in other letters, the
    // reserved code of dots, and 26 characters where 25 fit.
    for (const char* refused : {"", "NEW", "kept", "..........", "12345678901234567890123456"})
        EXPECT_THROW(changeCustomerCode("NEW", refused), qv::DbError) << refused;
    EXPECT_EQ(checkCustomerCode("NEW", "new").why(), "") << "only its letters change";
    EXPECT_THROW(changeCustomerCode("GONE", "OTHER"), qv::DbError);
}

TEST_P(CustomerCodesOn, StayAsTheyWereWhenSomethingStopsHalfWay) {
    party(1, "A"), nameEverywhere("A", 1);
    tests::expectAllOrNothing(*this, [] { changeCustomerCode("A", "NEW"); });
}

TEST_P(CustomerCodesOn, AreFreeAgainWithoutTracesOnceTheCustomerIsDeleted) {
    for (const CustomerColumn& column : customerCodes()) {
        if (!column.keeps) continue;
        party(1, "A");
        const auto row = qv::findTable(column.table)->make();
        row->prime();
        // The row is made to belong to customer B where the table has a CODIGO, and names A just
        // in the column under test. If that column is CODIGO itself, the last write puts A there.
        if (row->table().column("TIPREG") >= 0) row->field("TIPREG").write(qv::Value(1));
        if (row->table().column("CODIGO") >= 0) row->field("CODIGO").write(qv::Value("B"));
        row->field(column.field).write(qv::Value("A"));
        store(*row);
        EXPECT_THROW(deleteCustomer("A"), qv::DbError) << column.table << '.' << column.field;
        EXPECT_TRUE(exists("A"));
        // Both tables are emptied so that the next round can add A again and is refused because of
        // its own column alone.
        connection->execute("DELETE FROM " + qv::sql::name(row->table()));
        connection->execute("DELETE FROM " + qv::sql::name(ProCliML::description()));
    }
    party(1, "A"), party(0, "A");
    // Notes do not hold a customer back: they go with him, while the supplier's note under the
    // same code stays.
    HisNotas hno;
    hno.nota = "Paga los viernes";
    for (const int side : {0, 1}) {
        hno.tipreg = static_cast<std::uint8_t>(side);
        hno.codigo = "A";
        qv::insert(hno);
    }
    deleteCustomer("a");
    EXPECT_FALSE(exists("A"));
    EXPECT_TRUE(exists("A", 0));
    hno.tipreg = 1;
    EXPECT_FALSE(qv::first(hno, HisNotas::keyhis02, 2));
    hno.tipreg = 0;
    EXPECT_TRUE(qv::first(hno, HisNotas::keyhis02, 2)) << "the supplier's";
    EXPECT_THROW(deleteCustomer("A"), qv::DbError) << "it is gone";
    EXPECT_THROW(deleteCustomer(".........."), qv::DbError);
}

}  // namespace shop
