/*
 * Offers two product lists in which numbers are typed straight into the rows: how many labels to
 * print, and the first inventory count. Both set up a ProductBrowse, add their columns and hand
 * the last one to the same helper, which differs only in what the keys do. The label quantities
 * are working values in the product table, set to zero whenever that window opens and read by the
 * report. The counts are not reset here.
 */
#include "data/company/session.h"
#include "data/products/fields.h"
#include "data/products/list.h"
#include "inventory/windows/product_lists.h"
#include "reports/reports.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop::inventory {

using By = ProductBrowse::By;

namespace {

/** Lets the user type numbers down the last column that was added. Services are refused. `how` explains the keys to him. */
void typeDownLastColumn(ProductBrowse& w, List& rows, const InventML& inv, CellKeys keys, Label how) {
    // Takes whichever column is last at this moment, so the caller must add the column to type in
    // just before.
    rows.inPlace();
    w.followScans();
    cellKeys(rows, keys);
    // A non-empty text refuses the cell; products with `tipinv` set are the services.
    cellRefusal(rows, [&inv] { return inv.tipinv ? notForServices("modificado") : ""; });
    w.text(how).icon("keyboard").tone(Tone::muted);
    w.searchCommand();
    auto& change = w.command("&Modificar", [&rows] { typeIntoRow(rows); });
    change.icon("pencil").enableIf([&rows] { return rows.any(); });
    // Accepting a row and Ctrl+Enter post the same command as the button, so typing starts in one
    // way only.
    const auto begin = [&w, &change] { w.post(change); };
    rows.accepted(begin).on(key::Ctrl + key::Enter, begin);
}

/** Resets the label quantities (INV:MARCA) left by the last printing. All stations share them. */
void resetLabelQuantities() {
    const Wait wait("Un momento por favor....", "Limpiando marcados anteriores...");
    // The condition leaves rows already at zero unwritten.
    qv::connectionOf(InventML::description()).prepared("UPDATE \"IVPROSER\" SET \"MARCA\"=0 WHERE \"MARCA\"<>0").run();
}

/** Prints the marked number of labels. It does not use a worker thread, whose questions would not get the keyboard. */
void printLabels() {
    reports::PrintRequest request;
    request.file = reports::formatFile({}, "Etiquetas");
    if (reports::runReport("Formatos_EtiquetasInventario", request) == print::Outcome::empty)
        message("No ha indicado la cantidad de etiquetas de ningún producto.");
}

}  // namespace

void InventarioEtiquetas_Brw() {
    // Comes before the list is built, so that it can't show old quantities. They stay after
    // printing, until the window is opened again.
    resetLabelQuantities();
    InventML inv;
    ProductBrowse w("Impresión etiquetas inventario", inv);
    List& rows = w.products({By::code, By::name});
    w.icon();
    keepWidth(rows.column("Código", inv.codpro, "s15"), barCode);
    keepWidth(rows.column("Descripción", inv.descrip1, "s50"), 28);
    rows.column("Existencias", w.stock, dct->maskcant).orderBy(byTotalStock);
    rows.column("Cantidad", inv.marca, "n2b").width(9);
    // Called before the level columns are added, while the quantity is still the last one. Here
    // the arrows drop what was typed.
    typeDownLastColumn(w, rows, inv, {.enter = CellKey::stores, .tab = CellKey::typesOn, .arrows = CellKey::drops},
                       "Escriba cuántas etiquetas: Enter guarda, Tab guarda y pasa al siguiente producto.");
    rows.column("Nivel 1", inv.codigo, "s6")
        .column("Nivel 2", inv.grupoinv, "s12")
        .column("Nivel 3", inv.lineainv, "s12");
    w.attributeSearches();
    const auto print = [&] {
        printLabels();
        w.focus(rows);
    };
    w.command("&Imprimir", print).icon("printer");
    w.cancel("&Salir");
    w.run();
}

void InventarioConteo1_Brw() {
    // Without any category no window opens.
    if (!anyCategory()) return;
    InventML inv;
    ProductBrowse w("Carga conteo inventario", inv);
    List& rows = w.products({By::code, By::name, By::reference}, ProductBrowse::Panel::shown);
    w.icon();
    rows.column("Código", inv.codpro, "s15").column("Descripción", inv.descrip1, "s60");
    rows.column("Conteo 1", inv.conteo1, dct->maskcant);
    // Unlike with the labels, the arrows store the number and go on typing in the next product,
    // which suits counting down a shelf.
    typeDownLastColumn(w, rows, inv, {.enter = CellKey::stores, .tab = CellKey::stores, .arrows = CellKey::typesOn},
                       "Escriba lo contado: Enter guarda, las flechas guardan y pasan al siguiente producto.");
    w.cancel("&Salir");
    w.run();
}

}  // namespace shop::inventory
