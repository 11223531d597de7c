#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

struct Receipt {
    std::int32_t number = 0;
    std::string refused;  // why there is none, in a sentence for the cashier
    explicit operator bool() const { return refused.empty(); }
};

/** Hands a request to a function of the fiscal printer and waits for its answer; a window stays alive meanwhile. */
using AskPrinter = std::function<std::string(const char* (*function)(const char*), const std::string& request)>;

/**
 * The fiscal receipt of a stored invoice or return, whose number goes into the document. A document has one receipt only:
 * what is to be printed is noted first, and after a lost answer the printer's last number tells whether it was.
 * `points`: percent of VAT that an electronic payment saved.
 */
Receipt issueReceipt(std::string_view control, std::uint8_t points, const AskPrinter& ask);
