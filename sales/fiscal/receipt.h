#pragma once
#include <string>
#include <vector>

#include "sales/fiscal/addon_calls.h"
#include "sales/fiscal/issued_document.h"

namespace shop::sales {

/** The station's fiscal printer. Its failures are in the result; database errors are thrown. */

/** Asks the printer for its last number of invoices or of returns. This also finds a receipt whose answer was lost. */
Issued checkPrinter(bool returns, Caller& caller);

/**
 * The fiscal receipt of a stored invoice or return, whose number goes into the document. A document has one receipt only:
 * the number to come is noted first, and after a lost answer the printer's last number tells whether it was printed.
 */
Issued issueReceipt(const std::string& control, const SaleSwitches& window, Caller& caller);

/** Prints an invoice again, as a text without fiscal value. */
Issued printCopy(const std::string& control, Caller& caller);
std::vector<std::string> copyOf(const IssuedDocument& sold);  // its lines, 40 characters at most

Issued printReport(char kind, Caller& caller);  // 'X' or 'Z'

}  // namespace shop::sales
