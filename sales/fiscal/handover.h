#pragma once
#include <string>
#include <vector>

#include "data/tables/fecorrel_encabezadocr.h"
#include "data/tables/fecorrel_lineacr.h"
#include "sales/fiscal/addon_calls.h"

namespace shop::sales {

/** The electronic invoice by tables: another system takes it from its own ones. Trouble with the data is thrown. */

/** The link of a stored invoice, as not yet written when it had none. */
FECorrel_EncabezadoCR handoverLink(const std::string& control);
std::vector<FECorrel_EncabezadoCR> unwrittenHeaders();
std::vector<FECorrel_LineaCR> unwrittenLines();

/** Header and lines, all or none. What the other system has already is not written again, only linked. */
Issued handOver(const std::string& control);

}  // namespace shop::sales
