/*
 * Checks files of fixed columns: how text becomes bytes, and when a file takes its place. The
 * first test compares single lines byte by byte. The second follows one name in a temporary
 * folder, so its steps build on each other.
 */
#include "runtime/host/column_file.h"

#include <gtest/gtest.h>

#include <chrono>
#include <iterator>

#include "runtime/host/files.h"
#include "tests/system/system.h"

namespace host {

using namespace std::chrono_literals;

TEST(ColumnFiles, OneCharacterIsOneColumn) {
    // The bar in column 7 shows that six columns came before it, though ñ has two bytes in UTF-8.
    // The literals are split because \xD1 would take the hex letter a after it as its own.
    const std::pair<const char*, const char*> cases[] = {{"Muñoz", "Mu\xF1oz |"},
                                                         {"Ñandúes",
                                                          "\xD1"
                                                          "and\xFA"
                                                          "e|"},
                                                         {"a\r\nb\tc", "a  b c|"},
                                                         {"€ 中😀", "\x80 ??  |"},
                                                         {"", "      |"}};
    for (const auto& [text, expected] : cases) EXPECT_EQ(ColumnLine().put(1, 6, text).put(7, 9, "|").bytes(), expected);
}

TEST(ColumnFiles, AFileAppearsOnlyWhenItIsComplete) {
    const tests::Folder folder;
    const std::filesystem::path name = folder.path / "a.txt";
    ASSERT_TRUE(replaceFile(name, "former"));
    const std::filesystem::path leftByKilled = folder.path / "a.txt.7.tmp";
    ASSERT_TRUE(replaceFile(leftByKilled, "half"));
    // Set back by 25 hours, it passes for an old leftover; the count at the end expects it gone.
    std::filesystem::last_write_time(leftByKilled, std::filesystem::file_time_type::clock::now() - 25h);
    for (const bool completed : {false, true}) {
        ColumnFile file(name);
        file.add(ColumnLine().put(3, 5, "new"));
        // In the second round this also shows that the uncompleted file of the first changed
        // nothing.
        EXPECT_EQ(readFile(name), "former");
        if (completed) file.complete();
    }
    EXPECT_EQ(readFile(name), "  new\r\n");
    EXPECT_THROW(copyWhole(name, folder.path / "missing" / "a.txt"), FileError);
    EXPECT_THROW(ColumnFile(folder.path / "missing" / "a.txt"), FileError);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1) << "no temporary file is left";
}

}  // namespace host
