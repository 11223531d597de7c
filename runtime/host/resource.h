#pragma once
#include <string_view>

namespace host {

/**
 * A file built into the program, empty when there is none of this name: "icon/search" (drawing elements of an SVG),
 * "qtbase_es" (Qt's own texts), the suite's typeface as "font/regular.ttf", and medium, semibold, bold, italic; for the
 * screen "font/regular.otf", and medium, semibold.
 */
std::string_view resource(std::string_view name);

}  // namespace host
