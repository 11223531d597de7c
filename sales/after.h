#pragma once
#include "sales/core/rules.h"
#include "sales/totals/windows.h"

/** What follows a save: drawer, papers with their questions, the summary. None of it can undo the sale. */
void afterSale(const SaleEnd& end, SaleKind kind);

/** Opens the cash drawer with the station's program; nothing happens at a station without one. */
void openDrawer();
