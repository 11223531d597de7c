#pragma once
#include "sales/core/rules.h"
#include "sales/totals/windows.h"

/**
 * What follows a save: drawer, fiscal receipt, papers with their questions, the summary. None of it can undo the sale.
 * `points`: percent of VAT that an electronic payment saved.
 */
void afterSale(const SaleEnd& end, SaleKind kind, std::uint8_t points = 0);

/** Issues the fiscal receipt of a stored invoice or return, or tells the cashier why not and how to repeat it. */
void fiscalReceipt(const std::string& control, std::uint8_t points = 0);

/** Opens the cash drawer with the station's program; nothing happens at a station without one. */
void openDrawer();
