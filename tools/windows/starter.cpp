// What a double click starts. It needs nothing but Windows, so it can still tell what is missing; the program itself is
// the library of the same name beside it.
#include <windows.h>

#include <filesystem>
#include <set>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

int refuse(const std::wstring& why) {
    MessageBoxW(nullptr, why.c_str(), L"Quorvis no puede iniciar", MB_ICONERROR | MB_SETFOREGROUND);
    return 1;
}

fs::path executable() {
    std::wstring name(32768, L'\0');
    name.resize(GetModuleFileNameW(nullptr, name.data(), DWORD(name.size())));
    return name;
}

std::vector<std::string> importsOf(HMODULE library) {
    const char* const base = reinterpret_cast<const char*>(library);
    const auto* const headers =
        reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const DWORD table = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT].VirtualAddress;
    std::vector<std::string> names;
    for (auto* one = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + table); table && one->Name; ++one)
        names.emplace_back(base + one->Name);
    return names;
}

/** The first file that cannot be read, of a library and of those it needs in turn; empty: all can. */
fs::path firstMissing(const fs::path& name, const fs::path& folder, std::set<fs::path>& seen) {
    if (!seen.insert(name).second) return {};
    std::error_code error;
    if (!fs::exists(folder / name, error))
        return LoadLibraryExW(name.c_str(), nullptr, LOAD_LIBRARY_SEARCH_SYSTEM32) ? fs::path() : name;
    const HMODULE library = LoadLibraryExW((folder / name).c_str(), nullptr, DONT_RESOLVE_DLL_REFERENCES);
    if (!library) return name;
    for (const std::string& needed : importsOf(library))
        if (fs::path missing = firstMissing(needed, folder, seen); !missing.empty()) return missing;
    return {};
}

std::wstring troubleWith(const fs::path& name, const fs::path& folder) {
    std::set<fs::path> seen;
    const fs::path missing = firstMissing(name, folder, seen);
    const std::wstring what = missing.empty() ? L"Hay archivos de distintas versiones"
                                              : L"Falta el archivo «" + missing.wstring() + L"», o está dañado,";
    return what + L" en la carpeta\n" + folder.wstring() + L"\n\nCopie de nuevo la carpeta completa de Quorvis.";
}

/** Loads a library only from our folder and the system's, so that no other program's copy is taken for ours. */
HMODULE load(const fs::path& file) {
    return LoadLibraryExW(file.c_str(), nullptr, LOAD_LIBRARY_SEARCH_APPLICATION_DIR | LOAD_LIBRARY_SEARCH_SYSTEM32);
}

}  // namespace

int main(int count, char** arguments) {
    if (GetACP() != CP_UTF8)  // older systems pass over the manifest, and would spoil each accent in names and data
        return refuse(L"Quorvis necesita Windows 10 (versión 1903) o uno más reciente.");
    const fs::path self = executable(), folder = self.parent_path();
    const fs::path program = self.filename().replace_extension(".dll");
    const UINT mode = SetErrorMode(SEM_FAILCRITICALERRORS);  // one message, ours
    HMODULE library = nullptr;
    for (const fs::path& name : {fs::path("platforms\\qwindows.dll"), program})
        if (!(library = load(folder / name))) return refuse(troubleWith(name, folder));
    SetErrorMode(mode);
    const auto start = reinterpret_cast<int (*)(int, char**)>(reinterpret_cast<void*>(GetProcAddress(library, "main")));
    return start ? start(count, arguments) : refuse(troubleWith(program, folder));
}
