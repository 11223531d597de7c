#pragma once
#include <string>
#include <vector>

#include "data/company/station.h"

/** The two small windows behind a kind of document in the station window. */
namespace shop::mainprog {

/** Lists the shop's formats and then the shipped ones. Answers the name to store; empty when none was chosen. */
std::string chooseFormat();

/** Edits printer, copies and paper of a kind in the station's settings. False: they are as they were. */
bool choosePrinter(const PrintedKind& kind);

/** After the kind's printer has changed: its port is its name, and without a printer it has no copies and no paper. */
void followPrinter(const PrintedKind& kind);

/** "2 copias · A4"; empty when the printer's own settings hold. */
std::string copiesAndPaper(const PrintedKind& kind);

}  // namespace shop::mainprog
