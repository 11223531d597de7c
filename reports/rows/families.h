#pragma once
#include "reports/launch.h"

namespace shop::reports {

// Each of these adds to a report the work that its type does before the first row and on each row. The table in
// row_hooks.cpp names the function of each type.

// documents.cpp, purchases.cpp
void pendingDocumentsWork(Launch& run);
void partyAccountWork(Launch& run);
void salesWork(Launch& run);
void purchasesWork(Launch& run);

// commissions.cpp
void documentCommissionsWork(Launch& run);
void collectedCommissionsWork(Launch& run);

// stock.cpp, stock_movements.cpp
void nameWarehouses(Launch& run);
void productListWork(Launch& run);
void purchaseLabels(Launch& run);
void productLabels(Launch& run);
void stockLabels(Launch& run);
void serialMovementsWork(Launch& run);
void stockMovementsWork(Launch& run);

// banks.cpp, cash.cpp, operations_summary.cpp
void bankBookWork(Launch& run);
void bankBalancesWork(Launch& run);
void registerMovementsWork(Launch& run);
void dailyClosingWork(Launch& run);
void operationsSummaryWork(Launch& run);

// clinic.cpp
void medicalReportWork(Launch& run);
void prescriptionWork(Launch& run);
void questionnaireWork(Launch& run);

}  // namespace shop::reports
