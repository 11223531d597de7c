#pragma once
#include <string>

#include "runtime/windows/window.h"

struct ClientesAmpliada;
struct ProCliML;

namespace shop {

struct CustomerUse;

/**
 * Customers: the list that maintains them, and the forms of one. Whoever writes a document asks for a new one with
 *
 *     if (std::string code = typed; newCustomer(pro, code)) …         // the stored row is in pro
 *     w.entry("&Cliente:", cpd.codigo).lookup(pro, SelecClientes).within(pro.tipreg, 1);      // data/lookups
 *
 * False: given up, and the record is as it was.
 */
bool Clientes_Brw(ui::Request request, ProCliML& pro);
bool Clientes_Frm(ui::Request request, ProCliML& pro);         // with an Insert: a code in it is proposed
bool ClientesEXPRESS_Frm(ui::Request request, ProCliML& pro);  // adds with the defaults of the signed-in user
/** What is known of a new customer already. */
struct KnownBuyer {
    std::string name, taxId, address;
};
/**
 * Opens one of the customer forms of data/customers/uses.h: customerForm(Request::Insert, pro, customerUses::patient)
 */
bool customerForm(ui::Request request, ProCliML& pro, const CustomerUse& use, const KnownBuyer& known = {});

/** The form that the user adds customers with while he sells; `code` is proposed. */
bool newCustomer(ProCliML& pro, const std::string& code = {});

/** Lists the additional fields of the customer that the record names. */
bool Brw_SelecCampoAdd(ui::Request request, ClientesAmpliada& cad);
bool Upd_CampoAdicional(ui::Request request, ClientesAmpliada& cad);

}  // namespace shop
