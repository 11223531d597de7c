/*
 * Writes files under a temporary name in the target folder and renames them once their content is
 * on the disk. ColumnLine places converted text in fixed columns, ColumnFile appends such lines,
 * and complete() closes, flushes and renames; without it the destructor throws the work away.
 * copyWhole takes the same path for a file that exists already. Failures leave as FileError with a
 * Spanish reason.
 */
#include "runtime/host/column_file.h"

#include <cerrno>
#include <random>
#include <system_error>
#include <utility>

#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/values/text.h"

namespace fs = std::filesystem;

namespace host {
namespace {

/** Takes the first character off a UTF-8 text and answers its byte in the file. */
char takeByte(std::string_view& text) {
    // Kept to tell afterwards how many bytes the character took: those are what gets converted
    // below.
    const std::string_view before = text;
    const char32_t character = qv::takeCharacter(text);
    // A tab or line break inside a field would shift the columns or split the line for the reader.
    if (character < 0x20 || (character >= 0x7F && character < 0xA0)) return ' ';
    if (character < 0x7F) return static_cast<char>(character);
    const auto encoded = toWindows1252(before.substr(0, before.size() - text.size()));
    return encoded ? encoded->front() : '?';
}

std::string reasonOf(const std::error_code& error) {
    if (error == std::errc::no_space_on_device || error == std::errc::file_too_large)
        return "No queda espacio en el disco. Libere espacio y repita el proceso.";
    if (error == std::errc::no_such_file_or_directory || error == std::errc::not_a_directory)
        return "La carpeta no existe. Créela o indique otra.";
    if (error == std::errc::permission_denied || error == std::errc::read_only_file_system)
        return "No hay permiso para escribir en la carpeta, o el archivo está abierto en otro programa.";
    return "No se pudo escribir el archivo. Revise el disco y repita el proceso.";
}

[[noreturn]] void fail(const fs::path& file, const std::error_code& error) {
    // The user's text is the reason, a bar and the path; the system's own message goes to the log.
    throw FileError(reasonOf(error) + "|" + fromPath(file), error.message());
}

std::error_code lastError() { return {errno, std::generic_category()}; }

/** The name is drawn by chance, because stations may share the folder. */
fs::path temporaryBeside(fs::path file) {
    constexpr const char* ending = ".tmp";
    // Clears what earlier runs left for this same file, such as Clientes.txt.123.tmp, before a new
    // name is drawn. The shared folder also lets the later rename stay within one file system.
    removeLeftovers(file.parent_path(), fromPath(file.filename()) + ".", ending);
    file += "." + std::to_string(std::random_device()()) + ending;
    return file;
}

void putInPlace(const fs::path& temporary, const fs::path& file) {
    // The flush must precede the rename, or a power cut could leave the final name on content that
    // never reached the disk.
    if (!flushToDisk(temporary)) fail(file, lastError());
    std::error_code error;
    fs::rename(temporary, file, error);
    if (error) fail(file, error);
}

void discard(const fs::path& temporary) {
    std::error_code ignored;
    fs::remove(temporary, ignored);
}

}  // namespace

ColumnLine& ColumnLine::put(std::size_t column, std::size_t width, std::string_view text) {
    // For column 17 and width 40 the end is 56, so bytes 16 to 55 are the field. A shorter text
    // leaves the rest of them as they were.
    const std::size_t end = column - 1 + width;
    if (bytes_.size() < end) bytes_.resize(end, ' ');
    for (std::size_t at = column - 1; at < end && !text.empty(); ++at) bytes_[at] = takeByte(text);
    return *this;
}

std::string_view ColumnLine::bytes() const { return qv::clip(bytes_); }

// The members are built in the order of their declaration: the temporary name needs file_, and the
// stream needs that name.
ColumnFile::ColumnFile(fs::path file)
    : file_(std::move(file)), temporary_(temporaryBeside(file_)), out_(temporary_, std::ios::binary) {
    if (!out_) fail(file_, lastError());
}

ColumnFile::~ColumnFile() {
    // Windows does not remove a file that is still open here, so the stream closes first. After
    // complete() the temporary name is gone and the removal does nothing.
    out_.close();
    discard(temporary_);
}

void ColumnFile::add(const ColumnLine& line) {
    if (!(out_ << line.bytes() << "\r\n")) fail(file_, lastError());
}

void ColumnFile::complete() {
    out_.close();
    // The stream buffers its output, so a full disk may show only when closing writes the rest.
    if (!out_) fail(file_, lastError());
    putInPlace(temporary_, file_);
}

void copyWhole(const fs::path& from, const fs::path& to) {
    const fs::path temporary = temporaryBeside(to);
    try {
        std::error_code error;
        fs::copy_file(from, temporary, error);
        if (error) fail(to, error);
        putInPlace(temporary, to);
    } catch (const FileError&) {
        // Covers a failed copy as well as a failed flush or rename, so no half copy stays behind.
        discard(temporary);
        throw;
    }
}

}  // namespace host
