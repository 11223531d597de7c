/*
 * Answers the host's questions about folders, paths, drivers and processes through the Windows
 * API. Paths are made absolute by the system itself, and rights are found by trying them. Text
 * from the wide calls passes through fromPath before it leaves as a std::string. Where the system
 * gives no answer, the caller gets a fallback or an empty value.
 */
#include "runtime/host/system.h"

#include <windows.h>

#include <shlobj.h>
#include <tlhelp32.h>

#include "runtime/host/files.h"
#include "runtime/host/region.h"

namespace host {

std::filesystem::path systemFolder(UserFolder kind) {
    wchar_t folder[MAX_PATH];
    // Settings go to the roaming folder; data and cache share the local one, with the cache below
    // it in Temp.
    const int which = kind == UserFolder::config ? CSIDL_APPDATA : CSIDL_LOCAL_APPDATA;
    const bool known =
        SHGetFolderPathW(nullptr, which | CSIDL_FLAG_CREATE, nullptr, SHGFP_TYPE_CURRENT, folder) == S_OK;
    const std::filesystem::path own = known ? folder : executable().parent_path();
    return kind == UserFolder::cache ? own / "Temp" : own;
}

std::filesystem::path executable() {
    wchar_t name[32768];
    return std::filesystem::path(name, name + GetModuleFileNameW(nullptr, name, 32768));
}

/** The standard library's ways to an absolute path drop a slash from \\server\folder, so we do it ourselves. */
std::filesystem::path locate(const std::filesystem::path& wanted, const std::filesystem::path& base) {
    const bool shared = wanted.native().starts_with(L"//");
    // An absolute path replaces the base, while "\Fotos" keeps the base's drive: with D:\Tienda it
    // gives D:\Fotos.
    const std::filesystem::path joined = shared ? wanted : base / wanted;
    std::wstring full(32768, L'\0');
    // The call answers the length without the closing zero, which trims the buffer; a failure
    // answers 0 and leaves an empty path.
    full.resize(GetFullPathNameW(joined.c_str(), DWORD(full.size()), full.data(), nullptr));
    // "C:\" has three characters and keeps its slash, because "C:" alone means the current folder
    // of that drive.
    if (full.size() > 3 && full.ends_with(L'\\')) full.pop_back();
    return full;
}

/** Writes a trial file, because only that tells what a folder's rights come to. */
bool writable(const std::filesystem::path& folder) {
    const std::filesystem::path trial = folder / ("prueba-" + std::to_string(ownProcess()));
    const HANDLE file =
        CreateFileW(trial.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_FLAG_DELETE_ON_CLOSE, nullptr);
    return file != INVALID_HANDLE_VALUE && CloseHandle(file);
}

bool onNetworkDrive(const std::filesystem::path& folder) {
    // A shared folder shows in the path itself; a drive letter that stands for one has to be asked
    // for.
    return folder.native().starts_with(L"\\\\") || GetDriveTypeW(folder.root_path().c_str()) == DRIVE_REMOTE;
}

/** Looks the driver up in the registry, because on Windows its name holds its version. */
std::string serverDriver() {
    std::string found = "MariaDB ODBC 3.1 Driver";
    HKEY drivers = nullptr;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\ODBC\\ODBCINST.INI", 0, KEY_READ, &drivers)) return found;
    wchar_t key[256];
    for (DWORD i = 0; RegEnumKeyW(drivers, i, key, std::size(key)) == ERROR_SUCCESS; ++i) {
        const std::string name = fromPath(key);
        const bool ours = name.starts_with("MariaDB");
        // The first MariaDB driver ends the search. Until then a MySQL Unicode driver replaces the
        // default name, and a later one replaces an earlier one.
        if (ours || (name.starts_with("MySQL") && name.find("Unicode") != name.npos)) found = name;
        if (ours) break;
    }
    RegCloseKey(drivers);
    return found;
}

std::string region() {
    // Stays empty if the call fails, which region() passes on as no country.
    char name[9] = "";
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_SISO3166CTRYNAME, name, sizeof name);
    return name;
}

std::vector<Process> processes() {
    std::vector<Process> all;
    const HANDLE list = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
    if (list == INVALID_HANDLE_VALUE) return all;
    PROCESSENTRY32W process{};
    // Process32FirstW fails unless the size is set beforehand.
    process.dwSize = sizeof process;
    for (BOOL more = Process32FirstW(list, &process); more; more = Process32NextW(list, &process))
        if (process.th32ProcessID != GetCurrentProcessId())
            all.push_back({int(process.th32ProcessID), fromPath(process.szExeFile)});
    CloseHandle(list);
    return all;
}

int ownProcess() { return static_cast<int>(GetCurrentProcessId()); }

}  // namespace host
