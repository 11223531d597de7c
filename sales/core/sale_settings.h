#pragma once
#include <cstdint>

#include "data/money.h"
#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "data/tables/secusuml.h"
#include "runtime/verdict.h"
#include "sales/core/sale_kinds.h"
#include "sales/core/sale_variants.h"

namespace shop::sales {

/**
 * What the company, the station and the user have settled, as the core needs it, and the switches in which the windows
 * that share it differ. The core looks at the shared variables in two more places only: SellerLimits::now() and WrittenBy::now().
 */
struct SaleRules : SaleSwitches {
    using Rate = qv::Decimal<2, 7>;
    Rate iva[3];  // VAT rates A, B, C
    bool tax2 = false, tax3 = false;
    bool formal = false;     // a formal taxpayer charges no tax
    std::uint8_t level = 1;  // price level of a customer without one; 0 = the price is typed
    int lowestLevel = 0;     // the price level that counts as the lowest; 0 = none
    bool notesWithoutPrice = false;
    bool sellerPerLine = false;
    std::uint8_t quotes = 0;  // once sold: 0 ask, 1 delete the whole quote, 2 keep it
    bool usesRegister = false;
    bool followsCash = false;     // the station counts what enters and leaves its drawer
    std::int32_t creditDays = 0;  // for customers without their own
    bool reducedVat = false;      // for electronic payment, up to these bases
    Money reducedUpTo[2];
    qv::Date date;     // of processing
    Rate vatWithheld;  // by special customers without a rate of their own
    qv::Text<10> user;
    qv::Text<20> vatName;  // "IVA"
    qv::Decimal<2, 7> exchange = 1;
    qv::Text<15> currency;
    qv::Text<20> authorisation, issuePoint;
    qv::Date authorised;
    bool forbidden[saleKinds] = {};  // by SaleKind: what the user may not write, in whichever window
    bool keepsMaximum = false;       // the short totals, too, hold to the customer's highest discount
    bool discountsLines = false;     // he may give discounts on lines
    bool onlyTaxWithheld = false;    // he may not write credit notes, nor settle a sale with more than the tax withheld
    qv::Text<15> service;            // the automatic one, with its price formula
    qv::Text<254> serviceFormula;

    qv::Verdict checkMayWrite(SaleKind kind) const;

    int furtherTaxes() const { return tax2 + tax3; }
    /** Which of the taxes 2 and 3 stands at this place after VAT: tax 3 alone at the first one, 0. Answers 0 for none. */
    int furtherTax(int place) const { return place >= furtherTaxes() ? 0 : place == 0 && tax2 ? 2 : 3; }

    /** The rules of this company and user, with those of the session and the station. */
    static SaleRules of(const ParameML& company, const SecUsuML& user, SaleVariant variant);
    /** Reads company and user anew. A window that begins a sale has them in its SaleStart. */
    static SaleRules now(SaleVariant variant = SaleVariant::invoices);
};

}  // namespace shop::sales
