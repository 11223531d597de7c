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

/**
 * A line's commission where sellers are chosen per line: the product's own, else by the net price among its list
 * prices.
 */
Commission lineCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven);
/**
 * A line's commission for the document's seller. Services and open products have own rates. `discount` is global, in
 * percent.
 */
Commission saleCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven, const qv::Number& discount);

}  // namespace shop::sales
