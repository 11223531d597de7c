/*
 * Runs the windows in which products and services are listed, edited, copied, deleted and chosen.
 * The public list functions here each pick one constant ListKind and end in goodsList, which
 * builds the window from it and sends edits through editRow to the kind's form or to the deletion
 * in this code. One InventML record is shared by the list, its columns and its commands, so a
 * command acts on what that record holds when it runs. Copying, deleting and changing a code ask
 * the user first and then work behind a notice; copying and changing hand back the code the list
 * is to go to.
 */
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
#include "runtime/store/long_work.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop::inventory {

using By = ProductBrowse::By;

namespace {

/** Whether this user may change codes. The right is read again at each use, in case it was taken away meanwhile. */
bool mayChangeCodes() {
    // An empty user code counts as no right, and the table is not read for it. A user whose row is
    // not found has no right either.
    SecUsuML sec;
    sec.coduser = glo->coduser;
    return !sec.coduser.empty() && qv::get(sec) && sec.modifcodigos;
}

/** Asks for a new product code. `from` is the code that is to be changed. */
std::string askCode(const std::string& from, Label picture, const char* none, const char* name) {
    qv::Text<29> code;
    Window w("Indique nuevo código", name);
    w.entry("Nuevo Producto :", code, picture).needed(none);
    // The button closes the window only when the check passes, so a code that is returned has
    // passed checkProductCode. Leaving with Salir returns an empty string, which the callers take
    // as no answer.
    w.save("&Aceptar", [&] {
        if (w.passes({checkProductCode(from, code), code})) return true;
        // With the s29 picture, a refused code of 18 characters stays in the entry, while one of 9
        // is cleared.
        if (qv::length(code.str()) <= 15) code.clear();  // it is taken; a long one stays, to be shortened
        return false;
    });
    w.cancel("&Salir");
    return w.run() ? code.str() : "";
}

/** True: it is a service, and the user was told that services are changed and deleted in a window of their own. */
bool refuseService(const InventML& inv, const char* done) {
    // The flag itself is returned, so a caller can stop on true without a message of its own.
    if (inv.tipinv) message(notForServices(done));
    return inv.tipinv;
}

bool mayDelete() {
    if (!dct->prodel) message("No tiene permiso para eliminar productos.");
    return dct->prodel;
}

/** Shows a notice while the work runs. False: it failed, nothing was changed, and the user was told so. */
template <class Work>
bool runBehindNotice(const char* notice, const char* failed, Work work) {
    // The notice and the long work live inside the try block, so both have ended before the
    // handler shows the error. Only qv::DbError is caught; another exception passes on to the
    // caller.
    try {
        const Wait wait(notice);
        const qv::LongWork longWork;
        work();
        return true;
    } catch (const qv::DbError& error) {
        showError(error, std::string(failed) + " Error: " + texts::reason(error));
        return false;
    }
}

bool askAndDelete(const InventML& inv) {
    // A service or a missing right ends this before the question is put. True means that the user
    // agreed and deleteProduct ended without a database error.
    if (refuseService(inv, "eliminado") || !mayDelete()) return false;
    return ask("Este proceso elimina el producto y todos sus relacionados.|Como facturas, estadísticas, etc.|¿Está "
               "seguro de ejecutarlo?") &&
           runBehindNotice("Un momento por favor ....", "Eliminando producto", [&] { deleteProduct(inv.codpro); });
}

/** Asks, copies the product and returns the copy's code, or an empty one. */
std::string askAndCopy(InventML inv) {
    // The record comes by value, so reading it again refreshes this copy and leaves the list's
    // record alone. It is read after the answer, since the row may have changed while the question
    // was open.
    if (!ask("Está Ud. seguro de copiar el producto " + inv.descrip1, true) || !qv::reread(inv)) return {};
    // With codproau set, no code is asked for and copyGoods receives an empty one. Without it, an
    // empty code means that the user gave none.
    const std::string code = glo->codproau ? "" : Pideproducto();
    if (code.empty() && !glo->codproau) {
        message("No se indicó el código del nuevo producto.");
        return {};
    }
    // The key joins the source and the requested code: A1 copied to B2 gives "copy A1 B2". A
    // repeated attempt with the same pair therefore uses the same key.
    qv::LostAnswer& earlier = qv::lostAnswerOf("copy " + inv.codpro + " " + code);
    std::string copy;
    // The code is assigned only when copyGoods returns. After a database error it is still empty,
    // so the result of runBehindNotice is not needed.
    runBehindNotice("Un momento por favor ....", "Agregando producto", [&] { copy = copyGoods(inv, code, earlier); });
    return copy;
}

/** Asks for a new code and changes it. Returns the new code, or the old one when nothing was changed. */
std::string askAndChangeCode(const std::string& from) {
    // The command is hidden or shown once, when the window is built, so the right is tested again
    // here before a code is asked for.
    if (!mayChangeCodes()) {
        message("No tiene permiso para modificar códigos.");
        return from;
    }
    const std::string to = PidenuevoPro(from);
    if (to.empty()) {
        message("No se indicó el nuevo código de producto.");
        return from;
    }
    // A "no" skips the work and leaves the flag false, as a database error does. Changing A1 to B2
    // thus returns B2 after success and A1 otherwise.
    const bool changed = ask("Está seguro de cambiar el código de producto " + from + " por " + to) &&
                         runBehindNotice("Un momento por favor, este proceso puede demorar...", "Cambiando código",
                                         [&] { changeProductCode(from, to); });
    return changed ? to : from;
}

/** A list of all rows begins in the order of their codes; the others begin with the descriptions. */
enum class Rows { all, products, services };

/** The differences between the lists of products and services. */
struct ListKind {
    // Flags that a constant below leaves out are false, so gymProducts has neither tools nor
    // information.
    const char *name, *title;
    bool (*form)(Request, InventML&);
    Rows rows;
    // Read only in addRowsOfOneKind; together with Rows::all they have no effect.
    bool categories = false, supplier = false;  // columns of a list of one kind of rows
    // This flag and the next are read only in addProductCommands, which is not called for lists of
    // services.
    bool tools = false;                         // copy, purchases, change of code
    bool information = false;                   // and the searches by attributes
};
constexpr ListKind standardProducts{.name = "Inventario_Brw",
                                    .title = "Productos",
                                    .form = Updateproductos,
                                    .rows = Rows::all,
                                    .tools = true,
                                    .information = true};
constexpr ListKind clinicProducts{.name = "Inventario_Medico_Brw",
                                  .title = "Inventario",
                                  .form = Updateproductos_Medico,
                                  .rows = Rows::products,
                                  .categories = true,
                                  .supplier = true,
                                  .tools = true};
constexpr ListKind gymProducts{.name = "Inventario_GYM_Brw",
                               .title = "Productos y servicios",
                               .form = Updateproductos_GYM,
                               .rows = Rows::products};
constexpr ListKind standardServices{
    .name = "Servicios_Brw", .title = "Servicios", .form = UpdateServicios, .rows = Rows::services, .categories = true};
constexpr ListKind gymServices{.name = "Servicios_GYM_Brw",
                               .title = "Servicios",
                               .form = UpdateServicios_GYM,
                               .rows = Rows::services,
                               .categories = true};

// Services are deleted by their own form, so the right is tested before it opens. For products,
// Delete goes to askAndDelete and does not reach the form. Change refuses a service row; Insert
// and View go straight to the form.
bool editRow(const ListKind& kind, Request request, InventML& inv) {
    if (kind.rows == Rows::services) return (request != Request::Delete || mayDelete()) && kind.form(request, inv);
    if (request == Request::Delete) return askAndDelete(inv);
    if (request == Request::Change && refuseService(inv, "modificado")) return false;
    return kind.form(request, inv);
}

// No filter on tipinv is set here, so services can stand among the products. This is why editRow
// and askAndDelete call refuseService.
List& addAllRows(ProductBrowse& w, InventML& inv) {
    List& rows = w.products({By::code, By::name, By::reference});
    w.icon();
    keepWidth(rows.column("Código", inv.codpro, "s15"), barCode);
    keepWidth(rows.column("Descripción", inv.descrip1, "s60"), 28);
    rows.column("Referencia", inv.codref, "s12");
    rows.column("Nivel 1", inv.codigo, "s6");
    rows.column("Nivel 2", inv.grupoinv, "s11");
    rows.column("Nivel 3", inv.lineainv, "s8");
    return rows.column("Proveedor", inv.codigoprov, "s8");
}

List& addRowsOfOneKind(ProductBrowse& w, const ListKind& kind, InventML& inv) {
    // The captions follow the order of the By values in the next call: the first belongs to the
    // name, the second to the code. Change both together.
    w.nameOrders({"&1) Por descripción", "&2) Por código"});
    List& rows = w.products({By::name, By::code});
    // Services are the rows with tipinv 1, products those with 0: standardServices filters on 1,
    // clinicProducts on 0.
    rows.view().only(inv.tipinv, kind.rows == Rows::services ? 1 : 0);
    if (kind.rows == Rows::services) w.sparse();
    w.icon();
    keepWidth(rows.column("Descripción", inv.descrip1, "s60"), 28);
    keepWidth(rows.column("Código", inv.codpro, "s15"), barCode);
    if (kind.categories) {
        rows.column("Departamento", inv.codigo, "s10");
        rows.column("Grupo", inv.grupoinv, "s14");
        rows.column("Linea", inv.lineainv, "s14");
    }
    if (kind.supplier) rows.column("Proveedor", inv.codigoprov, "s8");
    return rows;
}

// The handlers keep references to the window, the list and the record, so these must live until
// the window has stopped running; goodsList sees to that.
void addProductCommands(ProductBrowse& w, const ListKind& kind, Request request, List& rows, InventML& inv) {
    const auto some = [&rows] { return rows.any(); };
    const bool views = request == Request::View;
    if (kind.tools) {
        auto& copy = w.command("&Copiar", [&] { w.go(askAndCopy(inv)); }).icon("copy").enableIf(some).hidden(views);
        copy.tip("Permite copiar el producto seleccionado, en otro,|con las características generales del original");
        // The shortcut posts the command instead of calling askAndCopy, so key and button take the
        // same path. In a view the button is hidden and the key is not bound.
        if (!views) rows.on(key::Ctrl + 'C', [&] { w.post(copy); });
    }
    w.searchCommand();
    if (kind.information) {
        w.attributeSearches();
        w.about("&Información", ConsultaInfoProducto).icon("info").tip("Ver información del producto seleccionado");
    }
    if (!kind.tools) return;
    w.about("Com&pras", Ver_compras).icon("shopping-cart");
    // When nothing was changed, askAndChangeCode returns the old code, and the list goes to the
    // same product again.
    auto& rename = w.command("Cambiar códi&go", [&] { w.go(askAndChangeCode(inv.codpro)); });
    rename.tip("Permite cambiar el código del producto|seleccionado");
    rename.icon("replace").enableIf(some).hidden(views || !mayChangeCodes());
}

void addSelection(ProductBrowse& w, List& rows, InventML& inv) {
    // The row is read again so that the caller receives it as it is stored now. If that fails, the
    // window stays open and another row can be chosen.
    auto& select = w.command("S&eleccionar", [&] {
        if (qv::reread(inv)) w.close(true);
    });
    select.icon("check").main().enableIf([&rows] { return rows.any(); });
    rows.accepted([&] { w.post(select); });
}

bool goodsList(const ListKind& kind, Request request, InventML& inv) {
    const bool services = kind.rows == Rows::services, selecting = request == Request::Select;
    // Tested before the record is used, so this early false leaves inv as the caller passed it.
    if (!(services ? anyCategory("No posee departamentos definidos, No se puede crear el servicio.") : anyCategory()))
        return false;
    // The list uses inv as its row record and overwrites it. This copy supplies the starting row
    // of a selection and restores the caller's values when nothing is chosen.
    const InventML before = inv;
    ProductBrowse w(kind.title, inv, kind.name);
    List& rows = kind.rows == Rows::all ? addAllRows(w, inv) : addRowsOfOneKind(w, kind, inv);
    if (services)
        w.searchCommand();
    else
        w.commandsRight();
    w.maintained(request, [&](Request wanted) { return editRow(kind, wanted, inv); });
    // This only removes the command from sight; the right is tested again through mayDelete when a
    // deletion is requested.
    if (!dct->prodel) w.remove->hidden();
    if (!services) addProductCommands(w, kind, request, rows, inv);
    if (selecting) {
        addSelection(w, rows, inv);
        w.go(before.codpro);
    }
    Control& leave = w.cancel("&Salir");
    if (!services) leave.icon("log-out");
    const bool chosen = w.run();
    if (!chosen) inv = before;
    // Leaving a Select list without a choice gives false; leaving a list opened with Change gives
    // true, though nothing was chosen there either.
    return chosen || !selecting;
}

// The record lives only for this call and the result is dropped, so the product lists hand nothing
// back.
void productList(const ListKind& kind, Request request) {
    InventML inv;
    goodsList(kind, request, inv);
}

}  // namespace

std::string notForServices(const std::string& done) {
    return "El registro seleccionado es un servicio. No puede ser " + done + " a través de este proceso";
}

// The empty first argument says that there is no earlier code. The s15 picture matches the limit
// of 15 in askCode, so a refused code is cleared here.
std::string Pideproducto() { return askCode({}, "s15", "No ha indicado el código del nuevo producto", "Pideproducto"); }
std::string PidenuevoPro(const std::string& from) {
    return askCode(from, "s29", "No se indicó el nuevo código de producto.", "PidenuevoPro");
}

void Inventario_Brw(Request request) { productList(standardProducts, request); }
void Inventario_Medico_Brw(Request request) { productList(clinicProducts, request); }
void Inventario_GYM_Brw(Request request) { productList(gymProducts, request); }
// The service lists work in the caller's own record and pass on the result of goodsList.
bool Servicios_Brw(Request request, InventML& inv) { return goodsList(standardServices, request, inv); }
bool Servicios_GYM_Brw(Request request, InventML& inv) { return goodsList(gymServices, request, inv); }

}  // namespace shop::inventory
