/*
 * Keeps values for named windows, in an ini file of the configuration folder or, while scripted,
 * in a map in memory. Reading and writing take the same lock and build the same key from user,
 * window and value name.
 */
#include <map>
#include <mutex>

#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/windows/home.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

struct Memory {
    std::mutex lock;
    bool scripted = false;
    std::string file = "Ventanas.ini";
    std::map<std::string, std::string> values;  // instead of the file
};

Memory& memory() {
    static Memory memory;
    return memory;
}

std::filesystem::path file() { return host::configFolder() / memory().file; }

// The user is part of the section, so two users of one window keep separate values.
std::string section(const WindowState& window) { return qv::Session::current().user + " " + window.name; }

}  // namespace

void rememberIn(Label file) { memory().file = file; }

void forgetAfterwards(bool scripted) {
    Memory& m = memory();
    const std::lock_guard guard(m.lock);
    m.scripted = scripted;
    // Switching either way empties the map, so a scripted run starts without values of an earlier
    // one.
    m.values.clear();
}

std::string remembered(const WindowState& window, std::string_view what) {
    if (window.name.empty()) return {};
    Memory& m = memory();
    const std::lock_guard guard(m.lock);
    // A value not kept yet is entered as an empty string and answered so.
    if (m.scripted) return m.values[section(window) + "/" + std::string(what)];
    return host::Ini(file()).get(section(window), what);
}

void remember(const WindowState& window, std::string_view what, std::string_view value) {
    if (window.name.empty()) return;
    Memory& m = memory();
    const std::lock_guard guard(m.lock);
    if (m.scripted) {
        m.values[section(window) + "/" + std::string(what)] = value;
        return;
    }
    host::Ini ini(file());
    ini.set(section(window), what, value);
    ini.saveOrLog();
}

}  // namespace ui
