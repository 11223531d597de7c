#pragma once
#include "runtime/values/date.h"

namespace shop {

/** Whether a document may have this date: it lies in the open month, or the company has no closing date yet. */
bool isInOpenPeriod(qv::Date date);

}  // namespace shop
