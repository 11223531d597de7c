/*
 * Holds the rules that a customer's record obeys from its first defaults to its storing.
 * beginCustomer fills the record from the form's use, the user's rights and the session's
 * settings; checkTermsGranted and checkIdLength refuse what may not be stored; settleCustomer then
 * clears the terms whose switch is off. The limits come from the shared glo and dct, so the same
 * record can pass for one user and be refused for another.
 */
#include "data/customers/rules.h"

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/users/permissions.h"

namespace shop {

namespace {

// Gives 0 when no case applies: for the quick price when pvpcargaclirap is above 3, and for
// byRight when the user holds actprecio.
std::uint8_t firstPrice(CustomerUse::Price price) {
    if (price == CustomerUse::quickPrice && dct->pvpcargaclirap <= 3) return dct->pvpcargaclirap;
    if (price == CustomerUse::byRight && !dct->actprecio) return dct->valprecio;
    return 0;
}

// Credit is permitted at once except for quickCredit, where the user's own clirappercred decides.
// Limit and days are filled in even if that is off; settleCustomer clears them before storing.
void firstCredit(ProCliML& pro, CustomerUse::Credit credit) {
    pro.percredito = credit != CustomerUse::quickCredit || glo->clirappercred;
    if (credit == CustomerUse::companyDays) pro.diascre = dct->valdiasvenc;
    if (credit == CustomerUse::quickCredit) {
        pro.limitecre = qv::Number(glo->clirapmtocred);
        pro.diascre = glo->clirapdiascred;
    }
}

}  // namespace

void beginCustomer(ProCliML& pro, const CustomerUse& use) {
    // Set aside because the record is primed next, and the proposed code has to outlive that.
    const qv::Text<25> code = pro.codigo;
    pro.prime();
    pro.tipreg = docSide::customer;
    pro.codigo = pro.rif = code;
    pro.codven = use.codven;
    // A use that names an empty zone keeps it empty; the user's default stands in where the use
    // names none at all.
    pro.codzon = use.codzon ? use.codzon : glo->clirapcodzona.str();
    pro.tipocli = use.tipocli ? use.tipocli : glo->cliraptipoclien.str();
    if (pro.tipocli.empty()) pro.tipocli = "Consumidor Final";  // the sales book leaves out who has no kind
    if (pro.tipocli == "Regimen Especias") pro.tipocli = "Regimen Especial";  // users store this kind misspelt
    pro.precio = firstPrice(use.price);
    pro.porretimp = dct->porretimpcli;
    if (use.has(CustomerUse::ownDiscounts)) {
        pro.pormaxdespar = qv::Number(dct->pormaxdespar);
        pro.pormaxdesglo = qv::Number(dct->pormaxdesglo);
    }
    if (dct->actcredito) firstCredit(pro, use.credit);
}

std::string nameOfParts(const ProCliML& pro) {
    if (pro.nombre1.empty() && pro.nombre2.empty() && pro.apellido1.empty() && pro.apellido2.empty()) return {};
    const auto part = [](const qv::TextField& text) { return std::string(qv::clip(text.str())); };
    // The blank between two parts stays when one is missing: Ana without a second name, of the
    // family Perez Diaz, becomes "Ana ,Perez Diaz".
    const std::string given = part(pro.nombre1) + " " + part(pro.nombre2);
    const std::string family = part(pro.apellido1) + " " + part(pro.apellido2);
    return family == " " ? std::string(qv::clip(given)) : given + "," + family;  // a company has no surname
}

void settleCustomer(ProCliML& pro, bool adding) {
    // Must come before the next test, which then clears limit and days of such a customer.
    if (pro.nombre.str().starts_with('?')) pro.percredito = false;
    // Who may not grant credit leaves that of a stored customer as it is
    if (!pro.percredito && (adding || dct->actcredito || pro.nombre.str().starts_with('?')))
        pro.limitecre = 0, pro.diascre = 0;
    pro.tipocomercio = qv::upper(pro.tipocomercio.str());
    if (!pro.calcimpuesto) pro.porret = 0;
    if (!pro.conespecial) pro.porretimp = 0;
    fillEmptyRegions(pro);
}

void fillEmptyRegions(ProCliML& pro) {
    for (qv::Text<40>* region : {&pro.nombreegeo1, &pro.nombreegeo2, &pro.nombreegeo3})
        if (region->empty()) *region = noRegion;
}

// Works in two stages: first what holds for everybody, then the user's own maximums, which concern
// new customers of users without maintainFiles. Each complaint carries the field at fault, so a
// form can lead the user there.
qv::Complaint checkTermsGranted(ProCliML& pro, bool adding) {
    const auto noShare = [](const qv::Number& percent) { return percent < 0 || percent > 100; };
    constexpr auto discount = "El descuento máximo de un cliente debe estar entre 0 y 100 %.";
    constexpr auto withheld = "El porcentaje de retención debe estar entre 0 y 100 %.";
    const qv::Complaint impossible = qv::firstFailed({
        {noShare(pro.pormaxdespar), discount, pro.pormaxdespar},
        {noShare(pro.pormaxdesglo), discount, pro.pormaxdesglo},
        {noShare(pro.porretimp), withheld, pro.porretimp},
        {noShare(pro.porret), withheld, pro.porret},
        {pro.limitecre < 0, "El límite de crédito no puede ser negativo.", pro.limitecre},
        {pro.diascre < 0, "Los días de crédito no pueden ser negativos.", pro.diascre},
        {pro.diasbloqueo < 0, "Los días de tolerancia no pueden ser negativos.", pro.diasbloqueo},
        {adding && pro.calcimpuesto && pro.porret != 0 && !may::setIncomeTaxRate(),
         "La tasa de retención de ISLR la indica quien mantiene los clientes.", pro.porret},
    });
    if (impossible.refused() || !adding || may::maintainFiles()) return impossible;
    // With 5 as the user's maximum, 5 passes and 6 is refused. A maximum of 0 is not "unlimited":
    // it refuses every discount above 0.
    const qv::Number ownLine = dct->pormaxdespar, ownGlobal = dct->pormaxdesglo;
    const std::string most = "Ud. puede dar a un cliente nuevo hasta " + ownLine.plain() +
                             " % de descuento parcial y " + ownGlobal.plain() + " % de descuento global.";
    return qv::firstFailed({
        {pro.pormaxdespar > ownLine, most, pro.pormaxdespar},
        {pro.pormaxdesglo > ownGlobal, most, pro.pormaxdesglo},
    });
}

qv::Verdict checkIdLength(std::uint8_t kind, std::string_view id) {
    static constexpr struct {
        std::uint8_t kind;
        std::size_t most;
        const char* name;
    } limits[] = {{1, 9, "La cédula física"}, {2, 10, "La cédula jurídica"}, {3, 11, "El DIMEX"}, {4, 10, "El NITE"}};
    // For kind 2, ten characters pass and eleven are refused. A kind outside the table, or another
    // country, falls through to the empty verdict.
    if (dct->paislicencia == "502")
        for (const auto& limit : limits)
            if (limit.kind == kind && qv::length(qv::clip(id)) > limit.most)
                return limit.name + std::string(" no puede contener más de ") + std::to_string(limit.most) +
                       " caracteres";
    return {};
}

}  // namespace shop
