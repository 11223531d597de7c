#pragma once
#include "data/company/session.h"

namespace shop {

/** The company record, as it is stored now. Throws when there is none. */
ParameML company();

/**
 * The copies of the company and the month that is open, at the start of a program and after its parameters were saved.
 */
void loadCompany();
/** Loads the fiscal printer's settings into the session. Call it after the station's settings are loaded. */
void loadFiscalPrinter();

}  // namespace shop
