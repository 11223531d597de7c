/*
 * Lets the user go down the products of one department and adjust up to three prices of each. The
 * ticks in the list window fill the chosen array, which the form reads whenever it opens, so one
 * choice serves product after product until the department field is entered again.
 */
#include <array>
#include <utility>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/products/fields.h"
#include "data/products/list.h"
#include "data/products/prices.h"
#include "data/tables/departml.h"
#include "inventory/lists.h"
#include "inventory/price_row.h"
#include "runtime/store/records.h"

using namespace ui;
using By = ProductBrowse::By;

namespace {

using Chosen = std::array<bool, 3>;  // which prices may be changed

/** The three prices of one product; only the chosen ones are shown. */
bool Cambiaprecio_Frm(Request request, InventML& inv, const Chosen& chosen) {
    if (request != Request::Change) return false;
    Form w("Ajuste de precios", request, inv);
    Prices prices(inv, Prices::adjustment);
    w.group();
    w.text("Producto:", inv.codpro);
    w.text("Descripción:", inv.descrip1);
    w.text("", inv.descrip2).showIf([&] { return !inv.descrip2.empty(); });
    w.text("", inv.descrip3).showIf([&] { return !inv.descrip3.empty(); });
    w.group("Precios");
    // Without the right the prices can still be read, but their fields are closed.
    for (int n = 1; n <= 3; ++n)
        if (chosen[static_cast<std::size_t>(n - 1)])
            for (Control* field : priceRow(w, inv, prices, n, "Precio " + std::to_string(n) + ":", "% Utilidad:"))
                field->enable(dct->modifprecios);
    if (chosen == Chosen{}) w.text("Marque en «Cambiar» los precios que quiere ajustar.").tone(Tone::muted);
    Prices::Amount cost = inv.costopro;
    w.computed([&] {  // another station's cost came in with a refused save: the margins are of that one now
        // The exchange returns the remembered cost and keeps the present one. From 10 to 12 it
        // compares 10 with 12 and holds the prices against the new record; next time 12 equals 12
        // and nothing happens.
        if (std::exchange(cost, inv.costopro) != inv.costopro) prices.hold(InventML(inv));
    });
    w.save("&Aceptar", [&] {
        // Tested here too, so that storing doesn't depend on the fields being closed.
        if (!dct->modifprecios) throw qv::DbError(qv::Fail::refused, "No tiene permiso para modificar precios.");
        qv::update(inv);
    });
    w.cancel("&Salir");
    return w.run();
}

}  // namespace

void Precios_Brw() {
    InventML inv;
    DepartML dep;
    qv::Text<15> category;
    Chosen chosen{};
    ProductBrowse w("Cambio manual de precio", inv);
    w.arrowsMove();
    auto& field = w.entry(categoryCaption(1) + ":", category).lookup(dep, SelecDepartamentos);
    const std::vector<By> by{By::code, By::name, By::reference};
    w.nameOrders({"Código", "Nombre", "Referencia"});
    auto& order = w.orders(by, "Ordenado por :").accepted([&] { w.reorder(); });
    w.band();
    w.text("Cambiar:").tone(Tone::muted);
    Control* last = nullptr;
    // After the loop this is the third box, from which Enter or Down goes on to the list.
    for (std::size_t i = 0; i < 3; ++i) last = &w.check("Precio " + std::to_string(i + 1), chosen[i]).beside();
    w.band();
    List& rows = w.products(by, ProductBrowse::Panel::few, [&] {
        if (!category.empty()) return;
        message("No ha indicado el departamento.");
        w.focus(field);
    });
    // Services and kits stay out; a kit's prices are those of its parts.
    rows.rows(11).where("clase", "INV:TIPINV = 0 AND INV:PROCOMPUESTO = 0").only(inv.codigo, category);
    w.sparse();
    rows.column("Depart.", inv.codigo, "s8").column("Código", inv.codpro).column("Descripción", inv.descrip1, "s60");
    rows.column("Referencia", inv.codref, "s16");

    w.searchCommand().caption("F2 B&uscar");
    auto& show = w.command("M&ostrar", [&] {
        if (!category.empty()) return w.focus(rows);
        rows.view().any(inv.codigo);  // those of all departments, to look at
        rows.restart();
    });
    show.icon("list");
    auto& change = w.command("&Modificar", [&] {
        edit(rows, inv, Request::Change, [&](Request request) { return Cambiaprecio_Frm(request, inv, chosen); });
    });
    change.icon("pencil").enableIf([&] { return rows.any(); });
    w.cancel("&Salir");

    field.selected([&] {  // another one: the choice begins anew
        category.clear();
        chosen = {};
        order.variable().write(1);
        // The show command may have lifted the limit to one department, so it is lifted and set
        // anew.
        rows.view().any(inv.codigo).only(inv.codigo, category);
        w.reorder();
    });
    order.selected([&] {
        DepartML other;
        // Coming here without a department opens the selection, but not when moving back, or the
        // user couldn't return past this field.
        if (category.empty() && !w.back() && SelecDepartamentos(Request::Select, other)) category = other.codigo;
    });
    for (const int on : {key::Enter, key::Down}) last->on(on, [&] { w.post(show); });
    // Accepting a row opens the price form; Esc asks first, then leads back to the department
    // rather than closing the window.
    rows.accepted([&] { w.post(change); }).on(key::Esc, [&] {
        if (ask("Desea finalizar la actualización?")) w.focus(field);
    });
    w.run(&field);
}
