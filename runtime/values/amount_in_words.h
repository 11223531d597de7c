#pragma once
#include <string>

#include "runtime/values/decimal.h"

namespace qv {

/** An amount in Spanish words, as cheques and invoices say it: "Un Mil Doscientos Treinta y Cuatro con 50/100". */
std::string amountInWords(const Number& amount);

}  // namespace qv
