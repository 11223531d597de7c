#pragma once
#include "data/tables/open.h"

/** Shows in windows what opening the data tells and asks: openShop(session, stationData(), openingOnScreen()) */
Opening openingOnScreen();
