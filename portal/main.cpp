#include <string_view>

#include "portal/portal.h"
#include "portal/tour.h"
#include "runtime/host/desktop.h"
#include "runtime/windows/extras.h"
#include "runtime/windows/home.h"

int main(int count, char** arguments) {
    if (count > 2 && std::string_view(arguments[1]) == "--tour") return tour(arguments, arguments[2]);
    ui::rememberIn("Quorvis_Ulk.INI");
    return ui::program(1, arguments, [] {
        if (!host::onlyCopy()) {
            ui::message("Quorvis ya está abierto en este equipo.", ui::Icon::info, "Mensaje al usuario");
            ui::showRunningCopy();
            return 1;
        }
        Portal portal;
        if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
        return 0;
    });
}
