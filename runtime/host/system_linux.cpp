#include "runtime/host/system.h"

#include <cstdlib>

namespace host {

std::filesystem::path systemFolder(UserFolder kind) {
    static constexpr struct {
        const char *variable, *belowHome;
    } kFolders[] = {{"XDG_DATA_HOME", ".local/share"}, {"XDG_CONFIG_HOME", ".config"}, {"XDG_CACHE_HOME", ".cache"}};
    const auto& folder = kFolders[int(kind)];
    const char* own = std::getenv(folder.variable);
    if (own && *own == '/') return own;
    const char* home = std::getenv("HOME");
    return std::filesystem::path(home && *home ? home : "/tmp") / folder.belowHome;
}

std::filesystem::path executable() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error);
}

}  // namespace host
