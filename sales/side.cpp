/*
 * Holds the side windows of a line form: price level, long description, stock by warehouse, who
 * served, and the parts of a kit. Each one is modal and works on the line or detail it is given.
 * All but the kit's list write to it only after the user has accepted; Componentes_Brw changes the
 * kit's parts one at a time through changePart, and those changes stay however its list is closed.
 * Lists show local row copies, and the row's position leads back to the price level or part it
 * stands for.
 */
#include "sales/side.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/goods.h"
#include "data/lookups/lookups.h"
#include "data/products/prices.h"
#include "data/tables/almacen.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia";

}  // namespace

void Precios(DetMovML& det, const InventML& inv) {
    struct Level {
        qv::Text<20> name;
        // Only the price without tax goes into the line; the taxed one is there for the user to
        // compare.
        qv::Decimal<2, 17> price, taxed;
    } level;
    std::vector<Level> levels;
    for (int i = 1; i <= 3; ++i)
        levels.push_back(
            {glo->field("TITPRECIO" + std::to_string(i)).read().asText(), priceOf(inv, i), priceWithTax(inv, i)});
    Window w("Cambio precio", "Precios");
    List& list = w.list(level, levels);
    list.column("", level.name);
    list.column("Precio", level.price, "n17.2");
    list.column("Precio + " + glo->idimpuesto.str(), level.taxed, "n17.2");
    list.rows(3).accepted([&] { w.close(true); });
    w.command("&Aceptar", [&] { w.close(true); }).icon("check").main();
    w.cancel("&Salir");
    w.opened([&] { w.focus(list); });
    if (!w.run()) return;
    // Rows count from 0 and price levels from 1, so the second row gives level 2. `level` still
    // holds the chosen row after the window has closed. The line's total is not worked out again
    // here.
    det.precio = static_cast<std::uint8_t>(list.row() + 1);
    det.precosuni = level.price;
}

void DescripcionAmpliada(Line& line) {
    Ampliada typed = line.amp;
    // The proposal goes into the copy, so a cancel leaves the line without a long description.
    // Only the first text decides: if it is empty, the description is offered even when later ones
    // are filled.
    if (typed.desapliada.empty()) typed.desapliada = line.det.descrip1;
    const ParameML par = company();
    Window w("Descripción ampliada", "DescripcionAmpliada");
    w.arrowsMove();
    w.group();
    for (int i = 1; i <= 10; ++i) {
        // The two tables number their fields differently: the widths run from DESAMP01 to
        // DESAMP10, while the texts are DESAPLIADA, then DESAPLIADA2 to DESAPLIADA10.
        const std::string two = (i < 10 ? "0" : "") + std::to_string(i);
        ParameML widths = par;
        const long long width = widths.field("DESAMP" + two).read().number.whole();
        w.entry(i == 1 ? "Texto:" : "", typed.field("DESAPLIADA" + (i == 1 ? std::string() : std::to_string(i))),
                "s" + std::to_string(width ? width : 40))
            .tip("Descripción Ampliada del Producto " + two);
    }
    w.ok();
    w.cancel();
    if (w.run()) line.amp = typed;
}

void Existencia(DetMovML& det, const InventML& product) {
    struct Place {
        qv::Text<3> code;
        qv::Text<40> name;
        qv::Decimal<3, 17> stock, left;
        qv::Text<40> where;
    } place;
    std::vector<Place> places;
    qv::Decimal<3, 17> all, quantity = det.cantidad, after;
    InventML inv = product;
    // The row of the line's present warehouse. It stays at the first row if the line's code is
    // none of 01 to 05.
    int present = 0;
    for (int i = 1; i <= 5; ++i) {
        const std::string n = std::to_string(i);
        Almacen alm;
        alm.codigo = "0" + n;
        const bool known = qv::get(alm);
        const qv::Number stock = stockIn(inv, alm.codigo.str()).read().number;
        all += stock;
        if (det.codalent == alm.codigo) present = i - 1;
        // What would be left takes off the quantity of this line alone: a stock of 2 and a
        // quantity of 5 give -3, which the list colours as danger.
        places.push_back({alm.codigo, known ? alm.nombre.str() : "Desconocido", known ? stock : qv::Number(),
                          stock - quantity, inv.field("UBICACION" + n).read().asText()});
    }
    after = all - quantity;
    Window w("Informacion existencias", "Existencia");
    List& list = w.list(place, places);
    list.column("", place.code).width(3);
    list.column("Almacén", place.name);
    list.column("Existencias", place.stock, dct->maskcant);
    list.column("Saldo", place.left, dct->maskcant);
    list.column("Ubicación", place.where);
    list.rows(5).row([&](Style& row) {
        if (place.left < 0) row.colour = Tone::danger;
    });
    list.accepted([&] { w.close(true); });
    w.group();
    w.text("Existencia Total:", all, dct->maskcant);
    w.text("Cantidad esta transacción:", quantity, dct->maskcant);
    w.text("Saldo Total:", after, dct->maskcant);
    w.command("&Aceptar", [&] { w.close(true); }).icon("check").main();
    w.cancel("&Salir");
    // The list opens on the line's own warehouse, so accepting without moving keeps it.
    w.opened([&] { list.go(present), w.focus(list); });
    // Without cambiardeposito the window is for information only, and accepting changes nothing.
    if (w.run() && dct->cambiardeposito) det.codalent = place.code;
}

