#pragma once
#include <cstdint>
#include <functional>

#include "runtime/values/decimal.h"

struct CpdocuML;
struct DetMovML;

namespace shop {

/**
 * Earlier documents to copy, with their lines. True: the chosen header is in `cpd`; else it is as it was.
 *
 *     CpdocuML source;
 *     if (SeleccPresupuesto(source)) copyDocument(draft, source, Source::quote, …);
 *
 * `side`: 1 customers, 0 suppliers.
 */
using PrintDocument = std::function<void(const CpdocuML&)>;
bool SeleccPresupuesto(CpdocuML& cpd);                              // quotes
bool SeleccFacturaEspera(CpdocuML& cpd, PrintDocument print = {});  // invoices on hold
bool SeleccPedidosCli(CpdocuML& cpd);                               // customers' orders
bool SeleccFactura(CpdocuML& cpd, std::uint8_t side = 1);           // invoices not returned
bool SeleccNotaEntrega(CpdocuML& cpd, std::uint8_t side = 1);       // delivery notes not returned

/** Deletes, in one transaction, a document that at most reserved stock, with its lines and serials. */
void deleteDocument(const CpdocuML& cpd);

/** The quantity of a line that is neither returned nor invoiced yet. */
qv::Number openQuantity(const DetMovML& det);

}  // namespace shop
