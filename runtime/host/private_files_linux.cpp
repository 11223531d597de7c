#include "runtime/host/private_files.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>

namespace host {
namespace {

/** Without anybody's doing, a file has the group that its owner begins with. */
bool hasGroupOfItsOwn(const struct stat& file) {
    passwd owner{}, *found = nullptr;
    std::array<char, 4096> texts;
    getpwuid_r(file.st_uid, &owner, texts.data(), texts.size(), &found);
    return found && owner.pw_gid != file.st_gid;
}

}  // namespace

void closeToOthers(const std::filesystem::path& file) {
    struct stat now{};
    if (stat(file.c_str(), &now)) return;
    const mode_t mode = now.st_mode & (hasGroupOfItsOwn(now) ? 0770 : 0700);
    if (mode != (now.st_mode & 07777)) chmod(file.c_str(), mode);  // another user's file stays as it is
}

void makeClosedToOthers(const std::filesystem::path& file) {
    const int made = open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (made < 0) return;  // it is there, or cannot be made
    close(made);
    shareWithGroup(file);
}

void shareWithGroup(const std::filesystem::path& made) {
    struct stat now{};
    if (!stat(made.c_str(), &now) && hasGroupOfItsOwn(now))
        chmod(made.c_str(), (now.st_mode & 07777) | (now.st_mode & 0700) >> 3);
}

}  // namespace host
