#pragma once
#include <map>
#include <string>

#include "data/money.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "sales/core/draft.h"

namespace shop::sales {

// What lines that were copied from another document keep of its terms: no more than their buyer may have, and this clerk
// may give.

/** Lowers the line's discount to this percentage, and answers by how much. */
Money limitDiscount(DetMovML& det, const qv::Number& most);
/** The highest discount that lines of an invoice bring along. Somebody else's invoice brings what this clerk may give. */
qv::Number highestDiscount(const Draft& draft, bool ownInvoice);
/** Says how much discount was left out; empty: none. */
std::string tellLimited(const Draft& draft, const Money& leftOut, const qv::Number& most);

/** The products' prices in the payer's own list, by their codes. Outside the clinic nobody has one. */
std::map<std::string, Money> payersPrices(const Draft& draft, std::span<const Line* const> lines);
/**
 * A line of an invoice that is cheaper than this clerk may sell it to this customer gets the price of a new one, if that is
 * higher. True: it is dearer now. `agreed` has the payer's prices.
 */
bool limitPrice(DetMovML& det, const InventML& inv, const Draft& draft, const std::map<std::string, Money>& agreed,
                bool ownInvoice);
/** Says that so many lines became dearer; empty: none. */
std::string tellDearer(int lines);

/**
 * Whether somebody granted the discounts of another customer's document: its writer, who may give some, or this clerk. Who
 * may not brings them from an invoice of that customer, and they are not for this one.
 */
bool isGranted(const Draft& draft, const CpdocuML& source);

/**
 * Another customer buys lines that were copied from an invoice, or with a discount that nobody has granted: price and
 * discount become what he may have, and this clerk may give. Answers a sentence about what was lost; empty: nothing. The
 * lines are `changed`, and have yet to be put into the draft.
 */
std::string limitCopiedTerms(const Draft& draft, std::vector<Line>& changed);

/** Those who earn a commission on a line. Each is read once. */
class Earners {
  public:
    /** A line with another total earns what a typed one would. Of somebody who is gone the old amount stays. */
    void renewCommission(DetMovML& det, const InventML& inv, const SaleRules& rules);

  private:
    std::map<std::string, Servidores> servers_;
    std::map<std::string, Vendedores> sellers_;
};

}  // namespace shop::sales
