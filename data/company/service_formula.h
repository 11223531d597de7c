#pragma once
#include <string_view>

#include "data/money.h"
#include "runtime/verdict.h"

/** The formula by which the company's settings price the service that a sale adds by itself. */
namespace shop {

/** The figures of the sale that the formula names. */
struct ServiceAmounts {
    Money goods, services, tax, total;
};

/** Refuses a formula that cannot be calculated. */
qv::Verdict checkServiceFormula(std::string_view formula);
qv::Number servicePrice(std::string_view formula, ServiceAmounts amounts);

}  // namespace shop
