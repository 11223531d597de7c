#pragma once
#include <string>
#include <string_view>

#include "data/customers/uses.h"
#include "data/tables/procliml.h"
#include "runtime/complaint.h"

namespace shop {

/** Fills a new customer with this form's defaults. A code already in the record is proposed, also as tax identifier. */
void beginCustomer(ProCliML& pro, const CustomerUse& use);

/** Joins the four parts of a customer's name into "Ana María,Pérez Díaz". It is empty when all parts are. */
std::string nameOfParts(const ProCliML& pro);

/** Works out the fields that follow from others. Call it before the customer is stored. */
void settleCustomer(ProCliML& pro, bool adding);
/** Writes what is stored for a region that was not chosen. */
void fillEmptyRegions(ProCliML& pro);

/**
 * Refuses terms that nobody can have, and those of a new customer that are better than this user may give: whoever adds
 * customers and does not maintain them grants at most his own two maximums. Who may not write credit notes, either, gives
 * no rate of income tax.
 */
qv::Complaint checkTermsGranted(ProCliML& pro, bool adding);

/** Refuses an identifier that is too long for its kind, where the country limits it. */
qv::Verdict checkIdLength(std::uint8_t kind, std::string_view id);

}  // namespace shop
