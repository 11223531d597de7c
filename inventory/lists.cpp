/*
 * Shows the lists of products and of services and runs the commands on the highlighted row.
 * Copying, renaming and deleting each test rights or kind first, then ask the user, and only then
 * do the work through done, which tells a failure and returns false. Their results steer the list:
 * a code to go to, where an empty one means there is no copy and the old one that nothing was
 * renamed. The browse writes the row into the caller's record, so functions that must not disturb
 * it work on a copy.
 */
#include "inventory/lists.h"

#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/products/codes.h"
#include "data/products/information.h"
#include "data/products/list.h"
#include "data/tables/secusuml.h"
#include "inventory/form.h"
#include "inventory/goods.h"
#include "runtime/store/records.h"

using namespace ui;
using By = ProductBrowse::By;

namespace {

/** A right that is tested whenever it is used. */
bool mayChangeCodes() {
    // The user's record is read at each call, so a right withdrawn meanwhile counts at once.
    // Without a user, or when the record isn't found, there is no right.
    SecUsuML sec;
    sec.coduser = glo->coduser;
    return !sec.coduser.empty() && qv::get(sec) && sec.modifcodigos;
}

// Returns a code that codeRefused had nothing against, or empty when the user leaves. An empty
// from stands for a new product; otherwise it is the code to be replaced.
std::string askCode(Label title, Label caption, const std::string& from, const char* none, const char* name) {
    qv::Text<15> code;
    Window w(title, name);
    auto& field = w.entry(caption, code).wide();
    w.save("&Aceptar", [&] {
         // The reason is shown at the field, and returning false keeps the window open.
         const std::string why = codeRefused(from, code);
         if (!why.empty()) w.refuse(field, why);
         return why.empty();
     }).selected([&] {
        if (code.empty()) message(none), w.focus(field);
    });
    w.cancel("&Salir");
    return w.run() ? code.str() : "";
}

/** Changing and deleting services has a window of its own. */
bool isService(const InventML& inv, const char* done) {
    // The result tells the caller to stop; the message has been given already.
    if (inv.tipinv)
        message("El registro seleccionado es un servicio. No puede ser " + std::string(done) +
                " a través de este proceso");
    return inv.tipinv;
}

/** Runs what changes many rows; a failure is told and has changed nothing. */
template <class Work>
bool done(const char* notice, const char* failed, Work work) {
    try {
        // The notice ends with the try block, before the handler shows its message. Errors other
        // than DbError pass through to the caller.
        const Wait wait(notice);
        work();
        return true;
    } catch (const qv::DbError& error) {
        message(std::string(failed) + " Error: " + texts::reason(error), Icon::error);
        return false;
    }
}

// True only when the product was really deleted: a service, a missing right, a no or a failure all
// give false.
bool deleted(const InventML& inv) {
    if (isService(inv, "eliminado")) return false;
    if (!dct->prodel) return message("No tiene permiso para eliminar productos."), false;
    return ask("Este proceso elimina el producto y todos sus relacionados.|Como facturas estadisticas...etc.|¿Esta "
               "seguro de ejecutarlo?") &&
           done("Un momento por favor ....", "Eliminando producto", [&] { deleteProduct(inv.codpro); });
}

// Deleting never opens the form. Requests other than Change and Delete go straight to it, even
// when the highlighted row is a service.
bool change(Request request, InventML& inv) {
    if (request == Request::Delete) return deleted(inv);
    if (request == Request::Change && isService(inv, "modificado")) return false;
    return Updateproductos(request, inv);
}

/** The code of the copy; empty: there is none. */
std::string copied(InventML inv) {
    // The record comes by value, so reading it again leaves the list's own alone. What is copied
    // is the row as stored now; if it is gone, there is no copy.
    if (!ask("Esta Ud. Seguro de copiar el producto " + inv.descrip1, true) || !qv::reread(inv)) return {};
    // With automatic codes nothing is asked, and the empty code makes copyGoods draw the next
    // number. Otherwise an empty code means the user gave none.
    const std::string code = glo->codproau ? "" : Pideproducto();
    if (code.empty() && !glo->codproau) return message("No se indicó el código del nuevo producto."), "";
    std::string copy;
    // The result of done needs no test: after a failure the copy's code is still empty.
    done("Un momento por favor ....", "Agregando producto", [&] { copy = copyGoods(inv, code); });
    return copy;
}

/** The new code, or the old one when nothing came of it. */
std::string renamed(const std::string& from) {
    if (!mayChangeCodes()) return message("No tiene permiso para modificar códigos."), from;
    const std::string to = PidenuevoPro(from);
    if (to.empty()) return message("No se indicó el nuevo código de producto."), from;
    // The change runs only after a yes, and the new code is returned only if it succeeded.
    const bool changed = ask("Esta seguro de cambiar el código de producto " + from + " por " + to) &&
                         done("Um momento por favor, este proceso puede demorar...", "Cambiando código",
                              [&] { changeProductCode(from, to); });
    return changed ? to : from;
}

}  // namespace

