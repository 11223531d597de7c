#pragma once
#include <optional>
#include <string>

#include "data/tables/inventml.h"

/** A product as it was typed or scanned. Scales print codes that hold a quantity, too. */
struct TypedProduct {
    InventML inv;
    qv::Decimal<3, 17> quantity = 1;
};

/** What barcode readers with another keyboard layout make of a code is put right. */
std::string scannedCode(std::string typed);
/** By code or reference; nothing: there is no such product. */
std::optional<TypedProduct> productTyped(const std::string& typed, bool byReference);
