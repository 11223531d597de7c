#pragma once
#include <cstdint>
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

/** The kind of document that a line was copied from, as DET:ORIGEN stores it. */
enum class Source : std::uint8_t { invoice, deliveryNote, quote, order, held };

/**
 * Whether a return has copied this line from the invoice that sold it. Such goods are worth what was paid for them: price,
 * discounts and tax rates stay those of the invoice, whoever takes them back.
 */
bool comesBackAsSold(const DetMovML& det);

/** A text that is an amount or a percentage: "10", "10%", "%10". */
struct AmountOrPercent {
    bool percent = false;
    qv::Number number;
    const char* refused = nullptr;  // why it is neither; its number is 0 then
    static AmountOrPercent of(std::string_view text);
};

/** Whether customers of this type pay no tax: "Exento", "Exportacion" and "Gubernamental". */
bool paysNoTax(std::string_view tipocli);

/**
 * Gives the line the discount that was typed, and works out its total. After a refusal it has no discount. `most` is the
 * highest percentage that the customer gets, PRO:PORMAXDESPAR.
 */
qv::Verdict discountLine(DetMovML& det, std::string_view typed, const qv::Number& most);

/** Whether the line, or a component of its kit, still waits for serials. */
bool waitsForSerials(const Line& line);

/** Works out the line's total: quantity × price, less its discount percentage. */
void totalLine(DetMovML& det);
/**
 * Fills in the product's costs, class and categories, and works out the taxes of the line's total. Every window that adds
 * a line calls it last, after quantity, price and discount.
 */
void completeLine(Line& line, const InventML& inv, std::string_view tipocli, const SaleRules& rules);

/**
 * Prices the line at level 1 to 3, or for 0 at the level of customers without one. False: the price has to be typed.
 */
bool priceLine(DetMovML& det, const InventML& inv, int level, const SaleRules& rules);
/** DET:PRECIO of a line whose price comes from its quantity. */
inline constexpr std::uint8_t scalePrice = 5;
/** The price level 1 to 3 whose quantity scale holds this quantity; 0: none does. */
int scaleLevel(const InventML& inv, const qv::Number& quantity);
/** Prices the line by the product's quantity scales. False: no scale covers the quantity. */
bool scaleLine(DetMovML& det, const InventML& inv);
/** Like priceLine(), but at the price that the product's scales have for the quantity, if they have one. */
bool priceByQuantity(DetMovML& det, const InventML& inv, int level, const SaleRules& rules);

/** Prices the line from the customer's tariff, if he has one. False: the product is not in it, and the price stays. */
bool tariffLine(DetMovML& det, std::string_view tariff);

/**
 * Sets the line's server and his commission, where the product's rate goes before his own. An empty record means
 * nobody.
 */
void serveLine(DetMovML& det, const InventML& inv, const Servidores& svd);
/** Sets the line's own seller and his commission, where sellers are chosen per line. */
void sellLine(DetMovML& det, const InventML& inv, const Vendedores& ven);

}  // namespace shop::sales