std::string Pideproducto() {
    return askCode("Indique nuevo código", "Nuevo Producto :", {}, "No ha indicado el código del nuevo producto",
                   "Pideproducto");
}
std::string PidenuevoPro(const std::string& from) {
    return askCode("Indique nuevo código", "Nuevo código:", from, "No se indicó el nuevo código de producto.",
                   "PidenuevoPro");
}

void Inventario_Brw() {
    if (!anyCategory()) return;
    InventML inv;
    ProductBrowse w("Productos", inv);
    List& rows = w.products({By::code, By::name, By::reference});
    w.icon();
    rows.column("Código", inv.codpro, "s15");
    rows.column("Descripción", inv.descrip1, "s60");
    rows.column("Referencia", inv.codref, "s25").width(14);
    rows.column(dct->nomcat1, inv.codigo, "s15").width(10);
    rows.column(dct->nomcat2, inv.grupoinv, "s19").width(12);
    rows.column(dct->nomcat3, inv.lineainv, "s19").width(12);
    rows.column("Proveedor", inv.codigoprov, "s15").width(10);
    w.commandsRight();
    const auto some = [&] { return rows.any(); };

    w.maintained(Request::Change, [&](Request request) { return change(request, inv); });
    // Hiding is a convenience for the user; deleted tests the same right itself.
    w.remove->hidden(!dct->prodel);
    auto& copy = w.command("&Copiar", [&] { w.go(copied(inv)); }).icon("copy").enableIf(some);
    // The key doesn't pass through the button's own condition, so it looks for a row first.
    w.on(key::Ctrl + 'C', [&] {
        if (rows.any()) w.post(copy);
    });
    w.searchCommand();
    w.attributeSearches(false);
    w.command("&Información", [&] { ConsultaInfoProducto(inv.codpro); }).icon("info").enableIf(some);
    w.command("Compras", [&] { Ver_compras(inv.codpro); }).enableIf(some);
    // Hidden or not is settled while the window is built; renamed tests the right again when used.
    w.command("Cambiar código", [&] { w.go(renamed(inv.codpro)); }).enableIf(some).hidden(!mayChangeCodes());
    w.cancel("&Salir").icon("log-out");
    w.run();
}

bool Servicios_Brw(Request request, InventML& inv) {
    if (!anyCategory("No posee departamentos definidos, No se pueden crear el servicio.")) return false;
    // Moving through the list overwrites the record, so the caller's is kept to be put back unless
    // a service is chosen.
    const InventML before = inv;
    ProductBrowse w("Servicios", inv);
    List& rows = w.products({By::name, By::code});
    rows.view().only(inv.tipinv, 1);
    rows.column("Descripción", inv.descrip1, "s60");
    rows.column("Código", inv.codpro, "s15");
    rows.column(dct->nomcat1, inv.codigo, "s15");
    rows.column(dct->nomcat2, inv.grupoinv, "s19");
    rows.column(dct->nomcat3, inv.lineainv, "s19");
    w.searchCommand();
    w.maintained(request, [&](Request wanted) { return UpdateServicios(wanted, inv); });
    const bool selecting = request == Request::Select;
    auto& select = w.command("S&eleccionar", [&] {
        // Reads the service afresh for the caller. One deleted meanwhile can't be chosen, and the
        // list stays open.
        if (qv::reread(inv)) w.close(true);
    });
    select.icon("check").hidden(!selecting).enableIf([&] { return rows.any(); });
    // When selecting, accepting a row does the same as the button, and the list starts at the
    // service the caller had.
    if (selecting) select.main(), rows.accepted([&] { w.post(select); }), w.go(before.codpro);
    w.cancel("&Salir").icon("log-out");
    const bool chosen = w.run();
    if (!chosen) inv = before;
    // False after the window closes only means that a selection was abandoned; plain upkeep gives
    // true.
    return chosen || !selecting;
}
