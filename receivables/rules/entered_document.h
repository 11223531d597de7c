#pragma once
#include "receivables/rules/saving.h"
#include "runtime/complaint.h"
#include "sales/core/tax_entry.h"

namespace shop::receivables {

using sales::TaxEntry;

/**
 * An invoice that was issued on paper, or a debit note, as it is typed: it has amounts and taxes but no lines. A window
 * binds its entries to the fields and calls the function …Typed of each entry that was changed, which corrects the
 * fields that depend on it.
 */
struct EnteredDocument {
    enum Kind : std::uint8_t { invoice, debitNote };
    explicit EnteredDocument(Kind kind) : kind(kind) {}

    Kind kind;
    ProCliML customer;
    qv::Text<20> number;  // of an invoice; a debit note draws its own
    qv::Text<15> seller;
    qv::Text<60> description, description2;
    qv::Date issued, due;
    std::int32_t days = 0;
    qv::Text<30> classifier;
    bool inBook = true;  // it enters the sales tax book
    Money amount;
    Money base[3];  // of the rates A, B and C; a debit note has only the first
    Rate rates[3];  // as the station or the company has them
    TaxEntry vat, tax2, tax3, withheld;
    Money vatB, vatC;

    /** Starts an empty document for this customer. Of an invoice `inBook` stays, since old ones are entered in a row. */
    void begin(const ProCliML& pro);

    /** All of the amount is taxable, unless the customer pays no tax or a debit note stays out of the tax book. */
    void proposeBase();
    qv::Verdict amountTyped();
    qv::Verdict baseTyped(int rate);
    qv::Verdict vatTyped();
    qv::Verdict furtherTaxTyped(TaxEntry& tax) const { return tax.typed(base[0], base[0]); }
    qv::Verdict withheldTyped();

    Money vatSum() const { return vat.amount + vatB + vatC; }
    Money total() const { return amount + vatSum() + tax2.amount + tax3.amount; }
    Money balance() const { return total() - withheld.amount; }
    /** The counter that numbers a debit note. */
    std::int32_t ParameML::* counter() const { return inBook ? &ParameML::nro_nd_libro_cxc : &ParameML::nroinind; }

    /** What a document needs, in the order in which it is checked. */
    enum Need : std::uint8_t {
        needsNumber,
        needsSeller,
        needsDescription,
        needsDate,
        needsDueDate,
        needsAmount,
        needsAll
    };
    /** Checks the needs from `first` to `last`, and complains of the first one that is not met. */
    qv::Complaint check(Need last = needsAll, Need first = needsNumber);

  private:
    qv::Number usualWithheldRate() const;
    void proposeRates();
    Money usualBase() const;
    void taxBases();
    void followBases();

    Money taxed_;  // the first base when its taxes were worked out
};

/** Refuses a number that an invoice of this customer has already. */
qv::Verdict checkInvoiceNumber(const std::string& customer, const std::string& number);

Saved saveEntered(EnteredDocument document, SaveAttempt& attempt);

}  // namespace shop::receivables
