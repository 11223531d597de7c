/*
 * Builds the SaleRules that a window works by, from the session, the station file, the company's
 * parameters and the user's record. SaleRules::now() goes through a new SaleStart, while of()
 * takes company and user as already read. The user's rights are worked out in mayWrite() while the
 * rules are built and kept by kind in `forbidden`, where checkMayWrite() looks them up, so a
 * change of rights shows only in rules built later.
 */
#include "sales/core/sale_settings.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/company/tax_rates.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/connection.h"
#include "sales/core/sale_start.h"

namespace shop::sales {

namespace {

/** Whether the signed-in user may write such a document. `onSource`: a return on a stored one. */
bool mayWrite(SaleKind kind, bool onSource) {
    const Dct& d = *dct;
    // SOLOFAC shuts out whatever asks for `sells` or `buys`, yet it is enough by itself for an
    // invoice, and with ACCCLIENTES for a quote. Held invoices ask for neither and depend on
    // ACTESPERA alone.
    const bool sells = d.accclientes && d.accfac && !d.solofac, buys = d.accproveedores && d.acccom && !d.solofac;
    switch (kind) {
        case SaleKind::invoice:
            return d.solofac || (sells && d.facfacturacion);
        case SaleKind::deliveryNote:
            return sells && d.facnecli;
        case SaleKind::quote:
            return (d.solofac && d.accclientes) || (sells && d.facpresupuesto);
        case SaleKind::order:
            return sells && d.facpedidoscliente;
        case SaleKind::returned:
            return sells && d.actdevventas && (onSource || d.devvensinfac);
        case SaleKind::held:
            return d.actespera;
        case SaleKind::noteReturned:
            return sells && d.acc_dev_ne_ven;
        case SaleKind::purchaseReturned:
            return buys && d.actdevcompras;
        case SaleKind::supplierNoteReturned:
            return buys && d.acc_dev_ne_com;
    }
    return false;
}

}  // namespace

qv::Verdict SaleRules::checkMayWrite(SaleKind kind) const {
    // An empty verdict allows the document. Rules that of() has not filled forbid nothing, since
    // `forbidden` starts out false.
    return forbidden[static_cast<int>(kind)] ? "Ud. no está autorizado para emitir este documento." : "";
}

SaleRules SaleRules::now(SaleVariant variant) { return SaleStart(UserChoices()).rules(variant); }

SaleRules SaleRules::of(const ParameML& par, const SecUsuML& sec, SaleVariant variant) {
    const host::Ini station = stationFile();
    const Glo& g = *glo;
    const Dct& d = *dct;
    SaleRules rules;
    // Has to come first: `sourceInvoice` and `till`, read further down, are among these switches.
    static_cast<SaleSwitches&>(rules) = switchesOf(variant);
    // Refused rates end the building of the rules with an exception, before any rate is copied.
    if (const qv::Verdict rates = checkVatRates(station); rates.refused())
        throw qv::DbError(qv::Fail::refused, rates.why());
    std::ranges::copy(vatRates(station), std::begin(rules.iva));
    rules.tax2 = d.actimp2;
    rules.tax3 = d.actimp3;
    rules.formal = d.contriformal;
    rules.level = d.precioventad;
    rules.lowestLevel = par.pvpmenor;
    rules.notesWithoutPrice = d.precione;
    rules.sellerPerLine = d.venpordet;
    rules.quotes = d.accionpresupuesto;
    rules.usesRegister = d.usacaja;
    rules.followsCash = station.number("Sistemas", "CONTROLFLUJOEFECTIVO");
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
    // `sourceInvoice` matters to a customer's return only: without it the user needs DEVVENSINFAC
    // as well as ACTDEVVENTAS.
    for (int kind = 0; kind < saleKinds; ++kind)
        rules.forbidden[kind] = !mayWrite(static_cast<SaleKind>(kind), rules.sourceInvoice);
    rules.discountsLines = d.actdesctopar;
    rules.onlyTaxWithheld = !d.actnccxc;
    rules.keepsMaximum = !rules.till && !d.acc_totalcorto_fac;  // or one key would lead past the full window's limit
    rules.service = par.codpro;
    rules.serviceFormula = par.codprofor;
    // Company and user must both have it; if either lacks it, the two limits below are still
    // filled but the reduced rate stays off.
    rules.reducedVat = par.activarivareducido && sec.dsctoiva;
    rules.reducedUpTo[0] = par.montomaxdctoiva;
    rules.reducedUpTo[1] = par.montomaxdctoiva2;
    return rules;
}

}  // namespace shop::sales
