#pragma once
#include <span>

#include "data/tables/cajam.h"

namespace shop {

/**
 * One collection of a document in a cash register, inside the transaction that saves the document. The caller fills in
 * the movement: its control key, the register (codcaja), document, amount and, unless it is cash (tipocobro 0), the
 * instrument. The register is made when it is missing; its stored cash amount stays.
 */
void addToRegister(CajaM& cam);
/**
 * The collections of one document in one register, which travel together. `registerExists`: the caller has just read the
 * register, which spares a round trip.
 */
void addToRegister(std::span<CajaM> movements, bool registerExists);

}  // namespace shop
