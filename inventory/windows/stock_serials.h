#pragma once
#include <functional>
#include <string>
#include <vector>

#include "inventory/rules/stock_document.h"
#include "runtime/windows/window.h"

namespace shop::inventory {

/** Opens the serial window that fits the document's kind. A scan for which `namesProduct` holds waits for the line form. */
void editLineSerials(const StockDocument& document, Line& line,
                     const std::function<bool(const std::string& scan)>& namesProduct);

/** The serials that one warehouse has of a product whose form is open with this request. Nothing is stored here. */
void editProductSerials(ui::Request request, const InventML& inv, const std::string& warehouse,
                        std::vector<std::string>& serials);

}  // namespace shop::inventory
