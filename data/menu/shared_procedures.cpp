/*
 * Enters the windows for lists, users, attributes and summaries into the procedure registry under
 * fixed names, and gives the window runtime a check for who may maintain a list. After that the
 * menu can offer them and runProcedure can reach them by name. The check joins the general right
 * to maintain files with the rights of the menu rows that name the list.
 */
#include "data/banks/banks.h"
#include "data/customers/customers.h"
#include "data/documents/summary.h"
#include "data/lookups/lookups.h"
#include "data/menu/menu.h"
#include "data/products/attributes.h"
#include "data/tables/almacen.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
#include "data/tables/centroscostos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/cuentas.h"
#include "data/tables/operaciones.h"
#include "data/tables/procliml.h"
#include "data/tables/servidores.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/tiposdevolucion.h"
#include "data/tables/tiposmoneda.h"
#include "data/tables/tipostar.h"
#include "data/tables/tiptran.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "data/users/permissions.h"
#include "data/users/users.h"
#include "runtime/windows/list_rights.h"

namespace shop {

/** On the way from another form, a list is maintained by whoever may open it from the menu. */
static bool mayMaintainList(const std::string& list) { return may::maintainFiles() && mayRun(list, {}); }

// The names must match those in the menu rows, letter case aside: a row is offered only while its
// procedure is registered, and mayRun lets a name that no row carries pass. Each name here is
// different, so the order of the registrations does not matter.
void registerLookups() {
    registerProcedure("CLIENTES_BRW", Clientes_Brw);
    registerProcedure("ZONAS_BRW", Zonas_Brw);
    registerProcedure("VENDEDORES_NEW_BRW", Vendedores_New_Brw);
    registerProcedure("TARJETAS_BRW", Tarjetas_Brw);
    registerProcedure("ALMACEN_BRW", Almacen_Brw);
    registerProcedure("REGIONES_GEOGRAFICAS_BRW", Regiones_Geograficas_Brw);
    registerProcedure("TIPOSCOMERCIO_BRW", TiposComercio_Brw);
    registerProcedure("TIPOSDEVOLUCION_BRW", TiposDevolucion_Brw);
    registerProcedure("TIPOS_OPERACIONES", Tipos_Operaciones);
    registerProcedure("TIPTRAN_BRW", TipTran_Brw);
    registerProcedure("TIPOSMONEDA", TiposMoneda_Brw);
    registerProcedure("CAMBIOMONEDA", CambioMoneda);
    registerProcedure("SERVIDORES_BRW", Servidores_Brw);
    registerProcedure("CUENTAS_BRW", Cuentas_Brw);
    registerProcedure("BENEFICIARIOS_BRW", Beneficiarios_Brw);
    registerProcedure("CENTROSCOSTO_BRW", CentrosCosto_Brw);
    registerProcedure("CONCEPTOSRET_BRW", ConceptosRet_brw);
    registerProcedure("BANCOS_BRW", Bancos_Brw);
    registerProcedure("USUARIOS", Usuarios);
    registerProcedure("TABLASATRIBUTOS", TablasAtributos);
    registerProcedure("ATRIBUTOS_BRW", Atributos_Brw);
    registerProcedure("RESUMENDIARIO", ResumenDiario);
    registerProcedure("RESUMENMES", ResumenMes);
    // Passes the function itself and not an answer, because the rights depend on who is signed in,
    // and that may change after this point.
    ui::setListRights(mayMaintainList);
}

}  // namespace shop
