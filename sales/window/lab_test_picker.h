#pragma once
#include <functional>
#include <string>
#include <vector>

namespace shop::sales::window {

/**
 * Lets the user tick laboratory tests in the ten groups that the station names. Their prices of this level are added up
 * meanwhile. The ticks are this window's alone: no product is written. On closing, `take` gets the ticked codes, if there
 * are any; when it returns false the window stays open with its ticks.
 */
void SeleccionarExamenes(int priceLevel, const std::function<bool(std::vector<std::string>)>& take);

}  // namespace shop::sales::window
