#include "data/products/attributes.h"

#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/tabdetalle.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

std::string attributeText(std::string_view kind, std::string_view value, std::string_view table) {
    value = qv::clip(value);
    if (kind == "A") return std::string(value);
    if (kind == "T") {
        TabDetalle dta;
        dta.codorgh = table;
        dta.codorgd = value;
        return !value.empty() && qv::get(dta) ? dta.descrip.str() : "";
    }
    qv::Number number;
    if (!qv::Number::read(value, number)) return {};
    return kind == "F" ? qv::show(number, "P##/##/####P") : qv::show(number, "n18.2b");
}

void applyDefault(const Atributos& atr, std::string_view product, AtributosxProducto& pca) {
    pca.clear();
    pca.codpro = product;
    pca.id = atr.id;
    pca.tipo = atr.tipo;
    pca.codorgh = atr.codorgh;
    if (atr.tipo == "T") pca.codorgd = atr.valdefecto1;
    pca.valor = attributeText(qv::clip(atr.tipo.str()), atr.valdefecto1.str(), atr.codorgh.str());
}
