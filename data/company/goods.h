#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/inventml.h"

/** Small rules about goods that every business library follows. */

/**
 * A computed price in one of the company's ways (glo->redondeo): 0 as it is, 1 down to a whole, 2 up to a whole, 3 to
 * tenths by the hundredths digit, from 4 upwards.
 */
qv::Number redondeo(const qv::Number& price, int mode);

/** Consecutive serials from the first one: A99, A100 …; zeros in front stay. Nothing when it does not end in a digit. */
std::optional<std::vector<std::string>> genSerial(std::string_view first, int count);

/** The product's stock in a warehouse, "01" to "05". Other warehouses have none: refuse the line, no stock would move. */
qv::Variable stockIn(InventML& inv, std::string_view warehouse);
