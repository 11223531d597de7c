/*
 * Does the steps with Win32 calls that reach the disk before they return: a flush after writing
 * and a write-through move. A lock covers one byte of a file that stays open from constructor to
 * destructor. It is tried every 20 milliseconds until the time is up.
 */
#include <windows.h>

#include "addons/disk.h"

namespace fiscal::disk {

bool write(const std::filesystem::path& file, std::string_view content) {
    const HANDLE out =
        CreateFileW(file.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (out == INVALID_HANDLE_VALUE) return false;
    DWORD written = 0;
    // The size is cut to 32 bits for the call; comparing the count with the full size turns
    // content of 4 GiB or more into a failure.
    const bool whole = WriteFile(out, content.data(), DWORD(content.size()), &written, nullptr) &&
                       written == content.size() && FlushFileBuffers(out);
    return CloseHandle(out) && whole;
}

bool rename(const std::filesystem::path& from, const std::filesystem::path& to) {
    return MoveFileExW(from.c_str(), to.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
}

// Sharing lets the others open the file too, so that LockFileEx decides who has it.
Lock::Lock(const std::filesystem::path& file, int milliseconds)
    : file_(reinterpret_cast<std::intptr_t>(CreateFileW(file.c_str(), GENERIC_READ | GENERIC_WRITE,
                                                        FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_ALWAYS,
                                                        FILE_ATTRIBUTE_NORMAL, nullptr))) {
    constexpr int pause = 20;
    const HANDLE handle = reinterpret_cast<HANDLE>(file_);
    for (; handle != INVALID_HANDLE_VALUE && !held_ && milliseconds >= 0; milliseconds -= pause) {
        OVERLAPPED start{};
        // The byte at offset 0 can be locked even while the file is empty.
        held_ = LockFileEx(handle, LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, 0, 1, 0, &start);
        if (!held_) Sleep(pause);
    }
}

Lock::~Lock() {
    const HANDLE handle = reinterpret_cast<HANDLE>(file_);
    if (handle != INVALID_HANDLE_VALUE) CloseHandle(handle);
}

}  // namespace fiscal::disk
