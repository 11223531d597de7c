#include "runtime/windows/driver.h"
#include "tests/bench/bench.h"

using namespace ui;

/** Fields, not the window around them: what sixty more of them cost. */
static double formOf(int fields) {
    std::vector<qv::Text<20>> values(static_cast<std::size_t>(fields), "Panamá");
    return bench::milliseconds(
        [&] {
            play(
                [&] {
                    Window w("Campos");
                    for (std::size_t i = 0; i < values.size(); ++i)
                        i % 4 ? w.entry("Campo:", values[i]).beside() : w.entry("Campo:", values[i]);
                    w.cancel();
                    w.run();
                },
                [](User& u) {
                    u.shot("");
                    u.press(key::Esc);
                });
        },
        20);
}

static const bench::Part part("controls", [] {
    const double empty = formOf(1);
    bench::figure("60 fields: built, laid out and painted", formOf(61) - empty, "ms", "3");
});
