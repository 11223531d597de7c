/*
 * Runs six lists in which accounts are assigned to existing rows. Each public function declares
 * its table's record, describes list and form in a Master and passes both to listAccounts, which
 * opens the browse; the browse calls editAccounts for the row to change. The account references in
 * the Master point into that record, so it has to live until the browse ends. For masters with a
 * third party, the answer about the first account enables or disables the second entry.
 */
#include "posting/windows/account_lists.h"

#include <span>
#include <string>
#include <vector>

#include "data/company/company.h"
#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/tables/departml.h"
#include "data/tables/inventml.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "posting/windows/account_entry.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::posting {

namespace {

struct AccountColumn {
    // Refers into the record that the public function declared; list column and form entry both
    // bind to it.
    Account& field;
    const char* caption;
    const char* heading;  // null: the list does not show it
};

/** The differences between the six lists and their forms. */
struct Master {
    const char *listName, *listTitle;
    const char *formName, *formTitle, *codeCaption;
    qv::Variable code, name;
    qv::KeyNo byCode, byName;
    // Needs at least one element, because addAccountEntries takes front() without a test.
    std::vector<AccountColumn> accounts;
    // If set, `accounts` must hold exactly two elements. With one, followAccount would meet a null
    // pointer; with three, it would steer the last entry instead of the second.
    bool hasThirdParty = false;  // it is the second of the accounts
    const char* nameHeading = "Descripción";
    // Restricts the rows before the browse runs. Left empty, the list gets no restriction.
    Hook<void(List&)> narrow = {};
};

// The order matters: the first entry gets the hook that steers the second.
std::vector<AccountColumn> accountAndThirdParty(Account& account, Account& thirdParty) {
    return {{account, "Cuenta Contable:", "Cuenta Contable"}, {thirdParty, "Cuenta Tercero:", "Cuenta Tercero"}};
}

// `thirdParty` is a reference to the caller's pointer because the hook is made before the second
// entry exists. The hook reads the pointer when it runs, and by then the loop below has set it.
void addAccountEntries(Window& w, const Master& master, const ParameML& par, Control*& thirdParty) {
    const auto followAccount = [&w, &thirdParty](bool allowed) {
        thirdParty->enable(allowed);
        w.refresh();  // the focus must find the entry as it is now
        // The focus is moved on only if the user left the entry with one of these forward keys.
        // After another key, or while the whole window is being accepted, it stays where the
        // window puts it.
        const bool goesOn = w.key() == key::Enter || w.key() == key::Tab || w.key() == key::Down;
        if (allowed && goesOn && !w.accepting()) w.focus(*thirdParty);
    };
    const AccountColumn& first = master.accounts.front();
    // Masters without a third party pass an empty hook, which the entry tests before it calls.
    accountEntry(w, first.caption, first.field, par, master.hasThirdParty ? followAccount : Hook<void(bool)>());
    // The first account already has its entry, so the loop starts at the second. For a service it
    // adds the credit sales and the purchases accounts.
    for (const AccountColumn& column : std::span(master.accounts).subspan(1))
        thirdParty = &accountEntry(w, column.caption, column.field, par);
}

/** Only the columns that changed are written, so balances and stock stay as the tills leave them. */
template <class Row>
bool editAccounts(const Master& master, Request request, Row& row, const ParameML& par) {
    // Must live in this function and not in addAccountEntries: the hook still uses it during
    // w.run(), after that call has returned.
    Control* thirdParty = nullptr;
    Form w(master.formTitle, request, row, master.formName);
    w.text(master.codeCaption, master.code);
    w.text("Descripción:", master.name, "s40");
    addAccountEntries(w, master, par, thirdParty);
    w.leaves("&Salir");
    return w.run();
}

template <class Row>
void listAccounts(Row& row, const Master& master) {
    // The parameters are copied once per list, so accounting folders that are changed meanwhile
    // count from the next time the list is opened.
    const ParameML par = company();
    // The account entries bind through `master`, and so to the record given to listAccounts, not
    // through `edited`.
    const auto form = [&](Request request, Row& edited) { return editAccounts(master, request, edited, par); };
    Browse w(master.listTitle, Request::Change, row, master.byCode, form, master.listName);
    w.insertButton.hidden();
    w.deleteButton.hidden();
    if (master.narrow) master.narrow(w.rows);
    w.rows.column("Código", master.code, "s15");
    w.rows.column(master.nameHeading, master.name, "s40");
    // A column without a heading is left out here but keeps its entry in the form, as with the
    // purchases account of a category.
    for (const AccountColumn& column : master.accounts)
        if (column.heading) w.rows.column(column.heading, column.field, "s22").width(16);
    w.order("Por &Código", master.byCode, "&Localizar:");
    w.order("Por &Descripción", master.byName, "&Localizar:");
    w.run();
}

// Customers and suppliers share one table and differ by `tipreg`, so one function serves both;
// `side` picks the filter and the texts.
void listParties(int side) {
    const bool customers = side == docSide::customer;
    ProCliML pro;
    // Captures `pro` and `side` by reference, which holds because listAccounts runs the browse to
    // its end before it returns. The reserved customer's code is left out on both sides.
    const auto ofSide = [&](List& rows) {
        rows.only(pro.tipreg, side).where("reservado", "PRO:CODIGO <> '" + std::string(reservedCustomer) + "'");
    };
    listAccounts(pro, {.listName = customers ? "Clientes_Consolida" : "Proveedores_Consolida",
                       .listTitle = customers ? "Cuentas contables y terceros - Clientes"
                                              : "Cuentas contables y terceros - Proveedores",
                       .formName = customers ? "Clientes_Frm_Consolida" : "Proveedores_Frm_Consolida",
                       .formTitle = customers ? "Asignación contable cliente" : "Asignación contable proveedor",
                       .codeCaption = customers ? "Cliente:" : "Proveedor:",
                       .code = pro.codigo,
                       .name = pro.nombre,
                       .byCode = ProCliML::keypro01,
                       .byName = ProCliML::keypro02,
                       .accounts = accountAndThirdParty(pro.cuentacon, pro.cuentater),
                       .hasThirdParty = true,
                       .narrow = ofSide});
}

}  // namespace

