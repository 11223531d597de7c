#include "inventory/library.h"

#include "data/menu/registry.h"
#include "data/tables/inventml.h"
#include "inventory/lists.h"

void VLMINVENTARIO_INIT() {
    registerProcedure("INVENTARIO_BRW", Inventario_Brw);
    registerProcedure("SERVICIOS_BRW", Servicios_Brw);
}

void VLMINVENTARIO_KILL() {}
