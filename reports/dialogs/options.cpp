/*
 * Asks for the categories, warehouses and products or services that limit a report, in one window
 * with two sets of wording. The answers live in shared variables of the run: askOptions clears the
 * old limits, binds the fields to the variables and, after acceptance, turns ticked boxes and
 * empty codes into ranges. addOptions registers the window by name and declares the same variables
 * to the report with readable captions.
 */
#include "data/company/session.h"
#include "reports/dialogs/dialogs.h"

namespace shop::reports {

namespace {

// Upper end of an open range: as text it sorts after ordinary codes of digits and capitals.
constexpr const char* last = "ZZZZZZZZZZZZZZZ";
// Five levels have variables, but only the first three are asked. Levels 4 and 5 stay ticked as
// "all" and end up with the open range.
constexpr int levels = 5, askedLevels = 3;

constexpr struct Options {
    const char *name, *caption, *window;
    const char *all, *from, *to, *list;
    bool stores;  // can be chosen
} windows[] = {{"SeleccionarOpciones", "Ventana de Seleccionar Opciones", "SeleccionarOpciones", "Todos los Productos",
                "Desde el producto:", "Hasta el producto:", "SelecInventarioDep", true},
               {"OpcionesServicios", "Ventana de Seleccionar Opciones servicios", "SeleccionarOpcionesServicios",
                "Todos los servicios", "Desde el servicio:", "Hasta el servicio:", "SelecServiciosDep", false}};

/** The variable for one end of a category level's range. `end` is "D" for the first code and "H" for the last. */
qv::Variable category(ReportRun& run, int level, const char* end) {
    return run.shared("GLO:CODCAT" + std::to_string(level) + end, "text 19");
}

/** Sets both pairs of variables that hold a category level's range. */
void setCategories(ReportRun& run, int level, const qv::Value& first, const qv::Value& end) {
    category(run, level, "D").write(first);
    category(run, level, "H").write(end);
    // The same range under a second pair of names; writing both pairs here keeps them equal.
    run.shared("CT" + std::to_string(level) + "D", "text 19").write(first);
    run.shared("CT" + std::to_string(level) + "H", "text 19").write(end);
}

/** Asks for a report's categories, warehouses, and products or services. What is left empty limits nothing. */
void askOptions(ReportRun& run, const Options& options) {
    bool allCategories[levels] = {true, true, true, true, true}, allStores = true, allProducts = true;
    const qv::Variable storeFrom = run.shared("GLO:DEPODES", "text 15"), storeTo = run.shared("GLO:DEPOHAS", "text 15");
    const qv::Variable from = run.shared("GLO:PRODES", "text 15"), to = run.shared("GLO:PROHAS", "text 15");
    storeFrom.write("");
    storeTo.write("");
    if (to.read().text == last) to.write("");  // it is no code
    for (int level = 1; level <= levels; ++level) setCategories(run, level, "", "");

    ui::Window w("Seleccionar Opciones", options.window);
    w.arrowsMove();
    w.group();
    constexpr const char* lists[] = {"SeleCat1", "SeleCat2", "SeleCat3"};
    const qv::TextField* names[] = {&dct->nomcat1, &dct->nomcat2, &dct->nomcat3};
    for (int i = 0; i < askedLevels; ++i) {
        // The field works directly on the level's first code. For level 1 that is GLO:CODCAT1D,
        // which the product and service lists read to narrow their first tab.
        const qv::Variable code = category(run, i + 1, "D");
        // Empties the code when the box is used, so that a hidden code cannot go on limiting the
        // product list.
        w.check("Todos los registros de " + names[i]->str(), allCategories[i]).accepted([code] { code.write(""); });
        codeField(w, run, names[i]->str() + ":", code, lists[i], allCategories[i]);
    }
    w.group();
    // For services the box is disabled and stays ticked, so the warehouses become 01 to 05 below.
    w.check("Todos los Almacenes", allStores).enable(options.stores);
    codeField(w, run, "Desde el almacén:", storeFrom, "SelecDepa", allStores);
    codeField(w, run, "Hasta el almacén:", storeTo, "SelecDepa", allStores);
    w.group();
    w.check(options.all, allProducts);
    codeField(w, run, options.from, from, options.list, allProducts);
    codeField(w, run, options.to, to, options.list, allProducts);
    w.ok("&Aceptar");
    w.cancel("&Salir");
    const bool accepted = w.run();
    run.set("Cancelo", accepted ? "No" : "Si");
    if (!accepted) return;

    // An empty end is filled even when the box is unticked: empty to "03" becomes 01 to 03.
    if (allStores || storeFrom.empty()) storeFrom.write("01");
    if (allStores || storeTo.empty()) storeTo.write("05");
    if (allProducts) {
        from.write("");
        to.write(last);
    }
    run.keep("GLO:PRODES");
    run.keep("GLO:PROHAS");
    for (int level = 1; level <= levels; ++level) {
        const qv::Value code = category(run, level, "D").read();
        // One code serves as both ends: "12" at level 2 sets GLO:CODCAT2D, GLO:CODCAT2H, CT2D and
        // CT2H to "12". A ticked box or an empty code gives the range from empty to the highest
        // value.
        if (allCategories[level - 1] || code.empty())
            setCategories(run, level, "", last);
        else
            setCategories(run, level, code, code);
    }
}

}  // namespace

bool addOptions(ReportRun& run, std::string_view name) {
    for (const Options& options : windows) {
        if (name != options.name) continue;
        run.report.window(
            options.name,
            [&run, &options] {
                askOptions(run, options);
                return qv::Value(0);
            },
            options.caption, "@n1", 0);
        // Declares one range to the report. For level 1 it names GLO:CODCAT1D and GLO:CODCAT1H,
        // captioned with the company's word for the level plus " desde" and " hasta".
        const auto range = [&](const std::string& caption, const std::string& from, const std::string& to,
                               const char* kind) {
            run.report.asks(
                {caption, run.readable(from, kind, caption + " desde"), run.readable(to, kind, caption + " hasta")});
        };
        const qv::TextField* names[] = {&dct->nomcat1, &dct->nomcat2, &dct->nomcat3};
        for (int level = 1; level <= askedLevels; ++level) {
            const std::string source = "GLO:CODCAT" + std::to_string(level);
            range(names[level - 1]->str(), source + "D", source + "H", "text 19");
        }
        if (options.stores) range("Almacén", "GLO:DEPODES", "GLO:DEPOHAS", "text 15");
        range(options.stores ? "Producto" : "Servicio", "GLO:PRODES", "GLO:PROHAS", "text 15");
        return true;
    }
    return false;
}

}  // namespace shop::reports
