#pragma once
#include "runtime/store/connection.h"

namespace bench {

/** 100,000 products in 30 categories, D0 to D29; the table exists and is empty. */
void fillProducts(qv::Connection& connection);

}  // namespace bench
