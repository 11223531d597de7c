#include "runtime/host/system.h"

#include <windows.h>

#include <cstdlib>

namespace host {

std::filesystem::path systemFolder(UserFolder kind) {
    const wchar_t* folder = _wgetenv(kind == UserFolder::config ? L"APPDATA" : L"LOCALAPPDATA");
    const std::filesystem::path own = folder && *folder ? folder : std::filesystem::temp_directory_path().c_str();
    return kind == UserFolder::cache ? own / "Temp" : own;
}

std::filesystem::path executable() {
    wchar_t name[32768];
    return std::filesystem::path(name, name + GetModuleFileNameW(nullptr, name, 32768));
}

}  // namespace host
