#pragma once
#include <string>
#include <vector>

#include "runtime/verdict.h"

namespace shop::mainprog {

/**
 * Everything between the start of the program and its main window: the shop's data, the user whom the portal sent, the
 * station and company for all windows. A refusal is meant for the log.
 */
qv::Verdict openProgram(const std::vector<std::string>& arguments);

/** Loads the shop's and the fiscal printer's settings, once the user is known. */
void prepareWork();

}  // namespace shop::mainprog
