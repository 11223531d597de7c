#pragma once
#include <string>
#include <vector>

#include "data/money.h"
#include "runtime/verdict.h"
#include "sales/core/draft.h"

namespace shop::sales {

// What may be sold, and when a sale may go to its totals. The line form and the tills ask the same questions here.

/** What the signed-in user is allowed when selling. */
struct SellerLimits {
    bool belowCost = false, belowLowestPrice = false, withoutStock = false;
    int lowestLevel = 0;          // the price level that counts as the lowest; 0 = none
    int mostLines = 0;            // of an invoice; 0 = any number
    bool warnsOfStock = false;    // before the totals
    bool toldOfShortage = false;  // of each line that the warehouse cannot cover
    bool customersLevel = false;  // each customer buys at his own price level; else all buy at the user's
    bool otherLevels = false;     // F5 on a line gives it another of the product's three prices
    bool anyPrice = false;        // he types any price, whatever the level

    static SellerLimits now(const SaleRules& rules);
};

/** Whether the line's amount, with its taxes and the rest of the document, fits into the tables. */
qv::Verdict checkAmountFits(const DetMovML& det, const Money& documentTotal);

struct QuantityRules {
    Money documentTotal;
    qv::Number before;       // the line's quantity before it was changed
    bool component = false;  // the line belongs to a kit
    bool phoneLine = false;  // a phone is sold with a contract
};
struct [[nodiscard]] QuantityVerdict {
    qv::Verdict verdict;
    qv::Number fallback = {};  // what the field holds after a refusal
};
QuantityVerdict checkQuantity(const DetMovML& det, const InventML& inv, const QuantityRules& rules);

/** Refuses a price below the product's cost or its lowest price, unless the user may sell there. */
qv::Verdict checkPriceFloors(const qv::Number& price, const InventML& inv, const SellerLimits& limits);

/** Whether an invoice took this line from a delivery note, so that its goods are gone already. */
bool isDelivered(SaleKind kind, const DetMovML& det);
/** Whether saving this line lowers the product's stock. */
bool takesStock(SaleKind kind, const DetMovML& det, const InventML& inv);
bool exceedsStock(const qv::Number& quantity, const InventML& inv, std::string_view warehouse);
/** Refuses more than the line's warehouse holds, unless the user may sell that. A kit has no stock of its own. */
qv::Verdict checkStock(SaleKind kind, const DetMovML& det, const InventML& inv, const SellerLimits& limits);

/** Whether the document may have `more` lines than it has now. */
qv::Verdict checkLineLimit(const Draft& draft, int more, const SellerLimits& limits);
/** The refusal of a document whose goods lack serials, with the way to give them. */
inline constexpr const char* serialsMissing =
    "Existen productos a los cuales no se les han asignado los seriales.|"
    "Marque su renglón, pulse «Modificar» y luego Enter.";
/** Refuses to hand over goods that still lack their serials or their price. */
qv::Verdict checkLinesComplete(const Draft& draft);
/** The first product of which the document takes more than all warehouses hold; empty: none. */
std::string shortProduct(const Draft& draft);
/** What the cashier is told about stock before the totals. It stops nothing. */
qv::Verdict checkTotalStock(const Draft& draft, const SellerLimits& limits);
/** What the cashier is told when the automatic service is missing or doubled. It stops nothing. */
qv::Verdict checkAutomaticService(const Draft& draft);

}  // namespace shop::sales
