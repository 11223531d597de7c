/*
 * Streams rows through libxlsxwriter into a workbook with a throwaway name, and gives it its real
 * name only after it was packed, read back and found whole. Sheet passes its calls on to a Writer,
 * which keeps the next row, the widths of the columns and the formats in use. Rows go out in order
 * and cannot be changed later, because the library moves finished ones to a scratch file. save()
 * hands the workbook away, so it must be the last call. Failures reach the caller as Trouble.
 */
#include "runtime/sheets/sheet.h"

#include <xlsxwriter.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <future>
#include <map>
#include <random>
#include <utility>

#include "runtime/host/files.h"
#include "runtime/host/shared_files.h"
#include "runtime/sheets/archive.h"
#include "runtime/values/text.h"

namespace sheets {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr lxw_color_t headerColour = 0xCCFFFF;
// These limits hold for measured columns only; a width given by the caller is used as it is.
constexpr int narrowestColumn = 9, widestColumn = 60;
constexpr const char* unfinishedEnding = ".parcial";

/** A control character becomes a blank, and "_x0041_" is kept from being read as the code of a letter. */
std::string readable(std::string text) {
    // The unsigned parameter keeps the bytes of UTF-8 letters, all above 0x7F, from counting as
    // negative and so as control characters.
    std::ranges::replace_if(text, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    for (std::size_t at = 0; (at = text.find("_x", at)) != text.npos; ++at) {
        const std::size_t end = text.find_first_not_of("0123456789ABCDEFabcdef", at + 2);
        // For "_x0041_" the four digits end at 6, and the text becomes "_x005F_x0041_". The search
        // goes on at 7, behind the underscore just protected, so it is not escaped again; the
        // closing underscore may still begin another code.
        if (end == at + 6 && text[end] == '_') text.insert(std::exchange(at, at + 6), "_x005F");
    }
    return text;
}

/** The characters of a number with its sign, its groups of thousands and two decimals. */
int widthOf(const qv::Number& number) {
    int digits = 1;
    for (long long rest = number.whole() / 10; rest; rest /= 10) ++digits;
    // -123456789.07 takes 1 for the sign, 9 digits, 2 separators and 3 for the decimals: 15. The
    // sign's place is counted for positive numbers too.
    return 1 + digits + (digits - 1) / 3 + 3;
}

std::vector<int> lengthsOfWords(std::string_view text) {
    std::vector<int> lengths;
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        lengths.push_back(static_cast<int>(qv::length(word)));
        // The last word has no blank behind it, so one more than its size would pass the end. Two
        // blanks in a row give a word of length 0.
        text.remove_prefix(std::min(word.size() + 1, text.size()));
    }
    return lengths;
}

/** A header wraps between its words into two lines. */
int widthOfHeader(std::string_view text) {
    // "Precio de venta" has 15 characters, so half of it rounded up is 8, and its longest word, 6,
    // fits. "Precio" alone would get 3 and is raised to 6.
    int width = static_cast<int>(qv::length(text) + 1) / 2;
    for (const int word : lengthsOfWords(text)) width = std::max(width, word);
    return width;
}

int linesOf(std::string_view text, int width) {
    int lines = 1, used = 0;
    for (const int word : lengthsOfWords(text)) {
        // With width 9, "uno dos tres" fills 4, then 8 characters with the blanks; "tres" would
        // need 12 and begins a second line. A word longer than the width stays on one line, as an
        // empty line is never left behind.
        if (used && used + word > width) {
            ++lines;
            used = 0;
        }
        used += word + 1;
    }
    return lines;
}

/** A file under a name that no other writer uses and no program opens. It goes with this object. */
class UnfinishedFile {
  public:
    explicit UnfinishedFile(const fs::path& folder)
        : path(folder / (std::to_string(std::random_device()()) + unfinishedEnding)) {
        host::makeSharedFolder(folder);
        host::removeLeftovers(folder, "", unfinishedEnding);
        // Creating the file at once reports an unwritable folder before any row is produced.
        if (!std::ofstream(path))
            throw Trouble("No se puede escribir en la carpeta «" + host::fromPath(folder) +
                          "». Revise sus permisos y que haya espacio en el disco.");
    }
    ~UnfinishedFile() {
        std::error_code ignored;
        // The error code keeps a failed removal from throwing out of the destructor.
        fs::remove(path, ignored);
    }

    const fs::path path;
};

}  // namespace

