#pragma once
#include <chrono>
#include <string>

/**
 * Speed as figures, one a line, beside the target where there is one. Each part of the system has a file here:
 *
 *     static const bench::Part part("values", [] {
 *         bench::figure("100 amounts as text", bench::milliseconds([&] { … }), "ms", "1");
 *     });
 *
 * `cmake --build build --target bench && build/bin/bench [part …]`
 */
namespace bench {

struct Part {
    Part(const char* name, void (*run)());
};

void figure(const std::string& name, double value, const std::string& unit, const std::string& target = "");

/** The shortest of some runs, since other work on the machine only ever adds. */
template <class Work>
double milliseconds(Work work, int runs = 5) {
    double best = 1e300;
    while (runs-- > 0) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
        if (took.count() < best) best = took.count();
    }
    return best;
}

}  // namespace bench
