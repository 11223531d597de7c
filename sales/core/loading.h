#pragma once
#include <optional>
#include <string>

#include "sales/core/line_checks.h"

namespace shop::sales {

/** How a product becomes a line without a form: from a scan, a button, or a form that adds by itself. */
struct LoadRules {
    bool tested = false;               // for price 0, cost, lowest price and stock
    bool taxedParts = true;            // the components of a kit carry their own tax
    int freeLevel = 0;                 // what a sale without a price level sells at; 0 = the company's
    std::optional<Money> agreed = {};  // the payer's own price, which goes before the list's

    /** The rules for a till's entry box, quick buttons and programmed keys. The defaults above are the line form's. */
    static LoadRules direct(const SaleSwitches& till);
    /** The price level at which this sale loads. */
    int levelOf(const Draft& draft) const;
};

/** What is told of a product that is sold for 0.00. */
inline constexpr const char* withoutPriceWarning = "Advertencia : Este producto no posee precio.";

struct [[nodiscard]] Loaded {
    qv::Verdict verdict;  // refused: there is no line
    std::string warning;  // to tell, although the line is sold
    Line line;            // complete with its components, but not yet part of the draft
};

/** The line that sells this quantity: at the price that the product's scales have for it, else at the sale's level. */
Loaded loadProduct(Draft& draft, const InventML& inv, const qv::Number& quantity, const LoadRules& rules,
                   const SellerLimits& limits);

/** What loadProduct() asks for one piece. */
Money priceOfOne(const Draft& draft, const InventML& inv, const LoadRules& rules);

}  // namespace shop::sales
