#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/procliml.h"
#include "runtime/windows/browse.h"

using namespace ui;

/** Customers (side 1) and suppliers (side 0) share a table. Its code of ten points belongs to no one. */
static bool parties(Browse& w, Request request, ProCliML& pro) {
    w.rows.where("reservado", "CODIGO <> '..........'");
    const bool chosen = w.run();
    if (chosen && request == Request::Select) glo->codigo = pro.codigo;
    return chosen;
}

static constexpr const char* searchTip =
    "Indique el nombre a buscar o parte del mismo. Puede usar el * antes o después de la palabra.";

bool SelecClientes(Request request, ProCliML& pro) {
    Browse w("Clientes disponibles", request, pro, ProCliML::keypro01);
    w.rows.column("Código", pro.codigo);
    w.rows.column("Nombre", pro.nombre, "s60").only(pro.tipreg, 1);
    w.search(pro.nombre, searchTip);
    return parties(w, request, pro);
}

bool SelecProveedores(Request request, ProCliML& pro) {
    Browse w("Proveedores", request, pro, ProCliML::keypro01);
    w.rows.column("Código", pro.codigo);
    w.rows.column("Descripción", pro.nombre, "s60").only(pro.tipreg, 0);
    w.search(pro.nombre, searchTip);
    return parties(w, request, pro);
}

bool SelecClientesGYM(Request request, ProCliML& pro) {
    Browse w("Afiliados disponibles", request, pro, ProCliML::keypro03);
    w.rows.column("Código", pro.codigo);
    w.rows.column("Nombre", pro.nombre, "s60").where("clientes", "TIPREG <> 0");
    w.locator("Buscar &código:");
    w.search(pro.nombre, searchTip);
    return parties(w, request, pro);
}
