/*
 * Flushes a closed file through a handle of its own, which is closed even when fsync failed.
 */
#include <fcntl.h>
#include <unistd.h>

#include "runtime/host/column_file.h"

bool host::flushToDisk(const std::filesystem::path& file) {
    const int handle = ::open(file.c_str(), O_WRONLY | O_CLOEXEC);
    if (handle < 0) return false;
    const bool flushed = fsync(handle) == 0;
    return close(handle) == 0 && flushed;
}
