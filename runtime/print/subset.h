#pragma once
#include <string>
#include <vector>

#include "runtime/print/font.h"

namespace print {

/** The font with the outlines of these glyphs only; glyphs keep their numbers. */
std::string subsetOf(const Font& font, std::vector<bool> glyphs);

}  // namespace print