void askWhoServed(const Draft& draft, Line& line, const InventML& inv) {
    // A product that needs a server is asked for one even where sellers are chosen per line; the
    // two questions do not follow each other.
    const bool service = inv.usaservidor;
    if (!service && !draft.rules.sellerPerLine) return;
    qv::Text<15> code = service ? line.det.codser : line.det.codven;
    Servidores svd;
    Vendedores ven;
    Window w(service ? "Datos de servidor" : "Datos de vendedor", service ? "PideServidor" : "PideVendedor");
    w.group();
    w.text(service ? "Servicio:" : "Producto:", line.det.descrip1);
    if (service)
        w.entry("Servidor:", code)
            .lookup(svd, Servidores_Brw)
            .needed("No ha indicado el servidor, del servicio.")
            .tip("Indique el servidor que atendió el servicio.");
    else
        w.entry("Vendedor:", code).lookup(ven, SelectVendedor).needed("No ha indicado el código del vendedor.");
    w.ok();
    w.cancel("&Salir");
    if (!w.run()) return;
    if (service) {
        svd.codser = code;
        // A code without a record leaves the line with the person it had.
        if (qv::get(svd)) serveLine(line.det, inv, svd);
    } else {
        ven.codven = code;
        if (qv::get(ven)) sellLine(line.det, inv, ven);
    }
}

// Kits

namespace {

/** Quantity and serials of a part; its price is the product's. */
void changePart(const Draft& draft, Line& part) {
    InventML inv;
    inv.codpro = part.det.codpro;
    if (!qv::get(inv)) return;
    // Everything, serials included, is entered into this copy, so a cancel leaves the part as it
    // was.
    Line typed = part;
    Window w("Componente", "MovimientoComponente_Frm");
    w.group();
    w.text("Producto:", typed.det.codpro);
    w.text("Descripción:", typed.det.descrip1);
    w.entry("Cantidad:", typed.det.cantidad, dct->maskcant);
    w.entry("Precio:", typed.det.precosuni, "n17.2");
    w.total("Total:", typed.det.total, "n17.2");
    w.computed([&] { totalLine(typed.det); });
    // The order of the conditions matters: the serial window opens only for a product with serials
    // and a quantity other than 0. If it returns false, the part is not accepted.
    w.save("&Aceptar", [&] { return !inv.usaserial || !typed.det.cantidad || VendeSeriales(draft, typed); });
    w.cancel("&Salir");
    if (!w.run()) return;
    completeLine(typed, inv, draft.pro.tipocli.str(), draft.rules);
    // Set after completeLine so that this state is the one that stays. A price of 0 with a
    // quantity of 2 is withoutPrice, but with a quantity of 0 the part is plain, since nothing of
    // it is sold. Lacking serials need no case here, because the save has already insisted on
    // them.
    typed.det.tipodet = !typed.det.precosuni && typed.det.cantidad != 0 ? withoutPrice : plain;
    part = typed;
}

// Gives the sentence for what is missing, or null if nothing is. Parts with a quantity of 0 do not
// count, and missing serials are named before missing prices.
const char* lacking(const Line& kit) {
    const auto any = [&](LineState state) {
        return std::ranges::any_of(
            kit.parts, [&](const Line& part) { return part.det.tipodet == state && part.det.cantidad != 0; });
    };
    return any(withoutSerials) ? "Existen productos a los cuales no se le han asignados los seriales."
           : any(withoutPrice) ? "Existen productos sin precio."
                               : nullptr;
}

}  // namespace

bool Componentes_Brw(const Draft& draft, Line& kit) {
    std::vector<DetMovML> rows;
    DetMovML row;
    qv::Decimal<2, 17> all;
    // Rebuilds the rows and their sum from the kit. It has to run after each change and before the
    // list reloads, because the rows are copies. The sum is only shown and not written to the kit.
    const auto read = [&] {
        rows.clear();
        all = 0;
        for (const Line& part : kit.parts) rows.push_back(part.det), all += part.det.total;
    };
    read();
    Window w("Componentes de un compuesto", "Componentes_Brw");
    w.text(kit.det.descrip1);
    List& list = w.list(row, rows);
    list.column("", {});
    list.column("Código", row.codpro);
    list.column("Descripción", row.descrip1);
    list.column("Cántidad", row.cantidad, dct->maskcant);
    list.column("Precio", row.precosuni, "n15.2");
    list.column("Total", row.total, "n16.2");
    list.row([&](Style& style) {
        if (row.tipodet == withoutSerials || row.tipodet == withoutPrice)
            style.icon = "info", style.colour = Tone::warning;
    });
    const auto change = [&] {
        // A plain part lacks nothing and cannot be opened, so a part that has been completed is
        // closed to further changes in this list.
        if (list.row() < 0 || row.tipodet == plain) return;
        changePart(draft, kit.parts[static_cast<std::size_t>(list.row())]);
        read();
        list.reload();
    };
    list.rows(8).accepted(change);
    w.text("Total Compuesto:", all);
    w.command("&Modificar", change).icon("pencil");
    w.cancel("&Salir").main();
    const bool delivers = draft.kind == SaleKind::invoice || draft.kind == SaleKind::deliveryNote;
    // Only an invoice or a delivery note insists on complete parts. There the user is asked
    // whether to leave the product out; agreeing closes the window, and the function then returns
    // false.
    w.closing([&] {
        const char* const why = delivers ? lacking(kit) : nullptr;
        return !why || ask(std::string(why) + "|¿Desea dejar el producto sin agregar?", false, warning);
    });
    w.run();
    return !delivers || !lacking(kit);
}
