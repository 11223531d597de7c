/*
 * Measures how fast compiled expressions are evaluated and how long compiling one takes. Each case
 * is compiled against three named variables, then evaluated a million times on a row holding cells
 * for the variables in use, and the speed is reported beside its target. Results are added up in a
 * sum that is read at the end, so that the work can't be optimised away.
 */
#include "runtime/values/expression.h"
#include "tests/bench/bench.h"

using namespace qv;

namespace {

/** A kept row, as the print engine has it. */
struct Row final : Source {
    std::vector<Cell> cells;
    Cell at(int place) const override { return cells[static_cast<std::size_t>(place)]; }
};

}  // namespace

static const bench::Part part("expressions", [] {
    Text<60> name = "Pintura látex interior blanco hueso, cubeta 5 gal. Arlequín";
    Decimal<2> price = 74.90;
    Decimal<3> quantity = 3;
    Names names;
    names.add("NOMBRE", name).add("PRECIO", price).add("CANTIDAD", quantity);
    const std::pair<const char*, const char*> cases[] = {
        {"PRECIO", "240"},
        {"PRECIO * CANTIDAD", "60"},
        {"PRECIO > 10 and CANTIDAD <> 0", "20"},
        {"MATCH(NOMBRE, '*quin*', 17)", "10"},
        {"UPPER(CLIP(NOMBRE)) & ' - ' & FORMAT(PRECIO, 'n12.2')", "8"},
        {"ROUND(PRECIO * CANTIDAD * 1.16, 0.01)", "5"},
    };
    constexpr int rows = 1'000'000;
    std::size_t sum = 0;
    for (const auto& [text, target] : cases) {
        const Expression expression(text, names);
        Row row;
        // Cells follow the order of names.used(), because Row::at finds a cell by its place. They
        // are added after compiling, which settles what is used.
        for (const Variable& variable : names.used()) row.cells.emplace_back(variable);
        const auto all = [&] {
            for (int i = 0; i < rows; ++i) sum += static_cast<std::size_t>(expression.number(row).units);
        };
        // Rows per millisecond divided by 1000 is millions per second: 100 ms for the million rows
        // gives 10.
        bench::figure(text, rows / bench::milliseconds(all, 3) / 1000, "million/s", target);
    }
    constexpr int compiled = 10'000;
    bench::figure("compiling ROUND(PRECIO * CANTIDAD * 1.16, 0.01)",
                  bench::milliseconds([&] {
                      for (int i = 0; i < compiled; ++i)
                          sum += Expression("ROUND(PRECIO * CANTIDAD * 1.16, 0.01)", names).empty();
                  }) * 1000 /
                      compiled,
                  "µs", "2");
    if (sum == 1) bench::figure("nothing was worked out", 0, "");
});
