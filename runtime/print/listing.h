#pragma once
#include "runtime/print/report.h"

namespace print {

/** A plain list that looks well, from little more than the names of its columns. */
struct Listing {
    std::string type;                  // of report
    std::string title;                 // "Clientes por zona"
    std::vector<std::string> columns;  // "PRO:NOMBRE"; a sum under "+PRO:SALDO"
    std::string group = {};            // a heading and sums for each value of this field
    std::string company = "PAR:NOMBRE";
    std::string color = "#1F5FBF";
};

/** The text that prints how many rows a group or a list has. */
constexpr const char* counted = "{COUNT()} registro{IF(COUNT() = 1, '', 's')}";

/** Escapes a text so that an object prints it literally. */
std::string literal(std::string text);

/** Makes a list's format. Widths, captions and alignment come from the catalogue; unknown names are left out. */
Format formatOf(const Listing& listing, const std::vector<DataTable>& catalogue);

}  // namespace print
