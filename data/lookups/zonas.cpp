/*
 * Maintains the zones in two ways: through a separate form, or by typing into the cells of the
 * list. Both public lists run browseZones, which gives the window a function in place of a plain
 * form. When typing in place, that function stores a blank row or marks the highlighted one as
 * open, and then the buttons lead into its cell. After the window closes, blank rows that never
 * got a name are removed.
 */
#include "data/lookups/lookups.h"

#include <vector>

#include "data/tables/zonas.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop {

bool Update_Zonas(Request request, Zonas& zon) {
    Form w("Datos zona", request, zon);
    w.entry("Códi&go:", zon.codzon).required().tip("Código");
    w.entry("&Nombre:", zon.nombre, "s40").tip("Indique el Nombre");
    return w.run();
}

namespace {

/** A row has to exist before it can be typed into, so a new zone begins with the first number that is free. */
void insertBlankZone(Zonas& zon) {
    for (int number = 1;; ++number) {
        // A zone that is found fills the record, so it is cleared for each number; otherwise the
        // new row would take over that zone's name. With 01 to 03 stored, the loop stops at 04.
        zon.clear();
        zon.codzon = (number < 10 ? "0" : "") + std::to_string(number);
        if (!qv::get(zon)) return qv::insert(zon);
    }
}

bool browseZones(Request request, Zonas& zon, bool inPlace, const char* name) {
    std::vector<Zonas> added;
    std::int64_t typedRow = 0;  // only "Agregar" and "Modificar" open a row for typing
    const auto form = [&](Request wanted, Zonas& row) {
        // Deleting goes through the ordinary form in both kinds of list, since there is nothing to
        // type.
        if (!inPlace || wanted == Request::Delete) return Update_Zonas(wanted, row);
        if (wanted == Request::Insert) {
            insertBlankZone(row);
            added.push_back(row);
        }
        typedRow = row.rid;
        return true;
    };
    Browse w("Zonas", request, zon, Zonas::keyzon01, form, name);
    w.rows.column("Código", zon.codzon);
    if (inPlace) w.rows.inPlace();
    w.rows.column("Nombre", zon.nombre, "s40");
    // Once this has run no row is open, and the cells refuse typing until a button opens one
    // again.
    if (inPlace) w.rows.inPlace([&] { typedRow = 0; });
    Control& locator = w.locator().tip("Código de zona");
    if (inPlace) {
        w.rows.typesInto(locator);
        enterGoesAcross(w.rows);
        cellRefusal(w.rows, [&] {
            const char* how = may::maintainFiles() ? "Pulse Modificar para cambiar la zona."
                                                   : "Ud. no está autorizado para cambiar las zonas.";
            // An empty answer lets the user type. It is given only for the row that a button has
            // opened; any other row gets a reason.
            return std::string(zon.rid == typedRow ? "" : how);
        });
        for (Control* button : {&w.insertButton, &w.changeButton}) button->accepted([&] { typeIntoRow(w.rows); });
    }
    const bool chosen = w.run();
    // The copies still hold the empty name from when they were added, so each is read again before
    // it is judged. A blank zone that the caller has just chosen is kept.
    for (Zonas& blank : added)  // those that were never given a name
        if (qv::reread(blank) && blank.nombre.empty() &&
            !(request == Request::Select && chosen && blank.rid == zon.rid))
            qv::remove(blank);
    return chosen;
}

}  // namespace

bool Zonas_Brw(Request request, Zonas& zon) { return browseZones(request, zon, false, "Zonas_Brw"); }
bool Zonas_CxC_Brw(Request request, Zonas& zon) { return browseZones(request, zon, true, "Zonas_CxC_Brw"); }

}  // namespace shop
