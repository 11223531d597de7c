/*
 * Flushes a closed file through a new handle with the write access that FlushFileBuffers needs;
 * CloseHandle stands first, so it runs even after a failed flush.
 */
#include <windows.h>

#include "runtime/host/column_file.h"

bool host::flushToDisk(const std::filesystem::path& file) {
    constexpr DWORD withAll = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
    const HANDLE handle = CreateFileW(file.c_str(), GENERIC_WRITE, withAll, nullptr, OPEN_EXISTING, 0, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return false;
    const bool flushed = FlushFileBuffers(handle);
    return CloseHandle(handle) && flushed;
}
