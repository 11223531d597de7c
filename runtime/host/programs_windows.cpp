/*
 * Starts other programs through one quoted command line and reads their exit codes. The spawn
 * helper hands its caller an open process handle, which start and run must each close: start after
 * taking the process number, run after the end of the process. Files and pages go to the shell
 * instead.
 */
#include <windows.h>

#include <shellapi.h>

#include "runtime/host/files.h"
#include "runtime/host/programs.h"
#include "runtime/host/system.h"

namespace host {
namespace {

/** Quotes an argument for a Windows command line, where backslashes are doubled only before a quote. */
std::wstring quoted(const std::wstring& argument) {
    std::wstring text = L"\"";
    std::size_t slashes = 0;
    for (const wchar_t c : argument) {
        // The slashes before a quote are already in the text once; as many again and one more keep
        // them and the quote literal. So a\"b becomes a\\\"b.
        if (c == L'"') text.append(slashes + 1, L'\\');
        slashes = c == L'\\' ? slashes + 1 : 0;
        text += c;
    }
    return text.append(slashes, L'\\') + L'"';
}

HANDLE spawn(const std::filesystem::path& program, const Arguments& arguments, const std::filesystem::path& folder) {
    // CreateProcessW may write into its command line, so this must be a buffer of our own.
    std::wstring line = quoted(program.wstring());
    for (const std::string& argument : arguments) line += L' ' + quoted(toPath(argument).wstring());
    STARTUPINFOW how{};
    how.cb = sizeof how;
    PROCESS_INFORMATION process{};
    if (!CreateProcessW(nullptr, line.data(), nullptr, nullptr, FALSE, CREATE_UNICODE_ENVIRONMENT, nullptr,
                        folder.empty() ? nullptr : folder.c_str(), &how, &process))
        return nullptr;
    CloseHandle(process.hThread);
    return process.hProcess;
}

}  // namespace

int start(const std::filesystem::path& program, const Arguments& arguments, const std::filesystem::path& folder) {
    const HANDLE process = spawn(program, arguments, folder);
    if (!process) return 0;
    const DWORD id = GetProcessId(process);
    CloseHandle(process);
    return int(id);
}

std::optional<int> run(const std::filesystem::path& program, const Arguments& arguments,
                       const std::filesystem::path& folder) {
    const HANDLE process = spawn(program, arguments, folder);
    if (!process) return std::nullopt;
    DWORD result = 0;
    WaitForSingleObject(process, INFINITE);
    const bool known = GetExitCodeProcess(process, &result);
    CloseHandle(process);
    constexpr DWORD crashes = 0xC0000000;  // from here on the system's own codes
    // An access violation ends with 0xC0000005 and answers none. So does a program that returns
    // -1, which arrives as 0xFFFFFFFF.
    return known && result < crashes ? std::optional(int(result)) : std::nullopt;
}

std::string calculator() { return "calc.exe"; }

bool openWithDesktop(const std::filesystem::path& target) {
    // ShellExecuteW reports success by a value above 32; its HINSTANCE is no real handle.
    return reinterpret_cast<INT_PTR>(ShellExecuteW(nullptr, L"open", target.c_str(), nullptr, nullptr, SW_SHOWNORMAL)) >
           32;
}

}  // namespace host
