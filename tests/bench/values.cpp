/*
 * Times how fast amounts, dates and sort keys are made, a hundred thousand of each, without a
 * database.
 */
#include "tests/bench/bench.h"

#include "runtime/values/picture.h"
#include "runtime/values/sortkey.h"

using namespace qv;

static const bench::Part part("values", [] {
    constexpr int count = 100'000;
    std::size_t length = 0;
    const Picture amount("n-17.2"), day("d06b");
    bench::figure("100,000 amounts as text", bench::milliseconds([&] {
                      for (int i = 0; i < count; ++i) length += amount.show(Number(i * 12345LL, 2)).size();
                  }),
                  "ms");
    bench::figure("100,000 dates as text", bench::milliseconds([&] {
                      // Ten thousand different days, 70,000 to 79,999, each shown ten times.
                      for (int i = 0; i < count; ++i) length += day.show(Date(70'000 + i % 10'000)).size();
                  }),
                  "ms");
    bench::figure("100,000 sort keys", bench::milliseconds([&] {
                      for (int i = 0; i < count; ++i)
                          length += sortKey("Distribuidora El Porvenir, C.A. Peñalver").size();
                  }),
                  "ms");
    // Reading the sum gives the loops a visible result, so they cannot be optimized away.
    if (length == 0) bench::figure("nothing was made", 0, "");
});
