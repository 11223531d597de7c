#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace host {

std::filesystem::path toPath(std::string_view utf8);  // file names are UTF-8 on every system
std::string fromPath(const std::filesystem::path& path);

std::optional<std::string> readFile(const std::filesystem::path& file);

/** Puts a whole new content in place, or leaves the file as it was: no reader and no power cut ever sees half of it. */
bool replaceFile(const std::filesystem::path& file, std::string_view content);

/**
 * Removes the files that a killed program left half written in a folder, known by how their names begin and end. One that
 * was written within the last day may still be at work, and stays.
 */
void removeLeftovers(const std::filesystem::path& folder, std::string_view beginning, std::string_view ending);

/** A lock on a file's folder. While it lives, no other program or thread gets one for the same folder. */
class FolderLock {
  public:
    explicit FolderLock(const std::filesystem::path& file);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

  private:
    void* lock_ = nullptr;
};

}  // namespace host
