#include "sales/library.h"

#include "data/menu/registry.h"
#include "sales/sale.h"

void VLMVENTAS_INIT() {
    registerProcedure("FACTURACIONCONINFO_EIP", [] { FacturacionconINFO_EIP(); });
}

void VLMVENTAS_KILL() { removeProcedure("FACTURACIONCONINFO_EIP"); }
