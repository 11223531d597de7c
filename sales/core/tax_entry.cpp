/*
 * Turns a typed tax or withholding into an amount and a rate that agree, and refuses what is too
 * high or negative. TaxEntry::typed() parses the text and then goes one of two ways: a percentage
 * sets the rate and yields the amount, while an amount is kept and findRate() looks for its rate.
 * The VAT check builds on this with the totals of the document and puts a proposal in place of a
 * refused entry. The income tax check stands apart and only compares.
 */
#include "sales/core/tax_entry.h"

#include <algorithm>

#include "runtime/values/picture.h"
#include "sales/core/line.h"

using qv::Number;

namespace shop::sales {

namespace {

constexpr Number highestRate(99999, 2);  // that a header can hold

constexpr TaxWords vatWords{.aboveLimit = "Retención no puede ser mayor al monto del impuesto.",
                            .aboveHundred = "Porcentaje de retención no puede ser mayor al 100 %.",
                            .negative = "La retención no puede ser negativa."};

// The limit applies to amounts, and 100 to percentages; a value equal to its bound passes.
qv::Verdict checkTyped(const AmountOrPercent& typed, bool leading, const Number& limit, const TaxWords& words) {
    if (typed.refused) return typed.refused;
    if (typed.number < 0) return words.negative;
    if (!typed.percent) return typed.number > limit ? words.aboveLimit : "";
    if (typed.number <= 100) return {};
    return leading && words.aboveHundredLeading ? words.aboveHundredLeading : words.aboveHundred;
}

}  // namespace

void TaxEntry::set(const Number& value) {
    amount = value;
    // Shows the amount as Money holds it, not the value passed in, so the window and the stored
    // figure agree.
    text = qv::show(Number(amount), "n23.2");
}

void TaxEntry::propose(const Number& base, const Number& usualRate) {
    // follow() reads the rate, so it has to be set first: 16 on a base of 1000 gives 160.00.
    rate = usualRate;
    follow(base);
}

qv::Verdict TaxEntry::typed(const Number& base, const Number& limit, const TaxWords& words) {
    const AmountOrPercent typed = AmountOrPercent::of(text.str());
    if (qv::Verdict verdict = checkTyped(typed, text.str().starts_with('%'), limit, words); verdict.refused()) {
        clear();
        return verdict;
    }
    if (typed.percent) {
        propose(base, typed.number);
        return {};
    }
    set(typed.number);
    // Needs the amount that set() has just stored.
    findRate(base);
    return {};
}

// A base of 10.03 at 16 % gives 1.60, but 1.60 is 15.95 % of that base. Rounding to 16 and finding
// that it gives 1.60 again restores the rate that was meant; an amount no whole percentage gives
// keeps the exact one.
void TaxEntry::findRate(const Number& base) {
    if (amount == Money(base * rate / 100)) return;
    const Number exact = amount * 100 / base, whole = exact.rounded(0);
    rate = std::min(amount == Money(base * whole / 100) ? whole : exact, highestRate);
}

qv::Verdict vatWithheldTyped(TaxEntry& withheld, const CpdocuML& document, const Number& usualRate) {
    const Number tax = document.montoimp + document.montoimpr + document.montoimpl;
    const Number base = document.baseimponibleiva + document.baseimponibler + document.baseimponiblel;
    // The tax is both base and limit: a percentage typed here is one of the VAT, not of the sale.
    const qv::Verdict typed = withheld.typed(tax, tax, vatWords);
    const Number none;
    // All conditions are worked out before a proposal changes the entry, and the first that fails
    // decides. With a VAT of 160 and a usual rate of 75, typing "200" leaves 0, and "150%" leaves
    // 120.00.
    const struct {
        bool fails;
        std::string text;
        Number rateInstead;
    } checks[] = {
        {typed.refused(), typed.why(), typed.why() == vatWords.aboveLimit ? none : usualRate},
        {withheld.amount > document.montobru, "Retención no puede ser mayor al monto de la transacción.", none},
        {withheld.amount > document.montosub, "Retención no puede ser mayor al monto neto de la transacción.",
         usualRate},
        {withheld.amount > base, "Retención no puede ser mayor al monto de la base imponible.", usualRate},
    };
    for (const auto& check : checks) {
        if (!check.fails) continue;
        withheld.propose(tax, check.rateInstead);
        return check.text;
    }
    // "75%" of no VAT gives 0 but would leave the rate at 75.
    if (!withheld.amount) withheld.clear();
    return {};
}

qv::Verdict checkOnlyIncomeTax(const Money& withheld, const Number& total, const ProCliML& customer) {
    // A total of 1000 at a rate of 2 allows 20.00; 20.01 is refused.
    const Money most = total * customer.porret / 100;
    if (withheld <= most) return {};
    return "Puede registrar hasta " + qv::show(Number(most), "n-23.2") +
           " de retención de ISLR, según la tasa del cliente."
           "|Para rebajar más se necesita el permiso de notas de crédito.";
}

}  // namespace shop::sales
