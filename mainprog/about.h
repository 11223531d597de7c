#pragma once

namespace shop::mainprog {

/** Whose installation this is and which version runs; goes away by itself. */
void Splashit();

}  // namespace shop::mainprog
