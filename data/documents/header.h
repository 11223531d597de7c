#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "runtime/verdict.h"

/** What the header of every document needs, whoever writes it: a sale, a receipt or a movement of stock. */
namespace shop {

void setIssueDate(CpdocuML& header, qv::Date date);
void setDueDate(CpdocuML& header, qv::Date date);
/** A date as the columns beside the dates hold it: "20260331". An empty date stays empty. */
std::string yyyymmdd(qv::Date date);
/** A document's number as it is stored and shown: "000123". */
std::string sixDigits(int number);
/** The texts under which a typed number may be stored, the usual one first: "21" stands for "000021", then for itself. */
std::vector<std::string> spellingsOf(std::string_view number);
/**
 * The documents (TIPODOC 0) of these kinds with a typed number. Series and suppliers count on their own, so there may be
 * several.
 */
std::vector<CpdocuML> documentsNumbered(std::uint8_t side, const std::vector<std::string>& kinds,
                                        std::string_view number);

/** Refuses a date outside the open month, which it reads anew. `what` has that date: "de la transacción". */
qv::Verdict checkIssueDate(qv::Date date, const std::string& what = "de la transacción");

}  // namespace shop
