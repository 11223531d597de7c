#pragma once
#include <functional>
#include <string_view>

namespace sheets {

/**
 * Hands over the files of a zip archive piece by piece, so that a large one is never in memory at once. It reads the
 * archives that Sheet writes, not every kind. False: the archive is damaged or cut off.
 */
[[nodiscard]] bool unpack(std::string_view archive,
                          const std::function<void(std::string_view file, std::string_view piece)>& take);

/** Whether every file of a spreadsheet reaches its closing tag, and the sheet holds so many rows. */
bool isWhole(std::string_view archive, int rows);

}  // namespace sheets
