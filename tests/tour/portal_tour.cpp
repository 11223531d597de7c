/*
 * Starts the portal, signs in as the first user and visits its panels. The main window opens only
 * if the station was prepared and the sign-in succeeded, which the scripted user brings about with
 * the steps in the second function. The address for messages is saved in the station file before
 * the portal starts.
 */
#include "data/users/passwords.h"
#include "portal/portal.h"
#include "runtime/error.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;
using namespace shop::portal;

namespace {

void panels(User& u, Album& album) {
    u.click("Agenda");
    u.click("Agregar");
    u.type("Llamar al contador por la declaración");
    u.click("Aceptar");
    u.shot(album.next("agenda"));
    u.press(key::Esc);
    u.click("Contactos");
    u.click("Agregar");
    u.type("Marta Quintero\tDistribuidora del Istmo\t6612-0045");
    u.click("Aceptar");
    u.shot(album.next("contactos"));
    u.press(key::Esc);
    u.click("SMS");
    // The first Tab passes over a field; the message is typed, pictured and then left with Esc.
    u.type("\t5550123\tSu pedido está listo");
    u.shot(album.next("mensaje"));
    u.press(key::Esc);
}

}  // namespace

int portalTour(Album& album) {
    host::Ini station(host::programFolder() / "Quorvis.ini");
    station.set("Sistemas", "ServidorSMS", "http://127.0.0.1/");  // so that its panel is there; nothing is sent
    if (!station.save()) throw qv::Error("No se pudo escribir Quorvis.ini.");
    play(
        [] {
            Portal portal;
            if (prepareStation() && signIn(portal)) Main_Velmondo(portal);
        },
        [&](User& u) {
            u.type("P");
            u.shot(album.next("primer-inicio"));
            u.click("Aceptar");
            u.shot(album.next("entrada"));
            // Asked for while the entry window waits, so the tour needs no password of its own.
            const FirstUser first = firstUser();
            u.type(first.code + "\n" + first.password + "\n\n");
            u.answer("Aceptar");  // the first password should go
            u.click("Cancelar");
            u.shot(album.next("portal"));
            panels(u, album);
            u.click("Salir");
            u.answer("Sí");
        });
    return 0;
}
