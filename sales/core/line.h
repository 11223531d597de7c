#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/documents/line.h"
#include "data/tables/inventml.h"
#include "runtime/verdict.h"
#include "sales/core/sale_settings.h"

struct Servidores;
struct Vendedores;

namespace shop::sales {

/** A text that is an amount or a percentage: "10", "10%", "%10". */
struct AmountOrPercent {
    bool percent = false;
    qv::Number number;
    const char* refused = nullptr;  // why it is neither; its number is 0 then
    static AmountOrPercent of(std::string_view text);
};

/** "Exento", "Exportacion", "Gubernamental": they pay no tax. */
bool paysNoTax(std::string_view tipocli);

/**
 * The line's discount as typed. After a refusal the line has none. `most`: the
 * customer's PRO:PORMAXDESPAR. The total is right in any case.
 */
qv::Verdict discountLine(DetMovML& det, std::string_view typed, const qv::Number& most);

/** Whether the line, or a component of its kit, still waits for serials. */
bool waitsForSerials(const Line& line);

/** Quantity × price less the discount percentage, into the line. */
void totalLine(DetMovML& det);
/**
 * Costs, class and categories of the product and the taxes of the line's total: the one rule of all roads. Call it once
 * quantity, price and discount stand. `copied`: customers who pay no VAT pay the taxes 2 and 3 of copied lines.
 */
void completeLine(Line& line, const InventML& inv, std::string_view tipocli, const SaleRules& rules,
                  bool copied = false);

/** The price of a level: 1 to 3, 0 = the one of customers without a level. False: none, it has to be typed. */
bool priceLine(DetMovML& det, const InventML& inv, int level, const SaleRules& rules);
/** The price by quantity, for products that have scales. False: "Cantidad no posee escala de precio." */
bool scaleLine(DetMovML& det, const InventML& inv);

/** The product's price in a customer's tariff scale, if he has one. False: it is not in it, and the price stays. */
bool tariffLine(DetMovML& det, std::string_view tariff);

/** Who serves the line, and his commission: the product's goes before his own. Empty svd: nobody. */
void serveLine(DetMovML& det, const InventML& inv, const Servidores& svd);
/** Who sells the line, where sellers are chosen per line, with his commission. */
void sellLine(DetMovML& det, const InventML& inv, const Vendedores& ven);

}  // namespace shop::sales
