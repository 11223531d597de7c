/*
 * Plays a scripted user through the main window and saves a picture at each stop. The data folder
 * is chosen before the program starts, then the shop is opened and its procedures are registered,
 * because the windows need both. The same window is played twice, first with the first user's
 * rights and then with those of a cashier who is made from that user. An exception ends the tour
 * early, as when the shop does not open or has no user.
 */
#include "mainprog/tour.h"

#include <filesystem>
#include <stdexcept>

#include "data/tables/open.h"
#include "data/tables/secusuml.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/windows/driver.h"

using namespace ui;

namespace {

// With no search value set, the first record in key order is taken, so the tour depends on no
// particular user code.
SecUsuML firstUser() {
    SecUsuML sec;
    if (!qv::first(sec, SecUsuML::keysec01)) throw std::runtime_error("La base de datos no tiene usuarios.");
    return sec;
}

/** Who only sells. */
SecUsuML cashier(const SecUsuML& boss) {
    // A cashier left by an earlier tour is returned as stored. Only a new copy has rights taken
    // away, and it is read back before the update so that the copied fields are kept.
    SecUsuML sec;
    if (findUser("ANAQ", sec)) return sec;
    copyUser(boss, "ANAQ");
    findUser("ANAQ", sec);
    sec.descrip = "Ana Quintero";
    sec.accarc = sec.accecie = sec.accconsolidar = sec.accproveedores = sec.accbancos = sec.accaju = false;
    qv::update(sec);
    return sec;
}

// Codes run from 02 to 10, padded to two digits: "Centro" gets "02" and "Herrera" "10". The tab in
// the typed text moves from the code to the name.
void addZones(User& u) {
    int code = 2;
    for (const char* name : {"Centro", "Norte", "Sur", "Este", "Oeste", "Colón", "Chiriquí", "Coclé", "Herrera"}) {
        u.click("Agregar");
        u.type((code < 10 ? "0" : "") + std::to_string(code) + "\t" + name);
        ++code;
        u.click("Aceptar");
    }
}

}  // namespace

int tour(char** arguments, const std::string& folder) {
    // Made absolute at once, so a later change of working directory does not move the pictures.
    const auto picture = [place = std::filesystem::absolute(folder)](const char* name) {
        return (place / name).string();
    };
    host::useFolder(std::filesystem::path(folder) / "datos");
    return program(1, arguments, [&] {
        if (const Opened opened = openShop(qv::Session::current()); !opened) throw std::runtime_error(opened.message);
        startLibraries();
        registerFrame();
        prepareWork();
        const SecUsuML boss = firstUser();
        CargarPermisosUsuario(boss);
        play(Main_Velmondo, [&](User& u) {
            u.shot(picture("5-marco-administrador.png"));
            u.click("Datos generales");
            u.shot(picture("6-menu.png"));
            u.click("Zonas");
            addZones(u);
            u.shot(picture("7-lista.png"));
            u.click("Modificar");
            u.shot(picture("8-formulario.png"));
            u.press(key::Esc);
            u.click("Salir");
            u.press(key::F10);
        });
        // The rights must be replaced before the window is played again, or the cashier's picture
        // would show the first user's.
        CargarPermisosUsuario(cashier(boss));
        play(Main_Velmondo, [&](User& u) {
            u.shot(picture("9-marco-cajera.png"));
            u.press(key::F10);
        });
        endLibraries();
        return 0;
    });
}
