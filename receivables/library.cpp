/*
 * Makes the receivables windows known to the menu's registry, each under the text name by which it
 * is looked up.
 */
#include "receivables/library.h"

#include "data/lookups/lookups.h"
#include "data/menu/registry.h"
#include "data/tables/zonas.h"
#include "receivables/windows/procedures.h"

using namespace shop;
using namespace shop::receivables;

void VLMCXC_INIT() {
    registerProcedure("CUENTASPORCOBRAR", CuentasPorCobrar);
    registerProcedure("PROGRAMADOR_DE_COBROS", Programador_de_Cobros);
    // The menu learns only whether data came back; the data itself is dropped here.
    registerProcedure("PEDIR_DATOSA", [] { return Pedir_DatosA().has_value(); });
    registerProcedure("SMS_CLIENTES_CXC", SMS_Clientes_CxC);
    registerProcedure("SMS_CLIENTES_LIBRE", SMS_Clientes_Libre);
    registerProcedure("SMS_VENTAS_DIA", SMS_Ventas_Dia);
    registerProcedure("ZONAS_CXC_BRW", Zonas_CxC_Brw);
    registerProcedure("TOTALPAGOCXC_UNO", [] { return totalpagoCXC_UNO({}, 0); });
}

void VLMCXC_KILL() {}
