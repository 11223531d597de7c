#pragma once
#include "reports/launch.h"

namespace shop::reports {

/** What the type of this run does before its rows and on each of them; most do nothing. */
void addWork(Launch& run);

}  // namespace shop::reports
