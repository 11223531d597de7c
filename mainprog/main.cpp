#include <iostream>
#include <optional>
#include <string>
#include <vector>

#include "data/menu/menu.h"
#include "data/users/handoff.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "mainprog/tour.h"
#include "runtime/host/log.h"
#include "runtime/windows/window.h"

namespace {

constexpr int refused = 2;

int refuse(const std::string& why) {
    host::log("VeltoQuorvis does not open: " + why);
    return refused;
}

int run(const std::vector<std::string>& arguments) {
    std::optional<ui::Wait> starting("Un momento por favor ....iniciando sistema...");
    startLibraries();
    registerFrame();
    const std::string problem = openProgram(arguments);
    starting.reset();
    if (problem.empty()) Main_Velmondo();
    endLibraries();
    return problem.empty() ? 0 : refuse(problem);
}

}  // namespace

/** The entry portal starts this program; by hand it opens nothing, but lists what menu rows still lack a procedure. */
int main(int count, char** arguments) {
    const std::vector<std::string> given(arguments + 1, arguments + count);
    if (given.size() == 1 && given[0] == "--menu") {
        startLibraries();
        registerFrame();
        std::cout << rowsWithoutProcedure();
        return 0;
    }
    if (given.size() == 2 && given[0] == "--tour") return tour(arguments, given[1]);
    if (!fromPortal(given)) return refuse("the portal did not start it");
    return ui::program(1, arguments, [&] { return run(given); });
}
