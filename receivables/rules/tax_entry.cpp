/*
 * Turns what was typed as a tax into an amount and a rate that fit together, and writes the amount
 * back into the text. A percentage sets the rate and the amount follows from the base; an amount
 * is kept and the rate may follow from it.
 */
#include "receivables/rules/tax_entry.h"

#include <algorithm>

#include "runtime/values/picture.h"
#include "sales/core/line.h"

using qv::Number;

namespace shop::receivables {

namespace {

constexpr Number highestRate(99999, 2);  // that a header can hold

qv::Verdict checkTyped(const sales::AmountOrPercent& typed, bool leading, const Number& limit, const TaxWords& words) {
    if (typed.refused) return typed.refused;
    if (typed.number < 0) return negativeAmount;
    if (!typed.percent) return typed.number > limit ? words.aboveLimit : "";
    if (typed.number <= 100) return {};
    return leading && words.aboveHundredLeading ? words.aboveHundredLeading : words.aboveHundred;
}

}  // namespace

void TaxEntry::set(const Number& value) {
    amount = value;
    text = qv::show(Number(amount), "n23.2");
}

qv::Verdict TaxEntry::typed(const Number& base, const Number& limit, const TaxWords& words) {
    const sales::AmountOrPercent typed = sales::AmountOrPercent::of(text.str());
    if (qv::Verdict verdict = checkTyped(typed, text.str().starts_with('%'), limit, words); verdict.refused()) {
        clear();
        return verdict;
    }
    if (typed.percent) {
        rate = typed.number;
        follow(base);
        return {};
    }
    set(typed.number);
    // Keeps a rate that already gives this amount, since working it back from a rounded amount
    // would distort it: 16 % of 208.33 is 33.33, which would give 15.998...
    if (amount != Money(base * rate / 100)) rate = std::min(amount * 100 / base, highestRate);
    return {};
}

}  // namespace shop::receivables
