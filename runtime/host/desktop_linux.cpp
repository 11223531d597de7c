#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "runtime/host/desktop.h"
#include "runtime/host/folders.h"
#include "runtime/host/system.h"

namespace host {

void prepareDesktop() {}

bool onlyCopy() {
    static const int claim = open((cacheFolder() / copyName()).c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0600);
    return flock(claim, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

void letComeForward(int) {}

/** The request lasts until its input closes, so it also goes with a program that is killed. */
StayAwake::StayAwake() {
    if (access("/run/systemd/system", F_OK) == 0)
        request_ = popen("systemd-inhibit --what=idle --who=Quorvis --why=Trabajando cat >/dev/null 2>&1", "we");
}

StayAwake::~StayAwake() {
    if (request_) pclose(static_cast<FILE*>(request_));
}

}  // namespace host
