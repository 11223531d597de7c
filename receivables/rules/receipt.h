#pragma once
#include "data/documents/amount_parts.h"
#include "data/documents/remaining_amounts.h"
#include "data/tables/observaciones.h"
#include "receivables/rules/saving.h"
#include "runtime/complaint.h"

namespace shop::receivables {

/** Who collects, why and when: what receipts and credit notes have in common. */
struct Terms {
    qv::Text<15> collector;
    qv::Text<60> description;
    qv::Date date;
    qv::Text<30> classifier;
};
qv::Complaint checkTerms(Terms& terms, std::span<const OpenItem> settled);

/** An amount that the customer withholds or gets as a discount. It becomes a credit note with a number of its own. */
struct WithheldNote {
    Money amount, base;
    qv::Decimal<2, 5> rate;
    bool inBook = false;
    qv::Text<60> reason;
    qv::Text<15> taxConcept = {};  // of a tax that he withholds; a discount has none
    AmountParts share = {};        // what a discount takes of the document; saving the receipt finds it out
};

/** What settles a document besides money. Only a receipt for a single document has any of it. */
struct Deductions {
    Money advance;
    Money incomeTax, incomeTaxBase;
    Rate incomeTaxRate;
    qv::Text<15> incomeTaxConcept;
    WithheldNote vat, further[3];

    qv::Number sum() const;
};

/** What a customer can withhold of a document that he pays. */
struct Withholdable {
    Money incomeTaxBase = {};  // this payment's share of the base, as far as he has not withheld on it before
    Money baseLeft = {};       // all on which he has not withheld yet
    Money highestBase = {};    // that can be typed: that, or what is paid, as far as he has not withheld on it
    Money vat = {};            // that the document holds
    Money vatLeft = {};        // what he has not withheld of that yet
    bool tellsVat = true;      // a bill does not, and neither does a debt that was entered by hand without VAT
};
/**
 * The base that a customer's paper about so much income tax stands for, when `rate` is his usual one. It can be that of the
 * whole document. A tax at another rate is one on this payment's share, unless who may only collect could then withhold on
 * the rest once more.
 */
Money baseOfIncomeTax(const Money& tax, const qv::Number& rate, const Withholdable& most);
/** Works it out for a payment of this amount. `left` was read for the document, and for others perhaps. */
Withholdable withholdableOf(const CpdocuML& document, const qv::Number& paid, const RemainingAmounts& left);
/** The same from what is stored on the document now. Throws qv::DbError. */
Withholdable withholdableOf(const CpdocuML& document, const qv::Number& paid,
                            RemainingAmounts::Reading reading = RemainingAmounts::now);
/**
 * Refuses more withheld VAT than is left of the document's. Where the document does not tell its VAT, whoever may write
 * credit notes withholds any amount, and nobody else withholds any.
 */
qv::Verdict checkVatWithheld(const Money& withheld, const Withholdable& most);

/** Money that a customer hands over, for his open documents or as an advance. */
struct Receipt {
    enum Mode : std::uint8_t { payment, creditNote, advance } mode = payment;
    std::string customer;
    std::vector<OpenItem> documents;
    Money advanceTaken;  // in the mode `advance`
    Deductions deductions;
    CpdocuML split;             // its money fields say how the net amount is paid
    bool withoutMoney = false;  // the documents are settled, but nothing enters the register
    Terms terms;
    Observaciones observations;  // of an advance

    bool takesDeductions() const { return mode == payment && documents.size() == 1; }
    Money total() const { return mode == advance ? advanceTaken : markedTotal(documents); }
    Money net() const { return total() - deductions.sum(); }
    Money money() const;  // the sum of the split
};

qv::Complaint checkReceipt(Receipt& receipt);
Saved saveReceipt(Receipt receipt, SaveAttempt& attempt);

inline constexpr auto splitDiffers = "El desglose del pago es diferente al monto neto del pago ";
inline constexpr auto withheldTooMuch = "Monto retención no puede ser mayor que el monto del pago.";
inline constexpr auto noConcept = "No ha indicado el tipo de retención.";
inline constexpr auto noInstrumentKind = "No ha indicado el número del instrumento de pago.";

}  // namespace shop::receivables
