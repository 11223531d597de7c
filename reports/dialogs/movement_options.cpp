/*
 * Binds two question windows to a report run by name and hands their answers to it. When a print
 * format opens one, a new MovementOptions lays out its controls over its own copies of the choice
 * and the dates, then runs the window. Acceptance copies both to the run; cancelling stops the
 * report and leaves the run's dates and choice as they were. Both windows share the date entries
 * and the closing step, and the entries must be added before that step.
 */
#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "reports/dialogs/dialogs.h"
#include "reports/rows/stock_movements.h"

namespace shop::reports {

namespace {

/** The two windows that choose the rows of the report of stock movements. */
class MovementOptions {
  public:
    MovementOptions(ReportRun& run, const char* title, const char* name) : run_(run), w_(title, name) {}

    void askEverything() {
        w_.dense();
        w_.tab("Selección");
        w_.band();
        w_.column();
        w_.group();
        addRanges();
        w_.column();
        w_.group();
        addDates();
        w_.option("Opción", choice_.detailed, {{"&Detallado", 1}, {"&Resumido", 0}});
        w_.option("Movimientos de:", choice_.services, {{"Productos", 0}, {"Servicios", 1}});
        w_.check("Con Seriales", choice_.serials);
        w_.check("Productos sin movimiento", choice_.withoutMovement);
        w_.tab("Transacciones");
        w_.check("Todas las Transacciones", choice_.allKinds);
        w_.band();
        addKinds();
        w_.tab("");
        runWindow();
    }

    // Marks the choice as one for the period and asks only for idle products and dates; the rest
    // of the choice keeps its defaults.
    void askPeriod() {
        choice_.ofPeriod = true;
        w_.group();
        w_.check("Incluir productos sin movimiento", choice_.withoutMovement);
        addDates();
        runWindow();
    }

  private:
    void addRanges() {
        MovementChoice::Codes &categories = choice_.categories, &products = choice_.products;
        w_.check("Todos los registros de " + dct->nomcat1.str(), categories.all);
        codeField(w_, run_, "Desde :", categories.from, "SeleCat1", categories.all);
        codeField(w_, run_, "Hasta :", categories.to, "SeleCat1", categories.all);
        w_.check("Todos los Productos", products.all);
        codeField(w_, run_, "Desde :", products.from, "SelecPro", products.all,
                  [&] { takeCategory(products.from, categories.from); });
        codeField(w_, run_, "Hasta :", products.to, "SelecPro", products.all,
                  [&] { takeCategory(products.to, categories.to); });
        w_.check("Todos los Clientes", choice_.customer.all);
        codeField(w_, run_, "Cliente:", choice_.customer.from, "SeleccionarCLIENTES", choice_.customer.all);
        w_.check("Todos los Proveedores", choice_.supplier.all);
        codeField(w_, run_, "Proveedor:", choice_.supplier.from, "SeleccionarPROVEEDORES", choice_.supplier.all);
        std::vector<ui::Choice> warehouses;
        Almacen alm;
        for (qv::View all(alm); all.next();)
            warehouses.push_back({alm.codigo.str() + "  " + alm.nombre.str(), alm.codigo});
        // Preselects the first warehouse, so the drop-down already holds a valid code when the box
        // is unticked.
        if (!warehouses.empty()) choice_.warehouse.from = warehouses.front().value.text;
        w_.check("Todos los Almacenes", choice_.warehouse.all);
        w_.drop("Almacén :", choice_.warehouse.from, warehouses).showIf([this] { return !choice_.warehouse.all; });
    }

    /** A product that is typed or chosen limits the category, too. */
    void takeCategory(const qv::TextField& product, qv::TextField& limit) const {
        InventML inv;
        inv.codpro = product.str();
        // An empty or unknown product leaves the limit alone. The test of accepting() keeps the
        // closing of the window from overwriting a category that was entered after the product.
        if (!w_.accepting() && !product.empty() && qv::get(inv)) limit = inv.codigo;
    }

    void addKinds() {
        std::string_view column;
        for (std::size_t i = 0; i < choice_.kinds.size(); ++i) {
            // Starts a group whenever the column name changes, so kinds of one column must be
            // neighbours in movementKinds, in the same order as the flags in choice_.kinds.
            if (column != movementKinds[i].column) {
                column = movementKinds[i].column;
                w_.column();
                w_.group(column);
            }
            w_.check(movementKinds[i].caption, choice_.kinds[i]).enableIf([this] { return !choice_.allKinds; });
        }
    }

    void addDates() {
        since_ = &w_.entry("Fecha Desde :", days_.from, "d06b");
        w_.entry("Fecha Hasta :", days_.to, "d06b").accepted([this] {
            // The save button checks the dates itself, so checking here as well while accepting
            // could tell the user twice.
            if (!w_.accepting()) datesInOrder();
        });
    }

    bool datesInOrder() { return ensureDatesInOrder(w_, *since_, days_.from, days_.to); }

    void runWindow() {
        w_.save("&Aceptar", [this] { return datesInOrder(); });
        w_.cancel();
        const bool accepted = w_.run();
        run_.set("Cancelo", accepted ? "No" : "Si");
        if (!accepted) return run_.report.stop();
        run_.setDates(days_);
        run_.dated = true;
        run_.answers<MovementChoice>() = choice_;
    }

    ReportRun& run_;
    MovementChoice choice_;
    DateRange days_{glo->fecprodes, glo->fecprohas};
    // Declared after choice_ and days_, since its controls work on those members and the window
    // must be destroyed first.
    ui::Window w_;
    // Set by addDates and dereferenced by datesInOrder, which the save button calls.
    ui::Control* since_ = nullptr;
};

constexpr struct {
    const char *name, *caption, *title;
    void (MovementOptions::*ask)();
} windows[] = {{"Opciones_Transa_Inevntario", "Opciones de Transacciones (Varias)", "Seleccionar Opciones",
                &MovementOptions::askEverything},
               {"Opciones_Transa_177", "Transacciones Art 177", "Movimiento de inventario periodo actual",
                &MovementOptions::askPeriod}};

}  // namespace

bool addMovementOptions(ReportRun& run, std::string_view name) {
    for (const auto& window : windows) {
        if (name != window.name) continue;
        // Builds the window at each opening, so the answers start from their defaults again. The
        // reference to window stays valid because the table has static storage; run must outlive
        // the callback.
        const auto open = [&run, &window] {
            MovementOptions options(run, window.title, window.name);
            (options.*window.ask)();
            return qv::Value(0);
        };
        run.report.window(window.name, open, window.caption, "@n1", 0);
        return true;
    }
    return false;
}

}  // namespace shop::reports
