#pragma once
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "runtime/error.h"

/**
 * Text files that other programs read by column: Windows-1252 with CR LF, so that one character is one column.
 *
 *     ColumnFile file(folder / "Clientes.txt");
 *     file.add(ColumnLine().put(1, 15, code).put(17, 40, name));
 *     file.complete();                          // only now does the file appear under its name
 */
namespace host {

/** A file could not be written. what() is the reason in Spanish, to follow the caller's own words. */
struct FileError : qv::Error {
    using qv::Error::Error;
    std::string kindName() const override { return "file"; }
};

class ColumnLine {
  public:
    /**
     * Writes a UTF-8 text from a column on, counted from 1, and cuts it to `width` characters. A character that
     * Windows-1252 lacks becomes "?", a control character a blank. What no field covers is blank.
     */
    ColumnLine& put(std::size_t column, std::size_t width, std::string_view text);
    /** The line up to its last character that is not a blank. */
    std::string_view bytes() const;

  private:
    std::string bytes_;
};

/** Lines go to a temporary name beside the file. Unless it is completed, the former file stays as it was. */
class ColumnFile {
  public:
    explicit ColumnFile(std::filesystem::path file);  // throws FileError, as do the functions
    ~ColumnFile();
    ColumnFile(const ColumnFile&) = delete;
    ColumnFile& operator=(const ColumnFile&) = delete;

    void add(const ColumnLine& line);
    void complete();

  private:
    const std::filesystem::path file_, temporary_;
    std::ofstream out_;
};

/** Copies a file so that the copy appears at once and whole, or not at all. Throws FileError. */
void copyWhole(const std::filesystem::path& from, const std::filesystem::path& to);

/** Waits until the disk has the content of a closed file. */
bool flushToDisk(const std::filesystem::path& file);

}  // namespace host
