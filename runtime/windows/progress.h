#pragma once
#include <cstdint>

#include "runtime/windows/window.h"

namespace ui {

enum class Steps { completed, nothing, cancelled };

/**
 * Long work on rows in small steps, in a window that shows how far it is and lets the user pause and cancel:
 *
 *     inSteps("Recalculando", rows.size(), [&](std::int64_t i) { return recalculate(rows[i]); });
 *
 * `take` gets the rows from 0 on; false: there is no such row any more, which ends the work as cancelled.
 */
Steps inSteps(Label text, std::int64_t rows, Hook<bool(std::int64_t)> take, int rowsAtOnce = 20);

}  // namespace ui
