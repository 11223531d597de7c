#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "data/money.h"
#include "reports/report_run.h"

// The sales VAT book as a rule, without a window. The printed book, its summaries and its spreadsheet all come from here.
namespace shop::reports {

/** The percentages A, B and C. */
using VatRates = std::array<qv::Number, 3>;

/** What was sold to one kind of customer. */
struct VatAmounts {
    Money exempt;
    std::array<Money, 3> base, tax;  // by rate

    Money total() const;
    bool empty() const;
    VatAmounts& operator+=(const VatAmounts& more);
    VatAmounts operator-() const;
};

/** A document, or in a summary several of them. The amounts of what lowers the sales are negative. */
struct SalesBookRow {
    enum Class : std::uint8_t { none, raisesSales, lowersSales };

    qv::Date date;
    Class documentClass = none;
    std::int32_t zNumber = 0;
    qv::Text<19> cashRegister, printerModel, printerSerial;
    qv::Text<19> number;      // in a summary, that of the first document
    qv::Text<19> lastNumber;  // only in a summary
    qv::Text<19> affected, controlNumber;
    qv::Text<10> kind;
    qv::Text<19> customerKind, taxNumber;
    qv::Text<60> name;
    VatAmounts taxpayers, consumers;
    Money withheld;  // VAT that the customer withheld; negative where a document gives it back
};
using SalesBookRows = std::deque<SalesBookRow>;

/** The documents that belong in the book but have no column there, for one of these reasons. */
struct LeftOut {
    enum Reason : std::uint8_t { missingCustomer, otherKindOfCustomer, otherRate, untaxedNote, reasons };

    int documents = 0;
    Money amount;  // with its tax, and with the sign that it would have in the book
    std::vector<std::string> firstNumbers;
};

struct SalesBook {
    SalesBookRows rows;  // by date and control key
    std::array<LeftOut, LeftOut::reasons> leftOut;

    /** One message about all that was left out; empty when the book is whole. */
    std::string leftOutMessage() const;
};

/** Called with the day that a long reading has reached. Returning false cancels the reading. */
using GoesOn = std::function<bool(qv::Date)>;

/** Reads the book from one state of the database, without holding up a till. Returns nothing if it was cancelled. */
std::optional<SalesBook> readSalesBook(DateRange days, const VatRates& rates, const GoesOn& goesOn = {});

enum class SummedBy : std::uint8_t { day, dayAndRegister };

/** One row for each group and class of document. A book without documents gives one row of zeros. */
SalesBookRows summarize(const SalesBookRows& documents, SummedBy groups);

/** The rows sorted by a key. Those with equal keys keep their order. */
template <class Key>
std::vector<const SalesBookRow*> sortedBy(const SalesBookRows& rows, Key key) {
    std::vector<const SalesBookRow*> sorted;
    for (const SalesBookRow& row : rows) sorted.push_back(&row);
    std::ranges::stable_sort(sorted, [&](auto* one, auto* other) { return key(*one) < key(*other); });
    return sorted;
}

/** The digits at the beginning of a text, filled up to ten with zeros. */
std::string tenDigits(std::string_view text);

}  // namespace shop::reports
