#pragma once
#include "reports/launch.h"

// What the types of reports do before their rows and on each of them.
void invoiceWork(Launch& run);
void documentWork(Launch& run);
void accountWork(Launch& run);
void purchaseLabels(Launch& run);
void productLabels(Launch& run);
