#pragma once
#include "receivables/rules/saving.h"

/** Bills of exchange. All bills of one saving share the key in CPD:CONTROLGIR of the row that is answered. */
namespace shop::receivables {

/** Bills that stand by themselves: they settle nothing, and the customer owes their sum. */
Saved issueBills(const std::string& customer, const sales::Financing& plan, SaveAttempt& attempt);

/** Bills cannot be financed by other bills. */
qv::Verdict checkFinanceable(std::span<const OpenItem> documents);
/** Credit notes outside the tax book settle the marked documents, and the customer owes the bills instead. */
Saved financeDocuments(const std::string& customer, const std::vector<OpenItem>& documents,
                       const sales::Financing& plan, SaveAttempt& attempt);

}  // namespace shop::receivables
