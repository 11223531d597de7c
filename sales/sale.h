#pragma once

/**
 * The window in which sales are written one after the other: customer, lines, totals, and the next one waits. It needs a
 * signed-in user, whose rights decide what he may change.
 */
void FacturacionconINFO_EIP();
