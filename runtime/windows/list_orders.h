#pragma once
#include "runtime/windows/window.h"

namespace ui {

/** Tells a list which tabs choose its order. None of them is chosen while a heading sorts it. */
void orderedBy(List& list, const Control& tabs);

}  // namespace ui