class Sheet::Writer {
  public:
    Writer(const fs::path& folder, std::string name) : folder_(folder), name_(std::move(name)), unfinished_(folder) {
        std::string scratchFolder = host::fromPath(folder);
        lxw_workbook_options options{};
        // In this mode a row is written out when a later one begins, so memory does not grow with
        // the number of rows.
        options.constant_memory = LXW_TRUE;
        options.tmpdir = scratchFolder.data();
        book_.reset(workbook_new_opt(host::fromPath(unfinished_.path).c_str(), &options));
        if (book_) sheet_ = workbook_add_worksheet(book_.get(), "Hoja1");
        // This also catches a workbook that could not be made, as sheet_ is then still null.
        // Beyond the constructor both pointers are set.
        if (!sheet_) fail("no scratch file");
    }
    /** The library closes its scratch file only when it finishes a sheet. */
    ~Writer() {
        // After save() has released the workbook, book_ is null and sheet_ must not be touched.
        if (book_) std::fclose(sheet_->optimize_tmpfile);
    }

    void heading(const std::string& text, int size) {
        lxw_format* const format = workbook_add_format(book_.get());
        format_set_bold(format);
        format_set_font_size(format, size);
        check(worksheet_write_string(sheet_, takeRows(1), 0, readable(text).c_str(), format));
        ++filledRows_;
    }

    void headers(const std::vector<Header>& headers) {
        lxw_format* const format = workbook_add_format(book_.get());
        format_set_pattern(format, LXW_PATTERN_SOLID);
        format_set_bg_color(format, headerColour);
        format_set_align(format, LXW_ALIGN_CENTER);
        format_set_align(format, LXW_ALIGN_VERTICAL_CENTER);
        format_set_text_wrap(format);
        const lxw_row_t row = takeRows(2);
        // The first merge reaches into the lower row, and the library takes nothing for the upper one after that.
        for (lxw_col_t column = 0; column < headers.size(); ++column) {
            check(worksheet_write_string(sheet_, row, column, readable(headers[column].text).c_str(), format));
            // A given width wins in save(), whatever the cells need.
            if (headers[column].width) width(column).given = headers[column].width;
            widen(column, widthOfHeader(headers[column].text));
        }
        for (lxw_col_t column = 0; column < headers.size(); ++column)
            check(worksheet_merge_range(sheet_, row, column, row + 1, column, readable(headers[column].text).c_str(),
                                        format));
        // The merge writes cells into the lower row too, so both rows appear in the file.
        filledRows_ += 2;
    }

    void row(const std::vector<Cell>& cells) {
        const lxw_row_t row = takeRows(1);
        bool filled = false;
        // The operator |= does not stop at the first filled cell, so each cell is written.
        for (lxw_col_t column = 0; column < cells.size(); ++column) filled |= write(row, column, cells[column]);
        // A row of empty cells takes its place on the sheet but leaves no row in the file. The
        // count must match the file's rows exactly, or save() rejects the sheet.
        filledRows_ += filled;
    }

    /** Answers the first of them. */
    lxw_row_t takeRows(int count) {
        // Checked before anything is written or counted: with 1,048,575 rows taken one more fits,
        // and the next throws.
        if (nextRow_ + count > mostRows)
            throw Trouble("«" + name_ + "» tiene más filas de las 1,048,576 que caben en una hoja de cálculo.");
        return static_cast<lxw_row_t>(std::exchange(nextRow_, nextRow_ + count));
    }

    std::optional<fs::path> save(const std::function<bool()>& goesOn) {
        for (lxw_col_t column = 0; column < widths_.size(); ++column) {
            const Width& width = widths_[column];
            // Two characters of margin are added: an amount of 15 makes its column 17 wide.
            const int needed = std::clamp(width.needed + 2, narrowestColumn, widestColumn);
            check(worksheet_set_column(sheet_, column, column, width.given ? width.given : needed, nullptr));
        }
        // workbook_close() frees the workbook whether it succeeds or not, so ownership is given up
        // here. It runs on another thread to let goesOn be called on this one.
        auto packing = std::async(std::launch::async, workbook_close, book_.release());
        bool wanted = true;
        // goesOn is asked at least once, then about every 10 ms until it first says no. Packing
        // cannot be interrupted, so even then the loop waits for its end.
        do { wanted = wanted && (!goesOn || goesOn()); } while (packing.wait_for(10ms) != std::future_status::ready);
        // The packed file still has its throwaway name and goes with the Writer.
        if (!wanted) return std::nullopt;
        check(packing.get());
        // The library reports success although its scratch files could not grow.
        const std::string content = host::readFile(unfinished_.path).value_or("");
        // A file that could not be read back counts as empty and fails here as well.
        if (!isWhole(content, filledRows_)) fail("the sheet is cut off");
        return publish(content);
    }

  private:
    struct Width {
        int given = 0, needed = 0;
    };

