#pragma once
#include "data/company/station.h"
#include "reports/reports.h"

namespace shop::reports {

/** Adds a stored document's rows to a request: its lines, what it settles, or all bills of its financing. */
void handOver(const CpdocuML& document, PrintRequest& request);

/** A receipt that consists of withholding notes only has no row of its own. It is printed from the header it would have. */
print::Outcome printUnstoredReceipt(const CpdocuML& header, PrintRequest request);

/** Gives a request without printer the one that this station has for its format and kind of document (printerOf). */
void choosePrinter(PrintRequest& request, PrintedKind::Text kind = nullptr);

}  // namespace shop::reports
