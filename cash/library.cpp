#include "cash/library.h"

#include "cash/windows/count_lists.h"
#include "cash/windows/count_window.h"
#include "cash/windows/denominations.h"
#include "cash/windows/deposit_window.h"
#include "cash/windows/movement_maintenance.h"
#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "data/menu/registry.h"

using namespace shop;
using namespace shop::cash;

void VLMCAJA_INIT() {
    registerProcedure("DENOMINACION", Denominacion);
    registerProcedure("APERTURARCERRARCAJA", [] { return AperturarCerrarCaja(glo->coduser.str(), "APE"); });
    registerProcedure("CONTENIDOAPERTURACIERRECAJA", [] { return ContenidoAperturaCierreCaja(); });
    registerProcedure("APERTURASCIERRESCAJA", AperturasCierresCaja);
    registerProcedure("MOVIMIENTOSCAJATEMP", MovimientosCajaTemp);
    registerProcedure("MOVIMIENTOSCAJA", [](const Context& document) {
        return MovimientosCaja(document.concepto, document.tiptran, document.control, document.monto);
    });
    registerProcedure("MOVIMIENTOSCAJADETALLE",
                      [](const Context& document) { MovimientosCajaDetalle(document.control); });
    registerProcedure("MOVIMIENTOCAJA_BRW", MovimientoCaja_Brw);
    registerProcedure("MANTENIMIENTOCAJA_BRW", MantenimientoCaja_Brw);
    registerProcedure("MANTENIMIENTOCAJAFACTURA_BRW", MantenimientoCajaFactura_Brw);
}

void VLMCAJA_KILL() {}
