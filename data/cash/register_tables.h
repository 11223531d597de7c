#pragma once
#include "data/tables/hcmdiagnosticos.h"
#include "data/tables/hcmdirectorio.h"
#include "data/tables/hcmfactores.h"
#include "data/tables/hcmparentescos.h"

namespace shop {

// The tables of the cash registers have record names that say nothing about them. These names do.

using RegisterEvent = HCMDiagnosticos;    // an opening or a closing
using RegisterCount = HCMDirectorio;      // the pieces of one denomination counted at an opening or closing
using RegisterContent = HCMFactores;      // the pieces of one denomination that an open register holds now
using RegisterCashFlow = HCMParentescos;  // the pieces of one denomination that came in or went out

}  // namespace shop
