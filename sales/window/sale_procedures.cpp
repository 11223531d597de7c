#include "sales/window/sale_procedures.h"

#include "sales/window/sale_window.h"

namespace shop::sales::window {

void FacturacionconINFO_EIP() { SaleWindow(SaleKind::invoice, SaleVariant::invoices, "FacturacionconINFO_EIP").run(); }

void FacturacionconINFO_Form(std::uint8_t movimiento, std::uint8_t tipsalida) {
    SaleWindow(kindOf(movimiento, tipsalida).kind, SaleVariant::otherKinds, "FacturacionconINFO_Form").run();
}

}  // namespace shop::sales::window
