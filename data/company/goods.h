#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/inventml.h"

/** Small rules about goods that every business library follows. */

/** Consecutive serials from the first one: A99, A100 …; zeros in front stay. Nothing when it does not end in a digit. */
std::optional<std::vector<std::string>> GENSERIAL(std::string_view first, int count);

/** The product's stock in a warehouse, "01" to "05". Other warehouses have none: refuse the line, no stock would move. */
qv::Variable stockIn(InventML& inv, std::string_view warehouse);

/**
 * The station's rates A, B and C of the main tax, from its settings file. A new file gets the company's rate: without it
 * nothing sold would be taxed.
 */
std::array<qv::Number, 3> vatRates();
