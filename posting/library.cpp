/*
 * Ties the menu's procedure names to the functions that run them, so an entry can be started by
 * its text name. Start-up registers the windows one by one and then calls registerExports for the
 * rest.
 */
#include "posting/library.h"

#include "data/menu/registry.h"
#include "posting/windows/account_lists.h"
#include "posting/windows/exports.h"
#include "posting/windows/parameters_window.h"
#include "posting/windows/posting_window.h"

using namespace shop;
using namespace shop::posting;

void VLMCONTABILIZAR_INIT() {
    registerProcedure("PARAMETROSCONSOLIDAR", PARAMETROSCONSOLIDAR);
    registerProcedure("CLIENTES_CONSOLIDA", Clientes_Consolida);
    registerProcedure("PROVEEDORES_CONSOLIDA", Proveedores_Consolida);
    registerProcedure("VENDEDORES_CONSOLIDA", Vendedores_Consolida);
    registerProcedure("SERVIDORES_CONSOLIDA", Servidores_Consolida);
    registerProcedure("SERVICIOS_CONSOLIDA", Servicios_Consolida);
    registerProcedure("CATEGORIA1CONSOLIDAR_BRW", Categoria1consolidar_Brw);
    registerProcedure("OPCIONESCONSOLIDAR_NEW", OPCIONESCONSOLIDAR_NEW);
    registerExports();
}

// Nothing is undone here; the registrations made at the start stay in place.
void VLMCONTABILIZAR_KILL() {}
