#pragma once
#include <string>
#include <vector>

#include "data/tables/fecorrel.h"
#include "sales/fiscal/addon_calls.h"

namespace shop::sales {

/** The electronic invoice through a web service. Its failures are in the result; database errors are thrown. */

/** Asks the service for the last invoice number of this station, which is shown from then on. */
Issued findLastInvoice(Caller& caller);

/** The record of a stored invoice or return, as not yet sent when it had none. */
FECorrel electronicRecord(const std::string& control);
std::vector<std::string> unsentDocuments();  // of all stations

/**
 * Sends an invoice or credit note, once. Its number is noted before it goes out and stays its own until the service has
 * answered: no other document gets it, and the next try, from any station, first asks whether the service knows it.
 * A credit note is refused until its invoice has been accepted.
 */
Issued sendElectronic(const std::string& control, Caller& caller);

}  // namespace shop::sales
