#pragma once
#include "data/products/product_finder.h"
#include "inventory/rules/stock_document.h"

namespace shop::inventory {

/** The differences between the line forms of stock documents. */
struct StockLineKind {
    const char *name, *title;
    FinderRules finder;
    const char* quantityPicture = nullptr;  // the company's is used without one, and where it has three decimals
    int firstQuantity = 1;                  // of a product that was just taken
    const char* cost = nullptr;             // the caption of the cost, where it is shown
    bool typesAmounts = false;              // on a charge, the cost and the sale price of the line are typed

    /** Whether the signed-in user sees what the lines and the whole document cost: he types it, or has the right. */
    bool showsCosts(const StockKind& of) const;
};
const StockLineKind& MovimientoCARDES_Frm();
const StockLineKind& MovimientoCARDES_GYM_Frm();
const StockLineKind& MovimientoTRAS();

enum class StockLineEnd { stored, left, totals };

/** Adds a line to the document or changes one. Scans that arrive for later lines wait in `habits`. */
StockLineEnd editStockLine(const StockLineKind& kind, ui::Request request, StockDocument& document, Line line,
                           EntryHabits& habits);

}  // namespace shop::inventory
