/*
 * Opens the stock document windows by handing each one its settings and running it until it
 * closes. The entry windows share StockWindow and differ in the kinds of document, line form,
 * totals window and treatment of warehouses. Reprinting goes to the reports instead and records
 * nothing new.
 */
#include "inventory/windows/stock_procedures.h"

#include "data/documents/kinds.h"
#include "data/users/permissions.h"
#include "inventory/windows/stock_window.h"
#include "reports/reprint.h"

namespace shop::inventory {

// The order of the kinds matters: unfinished documents are offered in this order, and ownKind is a
// position in it.
void Cargos_Brw() {
    StockWindow({.name = "Cargos_Brw",
                 .title = "Cargos",
                 .kinds = {&stockKind::charge(), &stockKind::discharge()},
                 .line = MovimientoCARDES_Frm(),
                 .totals = totalfacCARDES})
        .run();
}

// Position 1 is the discharge. A user who may not record one starts with a charge instead, if that
// is allowed. The warehouse list opens by itself when the code is still empty on reaching the
// authorising person.
void Descargos_Brw() {
    StockWindow({.name = "Descargos_Brw",
                 .title = "Descargos",
                 .kinds = {&stockKind::charge(), &stockKind::discharge()},
                 .ownKind = 1,
                 .line = MovimientoCARDES_Frm(),
                 .totals = totalfacCARDES,
                 .asksForWarehouse = true})
        .run();
}

// The first warehouse is kept from one document to the next, where the other windows set it again.
void Traslados() {
    StockWindow({.name = "Traslados",
                 .title = "Traslados o traspasos entre Almacenes",
                 .kinds = {&stockKind::transfer()},
                 .line = MovimientoTRAS(),
                 .totals = totalfacTRAS,
                 .number = "Número Traslado o traspaso:",
                 .observationTip = "Ingrese observación del traslado o traspaso.",
                 .costCentre = false,
                 .asksForWarehouse = true,
                 .keepsWarehouses = true})
        .run();
}

// No warehouse list opens here; an empty code becomes "01" once the focus reaches the authorising
// person.
void Cargos_GYM_Brw() {
    StockWindow({.name = "Cargos_GYM_Brw",
                 .title = "Cargos",
                 .kinds = {&stockKind::charge()},
                 .line = MovimientoCARDES_GYM_Frm(),
                 .totals = totalfacCARDES_GYM,
                 .costCentre = false,
                 .picksWarehouse = false,
                 .person = "&Recibido por:",
                 .edition = "GIMNASIO"})
        .run();
}

// Each new document begins in warehouse "01". The line form is the charge's, but since this kind
// delivers, costs are not typed.
void Descargos_GYM_Brw() {
    StockWindow({.name = "Descargos_GYM_Brw",
                 .title = "Descargos",
                 .kinds = {&stockKind::discharge()},
                 .line = MovimientoCARDES_GYM_Frm(),
                 .totals = totalfacCARDES_GYM,
                 .costCentre = false,
                 .picksWarehouse = false,
                 .firstWarehouse = "01",
                 .edition = "GIMNASIO"})
        .run();
}

// The right to see costs is read once, when the window opens.
void ReimprimeMovInv_Brw() {
    reports::reprint({.name = "ReimprimeMovInv_Brw",
                      .title = "Reimpresión cargos, descargos y traslados o traspasos",
                      .kinds = {{"&Cargos", {docKind::charge}},
                                {"&Descargos", {docKind::discharge}},
                                {"&Ajustes", {docKind::adjustment}},
                                {"&Traslados o traspasos", {docKind::transfer}}},
                      .party = "Proveedor",
                      .showsAmounts = may::seeCosts()});
}

}  // namespace shop::inventory
