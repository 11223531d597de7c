/*
 * Walks a scripted user through a first start and saves a numbered picture at each stage. tour()
 * gives the program a folder and a station file, then runs the portal with the script as its user;
 * panels() does the part between the portal's first picture and the exit. The settings must be
 * saved before the portal is built, or the SMS card would be missing.
 */
#include "portal/tour.h"

#include <filesystem>

#include "data/users/passwords.h"
#include "portal/portal.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/windows/driver.h"

using namespace ui;

namespace {

// Each panel is left with Esc, which brings the cards back; the next card can be clicked only
// then.
template <class Picture>
void panels(User& u, const Picture& picture) {
    u.click("Agenda");
    u.click("Agregar");
    u.type("Llamar al contador por la declaración");
    u.click("Aceptar");
    u.shot(picture("4-agenda.png"));
    u.press(key::Esc);
    u.click("Contactos");
    u.click("Agregar");
    u.type("Marta Quintero\tDistribuidora del Istmo\t6612-0045\n");
    u.shot(picture("5-contactos.png"));
    u.press(key::Esc);
    u.click("SMS");
    u.type("\t5550123\tSu pedido está listo");
    u.shot(picture("5-mensaje.png"));
    u.press(key::Esc);
}

}  // namespace

int tour(char** arguments, const std::string& folder) {
    // Made absolute at once, so a later change of the current directory does not move the
    // pictures.
    const auto picture = [place = std::filesystem::absolute(folder)](const char* name) {
        return (place / name).string();
    };
    // Comes before the station file's path is asked for, so that both settings and data stay in
    // the tour's folder.
    host::useFolder(std::filesystem::path(folder) / "datos");
    host::Ini station(host::programFolder() / "Quorvis.ini");
    station.set("Sistemas", "ServidorSMS", "http://127.0.0.1/");  // so that its panel is there; nothing is sent
    station.save();
    return program(1, arguments, [&] {
        play(
            [] {
                Portal portal;
                if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
            },
            [&](User& u) {
                u.type("P");
                u.shot(picture("1-primer-inicio.png"));
                u.click("Aceptar");
                u.shot(picture("2-entrada.png"));
                const FirstUser first = firstUser();
                u.type(first.code + "\n" + first.password + "\n\n");
                u.answer("Aceptar");  // the first password should go
                u.click("Cancelar");
                u.shot(picture("3-portal.png"));
                panels(u, picture);
                u.click("Salir");
                u.answer("Sí");
            });
        return 0;
    });
}
