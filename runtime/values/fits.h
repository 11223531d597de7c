#pragma once
#include "runtime/values/variable.h"

namespace qv {

/** Whether a number fits into this variable. Ask before writing typed input: write() would store the nearest value. */
bool fits(const Variable& place, const Value& value);

}  // namespace qv
