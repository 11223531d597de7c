#pragma once
#include <string>
#include <string_view>

namespace shop {

/** What the entry portal and the main program have in common. */

/**
 * Prepares an opened database for work: adds its first rows, completes the station's settings and loads the session.
 */
void prepareShop();

/** Fills the bar above all windows with company, station, user and processing date. */
void showTopBar(std::string_view company);
/** The end of a status line: "Domingo, 05 Ene 2025   09:30AM". */
std::string statusClock();

}  // namespace shop
