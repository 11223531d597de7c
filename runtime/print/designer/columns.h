#pragma once
#include "runtime/print/designer/edited_format.h"

/** The texts side by side in the detail, each with its title above and its sums below: they move as one. */
namespace print {

struct Column {
    Draft::Spot text;
    std::vector<Draft::Spot> with;
    int left, width;
    std::vector<std::pair<Draft::Spot, Box>> under = {};  // further lines of a row, as they stand from `left`
    int right() const { return left + width; }
};

/** From left to right. */
std::vector<Column> columnsOf(const Format& format);
/** One of the titles, to make another like it; none: band -1. */
Draft::Spot someTitle(const Format& format);
/** Gives its objects the place that a column says. */
void place(Format& format, const Column& column);

/** The edge after this column goes elsewhere: what one gains the next one loses. */
void moveEdge(Format& format, std::vector<Column> before, std::size_t column, int by);
/** A column was dropped: where it lies on another one, they change their order and keep their widths. */
void settle(Format& format, std::vector<Column> before, std::size_t moved);
/** Answers where a new column stands. Where that place is not free, the widest one gives up room. */
Box makeRoom(Format& format, Box wanted);

}  // namespace print
