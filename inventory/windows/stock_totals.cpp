/*
 * Shows the last window of a stock document, where the date and copies are confirmed, and then
 * saves and prints it. The date is written straight into the document, and a refused save keeps
 * the window open for another try. Notes and printing follow after the window has closed, when the
 * document is already stored.
 */
#include "inventory/windows/stock_totals.h"

#include "data/company/session.h"
#include "data/documents/header.h"
#include "data/documents/observations.h"
#include "inventory/rules/stock_saving.h"
#include "reports/reports.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop::inventory {

bool totalStockDocument(const StockTotalsKind& kind, StockDocument& document, const std::string& warehouseName,
                        bool showsTotal) {
    CpdocuML& cpd = document.cpd;
    // Set at every opening, so a date typed in an earlier, cancelled attempt is not kept.
    cpd.fecemis = dct->fechaproceso;
    std::int32_t copies = glo->copias;
    Money total = document.total();
    SavedStock saved;

    Window w(kind.title, kind.name);
    w.arrowsMove();
    w.group();
    Control& date = w.entry(kind.date, cpd.fecemis, "d06b").required();
    date.tip("Fecha de Emisión o expedición del Documento");
    Control& copiesField = w.entry("Copias:", copies, "n02").touched().hidden(!kind.asksCopies);
    if (showsTotal) w.total("Total:", total, "n-23.2");

    // A refused date is replaced by the processing date, so the field holds a usable value again.
    const auto ensureDate = [&] {
        if (w.passes({checkIssueDate(cpd.fecemis), cpd.fecemis}, kind.noticeTitle)) return true;
        cpd.fecemis = dct->fechaproceso;
        return false;
    };
    // Not checked while accepting, because the save button does it, nor when going back.
    date.accepted([&] {
        if (!w.accepting() && !w.back()) ensureDate();
    });
    copiesField.accepted([&] {
        const bool upwards = w.key() == key::Up || w.key() == key::Esc;
        if (glo->observacion && !w.accepting() && !upwards) askObservations(document.obs);
    });
    w.save("&Aceptar", [&] {
        if (!ensureDate()) return false;
        {
            // The inner block ends the wait notice before a refusal is shown.
            const Wait wait("Un momento por favor.....");
            saved = saveStockDocument(document);
        }
        if (saved) return true;
        message(saved.refused, Icon::error);
        w.focus(date);
        return false;
    });
    w.cancel("&Salir");
    w.opened([&] {
        if (!kind.tellsWarehouse) return;
        message("El " + std::string(document.kind().word) +
                    (document.kind().delivers ? " se efectuará del" : " se efectuará al") +
                    " almacén: " + document.warehouse.str() + " " + warehouseName,
                Icon::warning, "Mensaje al Usuario");
    });
    w.run();
    // Still empty when the user cancelled, even after a refused save.
    if (!saved) return false;
    for (const std::string& note : saved.notes) message(note);
    // Zero copies print nothing, and the document counts as saved either way.
    if (copies) reports::printDocument(saved.control, copies);  // it tells its own failure
    return true;
}

}  // namespace shop::inventory
