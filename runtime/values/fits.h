#pragma once
#include "runtime/values/variable.h"

namespace qv {

/** Whether a number has room in this place. What is typed is asked first: write() would keep the nearest it can hold. */
bool fits(const Variable& place, const Value& value);

}  // namespace qv
