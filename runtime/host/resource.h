#pragma once
#include <string_view>

namespace host {

/**
 * A file built into the program, empty when there is none of this name: "icon/search" (drawing elements of an SVG),
 * "font/regular", "font/medium", "font/semibold", "font/bold", "font/italic" (TrueType), "qtbase_es" (Qt's own texts).
 */
std::string_view resource(std::string_view name);

}  // namespace host
