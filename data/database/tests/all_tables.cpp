/*
 * Supplies the tests that run over all tables with records full of extreme values, and names the
 * two kinds of database on which they run. For each column, fill asks extreme for a value that the
 * column's own check still allows.
 */
#include "data/database/tests/all_tables.h"

#include <algorithm>

using namespace qv;

namespace shop {

INSTANTIATE_TEST_SUITE_P(, AllTables, testing::Values(Dialect::sqlite, Dialect::mariadb),
                         [](const auto& of) { return of.param == Dialect::sqlite ? "SQLite" : "MariaDB"; });

namespace {

std::string longText(int width, bool accents) {
    std::string text;
    while (length(text) < static_cast<std::size_t>(width)) text += accents ? "Ñandú áéíóü€" : "z";
    return std::string(first(text, static_cast<std::size_t>(width)));
}

// The column's check goes before its kind, since a value outside the choices or the range would
// not be a legal one. With choices, the last one serves for both extremes.
Value extreme(const Column& column, bool largest) {
    if (column.check && !column.check->choices.empty()) return column.check->choices.back().value;
    if (column.check && column.check->low < column.check->high) return largest ? column.check->high : column.check->low;
    switch (column.kind) {
        case Kind::text:
        case Kind::memo:
            return longText(column.width, largest);
        case Kind::decimal: {
            // A width of 5 with 2 places gives 99999 units, which is 999.99.
            Number number(0, column.places);  // 18 digits are what an embedded database holds
            for (int i = 0; i < std::min<int>(column.width, 18); ++i) number.units = number.units * 10 + 9;
            return largest ? number : -number;
        }
        case Kind::flag:
        case Kind::byte:
            return largest ? 255 : 0;
        case Kind::shortInt:
            return largest ? 32767 : -32768;
        case Kind::real:
            return largest ? 1.0 / 3 : -1e15;
        default:
            return largest ? 2147483647 : 1;
    }
}

}  // namespace

void fill(Record& record, bool largest) {
    int at = 0;
    for (const Column& column : record.table().columns) record.field(at++).write(extreme(column, largest));
}

std::string textOf(const Record& record, int column) { return std::string(clip(record.field(column).read().asText())); }

}  // namespace shop
