#pragma once
#include "sales/core/draft.h"

namespace shop::sales {

/**
 * An invoice in its customer's account, inside the transaction that saves it: it and its bills are owed, what was paid or
 * withheld is credited, advances are used up. Throws when another till has used them.
 */
void settleAccount(const ProCliML& customer, const CpdocuML& invoice, const Financing& financing);

}  // namespace shop::sales
