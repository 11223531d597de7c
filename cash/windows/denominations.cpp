/*
 * Maintains or picks denominations in one browse: Select gives it no form, so a row can only be
 * chosen, while another request gives it DenominacionUpdate, which edits or deletes the row held
 * in the shared record.
 */
#include "cash/windows/denominations.h"

#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::cash {

static bool DenominacionUpdate(Request request, Denomination& denomination) {
    Form w("Actualizando lista de denominaciones", request, denomination);
    w.entry("Denominación:", denomination.denominacion, "s40").tip("Denominación de billete o moneda");
    w.entry("Valor:", denomination.valor, "n-14.2").tip("Valor numérico de billete o moneda");
    w.asks("¿Desea borrar la denominación " + denomination.denominacion + "?");
    return w.run();
}

bool Denominacion(Request request, Denomination& denomination) {
    Browse w("Lista de denominaciones", request, denomination, Denomination::keyhcpre01,
             request == Request::Select ? nullptr : DenominacionUpdate);
    w.rows.column("DENOMINACIÓN", denomination.denominacion, "s40");
    w.rows.column("VALOR", denomination.valor, "n-14.2");
    // A picker has no form with which to add a first row, so its empty list names the window that
    // has one.
    if (request == Request::Select) w.rows.empty("Agregue los billetes y monedas en «Administrar denominaciones»");
    w.exitButton.caption("&Cerrar");
    return w.run();
}

}  // namespace shop::cash
