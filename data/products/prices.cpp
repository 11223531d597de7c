/*
 * Works out the costs, margins, prices and taxed prices of a product record from whichever of them
 * was just changed. The methods of Prices write straight into the bound InventML and derive the
 * counterparts of a changed field through marginOf() and atMargin(); withTax and reference lie
 * beside the record and are worked out from it. The free functions add or remove taxes, round, and
 * convert currency without changing a record. A kit gets its costs and prices as sums over its
 * parts, which updateKit() stores in one transaction.
 */
#include "data/products/prices.h"

#include <algorithm>

#include "data/company/amount_text.h"
#include "data/company/session.h"
#include "data/money.h"
#include "data/products/fields.h"
#include "data/tables/propro.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

using qv::Number;

namespace shop {

const Prices::Rules Prices::form;
const Prices::Rules Prices::adjustment{
    .clearsPrice = true, .smallMargins = true, .marginOfRounded = true, .reachable = false, .marginOfNothing = 100};

namespace {

using Percent = qv::Decimal<2, 7>;

const Number highestMargin(9999, 2);
const Number lowestMargin(-9999999, 2);  // that its field holds

Number marginOf(const Number& cost, const Number& price, int ofNothing) {
    if (!price) return cost ? 0 : ofNothing;
    return std::clamp(100 - cost * 100 / price, lowestMargin, -lowestMargin);
}
// The inverse of marginOf(): cost 75 at margin 25 gives 75 / 0.75 = 100.
Number atMargin(const Number& cost, const Number& margin) { return cost / ((100 - margin) / 100); }
Number notNegative(const Number& margin) { return margin < 0 ? Number() : margin; }

}  // namespace

// References into the record and the two arrays, so an assignment through a Scale changes them
// directly, even where the Scale itself is const.
struct Prices::Scale {
    Money& price;
    Percent& margin;
    Money &withTax, &reference;
};

Prices::Scale Prices::scale(int number) {
    const int i = number - 1;
    return {inv_.*priceFields[i], inv_.*marginFields[i], withTax[i], reference[i]};
}

// Constructing already changes the record: showWithTax() sets the imppor of an exempt product to
// 0.
Prices::Prices(InventML& inv, const Rules& rules) : inv_(inv), rules_(rules) { showWithTax(); }

void Prices::showWithTax() {
    if (inv_.exento) inv_.imppor = 0;
    for (int n = 1; n <= 3; ++n) scale(n).withTax = hasTax(inv_) ? priceWithTax(inv_, n) : Number();
}

void Prices::updateReference(int number) {
    if (!inv_.tippro) return;
    const Scale s = scale(number);
    // The scale's margin is applied to the foreign cost: 30 at margin 25 gives 40 before rounding.
    s.reference = REDONDEO(Money(atMargin(inv_.costoext, s.margin)));
}

void Prices::priceTyped(int number) {
    const Scale s = scale(number);
    // A price below cost gets margin 0 here: cost 120 at price 100 would otherwise give -20.
    s.margin = notNegative(marginOf(inv_.costopro, s.price, rules_.marginOfNothing));
    showWithTax();
    updateReference(number);
}

bool Prices::marginTyped(int number) {
    const Scale s = scale(number);
    const Number cost = inv_.costopro;
    const bool costs = rules_.marginOfRounded ? cost > 0 : cost != 0;
    // Refused before a price is worked out: at 99.99 atMargin() still divides by 0.0001, at 100 it
    // would divide by 0.
    if (costs && s.margin > highestMargin) {
        s.margin = 0;
        if (rules_.clearsPrice) s.price = s.withTax = 0;
        return false;
    }
    if (!costs) {
        // No price follows from a margin without a cost, so the price stays. 100 is also what
        // marginOf() gives for a price whose cost is 0.
        if (!rules_.marginOfRounded) s.margin = 100;
    } else if (!s.margin) {
        s.price = cost;
    } else if (s.margin >= 1 || rules_.smallMargins) {
        // A margin below 1, negative ones included, leaves the price alone unless the rules allow
        // smallMargins.
        s.price = REDONDEO(Money(atMargin(cost, s.margin)));
    }
    // Rounding moves the margin: cost 70 at margin 33 gives about 104.48, mode 2 makes that 105,
    // and the margin becomes 33.33.
    if (rules_.marginOfRounded && s.price) {
        s.price = REDONDEO(s.price);
        s.margin = marginOf(cost, s.price, 100);
    }
    showWithTax();
    updateReference(number);
    return true;
}

qv::Verdict Prices::withTaxTyped(int number) {
    const Scale s = scale(number);
    s.price = withoutTaxes(inv_, s.withTax);
    // Recorded before the amount can be corrected below, so that taxTyped() starts again from what
    // was typed.
    typedWithTax[number - 1] = {s.withTax, s.price};
    s.margin = notNegative(marginOf(inv_.costopro, s.price, rules_.marginOfNothing));
    updateReference(number);
    const Money sum = withTaxes(inv_, s.price), tax = sum - s.price;
    if (!rules_.reachable || sum == s.withTax) return {};
    s.withTax = sum;
    const std::string name = glo->idimpuesto;
    const auto amount = [](const Money& value) { return amountText(Number(value), "n12.2"); };
    return "El precio con " + name + " indicado, no se corresponde al cálculo de " + name +
           " sobre el PVP.|Precio calculado      = " + amount(s.price) + "|" + name +
           " calculado         = " + amount(tax) + "|Precio + " + name + " calculado= " + amount(sum);
}

/** A price that was typed with its tax keeps that amount. Any other stays without tax. */
qv::Verdict Prices::taxTyped() {
    if (inv_.exento) inv_.imppor = 0;
    qv::Verdict verdict;
    for (int n = 1; n <= 3; ++n) {
        const TypedWithTax& typed = typedWithTax[n - 1];
        const Scale s = scale(n);
        // A price that was changed in another way since then no longer equals the recorded one,
        // and its old amount must not come back.
        if (!typed.amount || s.price != typed.price) continue;
        // withTaxTyped() reads its amount from this field, which may hold an earlier correction.
        // It records the typed amount again with the new price, so the amount outlasts further
        // changes of the rate.
        s.withTax = typed.amount;
        if (qv::Verdict odd = withTaxTyped(n); odd.refused()) verdict = odd;
    }
    showWithTax();
    return verdict;
}

void Prices::clear() {
    for (int n = 1; n <= 3; ++n) {
        const Scale s = scale(n);
        s.price = s.withTax = 0;
        s.margin = 0;
    }
}

void Prices::hold(const InventML& as) {
    for (int n = 1; n <= 3; ++n) {
        scale(n).price = priceOf(as, n);
        priceTyped(n);
    }
}

void Prices::clearWithCosts() {
    inv_.costoact = 0;
    inv_.costopro = 0;
    clear();
}

void Prices::currentCostTyped(bool newProduct) {
    if (newProduct) {
        inv_.costopro = inv_.costoant = inv_.costoact;
        // With an exchange factor and a foreign cost, an imported product's cost is replaced by
        // their product. Otherwise this returns without calculating, so recalculate() is still
        // needed.
        importTyped();
        recalculate();
    }
    if (!inv_.costoact) clearWithCosts();
}

void Prices::averageCostTyped(bool newProduct) {
    if (!newProduct) recalculate();
    if (!inv_.costopro) clearWithCosts();
}

void Prices::serviceCostTyped(bool newService) {
    averageCostTyped(newService);
    // Amount and percent exclude each other: a cost clears the percent here, and a percent clears
    // costs and prices in servicePercentTyped().
    if (inv_.costopro) inv_.costopor = 0;
}

void Prices::servicePercentTyped(bool newService) {
    if (!newService) recalculate();
    if (inv_.costopor) clearWithCosts();
}

void Prices::importTyped() {
    if (!inv_.tippro || !inv_.cambioext || !inv_.costoext) return;  // the first of the two alone would clear all prices
    inv_.costoact = inv_.cambioext * inv_.costoext;
    inv_.costopro = inv_.costoant = inv_.costoact;
    recalculate();
}

void Prices::recalculate() {
    const Number cost = inv_.costopro;
    for (int n = 1; n <= 3; ++n) {
        const Scale s = scale(n);
        // Price 100 typed at cost 0 has margin 100. Once the cost is 80, the price stays and the
        // margin becomes 20.
        if (s.margin > highestMargin)  // the price was typed while there was no cost, and stays
            s.margin = marginOf(cost, s.price, 100);
        else if (cost > 0)
            s.price = atMargin(cost, s.margin);
        s.price = REDONDEO(s.price);
        // Runs before the margin is worked out again, so the reference price uses the margin from
        // before rounding.
        updateReference(n);
        s.margin = marginOf(cost, s.price, 100);
    }
    showWithTax();
}

Number priceOf(const InventML& inv, int scale) { return inv.*priceFields[scale - 1]; }
Number taxOf(const InventML& inv) { return inv.exento ? Number() : Number(inv.imppor); }

// Exemption removes only the first rate; taxes 2 and 3 depend on the company's switches alone.
std::array<Number, 3> taxRates(const InventML& inv) {
    return {taxOf(inv), dct->actimp2 ? Number(inv.imppor2) : Number(), dct->actimp3 ? Number(inv.imppor3) : Number()};
}

bool hasTax(const InventML& inv) { return taxRates(inv) != std::array<Number, 3>(); }

/** Each tax is rounded by itself, as in a sale. */
Number withTaxes(const InventML& inv, const Number& price) {
    Money sum = price;
    if (dct->contriformal) return sum;
    // Price 0.10 with rates 16 and 8 adds 0.02 and 0.01, whereas a single rate of 24 would add
    // 0.02.
    for (const Number& rate : taxRates(inv)) sum += (price * rate / 100).rounded(2);
    return sum;
}

/** The rounding of several taxes can make a price some cents beside the quotient sell nearer to the amount. */
Number withoutTaxes(const InventML& inv, const Number& amount) {
    if (dct->contriformal) return amount;
    Number percent = 100;
    for (const Number& rate : taxRates(inv)) percent = percent + rate;
    Money price = amount / (percent / 100);
    const auto distance = [&](const Number& at) { return abs(withTaxes(inv, at) - amount); };
    // Tries upwards, then downwards. Only a strictly smaller distance moves the price, so a tie
    // ends the loop.
    for (const Number cent : {Number(1, 2), Number(-1, 2)})
        while (distance(price + cent) < distance(price)) price += cent;
    return price;
}

Number priceWithTax(const InventML& inv, int scale) { return withTaxes(inv, priceOf(inv, scale)); }

bool hasSecondRate() {
    const qv::TextField& operation = dct->multiplica_divide;
    // An empty operation counts as division; any other sign means that there is no usable rate.
    return dct->factorconversion != 0 && (operation.empty() || operation == "/" || operation == "*");
}

Number inSecondCurrency(const Number& amount) {
    if (!hasSecondRate()) return 0;
    const Number factor = dct->factorconversion;
    return (dct->multiplica_divide == "*" ? amount * factor : amount / factor).rounded(2);
}

Number REDONDEO(const Number& price, int mode) {
    const Number whole = price.truncated(0), tenths = price.truncated(1);
    switch (mode) {
        case 1:
            return whole;
        case 2:
            return price == whole || (price < 0 && !whole) ? whole : whole + 1;
        case 3:
            // The second decimal rounds up from 4, not 5: 12.34 gives 12.4 and 12.33 gives 12.3.
            return (price.truncated(2) - tenths) >= Number(4, 2) ? tenths + Number(1, 1) : tenths;
        default:
            return price;
    }
}
Number REDONDEO(const Number& price) { return REDONDEO(price, glo->redondeo); }

// Kits

void KitSums::add(const InventML& part, const Number& quantity) {
    costopro += part.costopro * quantity;
    costoact += part.costoact * quantity;
    costoant += part.costoant * quantity;
    for (int i = 0; i < 3; ++i) precio[i] += part.*priceFields[i] * quantity;
}

static KitSums sumsOver(qv::View& parts, ProPro& rpp) {
    KitSums sums;
    InventML part;
    parts.join(part, {{part.codpro, rpp.codpropro}});
    // These are the fields that KitSums::add() reads; one that is newly summed there belongs here
    // too.
    parts.need({rpp.cantidad, part.costopro, part.costoact, part.costoant, part.precio1, part.precio2, part.precio3});
    while (parts.next()) sums.add(part, rpp.cantidad);
    return sums;
}

KitSums kitSums(const std::string& kit) {
    ProPro rpp;
    qv::View parts(rpp, ProPro::keyrpp01);
    return sumsOver(parts.only(rpp.codpro, std::string(kit)), rpp);
}

KitSums kitSums(std::vector<ProPro> parts) {
    ProPro rpp;
    qv::View rows(rpp, parts);
    return sumsOver(rows, rpp);
}

std::string kitOf(const std::string& part) {
    ProPro rpp;
    rpp.codpropro = part;
    return qv::first(rpp, ProPro::keyrpp02, 1) ? rpp.codpro.str() : "";
}

void Prices::take(const KitSums& sums) {
    inv_.costopro = sums.costopro;
    inv_.costoact = sums.costoact;
    inv_.costoant = sums.costoant;
    for (int n = 1; n <= 3; ++n) {
        const Scale s = scale(n);
        s.price = sums.precio[n - 1];
        s.margin = marginOf(inv_.costopro, s.price, 100);
    }
    showWithTax();
}

void updateKit(const std::string& kit) {
    qv::inTransaction([&] {
        InventML inv;
        inv.codpro = kit;
        if (!qv::get(inv)) throw qv::DbError(qv::Fail::gone, "El compuesto " + std::string(kit) + " ya no existe.");
        // Prices sets the rate of an exempt product to 0 for its calculations. Putting it back
        // keeps the stored rate from being lost.
        const auto rate = inv.imppor;
        Prices(inv).take(kitSums(kit));
        inv.imppor = rate;
        // take() leaves a negative margin where the parts cost more than the kit's price; it is
        // stored as 0.
        for (const auto margin : marginFields) inv.*margin = notNegative(inv.*margin);
        qv::update(inv);
    });
}

}  // namespace shop
