#pragma once
#include <string>
#include <string_view>

#include "sales/core/draft.h"
#include "sales/core/settlement_rows.h"

namespace shop::sales {

/**
 * The documents that settle an invoice at the moment of its sale: payment, advance, notes for what is withheld or
 * financed, and the bills. Each is a header of its own that names the invoice in CONTROLDOC.
 */
struct Settlement {
    enum Part : std::uint8_t { payment, advance, incomeTax, financing, vat };
    SettledBy by;
    std::int32_t contador;
    const char* suffix;    // of NUMDOC, after the invoice's number
    const char* descrip1;  // before the invoice's number
    const char* failure;
};
const Settlement& settlementOf(Settlement::Part part);

/**
 * Builds the document that settles one part, still without its key. `amount` is its total, `told` the one in its
 * description.
 */
CpdocuML settle(const CpdocuML& invoice, Settlement::Part part, const qv::Number& amount, const qv::Number& told);
/** Builds the document of one bill of exchange of the plan. */
CpdocuML billOf(const CpdocuML& invoice, const Financing& financing, const TEMPGIROS& bill);
/** The proposed description of an invoice's bills. Saving puts in the number that the invoice really got. */
std::string describedBills(int invoice);

}  // namespace shop::sales
