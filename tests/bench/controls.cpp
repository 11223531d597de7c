/*
 * Times one window with many entry fields, from opening through painting to closing, as the median
 * of 50 runs.
 */
#include "runtime/testing/scripted_user.h"
#include "tests/bench/bench.h"

using namespace ui;

static const bench::Part part("controls", [] {
    std::vector<qv::Text<20>> values(60, "Panamá");
    const auto form = [&] {
        Window w("Campos");
        for (std::size_t i = 0; i < values.size(); ++i) {
            // Fields 0, 4, 8 and so on go without beside(), which makes 60 / 4 = 15 groups of
            // four.
            if (i % 4)
                w.entry("Campo:", values[i]).beside();
            else
                w.entry("Campo:", values[i]);
        }
        w.cancel();
        w.run();
    };
    const auto look = [](User& u) {
        u.shot("");  // paints the whole program window
        u.press(key::Esc);
    };
    bench::figure("form of 60 fields: opened, painted and closed", bench::milliseconds([&] { play(form, look); }, 50),
                  "ms", "50");
});
