#pragma once
#include "data/tables/cajah.h"
#include "runtime/windows/window.h"

namespace shop::cash {

/** The pending movements of a register by kind of payment, and the list of those that the next deposit takes. */
void MovimientoCaja_Brw();

/** Picks a register. */
bool SelectCajaH(ui::Request request, CajaH& cah);

}  // namespace shop::cash
