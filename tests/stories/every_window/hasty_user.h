#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

/** Somebody who scans at any moment and touches before he types, and expects to find what he meant. */
namespace tests {

/** Pieces by code. */
using Pieces = std::map<std::string, int>;

struct Workplace {
    std::function<void()> open;
    std::vector<std::string> codes;        // of products; some begin with the letter of an answer
    std::vector<std::string> header = {};  // what he types into a document; he scans before and between
    bool counts = false;                   // it is a list of goods, where he types a figure for each
    std::string customer = {};             // of each sale, where he also takes the payment
    std::string otherCustomer = {};        // whom he changes him for while he pays
};

/** A customer, and what he pays for. */
using Purchase = std::pair<std::string, Pieces>;

struct Work {
    Pieces meant;                 // of the document that is open in the end
    std::vector<Purchase> sales;  // that were paid before it
    std::string story;            // what he did, with the milliseconds that the scanner stalled
};

/**
 * Scans at random: in the header, while questions are open, and in the windows above the document, which he leaves again. The
 * scanner stalls now and then, also after its first character, and some scans follow a figure at once. Between them he taps
 * headings, touches highlighted quantities before he types others, and takes back the line just added. While a customer pays he
 * scans more, for him or for the next one, changes him and steps back. `look` runs while the window is still open.
 */
Work workInHaste(const Workplace& place, std::uint32_t seed, int steps, const std::function<void()>& look);

}  // namespace tests
