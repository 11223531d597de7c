#include "sales/sale.h"

#include "sales/document.h"

void FacturacionconINFO_EIP() { SaleWindow(SaleKind::invoice, "FacturacionconINFO_EIP").run(); }

void FacturacionconINFO_Form(std::uint8_t movimiento, std::uint8_t tipsalida) {
    SaleWindow(kindOf(movimiento, tipsalida).kind, "FacturacionconINFO_Form").run();
}
