#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

/** A cashier who touches before he types, and expects the sale to hold what he meant. */
namespace tests {

/**
 * Sells at a till: adds products, touches the highlighted quantity of the one just added before he types another, takes it
 * back, and taps headings in between. Answers the pieces that he meant, by code. `look` runs while the sale is still open.
 */
std::map<std::string, int> sellInHaste(const std::function<void()>& openTill, const std::vector<std::string>& codes,
                                       std::uint32_t seed, int products, const std::function<void()>& look);

}  // namespace tests
