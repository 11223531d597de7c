/*
 * Lets the user build a query line by line in a window, and load, delete or save queries by name.
 * editQuery works on the caller's query itself and keeps a copy of its lines for a cancel. Its
 * commands go through editLine for one condition, and through chooseSaved and saveAs for the saved
 * queries, which are offered only when a store is given. After a change of the lines the list has
 * to be reloaded.
 */
#include "runtime/extras/query.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace qv {
namespace {

std::vector<ui::Choice> choices(const std::vector<std::string>& texts) {
    std::vector<ui::Choice> all;
    for (const std::string& text : texts) all.push_back({text, text});
    return all;
}

bool editLine(const Query& query, QueryLine& line) {
    // The fields write to a copy, so cancelling leaves the caller's line as it was.
    QueryLine edited = line;
    Window w("Condición");
    w.drop("Columna:", edited.column, choices(query.columns())).required();
    w.drop("Comparación:", edited.comparison, choices(Query::comparisons())).required();
    w.entry("Valor:", edited.value, "s40");
    w.drop("Sigue:", edited.connection, choices(Query::connections())).required();
    w.ok("&Aceptar");
    w.cancel("&Cancelar");
    if (!w.run()) return false;
    line = edited;
    return true;
}

struct Name {
    Text<50> text;
};

/** "Query List": one of the saved names is loaded, or deleted. */
bool chooseSaved(Query& query, SavedQueries& saved) {
    Name name;
    std::vector<Name> names;
    for (const std::string& one : saved.names()) names.push_back({one});
    // Without saved names no window opens, and the caller sees the same false as after a cancel.
    if (names.empty()) return false;
    Window w("Query List");
    List& list = w.list(name, names);
    list.column("Query Name", name.text);
    list.rows(8);
    const auto choose = [&] {
        // The window closes with true only after the query was loaded; a failed load leaves it
        // open.
        if (list.any() && saved.load(name.text.str(), query)) w.close(true);
    };
    w.command("Select", choose).main();
    w.command("Delete", [&] {
         if (!list.any() || !ask("Please confirm!", false, "Ok to delete this query?")) return;
         saved.erase(name.text.str());
         // Names and rows stand in the same order, so the row serves as index. The store goes
         // first, while the name of the deleted row is still at hand.
         names.erase(names.begin() + list.row());
         list.reload();
     }).enableIf([&] { return list.any(); });
    w.cancel("Cancel");
    list.accepted(choose);
    return w.run();
}

void saveAs(const Query& query, SavedQueries& saved) {
    if (!query.complete()) return message("Query is not terminated by 'DONE' or '...) DONE'", Icon::warning, "Error!");
    Text<50> name;
    Window w("Query Name");
    auto& field = w.entry("&Query Name:", name).required();
    w.save("Ok", [&] {
        // A known name is refused before anything is written, so saving never replaces an older
        // query from here.
        for (const std::string& known : saved.names())
            if (name == known) {
                message("This Query name already exists!", Icon::warning, "Error!");
                w.focus(field);
                return false;
            }
        return saved.save(name.str(), query);
    });
    w.cancel("Cancel");
    w.run();
}

}  // namespace

bool editQuery(Query& query, SavedQueries* saved) {
    // Everything below changes query.lines at once, because the list shows them directly.
    const std::vector<QueryLine> before = query.lines;
    QueryLine line;
    Window w("Consulta");
    List& list = w.list(line, query.lines);
    list.column("Columna", line.column);
    list.column("Comparación", line.comparison);
    list.column("Valor", line.value, "s30");
    list.column("Sigue", line.connection);
    list.rows(8).empty("Agregue una condición");
    const auto at = [&] { return static_cast<std::size_t>(list.row()); };
    auto& add = w.command("&Agregar", [&] {
        // Asks for one condition after another, each starting blank, until the user cancels or the
        // query is complete. Conditions added before a cancel stay in the list.
        for (QueryLine next; editLine(query, next); next = {}) {
            query.add(next);
            list.reload();
            if (query.complete()) break;
        }
    });
    auto& change = w.command("&Modificar", [&] {
        // An edited copy goes through query.change, so the query itself takes in the new line.
        if (QueryLine edited = line; list.any() && editLine(query, edited)) query.change(at(), edited), list.reload();
    });
    auto& erase = w.command("&Borrar", [&] {
        if (list.any()) query.erase(at()), list.reload();
    });
    add.icon("plus");
    change.icon("pencil").enableIf([&] { return list.any(); });
    erase.icon("trash-2").enableIf([&] { return list.any(); });
    if (saved) {
        w.command("&Guardadas", [&] {
             if (chooseSaved(query, *saved)) list.reload();
         }).icon("folder-open");
        w.command("G&uardar como", [&] { saveAs(query, *saved); }).icon("save");
    }
    w.ok("&Usar").selected([&] {
        // A query without lines draws no message: only one that was begun and not ended does.
        if (!query.lines.empty() && !query.complete())
            message("Falta terminar la consulta: la última condición lleva DONE."), w.focus(list);
    });
    w.cancel("&Salir");
    list.on(key::Insert, [&] { w.post(add); }).on(key::Delete, [&] { w.post(erase); });
    // Accepting a row changes it; in an empty list it adds the first condition.
    list.accepted([&] { w.post(list.any() ? change : add); });
    if (w.run()) return true;
    // This also takes back a saved query that was loaded meanwhile, but not what was saved or
    // deleted in the store.
    query.lines = before;
    return false;
}

}  // namespace qv
