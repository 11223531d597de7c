/*
 * Works out what a sale line brings its seller and its collector. Both entry points reduce the
 * unit price to a net price, then use either the product's own commission or rates that depend on
 * where the net price lies among the three list prices. saleCommission first sorts out services
 * and open products, which have fixed rates in the seller's record. Nothing is stored here; the
 * result goes back to the caller.
 */
#include "sales/core/commissions.h"

#include <algorithm>
#include <array>

#include "data/money.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "sales/core/line.h"
#include "sales/core/sale_settings.h"

using qv::Number;

namespace shop::sales {

namespace {

struct Rates {
    Rates(const Number& seller, const Number& collector) : seller(seller), collector(collector) {}
    Money seller, collector;
};

Rates ratesOf(const Vendedores& ven, int level) {
    if (level == 1) return {ven.porvenp1, ven.porcobp1};
    if (level == 2) return {ven.porvenp2, ven.porcobp2};
    return {ven.porvenp3, ven.porcobp3};
}

Commission byRates(std::uint8_t type, const Rates& rates, const Money& net, const Number& quantity) {
    return {type, net * rates.seller / 100 * quantity, net * rates.collector / 100 * quantity, {}};
}

/** Between two list prices the rate lies between those of their levels, each step rounded to hundredths. */
Rates between(const Rates& low, const Rates& high, const Money& ratio) {
    const auto rate = [&](const Money& from, const Money& to) { return from + Money(to - from) * ratio; };
    return {rate(low.seller, high.seller), rate(low.collector, high.collector)};
}

Commission byPrice(const DetMovML& det, const InventML& inv, const Vendedores& ven, const Money& net) {
    struct ListPrice {
        Money price;
        int level;
    };
    std::array<ListPrice, 3> list{{{inv.precio1, 1}, {inv.precio2, 2}, {inv.precio3, 3}}};
    // List prices need not rise with their level, so each carries its level through the sort to
    // find its rates again. Equal prices stay in level order.
    std::ranges::stable_sort(list, [](const ListPrice& a, const ListPrice& b) { return a.price < b.price; });
    using enum Commission::Type;
    if (net < list[0].price) return byRates(belowLowest, {ven.porvenbajo, ven.porcobbajo}, net, det.cantidad);
    if (net > list[2].price) return byRates(aboveHighest, ratesOf(ven, list[2].level), net, det.cantidad);
    const std::size_t from = net <= list[1].price ? 0 : 1;
    // With sorted prices 10, 12 and 20, a net price of 14 is in the upper range: (14 - 12) / (20 -
    // 12) = 0.25, so rates of 2 and 4 give 2.5.
    const Money ratio = Money(net - list[from].price) / Money(list[from + 1].price - list[from].price);
    const Rates rates = between(ratesOf(ven, list[from].level), ratesOf(ven, list[from + 1].level), ratio);
    return byRates(from ? upperRange : lowerRange, rates, net, det.cantidad);
}

/** The product's own commission at the price level of the line: a percentage of its net amount, or an amount a unit. */
Commission byProduct(const DetMovML& det, const InventML& inv, const Money& net) {
    Commission commission;
    commission.type = inv.escomisporcent ? Commission::percentOfProduct : Commission::amountPerUnit;
    // A line without a price level counts as level 3. If the level is still outside 1 to 3, only
    // the type is returned.
    const int level = det.precio == scalePrice ? scaleLevel(inv, det.cantidad) : det.precio ? det.precio : 3;
    if (level < 1 || level > 3) return commission;
    const qv::Decimal<2, 11>* const byLevel[] = {&inv.montocom1, &inv.montocom2, &inv.montocom3};
    commission.percent = Number(*byLevel[level - 1]);
    // For two units at a net price of 40, a value of 5 gives 2 * 2 = 4 as a percentage and 2 * 5 =
    // 10 as an amount. The collector gets no share under this rule.
    commission.seller = det.cantidad * (inv.escomisporcent ? net * commission.percent / 100 : commission.percent);
    return commission;
}

}  // namespace

Money netPrice(const DetMovML& det, const Number& discount) {
    // The discounts are applied one after the other, not added: 100 less 10 percent is 90, and
    // less 5 percent is 85.50.
    const Money net = det.precosuni - det.precosuni * det.pordes / 100;
    return net - net * discount / 100;
}

Commission lineCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven) {
    const Money net = netPrice(det, 0);
    return inv.activarcomxmonto ? byProduct(det, inv, net) : byPrice(det, inv, ven, net);
}

Commission saleCommission(const DetMovML& det, const InventML& inv, const Vendedores& ven, const Number& discount) {
    const Money net = netPrice(det, discount);
    // The order of the tests decides: a service or an open product gets these rates even when
    // activarcomxmonto is set.
    if (inv.tipinv == 1) return byRates(Commission::service, {ven.porvenser, ven.porcobser}, net, det.cantidad);
    if (isOpenProduct(inv)) return byRates(Commission::generic, {ven.porvengen, ven.porcobgen}, net, det.cantidad);
    return inv.activarcomxmonto ? byProduct(det, inv, net) : byPrice(det, inv, ven, net);
}

}  // namespace shop::sales
