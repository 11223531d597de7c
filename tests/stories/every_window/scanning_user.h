#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

/** A user who scans at any moment, and expects to find in the document what he has scanned. */
namespace tests {

/** Pieces by code. */
using Pieces = std::map<std::string, int>;

struct ScannedDocument {
    std::function<void()> open;
    std::vector<std::string> header;  // what he types into it; he scans before and between
    std::vector<std::string> codes;   // of products; some begin with the letter of an answer
};

/**
 * Scans the products at random, with and without stalls: in the header, while questions are open, and in the windows above
 * the document, which he leaves again. Answers what he has scanned. `look` runs while the document is still open.
 */
Pieces scanAtRandom(const ScannedDocument& document, std::uint32_t seed, int scans, const std::function<void()>& look);

}  // namespace tests
