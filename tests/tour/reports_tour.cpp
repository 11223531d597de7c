/*
 * Plays a user who opens the daily sales report from the menu, accepts the output and date windows
 * as proposed, and returns to the main menu to leave.
 */
#include "mainprog/frame.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;

void showReports(Album& album) {
    play(shop::mainprog::Main_Velmondo, [&](User& u) {
        u.click("Reportes");
        u.click("Ventas - CxC - Movimientos");
        u.shot(album.next("menu-reportes"));
        u.click("Ventas por día");
        u.other("Ventas por día");
        u.click("Aceptar");  // of the output window, which proposes the preview
        u.other("Seleccionar fechas");
        u.shot(album.next("reporte-fechas"));
        u.click("Aceptar");
        // The same title as the output window had, now on the report itself.
        u.other("Ventas por día");
        u.shot(album.next("reporte-ventas"));
        u.press(key::Esc);
        u.other("Menu Velmondo");
        u.press(key::F10);
    });
}
