#pragma once
#include <string>
#include <vector>

#include "sales/core/draft.h"

/** What the station notes of a document while it is written: the header and the serials, which no other table holds yet. */
namespace notes {

void write(Draft& draft);
void remove(const std::string& control);
/** Documents of a kind whose program no longer runs. */
std::vector<Draft::Left> left(std::string_view tiptran);
void read(const std::string& control, Draft& draft);
void readSerials(const std::string& control, std::vector<Line>& lines);

}  // namespace notes
