/*
 * Starts other programs through posix_spawnp and collects their results. Both start and run go
 * through spawn: start puts the child in a session of its own and leaves the waiting to a
 * background thread, while run waits itself. Opening something on the desktop is just a start of
 * xdg-open.
 */
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "runtime/host/programs.h"
#include "runtime/host/system.h"

namespace host {
namespace {

/** Starts a process and answers its number, or 0. It inherits no open file or connection of ours. */
pid_t spawn(const std::filesystem::path& program, const Arguments& arguments, const std::filesystem::path& folder,
            bool detached) {
    std::string name = program.string();
    std::vector<char*> list{name.data()};
    // posix_spawnp takes char* but changes no text. The pointers stay good because name and
    // arguments outlive the call.
    for (const std::string& argument : arguments) list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, detached ? POSIX_SPAWN_SETSID : 0);

    pid_t process = 0;
    // A name without a slash, such as "xdg-open", is looked up in PATH.
    const int error = posix_spawnp(&process, name.c_str(), &actions, &attributes, list.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    return error ? 0 : process;
}

int wait(pid_t process) {
    int status = 0;
    // A signal can interrupt the wait before the child has ended, so EINTR means to wait again.
    while (waitpid(process, &status, 0) < 0 && errno == EINTR) {}
    return status;
}

}  // namespace

int start(const std::filesystem::path& program, const Arguments& arguments, const std::filesystem::path& folder) {
    const pid_t process = spawn(program, arguments, folder, true);
    if (process) std::thread(wait, process).detach();  // else it would stay in the system's table after its end
    return process;
}

std::optional<int> run(const std::filesystem::path& program, const Arguments& arguments,
                       const std::filesystem::path& folder) {
    const pid_t process = spawn(program, arguments, folder, false);
    if (!process) return std::nullopt;
    const int status = wait(process);
    // A child that a signal ended has no exit code, so it answers none.
    return WIFEXITED(status) ? std::optional(WEXITSTATUS(status)) : std::nullopt;
}

std::string calculator() { return {}; }

// True says only that xdg-open has started, not that it could show the target.
bool openWithDesktop(const std::filesystem::path& target) { return start("xdg-open", {target.string()}); }

}  // namespace host
