#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdint>
#include <fstream>
#include <sstream>

#include "runtime/host/files.h"
#include "runtime/host/private_files.h"
#include "runtime/host/shared_files.h"

namespace host {
namespace {

enum class Readers { owner, everybody };  // everybody: whom the user's mask allows

bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0) return false;
        content.remove_prefix(std::size_t(written));
    }
    return fsync(file) == 0;
}

/** Creates a file with a name of its own in place of the Xs that `name` ends in. Negative: it cannot. */
int create(std::string& name, Readers readers) {
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0 || readers == Readers::owner) return file;
    close(file);  // it is closed to others, and only a file that is opened anew gets the rights of the mask
    unlink(name.c_str());
    return open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
}

/**
 * Copies rights and owner from the file that is replaced. Who may not give it to its owner leaves it at least to its
 * group. What everybody may read keeps the rights that it was created with besides.
 */
void takeRights(int file, const std::string& from, Readers readers) {
    struct stat old, made;
    if (stat(from.c_str(), &old) != 0 || fstat(file, &made) != 0) return;
    if (fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, uid_t(-1), old.st_gid) == 0 ||
        old.st_uid == geteuid())
        fchmod(file, (old.st_mode | (readers == Readers::everybody ? made.st_mode : 0)) & 07777);
}

bool replace(const std::filesystem::path& file, std::string_view content, Readers readers) {
    std::error_code error;
    const std::string target = std::filesystem::weakly_canonical(file, error).string();  // a link stays a link
    if (error) return false;
    std::string temporary = target + ".XXXXXX";
    const int out = create(temporary, readers);
    if (out < 0) return false;
    if (std::filesystem::exists(target, error))
        takeRights(out, target, readers);
    else if (readers == Readers::everybody)
        shareWithGroup(temporary);
    const bool whole = writeAll(out, content);
    if (close(out) == 0 && whole && rename(temporary.c_str(), target.c_str()) == 0) return true;
    unlink(temporary.c_str());
    return false;
}

}  // namespace

std::optional<std::string> readFile(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    std::ostringstream content;
    if (!in || (in.peek() != EOF && !(content << in.rdbuf()))) return std::nullopt;
    return content.str();
}

bool replaceFile(const std::filesystem::path& file, std::string_view content) {
    return replace(file, content, Readers::owner);
}

bool replaceSharedFile(const std::filesystem::path& file, std::string_view content) {
    return replace(file, content, Readers::everybody);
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
