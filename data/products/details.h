#pragma once
#include <cstdint>
#include <string>

#include "data/tables/inventml.h"

namespace shop {

/** Small windows about one product. They change nothing. */

void MuestraFoto(const std::string& file);
/** Shows the product's prices in the company's second currency. */
void Muestra_Precios_BC(const InventML& inv);
/** Shows the stock that a line of this quantity leaves, beside the product's limit. `side`: 1 a sale, 0 a purchase. */
void MinMax(const InventML& inv, const qv::Number& quantity, std::uint8_t side);

/** The product's stock in all warehouses together. */
qv::Number totalStock(const InventML& inv);

/** The warehouses that hold stock of their own, with their names: "01" to "05". */
struct Warehouses {
    Warehouses();                          // reads the names
    std::string caption(int index) const;  // "01 Mostrador", from 0 on
    qv::Text<40> names[5];
};

}  // namespace shop
