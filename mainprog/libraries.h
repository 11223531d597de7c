#pragma once

namespace shop::mainprog {

/** These start and end the suite's libraries, both in the same order. Starting registers their procedures. */
void startLibraries();
void endLibraries();

}  // namespace shop::mainprog
