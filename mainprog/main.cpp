#include <iostream>
#include <string>
#include <vector>

#include "data/company/version.h"
#include "data/menu/menu.h"
#include "data/users/handoff.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "runtime/host/log.h"
#include "runtime/windows/home.h"

using namespace shop;
using namespace shop::mainprog;

namespace {

constexpr int refused = 2;

int refuse(const std::string& why) {
    host::log("VeltoQuorvis does not open: " + why);
    return refused;
}

int run(const std::vector<std::string>& arguments) {
    host::log("VeltoQuorvis " + programVersion());
    const qv::Verdict verdict = openProgram(arguments);
    if (verdict.refused()) return refuse(verdict.why());
    Main_Velmondo();
    return 0;
}

}  // namespace

/** The entry portal starts this program; by hand it opens nothing, but lists what menu rows still lack a procedure. */
int main(int count, char** arguments) {
    const std::vector<std::string> given(arguments + 1, arguments + count);
    startLibraries();
    registerFrame();
    ui::rememberIn("NexVelmondo.INI");
    int result = 0;
    if (given.size() == 1 && given[0] == "--menu")
        std::cout << rowsWithoutProcedure();
    else if (!fromPortal(given))
        result = refuse("the portal did not start it");
    else
        result = ui::program(1, arguments, [&] { return run(given); });
    endLibraries();  // the reports that they serve have ended by now
    return result;
}
