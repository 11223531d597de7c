#pragma once
#include <span>
#include <string>

#include "data/money.h"
#include "data/tables/cpdocuml.h"
#include "sales/core/line.h"

namespace shop::sales {

/**
 * What a document adds up to. Everything that anybody shows, stores, prints or sends comes from here, in one pass over
 * the lines; components of kits are never in it. Amounts are those after the global discount, unless said otherwise.
 */
struct Totals {
    struct Vat {
        SaleRules::Rate rate;
        Money base, tax;
        int lines = 0;
    };
    Vat vat[3];  // A, B, C: the first rate that a line has; 0 matches none
    Money tax2, tax3;
    SaleRules::Rate rate2, rate3;
    Money gross;                  // sum of the lines before the global discount
    Money discounts, surcharges;  // of the lines, already in gross
    Money global;                 // the global discount
    Money net;                    // gross less global
    Money cost;
    Money goods, services;  // before the global discount
    int lines = 0;
    int missingSerials = 0, missingPrices = 0;
    int fromNotes = 0;  // copied from delivery notes
    int automaticServices = 0;
    /** Names a taxed line whose rate the station does not know, as "P-01 (12.00 %)". Such a line adds to no tax. */
    std::string unknownRate;

    Money vatSum() const { return vat[0].tax + vat[1].tax + vat[2].tax; }
    Money total() const { return net + vatSum() + tax2 + tax3; }
    Money base() const { return vat[0].base + vat[1].base + vat[2].base; }
    Money exempt() const { return net - base(); }  // what is sold without VAT
    /**
     * Writes gross, discounts, bases, rates and taxes into the header. MONTOTOT excludes what the customer withholds.
     */
    void into(CpdocuML& cpd) const;
};

/** Adds up the lines. `discount` is the global discount as an amount, which is spread over the lines to the cent. */
Totals totalsOf(std::span<const Line> lines, const SaleRules& rules, const qv::Number& discount = {});

/** Works out the taxes of the line's total, at the rates that it has. */
void taxLine(DetMovML& det);

/**
 * The lines as they are stored with a global discount: each lowered by its share, with its taxes. Goods that come back as they
 * were sold have their invoice's discounts, so the others beside them bear this one, unless they are worth less.
 */
std::vector<Line> discounted(std::span<const Line> lines, const qv::Number& percent, const qv::Number& discount);
/** Does the same to the lines of an invoice of an older server, which kept its global discount in the header alone. */
void spreadGlobalDiscount(std::vector<Line>& lines, const CpdocuML& source);

}  // namespace shop::sales
