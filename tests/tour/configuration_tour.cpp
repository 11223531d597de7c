/*
 * Opens the parameters of the company and of the station from the main menu, takes pictures of
 * them and leaves both through Cancelar. Both windows are closed before F10 is pressed.
 */
#include "mainprog/frame.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;

void configurationTour(Album& album) {
    const auto open = [](User& u, const char* item) {
        for (const char* text : {"Datos generales", "Configuración", item}) u.click(text);
    };
    play(shop::mainprog::Main_Velmondo, [&](User& u) {
        open(u, "Parámetros generales");
        u.shot(album.next("empresa"));
        u.press(key::Alt + 'F');
        u.shot(album.next("empresa-mes-abierto"));
        u.click("Cancelar");
        open(u, "Parámetros de la estación");
        u.press(key::Alt + 'V');
        u.shot(album.next("estacion"));
        u.click("Cancelar");
        u.press(key::F10);
    });
}