    /** False: the cell is empty. */
    bool write(lxw_row_t row, lxw_col_t column, const Cell& cell) {
        if (const auto* const number = std::get_if<qv::Number>(&cell.value)) {
            check(worksheet_write_number(sheet_, row, column, number->real(), formatOf(cell)));
            widen(column, widthOf(*number));
        } else if (const auto* const date = std::get_if<qv::Date>(&cell.value)) {
            if (!*date) return false;
            // 5 June 2024 becomes 45448; the cell's format turns the number back into a date on
            // screen.
            check(worksheet_write_number(sheet_, row, column, *date - dayZero_, formatOf(cell)));
            // This is 11, the ten characters and the closing zero.
            widen(column, sizeof "31-12-2026");
        } else {
            const std::string& text = std::get<std::string>(cell.value);
            if (text.empty()) return false;
            check(worksheet_write_string(sheet_, row, column, readable(text).c_str(), formatOf(cell)));
            // A wrapped text does not widen its column. Its lines are counted at the given width,
            // or at 9 without one.
            if (cell.wraps)  // not every program makes the row higher by itself
                check(worksheet_set_row(
                    sheet_, row, LXW_DEF_ROW_HEIGHT * linesOf(text, std::max(width(column).given, narrowestColumn)),
                    nullptr));
            else
                widen(column, static_cast<int>(qv::length(text)));
        }
        return true;
    }

    lxw_format* formatOf(const Cell& cell) {
        if (!*cell.format && !cell.wraps) return nullptr;
        // A new entry starts as null and is filled through this reference. Cells with the same
        // format text and wrapping share one format of the workbook.
        lxw_format*& format = formats_[{cell.format, cell.wraps}];
        if (format) return format;
        format = workbook_add_format(book_.get());
        if (*cell.format) format_set_num_format(format, cell.format);
        if (cell.wraps) format_set_text_wrap(format);
        return format;
    }

    Width& width(lxw_col_t column) {
        // Growing moves the elements, so a reference from here holds only until a later column is
        // asked for.
        if (column >= widths_.size()) widths_.resize(column + 1u);
        return widths_[column];
    }
    void widen(lxw_col_t column, int characters) { width(column).needed = std::max(width(column).needed, characters); }

    fs::path publish(const std::string& content) const {
        fs::path file = folder_ / host::toPath(name_ + ".xlsx");
        // The lock covers both the search for a free name and the placing of the file, so that
        // writers who take it cannot settle on the same name.
        const host::FolderLock lock(file);
        std::error_code ignored;
        // If "Libro.xlsx" is taken, "Libro 2.xlsx" is tried next, then 3.
        for (int number = 2; fs::exists(file, ignored); ++number)
            file = folder_ / host::toPath(name_ + " " + std::to_string(number) + ".xlsx");
        if (!host::replaceSharedFile(file, content)) fail("the file was not put in place");
        return file;
    }

    void check(lxw_error error) const {
        if (error != LXW_NO_ERROR) fail(lxw_strerror(error));
    }
    // The user reads one message for all these failures; the technical cause travels beside it.
    [[noreturn]] void fail(const char* cause) const {
        throw Trouble("No se pudo escribir la hoja de cálculo en la carpeta «" + host::fromPath(folder_) +
                          "». Revise que haya espacio en el disco.",
                      cause);
    }

    const qv::Date dayZero_{1899, 12, 30};  // from which spreadsheets count their days
    const fs::path folder_;
    const std::string name_;
    // Declared before book_, so that the workbook is freed before its file is removed.
    const UnfinishedFile unfinished_;
    // This deleter only frees memory; an abandoned workbook is never packed.
    std::unique_ptr<lxw_workbook, void (*)(lxw_workbook*)> book_{nullptr, lxw_workbook_free};
    lxw_worksheet* sheet_ = nullptr;
    std::map<std::pair<std::string, bool>, lxw_format*> formats_;
    std::vector<Width> widths_;
    // nextRow_ counts from 0 and includes skipped and empty rows; filledRows_ counts those that
    // the file will hold.
    int nextRow_ = 0, filledRows_ = 0;
};

Sheet::Sheet(const fs::path& folder, std::string name) : writer_(std::make_unique<Writer>(folder, std::move(name))) {}

// The destructor stands here because unique_ptr needs the complete Writer to delete it.
Sheet::~Sheet() = default;

void Sheet::heading(const std::string& text, int size) { writer_->heading(text, size); }

void Sheet::skip(int rows) { writer_->takeRows(rows); }

void Sheet::headers(const std::vector<Header>& headers) { writer_->headers(headers); }

void Sheet::row(const std::vector<Cell>& cells) { writer_->row(cells); }

std::optional<fs::path> Sheet::save(const std::function<bool()>& goesOn) { return writer_->save(goesOn); }

}  // namespace sheets
