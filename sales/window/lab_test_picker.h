#pragma once
#include <functional>
#include <string>
#include <vector>

#include "sales/core/draft.h"

namespace shop::sales::window {

/**
 * Lets the user tick laboratory tests in the ten groups that the station names. What they cost in this document is
 * added up meanwhile. The ticks are this window's alone: no product is written. On closing, `take` gets the ticked codes,
 * if there are any; when it returns false the window stays open with its ticks.
 */
void SeleccionarExamenes(const Draft& draft, const std::function<bool(std::vector<std::string>)>& take);

}  // namespace shop::sales::window
