#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/inventml.h"
#include "runtime/verdict.h"

namespace shop {

/** An open product's description begins with "?". Description and price are typed on each line, and it has no stock. */
inline bool isOpenProduct(const InventML& inv) { return inv.descrip1.str().starts_with('?'); }

/** Consecutive serials from the first one: A99, A100 …; zeros in front stay. Nothing when it does not end in a digit. */
std::optional<std::vector<std::string>> GENSERIAL(std::string_view first, int count);

/** The product's stock in a warehouse, "01" to "05". Other warehouses have none: refuse the line, no stock would move. */
qv::Variable stockIn(InventML& inv, std::string_view warehouse);
/** Whether a document can take this warehouse. */
qv::Verdict checkWarehouse(std::string_view code);

}  // namespace shop
