/*
 * Runs a SaleWindow for invoices, or for the kind found from movimiento and tipsalida.
 */
#include "sales/sale.h"

#include "sales/document.h"

void FacturacionconINFO_EIP() { SaleWindow(SaleKind::invoice, SaleCounter::invoices, "FacturacionconINFO_EIP").run(); }

void FacturacionconINFO_Form(std::uint8_t movimiento, std::uint8_t tipsalida) {
    SaleWindow(kindOf(movimiento, tipsalida).kind, SaleCounter::otherKinds, "FacturacionconINFO_Form").run();
}
