#include "data/tables/bancos.h"

#include "data/banks/banks.h"
#include "data/lookups/lookups.h"
#include "data/tables/cuentas.h"
#include "runtime/windows/browse.h"

using namespace ui;

bool Bancos_Frm(Request request, Bancos& ban) {
    Cuentas account, tax;
    const auto taxed = [&] { return ban.idb; };
    Form w("Banco", request, ban);
    w.group("Cuenta");
    w.entry("Código:", ban.codigo).required();
    w.entry("Nombre:", ban.nombre, "s40").required();
    w.entry("Número de cuenta:", ban.cuenta);
    w.entry("Cuenta contable:", ban.cuentacon).lookup(account, Cuentas_Bancos_Brw);
    w.option("Tipo banco:", ban.bancointerno, {{"Uso interno", 0}, {"Uso externo", 1}});
    w.group("Débito bancario");
    w.check("¿Maneja impuesto al débito bancario?", ban.idb);
    w.entry("% débito:", ban.poridb, "n5.2").showIf(taxed);
    w.entry("Cuenta del débito:", ban.cuentaidb).showIf(taxed).lookup(tax, Cuentas_Bancos_Brw);
    w.group("Conformación y cheques");
    w.entry("Teléfonos:", ban.telconf1);
    w.entry("", ban.telconf2);
    w.entry("Formato del cheque:", ban.nombreche, "s60");
    w.inUse("El banco seleccionado posee movimientos, no puede ser eliminado.");
    return w.run();
}

static const std::vector<Choice> uses{{"Uso Interno", 0}, {"Uso Externo", 1}};

bool Bancos_Brw(Request request, Bancos& ban) {
    Browse w("Bancos", request, ban, {}, Bancos_Frm);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Nombre", ban.nombre, "s40");
    w.rows.column("Cuenta", ban.cuenta, "s20");
    w.rows.column("Tipo banco", ban.bancointerno).words(uses);
    w.order("&1) Por código", Bancos::keyban01);
    w.order("&2) Por nombre", Bancos::keyban03);
    return w.run();
}

bool SeleccBanco(Request request, Bancos& ban) {
    Browse w("Bancos", request, ban);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Descripción", ban.nombre, "s40");
    w.order("&1) Por código", Bancos::keyban01);
    w.order("&2) Por nombre", Bancos::keyban03);
    return w.run();
}

bool SeleccBancoInterno(Request request, Bancos& ban) {
    Browse w("Bancos de uso interno", request, ban);
    w.rows.column("Código", ban.codigo);
    w.rows.column("Descripción", ban.nombre, "s40");
    w.rows.column("Cuenta", ban.cuenta, "s20");
    w.rows.column("Tipo banco", ban.bancointerno).words(uses).only(ban.bancointerno, 0);
    w.order("&1) Por código", Bancos::keyban01);
    w.order("&2) Por nombre", Bancos::keyban03);
    return w.run();
}
