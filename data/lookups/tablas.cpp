/*
 * Maintains tables of permitted values and lets other forms choose a table or one of its values. A
 * header row names the table and detail rows hold its values, tied by the table's code. The
 * maintenance window shows the values of one table at a time and changes table through the list of
 * headers; the value form relies on the caller to have put the table's code in the record.
 */
#include "data/lookups/lookups.h"
#include "data/tables/tabdetalle.h"
#include "data/tables/tabheader.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

/** Closed lists of values that a shop defines for the attributes of its products. Typed codes have four letters. */

bool UpdateTabHeader(Request request, TabHeader& hta) {
    Form w("Tabla adicional", request, hta);
    w.entry("&Código:", hta.codorgh, "s4").required();
    w.entry("&Descripción:", hta.descrip);
    w.inUse("Esta tabla tiene valores, no puede eliminarse.");
    return w.run();
}

bool SelectTabHeader(Request request, TabHeader& hta) {
    Browse w("Tablas para campos adicionales", request, hta, TabHeader::keyhta01, UpdateTabHeader);
    w.rows.column("Código", hta.codorgh);
    w.rows.column("Descripción", hta.descrip);
    w.locator();
    return w.run();
}

// Without a form there are no buttons to maintain the tables, which is why the locked field of the
// value form can use it.
bool SeleccionarTabla(Request request, TabHeader& hta) {
    Browse w("Tablas adicionales", request, hta, TabHeader::keyhta01);
    w.rows.column("Código", hta.codorgh);
    w.rows.column("Descripción", hta.descrip);
    w.locator();
    return w.run();
}

bool UpdateTabDetalle(Request request, TabDetalle& dta) {
    // A value cannot stand without its table, so the form does not even open. This happens when
    // adding before any table has been chosen.
    if (dta.codorgh.empty()) {
        message("No ha seleccionado la tabla.", Icon::warning, "Mensaje de Advertencia");
        return false;
    }
    TabHeader hta;
    Form w("Detalle de tabla adicional", request, dta);
    // Shown so that the user sees where the value goes, but locked: changing it would move the
    // value to another table.
    w.entry("Tabla:", dta.codorgh).lookup(hta, SeleccionarTabla).locked();
    w.entry("&Código detalle:", dta.codorgd, "s4").needed("No ha indicado el código.");
    w.entry("&Descripción:", dta.descrip);
    w.stays();
    return w.run();
}

void TablasAtributos() {
    TabHeader hta;
    TabDetalle dta;
    // The window shows this variable itself, so assigning to it below changes the text on screen.
    std::string table = "Busque la tabla con F2";
    Browse w("Detalle de tabla", Request::Change, dta, TabDetalle::keydta01, UpdateTabDetalle);
    // Compares with the live field of hta, so choosing another table changes the filter without
    // building the list again.
    w.rows.column("Código", dta.codorgd).only(dta.codorgh, hta.codorgh);
    w.rows.column("Descripción", dta.descrip);
    w.locator();
    w.text("Tabla:", table).wide();
    auto& other = w.command("Busca &Tabla", [&] {
        // When the choice is cancelled hta and the title stay as they were, and the restart shows
        // the same table again.
        if (SelectTabHeader(Request::Select, hta)) table = hta.codorgh + "  " + hta.descrip;
        w.rows.restart();
        w.focus(w.rows);
    });
    other.icon("search");
    // F2 presses the button instead of repeating its work, so both ways do the same.
    w.rows.on(key::F2, [&] { w.post(other); });
    w.run();
}

bool SeleccDetalleTabla(Request request, TabDetalle& dta) {
    // Copied first, since reading rows into dta overwrites the field that tells which table was
    // asked for.
    const std::string table = dta.codorgh;
    TabHeader hta;
    hta.codorgh = table;
    qv::get(hta);
    std::string title = table + "  " + hta.descrip;
    Browse w("Detalle de tablas", request, dta, TabDetalle::keydta01);
    w.rows.column("Código", dta.codorgd).only(dta.codorgh, table);
    w.text("Tabla:", title).wide();
    w.rows.column("Descripción", dta.descrip);
    w.locator();
    return w.run();
}

}  // namespace shop
