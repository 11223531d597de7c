#include "data/products/alternatives.h"

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/picker.h"
#include "data/tables/prodequivalencias.h"
#include "data/tables/prodreemplazos.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace {

template <class Row>
struct Family {
    const char *list, *owner, *form, *field;
    qv::Text<15> Row::*other;
    bool (*update)(Request, Row&);
};
constexpr Family<ProdEquivalencias> equivalents{
    "Selección de equivalencias",        "Equivalencias del Producto:", "Equivalencias", "Equivalencia:",
    &ProdEquivalencias::codequivalencia, Update_Equivalencias};
constexpr Family<ProdReemplazos> replacements{
    "Selección de reemplazos",     "Reemplazos del Producto:", "Reemplazos", "Reemplazo:",
    &ProdReemplazos::codreemplazo, Update_Reemplazos};

InventML productOf(const std::string& code) {
    InventML inv;
    inv.codpro = code;
    qv::getOrClear(inv);
    return inv;
}

template <class Row>
std::string choose(const Family<Row>& family, const std::string& product) {
    InventML owner = productOf(product), inv;
    std::string name = owner.codpro + "  " + owner.descrip1;
    qv::Decimal<3, 17> stock;
    Row row;
    Browse w(family.list, Request::Select, row, {}, family.update, family.list);
    w.rows.view().join(inv, {{inv.codpro, row.*family.other}}).only(row.codpro, std::string(product));
    w.rows.view().sort({{inv.codpro}});
    w.rows.column("Código", inv.codpro);
    w.rows.column("Descripción", inv.descrip1);
    w.rows.column("Referencia", inv.codref);
    w.rows.column("Existencias", stock, dct->maskcant);
    w.rows.row([&](Style&) { stock = totalStock(inv); });
    w.text(family.owner, name);
    w.locator().tip("Indique el código del producto a buscar.");
    if (dct->reconversion)
        w.command(dct->nombremoneda, [&] { Muestra_Precios_BC(inv); }).enableIf([&] { return inv.rid != 0; });
    return w.run() ? productOf(row.*family.other).codpro.str() : "";
}

template <class Row>
bool edit(const Family<Row>& family, Request request, Row& row, bool fixed, bool store = true) {
    InventML inv, other;
    const bool fast = dct->rap_compras || dct->rap_ventas;
    const auto picker = fast ? SeleccInventario_REM_EQU_RAPIDA : SeleccInventario_REM_EQU;
    Form w(fixed ? family.form : "Productos", request, row, family.form);
    if (fixed) w.asksToLeave();
    w.entry("Producto:", row.codpro).tip("Indique el código del producto").lookup(inv, picker).locked(fixed).required();
    w.entry(family.field, row.*family.other).tip("Indique el código del producto").lookup(other, picker).required();
    w.save("&Aceptar", [&] {
        if (row.indice.empty()) row.indice = GETNUMCONTROL();
        if (store) request == Request::Insert ? qv::insert(row) : qv::update(row);
        return true;
    });
    w.cancel("&Salir");
    return w.run();
}

}  // namespace

std::string Equivalencias_Brw(const std::string& product) { return choose(equivalents, product); }
std::string Reemplazos_Brw(const std::string& product) { return choose(replacements, product); }

bool Update_Equivalencias(Request request, ProdEquivalencias& pre) { return edit(equivalents, request, pre, false); }
bool Update_Reemplazos(Request request, ProdReemplazos& prr) { return edit(replacements, request, prr, false); }
bool Update_Equivalencias_INV(Request request, ProdEquivalencias& pre, bool store) {
    return edit(equivalents, request, pre, true, store);
}
bool Update_Reemplazo_INV(Request request, ProdReemplazos& prr, bool store) {
    return edit(replacements, request, prr, true, store);
}
