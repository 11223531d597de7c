#include "data/products/attributes.h"

#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/tabdetalle.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

std::string attributeText(const std::string& kind, const std::string& value, const std::string& table) {
    if (kind == "A") return value;
    if (kind == "T") {
        TabDetalle dta;
        dta.codorgh = table;
        dta.codorgd = value;
        return !dta.codorgd.empty() && qv::get(dta) ? dta.descrip.str() : "";
    }
    qv::Number number;
    if (!qv::Number::read(qv::clip(value), number)) return {};
    return kind == "F" ? qv::show(number, "P##/##/####P") : qv::show(number, "n18.2b");
}

void applyDefault(const Atributos& atr, const std::string& product, AtributosxProducto& pca) {
    pca.clear();
    pca.codpro = product;
    pca.id = atr.id;
    pca.tipo = atr.tipo;
    pca.codorgh = atr.codorgh;
    if (atr.tipo == "T") pca.codorgd = atr.valdefecto1;
    pca.valor = attributeText(atr.tipo, atr.valdefecto1, atr.codorgh);
}
