#pragma once
#include "receivables/rules/account.h"

namespace shop::receivables {

/** The messages about a tax or withholding that is too high. */
struct TaxWords {
    const char* aboveLimit = "Impuesto no puede ser mayor al monto neto de la transacción.";
    const char* aboveHundred = "% Impuesto no puede ser mayor al 100 %.";
    const char* aboveHundredLeading = nullptr;  // for "%150", where its message differs from that of "150%"
};

/** A tax or withholding that is typed as an amount or as a rate: "160", "16%", "%16". A window binds its entry to `text`. */
struct TaxEntry {
    qv::Text<50> text = "0.00";
    Money amount;
    Rate rate;

    void set(const qv::Number& value);
    /** Works out the amount from the base, at the present rate. */
    void follow(const qv::Number& base) { set(base * rate / 100); }
    void clear() { *this = {}; }

    /**
     * Reads `text`. An amount may not exceed `limit`, and gives the rate anew unless it is what the present rate gives.
     * After a refusal, amount and rate are 0.
     */
    qv::Verdict typed(const qv::Number& base, const qv::Number& limit, const TaxWords& words = {});
};

}  // namespace shop::receivables
