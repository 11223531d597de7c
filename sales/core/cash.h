#pragma once
#include <span>
#include <string>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "sales/core/rules.h"

/** Why this user may not sell at a window that needs his register open; empty: he may. */
std::string registerRefused(const SaleRules& rules);

/** Each part of a saved payment passes through the register of CPD:IDCAJERO, with one of `keys`; a return's leaves it. */
void collect(const CpdocuML& cpd, std::span<const std::string> keys);

/** Notes and coins that enter or leave the drawer, to be counted by denominations. */
struct CashFlow {
    const char* description;
    qv::Decimal<2, 17> amount;
};
/** Of a stored invoice: the cash handed over, then the change. Nothing when no cash was paid. */
std::vector<CashFlow> cashFlowOf(const CpdocuML& cpd);
