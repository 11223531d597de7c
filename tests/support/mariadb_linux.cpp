/*
 * Runs a private MariaDB or MySQL server under a guardian process that the constructor forks. The
 * guardian creates the data if there are none, launches the server, and then obeys one-letter
 * commands from one pipe, answering each on another. When the command pipe closes, it ends the
 * server and removes a folder that is not kept. An answer to 's' means only that the server was
 * launched, so waitUntilReady() then tries to connect until that works.
 */
#include <fcntl.h>
#include <sched.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/statvfs.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>
#include <vector>

#include "runtime/store/known_servers.h"
#include "tests/support/kept_mariadb.h"
#include "tests/system/service.h"
#include "tests/system/system.h"

namespace tests {
namespace fs = std::filesystem;
namespace {

fs::path keptFolder;  // of the server that is being made; empty: its folder goes with it

/** In memory where there is room: the server is ready four times sooner. */
fs::path folderFor(bool durable) {
    struct statvfs room{};
    // More than 512 MiB must be free, and access() gives 0 when the folder can be written.
    const bool roomy = !durable && statvfs("/dev/shm", &room) == 0 && room.f_bavail * room.f_frsize > 512u << 20 &&
                       !access("/dev/shm", W_OK);
    return roomy ? newFolder("/dev/shm") : newFolder();
}

/** The folder of another system whose server is used in place of this one's, as "./test mysql" names it. */
fs::path otherSystem() {
    const char* const given = std::getenv("QUORVIS_TEST_SYSTEM");
    return given ? given : "";
}

bool isMysql() {
    const fs::path programs = otherSystem() / "usr/sbin";
    // A system with both programs counts as MariaDB, which may carry a mysqld too.
    return !otherSystem().empty() && fs::exists(programs / "mysqld") && !fs::exists(programs / "mariadbd");
}

/** The fingerprint of the certificate that a MySQL server makes for itself; empty while there is none. */
std::string fingerprintOf(const fs::path& certificate) {
    char line[200] = "";
    const std::string command = "openssl x509 -noout -fingerprint -sha1 -in " + certificate.string() + " 2>/dev/null";
    if (FILE* const answer = popen(command.c_str(), "r")) {
        if (!fgets(line, sizeof line, answer)) *line = '\0';
        pclose(answer);
    }
    return std::string(line).substr(0, std::string_view(line).find('\n'));
}

/** Makes the other system this process's own. It sees the database's folder, and nobody else sees that it does. */
void enter(const fs::path& system, const fs::path& folder) {
    const auto show = [&](const fs::path& what) {
        const fs::path there = system / what.relative_path();
        fs::create_directories(there);
        return !mount(what.c_str(), there.c_str(), nullptr, MS_BIND | MS_REC, nullptr);
    };
    // The order matters. The mounts must be this process's own and private before anything is
    // bound, or they would spread to the rest of the system; the binding needs paths that chroot()
    // puts out of reach; and chdir() moves the working directory inside the new root. If a step
    // fails the guardian exits, and the constructor finds its pipe closed.
    if (unshare(CLONE_NEWNS) || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) || !show("/dev") ||
        !show(folder.parent_path()) || chroot(system.c_str()) || chdir("/"))
        _exit(1);
}

/** What a server does not know it passes over, where "loose" stands before it. */
void writeSettings(const fs::path& folder, const std::string& port, bool durable) {
    const std::string at = folder.string();
    std::ofstream file(folder / "my.cnf");
    file << "[mysqld]\ndatadir=" << at << "/data\nsocket=" << at << "/s\npid-file=" << at << "/pid\nlog-error=" << at
         << "/log.err\ntmpdir=" << at << "\nport=" << port
         << "\nbind-address=127.0.0.1\nskip-name-resolve\nskip-log-bin\nperformance_schema=OFF\n"
            "character-set-server=utf8mb4\nloose-aria_pagecache_buffer_size=8M\nloose-mysqlx=OFF\nsecure_file_priv="
         << at << "\n";
    // Asked first, because a kept server is made with `durable` as well.
    if (!keptFolder.empty())
        file << "innodb_buffer_pool_size=4G\n";  // as the README recommends
    else if (durable)
        file << "innodb_buffer_pool_size=256M\n";
    else
        file << "innodb_buffer_pool_size=32M\nloose-innodb_log_file_size=8M\ninnodb_flush_log_at_trx_commit=2\n"
                "innodb_flush_method=nosync\ninnodb_doublewrite=OFF\nloose-sync_frm=0\n";
    // Started by root, the server refuses to run unless a user is named.
    if (!geteuid()) file << "user=root\n";
    if (!isMysql()) return;
    // Runs at each start, hence IF NOT EXISTS. The tests connect by address, and with
    // skip-name-resolve that does not count as localhost.
    file << "init-file=" << at << "/users.sql\n";
    std::ofstream(folder / "users.sql") << "CREATE USER IF NOT EXISTS root@'127.0.0.1';\n"
                                           "GRANT ALL ON *.* TO root@'127.0.0.1' WITH GRANT OPTION;\n";
}

pid_t launch(std::vector<std::string> words) {
    const pid_t child = fork();
    if (child) return child;
    // Server programs often lie in folders that an ordinary user's PATH lacks.
    setenv("PATH", (std::string(getenv("PATH") ? getenv("PATH") : "") + ":/usr/sbin:/usr/local/sbin").c_str(), 1);
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    // Not exit(), which would run the handlers of the test program whose copy this is.
    _exit(127);
}

/**
 * Runs in a process of its own. It outlives the test, however that ends, by the moment it takes to clean up: its pipe
 * closes with the last process that holds the other end.
 */
[[noreturn]] void guard(const fs::path& folder, int commands, int answers) {
    const bool kept = !keptFolder.empty();
    // In a session of its own it does not get the Ctrl+C of the terminal, and can still clean up.
    setsid();
    const int nowhere = open("/dev/null", O_RDWR);
    for (int i = 0; i < 3; ++i) dup2(nowhere, i);
    // Among these are its copies of the test's ends of the pipes. If it kept the writing end of
    // `commands`, its read() would never see that the test is gone.
    for (int i = 3; i < 256; ++i)
        if (i != commands && i != answers) close(i);
    const std::string settings = "--defaults-file=" + (folder / "my.cnf").string();
    // Asked before enter(), after which the other system's path no longer leads there.
    const bool mysql = isMysql();
    const char* const program = mysql ? "mysqld" : "mariadbd";
    if (!otherSystem().empty()) enter(otherSystem(), folder);
    if (!fs::exists(folder / "data"))
        waitpid(mysql ? launch({program, settings, "--initialize-insecure"})
                      : launch({"mariadb-install-db", settings, "--auth-root-authentication-method=normal",
                                "--skip-test-db", "--force"}),
                nullptr, 0);
    pid_t server = 0;
    const auto end = [&](int signal) {
        // Waits until the process is really gone, since the next step may start a server on the
        // same data or remove them.
        if (server > 0) ::kill(server, signal), waitpid(server, nullptr, 0);
        server = 0;
    };
    // Begins as if 's' had been ordered, so the constructor gets its first answer in the same way.
    // After that, 'k' and 's' kill and relaunch; a closed pipe makes read() give 0 and ends the
    // loop.
    for (char command = 's'; command;) {
        if (command == 'k') end(SIGKILL);
        if (command == 's') server = launch({program, settings});
        if (write(answers, &command, 1) != 1 || read(commands, &command, 1) != 1) break;
    }
    // Data that are kept get an orderly shutdown; the others are deleted next.
    end(kept ? SIGTERM : SIGKILL);
    std::error_code ignored;
    if (!kept) fs::remove_all(folder, ignored);
    _exit(0);
}

}  // namespace

