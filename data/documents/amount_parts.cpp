/*
 * Splits a document's amount into bases and taxes by rate, an exempt part and two further taxes,
 * and deals such a split out to notes and returns. A split is read from a record with `of`,
 * `ofNote` or `ofDiscount`. The take methods then lower the object they are called on, and `into`
 * writes a split back to a record. `amounts()` gives the nine parts in a fixed order, so that two
 * splits can be walked in step. Percentages, `withheld` and `unbooked` are not among the nine, so
 * they are handled apart.
 */
#include "data/documents/amount_parts.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"

using qv::Number;

namespace shop {

namespace {

/** Reads all parts but the exempt one. */
AmountParts taxedParts(const CpdocuML& cpd) {
    AmountParts parts;
    // `unbooked` stays at zero here as well; `ofNote` fills it afterwards.
    parts.rates = {{{cpd.porimp, cpd.baseimponibleiva, cpd.montoimp},
                    {cpd.porimpr, cpd.baseimponibler, cpd.montoimpr},
                    {cpd.porimpl, cpd.baseimponiblel, cpd.montoimpl}}};
    parts.tax2 = cpd.montoimp2;
    parts.tax3 = cpd.montoimp3;
    parts.percent2 = cpd.porimp2;
    parts.percent3 = cpd.porimp3;
    parts.withheld = cpd.montoretimp;
    return parts;
}

}  // namespace

/** Each tax stands before its base, so that it is rounded by itself where there is only one rate. */
std::array<Money*, 9> AmountParts::amounts() {
    auto& [a, b, c] = rates;
    return {&a.tax, &a.base, &b.tax, &b.base, &c.tax, &c.base, &tax2, &tax3, &exempt};
}

// Must list the parts in the same order as the other overload, since `takeStored` walks both by
// one index.
std::array<const Money*, 9> AmountParts::amounts() const {
    const auto& [a, b, c] = rates;
    return {&a.tax, &a.base, &b.tax, &b.base, &c.tax, &c.base, &tax2, &tax3, &exempt};
}

AmountParts AmountParts::withoutAmounts() const {
    AmountParts empty;
    for (std::size_t rate = 0; rate < rates.size(); ++rate) empty.rates[rate].percent = rates[rate].percent;
    empty.percent2 = percent2;
    empty.percent3 = percent3;
    return empty;
}

/** The invoices behind a bill can have been sold at different rates. A fourth one counts with the first. */
AmountParts& AmountParts::operator+=(const AmountParts& more) {
    for (const Rate& rate : more.rates) {
        if (!rate.base && !rate.tax) continue;
        // Looks for a place with the same percentage, then for one without a base, then takes the
        // first. If A holds 16 % and B and C are empty, a rate of 8 % goes to B, which takes over
        // its percentage below.
        auto place = std::ranges::find(rates, rate.percent, &Rate::percent);
        if (place == rates.end()) place = std::ranges::find(rates, Money(), &Rate::base);
        if (place == rates.end()) place = rates.begin();
        if (!place->base) place->percent = rate.percent;
        place->base += rate.base;
        place->tax += rate.tax;
    }
    exempt += more.exempt;
    tax2 += more.tax2;
    tax3 += more.tax3;
    // The percentage comes along only with an amount, so that adding a document without this tax
    // does not wipe it.
    if (more.tax2) percent2 = more.percent2;
    if (more.tax3) percent3 = more.percent3;
    withheld += more.withheld;
    unbooked += more.unbooked;
    return *this;
}

std::size_t AmountParts::firstRate() const {
    const auto found = std::ranges::find_if(rates, [](const Rate& rate) { return rate.base != 0; });
    return found == rates.end() ? 0 : static_cast<std::size_t>(found - rates.begin());
}

AmountParts AmountParts::of(const CpdocuML& document) {
    AmountParts parts = taxedParts(document);
    // `exempt` is still zero here, so `total()` is just bases and taxes: of 126.00 with 100.00 and
    // 16.00, 10.00 are exempt.
    parts.exempt = document.montotot - parts.total();
    return parts;
}

std::optional<AmountParts> AmountParts::ofNote(const CpdocuML& note) {
    AmountParts parts = taxedParts(note);
    parts.exempt = note.totalexentas;
    parts.unbooked = note.montointeres;
    const bool debit = note.tiptran == docKind::debitNote;  // what is withheld of it has a note of its own
    // A credit note's amount is stored less what was withheld, so that is added back: 104.00 and
    // 12.00 withheld must match parts of 116.00.
    const Number amount = debit ? Number(note.montotot) : note.montotot + note.montoretimp;
    const auto lacksRate = [](const Rate& rate) { return rate.base && !rate.percent; };
    if (parts.total() + parts.unbooked != amount || std::ranges::any_of(parts.rates, lacksRate)) return std::nullopt;
    return parts;
}

AmountParts AmountParts::ofDiscount(const CpdocuML& note) {
    // An amount in `montoretimp` marks the older form. Without it the note speaks for itself, and
    // one that does not add up yields an empty split.
    if (!note.montoretimp) return ofNote(note).value_or(AmountParts());
    AmountParts parts;
    AmountParts::Rate& rate = parts.rates[0];
    rate.percent = note.porimp;
    // The amount contains the tax: 116.00 at 16 % gives 16.00, and the base is the rest, so both
    // add up to the amount. At 0 % the tax is zero and all of it is exempt.
    rate.tax = note.montotot * note.porimp / (100 + note.porimp);
    (note.porimp ? rate.base : parts.exempt) = note.montotot - rate.tax;
    return parts;
}

// `montotot` is not written, so the caller has to set it to match, or `ofNote` will return nothing
// for this note.
void AmountParts::into(CpdocuML& note) const {
    const auto& [a, b, c] = rates;
    note.porimp = a.percent, note.baseimponibleiva = a.base, note.montoimp = a.tax;
    note.porimpr = b.percent, note.baseimponibler = b.base, note.montoimpr = b.tax;
    note.porimpl = c.percent, note.baseimponiblel = c.base, note.montoimpl = c.tax;
    note.porimp2 = percent2, note.montoimp2 = tax2;
    note.porimp3 = percent3, note.montoimp3 = tax3;
    note.montoretimp = withheld;
    note.totalexentas = exempt;
    note.montointeres = unbooked;
}

/** Rounds the running sum, so that the shares add up to `part` and none is more than there is. */
AmountParts AmountParts::takeAlike(const Number& part) {
    AmountParts taken = withoutAmounts();
    // Read before the loop, which lowers the very parts that `total()` adds up. Taking 29.00 of
    // 16.00 tax and 100.00 base gives 29 * 16 / 116 = 4.00 first, then 29.00 - 4.00 = 25.00.
    const Number whole = total();
    Money passed, given;
    const auto mine = amounts(), theirs = taken.amounts();
    for (std::size_t i = 0; i < mine.size(); ++i) {
        passed += *mine[i];
        *theirs[i] = Money(part * passed / whole) - given;
        given += *theirs[i];
        *mine[i] -= *theirs[i];
    }
    return taken;
}

AmountParts AmountParts::takeNote(const Number& amount) {
    // With a total of 116.00 and 12.00 withheld, 104.00 are owed. A note of 52.00 covers half, so
    // it takes 6.00 of the withheld VAT and 58.00 of the parts. A note of 110.00 would leave 6.00
    // unbooked.
    const Number owed = std::max<Number>(total() - withheld, 0), covered = std::min(amount, owed);
    const Money withheldShare = withheld * covered / owed;
    AmountParts taken = takeAlike(covered + withheldShare);
    taken.withheld = withheldShare;
    taken.unbooked = amount - covered;
    withheld -= withheldShare;
    return taken;
}

AmountParts AmountParts::takeDiscount(const Number& amount) {
    const Number covered = std::min<Number>(amount, total());
    AmountParts taken = takeAlike(covered);
    taken.unbooked = amount - covered;
    return taken;
}

AmountParts AmountParts::takeGoods(const AmountParts& back, const AmountParts& out) {
    const auto returned = back.amounts(), all = out.amounts();
    const auto same = [](const Money* one, const Money* other) { return *one == *other; };
    // When all goods that are out come back, whatever earlier notes left is taken whole instead of
    // by quotients. Otherwise each part gives its own share: if 25.00 of 100.00 return and 80.00
    // are left, it gives 20.00.
    if (std::ranges::equal(returned, all, same)) return takeAlike(total());
    AmountParts taken = withoutAmounts();
    const auto mine = amounts(), theirs = taken.amounts();
    for (std::size_t i = 0; i < mine.size(); ++i) {
        *theirs[i] = *mine[i] * *returned[i] / *all[i];
        *mine[i] -= *theirs[i];
    }
    return taken;
}

void AmountParts::takeStored(const AmountParts& stored) {
    Money lacking;
    const auto mine = amounts();
    const auto theirs = stored.amounts();
    for (std::size_t i = 0; i < mine.size(); ++i) {
        // A part gives at most what it has. If 10.00 are left and the stored note took 15.00, the
        // 5.00 lacking are spread over the other parts after the loop.
        const Number here = std::min<Number>(*mine[i], *theirs[i]);
        *mine[i] -= here;
        lacking += *theirs[i] - here;
    }
    withheld -= std::min<Number>(withheld, stored.withheld);
    // The split returned is dropped, because only what stays in this object matters.
    takeAlike(std::min<Number>(lacking, total()));
}

}  // namespace shop
