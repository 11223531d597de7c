#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/money.h"
#include "runtime/values/text.h"

/**
 * Notes and coins in a register. Its running content is always the opening count, plus the cash that came in, less the
 * cash that went out. Each function that writes is one transaction under the lock of the user's register: it stores all,
 * or throws qv::DbError and stores nothing. It may be repeated when the answer of the database was lost.
 */
namespace shop::cash {

/** So many pieces of one denomination. */
struct CountLine {
    qv::Text<40> name;
    Money value;
    std::int32_t quantity = 0;
};
using CountLines = std::vector<CountLine>;

qv::Number totalOf(const CountLines& lines);

/** One opening of a user's register. */
struct Opening {
    std::string user;
    std::int32_t control = 0;  // 0 = the register is closed
};
Opening currentOpening(std::string_view user);
/** Whether the register is open, but neither its first cash nor any later one was counted. */
bool isUncounted(const Opening& opening);

/** The cash that a document brought into the register, or the change that it took out. */
struct DocumentCash {
    std::string control, tiptran;
    bool comesIn = true;
};

enum class [[nodiscard]] Counted : std::uint8_t {
    stored,           // now, or by an earlier try with the same lines
    storedOtherwise,  // other lines were stored for it before, and they stay
    registerClosed,   // the opening is no longer open, so nothing was stored
};
Counted storeOpeningCount(const Opening& opening, const CountLines& lines);
Counted storeDocumentCount(const Opening& opening, const DocumentCash& cash, const CountLines& lines);

/** A sale whose cash was not counted: its count was broken off, as by a power cut, or left without lines. */
struct UncountedSale {
    std::string control, number;
    Money cashIn, change;  // 0: there was none, or it is counted
};
/**
 * Those that the user has sold since this opening, by the moment in their control keys: the date of a document can be an
 * earlier one. With `control`, only this sale is looked at.
 */
std::vector<UncountedSale> uncountedSales(const Opening& opening, const std::string& control = {});

enum class [[nodiscard]] Cancelled : std::uint8_t {
    yes,
    cashHasMoved,      // a sale was counted under the opening, so it stays
    countedElsewhere,  // the same user has stored another count at another station, so it stays
    registerClosed,    // the opening has its closing already, so it stays
};
/** Takes an opening back, with the lines `counted` for it, which an earlier try may have stored. */
Cancelled cancelOpening(const Opening& opening, const CountLines& counted);

/** The stored lines of an opening or a closing. */
CountLines linesOfEvent(std::int32_t event);
CountLines linesOfDocument(const DocumentCash& cash);

}  // namespace shop::cash
