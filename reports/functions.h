#pragma once
#include "reports/report_run.h"

namespace shop::reports {

/** Binds the functions and windows of the report's type under all their names, and the window for dates. */
void addFunctions(ReportRun& run);

/** These pad a text for cheques: between asterisks, or with asterisks behind it up to 120 characters. */
std::string Rellenar(std::string_view text);
std::string RellenarDerecha(std::string_view text);
/** The value of an attribute of a product; empty when it has none. */
std::string AtributoxProducto(std::string_view product, std::string_view attribute);

}  // namespace shop::reports
