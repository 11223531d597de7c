/*
 * Reads a written workbook back with plain text searches instead of an XML parser, so that tests
 * can compare rows as short strings. The constructor unpacks the archive into memory and passes
 * each cell of the first sheet to takeCell, which fills the grid that row, rows and amount read.
 * Other parts of the archive can be had as raw text through xml.
 */
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "runtime/host/files.h"
#include "runtime/sheets/archive.h"
#include "runtime/values/decimal.h"

namespace tests {

/** A written spreadsheet, read back. Rows and columns count from 1. */
class ReadSheet {
  public:
    explicit ReadSheet(const std::filesystem::path& file) {
        // A part may arrive in several pieces, so they are appended. An unreadable file counts as
        // empty and fails the expectation.
        const auto keep = [&](std::string_view name, std::string_view piece) { files_[std::string(name)] += piece; };
        EXPECT_TRUE(sheets::unpack(host::readFile(file).value_or(""), keep)) << file;
        const std::string& sheet = xml();
        for (std::size_t at = 0; (at = sheet.find("<c r=\"", at)) != sheet.npos; ++at) takeCell(at);
    }

    const std::string& xml(const char* file = "xl/worksheets/sheet1.xml") { return files_[file]; }
    int rows() const { return cells_.empty() ? 0 : cells_.rbegin()->first; }

    /** The cells of a row parted by "|", a text as it is and a number after "#". */
    std::string row(int number) {
        std::string all;
        for (const std::string& cell : cells_[number]) all += cell + "|";
        // Bars at the end are cut off, so empty last cells do not show, while gaps between cells
        // do: "Total||#5". A row without content gives an empty text.
        return all.substr(0, all.find_last_not_of('|') + 1);
    }
    qv::Number amount(int row, std::size_t column) {
        // Throws when the row ends before this column.
        const std::string& cell = cells_[row].at(column - 1);
        EXPECT_TRUE(cell.starts_with('#')) << cell;
        return qv::Number::of(cell.substr(1));
    }
    bool merges(const std::string& range) { return xml().find("<mergeCell ref=\"" + range + "\"/>") != xml().npos; }

  private:
    void takeCell(std::size_t at) {
        const std::string& sheet = xml();
        // The 6 skips the opening up to the reference, so C12 gives column 2, counted from 0, and
        // row 12. Only one letter is read, which limits this to columns A to Z.
        const std::size_t column = static_cast<std::size_t>(sheet[at + 6] - 'A'), headEnd = sheet.find('>', at);
        // A cell that closes itself has a style but no content, and leaves no trace in the grid.
        if (sheet[headEnd - 1] == '/') return;
        std::vector<std::string>& row = cells_[std::stoi(sheet.substr(at + 7, 8))];
        // Relies on the cells of a row coming from left to right: a smaller column after a larger
        // one would cut the row short. Skipped columns become empty texts.
        row.resize(column + 1);
        // The first closing tag after the head ends the innermost element, and the last ">" before
        // it ends that element's opening tag. What lies between is the content, with XML escapes
        // left as written.
        const std::size_t end = sheet.find("</", headEnd), begin = sheet.rfind('>', end) + 1;
        const std::string content = sheet.substr(begin, end - begin);
        const bool isNumber = sheet.compare(end, 4, "</v>") == 0;
        // Rounding to four decimals keeps the noise of binary fractions out of the comparisons.
        row[column] = isNumber ? "#" + qv::Number::of(content).rounded(4).plain() : content;
    }

    std::map<std::string, std::string> files_;
    std::map<int, std::vector<std::string>> cells_;
};

/** The names of the files in a folder, each followed by ";". */
inline std::string filesIn(const std::filesystem::path& folder) {
    // The directory is listed in no particular order, so the set sorts the names.
    std::set<std::string> sorted;
    // With an error code a missing folder gives an empty text instead of an exception.
    std::error_code missing;
    for (const auto& file : std::filesystem::directory_iterator(folder, missing))
        sorted.insert(host::fromPath(file.path().filename()));
    std::string all;
    for (const std::string& name : sorted) all += name + ";";
    return all;
}

}  // namespace tests
