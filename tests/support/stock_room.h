/*
 * Records stock documents from a short description and shows the resulting stock as text. record
 * opens a document of the given kind, write sets its warehouses and enters the items, and the real
 * saving code stores it. holdings then reads the quantities and serials back for comparison. The
 * session's rights and date come from signInStorekeeper, which a test calls beforehand if it needs
 * them.
 */
#pragma once
#include <string>
#include <vector>

#include "data/company/session.h"
#include "data/products/serial_ledger.h"
#include "data/products/stock.h"
#include "data/products/typed_product.h"
#include "inventory/rules/stock_saving.h"
#include "runtime/store/records.h"

/** Writing stock documents without their windows. */
namespace tests::stockRoom {

struct Item {
    std::string product;
    qv::Number quantity;
    std::vector<std::string> serials = {};
};

// Changes the shared session data and does not put it back. The day is the one that the sales
// fixtures use.
inline void signInStorekeeper() {
    shop::dct->traninvcar = shop::dct->traninvdes = shop::dct->modifexis = shop::dct->vercostoinfovent = true;
    shop::dct->fechaproceso = qv::Date(2026, 3, 10);
    shop::dct->maskcant = "@n-12.2";
}

/** Adds a line as the line form does, but without its checks. */
inline void enter(shop::inventory::StockDocument& document, const Item& item) {
    // The product must be stored already. Quantity and serials are set before completeLine, so
    // that it sees the finished entry, and put comes last.
    const InventML inv = shop::productOf(item.product).value().inv;
    shop::Line line = document.newLine();
    document.takeProduct(line, inv);
    line.det.cantidad = item.quantity;
    line.serials = item.serials;
    document.completeLine(line, inv);
    document.put(line);
}

/** `warehouses` is "01", or "01>02" for a transfer. */
inline void write(shop::inventory::StockDocument& document, const std::string& warehouses,
                  const std::vector<Item>& items) {
    // The codes must have two characters: "01>02" is cut into "01" and, from position 3, "02".
    // Without a second code the destination is emptied.
    document.warehouse = warehouses.substr(0, 2);
    document.destination = warehouses.size() > 3 ? warehouses.substr(3) : "";
    document.cpd.nombre = "Rosa Díaz";
    for (const Item& item : items) enter(document, item);
}

inline shop::inventory::SavedStock record(const shop::inventory::StockKind& kind, const std::string& warehouses,
                                          const std::vector<Item>& items) {
    shop::inventory::StockDocument document(kind);
    write(document, warehouses, items);
    // The result is kept before the document is discarded, so a refusal reaches the caller too.
    const auto saved = saveStockDocument(document);
    document.discard();
    return saved;
}

/** The stock of warehouses 01 and 02, each with its serials: "2 A B|0". */
inline std::string holdings(const std::string& product) {
    InventML inv = shop::productOf(product).value().inv;
    std::string text;
    for (const char* warehouse : {"01", "02"}) {
        // The text is empty only before the first warehouse, so the bar stands just between the
        // two. A product without stock or serials gives "0|0".
        text += (text.empty() ? "" : "|") + shop::stockIn(inv, warehouse).read().asNumber().plain();
        for (const std::string& serial : shop::serialsOnHand(product, warehouse)) text += " " + serial;
    }
    return text;
}

}  // namespace tests::stockRoom
