#pragma once
#include <string_view>

#include "runtime/print/format.h"

namespace shop::reports {

/** What a new report of a type begins as: a plain list of the columns that its lines in launchers.txt name. */
print::Format newFormat(std::string_view type);

}  // namespace shop::reports
