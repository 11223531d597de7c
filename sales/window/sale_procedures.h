#pragma once
#include <cstdint>

namespace shop::sales::window {

/**
 * The window in which sales are written one after the other: customer, lines, totals, and the next one waits. It needs a
 * signed-in user, whose rights decide what he may change.
 */
void FacturacionconINFO_EIP();
/** The sale window for delivery notes (1, 1), quotes (2), returns without invoice (3) and customers' orders (4). */
void FacturacionconINFO_Form(std::uint8_t movimiento, std::uint8_t tipsalida);
/** Invoices (1, 0) and those four kinds in a clinic, where a payer is invoiced for a patient. */
void FacturacionconCONSULTORIOS_Form(std::uint8_t movimiento, std::uint8_t tipsalida);

}  // namespace shop::sales::window
