/*
 * Maintains third parties and cost centres and lets the user pick them, with the caller's record
 * carrying the row in and out. The lists pass their form to Browse, so a row can be edited from
 * the list, and both lists of third parties share one form.
 */
#include "data/tables/beneficiarios.h"

#include "data/lookups/lookups.h"
#include "data/tables/centroscostos.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

/** The lists and forms of the third parties and cost centres that accounting lines name. */

bool Beneficiarios_Update(Request request, Beneficiarios& ben) {
    Form w("Beneficiarios", request, ben);
    w.entry("Nombre:", ben.nombre, "s60").required();
    w.entry("Código (Doc. identificador):", ben.codben, "s24");
    w.asksToLeave();
    return w.run();
}

bool Beneficiarios_Brw(Request request, Beneficiarios& ben) {
    // No key is fixed here, because the two orders below bring their own.
    Browse w("Beneficiarios", request, ben, {}, Beneficiarios_Update);
    w.rows.column("Nombre", ben.nombre, "s60");
    w.rows.column("Código-Rif-C.I.", ben.codben, "s24");
    w.order("&1) Por nombre", Beneficiarios::keyben01);
    w.order("&2) Por código", Beneficiarios::keyben02);
    return w.run();
}

bool SelecBeneficiario(Request request, Beneficiarios& ben) {
    Browse w("Beneficiarios", request, ben, Beneficiarios::keyben01, Beneficiarios_Update);
    w.rows.column("Nombre beneficiario", ben.nombre, "s60");
    // The search starts from the name already in the record, so a caller can fill it in beforehand
    // to look for that text.
    w.search(ben.nombre, "Indique la descripción a buscar.", ben.nombre.str());
    return w.run();
}

bool CentrosCosto_FRM(Request request, CentrosCostos& cen) {
    Form w("Centro de costos", request, cen);
    w.entry("Nombre Centro Costo:", cen.centrocosto).required();
    // The name is the one field of this form, so correcting it means changing what identifies the
    // row.
    w.keyMayChange();
    w.stays().leaves("&Salir");
    return w.run();
}

bool CentrosCosto_Brw(Request request, CentrosCostos& cen) {
    Browse w("Centros de costo para consumos internos", request, cen, CentrosCostos::keycen01, CentrosCosto_FRM);
    w.rows.column("Nombre Centro Costo", cen.centrocosto);
    w.locator();
    return w.run();
}

}  // namespace shop
