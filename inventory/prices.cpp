#include <array>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/products/list.h"
#include "data/products/prices.h"
#include "data/tables/departml.h"
#include "inventory/lists.h"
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
    qv::Variable amounts[] = {inv.precio1, inv.precio2, inv.precio3};
    qv::Variable margins[] = {inv.utilprecio1, inv.utilprecio2, inv.utilprecio3};
    for (int n = 1; n <= 3; ++n) {
        const auto i = static_cast<std::size_t>(n - 1);
        auto& price = w.entry("Precio " + std::to_string(n) + ":", amounts[i], "n-18.2").touched();
        auto& margin = w.entry("% Utilidad:", margins[i], "n-8.2").beside();
        auto& withTax = w.entry("Con " + glo->idimpuesto + ":", prices.withTax[i], "n-19.2").beside();
        price.accepted([&, n] {
            if (!w.accepting()) prices.priceTyped(n);
        });
        margin.accepted([&, n] {
            if (!w.accepting() && !prices.marginTyped(n)) w.focus(margin);
        });
        withTax.accepted([&, n] {
            if (!w.accepting()) prices.withTaxTyped(n);
        });
        for (Control* field : {&price, &margin, &withTax}) field->hidden(!chosen[i]);
    }
    w.save("&Aceptar", [&] {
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
    auto& field = w.entry(dct->nomcat1 + ":", category).lookup(dep, SelecDepartamentos);
    w.text("Cambiar:");
    for (std::size_t i = 0; i < 3; ++i) w.check("Precio " + std::to_string(i + 1), chosen[i]).beside();
    List& rows = w.products({By::code, By::name, By::reference}, ProductBrowse::Panel::few).rows(11);
    w.tabs->caption("Ordenado por :");
    rows.where("clase", "INV:TIPINV = 0 AND INV:PROCOMPUESTO = 0").only(inv.codigo, category);
    rows.column("Depart.", inv.codigo).column("Código", inv.codpro).column("Descripción", inv.descrip1, "s60");
    rows.column("Referencia", inv.codref);
    w.searchCommand();
    w.command("M&ostrar", [&] {
         category.empty() ? void(rows.view().any(inv.codigo)) : void(rows.view().only(inv.codigo, category));
         rows.restart();
         w.focus(rows);
     }).icon("list");
    auto& change = w.command("&Modificar", [&] {
        edit(rows, inv, Request::Change, [&](Request request) { return Cambiaprecio_Frm(request, inv, chosen); });
    });
    change.icon("pencil").enableIf([&] { return rows.any(); });
    rows.accepted([&] {
        if (rows.any()) w.post(change);
    });
    rows.on(key::Esc, [&] {
        if (ask("Desea finalizar la actualización?")) w.focus(field);
    });
    w.cancel("&Salir").icon("log-out");
    field.selected([&] { category.clear(), chosen = {}; });  // another one: the choice begins anew
    rows.selected([&] {
        if (category.empty()) message("No ha indicado el departamento."), w.focus(field);
    });
    w.Window::run();
}
