#pragma once
#include <filesystem>
#include <string_view>

namespace host {

/**
 * Puts a whole new content in place, as replaceFile does, for everybody whom the user's mask allows to read it. A file that
 * was closed to others opens. Nothing that may hold a password is written so.
 */
bool replaceSharedFile(const std::filesystem::path& file, std::string_view content);

/** Makes a folder that is missing, and those above it. Users who share a shop as a group can all write there. */
void makeSharedFolder(const std::filesystem::path& folder);

}  // namespace host
