#include "data/company/session.h"
#include "data/tables/inventml.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

namespace {

constexpr const char* last = "ZZZZZZZZZZZZZZZ";

}  // namespace

void chooseOptions(Launch& run, bool services) {
    const auto category = [&](int level, const char* end) {
        const std::string name = std::to_string(level) + end;
        return run.shared((level == 1 || *end == 'D') && level < 4 ? "GLO:CODCAT" + name : "CODCAT" + name, "text 19");
    };
    bool allCategories[3] = {true, true, true}, allStores = true, allProducts = true;
    const qv::Variable storeFrom = run.shared("GLO:DEPODES", "text 15"), storeTo = run.shared("GLO:DEPOHAS", "text 15");
    const qv::Variable from = run.shared("GLO:PRODES", "text 15"), to = run.shared("GLO:PROHAS", "text 15");
    for (const qv::Variable& value : {storeFrom, storeTo}) value.write("");
    for (int level = 1; level <= 5; ++level)
        for (const char* end : {"D", "H"}) category(level, end).write("");

    ui::Window w("Seleccionar opciones", services ? "SeleccionarOpcionesServicios" : "SeleccionarOpciones");
    w.arrowsMove();
    constexpr const char* lists[] = {"SeleCat1", "SeleCat2", "SeleCat3"};
    const qv::TextField* names[] = {&dct->nomcat1, &dct->nomcat2, &dct->nomcat3};
    for (int i = 0; i < 3; ++i) {
        bool& every = allCategories[i];
        w.check("Todos los registros de " + names[i]->str(), every);
        codeField(w, run, "Código:", category(i + 1, "D"), lists[i]).showIf([&every] { return !every; });
    }
    w.check("Todos los almacenes", allStores).enable(!services);
    codeField(w, run, "Desde el almacén:", storeFrom, "SelecDepa").showIf([&] { return !allStores; });
    codeField(w, run, "Hasta el almacén:", storeTo, "SelecDepa").showIf([&] { return !allStores; });
    const char* list = services ? "SelecServiciosDep" : "SelecInventarioDep";
    w.check(services ? "Todos los servicios" : "Todos los productos", allProducts);
    codeField(w, run, services ? "Desde el servicio:" : "Desde el producto:", from, list).showIf([&] {
        return !allProducts;
    });
    codeField(w, run, services ? "Hasta el servicio:" : "Hasta el producto:", to, list).showIf([&] {
        return !allProducts;
    });
    w.ok("&Aceptar");
    w.cancel("&Salir");
    const bool accepted = w.run();
    run.set("Cancelo", accepted ? "No" : "Si");
    if (!accepted) return;

    if (allStores) storeFrom.write("01"), storeTo.write("05");
    if (allProducts) from.write(""), to.write(last);
    for (int level = 1; level <= 5; ++level) {
        const bool every = level > 3 || allCategories[level - 1];
        const qv::Value first = every ? qv::Value("") : category(level, "D").read();
        const qv::Value end = every ? qv::Value(last) : first;
        category(level, "D").write(first), category(level, "H").write(end);
        run.shared("CT" + std::to_string(level) + "D", "text 19").write(first);
        run.shared("CT" + std::to_string(level) + "H", "text 19").write(end);
    }
}
