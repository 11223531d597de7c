#pragma once
#include <string>

/** Lists that only show what was counted. */
namespace shop::cash {

/** The openings and closings of all registers, each with its count. */
void AperturasCierresCaja();
/** What the open registers hold now. */
void MovimientosCajaTemp();
/**
 * The notes and coins that came in and went out with the document that has this control key. What is not counted yet can be
 * counted here while the register is open.
 */
void MovimientosCajaDetalle(const std::string& control);

}  // namespace shop::cash
