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

/** What a movement of the register stores about the document that brought the money. */
struct RegisterReference {
    std::string numref, tiptran, numdoc;
    bool paidOut = false;         // the money leaves the register
    bool registerExists = false;  // the caller has just read it
};
/**
 * Enters each part of a header's payment into the register of CPD:IDCAJERO, the cash less the change. Each movement takes
 * one of `keys`.
 */
void collect(const CpdocuML& cpd, const RegisterReference& reference, std::span<const std::string> keys);
/** The same for a sale, which is its own reference. A return's money leaves the register. */
void collect(const CpdocuML& cpd, std::span<const std::string> keys, bool registerExists = false);

/** Notes and coins that enter or leave the drawer, to be counted by denominations. */
struct CashFlow {
    const char* description;
    Money amount;
};
/** The cash that a stored invoice moved: what was handed over, then the change, which is cash for a card or cheque, too. */
std::vector<CashFlow> cashFlowOf(const CpdocuML& cpd);

}  // namespace shop::sales
