#pragma once
#include <array>
#include <optional>

#include "data/money.h"

struct CpdocuML;

namespace shop {

/**
 * A customer's document split as the tax book needs it. Credit notes and returns take parts of an invoice, and whoever
 * takes the last of it takes the exact rest:
 *
 *     AmountParts left = AmountParts::of(invoice);  // 100.00 and 16.00 of VAT
 *     AmountParts note = left.takeNote(29);         //  25.00 and  4.00
 *     AmountParts rest = left.takeNote(87);         //  75.00 and 12.00; now nothing is left
 */
struct AmountParts {
    using Percent = qv::Decimal<2, 7>;
    struct Rate {
        Percent percent;
        Money base, tax;
        bool operator==(const Rate&) const = default;
    };

    std::array<Rate, 3> rates;  // A, B and C
    Money exempt;               // sold without VAT
    Money tax2, tax3;
    Percent percent2, percent3;
    Money withheld;  // VAT that the customer withheld at the sale; it is contained in the parts above
    Money unbooked;  // the interest of a bill, which was never in the tax book

    bool operator==(const AmountParts&) const = default;
    AmountParts& operator+=(const AmountParts& more);

    Money base() const { return rates[0].base + rates[1].base + rates[2].base; }
    Money vat() const { return rates[0].tax + rates[1].tax + rates[2].tax; }
    Money net() const { return exempt + base(); }
    /** All but the unbooked part. */
    Money total() const { return exempt + base() + vat() + tax2 + tax3; }
    /** The first rate that has a base, or else the first one. */
    std::size_t firstRate() const;

    /** Those of an invoice, a debit note or a return. Exempt is what bases and taxes leave of the total. */
    static AmountParts of(const CpdocuML& document);
    /** Those that a credit or debit note says of itself, or nothing if they do not make up its amount. */
    static std::optional<AmountParts> ofNote(const CpdocuML& note);
    /**
     * Those of the "Otra N/C" of a receipt that is in the tax book. An older one holds its amount as if that had been
     * withheld, and tells only the rate of its document.
     */
    static AmountParts ofDiscount(const CpdocuML& note);
    /** Writes them into a credit note, whose amount is their total and the unbooked part less what was withheld. */
    void into(CpdocuML& note) const;

    /**
     * A credit note lowers the customer's debt by this amount. It takes from all parts alike, the VAT withheld included.
     * What is more than is left counts as unbooked.
     */
    AmountParts takeNote(const qv::Number& amount);
    /** The same, but what the customer withheld at the sale stays withheld. */
    AmountParts takeDiscount(const qv::Number& amount);
    /**
     * Goods come back. They take from their own rate: the share that they are of all goods of that rate that are `out`
     * with the customer until now. Both are told at the invoice's prices.
     */
    AmountParts takeGoods(const AmountParts& back, const AmountParts& out);
    /** Takes what a stored note or return has taken. No part falls below zero: the others give what one lacks. */
    void takeStored(const AmountParts& stored);

  private:
    std::array<Money*, 9> amounts();
    std::array<const Money*, 9> amounts() const;
    AmountParts withoutAmounts() const;
    AmountParts takeAlike(const qv::Number& part);
};

}  // namespace shop
