#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdint>
#include <fstream>
#include <sstream>

#include "runtime/host/files.h"

namespace host {
namespace {

bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0) return false;
        content.remove_prefix(std::size_t(written));
    }
    return fsync(file) == 0;
}

/**
 * Copies rights and owner from the file that is replaced. Who may not give it to its owner leaves it at least to its
 * group. A new file is private, since it may hold a password.
 */
void takeRights(int file, const std::string& from) {
    struct stat old;
    if (stat(from.c_str(), &old) != 0) return;
    if (fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, uid_t(-1), old.st_gid) == 0 ||
        old.st_uid == geteuid())
        fchmod(file, old.st_mode & 07777);
}

}  // namespace

std::optional<std::string> readFile(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    std::ostringstream content;
    if (!in || (in.peek() != EOF && !(content << in.rdbuf()))) return std::nullopt;
    return content.str();
}

bool replaceFile(const std::filesystem::path& file, std::string_view content) {
    std::error_code error;
    const std::string target = std::filesystem::weakly_canonical(file, error).string();  // a link stays a link
    if (error) return false;
    std::string temporary = target + ".XXXXXX";
    const int out = mkostemp(temporary.data(), O_CLOEXEC);
    if (out < 0) return false;
    takeRights(out, target);
    const bool whole = writeAll(out, content);
    if (close(out) == 0 && whole && rename(temporary.c_str(), target.c_str()) == 0) return true;
    unlink(temporary.c_str());
    return false;
}

FolderLock::FolderLock(const std::filesystem::path& file) {
    const std::filesystem::path folder = file.has_parent_path() ? file.parent_path() : ".";
    const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0) return;
    flock(handle, LOCK_EX);
    lock_ = reinterpret_cast<void*>(std::intptr_t(handle) + 1);
}

FolderLock::~FolderLock() {
    if (lock_) close(int(reinterpret_cast<std::intptr_t>(lock_) - 1));
}

}  // namespace host
