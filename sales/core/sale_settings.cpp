#include "sales/core/sale_settings.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"

namespace shop::sales {

SaleRules SaleRules::now(SaleVariant variant) {
    const ParameML par = companyForSale();
    const Glo& g = *glo;
    const Dct& d = *dct;
    SaleRules rules;
    static_cast<SaleSwitches&>(rules) = switchesOf(variant);
    if (const qv::Verdict rates = checkVatRates(); rates.refused()) throw qv::DbError(qv::Fail::refused, rates.why());
    std::ranges::copy(vatRates(), std::begin(rules.iva));
    rules.tax2 = d.actimp2;
    rules.tax3 = d.actimp3;
    rules.formal = d.contriformal;
    rules.level = d.precioventad;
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
    rules.reducedVat = par.activarivareducido && qv::get(sec) && sec.dsctoiva;
    rules.reducedUpTo[0] = par.montomaxdctoiva;
    rules.reducedUpTo[1] = par.montomaxdctoiva2;
    return rules;
}

}  // namespace shop::sales
