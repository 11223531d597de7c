#include "sales/sale.h"

#include "sales/document.h"

void FacturacionconINFO_EIP() { SaleWindow(SaleKind::invoice, "FacturacionconINFO_EIP").run(); }
