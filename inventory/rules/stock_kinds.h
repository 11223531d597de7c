#pragma once
#include <cstdint>

#include "data/tables/parameml.h"

namespace shop::inventory {

/** The differences between charges, discharges and transfers. */
struct StockKind {
    const char* tiptran;
    const char* caption;  // "Cargo"
    const char* word;     // "cargo", inside a sentence
    std::int32_t ParameML::* counter;
    bool (*allowed)();      // whether the signed-in user may record it
    bool delivers = false;  // goods leave a warehouse, whose stock is tested
    bool receives = false;  // goods enter a warehouse
    bool valued = false;    // lines have a cost, the header a cost centre, and the statistics count them
    bool taxable = false;   // the user may ask for tax

    bool transfers() const { return delivers && receives; }
};

namespace stockKind {
const StockKind& charge();
const StockKind& discharge();
const StockKind& transfer();
}  // namespace stockKind

}  // namespace shop::inventory
