/*
 * Holds the table of what differs between the kinds of sale, and gathers the settings of session,
 * company, user and station into one SaleRules. kindOf() finds a row by its enumerator or by the
 * pair of numbers that menus use. SaleRules::now() builds a new snapshot at each call, so a later
 * change to the shared variables does not reach rules already built.
 */
#include "sales/core/rules.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/goods.h"
#include "data/company/session.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"

namespace {

using enum SaleKind;
using enum KindOfSale::Stock;
using enum KindOfSale::Paid;
using P = ParameML;
constexpr bool yes = true, no = false;

// clang-format off
constexpr KindOfSale kinds[] = {
//   kind          type       menu  counter                stock      paid     account figures complete worth 0 last  description             failure
    {invoice,      "FAC",     1, 0, &P::nroinifac,         less,      net,     yes,    yes,    yes,     no,     1,    "Factura ",             "Creando factura"},
    {deliveryNote, "N/E",     1, 1, &P::nroinitra,         less,      nothing, no,     no,     yes,     yes,    2,    "N/E o remisión ",      "Creando Nota de Entrega o remisión"},
    {quote,        "PRE",     2, 0, &P::nroinipre,         untouched, typed,   no,     no,     no,      no,     3,    "Cotizaciones ",        "Creando cotizaciones"},
    {order,        "PEDxCLI", 4, 0, &P::nropedcli,         reserved,  typed,   no,     no,     no,      yes,    0,    "Pedido cliente ",      "Creando cotización"},
    {returned,     "DEVxFAC", 3, 0, &P::nro_nc_dev_ventas, more,      typed,   no,     yes,    no,      no,     4,    "Devolución Factura ",  "Creando devolución factura"},
    {held,         "FACxESP", 1, 0, &P::nrofacesp,         untouched, nothing, no,     no,     yes,     no,     0,    "Factura sin Reserva ", "Creando factura"},
};
// clang-format on

}  // namespace

// The enumerator is the index and is not checked, so the rows of `kinds` must stand in the order
// of SaleKind.
const KindOfSale& kindOf(SaleKind kind) { return kinds[static_cast<std::size_t>(kind)]; }

const KindOfSale& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida) {
    return *std::ranges::find_if(kinds, [&](const KindOfSale& k) {
        // Any TIPSALIDA but 0 counts as 1, so 1 with 5 gives the delivery note. Invoice and held
        // share 1 with 0, and the invoice wins as the earlier row. The held row comes last and
        // matches everything, so there is always a result: 2 with 1 gives held.
        return (k.movimiento == movimiento && k.tipsalida == (tipsalida ? 1 : 0)) || k.kind == held;
    });
}

SaleRules SaleRules::now(SaleCounter counter) {
    const Glo& g = *glo;
    const Dct& d = *dct;
    SaleRules rules;
    // Has to come before the price level, which reads `freeLevel` from these switches.
    static_cast<SaleSwitches&>(rules) = switchesOf(counter);
    const ParameML par = company();
    std::ranges::copy(vatRates(), std::begin(rules.iva));
    rules.tax2 = d.actimp2;
    rules.tax3 = d.actimp3;
    rules.formal = d.contriformal;
    // A level from the switches wins: `freeLevel` 2 over a PRECIOVENTAD of 1 gives 2, and
    // `freeLevel` 0 gives 1.
    rules.level = rules.freeLevel ? rules.freeLevel : d.precioventad;
    rules.notesWithoutPrice = d.precione;
    rules.sellerPerLine = d.venpordet;
    rules.quotes = d.accionpresupuesto;
    rules.usesRegister = d.usacaja;
    rules.followsCash = host::Ini(host::programFolder() / "Quorvis.ini").number("Sistemas", "CONTROLFLUJOEFECTIVO");
    rules.creditDays = g.diasven;
    rules.date = d.fechaproceso;
    rules.vatWithheld = qv::Number(d.porretimpcli);
    rules.user = g.coduser;
    rules.vatName = g.idimpuesto;
    rules.exchange = d.factorcambio;
    rules.currency = d.signomoneda;
    rules.authorisation = d.nroautoriza;
    rules.authorised = d.fechaautoriza;
    rules.issuePoint = d.nroptoemision;
    rules.service = par.codpro;
    rules.serviceFormula = par.codprofor;
    SecUsuML sec;
    sec.coduser = g.coduser;
    // The user's row is read only if the company has the reduced rate active, and DSCTOIVA counts
    // only after that read succeeds. A user who is not found gets no reduced VAT.
    rules.reducedVat = par.activarivareducido && qv::get(sec) && sec.dsctoiva;
    rules.reducedUpTo[0] = par.montomaxdctoiva;
    rules.reducedUpTo[1] = par.montomaxdctoiva2;
    return rules;
}
