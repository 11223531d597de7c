/*
 * Picks and maintains the three levels by which products are classed, under the names the company
 * gives them. Level 1 has a code and a form of its own, department. Levels 2 and 3 differ only in
 * their table, fields and titles, so a Level value describes each of them to the templates
 * category and categories. The public functions are thin wrappers that choose the level and say
 * whether the window was opened from the menu or from a product, which decides titles, checks and
 * whether the form stays open.
 */
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/lineas.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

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

namespace {

/**
 * Opened from the menu, the form adds one row. Opened from a product, it stays for the next row, and names may change.
 */
enum class Opened { fromMenu, onTheWay };

std::string inUse(const std::string& level) {
    return "El (la) " + level + " seleccionado posee productos asociados no puede ser eliminado";
}

// "Nivel 1" with the name "Familia" gives "Nivel 1 · Familia", and without a name just "Nivel 1".
std::string titled(const std::string& level, const std::string& name) {
    return name.empty() ? level : level + " · " + name;
}

// The default of window is evaluated where department is called, so the form is named after the
// wrapper, such as ArbolCategorias_FRM1. Renaming a wrapper renames its window.
bool department(Request request, DepartML& dep, Opened opened, const char* window = __builtin_FUNCTION()) {
    // No window opens in this case and the caller gets the same result as for a form that was
    // left. The lists of this level do not make this test.
    if (!dct->cat1) return false;  // the company does not use this level
    const std::string name = dct->nomcat1;
    // A new code entered from a product is held to six characters. A change keeps the full length,
    // so that longer codes entered from the menu still fit.
    const bool few = opened == Opened::onTheWay && request == Request::Insert;
    Form w(name, request, dep, window);
    w.titles("Agregando " + name, "Modificando " + name, name).leaves("&Salir");
    w.entry("Código:", dep.codigo, few ? "s6" : "").needed("No ha indicado el código de " + name);
    w.entry("Descripción:", dep.nombre, "s40").needed("No ha indicado la descripción de " + name);
    // The last product number matters only where the session has automatic product codes switched
    // on.
    w.entry("Último número producto:", dep.contador, "n6b").hidden(!glo->codproau);
    w.entry("Clase:", dep.clase);
    // Both ways refuse to delete a department in use, with different texts. Only the menu's form
    // sets its own message for a code that exists, and only the other one stays open.
    if (opened == Opened::fromMenu)
        w.taken("Código de " + name + " ya existe.", true).inUse(inUse(name));
    else
        w.stays().inUse("Hay productos con este código, no puede ser eliminado.");
    return w.run();
}

/** Levels 2 and 3 are a name each, and products hold it as a text. */
template <class Row>
struct Level {
    const char *title, *afterName;  // in the title of its form
    qv::Text<20> Dct::* name;
    qv::Text<19> Row::* field;
    qv::Text<19> InventML::* held;
};
// The title heads the list and the second text follows the name in the form's title. The last two
// pointers must mean the same level, or the check for products would look at the wrong field.
constexpr Level<Grupos> second{"Nivel 2", "", &Dct::nomcat2, &Grupos::grupoinv, &InventML::grupoinv};
constexpr Level<Lineas> third{"Nivel 3", "...", &Dct::nomcat3, &Lineas::lineainv, &InventML::lineainv};

// Tells whether a product still has this name, stopping at the first one. A search for "ABC" may
// also bring "abc", which the exact comparison passes over, so a name that differs only in case
// does not count as held.
bool anyProductHolds(qv::Text<19> InventML::* field, const std::string& name) {
    InventML inv;
    qv::View products(inv);
    products.only(inv.*field, std::string(name)).need({inv.*field});
    while (products.next())
        if ((inv.*field).str() == name) return true;  // the database lets letter case go
    return false;
}

template <class Row>
bool category(const Level<Row>& level, Request request, Row& row, Opened opened,
              const char* window = __builtin_FUNCTION()) {
    // With the company name "Marca", level 3 opened from the menu reads "Agregando Marca...", and
    // from a product "Agregando Marca".
    const std::string name = (*dct).*level.name, shown = name + (opened == Opened::fromMenu ? level.afterName : "");
    Form w(name, request, row, window);
    w.titles("Agregando " + shown, "Modificando " + shown, name).leaves("&Salir");
    auto& field = w.entry(name + ":", row.*level.field).required();
    // From a product the form ends here, with a name that may change and without the check for
    // products below. Anything added after this line holds for the menu alone.
    if (opened == Opened::onTheWay) return w.keyMayChange().stays().run();
    field.needed("No ha indicado el código de " + name);
    // The field is read when the form asks, not when it is built, so the check sees the row as it
    // is then. It answers with the message if a product holds the name, and otherwise with an
    // empty text.
    w.keeps([&] { return anyProductHolds(level.held, row.*level.field) ? inUse(name) : ""; });
    return w.run();
}

// The form comes in as a parameter, since it has to match the way the list was opened: the menu's
// list must not get the form that lets names change.
template <class Row>
bool categories(const Level<Row>& level, Request request, Row& row, Opened opened, bool (*form)(Request, Row&),
                const char* window = __builtin_FUNCTION()) {
    const std::string name = (*dct).*level.name;
    // Only the menu's list shows the level before the company's name for it. As in the forms, the
    // window is named after the wrapper that calls.
    Browse w(opened == Opened::fromMenu ? titled(level.title, name) : name, request, row, {}, form, window);
    w.rows.column("Nombre", row.*level.field);
    w.locator();
    if (opened == Opened::onTheWay) w.alwaysSelects();
    return w.run();
}

}  // namespace

bool ArbolCategorias_FRM1(Request request, DepartML& dep) { return department(request, dep, Opened::fromMenu); }
bool ArbolCategorias_FRM2(Request request, DepartML& dep) { return department(request, dep, Opened::onTheWay); }

bool Categoria1_Brw(Request request, DepartML& dep) {
    // This list runs by the second key of the table, while the two selection lists of departments
    // use the first.
    Browse w(titled("Nivel 1", dct->nomcat1), request, dep, DepartML::keydep02, ArbolCategorias_FRM1);
    w.rows.column("Código", dep.codigo).column("Nombre", dep.nombre, "s40");
    w.locator();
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

// These wrappers have the plain signature that Browse and categories expect of a form, which the
// templates with their extra parameters do not.
bool Grupos_FRM(Request request, Grupos& gru) { return category(second, request, gru, Opened::fromMenu); }
bool Lineas_FRM(Request request, Lineas& lin) { return category(third, request, lin, Opened::fromMenu); }
bool GruposUpd_FRM(Request request, Grupos& gru) { return category(second, request, gru, Opened::onTheWay); }
bool LineasUpd_FRM(Request request, Lineas& lin) { return category(third, request, lin, Opened::onTheWay); }

bool Grupos_Brw(Request request, Grupos& gru) { return categories(second, request, gru, Opened::fromMenu, Grupos_FRM); }
bool Lineas_Brw(Request request, Lineas& lin) { return categories(third, request, lin, Opened::fromMenu, Lineas_FRM); }
bool GruposUpd_Brw(Request request, Grupos& gru) {
    return categories(second, request, gru, Opened::onTheWay, GruposUpd_FRM);
}
bool LineasUpd_Brw(Request request, Lineas& lin) {
    return categories(third, request, lin, Opened::onTheWay, LineasUpd_FRM);
}

}  // namespace shop
