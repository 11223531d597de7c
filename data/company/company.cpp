/*
 * Reads the company and fiscal printer records and brings them into the session. loadCompany
 * passes the whole record to useCompany and sets the open period from the closing date, while
 * followCompany copies just the fields in takenBySales. A missing record ends in a DbError of kind
 * gone.
 */
#include "data/company/company.h"

#include <algorithm>

#include "data/company/period.h"
#include "data/company/texts.h"
#include "runtime/store/records.h"

namespace shop {

namespace {

constexpr const char* takenBySales[] = {"ACTIMP2",     "ACTIMP3",      "IMPPOR2",      "IMPPOR3",      "IDIMPUESTO2",
                                        "IDIMPUESTO3", "CONTRIFORMAL", "PORRETIMPCLI", "PRECIOVENTAD", "PVPMENOR"};

}  // namespace

ParameML company() {
    ParameML par;
    par.control = 1;
    if (!qv::get(par)) tellCompanyMissing();
    return par;
}

void tellCompanyMissing() { throw qv::DbError(qv::Fail::gone, "Falta el registro de la empresa en la base de datos."); }

void followCompany(const ParameML& par) {
    // Fields are matched by name, so each name in the list must exist in the company record and in
    // the session.
    for (const char* field : takenBySales) dct->field(field).write(par.field(field).read());
    // An unset level becomes 3, which is also what a new company record starts with.
    if (!dct->precioventad) dct->precioventad = 3;
}

bool isTakenBySales(std::string_view field) { return std::ranges::count(takenBySales, field) > 0; }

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
