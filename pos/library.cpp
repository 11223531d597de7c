/*
 * Enters one menu procedure for each row of tillKinds(), and three shared ones, and takes out the
 * same names at the end.
 */
#include "pos/library.h"

#include "data/customers/customers.h"
#include "data/menu/registry.h"
#include "data/tables/clientesampliada.h"
#include "pos/windows/windows.h"
#include "sales/selling/product_browser.h"

using namespace shop;
using namespace shop::pos;

void VLMVENTASPOS_INIT() {
    for (const TillKind& till : tillKinds())
        registerProcedure(till.name, [&till](const Context& context) {
            // The captured row stays valid until removal because the table has static storage. A
            // movimiento of 0 counts as 1.
            openTill(till, sales::kindOf(context.movimiento ? context.movimiento : 1, context.tipsalida).kind);
        });
    registerProcedure("UpdateParaEstacion_POS", UpdateParaEstacion_POS);
    registerProcedure("INVENTARIO_FAC_BRW_POS", sales::Inventario_Fac_Brw_POS);
    registerProcedure("BRW_SELECCAMPOADD_POS", Brw_SelecCampoAdd);
}

void VLMVENTASPOS_KILL() {
    for (const TillKind& till : tillKinds()) removeProcedure(till.name);
    // A procedure registered above by name needs its name here too.
    for (const char* name : {"UpdateParaEstacion_POS", "INVENTARIO_FAC_BRW_POS", "BRW_SELECCAMPOADD_POS"})
        removeProcedure(name);
}
