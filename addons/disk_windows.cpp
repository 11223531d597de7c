#include <windows.h>

#include "addons/disk.h"

namespace fiscal::disk {

bool write(const std::filesystem::path& file, std::string_view content) {
    const HANDLE out =
        CreateFileW(file.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (out == INVALID_HANDLE_VALUE) return false;
    DWORD written = 0;
    const bool whole = WriteFile(out, content.data(), DWORD(content.size()), &written, nullptr) &&
                       written == content.size() && FlushFileBuffers(out);
    return CloseHandle(out) && whole;
}

bool rename(const std::filesystem::path& from, const std::filesystem::path& to) {
    return MoveFileExW(from.c_str(), to.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
}

}  // namespace fiscal::disk