MariaDb::MariaDb(bool durable) : folder_(keptFolder.empty() ? folderFor(durable) : keptFolder) {
    settings_ = {"127.0.0.1", "", "root", "", "MariaDB Unicode", std::to_string(freePort())};
    writeSettings(folder_, settings_.port, durable);
    int to[2], from[2];
    if (pipe2(to, O_CLOEXEC) || pipe2(from, O_CLOEXEC)) throw std::runtime_error("no pipe for a test database");
    if (const pid_t guardian = fork(); !guardian) guard(folder_, to[0], from[1]);
    // The test must not hold the guardian's ends: with `from[1]` open here, the read below would
    // wait forever if the guardian died.
    close(to[0]);
    close(from[1]);
    commands_ = to[1];
    answers_ = from[0];
    char answer;
    if (read(answers_, &answer, 1) != 1) throw std::runtime_error("the test database did not start");
    waitUntilReady();
}

MariaDb::~MariaDb() {
    close(commands_);
    char answer;
    while (read(answers_, &answer, 1) == 1) {  // ends when the folder is gone
    }
    close(answers_);
}

// One answer is read for each command, so the two stay in step. For 'k' it comes after the server
// has ended, and kill() returns only then.
void MariaDb::tell(char command) {
    char answer;
    if (write(commands_, &command, 1) != 1 || read(answers_, &answer, 1) != 1)
        throw std::runtime_error("the test database is gone");
}

void MariaDb::kill() { tell('k'); }

void MariaDb::start() {
    tell('s');
    waitUntilReady();
}

void MariaDb::waitUntilReady() const {
    const auto until = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (true) {
        try {
            // Read anew at each try, because a new server may not have made its certificate yet.
            if (isMysql()) qv::knowServer(settings_, fingerprintOf(folder_ / "data/server-cert.pem"));
            // The connection is dropped at once; that it could be opened is enough.
            qv::openServer(settings_);
            return;
        } catch (const qv::DbError& error) {
            if (std::chrono::steady_clock::now() > until) {
                std::ifstream log(folder_ / "log.err");
                throw std::runtime_error("the test database does not answer: " + error.detail + "\n" +
                                         std::string(std::istreambuf_iterator<char>(log), {}));
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

std::unique_ptr<MariaDb> keptMariaDb(const fs::path& folder) {
    fs::create_directories(folder);
    // The constructor and the guardian learn of the folder through this variable, so it must be
    // set before the server is made. The guardian has its own copy since the fork; clearing it
    // here only gives later servers folders of their own again.
    keptFolder = folder;
    auto server = std::make_unique<MariaDb>(true);
    keptFolder.clear();
    return server;
}

}  // namespace tests
