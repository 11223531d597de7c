#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/detseriales.h"
#include "data/tables/seriales.h"
#include "runtime/verdict.h"

namespace shop {

// The serial numbers that each warehouse has on hand (SERIALES), and those that stored documents name (DETSERIALES).
// Serials travel hundreds at a time. Change them inside the transaction that has moved their product's stock: the lock on
// the product keeps other stations away from its serials.

/** One serial of a product in a warehouse. */
struct SerialAt {
    std::string product, warehouse, serial;
};
using SerialsAt = std::vector<SerialAt>;

/** What serials are compared by: the database does not tell capitals from small letters. */
std::string serialKey(std::string_view serial);

bool isOnHand(std::string_view product, std::string_view warehouse, std::string_view serial);
/** For each of the serials, whether its warehouse has it. */
std::vector<bool> areOnHand(const SerialsAt& serials);
/** All that a warehouse has of a product, in their order. */
std::vector<std::string> serialsOnHand(const std::string& product, const std::string& warehouse);
std::int64_t countOnHand(const std::string& product, const std::string& warehouse);

enum class Already : bool { inTheWarehouse, anywhere };
/** Adds the serials, and answers those that were on hand already: in the same warehouse, or `anywhere`. */
[[nodiscard]] SerialsAt putIntoStock(const SerialsAt& serials, Already where = Already::inTheWarehouse);
/** Removes the serials, and answers those that had left already. */
[[nodiscard]] SerialsAt takeFromStock(const SerialsAt& serials);

/**
 * Refuses serials that are in another warehouse than the one named: another station has moved them meanwhile. Those that no
 * warehouse has pass.
 */
qv::Verdict checkNotMoved(const SerialsAt& serials);

/** Stores the serials of a document's lines. */
void recordSerials(std::span<const DetSeriales> rows);

}  // namespace shop
