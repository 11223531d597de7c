/*
 * Makes stations by forking the test program and ends them with SIGKILL, which leaves them no
 * chance to tidy up. Both `finishes` and `kill` take the process number out of `id_`, so a child
 * is waited for once and the destructor then has nothing left to do.
 */
#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <stdexcept>
#include <utility>

#include "tests/system/system.h"

namespace tests {

void onlyOnLinux(const char*) {}

Child::Child(const std::function<void()>& work) : id_(fork()) {
    if (id_ < 0) throw std::runtime_error("no process for a test");
    if (id_) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    try {
        work();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        _exit(1);
    }
    // Unlike exit, this skips the exit handlers and static destructors that the child has copied
    // from its parent.
    _exit(0);
}

bool Child::finishes() {
    int status = 0;
    return id_ && waitpid(std::exchange(id_, 0), &status, 0) > 0 && status == 0;
}

bool Child::kill() {
    if (!id_) return false;
    tests::kill(id_);
    int status = 0;
    waitpid(std::exchange(id_, 0), &status, 0);
    return WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
}

void kill(int process) {
    if (process > 0) ::kill(process, SIGKILL);
}

void killSelf() {
    raise(SIGKILL);
    abort();
}

void setVariable(const char* name, const std::string& value) { setenv(name, value.c_str(), 1); }

bool startScript(const std::filesystem::path& folder, const std::string& script) {
    std::ofstream(folder / "script") << script;
    // The shell puts the script in the background and ends, so the wait is for that shell alone.
    return Child([&] {
               std::filesystem::current_path(folder);
               execl("/bin/sh", "sh", "-c", "sh script >output 2>&1 &", nullptr);
           })
        .finishes();
}

}  // namespace tests
