#pragma once
#include "data/tables/conceptosret.h"
#include "receivables/rules/receipt.h"
#include "sales/core/tax_entry.h"

namespace shop::receivables {

/** A withholding that is worked out from a concept. */
struct ConceptWithholding {
    qv::Text<15> code;
    Money base, amount, subtrahend, total;
    Rate rate;
    bool offered = false;   // the customer withholds it, or the user may enter it
    bool recorded = false;  // the invoice has it already, so it is only shown

    bool open() const { return offered && !recorded; }
    Money deducted() const { return open() ? total : Money(); }

    /** Takes base, rate and subtrahend from the concept's column for this kind of person (PRO:TIPOPROVEEDOR). */
    void propose(const ConceptosRet& rule, int person, const CpdocuML& invoice);
    void baseOrRateTyped();
    void amountOrSubtrahendTyped() { total = amount - subtrahend; }
};

/** The payment of one invoice with what its customer withholds. The invoice's own fields stay as they are. */
class InvoiceWithholdings {
  public:
    InvoiceWithholdings(const CpdocuML& invoice, const ProCliML& customer, const qv::Number& amount);

    enum Group : std::uint8_t { incomeTax, other1, other2, groups };
    ConceptWithholding group[groups];
    sales::TaxEntry vat;
    bool vatOffered, vatRecorded;

    qv::Verdict vatTyped() { return sales::vatWithheldTyped(vat, invoice_, usualRate_); }
    Money net() const;

    /** `split` holds the advance and the money that pay the net amount. */
    Receipt receipt(const CpdocuML& split, qv::Date date, const qv::Text<30>& classifier) const;

  private:
    Money vatDeducted() const { return vatOffered && !vatRecorded ? vat.amount : Money(); }

    const CpdocuML invoice_;
    const Money gross_;
    const Rate usualRate_;
};

}  // namespace shop::receivables
