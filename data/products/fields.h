#pragma once
#include <array>
#include <string>

#include "data/tables/inventml.h"

namespace shop {

/** The product's fields that exist once per warehouse or per price, for loops: inv.*stockFields[i] */
inline constexpr std::array stockFields{&InventML::existencia, &InventML::existencia2, &InventML::existencia3,
                                        &InventML::existencia4, &InventML::existencia5};
inline constexpr std::array placeFields{&InventML::ubicacion1, &InventML::ubicacion2, &InventML::ubicacion3,
                                        &InventML::ubicacion4, &InventML::ubicacion5};
inline constexpr std::array priceFields{&InventML::precio1, &InventML::precio2, &InventML::precio3};
inline constexpr std::array marginFields{&InventML::utilprecio1, &InventML::utilprecio2, &InventML::utilprecio3};
inline constexpr std::array fromFields{&InventML::descala1, &InventML::descala2, &InventML::descala3};
inline constexpr std::array toFields{&InventML::hescala1, &InventML::hescala2, &InventML::hescala3};
inline constexpr std::array commissionFields{&InventML::montocom1, &InventML::montocom2, &InventML::montocom3};

/** The width in characters that a column needs for a whole barcode. */
inline constexpr int barCode = 16;

/** The order of a list by what all warehouses hold together. */
inline constexpr const char* byTotalStock =
    "+INV:EXISTENCIA&INV:EXISTENCIA2&INV:EXISTENCIA3&INV:EXISTENCIA4&INV:EXISTENCIA5";

/** The product or service with this code; an empty record when there is none. */
InventML productCoded(const std::string& code);
/** Joins the product's three descriptions into one text. */
std::string wholeName(const InventML& inv);
/** Whether the product has prices. Supplies that the shop uses up itself (category 9999) have none. */
inline bool hasPrices(const InventML& inv) { return inv.codigo != "9999"; }

/** The company's own names for a price and for a level of categories, both numbered from 1. */
std::string priceName(int scale);
std::string categoryCaption(int level);

}  // namespace shop
