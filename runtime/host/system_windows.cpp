#include "runtime/host/system.h"

#include <windows.h>

#include <tlhelp32.h>

#include <cstdlib>

#include "runtime/host/files.h"
#include "runtime/host/region.h"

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

bool onNetworkDrive(const std::filesystem::path& folder) {
    return GetDriveTypeW(folder.root_path().c_str()) == DRIVE_REMOTE;
}

std::string region() {
    char name[9] = "";
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_SISO3166CTRYNAME, name, sizeof name);
    return name;
}

std::vector<Process> processes() {
    std::vector<Process> all;
    const HANDLE list = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
    if (list == INVALID_HANDLE_VALUE) return all;
    PROCESSENTRY32W process{};
    process.dwSize = sizeof process;
    for (BOOL more = Process32FirstW(list, &process); more; more = Process32NextW(list, &process))
        if (process.th32ProcessID != GetCurrentProcessId())
            all.push_back({int(process.th32ProcessID), fromPath(process.szExeFile)});
    CloseHandle(list);
    return all;
}

int ownProcess() { return static_cast<int>(GetCurrentProcessId()); }

}  // namespace host
