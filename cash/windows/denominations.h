#pragma once
#include "data/tables/hcmcpresupuestos.h"
#include "runtime/windows/window.h"

namespace shop::cash {

/** A note or a coin of the currency: its name and the value of one piece. */
using Denomination = HCMCPresupuestos;

/** The list of denominations. With Select it only picks one; otherwise it maintains them. */
bool Denominacion(ui::Request request, Denomination& denomination);

}  // namespace shop::cash
