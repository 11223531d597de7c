#pragma once
#include "data/database/open.h"

namespace shop {

/** Makes callbacks that show the opening's progress and questions in windows, for openShop. */
Opening openingOnScreen();

}  // namespace shop
