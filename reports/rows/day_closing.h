#pragma once
#include "reports/report_run.h"

namespace shop::reports {

enum class Closing { partial, definitive };

/**
 * Closes the day `FechaCierre`, a partial closing for the station `EstacionJornada`; an empty one means all and shows as
 * "00". Leaves the first and last invoice and their count in the run, and raises the company's counter of that kind of
 * closing when there are invoices or returns to list. The designer raises none. Throws when the counter cannot be raised.
 */
void closeDay(ReportRun& run, Closing kind);

}  // namespace shop::reports
