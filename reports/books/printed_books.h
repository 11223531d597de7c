#pragma once
#include <string>

#include "reports/report_run.h"

namespace shop::reports {

/** Which of the four sales books a format asked for. A run that asked for none has no rows. */
struct SalesBookChoice {
    bool chosen = false, summed = false, fiscalPrinter = false;
};

void addSalesBookHooks(ReportRun& run);
void addPurchasesBookHooks(ReportRun& run);

/** Shows the message about what a book leaves out, unless it is empty. */
void tellLeftOut(const std::string& message);

}  // namespace shop::reports
