/*
 * Lets the user put a query together in a window, with smaller windows for one line, for the saved
 * queries and for a new name. editQuery shows query.lines directly in its list, so the buttons
 * change the caller's query at once, and each change is followed by a reload. Leaving without
 * acceptance puts the old lines back. Adding asks for line after line until one ends the query,
 * which keeps the DONE mark at its end.
 */
#include <algorithm>

#include "runtime/query/query.h"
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
    // The fields work on a copy, so cancelling leaves the caller's line as it was.
    QueryLine edited = line;
    Window w("Condición");
    w.drop("Columna:", edited.column, choices(query.columns())).required();
    w.drop("Comparación:", edited.comparison, choices(Query::comparisons())).required();
    w.entry("Valor:", edited.value).size(320);
    w.drop("Sigue:", edited.connection, choices(Query::connections())).required();
    w.save("&Aceptar", [&] {
        // Checks the value together with the chosen column and comparison, since "15" can suit
        // "Equal" but is no range for "Between".
        if (query.understands(edited)) return true;
        return w.passes(
            {"El valor no corresponde a esta columna y comparación.|Un rango se escribe así: 1, 5", edited.value});
    });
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
    // A copy of the saved names. The list shows this copy, so a deletion has to be made both here
    // and in the file.
    std::vector<Name> names;
    for (const std::string& one : saved.names()) names.push_back({one});
    if (names.empty()) return false;
    Window w("Query List");
    List& list = w.list(name, names);
    list.column("Query Name", name.text);
    list.rows(8);
    const auto choose = [&] {
        // Closes only after a successful load. The button and the accepted row share this, so both
        // behave alike.
        if (list.any() && saved.load(name.text.str(), query)) w.close(true);
    };
    w.command("Select", choose).main();
    w.command("Delete", [&] {
         if (!list.any() || !ask("Please confirm!", false, "Ok to delete this query?")) return;
         saved.erase(name.text.str());
         names.erase(names.begin() + list.row());
         list.reload();
     }).enableIf([&] { return list.any(); });
    w.cancel("Cancel");
    list.accepted(choose);
    return w.run();
}

/** Asks for a name that no saved query has. It is empty when the user gave up. */
std::string askName(const SavedQueries& saved) {
    Text<50> name;
    Window w("Query Name");
    w.entry("&Query Name:", name).required();
    w.save("Ok", [&] {
        // Upper and lower case make no difference: with "Q1" saved, "q1" is taken too.
        // SavedQueries::save itself compares exactly and would keep both.
        const bool taken = std::ranges::any_of(
            saved.names(), [&](const std::string& known) { return upper(known) == upper(name.str()); });
        return !taken || w.passes({"This Query name already exists!", name}, "Error!");
    });
    w.cancel("Cancel");
    return w.run() ? name.str() : "";
}

void save(Query& query, SavedQueries& saved, bool newName) {
    if (!query.complete()) return message("Query is not terminated by 'DONE' or '...) DONE'", Icon::warning, "Error!");
    // The || binds before the ?, so a name is asked for when a new one is wanted or there is none
    // yet. Otherwise the query is saved over its old version.
    const std::string name = newName || query.name.empty() ? askName(saved) : query.name;
    if (name.empty()) return;
    if (!saved.save(name, query)) return message("No se pudo guardar la consulta.", Icon::error);
    // Set only once the file is written, so after a failure the query does not carry a name that
    // was not saved.
    query.name = name;
}

/** Asks for one line after the other, until a line ends the query or the user does. */
void addLines(Query& query, List& list) {
    // Each round starts with a fresh line whose connection is DONE. If the user leaves that as it
    // is, the query is complete and no further line is asked for.
    for (QueryLine next; editLine(query, next); next = {}) {
        query.add(next);
        list.reload();
        if (query.complete()) return;
    }
    // The user gave up on a further line, so the last one is made to end the query. An empty query
    // stays empty.
    query.end();
    list.reload();
}

}  // namespace

bool editQuery(Query& query, SavedQueries* saved) {
    // Taken before anything can change, as the list edits the query itself.
    const std::vector<QueryLine> before = query.lines;
    QueryLine line;
    Window w("Consulta");
    List& list = w.list(line, query.lines);
    list.column("Columna", line.column);
    list.column("Comparación", line.comparison);
    list.column("Valor", line.value, "s30");
    list.column("Sigue", line.connection);
    list.rows(8).empty("Agregue una condición");
    // Worked out at each click, because the selected row changes while the window is open.
    const auto at = [&] { return static_cast<std::size_t>(list.row()); };
    auto& add = w.command("&Agregar", [&] { addLines(query, list); });
    auto& change = w.command("&Modificar", [&] {
        QueryLine edited = line;
        if (!list.any() || !editLine(query, edited)) return;
        query.change(at(), edited);
        list.reload();
        // The change may have taken DONE off the last line; the query then needs more lines, or an
        // end.
        if (!query.complete()) addLines(query, list);
    });
    auto& erase = w.command("&Borrar", [&] {
        if (!list.any()) return;
        query.erase(at());
        list.reload();
    });
    add.icon("plus");
    change.icon("pencil").enableIf([&] { return list.any(); });
    erase.icon("trash-2").enableIf([&] { return list.any(); });
    // Without a store for queries, the buttons to open and save are left out.
    if (saved) {
        w.command("Ab&rir", [&] {
             if (chooseSaved(query, *saved)) list.reload();
         }).icon("folder-open");
        const auto some = [&] { return list.any(); };
        w.command("&Guardar", [&] { save(query, *saved, false); }).icon("save").enableIf(some);
        w.command("Guardar &como", [&] { save(query, *saved, true); }).enableIf(some);
    }
    w.ok("&Usar").selected([&] {
        // An empty query may be used as well. One without an end gets a message, and the focus
        // goes back to the list.
        if (query.lines.empty() || query.complete()) return;
        message("Falta terminar la consulta: la última condición lleva DONE.");
        w.focus(list);
    });
    w.cancel("&Salir");
    list.on(key::Insert, [&] { w.post(add); }).on(key::Delete, [&] { w.post(erase); });
    // In an empty list there is nothing to change, so accepting adds the first line.
    list.accepted([&] { w.post(list.any() ? change : add); });
    if (w.run()) return true;
    query.lines = before;
    return false;
}

}  // namespace qv
