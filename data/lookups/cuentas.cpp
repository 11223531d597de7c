/*
 * Maintains the chart of accounts and lets other windows pick from it. The three lists share the
 * columns, orders and search that accounts sets up, and the form Cuentas_Frm. Cuentas_Brw leaves
 * the list its buttons, while the two that go through picksAndAdds hide those for changing and
 * deleting.
 */
#include "data/tables/cuentas.h"

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

bool Cuentas_Frm(Request request, Cuentas& cue) {
    Form w("Cuenta", request, cue);
    Control& code = w.entry("Cuenta Contable:", cue.cuentacon).needed("No se ha indicado el código de la cuenta");
    code.tip("Número Cuenta Contable");
    Control& name = w.entry("Descripción:", cue.nombre, "s40");
    name.needed("No se ha indicado la descripción de la cuenta").tip("Indique el Nombre");
    w.check("¿Maneja centro de costo?", cue.cc).tip("Maneja Centro de Costos");
    w.check("¿Maneja terceros?", cue.ter).tip("Maneja Terceros");
    // The account number identifies the row and may still be corrected, hence the message for a
    // number that is already taken.
    w.keyMayChange();
    w.taken("La cuenta indicada ya existe en el archivo.");
    w.inUse("Hay bancos o asientos con esta cuenta, no puede ser eliminada.");
    w.stays().leaves("&Salir");
    // The flag is set anew whenever the form is accepted, also for an existing account. Both paths
    // must be filled in: with only one of them the account takes no movements.
    w.save("&Aceptar", {}).accepted([&] {  // accounts of the accounting product take movements
        cue.mov = !glo->rutacontab.str().empty() && !glo->rutadatoscontab.str().empty();
    });
    return w.run();
}

// Runs the window at its end, so the callers hide their buttons before they call it.
static bool accounts(Browse& w, Cuentas& cue) {
    w.rows.column("Cuenta", cue.cuentacon);
    w.rows.column("CC", cue.cc).tick();
    w.rows.column("T", cue.ter).tick();
    w.rows.column("Nombre", cue.nombre, "s40");
    w.order("&1) Por cuenta", Cuentas::keycue01, "Buscar &cuenta:");
    w.order("&2) Por nombre", Cuentas::keycue02, "Buscar &nombre:");
    w.search(cue.nombre);
    return w.run();
}

bool Cuentas_Brw(Request request, Cuentas& cue) {
    Browse w("Cuentas contables", request, cue, {}, Cuentas_Frm);
    return accounts(w, cue);
}

// The name is handed in because two lists are built here, and each keeps the window name of its
// public function. Adding goes through the same form as in the full list.
static bool picksAndAdds(Label title, const char* name, Request request, Cuentas& cue) {
    Browse w(title, request, cue, {}, Cuentas_Frm, name);
    w.changeButton.hidden();
    w.deleteButton.hidden();
    return accounts(w, cue);
}

bool Cuentas_Bancos_Brw(Request request, Cuentas& cue) {
    return picksAndAdds("Cuentas contables", "Cuentas_Bancos_Brw", request, cue);
}
bool SelectCuentas(Request request, Cuentas& cue) { return picksAndAdds("Cuentas", "SelectCuentas", request, cue); }

}  // namespace shop
