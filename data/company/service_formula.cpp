#include "data/company/service_formula.h"

#include "runtime/values/expression.h"

namespace shop {

static qv::Names namesOf(ServiceAmounts& amounts) {
    qv::Names names;
    names.add("MONTOPRODUCTOS", amounts.goods).add("MONTOSERVICIOS", amounts.services);
    names.add("MONTOIMPUESTO", amounts.tax).add("MONTOTOTALFACTURA", amounts.total);
    return names;
}

qv::Verdict checkServiceFormula(std::string_view formula) {
    ServiceAmounts amounts;
    qv::Names names = namesOf(amounts);
    const qv::Expression expression(formula, names);
    if (expression.error().empty()) return {};
    return "La fórmula del servicio automático no se puede calcular: " + expression.error();
}

qv::Number servicePrice(std::string_view formula, ServiceAmounts amounts) {
    qv::Names names = namesOf(amounts);
    return qv::Expression(formula, names).number(names);
}

}  // namespace shop
