#pragma once
#include "reports/report_run.h"

namespace shop::reports {

// Each of these adds to a report the work that its type does before the first row and on each row. The table in
// row_hooks.cpp names the function of each type.

// documents.cpp, purchases.cpp
void addPendingDocumentsHooks(ReportRun& run);
void addPartyAccountHooks(ReportRun& run);
void addSalesHooks(ReportRun& run);
void addPurchasesHooks(ReportRun& run);

// commissions.cpp
void addDocumentCommissionsHooks(ReportRun& run);
void addCollectedCommissionsHooks(ReportRun& run);

// stock.cpp, stock_movements.cpp
void nameWarehouses(ReportRun& run);
void addProductListHooks(ReportRun& run);
void purchaseLabels(ReportRun& run);
void productLabels(ReportRun& run);
void stockLabels(ReportRun& run);
void addSerialMovementsHooks(ReportRun& run);
void addStockMovementsHooks(ReportRun& run);

// banks.cpp, cash.cpp, operations_summary.cpp
void addBankBookHooks(ReportRun& run);
void addBankBalancesHooks(ReportRun& run);
void addRegisterMovementsHooks(ReportRun& run);
void addDailyClosingHooks(ReportRun& run);
void addOperationsSummaryHooks(ReportRun& run);

// clinic.cpp
void addMedicalReportHooks(ReportRun& run);
void addPrescriptionHooks(ReportRun& run);
void addQuestionnaireHooks(ReportRun& run);

}  // namespace shop::reports
