#pragma once
#include <string>
#include <vector>

#include "data/tables/parameml.h"

namespace shop {

/**
 * The next number of a kind of document: nextNumber(&ParameML::nroinifac). Draw it inside the transaction that saves the
 * document, as late as possible: other stations wait for each other from here to its end, and a save that fails gives the
 * number back. A counter at its end throws its message (Fail::refused), and nothing is saved.
 */
int nextNumber(std::int32_t ParameML::* counter);
int nextNumber(std::uint8_t ParameML::* counter);  // of accounting vouchers
/**
 * Previews the next number of a counter without taking it, so another station may get it first. Throws like
 * nextNumber.
 */
int comingNumber(std::int32_t ParameML::* counter);
int comingNumber(const ParameML& company, std::int32_t ParameML::* counter);  // by a row that was just read

/**
 * Control keys: what ties the rows of one document together, never given twice. Draw all that a saving needs at once and
 * before its transaction begins; otherwise every station waits for the company record until that ends.
 */
std::string GETNUMCONTROL();
std::vector<std::string> GETNUMCONTROL(int count);
/** A control key as it is stored. The clock always has seven digits, so that the station stands where readers expect it. */
std::string controlKey(int day, int clock, int number, const std::string& station);
/** The last two characters of the code of the station that drew a control key; empty when that station has no code. */
std::string stationOf(const std::string& control);

}  // namespace shop
