#include "data/customers/rules.h"

#include "data/company/session.h"

void beginCustomer(ProCliML& pro, const CustomerUse& use) {
    const qv::Text<25> code = pro.codigo;
    pro.prime();
    pro.tipreg = 1;
    pro.codigo = pro.rif = code;
    pro.codven = use.codven;
    pro.codzon = use.codzon ? use.codzon : glo->clirapcodzona.str();
    pro.tipocli = use.tipocli ? use.tipocli : glo->cliraptipoclien.str();
    pro.precio = use.tipocli || dct->pvpcargaclirap > 3 ? std::uint8_t{0} : dct->pvpcargaclirap;
    pro.porretimp = dct->porretimpcli;
    if (use.discounts == CustomerUse::own) {
        pro.pormaxdespar = qv::Number(dct->pormaxdespar);
        pro.pormaxdesglo = qv::Number(dct->pormaxdesglo);
    }
    if (!dct->actcredito) return;  // without the right there is no credit, whoever asks
    const bool quick = use.credit == CustomerUse::user;
    pro.percredito = quick ? glo->clirappercred : true;
    pro.limitecre = quick ? qv::Number(glo->clirapmtocred) : 0;
    pro.diascre = quick ? glo->clirapdiascred : dct->valdiasvenc;
}

std::string nameOfParts(const ProCliML& pro) {
    if (pro.nombre1.empty() && pro.nombre2.empty() && pro.apellido1.empty() && pro.apellido2.empty()) return {};
    const auto part = [](const qv::TextField& text) { return std::string(qv::clip(text.str())); };
    return part(pro.nombre1) + " " + part(pro.nombre2) + "," + part(pro.apellido1) + " " + part(pro.apellido2);
}

void settleCustomer(ProCliML& pro, bool adding) {
    if (pro.nombre.str().starts_with('?')) pro.percredito = false;
    // Who may not grant credit leaves that of a stored customer as it is
    if (!pro.percredito && (adding || dct->actcredito || pro.nombre.str().starts_with('?')))
        pro.limitecre = 0, pro.diascre = 0;
    pro.tipocomercio = qv::upper(pro.tipocomercio.str());
    if (!pro.calcimpuesto) pro.porret = 0;
    if (!pro.conespecial) pro.porretimp = 0;
    for (qv::Text<40>* region : {&pro.nombreegeo1, &pro.nombreegeo2, &pro.nombreegeo3})
        if (region->empty()) *region = noRegion;
}

std::string idProblem(std::uint8_t kind, std::string_view id) {
    static constexpr struct {
        std::uint8_t kind;
        std::size_t most;
        const char* name;
    } limits[] = {{1, 9, "La cédula física"}, {2, 10, "La cédula jurídica"}, {3, 11, "El DIMEX"}, {4, 10, "El NITE"}};
    if (dct->paislicencia == "502")
        for (const auto& limit : limits)
            if (limit.kind == kind && qv::length(qv::clip(id)) > limit.most)
                return limit.name + std::string(" no puede contener más de ") + std::to_string(limit.most) +
                       " caracteres";
    return {};
}
