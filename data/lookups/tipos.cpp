/*
 * Builds the lists and forms for types of trade, returns, operations, transactions and currencies.
 * Each list is a Browse tied to the caller's record: its columns show fields of that record, and a
 * choice is handed back in it. A list that is given a form can also maintain its rows through it,
 * and one without a form only shows or picks them. The lists of returns and operations get their
 * form only if the user may configure.
 */
#include "data/lookups/lookups.h"
#include "data/tables/operaciones.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/tiposdevolucion.h"
#include "data/tables/tiposmoneda.h"
#include "data/tables/tiptran.h"
#include "data/users/permissions.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

/** Short lists that classify parties and documents. */

/** Those of documents belong to the configuration: without access to it one only picks. */
template <class Row>
static auto maintainedWith(bool (*form)(Request, Row&)) {
    // The right is asked each time a list is opened. Without it the list gets a null form, and
    // opens all the same.
    return may::configure() ? form : nullptr;
}

bool TiposComercio_Form(Request request, TiposComercio& tipc) {
    Form w("Tipo comercio", request, tipc);
    w.entry("Tipo comercio:", tipc.tipocomercio).required().tip("Tipo Comercio");
    w.check("¿Usa descripción separada (Nombres-Apellidos)?", tipc.tipodescrip)
        .tip("Descripción normal, o separada en nombres y apellidos");
    // The key of a stored row is normally fixed in a form. Here the text of the type is the only
    // entry, so it is left open to correction.
    w.keyMayChange();
    return w.run();
}

bool TiposComercio_Brw(Request request, TiposComercio& tipc) {
    Browse w("Tipo comercio", request, tipc, TiposComercio::keytipc01, TiposComercio_Form);
    w.rows.column("Tipo", tipc.tipocomercio);
    w.rows.column("Descripción separada", tipc.tipodescrip).tick();
    w.exitButton.caption("&Cerrar");
    return w.run();
}

static constexpr const char* withoutInvoice = "SINFACTURA";  // returns of what no invoice of ours sold

bool Update_TiposDevolucion(Request request, TiposDevolucion& dev) {
    Form w("Tipos devolución", request, dev);
    w.entry("Código:", dev.coddev).required();
    w.entry("Descripción:", dev.nombre, "s40");
    // The function answers with the reason why a row must stay, or with an empty text if it may be
    // deleted. Only SINFACTURA gets a reason.
    w.keeps(
        [&] { return dev.coddev == withoutInvoice ? "Este código es de uso restringido, no puede eliminarse" : ""; });
    return w.run();
}

bool TiposDevolucion_Brw(Request request, TiposDevolucion& dev) {
    Browse w("Tipos devolución", request, dev, TiposDevolucion::keydev01, maintainedWith(Update_TiposDevolucion));
    w.rows.column("Código", dev.coddev);
    w.rows.column("Descripción", dev.nombre, "s40");
    // The condition reads CODDEV <> 'SINFACTURA', so the reserved row is not offered here. The
    // form guards it as well, for callers that reach it without this list.
    w.rows.where("reservado", "CODDEV <> '" + std::string(withoutInvoice) + "'");
    w.locator();
    w.alwaysSelects();
    return w.run();
}

bool Upd_Operaciones(Request request, Operaciones& ope) {
    Form w("Clasificador (tipo operación)", request, ope);
    w.entry("Clasificador de documento:", ope.operaciones).required();
    return w.run();
}

bool Tipos_Operaciones(Request request, Operaciones& ope) {
    Browse w("Tipos operación", request, ope, Operaciones::keyoper01, maintainedWith(Upd_Operaciones));
    w.rows.column("Clasificador de documento", ope.operaciones);
    w.locator();
    w.changeButton.hidden();  // documents carry its text
    w.deleteButton.caption("&Eliminar");
    w.exitButton.caption("&Cerrar");
    return w.run();
}

bool TipTran_Brw(Request request, TipTran& tip) {
    Browse w("Tipos transacción", request, tip);
    w.rows.column("Código", tip.tiptran);
    w.rows.column("Descripción", tip.nombre, "s40");
    w.locator().tip("Indique el tipo de transacción a buscar.");
    // Both orders sort by the same key and differ in their condition: the first tab shows the rows
    // with TIPDOC 1 and the second those with TIPDOC 2.
    w.order("&1) Primarios", TipTran::keytip01, "&Buscar:", "TIPDOC = 1");
    w.order("&2) Secundarios", TipTran::keytip01, "&Buscar:", "TIPDOC = 2");
    return w.run();
}

bool UpdateTiposMoneda(Request request, TiposMoneda& tmo) {
    Form w("Moneda", request, tmo);
    w.titles("Incluyendo Tipos de Moneda", "Modificando Tipos de Moneda");
    w.entry("Signo Monetario:", tmo.codigo).required();
    w.entry("Factor de Cambio:", tmo.factorcambio);
    w.stays();
    return w.run();
}

// Adds the columns shared by both currency lists and then runs the window, so a caller has to
// finish its own settings first.
static bool currencies(Browse& w, TiposMoneda& tmo) {
    w.rows.column("Signo Monetario", tmo.codigo);
    w.rows.column("Factor de Cambio", tmo.factorcambio, "n-17.2");
    w.locator();
    return w.run();
}

bool TiposMoneda_Brw(Request request, TiposMoneda& tmo) {
    Browse w("Tipos moneda", request, tmo, TiposMoneda::keytmo01, UpdateTiposMoneda);
    return currencies(w, tmo);
}

// Shows the currencies without a form. The record is local and the result is dropped, so nothing
// reaches the caller.
void CambioMoneda() {
    TiposMoneda tmo;
    Browse w("Tipo moneda", Request::View, tmo, TiposMoneda::keytmo01);
    currencies(w, tmo);
}

}  // namespace shop
