#pragma once
#include "reports/report_run.h"

namespace shop::reports {

/**
 * Closes the lines of a side's delivery notes that are invoiced or returned in full, and each note that has no open
 * line left. It writes nothing but the two flags. A failure is logged and leaves the note open.
 */
void VerificarNE(int side, DateRange days);

/** Makes a report call VerificarNE for the processing period and both sides before it reads its rows. */
void closeDeliveryNotesFirst(ReportRun& run);

}  // namespace shop::reports
