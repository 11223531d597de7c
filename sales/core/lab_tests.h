#pragma once
#include <string>
#include <vector>

#include "sales/core/line_checks.h"

namespace shop::sales {

/**
 * Adds one line of each of these products, in the order of their codes: one piece at the payer's tariff, else at the
 * list price of the document's level. After a refusal, or when DbError is thrown, none was added.
 */
qv::Verdict addLabTests(Draft& draft, std::vector<std::string> codes, const SellerLimits& limits);

/** What `addLabTests` would ask for this one. */
Money labTestPrice(const Draft& draft, const InventML& test);

}  // namespace shop::sales
