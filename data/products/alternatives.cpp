/*
 * Lists the equivalents or replacements of a product and edits them, with one list and one form
 * for both tables. A Family holds what differs: the words, the field with the other product's code
 * and the function that edits a row. The list calls that function for its buttons, and it leads
 * back to the shared form. The form stores the row itself, unless it was opened for a product that
 * is still being edited; then the change stays in the caller's row.
 */
#include "data/products/alternatives.h"

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/picker.h"
#include "data/tables/prodequivalencias.h"
#include "data/tables/prodreemplazos.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

// The member pointer `other` lets the shared code read and write the other product's code as
// row.*family.other, whichever table the row belongs to.
template <class Row>
struct Family {
    const char *list, *owner, *form, *field;
    qv::Text<15> Row::* other;
    bool (*update)(Request, Row&);
};
constexpr Family<ProdEquivalencias> equivalents{
    "Selección de equivalencias",        "Equivalencias del Producto:", "Equivalencias", "Equivalencia:",
    &ProdEquivalencias::codequivalencia, Update_Equivalencias};
constexpr Family<ProdReemplazos> replacements{
    "Selección de reemplazos",     "Reemplazos del Producto:", "Reemplazos", "Reemplazo:",
    &ProdReemplazos::codreemplazo, Update_Reemplazos};

template <class Row>
std::string choose(const Family<Row>& family, const std::string& product) {
    InventML inv;
    std::string name = product + "  " + productCoded(product).descrip1;
    qv::Text<40> typed;
    qv::Decimal<3, 17> stock;
    Row row;
    Window w(family.list, family.list);
    w.text(family.owner, name);
    auto& box = w.entry("&Buscar:", typed).wide().tip("Indique el código del producto a buscar.");
    List& rows = w.list(row).rows(10).locate(typed);
    // Each row brings the record of the other product into inv, from which the columns, the stock
    // and the price window read.
    rows.view().join(inv, {{inv.codpro, row.*family.other}}).only(row.codpro, std::string(product));
    rows.view().sort({{row.*family.other}});
    rows.column("Código", inv.codpro).column("Descripción", inv.descrip1).column("Referencia", inv.codref);
    rows.column("Existencias", stock, dct->maskcant).orderBy(byTotalStock);
    // The stock is no field of the row. It is worked out for each row shown, and the column
    // therefore needs an order of its own.
    rows.row([&](Style&) { stock = totalStock(inv); });
    for (const int leave : {key::Enter, key::Down}) box.on(leave, [&] { w.focus(rows); });

    const auto command = [&](Label caption, Request request) -> Control& {
        // The request is captured by value, because the parameter is gone when the button is
        // pressed. The rest is captured by reference and lives until the window closes.
        const auto pressed = [&, request] {
            edit(rows, row, request, [&](Request wanted) { return family.update(wanted, row); });
        };
        return w.command(caption, pressed).hidden(!may::maintainProducts());
    };
    auto& add = command("&Agregar", Request::Insert).icon("plus");
    auto& modify = command("&Modificar", Request::Change).icon("pencil");
    maintain(rows, add, modify, command("&Borrar", Request::Delete).icon("trash-2"));
    // A row may name a product that has no record any more; it can be seen and deleted, but not
    // chosen.
    const auto exists = [&] { return rows.any() && inv.rid; };
    if (dct->reconversion) w.command(dct->nombremoneda, [&] { Muestra_Precios_BC(inv); }).enableIf(exists);
    auto& select = w.command("S&eleccionar", [&] { w.close(true); }).icon("check").main().enableIf(exists);
    rows.accepted([&] { w.post(select); });
    w.cancel("&Salir");
    w.focus(rows);
    // The product is read again after the window closes, so that a code is answered only if it
    // still exists.
    return w.run() ? productCoded(row.*family.other).codpro.str() : "";
}

/**
 * The form of an equivalent or replacement. `fixed` is the product whose form is open, which need not be stored yet.
 */
template <class Row>
bool change(const Family<Row>& family, Request request, Row& row, const InventML* fixed = nullptr) {
    // This declares two records: inv, a copy of the product that owns the row, and other, which
    // the second lookup fills.
    InventML inv = fixed ? *fixed : InventML(), other;
    const bool fast = dct->rap_compras || dct->rap_ventas;
    const auto picker = fast ? SeleccInventario_REM_EQU_RAPIDA : SeleccInventario_REM_EQU;
    const char* const tip = "Indique el código del producto";
    std::string name = inv.codpro + "  " + inv.descrip1;
    Form w(fixed ? family.form : "Productos", request, row, family.form);
    // With a fixed product the owner is only shown; otherwise it can be typed, which is how a row
    // moves to another product.
    if (fixed)
        w.asksToLeave().text("Producto:", name).size(460);
    else
        w.entry("Producto:", row.codpro).tip(tip).lookup(inv, picker).required();
    // The further lines of the description take room only when filled. The pointer is captured by
    // value, since it changes with each turn of the loop.
    for (auto* line : {&inv.descrip2, &inv.descrip3}) w.text("", *line).showIf([line] { return !line->empty(); });
    if (request == Request::Delete) {
        const std::string known = productCoded(row.*family.other).descrip1;  // of one that is gone, only the code
        w.asks("¿Desea borrar " + row.*family.other + (known.empty() ? "" : " " + withoutMnemonic(known)) + " de «" +
               family.form + "»?");
    }
    w.focus(w.entry(family.field, row.*family.other).tip(tip).lookup(other, picker).required());
    w.save("&Aceptar", [&] {
        // Only a row without an index gets a new number, so a changed row keeps its own.
        if (row.indice.empty()) row.indice = GETNUMCONTROL();
        if (!fixed) {
            if (request == Request::Insert)
                qv::insert(row);
            else
                qv::update(row);
        }
    });
    w.cancel("&Salir");
    return w.run();
}

}  // namespace

std::string Equivalencias_Brw(const std::string& product) { return choose(equivalents, product); }
std::string Reemplazos_Brw(const std::string& product) { return choose(replacements, product); }

// These two are also the update functions in the families above, so the list's buttons arrive here
// and open the form without a fixed product.
bool Update_Equivalencias(Request request, ProdEquivalencias& pre) { return change(equivalents, request, pre); }
bool Update_Reemplazos(Request request, ProdReemplazos& prr) { return change(replacements, request, prr); }
bool Update_Equivalencias_INV(Request request, ProdEquivalencias& pre, const InventML& product) {
    return change(equivalents, request, pre, &product);
}
bool Update_Reemplazo_INV(Request request, ProdReemplazos& prr, const InventML& product) {
    return change(replacements, request, prr, &product);
}

}  // namespace shop
