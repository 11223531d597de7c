#pragma once
#include "data/company/session.h"

namespace shop {

/** The company record, as it is stored now. Throws when there is none. */
ParameML company();
[[noreturn]] void tellCompanyMissing();

/**
 * Brings the session's copies of what amounts are worked out with up to this company record. A sale that begins does so,
 * and a till that stays open charges what the owner has changed: taxes 2 and 3, price levels, what customers withhold.
 */
void followCompany(const ParameML& par);
/** Whether a sale that begins takes this field of the company along. The other copies wait for the next start. */
bool isTakenBySales(std::string_view field);

/**
 * The copies of the company and the month that is open, at the start of a program and after its parameters were saved.
 */
void loadCompany();
/** Loads the fiscal printer's settings into the session. Call it after the station's settings are loaded. */
void loadFiscalPrinter();

}  // namespace shop
