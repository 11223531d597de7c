#pragma once
#include "reports/launch.h"

namespace shop::reports {

/** Makes the functions and windows of its type known to the report, each by all its names, and the window for dates. */
void addFunctions(Launch& run);

/** What formats call on cheques: a text between asterisks, or with asterisks behind it up to 120 characters. */
std::string Rellenar(std::string_view text);
std::string RellenarDerecha(std::string_view text);
/** The value of an attribute of a product; empty when it has none. */
std::string AtributoxProducto(std::string_view product, std::string_view attribute);

}  // namespace shop::reports
