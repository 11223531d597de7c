/*
 * Tries the stored path as it stands, then drops its leading folders one at a time, so the longest
 * remainder that fits wins. If none does, the first path is returned, though nothing exists there.
 */
#include "runtime/host/chosen_file.h"

#include "runtime/host/folders.h"

namespace host {

std::filesystem::path findChosen(std::string_view stored, const std::filesystem::path& base) {
    std::filesystem::path named = find(stored, base);
    std::error_code ignored;
    if (std::filesystem::exists(named, ignored)) return named;
    const std::filesystem::path ours = find("");
    for (std::size_t slash; (slash = stored.find_first_of("/\\")) != stored.npos;) {
        stored.remove_prefix(slash + 1);
        const std::filesystem::path moved = find(stored), below = moved.lexically_relative(ours);
        // A remainder with ".." could climb out of our folder, and one on another root has no
        // relative path; both are passed over.
        const bool outside = below.empty() || *below.begin() == "..";
        if (!outside && std::filesystem::is_regular_file(moved, ignored)) return moved;
    }
    return named;
}

}  // namespace host
