#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "runtime/windows/browse.h"

using namespace ui;

/** The company names the three levels; their lists and forms carry these names. */

bool SelecDepartamentos(Request request, DepartML& dep) {
    Browse w(dct->nomcat1, request, dep, DepartML::keydep01);
    w.rows.column("Código", dep.codigo);
    w.rows.column("Descripción", dep.nombre, "s40");
    w.search(dep.nombre);
    return w.run();
}

bool SelecGrupos(Request request, Grupos& gru) {
    Browse w(dct->nomcat2, request, gru, Grupos::keygru01);
    w.rows.column("Grupos", gru.grupoinv);
    w.search(gru.grupoinv);
    return w.run();
}

bool SelecLineas(Request request, Lineas& lin) {
    Browse w(dct->nomcat3, request, lin, Lineas::keylin01);
    w.rows.column("Líneas", lin.lineainv);
    w.search(lin.lineainv);
    return w.run();
}

bool ArbolCategorias_FRM2(Request request, DepartML& dep) {
    if (!dct->cat1) return false;  // the company does not use this level
    const std::string name = dct->nomcat1.str();
    Form w(name, request, dep);
    w.titles("Agregando " + name, "Modificando " + name, name);
    w.entry("Código:", dep.codigo, request == Request::Insert ? "s6" : "")
        .needed("No ha indicado el código de " + name);
    w.entry("Descripción:", dep.nombre, "s40").needed("No ha indicado la descripción de " + name);
    w.entry("Último número producto:", dep.contador, "n6b").hidden(!glo->codproau);
    w.entry("Clase:", dep.clase);
    w.inUse("Hay productos con este código, no puede ser eliminado.");
    w.stays().leaves("&Salir");
    return w.run();
}

bool SelDepartUpd(Request request, DepartML& dep) {
    Browse w("Selección " + dct->nomcat1.str(), request, dep, DepartML::keydep01, ArbolCategorias_FRM2);
    w.rows.column("Código", dep.codigo);
    w.rows.column("Nombre", dep.nombre, "s40");
    w.consults();
    w.deleteButton.caption("&Eliminar");
    return w.run();
}

/** Levels 2 and 3 are a name each. */
template <class Row>
static bool category(Request request, Row& row, qv::Variable field, const std::string& level, const char* window) {
    Form w(level, request, row, window);
    w.titles("Agregando " + level, "Modificando " + level, level);
    w.entry(level + ":", field).required();
    w.keyMayChange();
    w.stays().leaves("&Salir");
    return w.run();
}

template <class Row>
static bool categories(Request request, Row& row, qv::Variable field, Label level, bool (*form)(Request, Row&),
                       const char* window) {
    Browse w(level, request, row, {}, form, window);
    w.rows.column("Nombre", field);
    w.locator();
    w.alwaysSelects();
    return w.run();
}

bool GruposUpd_FRM(Request request, Grupos& gru) {
    return category(request, gru, gru.grupoinv, dct->nomcat2.str(), "GruposUpd_FRM");
}
bool LineasUpd_FRM(Request request, Lineas& lin) {
    return category(request, lin, lin.lineainv, dct->nomcat3.str(), "LineasUpd_FRM");
}
bool GruposUpd_Brw(Request request, Grupos& gru) {
    return categories(request, gru, gru.grupoinv, dct->nomcat2, GruposUpd_FRM, "GruposUpd_Brw");
}
bool LineasUpd_Brw(Request request, Lineas& lin) {
    return categories(request, lin, lin.lineainv, dct->nomcat3, LineasUpd_FRM, "LineasUpd_Brw");
}
