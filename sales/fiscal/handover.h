#pragma once
#include <string>
#include <vector>

#include "data/tables/fecorrel_encabezadocr.h"
#include "data/tables/fecorrel_lineacr.h"
#include "sales/fiscal/addon_calls.h"

namespace shop::sales {

/** The electronic invoice through tables that another system reads. Database errors are thrown. */

/** Reads the link between an invoice and the other system's tables, and makes one as unwritten if there is none. */
FECorrel_EncabezadoCR handoverLink(const std::string& control);
std::vector<FECorrel_EncabezadoCR> unwrittenHeaders();
std::vector<FECorrel_LineaCR> unwrittenLines();

/** Writes header and lines into the other system's tables, all or none. What is there already is only linked. */
Issued handOver(const std::string& control);

}  // namespace shop::sales
