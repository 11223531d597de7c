#include "data/company/company.h"

#include "data/company/period.h"
#include "data/company/texts.h"
#include "runtime/store/records.h"

namespace shop {

ParameML company() {
    ParameML par;
    par.control = 1;
    if (!qv::get(par)) throw qv::DbError(qv::Fail::gone, "Falta el registro de la empresa en la base de datos.");
    return par;
}

void loadCompany() {
    const ParameML par = company();
    useCompany(par);
    dct->factorcambio = 1;
    const Period period = periodAfter(par.feccierre);
    glo->fecprodes = period.from;
    glo->fecprohas = period.to;
}

void loadFiscalPrinter() {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    if (!qv::get(cfi))
        throw qv::DbError(qv::Fail::gone,
                          std::string("Error leyendo configuración fiscal..Error: ") + texts::error(35));
    useFiscalPrinter(cfi);
}

}  // namespace shop
