/*
 * Sets the accounts for the bookkeeping, posts the sales of one day and looks at the voucher file
 * that comes out. The folder is made first and its name typed into the parameters without a path;
 * the check at the end expects the file below the program's folder. `dct->fechaproceso` gives both
 * the day that is posted and the name of that file.
 */
#include <filesystem>
#include <stdexcept>

#include "data/company/company.h"
#include "mainprog/frame.h"
#include "posting/rules/voucher_file.h"
#include "runtime/host/folders.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;

namespace {

void open(User& u, const char* item) {
    u.click("Contabilizar");
    u.click(item);
}

void setAccounts(User& u, Album& album, const std::string& folder) {
    open(u, "Parámetros generales de consolidación");
    u.type("\n" + folder + "\n" + folder + "\n \n1.1.03.001\n");
    u.shot(album.next("contabilidad-parametros"));
    u.press(key::Alt + 'V');
    u.type("2.1.04.001\nFISCO\n4.1.09.001\n4.1.08.001\n1.1.01.901\n1.1.05.001\n");
    u.press(key::Alt + 'I');
    // The last account has no Enter, so the picture is taken with its field still open.
    u.type("4.1.01.001\n4.1.01.002\n5.1.01.001\n1.1.04.001\n4.2.01.001\n4.2.01.002\n5.2.01.001");
    u.shot(album.next("contabilidad-cuentas"));
    u.press(key::Alt + 'A');
    open(u, "Cuentas contables y terceros - Clientes");
    u.press(key::Enter);
    // Gives one customer an account other than the general 1.1.03.001.
    u.type("1.1.03.002\nT-0001\n\n");
    u.shot(album.next("contabilidad-clientes"));
    u.click("Salir");
}

void postTheDay(User& u, Album& album) {
    const std::string day = qv::show(dct->fechaproceso, "d06");
    open(u, "Consolidar");
    // The same day is typed as both ends of the period.
    u.type(day + "\n" + day + "\n");
    u.click("Ventas");
    u.shot(album.next("contabilidad-consolidar"));
    u.press(key::Alt + 'A');
    if (!u.message().starts_with("Se ha generado"))
        throw std::runtime_error("No se contabilizaron las ventas del día.");
    u.shot(album.next("contabilidad-resultado"));
    u.answer("Aceptar");
}

}  // namespace

void showPosting(Album& album) {
    const std::filesystem::path folder = host::programFolder() / "Contabilidad";
    std::filesystem::create_directories(folder);
    play(mainprog::Main_Velmondo, [&](User& u) {
        setAccounts(u, album, "Contabilidad");
        postTheDay(u, album);
        u.press(key::F10);
    });
    // `is_empty` is true for a file of zero bytes and throws when there is no file, so either case
    // ends the tour.
    if (std::filesystem::is_empty(folder / posting::voucherFileName(dct->fechaproceso)))
        throw std::runtime_error("El archivo de comprobantes está vacío.");
}
