#pragma once
#include <string>
#include <vector>

#include "inventory/rules/stock_document.h"

namespace shop::inventory {

struct SavedStock {
    std::string control, number;
    std::string refused;             // why nothing was saved, for the user
    std::vector<std::string> notes;  // what the user should know about a saved document

    explicit operator bool() const { return !control.empty(); }
};

/**
 * Stores the document with its stock, statistics, serials and number in one transaction. Afterwards it is empty. A refusal
 * changes nothing and leaves the document as it was. Saving it again after a lost answer returns the first result.
 */
[[nodiscard]] SavedStock saveStockDocument(StockDocument& document);

}  // namespace shop::inventory
