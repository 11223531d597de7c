/*
 * Checks the table descriptions against real databases, once per dialect, and checks lookups by
 * name in memory. The dialect tests compare the database's own catalogue with the descriptions and
 * send filled rows through insert and reread. The others cover aliases, prefixes and the copying
 * of fields between two tables.
 */
#include "data/database/tests/all_tables.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/tempcpdocu.h"
#include "runtime/store/dictionary.h"

using namespace qv;

namespace shop {

TEST_P(AllTables, AreCompleteOnceMade) {
    const auto stored = storedTables(*connection);
    for (const Table* table : allTables()) {
        const auto found = stored.find(upper(table->stored));
        ASSERT_NE(found, stored.end()) << table->name;
        // Each statement still needed is reported as its own failure, so one run shows the full
        // list for a table.
        for (const std::string& statement : missingStatements(*table, found->second, GetParam()))
            ADD_FAILURE() << statement;
    }
}

TEST_P(AllTables, KeepRowsOfFullWidth) {
    for (const bool largest : {true, false}) {
        std::vector<const Table*> open(allTables().begin(), allTables().end());
        std::string why;
        // A table whose insert fails stays for the next pass. If A is looked up in B and comes
        // first, A fails, B is written, and A succeeds in pass two. The loop ends when a pass
        // removes nothing.
        for (std::size_t before = 0; before != open.size();) {  // a table that others are looked up in goes first
            before = open.size();
            std::erase_if(open, [&](const Table* table) {
                const auto written = table->make(), read = table->make();
                fill(*written, largest);
                try {
                    insert(*written);
                } catch (const DbError& error) {
                    why = std::string(table->name) + ": " + error.what();
                    return false;
                }
                // Only the row number is handed over, so the other values compared below must come
                // from the database.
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

TEST(Tables, AreFoundByTheNamesOfTheirAliases) {
    const Table& headers = CpdocuML::description();
    for (const char* name : {"CPDOCUML", "CPDALIAS", "CDPALIAS2"}) EXPECT_EQ(findTable(name), &headers) << name;
    for (const char* prefix : {"CPD", "ACP", "ACDP2"}) EXPECT_EQ(findPrefix(prefix), &headers) << prefix;
    EXPECT_STREQ(CpdocuML("ACP").prefix(), "ACP");
    ASSERT_TRUE(findField("acp:Devuelta"));
    EXPECT_STREQ(findField("acp:Devuelta")->caption, "Factura Devuelta");
    for (const char* none : {"CPD:NADA", "NADA:CONTROL", "CONTROL", ":", ""}) EXPECT_FALSE(findField(none)) << none;
}

TEST(Tables, AWorkCopyTakesTheWholeHeader) {
    CpdocuML header;
    TEMPCPDOCU copy;
    fill(header, true);
    copyFields(header, copy);
    // The comparison goes by position, so both tables need the same number of columns in the same
    // order.
    ASSERT_EQ(header.table().columns.size(), copy.table().columns.size());
    for (int i = 0; i < static_cast<int>(copy.table().columns.size()); ++i)
        EXPECT_EQ(textOf(copy, i), textOf(header, i)) << copy.table().columns[i].name;
}

}  // namespace shop
