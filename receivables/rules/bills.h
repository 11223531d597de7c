#pragma once
#include "receivables/rules/saving.h"

/** Bills of exchange. Bills that are saved together share one key, which is Saved::first.controlgir. */
namespace shop::receivables {

/** Stores bills that settle no document, so the customer owes their sum in addition. */
Saved issueBills(const std::string& customer, const sales::Financing& plan, SaveAttempt& attempt);

/** Bills cannot be financed by other bills. */
qv::Verdict checkFinanceable(std::span<const OpenItem> documents);
/** Settles the marked documents by credit notes outside the tax book. The customer owes the bills instead. */
Saved financeDocuments(const std::string& customer, const std::vector<OpenItem>& documents,
                       const sales::Financing& plan, SaveAttempt& attempt);

}  // namespace shop::receivables
