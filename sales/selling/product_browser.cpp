/*
 * Lets the user search the products by code, name or reference, and shows details, prices and
 * stock of the highlighted one below the list. Two records are at work: the list fills `row` with
 * just the fields of its columns, and the computed step loads the full product into `inv`, on
 * which the panel and the other fields depend. Both public functions open this same window and
 * differ in title and window name.
 */
#include "sales/selling/product_browser.h"

#include "data/company/session.h"
#include "data/products/information.h"
#include "data/products/list.h"
#include "data/tables/departml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "sales/selling/line_dialogs.h"
#include "sales/selling/product_panel.h"

using namespace ui;

namespace shop::sales {

using By = ProductBrowse::By;

namespace {

void columns(List& rows, InventML& inv) {
    rows.column("Código", inv.codpro, "s15");
    rows.column("Descripción", inv.descrip1, "s60");
    rows.column("Referencia", inv.codref).width(12);
    rows.column("Departamento", inv.codigo).width(8);
    rows.column("Grupo", inv.grupoinv).width(8);
    rows.column("Linea", inv.lineainv).width(8);
    rows.column("Proveedor", inv.codigoprov).width(10);
}

void browse(const char* title, const char* name) {
    if (!anyCategory()) return;
    InventML row, inv;  // the list reads only what it shows
    DepartML dep;
    ProductBrowse w(title, row, name);
    ProductPanel facts(w, inv);
    w.full();
    List& rows = w.products({By::code, By::name, By::reference}).rows(3);
    rows.accepted([] {});  // Enter ends a search, and the next one is typed here, too
    w.icon();
    columns(rows, row);
    w.band();
    w.column(5);
    w.group("Información de Producto o Servicio");
    w.text("").captionFrom([&] { return withoutMnemonic(inv.descrip1 + "  ·  " + facts.summary()); }).size(300).wide();
    w.text(dct->nomcat1 + ":", dep.nombre, "s40");
    w.text(dct->nomcat2 + ":", inv.grupoinv).beside();
    w.text(dct->nomcat3 + ":", inv.lineainv).beside();
    if (dct->vercostoinfovent) w.text("Costo:", inv.costoact, "n-17.2").size(80).beside();
    w.column(1);
    w.image(inv.foto).size(0, 100).wide();
    w.band();
    facts.addPrices(dct->verpreciosconiva);
    w.column();
    facts.addWarehouses();

    w.searchCommand();
    if (glo->estadiseninfoprod && may::seeProductDetails()) {
        Control& about = w.command("&Información", [&] {
            if (rows.any()) ConsultaInfoProducto(inv.codpro);
        });
        about.icon("info").tip("Ver información del producto seleccionado|[F3]");
        // The key posts the button's own command, so both take the same path, with its test for an
        // empty list.
        w.on(key::F3, [&w, &about] { w.post(about); });
    }
    w.cancel("&Salir");
    w.computed([&] {
        // Reads only when the highlighted code differs from the one already loaded. Without this
        // the product and its department would be fetched again at each recomputation.
        if (inv.codpro == (rows.any() ? row.codpro.str() : "")) return;
        inv.codpro = row.codpro;
        qv::getOrClear(inv);
        // The key of the department comes from the product, so the product has to be read first.
        dep.codigo = inv.codigo;
        qv::getOrClear(dep);
        facts.follow();
    });
    w.run();
}

}  // namespace

void Inventario_Fac_Brw() { browse("Productos y servicios", "Inventario_Fac_Brw"); }

void Inventario_Fac_Brw_POS() { browse("Productos y servicios disponibles", "Inventario_Fac_Brw_POS"); }

}  // namespace shop::sales
