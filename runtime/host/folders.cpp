#include "runtime/host/folders.h"

#include <algorithm>
#include <cstdlib>

#include "runtime/host/files.h"
#include "runtime/host/shared_files.h"
#include "runtime/host/system.h"
#include "runtime/values/text.h"

namespace host {
namespace {

namespace fs = std::filesystem;

fs::path made(const fs::path& folder) {
    makeSharedFolder(folder);
    return folder;
}

/** The folder of QUORVIS_HOME, which holds everything: for tests, and for a program carried on a stick. */
fs::path& home() {
    static fs::path folder = [] {
        const char* told = std::getenv("QUORVIS_HOME");
        return told && *told ? fs::absolute(toPath(told)) : fs::path();
    }();
    return folder;
}

fs::path userFolder(UserFolder kind, const char* belowHome) {
    return home().empty() ? systemFolder(kind) / "Quorvis" : home() / belowHome;
}

/**
 * Finds the station's folder. Settings beside a read-only program are copied for each user; data there is never
 * abandoned.
 */
fs::path stationFolder() {
    std::error_code error;
    const fs::path program = executableFolder(), settings = program / "Quorvis.ini";
    const bool beside = home().empty() && fs::exists(settings, error);
    if (beside && (writable(program) || fs::exists(program / "Datos", error))) return program;
    const fs::path own = made(userFolder(UserFolder::data, ""));
    if (beside && !fs::exists(own / settings.filename(), error))
        if (const auto content = readFile(settings)) replaceFile(own / settings.filename(), *content);
    return own;
}

}  // namespace

void useFolder(const fs::path& folder) { home() = fs::absolute(folder); }

const fs::path& programFolder() {
    static const fs::path folder = stationFolder();
    return folder;
}

fs::path executableFolder() { return executable().parent_path(); }
fs::path dataFolder() { return made(programFolder() / "Datos"); }
fs::path configFolder() { return made(userFolder(UserFolder::config, "config")); }
fs::path cacheFolder() { return made(userFolder(UserFolder::cache, "cache")); }

fs::path pictureFolder() {
    std::error_code error;
    const fs::path beside = find("..\\Imagenes");
    return fs::is_directory(beside, error) ? beside : find("Imagenes");
}

fs::path find(std::string_view stored, const fs::path& base) {
    std::string name(qv::clip(stored));
    std::replace(name.begin(), name.end(), '\\', '/');
    return locate(toPath(name), base);
}

bool onNetwork(std::string_view stored) {
    return stored.starts_with("\\\\") || stored.starts_with("//") || onNetworkDrive(find(stored));
}

}  // namespace host
