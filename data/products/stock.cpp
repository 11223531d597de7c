/*
 * Counts serial numbers upwards as text, and maps the warehouse codes 01 to 05 to the stock fields
 * of a product record. The check of a warehouse asks that same mapping with a blank record, so
 * both agree on the codes.
 */
#include "data/products/stock.h"

namespace shop {

std::optional<std::vector<std::string>> GENSERIAL(std::string_view first, int count) {
    std::string serial(qv::clip(first));
    const std::size_t digits = serial.find_last_not_of("0123456789") + 1;  // 0 when all are
    // An empty text ends here too, as both are 0.
    if (digits == serial.size()) return std::nullopt;
    std::vector<std::string> serials;
    for (; count > 0; --count) {
        serials.push_back(serial);
        // X199 becomes X200: nines at the end turn to 0 and the digit before them goes up. When
        // all digits were nines, a 1 is put in front and the serial grows.
        std::size_t at = serial.size();
        while (at > digits && serial[at - 1] == '9') serial[--at] = '0';
        if (at > digits)
            ++serial[at - 1];
        else
            serial.insert(digits, "1");
    }
    return serials;
}

qv::Variable stockIn(InventML& inv, std::string_view warehouse) {
    const std::string_view code = qv::clip(warehouse);
    if (code == "01") return inv.existencia;
    if (code == "02") return inv.existencia2;
    if (code == "03") return inv.existencia3;
    if (code == "04") return inv.existencia4;
    if (code == "05") return inv.existencia5;
    return {};
}

qv::Verdict checkWarehouse(std::string_view code) {
    InventML any;
    if (stockIn(any, code)) return {};
    return "El almacén " + std::string(code) + " no lleva existencias.|Use uno de los almacenes 01 a 05.";
}

}  // namespace shop