void Clientes_Consolida() { listParties(docSide::customer); }
void Proveedores_Consolida() { listParties(docSide::supplier); }

// Sets no `narrow`, so sellers and collectors appear in one list, without a filter from here.
void Vendedores_Consolida() {
    Vendedores ven;
    listAccounts(ven, {.listName = "Vendedores_Consolida",
                       .listTitle = "Cuentas contables y terceros - Vendedores - Cobradores",
                       .formName = "Vendedores_Frm_Consolida",
                       .formTitle = "Asignación contable vendedor",
                       .codeCaption = "Vendedor:",
                       .code = ven.codven,
                       .name = ven.nombre,
                       .byCode = Vendedores::keyven01,
                       .byName = Vendedores::keyven02,
                       .accounts = accountAndThirdParty(ven.cuentacon, ven.cuentater),
                       .hasThirdParty = true});
}

void Servidores_Consolida() {
    Servidores svd;
    listAccounts(svd, {.listName = "Servidores_Consolida",
                       .listTitle = "Cuentas contables y terceros - Servidores",
                       .formName = "Servidores_Frm_Consolida",
                       .formTitle = "Asignación contable servidor",
                       .codeCaption = "Servidor:",
                       .code = svd.codser,
                       .name = svd.nombre,
                       .byCode = Servidores::keysvd01,
                       .byName = Servidores::keysvd02,
                       .accounts = accountAndThirdParty(svd.cuentacon, svd.cuentater),
                       .hasThirdParty = true});
}

// Shows the inventory rows whose `tipinv` is 1. The three accounts are independent of one another,
// so `hasThirdParty` stays false and no entry disables another.
void Servicios_Consolida() {
    InventML inv;
    listAccounts(inv, {.listName = "Servicios_Consolida",
                       .listTitle = "Cuentas contables y centros de costo - Servicios",
                       .formName = "Servicios_Frm_Consolida",
                       .formTitle = "Asignación contable servicio",
                       .codeCaption = "Servicio:",
                       .code = inv.codpro,
                       .name = inv.descrip1,
                       .byCode = InventML::keyinv16,
                       .byName = InventML::keyinv15,
                       .accounts = {{inv.cuentaventacon, "Cuenta ventas contado:", "Venta Contado"},
                                    {inv.cuentaventacre, "Cuenta ventas crédito:", "Venta Crédito"},
                                    {inv.cuentacompracon, "Cuenta compras:", "Compra"}},
                       .narrow = [&](List& rows) { rows.only(inv.tipinv, 1); }});
}

// The form offers four accounts, but the list shows the two for sales, since the other two have a
// null heading.
void Categoria1consolidar_Brw() {
    DepartML dep;
    listAccounts(dep, {.listName = "Categoria1consolidar_Brw",
                       .listTitle = "Cuentas contables Categoria",
                       .formName = "Categoria1consolidar_Frm",
                       .formTitle = "Asignación contable Categoria 1",
                       .codeCaption = "Código:",
                       .code = dep.codigo,
                       .name = dep.nombre,
                       .byCode = DepartML::keydep01,
                       .byName = DepartML::keydep02,
                       .accounts = {{dep.cuentaventacon, "Cuenta ventas contado:", "Cuenta ventas"},
                                    {dep.cuentaventacre, "Cuenta ventas crédito:", "Cuenta Crédito"},
                                    {dep.cuentacompracon, "Cuenta compras:", nullptr},
                                    {dep.ctainvreal, "Cuenta real inventario:", nullptr}},
                       .nameHeading = "Nombre"});
}

}  // namespace shop::posting
