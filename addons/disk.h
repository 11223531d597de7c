#pragma once
#include <filesystem>
#include <string_view>

/** Steps on files that are on the disk when they return, so that a power cut does not take them back. */
namespace fiscal::disk {

[[nodiscard]] bool write(const std::filesystem::path& file, std::string_view content);
/** Replaces the file `to` if there is one. */
[[nodiscard]] bool rename(const std::filesystem::path& from, const std::filesystem::path& to);

}  // namespace fiscal::disk
