#pragma once
#include "runtime/print/designer/edited_format.h"

/** The columns of a list format: a text in the detail band, its title above and its sums below move together. */
namespace print {

struct Column {
    Draft::Spot text;
    std::vector<Draft::Spot> with;
    int left, width;
    std::vector<std::pair<Draft::Spot, Box>> under = {};  // further lines of a row, as they stand from `left`
    int right() const { return left + width; }
};

/** Finds the format's columns, from left to right. */
std::vector<Column> columnsOf(const Format& format);
/** Finds a column title to model a new one on. Its band is -1 when there is none. */
Draft::Spot someTitle(const Format& format);
/** Moves a column's objects to the column's place. */
void place(Format& format, const Column& column);

/** Moves the edge after a column. What one column gains, the next one loses. */
void moveEdge(Format& format, std::vector<Column> before, std::size_t column, int by);
/** Handles a dropped column. If it lies on another one, the two change places and keep their widths. */
void settle(Format& format, std::vector<Column> before, std::size_t moved);
/** Answers where a new column stands. Where that place is not free, the widest one gives up room. */
Box makeRoom(Format& format, Box wanted);

}  // namespace print
