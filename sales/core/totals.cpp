/*
 * Adds the lines of a document up into its totals and spreads a global discount over them.
 * totalsOf first settles which VAT rates the three places hold, then lowers copies of the lines if
 * there is a discount, and only then counts and adds each line. The same spreading in discounted
 * serves the lines that are stored, so both come to the same cents. Totals::into finally copies
 * the sums into the document header.
 */
#include "sales/core/totals.h"

#include <algorithm>

#include "data/money.h"

using qv::Number;

namespace shop::sales {

namespace {

// The total must be lowered before taxLine, which works from it. The share is set, not added, so
// lowering a line twice would lose the first share from gross.
void lower(DetMovML& det, const Number& percent, const Money& share) {
    det.pordesglo = percent;
    det.montodescuentoglo = share;
    det.total -= share;
    taxLine(det);
}

void addVat(Totals& totals, const DetMovML& det) {
    if (!det.imppor) return;
    const auto vat = std::ranges::find_if(totals.vat, [&](const Totals::Vat& v) { return v.rate == det.imppor; });
    if (vat == std::end(totals.vat)) {
        // Only the first such line is named, and only if it bears tax; its base and tax enter none
        // of the three places.
        if (det.montoimp && totals.unknownRate.empty())
            totals.unknownRate = det.codpro.str() + " (" + det.imppor.text() + " %)";
        return;
    }
    ++vat->lines;
    vat->base += det.total;
    vat->tax += det.montoimp;
}

/**
 * The rates are the station's. Goods that come back as they were sold bring that of their invoice, in the place of a rate
 * that no line has.
 */
void chooseRates(Totals& totals, std::span<const Line> lines, const SaleRules& rules) {
    for (std::size_t i = 0; i < std::size(totals.vat); ++i) totals.vat[i].rate = rules.iva[i];
    // A place is free if its rate is zero or no line has it. With station rates 16, 8 and 31 and
    // lines at 16 and a returned 12, the 12 takes the place of 8. If all three are in use, it gets
    // none and addVat reports the line.
    const auto isFree = [&](const Totals::Vat& vat) {
        return !vat.rate || std::ranges::none_of(lines, [&](const Line& line) { return line.det.imppor == vat.rate; });
    };
    for (const Line& line : lines) {
        const SaleRules::Rate& rate = line.det.imppor;
        const auto has = [&](const Totals::Vat& vat) { return vat.rate == rate; };
        if (!rate || !comesBackAsSold(line.det) || std::ranges::any_of(totals.vat, has)) continue;
        if (const auto place = std::ranges::find_if(totals.vat, isFree); place != std::end(totals.vat))
            place->rate = rate;
    }
}

void count(Totals& totals, const Line& line, const SaleRules& rules) {
    ++totals.lines;
    totals.missingSerials += waitsForSerials(line);
    totals.missingPrices += line.det.tipodet == withoutPrice;
    totals.fromNotes += line.det.origen == 1;
    totals.automaticServices += !rules.service.empty() && line.det.codpro == rules.service;
}

void add(Totals& totals, const Line& line) {
    const DetMovML& det = line.det;
    // Puts the share of the global discount back, so gross stays equal to net plus global.
    const Money whole = det.total + det.montodescuentoglo;
    totals.gross += whole;
    (det.tipinv == 1 ? totals.services : totals.goods) += whole;
    totals.global += det.montodescuentoglo;
    totals.net += det.total;
    totals.discounts += det.montodescuento;
    totals.surcharges += det.montorecarga;
    totals.cost += det.montocos;
    addVat(totals, det);
    totals.tax2 += det.montoimp2;
    totals.tax3 += det.montoimp3;
    if (det.imppor2) totals.rate2 = det.imppor2;
    if (det.imppor3) totals.rate3 = det.imppor3;
}

}  // namespace

void taxLine(DetMovML& det) {
    det.montoimp = det.total * det.imppor / 100;
    det.montoimp2 = det.total * det.imppor2 / 100;
    det.montoimp3 = det.total * det.imppor3 / 100;
}

std::vector<Line> discounted(std::span<const Line> lines, const Number& percent, const Number& discount) {
    std::vector<Line> result(lines.begin(), lines.end());
    Money gross, others, passed, given;
    for (const Line& line : lines) {
        gross += line.det.total;
        if (!comesBackAsSold(line.det)) others += line.det.total;
    }
    // Returned goods are spared only if the other lines can bear the whole discount. With others
    // worth 20, a discount of 15 falls on them alone, but one of 25 falls on all lines.
    const bool byOthers = others >= discount;
    const Money& lowered = byOthers ? others : gross;
    for (Line& line : result) {
        if (byOthers && comesBackAsSold(line.det)) continue;
        passed += line.det.total;
        // Each share is the rounded discount up to this line less what was given before. At the
        // last line the quotient is the whole discount, so the shares add up to it exactly,
        // whatever was rounded on the way.
        const Money share = Money(discount * passed / lowered) - given;
        given += share;
        // The percentage is restated for the lines that bear it: 10 % of 100, borne by lines worth
        // 40, becomes 25 %.
        lower(line.det, percent * gross / lowered, share);
    }
    return result;
}

void spreadGlobalDiscount(std::vector<Line>& lines, const CpdocuML& source) {
    Money sum;
    for (const Line& line : lines) sum += line.det.total;
    // The lines add up to montobru only while the discount is not yet in them, so one already
    // spread is not taken off again.
    if (source.montodes && sum == source.montobru) lines = discounted(lines, source.pordes, source.montodes);
}

Totals totalsOf(std::span<const Line> lines, const SaleRules& rules, const Number& discount) {
    Totals totals;
    chooseRates(totals, lines, rules);
    const std::vector<Line> lowered = discount ? discounted(lines, 0, discount) : std::vector<Line>();
    for (const Line& line : discount ? std::span<const Line>(lowered) : lines) {
        count(totals, line, rules);
        add(totals, line);
    }
    return totals;
}

void Totals::into(CpdocuML& cpd) const {
    // A rate under which nothing was sold goes into the header as zero.
    const auto rateOf = [](const Vat& v) { return v.base ? Number(v.rate) : Number(); };
    cpd.montobru = gross;
    cpd.montodescuento = discounts;
    cpd.montorecargo = surcharges;
    cpd.montodes = global;
    cpd.montosub = net;
    cpd.baseimponible = cpd.baseimponibleiva = vat[0].base;
    cpd.baseimponibler = vat[1].base;
    cpd.baseimponiblel = vat[2].base;
    cpd.porimp = rateOf(vat[0]);
    cpd.porimpr = rateOf(vat[1]);
    cpd.porimpl = rateOf(vat[2]);
    cpd.montoimp = vat[0].tax;
    cpd.montoimpr = vat[1].tax;
    cpd.montoimpl = vat[2].tax;
    cpd.porimp2 = rate2;
    cpd.porimp3 = rate3;
    cpd.montoimp2 = tax2;
    cpd.montoimp3 = tax3;
    cpd.totalexentas = exempt();
    cpd.montocos = cost;
    cpd.montotot = total();
}

}  // namespace shop::sales
