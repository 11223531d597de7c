#include <windows.h>

#include <algorithm>

#include "runtime/host/files.h"

namespace host {
namespace {

bool writeNew(const std::filesystem::path& file, std::string_view content) {
    const HANDLE out =
        CreateFileW(file.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (out == INVALID_HANDLE_VALUE) return false;
    DWORD written = 0;
    const bool whole = WriteFile(out, content.data(), DWORD(content.size()), &written, nullptr) &&
                       written == content.size() && FlushFileBuffers(out);
    return CloseHandle(out) && whole;
}

/** A program that is just reading the file forbids its replacement for a moment. */
bool putInPlace(const std::filesystem::path& from, const std::filesystem::path& to) {
    for (int attempt = 0; attempt < 40; ++attempt) {
        if (ReplaceFileW(to.c_str(), from.c_str(), nullptr, REPLACEFILE_IGNORE_MERGE_ERRORS, nullptr, nullptr))
            return true;
        if (GetLastError() == ERROR_FILE_NOT_FOUND)
            return MoveFileExW(from.c_str(), to.c_str(), MOVEFILE_WRITE_THROUGH);
        Sleep(25);
    }
    return false;
}

}  // namespace

bool replaceFile(const std::filesystem::path& file, std::string_view content) {
    std::filesystem::path temporary = file;
    temporary += "." + std::to_string(GetCurrentProcessId()) + "-" + std::to_string(GetCurrentThreadId());
    if (writeNew(temporary, content) && putInPlace(temporary, file)) return true;
    DeleteFileW(temporary.c_str());
    return false;
}

FolderLock::FolderLock(const std::filesystem::path& file) {
    std::error_code error;
    std::wstring name = std::filesystem::absolute(file, error).parent_path().wstring();
    std::transform(name.begin(), name.end(), name.begin(), [](wchar_t c) { return c == L'\\' ? L'/' : towlower(c); });
    lock_ = CreateMutexW(nullptr, FALSE, (L"Quorvis:" + name).c_str());
    if (lock_) WaitForSingleObject(lock_, INFINITE);
}

FolderLock::~FolderLock() {
    if (!lock_) return;
    ReleaseMutex(lock_);
    CloseHandle(lock_);
}

}  // namespace host
