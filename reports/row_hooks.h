#pragma once
#include "reports/report_run.h"

namespace shop::reports {

/** Adds the work that the run's type does before its rows and on each of them. Most types have none. */
void addRowHooks(ReportRun& run);

}  // namespace shop::reports
