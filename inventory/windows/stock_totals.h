#pragma once
#include <string>

#include "inventory/rules/stock_document.h"

namespace shop::inventory {

/** The differences between the totals windows of stock documents. */
struct StockTotalsKind {
    const char *name, *title;
    const char* noticeTitle;      // of the refusal of a date
    bool tellsWarehouse = false;  // when it opens
    const char* date = "Fecha de Emisión o expedición:";
    bool asksCopies = true;  // and the observations; otherwise the usual number is printed
};
inline constexpr StockTotalsKind totalfacCARDES{
    .name = "totalfacCARDES", .title = "Total", .noticeTitle = "Mensaje al Usuario", .tellsWarehouse = true};
inline constexpr StockTotalsKind totalfacCARDES_GYM{.name = "totalfacCARDES_GYM",
                                                    .title = "Total",
                                                    .noticeTitle = "Mensaje al Usuario",
                                                    .date = "Fecha:",
                                                    .asksCopies = false};
inline constexpr StockTotalsKind totalfacTRAS{
    .name = "totalfacTRAS", .title = "Traslados o traspasos entre almacenes", .noticeTitle = "Mensaje de Advertencia"};

/**
 * Asks for the date and the copies, then saves and prints the document. Returns whether it was saved. `showsTotal`: the
 * user sees what the document costs.
 */
[[nodiscard]] bool totalStockDocument(const StockTotalsKind& kind, StockDocument& document,
                                      const std::string& warehouseName, bool showsTotal);

}  // namespace shop::inventory
