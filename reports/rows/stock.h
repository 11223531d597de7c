#pragma once
#include <string_view>

#include "data/tables/inventml.h"
#include "reports/report_run.h"

namespace shop::reports {

/** The stock fields of the five warehouses, from "01" on. */
RowHook::Fields stockFields(InventML& product);

/** The stock in the warehouses with these numbers, each rounded to two places. */
qv::Number CalCular_Depo(InventML& product, long long firstWarehouse, long long lastWarehouse);

/** Makes `CalCular_Depo` or `GetCantidad` known to a report over products; false: the name is neither. */
bool addStockFunction(ReportRun& run, std::string_view name);

}  // namespace shop::reports
