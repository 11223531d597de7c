#pragma once
#include <string>
#include <vector>

#include "runtime/values/decimal.h"

struct DetMovML;

namespace shop {

/** What a document holds, to look at. Nothing is changed. */

/** A stored one: its lines, with serials, parts and photo of each, and its totals. */
void VerdetalleFac(const std::string& control);

void VerSeriales(const std::vector<std::string>& serials);  // of a line that is being entered
void VerSerialesfac(const DetMovML& det);                   // of a stored line
/** Tells that a line has more or fewer serials than pieces. */
void MensajeSeriales(const qv::Number& quantity, int serials);
inline constexpr auto MensajeSeriales_CARDES = MensajeSeriales;  // its name in stock documents

}  // namespace shop
