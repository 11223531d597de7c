#pragma once
#include "reports/report_run.h"
#include "runtime/verdict.h"

namespace shop::reports {

enum class Closing { partial, definitive };

/** Today, unless the user may only close another processing date. */
qv::Date proposedClosingDay();
/** Who may not change the date of a closing closes the processing date only. */
qv::Verdict checkClosingDay(qv::Date day);

/**
 * Closes the day `FechaCierre`, a partial closing for the station `EstacionJornada`; an empty one means all and shows as
 * "00". Leaves the first and last invoice and their count in the run, and raises the company's counter of that kind of
 * closing when there are invoices or returns to list. The designer raises none. Throws when the counter cannot be raised.
 */
void closeDay(ReportRun& run, Closing kind);

}  // namespace shop::reports
