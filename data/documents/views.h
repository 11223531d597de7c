#pragma once
#include <string>
#include <vector>

#include "runtime/values/decimal.h"

struct DetMovML;

namespace shop {

/** Windows that show what a document holds. They change nothing. */

/** Shows a stored document: its totals, and its lines with their serials, components and photos. */
void VerdetalleFac(const std::string& control);

void VerSeriales(const std::vector<std::string>& serials);  // of a line that is being entered
void VerSerialesfac(const DetMovML& det);                   // of a stored line
/** Tells that a line has more or fewer serials than pieces. */
void MensajeSeriales(const qv::Number& quantity, int serials);
inline constexpr auto MensajeSeriales_CARDES = MensajeSeriales;  // its name in stock documents

}  // namespace shop
