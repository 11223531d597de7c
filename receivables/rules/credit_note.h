#pragma once
#include "receivables/rules/receipt.h"
#include "receivables/rules/tax_entry.h"

namespace shop::receivables {

/** A credit note that settles the marked documents. It has a VAT of its own only where it settles a single one. */
struct CreditNote {
    ProCliML customer;
    std::vector<OpenItem> documents;
    bool asReceipt = false;      // its rows are payments under a receipt's number, without any money
    bool inBook = true;          // it enters the sales tax book
    bool asWithholding = false;  // it stands for VAT that the customer withheld
    Terms terms;

    Money base;
    TaxEntry vat;
    Rate withheldRate;

    bool hasVat() const { return documents.size() == 1 && !asWithholding; }
    Money withheld() const { return vat.amount * withheldRate / 100; }

    /** Proposes base and VAT in the same proportion as on the document that the note settles. */
    void proposeVat();
    // These two are called when base or VAT was typed. They correct what follows from it.
    qv::Verdict baseTyped();
    qv::Verdict vatTyped();
};

std::optional<Complaint> checkCreditNote(CreditNote& note);
Saved saveCreditNote(CreditNote note, SaveAttempt& attempt);

}  // namespace shop::receivables
