#pragma once
#include "data/company/station.h"
#include "reports/reports.h"

namespace shop::reports {

/** Tells a request the rows of a stored document: its lines, what it settles, or all bills of its financing. */
void handOver(const CpdocuML& document, PrintRequest& request);

/**
 * The printer that this station has for the format of a request; else, where the station names no format for the kind
 * of document that has this printer setting, that one.
 */
void choosePrinter(PrintRequest& request, PrintedKind::Text kind = nullptr);

}  // namespace shop::reports
