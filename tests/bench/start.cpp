// From the start of the portal to the main program's window.
#include <filesystem>
#include <tuple>

#include "data/database/open.h"
#include "data/users/handoff.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "portal/portal.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"
#include "tests/bench/network.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::mainprog;
using namespace shop::portal;

namespace {

using Clock = std::chrono::steady_clock;
double since(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

/** Until the program waits for its user, who then leaves. */
double untilReady(Hook<void()> program, Hook<void(User&)> leave) {
    // Taken inside the script, after the first picture and before `leave`, so the closing of the
    // program does not count.
    double took = 0;
    const auto start = Clock::now();
    play([&] { program(); },
         [&](User& u) {
             u.shot("");
             took = since(start);
             leave(u);
         });
    return took;
}

/** Nobody is there to answer: a question ends the run and is shown. */
void openWithoutQuestions() {
    play([] { prepareStation(); }, [](User&) {});
}

// Works on whatever database Quorvis.ini names at this moment, so the caller saves the file first.
// The inner times are written by the scripts through references and are read after untilReady()
// has returned.
void measure(const std::string& where) {
    double accepted = 0, changed = 0;
    openWithoutQuestions();  // a new shop is another figure
    SecUsuML sec;
    findUser(firstUser().code, sec);
    setPassword(sec, "SECRETA");  // the first one has no hash to work out
    qv::update(sec);
    // Without a last newline: the sign-in script sends that one by itself, between two readings of
    // the clock.
    const std::string typed = sec.coduser + "\nSECRETA";
    const double signing = untilReady(
        [] {
            Portal portal;
            if (prepareStation()) signIn(portal);
        },
        [&](User& u) {
            u.type(typed);
            const auto start = Clock::now();
            // The Enter that ends the password is all that is timed here; typing the name and the
            // password stays outside.
            u.type("\n");
            accepted = since(start);
            u.type("\n");
        });
    bench::figure(where + "start to sign-in", signing, "ms", "1000");
    bench::figure(where + "password accepted", accepted, "ms", "300");

    const double frame = untilReady(
        [&] {
            // The arguments are made inside the timed program, so their cost is part of this
            // figure. A refusal is not looked at here, unlike in measureAcrossNetwork().
            std::ignore = openProgram(mainArguments(sec));
            Main_Velmondo();
        },
        [&](User& u) {
            u.press(key::Alt + 'U');
            u.type(typed + "\n");
            // This time the newline after the password is already sent. The clock covers the next
            // Enter and the painting of the frame, although the user who signs in is the same one.
            const auto start = Clock::now();
            u.type("\n");
            u.shot("");
            changed = since(start);
            u.press(key::F10);
        });
    bench::figure(where + "from the portal's card to the frame", frame, "ms", "1000");
    bench::figure(where + "from the password to another user's frame", changed, "ms", "50");
    qv::Session::current().stores = {};
}

/** Each run connects anew and prepares its statements, as a program that has just been started. */
void measureAcrossNetwork(const qv::Server& server) {
    bench::Network network(server);
    host::Ini station(host::programFolder() / "Quorvis.ini");
    // The port of bench::Network replaces the server's own, which leads the program through it. It
    // has to be saved before the station is prepared.
    station.set("Sistemas", "port", network.server().port);
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    openWithoutQuestions();
    SecUsuML sec;
    findUser(firstUser().code, sec);
    // Filled by the preparation and read by the measured run, so making the arguments is left out
    // of this figure.
    std::vector<std::string> arguments;
    const auto start = [&] {
        untilReady(
            [&] {
                // Without this test a refused program would pass as a very fast start.
                if (openProgram(arguments).refused()) throw qv::Error("El programa no abrió.");
                Main_Velmondo();
            },
            [](User& u) { u.press(key::F10); });
    };
    network.report("start to the frame", [&] { arguments = mainArguments(sec); }, start, "30", "280");
    qv::Session::current().stores = {};
}

}  // namespace

// The order matters: the first measurement needs a station file without server settings, the
// second one with them, and the last changes just the port in that file.
static const bench::Part part("start", [] {
    // Settings left by an earlier run would otherwise send the SQLite measurement to a server.
    std::filesystem::remove(host::programFolder() / "Quorvis.ini");
    startLibraries();
    registerFrame();
    host::Ini station(host::programFolder() / "Quorvis.ini");
    station.set("Sistemas", "pais", "507");
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    bench::figure("the program itself",
                  bench::milliseconds([] { host::run(host::executableFolder() / "VeltoQuorvis"); }), "ms");
    measure("SQLite: ");

    const tests::MariaDb server(true);
    // Declared after the server, so it goes before the server does.
    const tests::Database database(server.settings());
    const auto root = database.open();
    // The station file gets this account, so the programs do not sign in with the one that `root`
    // uses.
    root->execute("CREATE USER portal IDENTIFIED BY 'clave'");
    root->execute("GRANT ALL ON *.* TO portal");
    const qv::Server& s = database.server();
    // The first entry names std::pair because the type of the list is deduced from it; the bare
    // braces after it could not be deduced alone.
    for (const auto& [key, value] : {std::pair{"server", s.server},
                                     {"database", s.database},
                                     {"user", std::string("portal")},
                                     {"password", std::string("clave")},
                                     {"driver", s.driver},
                                     {"port", s.port}})
        station.set("Sistemas", key, value);
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    measure("MariaDB: ");
    measureAcrossNetwork(s);
});
