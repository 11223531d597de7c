#pragma once
#include <string>
#include <vector>

#include "data/company/station.h"

/** The two small windows behind a kind of document in the station window. */
namespace shop::mainprog {

/** Lists the shop's formats and then the shipped ones. Returns the name to store; empty when none was chosen. */
std::string chooseFormat();

/** Edits printer, copies and paper of a kind in the station's settings. False: they are as they were. */
bool choosePrinter(const PrintedKind& kind);

/** Call it after a kind's printer has changed. It sets the port, and clears copies and paper if there is no printer. */
void followPrinter(const PrintedKind& kind);

/** "2 copias · A4"; empty when the printer's own settings hold. */
std::string copiesAndPaper(const PrintedKind& kind);

}  // namespace shop::mainprog
