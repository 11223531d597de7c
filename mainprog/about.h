#pragma once

namespace shop::mainprog {

/** Shows for a moment whose installation this is and which version runs. */
void Splashit();

}  // namespace shop::mainprog
