#pragma once
#include <string>
#include <string_view>

namespace shop {

/** What the entry portal and the main program have in common. */

/** Once the data are open: first rows, what the station's settings lack, and the copies of station and company. */
void prepareShop();

/** The bar above all windows: company, station, user and processing date. */
void showTopBar(std::string_view company);
/** The end of a status line: "Saturday, 05 Ene 2025   09:30AM". */
std::string statusClock();

}  // namespace shop
