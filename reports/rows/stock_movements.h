#pragma once
#include <array>
#include <functional>
#include <string>

#include "data/documents/kinds.h"
#include "reports/report_run.h"

namespace shop::reports {

/** A kind of document, and how the report of stock movements shows it. */
struct MovementKind {
    int side;
    const char* kind;
    const char* label;  // DTM:TIPOTRA
    int direction;      // what it does to the balance: 1 adds, -1 takes off
    bool ofPeriod;      // the report of the current period lists it
    const char* column;
    const char* caption;  // of its box in that column of the options window
};
inline constexpr MovementKind movementKinds[] = {
    {docSide::supplier, docKind::purchaseOrder, "Ord./Compras", 0, false, "Compras", "Ordenes de Compra"},
    {docSide::supplier, docKind::deliveryNote, "Nota/Entrega P", 1, true, "Compras", "Notas de Entrega"},
    {docSide::supplier, docKind::invoice, "Compras", 1, true, "Compras", "Compras"},
    {docSide::supplier, docKind::invoiceReturn, "Dev.x Compras", -1, true, "Compras", "Devoluciones por Compras"},
    {docSide::supplier, docKind::deliveryReturn, "Dev.x N/Ent. P", -1, true, "Compras", "Devoluciones Nota/Entrega"},
    {docSide::customer, docKind::quote, "Presupuesto", 0, false, "Ventas", "Presupuesto"},
    {docSide::customer, docKind::customerOrder, "Pedidos", 0, false, "Ventas", "Pedidos"},
    {docSide::customer, docKind::deliveryNote, "Nota/Entrega V", -1, true, "Ventas", "Notas de Entrega"},
    {docSide::customer, docKind::invoice, "Ventas", -1, true, "Ventas", "Ventas"},
    {docSide::customer, docKind::invoiceReturn, "Dev. x Ventas", 1, true, "Ventas", "Devoluciones por Venta"},
    {docSide::customer, docKind::deliveryReturn, "Dev.x N/Ent. V", 1, true, "Ventas", "Devoluciones Nota/Entrega"},
    {docSide::customer, docKind::transfer, "Traslado", 0, false, "Inventario", "Traslados"},
    {docSide::customer, docKind::discharge, "Descargos", -1, true, "Inventario", "Descargos"},
    {docSide::customer, docKind::charge, "Cargos", 1, true, "Inventario", "Cargos"},
    {docSide::customer, docKind::adjustment, "Ajuste", 1, false, "Inventario", "Ajustes"}};

/** Which movements are wanted. It begins as the options window proposes them. */
struct MovementChoice {
    struct Codes {
        bool all = true;
        qv::Text<25> from, to;  // an empty limit is none; a single code stands in `from`
    };
    Codes categories, products, customer, supplier, warehouse;
    bool allKinds = true;
    std::array<bool, std::size(movementKinds)> kinds;  // count where not all are wanted
    bool services = false, serials = false, detailed = true, withoutMovement = false;
    bool ofPeriod = false;  // the fixed choice of the current period, which tells own consumption apart

    MovementChoice() { kinds.fill(true); }
    bool lists(const MovementKind& kind) const;
    /** Whether every movement of a listed product is among the rows, so that their balance is its stock. */
    bool isComplete() const;
};

/**
 * Fills TEMPDETMOV from one state of the database. `goesOn` hears the day of each line that is read; when it returns
 * false the filling ends at once. Throws when anything cannot be read or written.
 */
void fillStockMovements(const MovementChoice& choice, DateRange days, const std::function<bool(qv::Date)>& goesOn);

}  // namespace shop::reports
