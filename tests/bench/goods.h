#pragma once
#include <string>

#include "runtime/store/connection.h"

namespace bench {

/** 100,000 products in 30 categories, D0 to D29; the table exists and is empty. */
void fillProducts(qv::Connection& connection);

/** A new shop with these products, as many that are read by their barcode, and the customer C1. */
void fillShop(qv::Connection& business, qv::Connection& station, int scanned);
std::string barcode(int number);

}  // namespace bench
