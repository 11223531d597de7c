/*
 * Starts the portal: any argument ends it with 2, and a second copy brings the running one forward
 * and ends with 1. Otherwise the station is prepared before the sign-in, which needs the open
 * database. Giving up in either still ends with 0.
 */
#include <iostream>

#include "data/company/version.h"
#include "portal/portal.h"
#include "runtime/host/desktop.h"
#include "runtime/host/log.h"
#include "runtime/windows/home.h"
#include "runtime/windows/tray.h"

using namespace shop;
using namespace shop::portal;

int main(int count, char** arguments) {
    if (count > 1) {
        std::cerr << "This program takes no arguments.\n";
        return 2;
    }
    ui::rememberIn("Quorvis_Ulk.INI");
    return ui::program(1, arguments, [] {
        if (!host::onlyCopy()) {
            ui::message("Quorvis ya está abierto en este equipo.", ui::Icon::info, "Mensaje al usuario");
            ui::showRunningCopy();
            return 1;
        }
        host::log("Quorvis_Ulk " + programVersion());
        Portal portal;
        if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
        return 0;
    });
}
