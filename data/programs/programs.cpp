/*
 * Starts outside programs by the name of their setting and opens web pages and the help. commandOf
 * turns a name into a command, and the public functions build on it: an empty command means the
 * program is not available. Failures end in a message to the user.
 */
#include "data/programs/programs.h"

#include "data/company/station_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"
#include "runtime/host/resource.h"
#include "runtime/values/text.h"
#include "runtime/windows/window_options.h"

namespace shop {

namespace {

std::string setting(const char* section, std::string_view key) {
    // Clipped, so a setting of blanks counts as none.
    return std::string(qv::clip(stationFile().get(section, key)));
}

/** The command of an outside program; without a setting, that of the system's own calculator for "Calc". */
std::string commandOf(std::string_view name) {
    std::string program = setting("Programas", name);
    return program.empty() && name == "Calc" ? host::calculator() : program;
}

// The answer is false in any case, so callers can append it with || and tell the user and fail in
// one expression. Without a command, the message shows the name of the setting.
bool notStarted(std::string_view name) {
    const std::string program = commandOf(name);
    ui::message("No se pudo abrir el programa «" + (program.empty() ? std::string(name) : program) +
                "».|Revise la sección Programas de Quorvis.ini.");
    return false;
}

}  // namespace

bool hasProgram(std::string_view name) { return !commandOf(name).empty(); }

bool startProgram(std::string_view name, const std::vector<std::string>& arguments) {
    const std::string program = commandOf(name);
    return (!program.empty() && host::start(host::toPath(program), arguments)) || notStarted(name);
}

bool runProgram(std::string_view name, const std::vector<std::string>& arguments) {
    const std::string program = commandOf(name);
    // Unlike startProgram, this passes a working folder too.
    return (!program.empty() && host::run(host::toPath(program), arguments, host::programFolder())) || notStarted(name);
}

void offerCalculators(bool yes) {
    for (const auto& [letter, name] : {std::pair('C', "Calc"), std::pair('F', "VlmCalcBC")}) {
        ui::Hook<void()> start = [name = name] {
            // Asked when the keys are pressed, not when they are set up. Without this check,
            // startProgram would show an error for a calculator the station does not have.
            if (hasProgram(name)) startProgram(name);
        };
        // With `yes` false, an empty hook takes the place of the earlier one.
        ui::onEveryWindow(ui::key::Ctrl + ui::key::Shift + letter, yes ? std::move(start) : ui::Hook<void()>());
    }
}

void openPage(const std::string& address) {
    if (!host::open(qv::clip(address))) ui::message("No se pudo abrir la página " + address);
}

void openHelp() {
    // A configured page wins; the files below are then not written.
    if (const std::string page = setting("Sistemas", "PaginaInfo"); !page.empty()) return openPage(page);
    const std::filesystem::path file = host::cacheFolder() / "Ayuda.html";
    // Written again at each call, so the page in the cache folder matches the resources of the
    // running program. The pictures go into the same folder.
    host::replaceFile(file, host::resource("ayuda"));
    for (const std::string picture : {"caja.png", "cajero.png", "mes.png", "venta.png"})
        host::replaceFile(file.parent_path() / picture, host::resource("ayuda/" + picture));
    openPage(host::fromPath(file));
}

}  // namespace shop
