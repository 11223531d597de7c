/*
 * Turns UTF-8 names into paths and back, creates shared folders and clears old temporary files.
 * The folder functions ask for error codes, so a folder that cannot be made or read is passed over
 * in silence.
 */
#include "runtime/host/files.h"

#include <chrono>
#include <string>
#include <system_error>

#include "runtime/host/private_files.h"
#include "runtime/host/shared_files.h"

namespace host {

// A char8_t string is read as UTF-8 on every system, while plain char would follow the code page
// on Windows.
std::filesystem::path toPath(std::string_view utf8) { return std::u8string(utf8.begin(), utf8.end()); }

std::string fromPath(const std::filesystem::path& path) {
    const std::u8string name = path.u8string();
    return {name.begin(), name.end()};
}

void makeSharedFolder(const std::filesystem::path& folder) {
    std::error_code error;
    if (folder.empty() || std::filesystem::exists(folder, error)) return;
    // Parents come first; the recursion ends at a folder that exists or at an empty path.
    makeSharedFolder(folder.parent_path());
    // Only a folder created by this very call gets its rights changed.
    if (std::filesystem::create_directory(folder, error)) shareWithGroup(folder);
}

void removeLeftovers(const std::filesystem::path& folder, std::string_view beginning, std::string_view ending) {
    using namespace std::chrono_literals;
    std::error_code error;
    for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        const std::string name = fromPath(file->path().filename());
        if (!name.starts_with(beginning) || !name.ends_with(ending)) continue;
        std::error_code ignored;
        if (std::filesystem::file_time_type::clock::now() - 24h > file->last_write_time(ignored))
            std::filesystem::remove(file->path(), ignored);
    }
}

}  // namespace host
