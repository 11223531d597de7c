#include "cash/library.h"

#include "cash/rules/counts.h"
#include "cash/windows/count_lists.h"
#include "cash/windows/count_window.h"
#include "cash/windows/denominations.h"
#include "cash/windows/deposit_window.h"
#include "cash/windows/movement_maintenance.h"
#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "data/menu/registry.h"
#include "runtime/windows/window.h"

using namespace shop;
using namespace shop::cash;

/** Opens the user's register. One that is open is counted now if that was broken off, as by a power cut. */
static bool openRegister() {
    const std::string user = glo->coduser.str();
    return isUncounted(currentOpening(user)) || AperturarCerrarCaja(user, "APE");
}

/** The till closes the register by a command of its own. This is for those who invoice in the ordinary window. */
static void closeRegister() {
    const std::string user = glo->coduser.str();
    if (!currentOpening(user).control) return ui::message(registerNotOpen);
    offerMissingCounts();
    if (AperturarCerrarCaja(user, "CIE")) ui::message("La caja está cerrada.", ui::Icon::info);
}

void VLMCAJA_INIT() {
    registerProcedure("DENOMINACION", Denominacion);
    registerProcedure("APERTURARCERRARCAJA", openRegister);
    registerProcedure("CERRARCAJA", closeRegister);
    registerProcedure("CONTENIDOAPERTURACIERRECAJA", [] { return ContenidoAperturaCierreCaja(); });
    registerProcedure("APERTURASCIERRESCAJA", AperturasCierresCaja);
    registerProcedure("MOVIMIENTOSCAJATEMP", MovimientosCajaTemp);
    registerProcedure("MOVIMIENTOSCAJA", [](const Context& document) {
        return MovimientosCaja(document.concepto, document.tiptran, document.control, document.monto);
    });
    registerProcedure("MOVIMIENTOSCAJAPENDIENTES", offerMissingCounts);
    registerProcedure("MOVIMIENTOSCAJADETALLE",
                      [](const Context& document) { MovimientosCajaDetalle(document.control); });
    registerProcedure("MOVIMIENTOCAJA_BRW", MovimientoCaja_Brw);
    registerProcedure("MANTENIMIENTOCAJA_BRW", MantenimientoCaja_Brw);
    registerProcedure("MANTENIMIENTOCAJAFACTURA_BRW", MantenimientoCajaFactura_Brw);
}

void VLMCAJA_KILL() {}
