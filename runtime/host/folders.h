#pragma once
#include <filesystem>
#include <string_view>

namespace host {

/**
 * Where this station keeps its settings (Quorvis.ini) and work files: QUORVIS_HOME when it is set, the program's own
 * folder when the settings lie there and it can be written to, else a folder of the user's. It is made when it is missing.
 */
const std::filesystem::path& programFolder();
void useFolder(const std::filesystem::path& folder);  // keeps everything there, when told before anything was asked
std::filesystem::path executableFolder();             // the program and its libraries; may be read-only
std::filesystem::path dataFolder();                   // the embedded database
std::filesystem::path pictureFolder();                // pictures of the shop's own
std::filesystem::path configFolder();                 // what a user of this computer chose
std::filesystem::path cacheFolder();                  // may be emptied at any time

/**
 * The file meant by a stored name: written with either slash, in any letter case, from the base folder on when it is not
 * a full path. What does not exist yet comes back as it is written, below the folders that do.
 */
std::filesystem::path find(std::string_view stored, const std::filesystem::path& base = programFolder());

/** Whether a stored folder name points to another computer. */
bool onNetwork(std::string_view stored);

}  // namespace host
