#pragma once
#include <filesystem>

namespace host {

/**
 * Closes a file to the other users of this computer. A group that somebody gave it keeps its rights: so several users share
 * a shop. On Windows a file has the rights of its folder.
 */
void closeToOthers(const std::filesystem::path& file);

/** Makes a file that is missing, empty and closed to others, before anybody can open it. */
void makeClosedToOthers(const std::filesystem::path& file);

/** Gives the group of a new file or folder the rights of its owner, where somebody gave a group to the folder around it. */
void shareWithGroup(const std::filesystem::path& made);

}  // namespace host
