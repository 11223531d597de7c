#pragma once
#include <span>
#include <string>
#include <vector>

#include "data/money.h"
#include "data/tables/cpdocuml.h"
#include "runtime/verdict.h"
#include "sales/core/sale_settings.h"

namespace shop::sales {

/** Refuses to sell at a window that needs the user's register open while it is closed. */
qv::Verdict checkRegisterOpen(const SaleRules& rules);

/** Each part of a saved payment passes through the register of CPD:IDCAJERO, with one of `keys`; a return's leaves it. */
void collect(const CpdocuML& cpd, std::span<const std::string> keys);

/** Notes and coins that enter or leave the drawer, to be counted by denominations. */
struct CashFlow {
    const char* description;
    Money amount;
};
/** Of a stored invoice: the cash handed over, then the change. Nothing when no cash was paid. */
std::vector<CashFlow> cashFlowOf(const CpdocuML& cpd);

}  // namespace shop::sales
