/*
 * Lets the user choose a customer, supplier or gym member from the one table they share. Each
 * public function sets up its columns and its own filter and then calls parties, which adds the
 * common filter and search, runs the list and notes the chosen code in the session.
 */
#include "data/company/session.h"
#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/scanner.h"

using namespace ui;

namespace shop {

// Keeps the reserved customer out of the list, whatever other filter the list has.
void listParties(Browse& w, ProCliML& pro) {
    w.rows.where("reservado", "CODIGO <> '" + std::string(reservedCustomer) + "'");
    w.search(pro.nombre,
             "Indique el nombre a buscar o parte del mismo. Puede usar el * antes o después de la palabra.");
}

/** Runs a list of customers or suppliers, who share one table. */
static bool parties(Browse& w, Request request, ProCliML& pro) {
    listParties(w, pro);
    w.searchesAnew();
    const bool chosen = w.run();
    if (chosen && request == Request::Select) glo->codigo = pro.codigo;
    return chosen;
}

bool SelecClientes(Request request, ProCliML& pro) {
    Browse w("Clientes disponibles", request, pro, ProCliML::keypro01);
    w.rows.column("Código", pro.codigo);
    w.rows.column("Nombre", pro.nombre, "s60").only(pro.tipreg, docSide::customer);
    // The test uses a record of its own, so that a scan which matches no customer leaves the
    // caller's record as it was.
    takeScans(w, [](const std::string& card) {  // a product is the next line of the sale below
        ProCliML holder;
        holder.tipreg = docSide::customer;
        holder.codigo = card;
        return qv::get(holder);
    });
    return parties(w, request, pro);
}

bool SelecProveedores(Request request, ProCliML& pro) {
    Browse w("Proveedores", request, pro, ProCliML::keypro01);
    w.rows.column("Código", pro.codigo);
    w.rows.column("Descripción", pro.nombre, "s60").only(pro.tipreg, docSide::supplier);
    return parties(w, request, pro);
}

bool SelecClientesGYM(Request request, ProCliML& pro) {
    Browse w("Afiliados disponibles", request, pro, ProCliML::keypro03);
    w.rows.column("Código", pro.codigo);
    // The other lists fix the side to one value. This one takes every side but 0, which needs a
    // written condition.
    w.rows.column("Nombre", pro.nombre, "s60").where("clientes", "TIPREG <> 0");
    w.locator("Buscar &código:");
    w.searchButton.caption("Buscar en nombre");
    return parties(w, request, pro);
}

}  // namespace shop
