#pragma once
#include <span>
#include <string_view>

#include "data/tables/detseriales.h"
#include "data/tables/seriales.h"

namespace shop {

// The serial numbers that each warehouse has on hand (SERIALES), and those that stored documents name (DETSERIALES).

bool isOnHand(std::string_view product, std::string_view warehouse, std::string_view serial);
/** Answers false when the warehouse had the serial already. */
bool putIntoStock(Seriales ser);
/** Answers false when the serial had left the warehouse already. */
bool takeFromStock(const Seriales& ser);
/** Stores the serials of a document's lines. */
void recordSerials(std::span<const DetSeriales> rows);

}  // namespace shop
