#pragma once
#include <span>
#include <string>
#include <vector>

#include "sales/core/draft.h"

namespace shop::sales {

// All of these belong inside the transaction that saves a document, in this order: the party, then its documents, then
// its advance notes. Stations that keep this order never block each other.

/** What a document adds to the totals of its customer or supplier. A date that is empty stays as it is stored. */
struct AccountChange {
    qv::Number debits = {}, credits = {}, advances = {};
    qv::Date lastCredit = {}, lastDebit = {};  // PRO:FECHA1 and PRO:FECHA2
};
/**
 * Adds the change to the party's stored totals, and locks his row until the transaction ends. Throws when the party is
 * gone, and when another station has used the advances.
 */
void moveAccount(ProCliML party, const AccountChange& change);

/** The stored documents with these keys as they are now, held until the transaction ends. Missing ones are left out. */
std::vector<CpdocuML> lockDocuments(std::span<const std::string> controls);

/** Uses up the customer's advance notes, oldest number first. A `module` is noted in each note that is touched. */
void useAdvanceNotes(const ProCliML& customer, qv::Number amount, const char* module = nullptr);

/** Enters an invoice into its customer's account: debits the invoice and its bills, credits what he paid or withheld. */
void settleAccount(const ProCliML& customer, const CpdocuML& invoice, const Financing& financing);

}  // namespace shop::sales
