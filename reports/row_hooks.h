#pragma once
#include "reports/launch.h"

namespace shop::reports {

/** Adds the work that the run's type does before its rows and on each of them. Most types have none. */
void addWork(Launch& run);

}  // namespace shop::reports
