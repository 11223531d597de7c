#pragma once
#include <array>
#include <string>
#include <vector>

#include "data/money.h"
#include "data/tables/inventml.h"
#include "runtime/verdict.h"

struct ProPro;

namespace shop {

/** Costs and prices of all parts of a kit, each by its quantity. */
struct KitSums {
    Money costopro, costoact, costoant, precio[3];
    void add(const InventML& part, const qv::Number& quantity);
};

/**
 * Cost, margins and prices of a product or service, which always agree. A form binds its entries to the record and to
 * the fields here, and tells what was typed:
 *
 *     Prices prices(inv);
 *     w.entry("Precio 1:", inv.precio1).touched().accepted([&] { prices.priceTyped(1); });
 *     w.entry("", inv.utilprecio1).accepted([&] { if (!prices.marginTyped(1)) w.focus(margin1); });
 *     w.entry("", prices.withTax[0]).accepted([&] { passes(prices.withTaxTyped(1)); });
 *
 * Margins are percents of the sale price and refer to the average cost. Scales are numbered 1 to 3. While OK accepts
 * every entry once more (Window::accepting) nothing has to be told.
 */
class Prices {
  public:
    /** The rules in which the windows that edit prices differ. */
    struct Rules {
        bool clearsPrice = false;      // a margin above the limit clears the price too
        bool smallMargins = false;     // a margin below 1 gives a price
        bool marginOfRounded = false;  // the margin is worked out again from the rounded price, and may be negative
        bool reachable = true;         // a price with tax must be one that some price gives
        int marginOfNothing = 0;       // of a price of 0 without cost
    };
    static const Rules form, adjustment;  // product and service forms; correcting prices one by one

    /** Works on this record, and calculates its prices with tax at once. */
    explicit Prices(InventML& inv, const Rules& rules = form);

    void priceTyped(int scale);
    bool marginTyped(int scale);             // false: above the limit, so the entry keeps the focus
    qv::Verdict withTaxTyped(int scale);     // a refusal tells why the amount was corrected
    qv::Verdict taxTyped();                  // a rate, or whether it is exempt; refused as withTaxTyped
    void currentCostTyped(bool newProduct);  // of a new product the other costs follow
    void averageCostTyped(bool newProduct);
    void serviceCostTyped(bool newService);     // as an amount: the percent goes
    void servicePercentTyped(bool newService);  // and the other way round
    void importTyped();                         // exchange factor or foreign cost
    void recalculate();                         // all prices from cost and margins
    void take(const KitSums& sums);             // the parts of a kit changed
    void clear();                               // costs stay: of a category without prices
    void hold(const InventML& as);              // its prices again, whatever the costs are now: the margins follow
    void showWithTax();                         // prices came from elsewhere

    Money withTax[3];    // 0 for what pays no tax
    Money reference[3];  // in the foreign currency, of imported products
    /** Prices that were typed with their tax, and the price without it that this gave. */
    struct TypedWithTax {
        Money amount, price;
    } typedWithTax[3];

  private:
    struct Scale;
    Scale scale(int number);
    void clearWithCosts();
    void updateReference(int scale);

    InventML& inv_;
    const Rules& rules_;
};

/** The product's price number 1, 2 or 3. */
qv::Number priceOf(const InventML& inv, int scale);
/** The product's VAT rate. It is 0 for an exempt product, whatever rate is stored. */
qv::Number taxOf(const InventML& inv);
/** The product's rates of VAT and of taxes 2 and 3. That of a tax which the company does not use is 0. */
std::array<qv::Number, 3> taxRates(const InventML& inv);
/** Whether any of these rates is not 0. */
bool hasTax(const InventML& inv);
/** What one piece at this price costs at the till, for a customer who pays taxes. A formal taxpayer adds none. */
qv::Number withTaxes(const InventML& inv, const qv::Number& price);
/** The price at which one piece costs this amount at the till, or comes nearest to it. */
qv::Number withoutTaxes(const InventML& inv, const qv::Number& amount);
/** The product's price number 1, 2 or 3 with its taxes. */
qv::Number priceWithTax(const InventML& inv, int scale);
/** The amount in the company's second currency; 0 when its rate is missing. */
qv::Number inSecondCurrency(const qv::Number& amount);
bool hasSecondRate();  // without one those amounts are 0, and windows show none
/** Rounds a calculated price by the company's mode: 0 not at all, 1 down, 2 up to a whole, 3 to tenths. */
qv::Number REDONDEO(const qv::Number& price, int mode);
qv::Number REDONDEO(const qv::Number& price);  // by the company's own

// Kits

KitSums kitSums(const std::string& kit);
KitSums kitSums(std::vector<ProPro> parts);  // that are not stored yet
/** The first kit that this product is a part of; empty: none. */
std::string kitOf(const std::string& part);
/** Stores a kit with the sums of its parts as they are now. Throws qv::DbError. */
void updateKit(const std::string& kit);

}  // namespace shop
