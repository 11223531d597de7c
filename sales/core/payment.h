#pragma once
#include <optional>
#include <string>

#include "data/money.h"
#include "runtime/complaint.h"
#include "sales/core/draft.h"
#include "sales/core/payment_split.h"
#include "sales/core/tax_entry.h"

namespace shop::sales {

/**
 * Keeps totals, discounts and payment in the draft's header in agreement. A totals window binds its entries to draft.cpd
 * and to the texts here, and calls the function …Typed of each entry that was changed. After a refusal, the amounts are as
 * if nothing had been typed:
 *
 *     Payment payment(draft);
 *     w.entry("Descuento global:", payment.montodes).accepted([&] { w.passes({payment.discountTyped(), payment.montodes}); });
 *     w.entry("Monto a pagar:", draft.cpd.montopag).selected([&] { payment.payAll(); }).accepted([&] {
 *         payment.paidTyped();
 *         payment.confirm();
 *     });
 *
 * A payment that was confirmed stays as it is while its total does. Only one that is exact and all in cash follows it.
 */
class Payment : public PaymentSplit {
  public:
    /**
     * Starts with everything paid today in cash. With `shortWindow` no VAT is withheld, and any discount up to the
     * subtotal goes, unless SaleRules::keepsMaximum.
     */
    explicit Payment(Draft& draft, bool shortWindow = false);

    qv::Text<50> montodes = "0.00";  // global discount: "10", "10%", "%10"
    TaxEntry vatWithheld;            // by the customer
    TaxEntry incomeTax;              // that he withholds
    Money baseimponible;             // of that

    void reset();  // no discount, and all of it in cash, as when the window opens
    /** Shows the discount that the customer always gets, also in the totals, until one was accepted, or none. */
    void offerDiscount();
    qv::Verdict discountTyped();
    /** Another customer pays. What the cashier typed stays, if he may have it; else he gets his usual discount. */
    void customerChanged();
    qv::Verdict taxWithheldTyped();
    /** CPD:MONTOPAG was typed: change, balance, days of credit and cash follow. */
    qv::Verdict paidTyped();
    void payAll();   // begins the payment anew, with the whole total in cash
    void confirm();  // this is how the customer pays
    bool isExactCash() const { return paid_ == Paid::exactlyInCash; }

    qv::Verdict baseTyped();
    void offerIncomeTax();       // at the customer's rate, if he withholds any; cash takes what it leaves
    qv::Complaint followBase();  // the same, unless an amount or a percentage was typed: that stays
    void advanceTyped();         // the income tax stays if it was typed and fits beside the advance
    /** A refusal names no field when the amount was put right; else it has to be typed again. */
    qv::Complaint incomeTaxTyped();

    /**
     * What the customer will owe on his own credit. Bills of exchange count too, unless the user may give credit: then
     * they are his to grant.
     */
    qv::Number owed() const;
    /** Whether he may owe it, by his credit as it is stored now. */
    enum class Credit : std::uint8_t { fine, customerHasNone, aboveLimit };
    Credit credit() const;

    /** Whether the parts add up, and have their numbers, banks and kinds. */
    qv::Complaint checkParts();
    /** Whether the payment that was confirmed is for the present total. */
    qv::Verdict checkTotalPaid() const;
    /** Whether the document can be saved with this payment. */
    qv::Verdict checkPayment();

  private:
    Draft& draft_;
    bool short_;
    qv::Number withholdingRate_;
    qv::Text<50> shownDiscount_;  // what stands in `montodes` until somebody types another one
    enum class Discount : std::uint8_t {
        offered,   // the customer's usual one, or none
        accepted,  // the cashier has left it as it was
        typed      // he has given another one, which stays when the customer changes
    } discount_ = Discount::offered;
    std::optional<std::string> typedTax_;  // the income tax as it was typed, be it empty; else the usual one is offered
    enum class Paid : std::uint8_t {
        exactlyInCash,  // the amount follows the total
        asConfirmed,    // the header keeps what the user said
        toBeConfirmed   // he has begun anew since
    } paid_ = Paid::exactlyInCash;
    std::string usualDiscount() const;
    qv::Verdict applyDiscount();
    qv::Verdict checkDiscount(const AmountOrPercent& typed) const;
    void addUp();
    void payTotal();
    void proposeVatWithheld();
    void withholdIncomeTax();
    qv::Number taxable() const;
    qv::Number withholdable();
};

/**
 * A total in `count` bills of exchange, the first due at `first`, the next ones each `days` later. They add up to the
 * total to the cent: the last one takes the rest.
 */
std::vector<TEMPGIROS> planOfBills(const qv::Number& total, int count, qv::Date first, int days);

}  // namespace shop::sales
