#include <string_view>

#include "portal/portal.h"
#include "portal/tour.h"
#include "runtime/windows/home.h"

int main(int count, char** arguments) {
    if (count > 2 && std::string_view(arguments[1]) == "--tour") return tour(arguments, arguments[2]);
    ui::rememberIn("Quorvis_Ulk.INI");
    return ui::program(1, arguments, [] {
        Portal portal;
        if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
        return 0;
    });
}
