#pragma once
#include <string>
#include <vector>

namespace shop::sales::window {

/**
 * Lets the user tick laboratory tests in the ten groups that the station names, and answers their codes. Their prices of
 * this level are added up meanwhile. The ticks are this window's alone: no product is written.
 */
std::vector<std::string> SeleccionarExamenes(int priceLevel);

}  // namespace shop::sales::window
