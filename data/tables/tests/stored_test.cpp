/*
 * Creates all tables in an empty database, on SQLite and on MariaDB, and checks that nothing is
 * missing from their structure and that extreme values survive writing and reading. extreme picks
 * a value for a column, fill puts one into each field of a record, and textOf makes written and
 * stored fields comparable.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <set>

#include "data/tables/cpdocuml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/mariadb.h"

using namespace qv;

namespace {

/** Every table of the suite in one empty database. */
class AllTables : public testing::TestWithParam<Dialect> {
  protected:
    AllTables() {
        // All three stores share one connection, so tables of any store end up in the same
        // database.
        mine.business = mine.work = mine.station = connection.get();
        useStores(&mine);
        for (const Table* table : allTables()) createTable(*connection, *table);
    }
    // The stores are withdrawn here because the members they point to are destroyed right
    // afterwards.
    ~AllTables() override { useStores(nullptr); }

    // The order of these members counts: the connection is opened from the database and has to be
    // closed before it goes.
    tests::Database database{GetParam()};
    std::unique_ptr<Connection> connection = database.open();
    Stores mine;
};
INSTANTIATE_TEST_SUITE_P(, AllTables, testing::Values(Dialect::sqlite, Dialect::mariadb),
                         [](const auto& of) { return of.param == Dialect::sqlite ? "SQLite" : "MariaDB"; });

/** The largest or the most negative value of a field; a text as long as it can be, the same in all fields of a width. */
Value extreme(const Column& column, bool largest) {
    // A column with fixed choices gets the last one in both rounds, whatever `largest` says.
    if (column.check && !column.check->choices.empty()) return column.check->choices.back().value;
    if (column.check && column.check->low < column.check->high) return largest ? column.check->high : column.check->low;
    switch (column.kind) {
        case Kind::text:
        case Kind::memo: {
            std::string text;
            while (length(text) < static_cast<std::size_t>(column.width)) text += largest ? "Ñandú áéíóü€" : "z";
            return std::string(first(text, static_cast<std::size_t>(column.width)));
        }
        case Kind::decimal: {
            const int digits = std::min<int>(column.width, 18);  // what an embedded database holds
            Number number(0, column.places);
            // Builds the number from nines in its smallest unit: 5 digits with 2 places give 99999
            // units, which is 999.99.
            for (int i = 0; i < digits; ++i) number.units = number.units * 10 + 9;
            return largest ? number : -number;
        }
        case Kind::flag:
        case Kind::byte:
            return largest ? Number(column.kind == Kind::flag ? 1 : 255) : Number(0);
        case Kind::shortInt:
            return largest ? 32767 : -32768;
        case Kind::real:
            return largest ? 1.0 / 3 : -1e15;
        default:
            // The low value of the remaining kinds is 1, not a negative number.
            return largest ? 2147483647 : 1;
    }
}

void fill(Record& record, bool largest) {
    int at = 0;
    for (const Column& column : record.table().columns) record.field(at++).write(extreme(column, largest));
}

// Clipped, so blanks at the end make no difference in the comparison.
std::string textOf(const Record& record, int column) { return std::string(clip(record.field(column).read().asText())); }

}  // namespace

TEST_P(AllTables, AreCompleteOnceMade) {
    const auto stored = storedTables(*connection);
    for (const Table* table : allTables()) {
        const auto found = stored.find(upper(table->stored));
        // ASSERT, because the loop below would use an iterator that points to nothing.
        ASSERT_NE(found, stored.end()) << table->name;
        for (const std::string& statement : missingStatements(*table, found->second, GetParam()))
            ADD_FAILURE() << statement;
    }
}

TEST_P(AllTables, KeepRowsOfFullWidth) {
    for (const bool largest : {true, false}) {
        std::vector<const Table*> open(allTables().begin(), allTables().end());
        std::string why;
        // Rounds go on until one of them writes no table. If C refers to B and B to A, listed in
        // that order, the first round writes A, the second B and the third C. References can be
        // met because fields of one width get the same text.
        for (std::size_t before = 0; before != open.size();) {  // a table that others are looked up in goes first
            before = open.size();
            std::erase_if(open, [&](const Table* table) {
                const auto written = table->make(), read = table->make();
                fill(*written, largest);
                try {
                    insert(*written);
                } catch (const DbError& error) {
                    // A refusal may just mean that the table's turn has not come. The last reason
                    // is kept and shown if tables are left over.
                    why = std::string(table->name) + ": " + error.what();
                    return false;
                }
                // insert has set the row's rid, and it is all that the second record needs to find
                // the row.
                read->rid = written->rid;
                EXPECT_TRUE(reread(*read)) << table->name;
                for (int i = 0; i < static_cast<int>(table->columns.size()); ++i)
                    EXPECT_EQ(textOf(*read, i), textOf(*written, i)) << table->name << "." << table->columns[i].name;
                return true;
            });
        }
        EXPECT_TRUE(open.empty()) << why;
    }
}
