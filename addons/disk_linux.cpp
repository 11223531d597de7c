/*
 * Makes file changes last by flushing content before its file is closed, and the receiving folder
 * after a rename. A lock belongs to the descriptor opened by its constructor, which asks for it
 * repeatedly until the time is up. Closing that descriptor in the destructor gives it back.
 */
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include "addons/disk.h"

namespace fiscal::disk {

bool write(const std::filesystem::path& file, std::string_view content) {
    const int out = open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (out < 0) return false;
    while (!content.empty()) {
        // One call may take only a part, so the rest is offered again. An error leaves content
        // over, which makes the result false.
        const ssize_t written = ::write(out, content.data(), content.size());
        if (written < 0) break;
        content.remove_prefix(static_cast<std::size_t>(written));
    }
    const bool whole = content.empty() && fsync(out) == 0;
    // Closing comes first in the condition, so the descriptor is released after a failed write
    // too.
    return close(out) == 0 && whole;
}

/** The new name is written in the folder. Some shared folders cannot be flushed; the file is in place all the same. */
bool rename(const std::filesystem::path& from, const std::filesystem::path& to) {
    if (std::rename(from.c_str(), to.c_str()) != 0) return false;
    const int folder = open(to.has_parent_path() ? to.parent_path().c_str() : ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return true;
    fsync(folder);
    close(folder);
    return true;
}

Lock::Lock(const std::filesystem::path& file, int milliseconds)
    : file_(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
    constexpr int pause = 20;
    // Even 0 milliseconds give one try; 50 give three, at 50, 30 and 10.
    for (; file_ >= 0 && !held_ && milliseconds >= 0; milliseconds -= pause) {
        struct flock whole{};
        whole.l_type = F_WRLCK;
        held_ = fcntl(static_cast<int>(file_), F_OFD_SETLK, &whole) == 0;
        if (!held_) usleep(pause * 1000);
    }
}

Lock::~Lock() {
    if (file_ >= 0) close(static_cast<int>(file_));
}

}  // namespace fiscal::disk
