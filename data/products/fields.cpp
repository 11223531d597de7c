/*
 * Reads products by code and builds the texts that label them, falling back to a numbered caption
 * where the company has set no name.
 */
#include "data/products/fields.h"

#include "data/company/session.h"
#include "runtime/store/records.h"

namespace shop {

InventML productCoded(const std::string& code) {
    InventML inv;
    inv.codpro = code;
    qv::getOrClear(inv);
    return inv;
}

std::string wholeName(const InventML& inv) {
    std::string name = inv.descrip1;
    // Empty lines are skipped, so no double or trailing spaces arise.
    for (const auto* line : {&inv.descrip2, &inv.descrip3})
        if (!line->empty()) name += " " + line->str();
    return name;
}

// A scale other than 1 or 2 is treated as 3. Without a name, scale 2 reads "Precio 2".
std::string priceName(int scale) {
    const std::string name = scale == 1 ? glo->titprecio1 : scale == 2 ? glo->titprecio2 : glo->titprecio3;
    return name.empty() ? "Precio " + std::to_string(scale) : name;
}

std::string categoryCaption(int level) {
    const std::string name = level == 1 ? dct->nomcat1 : level == 2 ? dct->nomcat2 : dct->nomcat3;
    return name.empty() ? "Categoría " + std::to_string(level) : name;
}

}  // namespace shop
