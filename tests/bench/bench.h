#pragma once
#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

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

double median(std::vector<double> values);

/** Where a part keeps what takes long to make. All else that the parts write goes with them. */
extern std::filesystem::path keptFolder;

/** The median of some runs: what a user meets most of the time. */
template <class Work>
double milliseconds(Work work, int runs = 5) {
    std::vector<double> times;
    while (runs-- > 0) {
        const auto start = std::chrono::steady_clock::now();
        work();
        times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    return median(times);
}

}  // namespace bench
