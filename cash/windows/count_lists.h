#pragma once
#include <string>

/** What was counted in the registers, and what is still to be counted. */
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

/**
 * Before the signed-in user's register closes: tells how many of its sales lack their count, and offers to count them one
 * after the other. Once one is left, it tells what is still missing.
 */
void offerMissingCounts();

}  // namespace shop::cash
