/*
 * Keeps the three levels of geographic regions and lets other forms choose one. The maintenance
 * window shows the levels side by side, each list bound to a record whose parent name is tied to
 * the row chosen in the list before it. All changes go through one form template, and the three
 * pickers end in one shared function. The captions of the levels come from the company's record,
 * so they are read anew each time a window opens.
 */
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

/** The company names the levels, as captions with their colon. */
std::string named(const qv::TextField& name, const char* otherwise) {
    const std::string& caption = name.str();
    // Cuts the colons and blanks at the end: of "Estado: " the last other character is at 5, so 6
    // characters remain, "Estado". A caption of nothing but colons and blanks finds none; npos + 1
    // wraps to 0, the word is empty and the default is used.
    const std::string word = caption.substr(0, caption.find_last_not_of(": ") + 1);
    return word.empty() ? otherwise : word;
}
std::string level1() { return named(dct->nomdetdir1, "Región 1"); }
std::string level2() { return named(dct->nomdetdir2, "Región 2"); }
std::string level3() { return named(dct->nomdetdir3, "Región 3"); }

template <class Row>
bool region(Request request, Row& row, qv::Variable name, const std::string& level) {
    // The reserved row is stored by name in other records, such as new suppliers, so it must keep
    // its name. An insertion is let through whatever the record holds on entry.
    if (request != Request::Insert && name.read().text == noRegion) {
        message("Esta región es la de quienes no tienen ninguna, no puede cambiarse.");
        return false;
    }
    Form w("Mantenimiento región", request, row, "Update_Regiones");
    w.entry(level + ":", name).required();
    // The lower level refers to its parent by this name; there is no separate code.
    w.keyMayChange();
    w.inUse("Otras regiones pertenecen a esta, no puede ser eliminada.");
    w.asks("¿Desea borrar " + name.read().text + "?");
    w.stays();
    return w.run();
}

/** Adds one of the three lists of regions with its buttons. */
template <class Row>
List& addRegions(Window& w, Row& row, qv::Variable name, const std::string& level, bool (*form)(Request, Row&),
                 Hook<bool()> parent) {
    w.column();
    w.group();
    List& rows = w.list(row);
    rows.column(level, name).width(22);  // the three fit on a small screen
    rows.rows(11);
    const auto button = [&](const char* caption, Request request) -> Control& {
        // Runs long after this function has returned, so it copies the form and the request. The
        // list and the record are held by reference because they belong to the caller's window and
        // must be the live ones.
        const auto pressed = [&rows, &row, form, request] {
            edit(rows, row, request, [&](Request wanted) { return form(wanted, row); });
        };
        return w.button(caption, pressed);
    };
    // Only adding depends on the parent: without a row above, a new region would have nothing to
    // belong to.
    auto& add = button("Agregar", Request::Insert).icon("plus").wide().enableIf(std::move(parent));
    auto& change = button("Modificar", Request::Change).icon("pencil").wide();
    maintain(rows, add, change, button("Borrar", Request::Delete).icon("trash-2").wide().beside());
    return rows;
}

/** A new shop has only the region of those who have none, so the list tells where the others are added. */
bool pick(Browse& w, qv::Variable name) {
    w.rows.column("Nombre", name);
    // With one row named "Perú" the hint stays hidden; with the reserved row alone it shows.
    w.text("Se agregan en Datos generales, Configuración, «Clasificadores de regiones geográficas».")
        .tone(Tone::muted)
        .size(300)
        .wide()
        .showIf([&w, name] { return w.rows.count() < 2 && (name.empty() || name.read().text == noRegion); });
    w.exitButton.caption("&Cerrar");
    return w.run();
}

}  // namespace

bool Update_Regiones1(Request request, EntidadGeo1& eng1) { return region(request, eng1, eng1.nombreegeo1, level1()); }
bool Update_Regiones2(Request request, EntidadGeo2& eng2) { return region(request, eng2, eng2.nombreegeo2, level2()); }
bool Update_Regiones3(Request request, EntidadGeo3& eng3) { return region(request, eng3, eng3.nombreegeo3, level3()); }

void Regiones_Geograficas_Brw() {
    EntidadGeo1 eng1;
    EntidadGeo2 eng2;
    EntidadGeo3 eng3;
    Window w("Entidades geográficas");
    List& first = addRegions(w, eng1, eng1.nombreegeo1, level1(), Update_Regiones1, [] { return true; });
    List& second = addRegions(w, eng2, eng2.nombreegeo2, level2(), Update_Regiones2, [&first] { return first.any(); });
    List& third = addRegions(w, eng3, eng3.nombreegeo3, level3(), Update_Regiones3, [&second] { return second.any(); });
    // Both sides are live fields: moving in the first list changes what the second shows, and
    // through it the third. The filter also gives new rows their parent.
    second.only(eng2.nombreegeo1, eng1.nombreegeo1);
    third.only(eng3.nombreegeo2, eng2.nombreegeo2);
    w.cancel("&Cerrar");
    w.run();
}

bool SelectRegion1_Brw(Request request, EntidadGeo1& eng1) {
    Browse w(level1(), request, eng1, EntidadGeo1::keyeng101);
    return pick(w, eng1.nombreegeo1);
}

bool SelectRegion2_Brw(Request request, EntidadGeo2& eng2) {
    Browse w(level2() + " de " + level1(), request, eng2, EntidadGeo2::keyeng201);
    // The parent is copied before the list starts, because eng2 is also the record that the rows
    // are read into.
    w.rows.only(eng2.nombreegeo1, std::string(eng2.nombreegeo1));
    return pick(w, eng2.nombreegeo2);
}

bool SelectRegion3_Brw(Request request, EntidadGeo3& eng3) {
    Browse w(level3() + " de " + level2(), request, eng3, EntidadGeo3::keyeng301);
    w.rows.only(eng3.nombreegeo2, std::string(eng3.nombreegeo2));
    return pick(w, eng3.nombreegeo3);
}

}  // namespace shop
