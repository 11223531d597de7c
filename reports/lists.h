#pragma once
#include <string_view>

#include "runtime/print/format.h"

namespace shop::reports {

/** What a new report of a type begins as: a plain list of the columns that its lines in report_types.txt name. */
print::Format newFormat(std::string_view name);

}  // namespace shop::reports
