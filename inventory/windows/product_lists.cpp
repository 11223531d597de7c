#include "inventory/windows/product_lists.h"

#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/products/codes.h"
#include "data/products/fields.h"
#include "data/products/information.h"
#include "data/products/list.h"
#include "data/tables/secusuml.h"
#include "inventory/rules/product_store.h"
#include "inventory/windows/product_form.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop::inventory {

using By = ProductBrowse::By;

namespace {

/** A right that is tested whenever it is used. */
bool mayChangeCodes() {
    SecUsuML sec;
    sec.coduser = glo->coduser;
    return !sec.coduser.empty() && qv::get(sec) && sec.modifcodigos;
}

/** `from`: the code that is to be changed. */
std::string askCode(const std::string& from, Label picture, const char* none, const char* name) {
    qv::Text<29> code;
    Window w("Indique nuevo código", name);
    auto& field = w.entry("Nuevo Producto :", code, picture).needed(none);
    w.save("&Aceptar", [&] {
        const qv::Verdict verdict = checkProductCode(from, code);
        if (verdict.ok()) return true;
        message(verdict.why());
        if (qv::length(code.str()) <= 15) code.clear();  // it is taken; a long one stays, to be shortened
        w.focus(field);
        return false;
    });
    w.cancel("&Salir");
    return w.run() ? code.str() : "";
}

/** Changing and deleting services has a window of its own. */
bool isService(const InventML& inv, const char* done) {
    if (inv.tipinv) message(notForServices(done));
    return inv.tipinv;
}

bool mayDelete() {
    if (!dct->prodel) message("No tiene permiso para eliminar productos.");
    return dct->prodel;
}

/** Runs what changes many rows; a failure is told and has changed nothing. */
template <class Work>
bool done(const char* notice, const char* failed, Work work) {
    try {
        const Wait wait(notice);
        work();
        return true;
    } catch (const qv::DbError& error) {
        showError(error, std::string(failed) + " Error: " + texts::reason(error));
        return false;
    }
}

bool deleted(const InventML& inv) {
    if (isService(inv, "eliminado") || !mayDelete()) return false;
    return ask("Este proceso elimina el producto y todos sus relacionados.|Como facturas estadisticas...etc.|¿Esta "
               "seguro de ejecutarlo?") &&
           done("Un momento por favor ....", "Eliminando producto", [&] { deleteProduct(inv.codpro); });
}

bool change(Request request, InventML& inv) {
    if (request == Request::Delete) return deleted(inv);
    if (request == Request::Change && isService(inv, "modificado")) return false;
    return Updateproductos(request, inv);
}

/** The code of the copy; empty: there is none. */
std::string copied(InventML inv) {
    if (!ask("Esta Ud. Seguro de copiar el producto " + inv.descrip1, true) || !qv::reread(inv)) return {};
    const std::string code = glo->codproau ? "" : Pideproducto();
    if (code.empty() && !glo->codproau) {
        message("No se indicó el código del nuevo producto.");
        return {};
    }
    std::string copy;
    done("Un momento por favor ....", "Agregando producto", [&] { copy = copyGoods(inv, code); });
    return copy;
}

/** The new code, or the old one when nothing came of it. */
std::string renamed(const std::string& from) {
    if (!mayChangeCodes()) {
        message("No tiene permiso para modificar códigos.");
        return from;
    }
    const std::string to = PidenuevoPro(from);
    if (to.empty()) {
        message("No se indicó el nuevo código de producto.");
        return from;
    }
    const bool changed = ask("Esta seguro de cambiar el código de producto " + from + " por " + to) &&
                         done("Um momento por favor, este proceso puede demorar...", "Cambiando código",
                              [&] { changeProductCode(from, to); });
    return changed ? to : from;
}

}  // namespace

std::string notForServices(const std::string& done) {
    return "El registro seleccionado es un servicio. No puede ser " + done + " a través de este proceso";
}

std::string Pideproducto() { return askCode({}, "s15", "No ha indicado el código del nuevo producto", "Pideproducto"); }
std::string PidenuevoPro(const std::string& from) {
    return askCode(from, "s29", "No se indicó el nuevo código de producto.", "PidenuevoPro");
}

void Inventario_Brw(Request request) {
    if (!anyCategory()) return;
    InventML inv;
    ProductBrowse w("Productos", inv);
    List& rows = w.products({By::code, By::name, By::reference});
    w.icon();
    keepWidth(rows.column("Código", inv.codpro, "s15"), barCode);
    keepWidth(rows.column("Descripcion", inv.descrip1, "s60"), 28);
    rows.column("Referencia", inv.codref, "s12");
    rows.column("Nivel 1", inv.codigo, "s6")
        .column("Nivel 2", inv.grupoinv, "s11")
        .column("Nivel 3", inv.lineainv, "s8");
    rows.column("Proveedor", inv.codigoprov, "s8");
    w.commandsRight();
    const auto some = [&] { return rows.any(); };
    const bool views = request == Request::View;

    w.maintained(request, [&](Request wanted) { return change(wanted, inv); });
    if (!dct->prodel) w.remove->hidden();
    auto& copy = w.command("&Copiar", [&] { w.go(copied(inv)); }).icon("copy").enableIf(some).hidden(views);
    if (!views) rows.on(key::Ctrl + 'C', [&] { w.post(copy); });
    w.searchCommand();
    w.attributeSearches();
    w.about("&Información", ConsultaInfoProducto).icon("info");
    w.about("Com&pras", Ver_compras).icon("shopping-cart");
    auto& rename = w.command("Cambiar códi&go", [&] { w.go(renamed(inv.codpro)); });
    rename.icon("replace").enableIf(some).hidden(views || !mayChangeCodes());
    w.cancel("&Salir").icon("log-out");
    w.run();
}

bool Servicios_Brw(Request request, InventML& inv) {
    if (!anyCategory("No posee departamentos definidos, No se pueden crear el servicio.")) return false;
    const InventML before = inv;
    ProductBrowse w("Servicios", inv);
    w.nameOrders({"&1) Por descripción", "&2) Por código"});
    List& rows = w.products({By::name, By::code});
    rows.view().only(inv.tipinv, 1);
    w.sparse();
    w.icon();
    rows.column("Descripcion", inv.descrip1, "s60").column("Código", inv.codpro, "s15");
    rows.column("Departamento", inv.codigo, "s10")
        .column("Grupo", inv.grupoinv, "s14")
        .column("Linea", inv.lineainv, "s14");
    w.searchCommand();
    w.maintained(request, [&](Request wanted) {
        return (wanted != Request::Delete || mayDelete()) && UpdateServicios(wanted, inv);
    });
    if (!dct->prodel) w.remove->hidden();
    const bool selecting = request == Request::Select;
    auto& select = w.command("S&eleccionar", [&] {
        if (qv::reread(inv)) w.close(true);
    });
    select.icon("check").hidden(!selecting).enableIf([&] { return rows.any(); });
    if (selecting) {
        select.main();
        rows.accepted([&] { w.post(select); });
        w.go(before.codpro);
    }
    w.cancel("&Salir");
    const bool chosen = w.run();
    if (!chosen) inv = before;
    return chosen || !selecting;
}

}  // namespace shop::inventory
