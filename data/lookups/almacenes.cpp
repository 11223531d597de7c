/*
 * Edits and picks warehouses through the Almacen record that the caller passes in. Almacen_Brw
 * opens Almacen_Frm for changes and also notes a selected warehouse in the session. The two
 * selection lists share selectWarehouse and leave the session alone, so their callers must use the
 * record.
 */
#include "data/lookups/almacenes.h"

#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/opacity.h"

using namespace ui;

namespace shop {

bool Almacen_Frm(Request request, Almacen& alm) {
    Form w("Almacén", request, alm);
    w.entry("Código:", alm.codigo);
    w.entry("Descripción:", alm.nombre, "s40").required();
    w.entry("Clase:", alm.clase);
    w.entry("Responsable:", alm.responsable);
    return w.run();
}

/** There are as many warehouses as products have stock fields: they are renamed, never added or deleted. */
bool Almacen_Brw(Request request, Almacen& alm) {
    Browse w("Almacenes", request, alm, Almacen::keyalm01, Almacen_Frm);
    w.rows.column("Código", alm.codigo).width(6);
    w.rows.column("Descripción", alm.nombre, "s40");
    w.rows.column("Clase", alm.clase);
    w.rows.column("Responsable", alm.responsable);
    w.insertButton.hidden();
    w.deleteButton.hidden();
    const bool done = w.run();
    // The session's warehouse changes only after a completed selection. Leaving the list, or
    // opening it for another request, keeps the former one.
    if (done && request == Request::Select) glo->deposito = alm.codigo;
    return done;
}

// The name comes from the caller, so that the two lists built here remain separate windows.
static bool selectWarehouse(const char* name, const char* title, double opacity, Request request, Almacen& alm) {
    // There is no form to edit with. The cast gives the null pointer the type of a form function,
    // which a bare nullptr does not have.
    Browse w(title, request, alm, Almacen::keyalm01, static_cast<bool (*)(Request, Almacen&)>(nullptr), name);
    w.rows.column("Código", alm.codigo).width(6);
    w.rows.column("Descripción", alm.nombre, "s40");
    setOpacity(w, opacity);
    return w.run();
}

bool SelectDepostio(Request request, Almacen& alm) {
    return selectWarehouse("SelectDepostio", "Almacenes o depósitos", 100, request, alm);
}

bool SelectDepostio_CARDES(Request request, Almacen& alm) {
    return selectWarehouse("SelectDepostio_CARDES", "Almacenes", 90, request, alm);
}

}  // namespace shop
