#pragma once

namespace shop::inventory {

// The windows of stock documents, as the menu opens them.

void Cargos_Brw();
void Descargos_Brw();
void Traslados();
void Cargos_GYM_Brw();
void Descargos_GYM_Brw();
/** Stored charges, discharges, adjustments and transfers, to look at and to print again. */
void ReimprimeMovInv_Brw();

}  // namespace shop::inventory
