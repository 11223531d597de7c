/*
 * Takes one register through a day: opening, a cash sale, the closing and the deposit in the bank.
 * The steps feed each other: the notes and coins must be there before anything is counted, the
 * sale leaves the lines that the detail has to show, and the deposit comes after the closing. The
 * register is switched on in the station file and in `dct` beforehand, and `dct` gets its old
 * value back at the end.
 */
#include <stdexcept>
#include <utility>

#include "cash/rules/counts.h"
#include "cash/windows/denominations.h"
#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/menu/registry.h"
#include "data/tables/bancos.h"
#include "data/tables/cuentas.h"
#include "mainprog/frame.h"
#include "runtime/store/records.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;
using namespace shop::cash;

namespace {

// The value is the number of steps down from the first row of the list, so this order has to be
// the one in which the window shows the pieces.
enum Piece { twenty, ten, five, cent };

void expect(bool holds, const char* complaint) {
    if (!holds) throw std::runtime_error(complaint);
}

void followCash(bool yes) {
    host::Ini station = stationFile();
    station.set("Sistemas", "CONTROLFLUJOEFECTIVO", yes ? "1" : "0");
    expect(station.save(), "No se pudo escribir Quorvis.ini.");
}

void addMoneyAndBank() {
    for (const auto& [name, value] : {std::pair("Billete de 20", 20.0), std::pair("Billete de 10", 10.0),
                                      std::pair("Billete de 5", 5.0), std::pair("Moneda de 1 centavo", 0.01)}) {
        Denomination denomination;
        denomination.denominacion = name;
        denomination.valor = value;
        qv::insert(denomination);
    }
    Bancos ban;
    ban.codigo = "BN-DEP";
    ban.nombre = "Banco Norte, cuenta corriente";
    ban.cuentacon = "1.1.02.901";
    qv::insert(ban);
    Cuentas cue;
    cue.cuentacon = "1.1.01.901";
    cue.nombre = "Caja general";
    qv::insert(cue);
}

void count(User& u, Piece piece, int quantity) {
    u.press(key::Insert);
    u.press(key::Home);
    for (int i = 0; i < piece; ++i) u.press(key::Down);
    u.type("\n" + std::to_string(quantity) + "\n\n");
}

void openRegister(User& u, Album& album) {
    u.click("Datos generales");
    u.click("Abrir caja");
    for (const Piece piece : {twenty, ten, five, cent}) count(u, piece, 10);
    u.shot(album.next("caja-apertura"));
    u.press(key::Alt + 'A');
}

/** Two cans of paint cost 59.92 and are paid with five notes of 20. */
void sellForCash(User& u, Album& album) {
    u.press(key::F5);
    u.type("C-00012\n\n01\n7591001000017\n2\n\n");
    u.press(key::Up);
    u.press(key::Shift + key::Esc);
    u.type("\n100\n");
    // Enter is pressed until the cash window comes, eight times at most; without the limit, a
    // window that stays away would hang the tour.
    for (int field = 0; field < 8 && u.title() != "Entrada/Salida de efectivo"; ++field) u.type("\n");
    count(u, twenty, 5);
    u.press(key::Enter);
    // The change for 100.00 is 40.08: one 20, one 10, two 5 and eight coins of 0.01.
    for (const Piece piece : {twenty, ten}) count(u, piece, 1);
    count(u, five, 2);
    count(u, cent, 8);
    u.shot(album.next("caja-vuelto"));
    u.press(key::Enter);
    // Messages are answered and windows left with Esc until the menu is back, in six steps at
    // most.
    for (int step = 0; step < 6 && u.title() != "Menu Velmondo"; ++step) {
        if (u.message().empty())
            u.press(key::Esc);
        else
            u.answer("Sí");
    }
}

void findTheCashAgain(User& u, Album& album) {
    for (const char* item :
         {"Movimientos", "Ventas", "Impresión de facturas emitidas, espera y devoluciones", "Facturas"})
        u.click(item);
    u.press(key::End);
    u.press(key::Alt + 'T');
    // One line for the notes of 20 that came in, and four for the pieces given as change.
    expect(u.rows() == 5, "El detalle del efectivo no muestra lo que se contó.");
    u.shot(album.next("caja-detalle"));
    u.press(key::Esc);
    u.click("Salir");
}

void depositTheDay(User& u, Album& album) {
    u.press(key::F2);
    u.press(key::Enter);
    u.press(key::Alt + 'A');
    u.shot(album.next("caja-movimientos"));
    u.press(key::Alt + 'G');
    u.answer("Sí");
    u.type("\n\nBN-DEP\n004512\nVentas del día\n\n");
    u.press(key::Insert);
    // This account and the bank typed above come from `addMoneyAndBank`, which therefore has to
    // run first.
    u.type("1.1.01.901\n");
    u.press(key::Alt + 'A');
    u.press(key::Esc);
    u.shot(album.next("caja-deposito"));
    u.press(key::Enter);
    expect(u.value("Total depósito:") == "0.00" && u.title() == "Movimiento caja", "No se guardó el depósito.");
    u.press(key::Esc);
}

}  // namespace

void showCashRegister(Album& album) {
    const std::string user = glo->coduser.str();
    const bool usedRegister = std::exchange(dct->usacaja, true);
    followCash(true);
    addMoneyAndBank();
    play(mainprog::Main_Velmondo, [&](User& u) {
        openRegister(u, album);
        sellForCash(u, album);
        findTheCashAgain(u, album);
        u.press(key::F10);
    });
    // The opening is asked for before the register is closed, and the closing is taken to be the
    // event right after it. Ten of each piece make 350.10; with the sale of 59.92 the closing has
    // to make 410.02.
    const std::int32_t opening = openingOf(user);
    expect(AperturarCerrarCaja(user, "CIE"), "No se cerró la caja.");
    expect(totalOf(linesOfEvent(opening + 1)) - totalOf(linesOfEvent(opening)) == qv::Number::of("59.92"),
           "El cierre no es la apertura más la venta.");
    play([] { runAllowed("MOVIMIENTOCAJA_BRW"); }, [&](User& u) { depositTheDay(u, album); });
    followCash(false);
    dct->usacaja = usedRegister;
}
