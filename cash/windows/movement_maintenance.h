#pragma once

/** The movements of one register between two dates, with the form in which they are entered by hand. */
namespace shop::cash {

/** For the owner: any register, whose pending movements can also be changed and deleted. */
void MantenimientoCaja_Brw();
/** For a cashier at work: the signed-in user's own register, to add movements and to print its report. */
void MantenimientoCajaFactura_Brw();

}  // namespace shop::cash
