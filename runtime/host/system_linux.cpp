/*
 * Answers the host's questions about folders, drives, country and processes from the environment,
 * the file system and /proc. Paths are resolved one part at a time, because file names here differ
 * by letter case while stored ones may not match it. Failures come back as empty, false or
 * fallback values rather than as errors.
 */
#include "runtime/host/system.h"

#include <sys/vfs.h>
#include <unistd.h>

#include <cstdlib>

#include "runtime/host/region.h"
#include "runtime/values/text.h"

namespace host {
namespace {

namespace fs = std::filesystem;

// The exact spelling wins; otherwise the first entry that matches in lower case, in the folder's
// own order. A name with no match comes back as given, so that a new file can still be made under
// it.
fs::path entryInAnyCase(const fs::path& folder, const fs::path& name) {
    std::error_code error;
    if (fs::exists(folder / name, error)) return folder / name;
    const std::string wanted = qv::lower(name.string());
    for (const auto& entry : fs::directory_iterator(folder, fs::directory_options::skip_permission_denied, error))
        if (qv::lower(entry.path().filename().string()) == wanted) return entry.path();
    return folder / name;
}

}  // namespace

std::filesystem::path systemFolder(UserFolder kind) {
    static constexpr struct {
        const char *variable, *belowHome;
    } kFolders[] = {{"XDG_DATA_HOME", ".local/share"}, {"XDG_CONFIG_HOME", ".config"}, {"XDG_CACHE_HOME", ".cache"}};
    const auto& folder = kFolders[int(kind)];
    const char* own = std::getenv(folder.variable);
    // A relative path in the variable is ignored, as the XDG rules ask.
    if (own && *own == '/') return own;
    const char* home = std::getenv("HOME");
    return std::filesystem::path(home && *home ? home : "/tmp") / folder.belowHome;
}

std::filesystem::path executable() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error);
}

fs::path locate(const fs::path& wanted, const fs::path& base) {
    fs::path found = wanted.is_absolute() ? wanted.root_path() : base;
    // With base /shop, "fotos/A.JPG" can become /shop/Fotos/a.jpg. Each part is looked up in the
    // folder found so far, so the order matters.
    for (const fs::path& part : wanted.relative_path())
        if (!part.empty()) found = part == "." || part == ".." ? found / part : entryInAnyCase(found, part);
    return found.lexically_normal();
}

bool writable(const fs::path& folder) { return access(folder.c_str(), W_OK) == 0; }

bool onNetworkDrive(const std::filesystem::path& folder) {
    constexpr unsigned nfs = 0x6969, smb = 0x517B, cifs = 0xFF534D42, smb2 = 0xFE534D42, afs = 0x5346414F;
    struct statfs drive;
    if (statfs(folder.c_str(), &drive)) return false;
    // Cut to 32 bits, since a signed f_type could otherwise differ from constants with the top bit
    // set.
    const auto type = static_cast<unsigned>(drive.f_type);
    return type == nfs || type == smb || type == cifs || type == smb2 || type == afs;
}

std::string serverDriver() { return "MariaDB Unicode"; }

/** Reads the country from a locale such as "es_PA.UTF-8". */
std::string region() {
    for (const char* name : {"LC_ALL", "LC_MONETARY", "LANG"})
        if (const char* value = std::getenv(name); value && *value) {
            // The first variable that is set decides, even without a country: LC_ALL=C answers
            // empty whatever LANG says. In "es_PA.UTF-8" the line is at 2, so the two letters from
            // 3 are "PA".
            const std::string locale = value;
            const std::size_t line = locale.find('_');
            return line == std::string::npos ? "" : locale.substr(line + 1, 2);
        }
    return {};
}

std::vector<Process> processes() {
    std::vector<Process> all;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
        // Names that are no number, such as "self", give 0 and are skipped.
        const int id = std::atoi(entry.path().filename().c_str());
        if (id <= 0 || id == getpid()) continue;
        const auto program = std::filesystem::read_symlink(entry.path() / "exe", error);
        // The link of a process that has ended or may not be read gives an error, and the process
        // is left out.
        if (!error) all.push_back({id, program.filename().string()});
    }
    return all;
}

int ownProcess() { return getpid(); }

}  // namespace host
