/*
 * Writes real sheets into temporary folders and checks them by reading back their cells, styles
 * and widths or by listing the folder. The cases run from a sheet with awkward texts to sheets
 * that are abandoned, cancelled, too long or cut short by the death of their process.
 */
#include "runtime/sheets/sheet.h"

#include <fstream>

#include "tests/support/spreadsheet.h"
#include "tests/system/system.h"

namespace sheets {

namespace {

using tests::filesIn;

TEST(Sheet, CellsKeepTheirKindAndHeadersTheirTexts) {
    const tests::Folder folder;
    Sheet sheet(folder.path / host::toPath("año ñandú"), "Artículos");
    sheet.heading("=Título", 12);
    sheet.skip(1);
    sheet.headers({{"Código", 20}, {""}, {"Monto"}, {"Día", 10}});
    sheet.row({{"007"}, {"=1+1"}, {qv::Number::of("-123456789.07"), "#,##0.00"}, {qv::Date(2024, 6, 5), "dd-mm-yyyy"}});
    // Nothing is written for this row, yet the next one must land in row 7, not 6.
    sheet.row({{}, {}, {}, {qv::Date()}});
    sheet.row({{"\"O'Neil\" <&>"}, {"uno\ndos\x01tres"}, {"_x0041_"}});
    const auto file = sheet.save();
    ASSERT_TRUE(file);

    tests::ReadSheet read(*file);
    EXPECT_EQ(read.row(1), "=Título");
    EXPECT_EQ(read.row(3), "Código||Monto|Día");
    // The "#" marks a number; 45448 is the count of days from 30 December 1899 to 5 June 2024.
    EXPECT_EQ(read.row(5), "007|=1+1|#-123456789.07|#45448");
    EXPECT_EQ(read.row(6), "");
    EXPECT_EQ(read.row(7), "\"O'Neil\" &lt;&amp;&gt;|uno dos tres|_x005F_x0041_");
    EXPECT_TRUE(read.merges("A3:A4") && read.merges("B3:B4") && read.merges("D3:D4"));
    // The library adds its cell padding to the width, so 20 is stored as 20.7 and some more
    // digits.
    EXPECT_NE(read.xml().find("min=\"1\" max=\"1\" width=\"20.7"), std::string::npos);
    // The amount needs 15 characters, and the margin of 2 makes 17.
    EXPECT_NE(read.xml().find("min=\"3\" max=\"3\" width=\"17.7"), std::string::npos) << "as wide as its amount";
    for (const char* style : {"FFCCFFFF", "dd-mm-yyyy", "wrapText"})
        EXPECT_NE(read.xml("xl/styles.xml").find(style), std::string::npos) << style;

    const std::string whole = *host::readFile(*file);
    // The five are the title, two rows of headers and the two rows with contents; the skipped and
    // the empty one do not count.
    EXPECT_TRUE(isWhole(whole, 5));
    EXPECT_FALSE(isWhole(whole, 6));
    // 30 bytes less take away the whole end record of 22.
    EXPECT_FALSE(isWhole(std::string_view(whole).substr(0, whole.size() - 30), 5));
}

TEST(Sheet, OnlyASavedSheetLeavesAFileAndNoneIsReplaced) {
    const tests::Folder folder;
    const auto save = [&](const char* text, bool goesOn) {
        Sheet sheet(folder.path, "Libro");
        sheet.heading(text, 10);
        for (int row = 0; row < 5000; ++row) sheet.row({{qv::Number(row)}});
        return sheet.save([goesOn] { return goesOn; });
    };
    // This sheet is destroyed without save() and must leave nothing, like the cancelled one after
    // it.
    Sheet(folder.path, "Libro").heading("abandoned", 10);
    EXPECT_FALSE(save("cancelled", false));
    EXPECT_EQ(filesIn(folder.path), "");
    EXPECT_TRUE(save("first", true) && save("second", true));
    EXPECT_EQ(filesIn(folder.path), "Libro 2.xlsx;Libro.xlsx;");
    // The second sheet went to "Libro 2.xlsx" and left the first as it was.
    EXPECT_EQ(tests::ReadSheet(folder.path / "Libro.xlsx").row(1), "first");
}

TEST(Sheet, RefusesAFolderThatCannotBeWrittenAndMoreRowsThanFit) {
    const tests::Folder folder;
    std::ofstream(folder.path / "file") << "x";
    // "file" is a regular file, so no folder can be made below it.
    EXPECT_THROW(Sheet(folder.path / "file" / "hojas", "Libro"), Trouble);
    Sheet sheet(folder.path, "Libro");
    // Exactly one row is left after this.
    sheet.skip(Sheet::mostRows - 1);
    sheet.row({{"last"}});
    EXPECT_THROW(sheet.row({{"one more"}}), Trouble);
}

TEST(Sheet, AKilledWriterLeavesNothingThatLooksFinished) {
    const tests::Folder folder;
    tests::Child writer([&] {
        Sheet sheet(folder.path, "Libro");
        for (int row = 0; row < 20000; ++row) sheet.row({{qv::Number(row)}});
        (void)sheet.save([]() -> bool { tests::killSelf(); });
    });
    EXPECT_FALSE(writer.finishes());
    // No destructor runs in a killed process, so its unfinished file may remain; only the real
    // ending must not appear.
    EXPECT_EQ(filesIn(folder.path).find(".xlsx"), std::string::npos);
}

}  // namespace

}  // namespace sheets
