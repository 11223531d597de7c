#pragma once
#include "pos/rules/till_kinds.h"
#include "sales/core/totals.h"

namespace shop::pos {

/** Sells one document of this kind after the other, until the cashier leaves. */
void openTill(const TillKind& till, sales::SaleKind kind = sales::SaleKind::invoice);

/** The sums of a sale in the company's second currency. */
void Muestra_Factura_BC_POS(const sales::Totals& totals);

/** The station's quick buttons, its programmed keys, and whether it follows its cash. False: nothing was saved. */
bool UpdateParaEstacion_POS();

}  // namespace shop::pos
