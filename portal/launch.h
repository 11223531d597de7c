#pragma once
#include "portal/portal.h"

namespace shop::portal {

/** The programs that the portal starts, each in a folder of its own below the portal's. */
enum class Program { main, accounting, payroll };

bool programHere(Program program);
bool outsideProgramHere();  // accounting or payroll, which ask for the typed password

/** Checks the user's access, starts the program without waiting for it, and tells what hinders it. */
void launch(Program program, const Portal& portal);

}  // namespace shop::portal
