#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "runtime/print/format.h"

namespace shop::reports {

/** A plain list that ships for a type of report: its format is made from the names of its columns. */
struct ListOf {
    const char* type;
    const char* table;
    const char* title;
    std::vector<std::string> columns;
};
std::span<const ListOf> plainLists();
const ListOf* listOf(std::string_view type);
print::Format formatOf(const ListOf& list);
/** What a new report of a type begins as: a plain list of what is mostly wanted of its rows. */
print::Format newFormat(std::string_view type);

}  // namespace shop::reports
