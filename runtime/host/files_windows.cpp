#include <windows.h>

#include <algorithm>

#include "runtime/host/files.h"
#include "runtime/host/shared_files.h"

namespace host {
namespace {

/** Reads a file's access rights. They are empty for a missing file, which then gets those of its folder. */
std::string rightsOf(const std::filesystem::path& file) {
    DWORD size = 0;
    GetFileSecurityW(file.c_str(), DACL_SECURITY_INFORMATION, nullptr, 0, &size);
    std::string rights(size, '\0');
    if (!size || !GetFileSecurityW(file.c_str(), DACL_SECURITY_INFORMATION, rights.data(), size, &size)) return {};
    return rights;
}

bool writeNew(const std::filesystem::path& file, std::string_view content, std::string rights) {
    SECURITY_ATTRIBUTES security{sizeof security, rights.empty() ? nullptr : rights.data(), FALSE};
    const HANDLE out =
        CreateFileW(file.c_str(), GENERIC_WRITE, 0, &security, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (out == INVALID_HANDLE_VALUE) return false;
    DWORD written = 0;
    const bool whole = WriteFile(out, content.data(), DWORD(content.size()), &written, nullptr) &&
                       written == content.size() && FlushFileBuffers(out);
    return CloseHandle(out) && whole;
}

/** Replaces a file, and retries for a moment, because a program that is reading it forbids that. */
bool putInPlace(const std::filesystem::path& from, const std::filesystem::path& to) {
    for (int attempt = 0; attempt < 40; ++attempt) {
        if (MoveFileExW(from.c_str(), to.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH)) return true;
        Sleep(25);
    }
    return false;
}

}  // namespace

/** Reads with full sharing. A stream would be refused while another program replaces the file. */
std::optional<std::string> readFile(const std::filesystem::path& file) {
    constexpr DWORD withAll = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
    const HANDLE in = CreateFileW(file.c_str(), GENERIC_READ, withAll, nullptr, OPEN_EXISTING, 0, nullptr);
    if (in == INVALID_HANDLE_VALUE) return std::nullopt;
    std::string content;
    char part[65536];
    DWORD got = 0;
    bool good = false;
    while ((good = ReadFile(in, part, sizeof part, &got, nullptr)) && got) content.append(part, got);
    CloseHandle(in);
    return good ? std::optional(std::move(content)) : std::nullopt;
}

bool replaceFile(const std::filesystem::path& file, std::string_view content) {
    std::filesystem::path temporary = file;
    temporary += "." + std::to_string(GetCurrentProcessId()) + "-" + std::to_string(GetCurrentThreadId());
    if (writeNew(temporary, content, rightsOf(file)) && putInPlace(temporary, file)) return true;
    DeleteFileW(temporary.c_str());
    return false;
}

/** A new file has the rights of its folder here, whoever its readers are. */
bool replaceSharedFile(const std::filesystem::path& file, std::string_view content) {
    return replaceFile(file, content);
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
