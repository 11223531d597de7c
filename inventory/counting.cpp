/*
 * Shows two product lists into which figures are typed: how many labels to print of each product,
 * and the first count of the stock. In both, a figure goes straight into the highlighted row or
 * through a small form, and either way services are refused first. The label quantities are kept
 * in the product table itself, so the label list empties them before it opens and the report finds
 * them there.
 */
#include "data/company/session.h"
#include "data/products/list.h"
#include "inventory/lists.h"
#include "reports/reports.h"
#include "runtime/session.h"
#include "runtime/store/records.h"

using namespace ui;
using By = ProductBrowse::By;

namespace {

/** Figures typed down a list belong to products; the row stays as it was. */
void onlyProducts(const InventML& inv) {
    // tipinv is true for a service. The throw ends the edit at this point, so in ask() the form is
    // not even built.
    if (inv.tipinv)
        throw qv::DbError(qv::Fail::refused,
                          "El registro seleccionado es un servicio. No puede ser modificado a través de este proceso");
}

/** The figure of the highlighted row in a window of its own, for those who do not type it into the list. */
void ask(List& rows, InventML& inv, const char* caption, qv::Variable figure, Label picture) {
    // `figure` has to refer to a field of this same `inv`, because that is the row the form works
    // on.
    edit(rows, inv, Request::Change, [&](Request request) {
        onlyProducts(inv);
        Form w("Modificando producto", request, inv, "Conteo");
        w.text("Producto:", inv.codpro);
        w.text("Descripción:", inv.descrip1);
        w.entry(caption, figure, picture);
        return w.run();
    });
}

/** Those of the last time, of whatever station. */
void clearMarks() {
    const Wait wait("Un momento por favor....", "Limpiando marcados anteriores...");
    // One statement for the whole table, on the connection that products use. The condition spares
    // the rows that are already 0.
    qv::connectionOf(InventML::description()).prepared("UPDATE \"IVPROSER\" SET \"MARCA\"=0 WHERE \"MARCA\"<>0").run();
}

/** As many of each product as were marked. */
void printLabels() {
    PrintRequest request;
    request.file = formatFile({}, "Etiquetas");
    // The request is captured by value, so the job does not depend on this function's locals. A
    // report without rows becomes a message to the user.
    qv::beside([request] {
        if (runReport("Formatos_EtiquetasInventario", request) == print::Outcome::empty)
            throw print::Trouble("No ha indicado la cantidad de etiquetas de ningún producto.");
    });
}

}  // namespace

void InventarioEtiquetas_Brw() {
    // Comes before the list is built, so that no earlier quantity shows up in it.
    clearMarks();
    InventML inv;
    ProductBrowse w("Impresión etiquetas inventario", inv);
    List& rows = w.products({By::code, By::name});
    w.icon();
    rows.column("Código", inv.codpro, "s15").column("Descripción", inv.descrip1, "s50");
    rows.column("Existencias", w.stock, dct->maskcant);
    rows.column("Cantidad", inv.marca, "n2b").width(9).inPlace([&] { onlyProducts(inv); });
    rows.column("Nivel 1", inv.codigo, "s6").column("Nivel 2", inv.grupoinv).column("Nivel 3", inv.lineainv);
    w.searchCommand();
    // Needs a highlighted row, hence disabled while the list is empty.
    w.command("&Modificar", [&] { ask(rows, inv, "Cantidad:", inv.marca, "n2b"); }).icon("pencil").enableIf([&] {
        return rows.any();
    });
    w.attributeSearches(true);
    w.command("&Imprimir", printLabels).icon("printer");
    w.cancel("&Salir").icon("log-out");
    w.run();
}

void InventarioConteo1_Brw() {
    if (!anyCategory()) return;
    InventML inv;
    ProductBrowse w("Carga conteo inventario", inv);
    List& rows = w.products({By::code, By::name, By::reference}, ProductBrowse::Panel::shown);
    w.icon();
    rows.column("Código", inv.codpro, "s15").column("Descripción", inv.descrip1, "s60");
    rows.column("Conteo 1", inv.conteo1, dct->maskcant).inPlace([&] { onlyProducts(inv); });
    w.searchCommand();
    w.command("&Modificar", [&] { ask(rows, inv, "Conteo 1:", inv.conteo1, dct->maskcant); })
        .icon("pencil")
        .enableIf([&] { return rows.any(); });
    w.cancel("&Salir").icon("log-out");
    w.run();
}
