/*
 * Runs the registered measurements in the order of their names, either all of them or those named
 * on the command line. Part objects fill the map during static initialization, and main() walks it
 * after moving the program to a temporary home. An exception prints its message and ends the
 * program with code 1, so later parts do not run.
 */
#include <algorithm>
#include <cstdio>
#include <map>
#include <span>
#include <string_view>

#include "runtime/error.h"
#include "runtime/host/folders.h"
#include "tests/bench/bench.h"
#include "tests/system/system.h"

namespace {

// A local static is built on the first call, so a Part in another source file can register before
// this file's own globals exist.
std::map<std::string, void (*)()>& parts() {
    static std::map<std::string, void (*)()> all;
    return all;
}

}  // namespace

namespace bench {

Part::Part(const char* name, void (*run)()) { parts()[name] = run; }

std::filesystem::path keptFolder;

// Sorts its own copy and takes the upper middle: four values give the third, none give 0.
double median(std::vector<double> values) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

// Two decimals are kept below 10: 9.5 prints as 9.50, 12.3 as 12.
void figure(const std::string& name, double value, const std::string& unit, const std::string& target) {
    std::printf("  %-60s %10.*f %-12s %s%s\n", name.c_str(), value < 10 ? 2 : 0, value, unit.c_str(),
                target.empty() ? "" : "target ", target.c_str());
    std::fflush(stdout);
}

}  // namespace bench

int main(int count, char** arguments) {
    tests::setVariable("QT_QPA_PLATFORM", "offscreen");  // the figures must not depend on a desktop
    // Settings of an earlier run would name a server that is gone.
    bench::keptFolder = host::cacheFolder();
    const tests::Folder home;
    host::useFolder(home.path);
    tests::setVariable("QUORVIS_HOME", home.path.string());  // for programs that a part starts
    const std::span<char*> wanted(arguments + 1, static_cast<std::size_t>(count - 1));
    for (const auto& [name, run] : parts()) {
        bool chosen = wanted.empty();
        for (const std::string_view part : wanted) chosen = chosen || part == name;
        if (!chosen) continue;
        std::printf("%s\n", name.c_str());
        try {
            run();
        } catch (const qv::Error& error) {
            std::printf("  %s (%s)\n", error.what(), error.detail.c_str());
            return 1;
        } catch (const std::exception& error) {
            std::printf("  %s\n", error.what());
            return 1;
        }
    }
}
