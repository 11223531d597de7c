#pragma once
#include <optional>
#include <string>

#include "data/tables/inventml.h"

namespace shop {

/** A product as it was typed or scanned. Scales print codes that hold a quantity, too. */
struct TypedProduct {
    InventML inv;
    qv::Decimal<3, 17> quantity = 1;
};

/** Corrects a code from a scanner with another keyboard layout. With `plus`, "¿" also becomes "+". */
std::string scannedCode(std::string typed, bool plus = false);

std::optional<TypedProduct> productOf(const std::string& code);
/** Finds a product by code or reference. With `scales`, the codes that scales print are understood too. */
std::optional<TypedProduct> productTyped(const std::string& typed, bool byReference, bool scales = true);

/** The quantity on all orders of a kind: "PEDxCLI" of customers, "PED" to suppliers. */
qv::Number ordered(const InventML& inv, const char* tiptran);

}  // namespace shop
