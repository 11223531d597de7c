#pragma once
#include "data/documents/amount_parts.h"
#include "receivables/rules/receipt.h"
#include "sales/core/tax_entry.h"

namespace shop::receivables {

using sales::TaxEntry;

/** A credit note that settles the marked documents, and takes its share of the taxes of each. */
struct CreditNote {
    ProCliML customer;
    std::vector<OpenItem> documents;
    bool asReceipt = false;      // its rows are payments under a receipt's number, without any money
    bool inBook = true;          // it enters the sales tax book
    bool asWithholding = false;  // it stands for VAT that the customer withheld, and has none itself
    Terms terms;

    // The sums of all documents. Those of a single one can be typed.
    Money base;
    TaxEntry vat;

    bool takesTyping() const { return documents.size() == 1 && !asWithholding; }

    /** Proposes base and VAT as the documents hold them now. Throws qv::DbError. */
    void proposeVat();
    /** Whether the documents held that much when the VAT was proposed: see checkStillSold. */
    const qv::Verdict& stillSold() const { return stillSold_; }
    /** Refuses a note that would withhold more than is left of a document's VAT. Throws qv::DbError. */
    qv::Verdict checkWithheld() const;
    // These two are called when base or VAT was typed. They correct what follows from it.
    qv::Verdict baseTyped();
    qv::Verdict vatTyped();

    /** How the row of this document splits; `share` is what it takes of the document. */
    AmountParts partsOf(const AmountParts& share, const qv::Number& amount) const;

  private:
    void showShare();
    void takeBack();
    qv::Verdict checkTyped();

    bool typed_ = false;
    struct {
        Money base;
        TaxEntry vat;
        bool typed = false;
    } accepted_;         // to which a refusal goes back
    Money typedVat_;     // as an amount; 0: none was
    AmountParts share_;  // what the note takes of the documents
    qv::Verdict stillSold_;
};

qv::Complaint checkCreditNote(CreditNote& note);
Saved saveCreditNote(CreditNote note, SaveAttempt& attempt);

}  // namespace shop::receivables
