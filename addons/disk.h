#pragma once
#include <cstdint>
#include <filesystem>
#include <string_view>

/** Steps on files that are on the disk when they return, so that a power cut does not take them back. */
namespace fiscal::disk {

[[nodiscard]] bool write(const std::filesystem::path& file, std::string_view content);
/** Replaces the file `to` if there is one. */
[[nodiscard]] bool rename(const std::filesystem::path& from, const std::filesystem::path& to);

/** Keeps a file to one program at a time, also in a shared folder. The system lets go of it when the program dies. */
class Lock {
  public:
    /** Waits until nobody else has the file, but not longer than that. */
    Lock(const std::filesystem::path& file, int milliseconds);
    ~Lock();
    Lock(const Lock&) = delete;
    Lock& operator=(const Lock&) = delete;
    bool held() const { return held_; }

  private:
    std::intptr_t file_;
    bool held_ = false;
};

}  // namespace fiscal::disk
