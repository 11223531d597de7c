#pragma once
#include "data/database/open.h"

namespace shop {

/** Shows in windows what opening the data tells and asks: openShop(session, stationData(), openingOnScreen()) */
Opening openingOnScreen();

}  // namespace shop
