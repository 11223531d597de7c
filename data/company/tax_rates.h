#pragma once
#include <array>

#include "data/company/station_file.h"
#include "runtime/values/decimal.h"
#include "runtime/verdict.h"

namespace shop {

/**
 * The station's rates A, B and C of the main tax, from its settings file. A new file gets the company's rate: without it
 * nothing sold would be taxed.
 */
std::array<qv::Number, 3> vatRates(host::Ini station = stationFile());
/**
 * The rate that is proposed for new products and debit notes: the company's default, or the station's first rate where that
 * default is none of its rates any more. A default of 0 stays: that shop sells without the tax.
 */
qv::Number usualVatRate();
/** Refuses a rate in that file that is no number, such as "7,00": it would count as 0, so nothing is sold on it. */
qv::Verdict checkVatRates(const host::Ini& station = stationFile());

}  // namespace shop
