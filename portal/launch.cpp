/*
 * Finds and starts the programs that belong to the portal, after checking the user's right to
 * each. One table describes them all and is indexed by the value of Program, as is the list of
 * start times. launch checks the right first, then a repeated click, then the file, and tells the
 * user what stopped it, except for the repeated click.
 */
#include "portal/launch.h"

#include <chrono>

#include "data/users/handoff.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"
#include "runtime/windows/window.h"

namespace shop::portal {

namespace {

struct Description {
    const char *folder, *file;
    bool SecUsuML::* right;
    const char* refusal;
};
// The rows must stay in the order of the Program values, since the value is the index.
const Description& descriptionOf(Program program) {
    static constexpr Description all[] = {
        {"QVlm", "VeltoQuorvis", &SecUsuML::accvlmulk, "Ud. no tiene acceso al sistema velmondo."},
        {"QCon", "VeltoQuorvisContab", &SecUsuML::acccontab, "Ud. no tiene acceso al sistema de contabilidad."},
        {"QNom", "VeltoQuorvisNomina", &SecUsuML::accnomulk, "Ud. no tiene acceso al sistema de nómina."}};
    return all[static_cast<int>(program)];
}

/** The file of a program, or an empty path when it is not installed. */
std::filesystem::path fileOf(Program program) {
    const Description& wanted = descriptionOf(program);
    std::vector<std::filesystem::path> folders = {host::find(wanted.folder, host::executableFolder())};
    // Only the main program may also lie beside the portal. Its own folder is searched first, so a
    // copy there wins.
    if (program == Program::main) folders.push_back(host::executableFolder());
    for (const std::filesystem::path& folder : folders)
        for (const char* ending : {"", ".exe"}) {
            const std::filesystem::path file = host::find(std::string(wanted.file) + ending, folder);
            // With an error code, a missing or unreadable path counts as no file instead of
            // throwing.
            std::error_code error;
            if (std::filesystem::is_regular_file(file, error)) return file;
        }
    return {};
}

std::vector<std::string> argumentsFor(Program program, const Portal& portal) {
    if (program == Program::main) return mainArguments(portal.sec);
    const bool accounting = program == Program::accounting;
    // The typed password gets an ending that depends on the program: "abc" becomes "abc,0,1" for
    // accounting and "abc,1" for payroll. The main program gets what mainArguments makes, without
    // the typed password.
    return {launcherToken(accounting ? LaunchedProgram::accounting : LaunchedProgram::main), portal.sec.coduser.str(),
            portal.password + (accounting ? ",0,1" : ",1")};
}

}  // namespace

bool programHere(Program program) { return !fileOf(program).empty(); }
bool outsideProgramHere() { return programHere(Program::accounting) || programHere(Program::payroll); }

void launch(Program program, const Portal& portal) {
    using Clock = std::chrono::steady_clock;
    static Clock::time_point lastStarted[3];
    const Description& wanted = descriptionOf(program);
    if (!(portal.sec.*wanted.right)) return ui::message(wanted.refusal, ui::Icon::warning, "Mensaje al usuario");
    Clock::time_point& before = lastStarted[static_cast<int>(program)];
    // The default time means not started yet. Without that test, a clock that reads less than two
    // seconds would block the first start.
    if (before != Clock::time_point() && Clock::now() - before < std::chrono::seconds(2)) return;  // a double click
    const std::filesystem::path file = fileOf(program);
    if (file.empty())
        return ui::message("No se encuentra el programa «" + std::string(wanted.file) + "» en la carpeta|" +
                           host::fromPath(host::executableFolder() / wanted.folder));
    if (!host::start(file, argumentsFor(program, portal)))
        return ui::message("No se pudo abrir el programa|" + host::fromPath(file));
    // Set only after a successful start, so a failed one can be tried again at once.
    before = Clock::now();
}

}  // namespace shop::portal
