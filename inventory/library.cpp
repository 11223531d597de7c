/*
 * Ties procedure names to the functions that open the inventory windows, so that the menu can
 * start them by name.
 */
#include "inventory/library.h"

#include "data/lookups/lookups.h"
#include "data/menu/registry.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/lineas.h"
#include "inventory/windows/product_lists.h"
#include "inventory/windows/provider_lists.h"
#include "inventory/windows/stock_procedures.h"

using namespace shop;
using namespace shop::inventory;

// A procedure missing here can't be found under its name. The functions differ in their
// parameters: Precios_Brw takes none, Servicios_Brw a request and a record, and both are handed
// over directly. Those in a lambda are called without arguments.
void VLMINVENTARIO_INIT() {
    registerProcedure("INVENTARIO_BRW", [] { Inventario_Brw(); });
    registerProcedure("SERVICIOS_BRW", Servicios_Brw);
    registerProcedure("INVENTARIOETIQUETAS_BRW", InventarioEtiquetas_Brw);
    registerProcedure("INVENTARIOCONTEO1_BRW", InventarioConteo1_Brw);
    registerProcedure("PRECIOS_BRW", Precios_Brw);
    registerProcedure("CATEGORIA1_BRW", Categoria1_Brw);
    registerProcedure("GRUPOS_BRW", Grupos_Brw);
    registerProcedure("LINEAS_BRW", Lineas_Brw);
    registerProcedure("CARGOS_BRW", Cargos_Brw);
    registerProcedure("DESCARGOS_BRW", Descargos_Brw);
    registerProcedure("TRASLADOS", Traslados);
    registerProcedure("REIMPRIMEMOVINV_BRW", ReimprimeMovInv_Brw);
    registerProcedure("INVENTARIO_MEDICO_BRW", [] { Inventario_Medico_Brw(); });
    registerProcedure("SERVIDORES_MEDICOS_BRW", Servidores_Medicos_Brw);
    registerProcedure("INVENTARIO_GYM_BRW", [] { Inventario_GYM_Brw(); });
    registerProcedure("SERVICIOS_GYM_BRW", Servicios_GYM_Brw);
    registerProcedure("SERVIDORES_GYM_BRW", Servidores_GYM_Brw);
    registerProcedure("CARGOS_GYM_BRW", Cargos_GYM_Brw);
    registerProcedure("DESCARGOS_GYM_BRW", Descargos_GYM_Brw);
}

// Nothing to undo: starting only registers names, and these are not withdrawn here. The function
// stays because the main program calls it at the end.
void VLMINVENTARIO_KILL() {}
