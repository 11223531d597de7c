#pragma once
#include <cstdint>

#include "data/money.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/vendedores.h"

namespace shop::sales {

/** What a line brings its seller, and whoever collects it. */
struct Commission {
    enum Type : std::uint8_t {  // DET:COMISTIP
        none,
        service,
        belowLowest,
        aboveHighest,
        lowerRange,
        upperRange,
        generic,
        amountPerUnit,
        percentOfProduct,
    };
    std::uint8_t type = none;
    Money seller, collector;
    qv::Number percent;  // of the product itself
};

/** The price of one unit after the discount of its line and, in percent, that of the document. */
Money netPrice(const DetMovML& det, const qv::Number& discount);

/** Where sellers are chosen per line: by the product, else by the place of the net price among its list prices. */
Commission lineCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven);
/** Of a saved document's seller: services and open products have rates of their own. `discount`: global, in percent. */
Commission saleCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven, const qv::Number& discount);

}  // namespace shop::sales
