#pragma once

namespace shop::mainprog {

/** Starts and ends the suite's libraries, each in the same order. Afterwards menu and keys find their procedures. */
void startLibraries();
void endLibraries();

}  // namespace shop::mainprog
