/*
 * Shows document lines from three sides: a product's movements of one kind between two dates, its
 * purchases, and the components of a kit on one document. All of them read DetMovML through a
 * filtered view, joined to the document header or the supplier where names are needed. In the
 * movements window the kind and both dates lead to showOnly(), which replaces the filter and
 * restarts the list. The kit window first walks the lines to get its sums and warnings, then lists
 * the same lines through the same filter.
 */
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/views.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/information.h"
#include "data/products/statistics.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

namespace {

// One kind of movement, as the document type and the side it is filtered by.
struct Movement {
    const char *caption, *kind;
    int side;  // -1: any

    /** The others carry what the goods cost. */
    bool isSale() const { return side == docSide::customer || std::string_view(kind) == docKind::customerOrder; }
};
// The tabs are numbered from this order, so tab 3 shows movements[2], the sales. Side 0 stands for
// purchases and 1 for sales.
constexpr Movement movements[] = {{"&Compras", docKind::invoice, 0},
                                  {"&Dev. Compras", docKind::invoiceReturn, 0},
                                  {"&Ventas", docKind::invoice, 1},
                                  {"D&ev. Ventas", docKind::invoiceReturn, 1},
                                  {"&ODC Pendientes", docKind::purchaseOrder, -1},
                                  {"&N/E Ventas", docKind::deliveryNote, 1},
                                  {"&N/E Compras", docKind::deliveryNote, 0},
                                  {"Pedidos C&lientes Pendientes", docKind::customerOrder, -1},
                                  {"Cargos", docKind::charge, -1},
                                  {"Descargos", docKind::discharge, -1},
                                  {"Dev.N/E Ventas", docKind::deliveryReturn, 1},
                                  {"Dev.N/E Compras", docKind::deliveryReturn, 0}};

std::vector<Choice> movementTabs() {
    std::vector<Choice> tabs;
    for (const Movement& movement : movements) tabs.push_back({movement.caption, static_cast<int>(tabs.size()) + 1});
    return tabs;
}

void showOnly(const Movement& movement, List& rows, DetMovML& det) {
    qv::View& view = rows.view();
    // Drops the conditions of the tab shown before. Otherwise going from "Ventas" to "Cargos"
    // would keep side 1, although charges are listed for any side.
    view.any(det.tiptran).any(det.tipreg).only(det.tiptran, std::string(movement.kind));
    // Without a side to filter by, the lines are sorted by date and time; with one, the list
    // follows the key.
    if (movement.side < 0)
        view.sort({{det.fecemis}, {det.fechora}});
    else
        view.only(det.tipreg, movement.side).order(DetMovML::keydet08);
    rows.restart();
}

/** Restricts a view to the components of one kit of a document. */
void onlyParts(qv::View& lines, DetMovML& det, const std::string& document, const std::string& line) {
    // The kit's line is identified by its stamp, which each component carries in fhprodbase. The
    // document is needed as well, and the component mark leaves out other lines.
    lines.only(det.control, std::string(document)).only(det.fhprodbase, std::string(line)).only(det.componente, 1);
}

enum PartState { lacksSerials = 2, lacksPrice = 3, complete = 4 };  // in TIPODET of such a line

// Adds up a kit's components before the window opens. Components of 100 and 50 with a service of
// 20 give 150 for goods, 20 for services and 170 in total.
struct SoldKit {
    SoldKit(const std::string& document, const std::string& line) {
        DetMovML det;
        qv::View lines(det, DetMovML::keydet01);
        onlyParts(lines, det, document, line);
        lines.need({det.total, det.tipinv, det.tipodet, det.cantidad});
        while (lines.next()) {
            (det.tipinv ? services : goods) += det.total;
            // One such line is enough to set the flag, and later lines cannot clear it. Lines
            // without a quantity do not count as lacking anything.
            serialsMissing |= det.tipodet == lacksSerials && det.cantidad;
            priceMissing |= det.tipodet == lacksPrice && det.cantidad;
        }
        total = goods + services;
    }
    Money goods, services, total;
    bool serialsMissing = false, priceMissing = false;
};

const char* iconOfPart(const DetMovML& det) {
    // Tested before the quantity, so a complete line keeps its icon even at zero. The two warnings
    // need a quantity, as they do in SoldKit.
    if (det.tipodet == complete) return "package";
    if (!det.cantidad) return "";
    return det.tipodet == lacksSerials ? "barcode" : det.tipodet == lacksPrice ? "triangle-alert" : "";
}

}  // namespace

