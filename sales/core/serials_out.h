#pragma once
#include <vector>

#include "data/products/serial_ledger.h"
#include "data/tables/cpdocuml.h"

namespace shop::sales {

/**
 * For each serial that this stored document names, whether it is still where the document took it: with the customer, or in
 * one of our warehouses after a purchase. It is not once it came back on the document, or once a later invoice named it.
 * `warehouse` may be empty. However many they are, they take two questions to the database, or three.
 */
std::vector<bool> areOut(const CpdocuML& source, const SerialsAt& serials);

}  // namespace shop::sales
