/*
 * Lets the user list, add, change and delete the categories of the three levels. Levels 2 and 3
 * differ only in names and columns, so one list and one form, written as templates, read these
 * from a constant per level. Level 1 has a code besides its name and therefore a form and a list
 * of its own. Each list is given its form as a callback and opens it with the request and row to
 * work on.
 */
#include "data/company/session.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/lineas.h"
#include "inventory/lists.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/windows/browse.h"

using namespace ui;

/** The company names the levels; their forms and messages carry these names. */

namespace {

std::string inUse(const std::string& level) {
    return "El (la) " + level + " seleccionado posee productos asociados no puede ser eliminado";
}

// A level without a name of its own shows the fixed word alone; "Nivel 2" with the name "Marca"
// gives "Nivel 2 · Marca".
std::string titled(const std::string& level, const std::string& name) {
    return name.empty() ? level : level + " · " + name;
}

/** Levels 2 and 3 are a name each, and products hold it as a text. */
template <class Row>
struct Level {
    const char *title, *list, *form, *afterName;  // in the title of the form
    // Pointers to members, so that the templates reach the right column of whichever row they get.
    // `field` and `used` hold the same text, one in the category and one in the product.
    qv::Text<20> Dct::*name;
    qv::Text<19> Row::*field;
    qv::Text<19> InventML::*used;
};
// The values follow the order of the members; the first four are all plain strings, so a swap
// among them would still compile.
constexpr Level<Grupos> second{"Nivel 2",     "Grupos_Brw",      "Grupos_FRM",       "",
                               &Dct::nomcat2, &Grupos::grupoinv, &InventML::grupoinv};
constexpr Level<Lineas> third{"Nivel 3",     "Lineas_Brw",      "Lineas_FRM",       "...",
                              &Dct::nomcat3, &Lineas::lineainv, &InventML::lineainv};

template <class Row>
bool edit(const Level<Row>& level, Request request, Row& row) {
    const std::string name = (*dct).*level.name;
    Form w(name, request, row, level.form);
    w.titles("Agregando " + name + level.afterName, "Modificando " + name + level.afterName, name);
    w.entry(name + ":", row.*level.field).needed("No ha indicado el código de " + name);
    w.keeps([&]() -> std::string {
        InventML inv;
        qv::View users(inv);
        // An empty answer lets the row be deleted. A product with "BEBIDAS" may be found for the
        // category "Bebidas", but only the same spelling makes the answer a refusal.
        users.only(inv.*level.used, (row.*level.field).str()).need({inv.*level.used});
        while (users.next())  // the database lets letter case go
            if ((inv.*level.used).str() == (row.*level.field).str()) return inUse(name);
        return {};
    });
    w.cancel("&Salir");
    return w.run();
}

template <class Row>
bool browse(const Level<Row>& level, Request request, Row& row) {
    Browse w(
        titled(level.title, (*dct).*level.name), request, row, {},
        [&](Request wanted, Row& of) { return edit(level, wanted, of); }, level.list);
    w.rows.column("Nombre", row.*level.field).width(36);
    w.locator();
    return w.run();
}

}  // namespace

bool Grupos_FRM(Request request, Grupos& gru) { return edit(second, request, gru); }
bool Lineas_FRM(Request request, Lineas& lin) { return edit(third, request, lin); }
bool Grupos_Brw(Request request, Grupos& gru) { return browse(second, request, gru); }
bool Lineas_Brw(Request request, Lineas& lin) { return browse(third, request, lin); }

bool ArbolCategorias_FRM1(Request request, DepartML& dep) {
    if (!dct->cat1) return false;  // the company does not use this level
    const std::string name = dct->nomcat1;
    Form w("Nivel 1", request, dep);
    w.titles("Agregando " + name, "Modificando " + name, name);
    w.entry("Código:", dep.codigo).needed("No ha indicado el código de " + name);
    w.entry("Descripción:", dep.nombre, "s40").needed("No ha indicado la descripción de " + name);
    // Without glo->codproau the counter is only hidden; the entry still belongs to the form.
    w.entry("Último número producto:", dep.contador, "n6b").hidden(!glo->codproau);
    w.entry("Clase:", dep.clase);
    w.taken("Código de " + name + " ya existe.", true);
    w.inUse(inUse(name));
    w.cancel("&Salir");
    return w.run();
}

bool Categoria1_Brw(Request request, DepartML& dep) {
    Browse w(titled("Nivel 1", dct->nomcat1), request, dep, DepartML::keydep02, ArbolCategorias_FRM1);
    w.rows.column("Código", dep.codigo).column("Nombre", dep.nombre, "s40");
    w.locator();
    return w.run();
}
