#include "runtime/host/folders.h"

#include <algorithm>
#include <cstdlib>

#include "runtime/host/files.h"
#include "runtime/host/system.h"
#include "runtime/values/text.h"

namespace host {
namespace {

namespace fs = std::filesystem;

fs::path made(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    return folder;
}

/** QUORVIS_HOME holds everything: for tests, and for a program carried on a stick. */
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

fs::path entryInAnyCase(const fs::path& folder, const fs::path& name) {
    std::error_code error;
    if (fs::exists(folder / name, error)) return folder / name;
    const std::string wanted = qv::lower(fromPath(name));
    for (const auto& entry : fs::directory_iterator(folder, fs::directory_options::skip_permission_denied, error))
        if (qv::lower(fromPath(entry.path().filename())) == wanted) return entry.path();
    return folder / name;
}

}  // namespace

void useFolder(const fs::path& folder) { home() = fs::absolute(folder); }

const fs::path& programFolder() {
    static const fs::path folder = [] {
        std::error_code error;
        const bool beside = home().empty() && fs::exists(executableFolder() / "Quorvis.ini", error);
        return beside ? executableFolder() : made(userFolder(UserFolder::data, ""));
    }();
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
    const fs::path wanted = toPath(name);
    fs::path found = wanted.is_absolute() ? wanted.root_path() : base;
    for (const fs::path& part : wanted.relative_path())
        if (!part.empty()) found = part == "." || part == ".." ? found / part : entryInAnyCase(found, part);
    return found.lexically_normal();
}

bool onNetwork(std::string_view stored) {
    return stored.starts_with("\\\\") || stored.starts_with("//") || onNetworkDrive(find(stored));
}

}  // namespace host