void InfoConsultaMovProHisFechas(const std::string& product, qv::Date from, qv::Date to) {
    InventML inv = productCoded(product);
    DetMovML det;
    CpdocuML cpd;
    // The number of the chosen tab, counted from 1, hence the `open - 1` wherever the table is
    // read.
    std::int32_t open = 1;
    // `origin` and `price` are not stored fields: the row handler fills them for each line, and
    // the columns show them.
    std::string origin, name = product + "  " + wholeName(inv);
    qv::Decimal<3, 17> units;
    Money price, amount;
    // Asked anew each time, since the answer changes with the tab: without may::seeCosts(),
    // amounts appear for sales kinds only.
    const auto showsAmounts = [&] { return may::seeCosts() || movements[open - 1].isSale(); };

    Window w(inv.tipinv ? "Movimiento Historico del Servicio..." : "Movimiento Historico del Producto...");
    w.text(inv.tipinv ? "Servicio:" : "Producto:", name);
    auto& first = w.entry("Movimiento del:", from, "d06b");
    auto& last = w.entry("Al:", to, "d06b").beside();
    w.band();
    auto& kinds = w.option("", open, movementTabs()).size(760).wide();
    List& rows = w.list(det, DetMovML::keydet08);
    rows.view().join(cpd, {{cpd.control, det.control}}).only(det.codpro, std::string(product));
    // Both days are included. The names are bound to the variables behind the two date entries, so
    // a new date works after a restart.
    rows.view().name("DESDE", from).name("HASTA", to).where("fechas", "DET:FECEMIS>=DESDE AND DET:FECEMIS<=HASTA");
    rows.view().where("guardado", "CPD:CONTROL<>''");  // a sale that is still being typed has lines, but no header
    rows.column("Fecha", det.fecemis, "d06");
    rows.column("Nro. Doc.", cpd.numref, "s11");
    rows.column("Proveedor / Cliente", cpd.nombre, "s40");
    rows.column("Cantidad", det.cantidad, dct->maskcant).total(units, "DET:CANTIDAD");
    rows.column("Devuelta", det.cantidaddev, dct->maskcant);
    // The price shown is filled in row by row, so the sum and the sort order name the stored
    // columns instead.
    rows.column("Costo - Precio U.", price, "n16.2b")
        .total(amount, "DET:CANTIDAD*DET:PRECOSUNI")
        .orderBy("+DET:PRECOSUNI");
    rows.column("Origen", origin).width(12);
    rows.row([&](Style&) {
        origin = fromDeliveryNote(det, det.tipreg) ? "Nota Entrega" : "";
        price = showsAmounts() ? qv::Number(det.precosuni) : qv::Number();
    });
    rows.rows(13).empty("No hay movimientos de este tipo entre estas fechas");
    w.group();
    w.text("Unidades:", units, dct->maskcant);
    w.text("Monto:", amount, "n-18.2").beside().tone(Tone::accent).showIf(showsAmounts);

    // Shared by the dates and the tabs. A date only refreshes the list, while a chosen kind or
    // "&Procesar" also moves the focus there.
    const auto show = [&] { showOnly(movements[open - 1], rows, det); };
    const auto process = [&] {
        show();
        if (w.key() != key::Left && w.key() != key::Right) w.focus(rows);  // the arrows go on choosing
    };
    kinds.accepted(process);
    first.accepted(show);
    last.accepted(show);
    w.command("&Procesar", process).tip("Procesar Consulta").icon("refresh-cw");
    w.focus(kinds);
    w.cancel("&Salir");
    // Applies the first tab's filter before the window runs; until then the view has no condition
    // on the kind.
    show();
    w.run();
}

