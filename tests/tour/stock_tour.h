#pragma once
#include "tests/tour/album.h"

/** Goods with serials are charged, transferred, sold and discharged. Throws when the stock is not right afterwards. */
void showStockDocuments(Album& album);
