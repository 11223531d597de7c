#pragma once
#include <string>

namespace shop {

/** The number of this release, as people read it. Print formats have the constant DCT:VERSION, which never changes. */
std::string programVersion();

}  // namespace shop
