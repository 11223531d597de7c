#pragma once
#include <optional>
#include <string>

#include "data/tables/inventml.h"

/** A product as it was typed or scanned. Scales print codes that hold a quantity, too. */
struct TypedProduct {
    InventML inv;
    qv::Decimal<3, 17> quantity = 1;
};

/** What barcode readers with another keyboard layout make of a code is put right. `plus`: also "¿", which was "+". */
std::string scannedCode(std::string typed, bool plus = false);
/** By code or reference; nothing: there is no such product. `scales`: also by the codes that scales print. */
std::optional<TypedProduct> productTyped(const std::string& typed, bool byReference, bool scales = true);
