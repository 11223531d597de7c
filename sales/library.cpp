/*
 * Registers the sale windows and fiscal reports as procedures that are started by name, and
 * removes them again; a name added to one function belongs in the other.
 */
#include "sales/library.h"

#include "data/menu/registry.h"
#include "sales/fiscal/windows.h"
#include "sales/sale.h"

void VLMVENTAS_INIT() {
    registerProcedure("INVENTARIO_FAC_BRW", Inventario_Fac_Brw);
    registerProcedure("FACTURACIONCONINFO_EIP", FacturacionconINFO_EIP);
    // The window needs its kind, so the two codes are taken from the context.
    registerProcedure("FACTURACIONCONINFO_FORM",
                      [](const Context& context) { FacturacionconINFO_Form(context.movimiento, context.tipsalida); });
    registerProcedure("ReporteX", ReporteX);
    registerProcedure("ReporteZ", ReporteZ);
}

void VLMVENTAS_KILL() {
    removeProcedure("INVENTARIO_FAC_BRW");
    removeProcedure("FACTURACIONCONINFO_EIP");
    removeProcedure("FACTURACIONCONINFO_FORM");
    removeProcedure("ReporteX");
    removeProcedure("ReporteZ");
}
