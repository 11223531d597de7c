#pragma once
#include "data/money.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/procliml.h"
#include "runtime/verdict.h"

namespace shop::sales {

/** The messages about a tax or withholding that is refused. */
struct TaxWords {
    const char* aboveLimit = "Impuesto no puede ser mayor al monto neto de la transacción.";
    const char* aboveHundred = "% Impuesto no puede ser mayor al 100 %.";
    const char* aboveHundredLeading = nullptr;  // for "%150", where its message differs from that of "150%"
    const char* negative = "El monto no puede ser negativo.";
};

/** A tax or withholding that is typed as an amount or as a rate: "160", "16%", "%16". A window binds its entry to `text`. */
struct TaxEntry {
    qv::Text<50> text = "0.00";
    Money amount;
    qv::Decimal<2, 7> rate;

    void set(const qv::Number& value);
    /** Works out the amount from the base, at the present rate. */
    void follow(const qv::Number& base) { set(base * rate / 100); }
    void propose(const qv::Number& base, const qv::Number& usualRate);
    void clear() { *this = {}; }
    void takeBack() { set(amount); }  // what was typed and not accepted

    /** Finds the rate of the amount: the present one if it gives that to the cent, else a whole percentage that does. */
    void findRate(const qv::Number& base);

    /** Reads `text`. An amount may not exceed `limit`, and gives the rate. After a refusal, amount and rate are 0. */
    qv::Verdict typed(const qv::Number& base, const qv::Number& limit, const TaxWords& words = {});
};

/**
 * Reads the VAT that a customer withholds of a document: at most what the document has. After a refusal, the entry holds
 * what he usually withholds, or nothing when more than the VAT was typed.
 */
qv::Verdict vatWithheldTyped(TaxEntry& withheld, const CpdocuML& document, const qv::Number& usualRate);

/**
 * Refuses more income tax than the customer's own rate gives on all that he pays or owes. Whoever may not write credit notes
 * is held to it, since anything more is a gift.
 */
qv::Verdict checkOnlyIncomeTax(const Money& withheld, const qv::Number& total, const ProCliML& customer);

}  // namespace shop::sales
