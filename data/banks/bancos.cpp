/*
 * Maintains the bank accounts, lists the movements of one of them and offers two pickers.
 * Bancos_Brw opens Bancos_Frm for its rows, and its extra command leads to MovimientosBanco_Brw,
 * whose rows open in MovBancoPagos. The pickers are browses without a form, so they can only
 * choose.
 */
#include "data/tables/bancos.h"

#include "data/banks/banks.h"
#include "data/banks/movements.h"
#include "data/lookups/lookups.h"
#include "data/tables/cuentas.h"
#include "data/tables/movbanco.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

bool Bancos_Frm(Request request, Bancos& ban) {
    Cuentas account, tax;
    // Asked again whenever the form decides what to show, so the percentage and the account follow
    // the tick at once.
    const auto taxed = [&] { return ban.idb; };
    Form w("Banco", request, ban);
    w.group("Cuenta");
    w.entry("Código:", ban.codigo).required();
    w.entry("Nombre:", ban.nombre, "s40").required();
    w.entry("Número de cuenta:", ban.cuenta);
    w.entry("Cuenta contable:", ban.cuentacon).lookup(account, Cuentas_Bancos_Brw);
    // Zero stands for internal use, contrary to what a yes-or-no reading of the field suggests.
    // SeleccBancoInterno filters on that zero.
    w.option("Tipo banco:", ban.bancointerno, {{"Uso interno", 0}, {"Uso externo", 1}});
    w.group("Débito bancario");
    w.check("¿Maneja impuesto al débito bancario?", ban.idb);
    w.entry("% débito:", ban.poridb, "n5.2").showIf(taxed);
    w.entry("Cuenta del débito:", ban.cuentaidb).showIf(taxed).lookup(tax, Cuentas_Bancos_Brw);
    w.group("Conformación y cheques");
    w.entry("Teléfonos:", ban.telconf1);
    w.entry("", ban.telconf2);
    w.entry("Formato del cheque:", ban.nombreche, "s60");
    w.group("Saldos");
    // The lambda uses just ban, which outlives the form's run. It must not use the loop's
    // variables, as they are gone when it is called.
    for (const auto& [caption, balance] : {std::pair<const char*, qv::Variable>("Saldo libro:", ban.salactlib),
                                           {"Disponible:", ban.saldispo},
                                           {"Débitos diferidos:", ban.debdif},
                                           {"Créditos diferidos:", ban.credif}})
        w.text(caption, balance).showIf([&] { return hasBalances(ban); });
    w.inUse("El banco seleccionado posee movimientos, no puede ser eliminado.");
    return w.run();
}

static const std::vector<Choice> uses{{"Uso Interno", 0}, {"Uso Externo", 1}};

// Shared by the lists and pickers of accounts, so that each offers the same two orders.
static void orders(Browse& w) {
    w.order("&1) Por código", Bancos::keyban01);
    w.order("&2) Por nombre", Bancos::keyban03);
}

bool Bancos_Brw(Request request, Bancos& ban) {
    Browse w("Bancos", request, ban, {}, Bancos_Frm);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Nombre", ban.nombre, "s40");
    w.rows.column("Cuenta", ban.cuenta, "s20");
    w.rows.column("Tipo banco", ban.bancointerno).words(uses);
    orders(w);
    w.command("M&ovimientos",
              [&] {
                  Movbanco mov;
                  mov.codigo = ban.codigo;
                  // Viewing stays viewing; any other request, Select included, becomes Change,
                  // since the movements are opened to be worked on and not to pick one. The record
                  // carries only the bank's code.
                  MovimientosBanco_Brw(request == Request::View ? request : Request::Change, mov);
                  w.focus(w.rows);
              })
        .icon("list")
        .enableIf([&] { return w.rows.any(); });
    return w.run();
}

bool MovimientosBanco_Brw(Request request, Movbanco& mov) {
    // The code is copied because mov is also the record that the browse fills with its rows.
    const std::string bank = mov.codigo.str();
    Browse w("Movimientos del banco " + bank, request, mov, Movbanco::keymov04,
             [](Request wanted, Movbanco& row) { return MovBancoPagos(wanted, row); });
    w.rows.column("Fecha", mov.fecha).only(mov.codigo, bank);
    w.rows.column("Tipo", mov.tiporef)
        .words({{"Cheque", "CH"}, {"Depósito", "DP"}, {"N. Crédito", "NC"}, {"N. Débito", "ND"}});
    w.rows.column("Referencia", mov.referen);
    w.rows.column("Beneficiario", mov.beneficiario, "s40");
    w.rows.column("Débitos", mov.debitos, "n-14.2b");
    w.rows.column("Créditos", mov.creditos, "n-14.2b");
    w.consults();
    return w.run();
}

bool SeleccBanco(Request request, Bancos& ban) {
    Browse w("Bancos", request, ban);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Descripción", ban.nombre, "s40");
    orders(w);
    return w.run();
}

bool SeleccBancoInterno(Request request, Bancos& ban) {
    Browse w("Bancos de uso interno", request, ban);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Descripción", ban.nombre, "s40");
    w.rows.column("Cuenta", ban.cuenta, "s20");
    // Restricts the picker to accounts of internal use; the column still shows the word for it.
    w.rows.column("Tipo banco", ban.bancointerno).words(uses).only(ban.bancointerno, 0);
    orders(w);
    return w.run();
}

}  // namespace shop