void Ver_compras(const std::string& product) {
    InventML inv = productCoded(product);
    DetMovML det;
    ProCliML pro;
    const int purchases = 0;
    Window w("Histórico de compras");
    // Comparing addresses gives the caption to the first description only, so the lines after it
    // read as its continuation. Empty ones are skipped.
    for (const auto text : {&inv.descrip1, &inv.descrip2, &inv.descrip3})
        if (!text->empty()) w.text(text == &inv.descrip1 ? "Producto:" : "", *text);
    List& rows = w.list(det, DetMovML::keydet08);
    // The side is part of the match together with the code, so a purchase line finds the name of
    // an entry on its own side.
    rows.view().join(pro, {{pro.tipreg, det.tipreg}, {pro.codigo, det.codigo}});
    rows.view().only(det.codpro, std::string(product)).only(det.tipreg, purchases).only(det.tiptran, docKind::invoice);
    rows.column("Fecha", det.fecemis, "d06");
    rows.column("Proveedor", det.codigo, "s15");
    rows.column("Nombre", pro.nombre, "s50");
    rows.column("Cantidad", det.cantidad, dct->maskcant);
    if (may::seeCosts()) rows.column("Costo Unit.", det.precosuni, "n14.2");
    rows.rows(14).empty("No hay compras de este producto");
    w.cancel("&Salir").tip("Cerrar la ventana actual");
    w.run();
}

void VerComponentes(const std::string& document, const std::string& line, const std::string& kit, bool invoice) {
    InventML inv = productCoded(kit);
    // The kit may have been deleted since the document was made. The window still opens, because
    // the components come from the document's lines.
    if (inv.codpro.empty()) inv.descrip1 = "No existe";
    DetMovML det;
    // Computed once, before the list exists, so the totals and the closing warnings describe the
    // lines as they were on opening.
    SoldKit sums(document, line);
    Window w("Componentes");
    w.group();
    for (const auto text : {&inv.descrip1, &inv.descrip2, &inv.descrip3})
        if (!text->empty()) w.text("", *text);
    List& rows = w.list(det, DetMovML::keydet01);
    // The same filter as in SoldKit, so the totals belong to exactly the lines listed.
    onlyParts(rows.view(), det, document, line);
    rows.column("", {});
    rows.column("Código", det.codpro);
    rows.column("Descripción", det.descrip1);
    rows.column("Cantidad", det.cantidad, dct->maskcant);
    rows.column("Precio", det.precosuni, "n15.2");
    rows.column("Total", det.total, "n16.2");
    rows.row([&](Style& row) { row.icon = iconOfPart(det); });
    // Item 1 shows the serials and item 2 the photo. An empty list has no current line to act on,
    // so nothing happens there.
    rows.menu("&Ver Seriales|Ver &Foto", [&](int item) {
        if (rows.any()) {
            if (item == 1)
                VerSerialesfac(det);
            else
                MuestraFoto(productCoded(det.codpro).foto);
        }
    });
    rows.rows(8).accepted([] {});  // Enter stays in the list
    w.text("Monto Productos:", sums.goods, "n12.2");
    w.text("Monto Servicio:", sums.services, "n12.2").beside();
    w.total("Total Kit o Compuesto:", sums.total, "n12.2");
    w.ok("&1.- Aceptar");
    w.cancel("&Salir");
    // Warns but does not hold the window open, as it returns true in every case. Only invoices are
    // checked, and if both serials and prices are missing, just the serials are mentioned.
    w.closing([&] {
        if (invoice && sums.serialsMissing)
            message("Existen productos a los cuales no se les han asignado los seriales.", Icon::warning,
                    "Mensaje de Advertencia");
        else if (invoice && sums.priceMissing)
            message("Existen productos sin precio.", Icon::warning, "Mensaje de Advertencia");
        return true;
    });
    w.run();
}

}  // namespace shop
