/*
 * Ends processes and starts scripts through the Windows API, and skips tests that need a forked
 * child.
 */
#include <gtest/gtest.h>
#include <windows.h>

#include <fstream>

#include "tests/system/system.h"

namespace tests {

void onlyOnLinux(const char* because) {
    // GTEST_SKIP returns from the function it stands in, so a lambda confines it; the exception
    // then leaves the test itself.
    [because] { GTEST_SKIP() << because; }();
    // The framework takes this for a result that it has been told already
    throw testing::AssertionException({testing::TestPartResult::kSkip, __FILE__, __LINE__, because});
}

Child::Child(const std::function<void()>&) { onlyOnLinux("a program cannot copy itself here"); }
bool Child::finishes() { return false; }
bool Child::kill() { return false; }

void kill(int process) {
    const HANDLE handle = OpenProcess(PROCESS_TERMINATE | SYNCHRONIZE, FALSE, DWORD(process));
    if (!handle) return;
    // Termination is only requested here; the wait makes sure that the process is gone before the
    // caller goes on.
    if (TerminateProcess(handle, 9)) WaitForSingleObject(handle, INFINITE);
    CloseHandle(handle);
}

void killSelf() {
    TerminateProcess(GetCurrentProcess(), 9);
    std::abort();
}

void setVariable(const char* name, const std::string& value) { _putenv_s(name, value.c_str()); }

bool startScript(const std::filesystem::path& folder, const std::string& script) {
    std::ofstream(folder / "script", std::ios::binary) << script;
    // CreateProcessW may write into its command line, so this is an array and not a literal.
    wchar_t line[] = L"Z:\\bin\\sh -c \"sh script >output 2>&1\"";
    STARTUPINFOW how{};
    how.cb = sizeof how;
    PROCESS_INFORMATION process{};
    return CreateProcessW(L"Z:\\bin\\sh", line, nullptr, nullptr, FALSE, 0, nullptr, folder.c_str(), &how, &process);
}

}  // namespace tests
