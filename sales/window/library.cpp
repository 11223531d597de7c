/*
 * Ties the windows for sales, returns and fiscal reports to the names under which the menu finds
 * them. VLMVENTAS_INIT registers eight procedures and VLMVENTAS_KILL removes the same eight, so a
 * name added to one belongs in the other too.
 */
#include "sales/window/library.h"

#include "data/menu/registry.h"
#include "sales/fiscal/windows.h"
#include "sales/selling/product_browser.h"
#include "sales/window/returns/return_window.h"
#include "sales/window/sale_procedures.h"

using namespace shop;
using namespace shop::sales;
using namespace shop::sales::window;

void VLMVENTAS_INIT() {
    registerProcedure("INVENTARIO_FAC_BRW", Inventario_Fac_Brw);
    registerProcedure("FACTURACIONCONINFO_EIP", FacturacionconINFO_EIP);
    // Procedures with parameters are wrapped, so that their arguments are read from the context of
    // each call and not at registration.
    registerProcedure("FACTURACIONCONINFO_FORM",
                      [](const Context& context) { FacturacionconINFO_Form(context.movimiento, context.tipsalida); });
    // The two values choose among the four kinds of return; the procedure registered next takes no
    // such choice.
    registerProcedure("DEVOLUCIONCOMPRAS_FORM",
                      [](const Context& context) { DevolucionCompras_Form(context.tipreg, context.compraventa); });
    registerProcedure("DEVOLUCIONCOMPRAVENTAS_FORM", DevolucionCompraVentas_Form);
    registerProcedure("FACTURACIONCONCONSULTORIOS_FORM", [](const Context& context) {
        FacturacionconCONSULTORIOS_Form(context.movimiento, context.tipsalida);
    });
    registerProcedure("ReporteX", ReporteX);
    registerProcedure("ReporteZ", ReporteZ);
}

void VLMVENTAS_KILL() {
    removeProcedure("INVENTARIO_FAC_BRW");
    removeProcedure("FACTURACIONCONINFO_EIP");
    removeProcedure("FACTURACIONCONINFO_FORM");
    removeProcedure("DEVOLUCIONCOMPRAS_FORM");
    removeProcedure("DEVOLUCIONCOMPRAVENTAS_FORM");
    removeProcedure("FACTURACIONCONCONSULTORIOS_FORM");
    removeProcedure("ReporteX");
    removeProcedure("ReporteZ");
}
